/*
 * Pins down the byte layout of the typed readers and writers, and what they do where the data
 * ends. The writing tests hand a lambda to Write, which runs it on a file opened for writing and
 * returns the bytes for an exact comparison. The reading tests open a byte string as a file
 * instead, and look at the values, the returned sizes and WasCut. The last test converts
 * enumerations in memory, without a file.
 */
#include "engine/files/KRTypedIO.h"

#include "engine/files/KRFile.h"
#include "engine/files/KRURL.h"
#include "tests/TestFolders.h"

#include <functional>
#include <gtest/gtest.h>

using namespace std::string_literals;

namespace
{
// What a writer leaves in a file.
std::string Write(const TestFolders &folders, const std::function<void(KRFile *)> &write)
{
	KRFile file("written.bin", "wb");
	write(&file);
	EXPECT_TRUE(file.Close());
	return folders.ReadSaved("data/written.bin");
}
} // namespace

TEST(KRTypedIO, StoresEverythingLittleEndian)
{
	TestFolders folders;
	const bool on = true;
	const uint16_t small = 0x1234;
	const uint32_t big = 0x12345678;
	const float one = 1;
	const KRVECTOR3 vector = {1, 0, -2};
	const std::string name = "abc", longName = "abcdefghij";
	const KRPRIMITIVETYPE strip = KRPRIMITIVETYPE_TRIANGLESTRIP;
	const KRFORMAT formats[] = {KRFORMAT_INDEX32, KRFORMAT_INDEX16};
	// The text writers differ. WriteKRString counts the 3 characters of "abc" and stores no
	// terminator, while WriteCharString counts the terminator too and so stores 4. Its limit
	// includes the terminator as well: 8 leaves 7 letters. WriteString has no count: it fills
	// exactly the given size, with zeros behind a short text and no terminator behind a long one.
	const struct
	{
		std::function<void(KRFile *)> write;
		std::string bytes;
	} cases[] = {
	    {[&](KRFile *file) { WriteBoolean(file, &on); }, "\1"s},
	    {[&](KRFile *file) { WriteUInt16(file, &small); }, "\x34\x12"s},
	    {[&](KRFile *file) { WriteUInt32(file, &big); }, "\x78\x56\x34\x12"s},
	    {[&](KRFile *file) { WriteFloat(file, &one); }, "\0\0\x80\x3F"s},
	    {[&](KRFile *file) { WriteKRVECTOR3(file, &vector); }, "\0\0\x80\x3F\0\0\0\0\0\0\0\xC0"s},
	    {[&](KRFile *file) { WriteKRPRIMITIVETYPE(file, &strip); }, "\4\0\0\0"s},
	    {[&](KRFile *file) { WriteKRFORMAT(file, formats, 2); }, "\x29\0\0\0\x28\0\0\0"s},
	    {[&](KRFile *file) { Writesize_t(file, &big); }, "\x78\x56\x34\x12\0\0\0\0"s},
	    {[&](KRFile *file) { EXPECT_TRUE(WriteKRString(file, name)); }, "\3\0\0\0abc"s},
	    {[&](KRFile *file) { WriteCharString(file, &name, 1024); }, "\4\0\0\0abc\0"s},
	    {[&](KRFile *file) { WriteCharString(file, &longName, 8); }, "\x8\0\0\0abcdefg\0"s},
	    {[&](KRFile *file) { WriteString(file, "abc", 5); }, "abc\0\0"s},
	    {[&](KRFile *file) { WriteString(file, "abcdefgh", 5); }, "abcde"s},
	    {[&](KRFile *file) { WriteString(file, nullptr, 2); }, "\0\0"s},
	};
	for (const auto &test : cases)
		EXPECT_EQ(Write(folders, test.write), test.bytes) << "case " << &test - cases;
}

TEST(KRTypedIO, NestedChunksCountTheirContents)
{
	TestFolders folders;
	const std::string bytes = Write(folders,
	                                [](KRFile *file)
	                                {
		                                const uint32_t outer = BeginBinaryChunk(file, 0x30001);
		                                WriteBuffer(file, "ab", 2);
		                                // The inner chunk is opened and closed at once, so it
		                                // holds 0 bytes. Its header of 8 bytes still counts for
		                                // the outer one: 2 for "ab" and 8 make 10. The "z" comes
		                                // after the end and is not counted.
		                                EXPECT_EQ(EndBinaryChunk(file, BeginBinaryChunk(file, 5)), 0u);
		                                EXPECT_EQ(EndBinaryChunk(file, outer), 10u);
		                                WriteBuffer(file, "z", 1);
	                                });
	EXPECT_EQ(bytes, "\1\0\3\0\xA\0\0\0ab\5\0\0\0\0\0\0\0z"s);
}

TEST(KRTypedIO, ReadsTextsOfAnyLength)
{
	// The counts are 11, 0, 2 and 0x7FFFFFFF, the last with only four bytes behind it.
	const std::string bytes = "\xB\0\0\0abcdefghij\0\0\0\0\0\2\0\0\0xy\xFF\xFF\xFF\x7Fzzzz"s;
	KRFile file;
	file.Open(bytes.data(), static_cast<uint32_t>(bytes.size()), "rb", "texts");
	std::string texts[4];
	ReadCharString(&file, texts, 4, 3); // cut to the buffer, empty, stored without a terminator
	// A text that is cut to its buffer is no cut file. The rest of its 11 bytes must be skipped,
	// or the next count would be taken from the letters.
	EXPECT_FALSE(file.WasCut());
	ReadCharString(&file, texts + 3, 4); // longer than the file
	EXPECT_EQ(texts[0], "abc");
	EXPECT_EQ(texts[1], "");
	EXPECT_EQ(texts[2], "xy");
	EXPECT_EQ(texts[3], "zzz");
	EXPECT_TRUE(file.WasCut());
}

TEST(KRTypedIO, GivesZerosBehindTheEnd)
{
	KRFile file;
	file.Open("\1\0\0\0\2\0", 6, "rb", "cut");
	// The 7s show that the reader really writes the zeros. Six bytes hold one whole value and half
	// of another; the half counts neither in the size nor in the values.
	uint32_t values[] = {7, 7, 7};
	EXPECT_EQ(ReadUInt32(&file, values, 3), 4u);
	EXPECT_EQ(values[0], 1u);
	EXPECT_EQ(values[1] + values[2], 0u);
	EXPECT_TRUE(file.WasCut());

	KRFile nothing("nothing.bin", "rb"); // no good file either
	EXPECT_EQ(ReadUInt32(&nothing, values), 0u);
	EXPECT_EQ(values[0], 0u);
	EXPECT_TRUE(nothing.WasCut());
}

TEST(KRTypedIO, StoredEnumerationsStopAtWhatHasNoCounterpart)
{
	// Converted in place: 0 becomes 1, 9 fails, and the 3 behind it stays.
	uint32_t values[] = {0, 9, 3};
	const auto stored = reinterpret_cast<KRXPPRIMITIVETYPE *>(values);
	EXPECT_FALSE(KRXPConvertType(stored, reinterpret_cast<KRPRIMITIVETYPE *>(values), 3));
	EXPECT_EQ(values[0], 1u);
	EXPECT_EQ(values[1], 9u);
	EXPECT_EQ(values[2], 3u);

	// The other direction refuses a value without a counterpart too.
	const KRTEXTUREADDRESS lost = KRTEXTUREADDRESS(2); // only stored files know it
	KRXPTEXTUREADDRESS address;
	EXPECT_FALSE(KRXPConvertType(&lost, &address, 1));
}
