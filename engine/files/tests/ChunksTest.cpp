/*
 * Checks that one chunk list serves to save an object, to load it and to set it by key, and that
 * the text reader steps through words, sections and numbers. The lamp names its fields once, in
 * ListChunks; Save, Load and Set each make a different kind of Chunks and send it through that
 * list. What Save gives is compared with bytes written out by hand, which then feed the loading
 * tests.
 */
#include "engine/files/Chunks.h"

#include "engine/files/TextReader.h"
#include "engine/foundation/Complaint.h"
#include "tests/Damage.h"
#include "tests/TestFolders.h"

#include <gtest/gtest.h>

using namespace std::string_literals;

namespace
{
struct StoredLamp
{
	void ListChunks(Chunks &chunks)
	{
		chunks({1, "sweep"}, arc, on);
		chunks({2, "name"}, FixedText(name, 8));
		// The condition matters for saving alone: a fresh lamp has no stops, yet it takes chunk 3
		// when loading.
		chunks.SavedIf(!stops.empty(), 3, Counted(stops, 2));
		chunks.Custom(4, [this](Record &record) { record.BigEndian(serial); });
	}

	std::string Save()
	{
		TestFolders folders;
		KRFile file("lamp", "wb");
		Chunks chunks = Chunks::Saving(file);
		ListChunks(chunks);
		file.Close();
		return folders.ReadSaved("data/lamp");
	}

	void Load(const std::string &bytes)
	{
		KRFile file;
		file.Open(bytes.data(), static_cast<uint32_t>(bytes.size()), "rb", "lamp");
		for (ChunkReader chunk(file); chunk.Next();)
		{
			Chunks chunks = Chunks::Loading(chunk.GetFile(), chunk.GetNumber());
			ListChunks(chunks);
		}
	}

	bool Set(const char *key, const char *values)
	{
		Chunks chunks = Chunks::Setting(key, values);
		ListChunks(chunks);
		return chunks.WasListed() && !chunks.HasFailed();
	}

	bool operator==(const StoredLamp &) const = default;

	float arc = 0;
	bool on = false;
	std::string name;
	std::vector<int16_t> stops;
	uint32_t serial = 0;
};

// Each chunk is a number, a size and the contents, the first two in four bytes with the low one in
// front. Chunk 1 has 5 bytes: 1.0f as 00 00 80 3f, then one for the flag. Chunk 3 has 6: a count
// of 1 in four bytes, then -2 as fe ff.
const std::string STORED = "\1\0\0\0\5\0\0\0\0\0\x80\x3f\1"
                           "\2\0\0\0\x08\0\0\0mast\0\0\0\0"
                           "\3\0\0\0\6\0\0\0\1\0\0\0\xfe\xff"
                           "\4\0\0\0\4\0\0\0\1\2\3\4"s;
} // namespace

TEST(Chunks, OneListSavesLoadsAndSets)
{
	StoredLamp lamp{1, true, "mast", {-2}, 0x01020304};
	EXPECT_EQ(lamp.Save(), STORED);
	StoredLamp loaded;
	loaded.Load("\x63\0\0\0\0\0\0\0"s + STORED); // behind an empty chunk that nobody knows
	EXPECT_EQ(loaded, lamp);

	EXPECT_TRUE(lamp.Set("sweep", "-0.5,0") && lamp.Set("name", "a,b"));
	EXPECT_EQ(lamp, (StoredLamp{-0.5f, false, "a,b", {-2}, 0x01020304}));
	for (const char *values : {"1", "1,0,2", "wide,0", "nan,0"})
		EXPECT_FALSE(lamp.Set("sweep", values)) << values;
	EXPECT_FALSE(lamp.Set("name", "far too long"));
	EXPECT_FALSE(lamp.Set("", "1"));
}

TEST(Chunks, AShortChunkSpoilsNeitherItsFieldsNorTheNext)
{
	StoredLamp lamp{7};
	testing::internal::CaptureStderr();
	// Chunk 1 now has 2 bytes where arc alone needs 4. The first 13 bytes of STORED, 8 of head and
	// 5 of contents, are left out, so that the intact chunks follow at once.
	lamp.Load("\1\0\0\0\2\0\0\0\0\0"s + STORED.substr(13));
	EXPECT_EQ(testing::internal::GetCapturedStderr(), "lamp: chunk 0x1 is damaged\n");
	EXPECT_EQ(lamp.arc, 7);
	EXPECT_EQ(lamp.name, "mast");
	ExpectSurvivesDamage(STORED, [](const std::string &bytes) { StoredLamp().Load(bytes); });
}

TEST(TextReader, KnowsWordsSectionsAndItsLine)
{
	TextReader text("rifle.wpn",
	                "# a rifle\r\n\r\n[mode]\n name \"old one\" 1.5, 0x1f # remark\nrate=x-2.5\n[sight]\nzoom far");
	ASSERT_TRUE(text.NextLine() && text.Take("[mode]") && text.NextInSection());
	EXPECT_FALSE(text.TakeWord("nam"));
	EXPECT_TRUE(text.TakeWord("name"));
	EXPECT_EQ(text.Word(), "old one");
	EXPECT_EQ(text.Number(), 1.5f);
	EXPECT_EQ(text.Integer(), 31);
	EXPECT_TRUE(text.AtEnd());
	ASSERT_TRUE(text.NextInSection());
	EXPECT_EQ(text.FindName(), "rate");
	testing::internal::CaptureStderr();
	EXPECT_EQ(text.FindNumber(), -2.5f);
	// No number is left in the line, so the default comes back, and the capture shows that this
	// second complaint is not printed.
	EXPECT_EQ(text.FindNumber(9), 9);
	EXPECT_EQ(testing::internal::GetCapturedStderr(), "rifle.wpn: line 5: \"x-2.5\" is not a number\n");
	EXPECT_FALSE(text.NextInSection());
	ASSERT_TRUE(text.NextLine() && text.TakeWord("[sight]") && text.NextLine() && text.TakeWord("zoom"));

	ForgetComplaints();
	testing::internal::CaptureStderr();
	EXPECT_EQ(text.Number(4), 4);
	EXPECT_EQ(text.Number(5), 5);
	EXPECT_EQ(testing::internal::GetCapturedStderr(), "rifle.wpn: line 7: \"far\" is not a number\n");
	EXPECT_FALSE(text.NextLine());
}
