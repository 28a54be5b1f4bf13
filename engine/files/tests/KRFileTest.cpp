/*
 * Checks how file handles find, replace and share data. Reading tries the disc folder before the
 * save folder; writing goes to the save folder and shows there on closing. A handle may also open
 * a window of another file, or a block of memory, packed or not. The tests run on temporary
 * folders, apart from the two that need memory alone.
 */
#include "engine/files/KRFile.h"

#include "engine/files/KRStdio.h"
#include "engine/files/KRTOC.h"
#include "engine/files/KRURL.h"
#include "engine/foundation/KRMemory.h"
#include "tests/TestFolders.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <iterator>

namespace
{
std::string ReadRest(KRFile &file)
{
	std::string text(file.RemainingSize(), 0);
	file.Read(text.data(), 1, static_cast<uint32_t>(text.size()));
	return text;
}

void Save(const char *path, const std::string &text)
{
	KRFile file(path, "w");
	file.WriteString(text.c_str());
	ASSERT_TRUE(file.Close()) << path;
}
} // namespace

TEST(KRFile, LooksOnTheDiscFirstWhateverTheSpelling)
{
	TestFolders folders;
	Save("notes.txt", "saved");
	// ReadRest takes a reference to a KRFile that is not const, to which a temporary would not
	// bind; the object behind the pointer does, and it lives until the statement ends.
	EXPECT_EQ(ReadRest(*std::make_unique<KRFile>("notes.txt", "r")), "saved");

	folders.PutOnDisc("Data/Notes.txt", "from the disc");
	folders.PutOnDisc("notes.txt", "from the disc's root");
	for (const char *path : {"data/notes.txt", "/DATA/NOTES.TXT", "data\\notes.txt", "./data//./notes.txt"})
	{
		KRFile file(path, "rb");
		EXPECT_EQ(ReadRest(file), "from the disc") << path;
	}
	EXPECT_EQ(ReadRest(*std::make_unique<KRFile>("notes.txt", "r")), "from the disc's root");
	EXPECT_EQ(folders.ReadSaved("data/notes.txt"), "saved");
}

TEST(KRFile, WritingReplacesTheOldFileWhenItIsClosed)
{
	TestFolders folders;
	Save("notes.txt", "old");
	{
		KRFile file("notes.txt", "w");
		file.Format("%s %d", "new", 1);
		EXPECT_EQ(folders.ReadSaved("data/notes.txt"), "old");
		// Goes back over text that is not saved yet, so "new 1" becomes "New 1".
		EXPECT_TRUE(file.Seek(0, SEEK_SET));
		file.WriteString("N");
	} // a handle that goes out of scope closes its file
	EXPECT_EQ(folders.ReadSaved("data/notes.txt"), "New 1");

	Save("/tmp/notes.txt", "until the next start");
	EXPECT_TRUE(KRFileExists("/tmp/notes.txt"));
	// A change on the disc has it looked through again, which counts as the next start and empties
	// /tmp.
	folders.PutOnDisc("next.txt", "start");
	EXPECT_FALSE(KRFileExists("/tmp/notes.txt"));

	KRFile more("notes.txt", "a");
	more.WriteString(", 2");
	EXPECT_EQ(more.Size(), 8u);
	EXPECT_TRUE(more.Close());
	EXPECT_EQ(folders.ReadSaved("data/notes.txt"), "New 1, 2");
}

// Out: from the disc, from the save folder, and for writing. The secret lies beside both folders.
TEST(KRFile, OpensNothingOutsideItsFolders)
{
	TestFolders folders;
	const std::string secret = folders.m_Root / "secret.txt";
	folders.PutOnDisc("../secret.txt", "secret");
	// If the secret were not there, the refusals below would prove nothing.
	ASSERT_EQ(ReadWholeFile(secret), "secret");
	std::filesystem::create_symlink(secret, folders.m_Root / "disc/link.txt");
	std::filesystem::create_directory_symlink(folders.m_Root, folders.m_Root / "disc/linked");
	std::filesystem::create_symlink(secret, folders.m_Root / "save/data/saved.txt");
	std::filesystem::create_directory_symlink(folders.m_Root, folders.m_Root / "save/data/out");
	folders.PutOnDisc("here.txt", "here"); // and the disc is looked through again

	const std::string paths[] = {"../secret.txt",
	                             "../../secret.txt",
	                             "/../secret.txt",
	                             "data/../../secret.txt",
	                             "..\\secret.txt",
	                             "link.txt",
	                             "saved.txt",
	                             "linked/secret.txt",
	                             "out/secret.txt",
	                             secret,
	                             "/" + secret,
	                             "C:" + secret,
	                             "..",
	                             "/",
	                             ""};
	for (const std::string &path : paths)
	{
		EXPECT_FALSE(KRFile(path.c_str(), "r").IsValid()) << path;
		EXPECT_FALSE(KRFileExists(path.c_str())) << path;
	}
	// Writing waits until the reading checks are done, since a file that it makes could be found
	// by a later one of them. Opening may succeed here; what counts is that the secret keeps its
	// text.
	for (const std::string &path : paths)
	{
		for (const char *mode : {"w", "a"})
			KRFile(path.c_str(), mode).WriteString("changed"); // may land somewhere in the save folder
	}
	EXPECT_EQ(ReadWholeFile(secret), "secret");
	// The secret is the third; one more entry would be something written outside the two folders.
	EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folders.m_Root), {}), 3); // with disc and save
}

TEST(KRFile, WindowsShareAFileWithoutDisturbingEachOther)
{
	TestFolders folders;
	folders.PutOnDisc("library.bin", "...onetwothree");
	KRFile library("library.bin", "rb");
	KRFile first, second;
	// Of the library's 14 bytes the first window has 3 to 8, "onetwo", and the second 9 to 13,
	// "three". Reading them by turns gives "otnherte" only if each keeps its own position.
	ASSERT_TRUE(first.Open(&library, 3, 6, "rb", "first"));
	ASSERT_TRUE(second.Open(&library, 9, 5, "rb", "second"));
	std::string text;
	for (int i = 0; i < 4; ++i)
	{
		text += static_cast<char>(first.GetChar());
		text += static_cast<char>(second.GetChar());
	}
	EXPECT_EQ(text, "otnherte");
	EXPECT_EQ(first.Tell(), 4u);
	char rest[10];
	// 4 of the 6 bytes are read, so a request for 10 gets the last 2, and the handle remembers
	// that it fell short.
	EXPECT_EQ(first.Read(rest, 1, 10), 2u);
	EXPECT_TRUE(first.WasCut());

	EXPECT_FALSE(first.Open(&library, 9, 6, "rb", "reaches past the end"));
	EXPECT_TRUE(library.Close());
	EXPECT_FALSE(second.IsValid());
}

TEST(KRFile, PackedMemoryReadsLikePlainMemory)
{
	const std::string text(10000, 'x');
	const std::string packed = Pack(text);

	KRTOCRecord record;
	// Joins a flag with the size after unpacking. The locator goes on pointing at this record, so
	// the changes below count when it is opened again.
	record.packing = KRTOCRecord::PACKED | 10000;
	const KRURL locator("packed", packed.data(), static_cast<uint32_t>(packed.size()), &record);
	KRFile file(&locator, "rb");
	EXPECT_EQ(ReadRest(file), text);

	record.packing = KRTOCRecord::PACKED | 10001; // room to spare
	ASSERT_TRUE(file.Open(&locator, "rb"));
	EXPECT_EQ(ReadRest(file), text);
	record.packing = KRTOCRecord::PACKED | 9999;
	EXPECT_FALSE(file.Open(&locator, "rb"));
	record.packing = KRTOCRecord::PACKED | KRTOCRecord::SIZE; // nobody pays for a gigabyte
	EXPECT_FALSE(file.Open(&locator, "rb"));
}

TEST(KRFile, MemoryIsNoLongerValidAtItsEnd)
{
	KRFile file;
	ASSERT_TRUE(file.Open("ab\ncd", 5, "rb", "text"));
	char line[11];
	EXPECT_STREQ(file.GetString(line, 10), "ab\n");
	EXPECT_EQ(KRfeof(&file), 0);
	EXPECT_EQ(KRfseek(&file, 4, SEEK_SET), 0);
	// This is the last byte, and with it the handle stops being valid: Tell and Size no longer
	// give position and length. KRfseek still accepts a step of -5 from there, back to the
	// beginning.
	EXPECT_EQ(file.GetChar(), 'd');
	EXPECT_EQ(file.Tell(), UINT32_MAX);
	EXPECT_EQ(file.Size(), 0u);
	EXPECT_NE(KRfeof(&file), 0);
	EXPECT_EQ(file.GetChar(), -1);
	EXPECT_FALSE(file.Seek(5, SEEK_SET));
	EXPECT_EQ(KRfseek(&file, -5, SEEK_CUR), 0);
	EXPECT_EQ(file.Write("x", 1, 1), 0u);
}

TEST(KRFile, LoadsAWholeFileWithRoomAroundIt)
{
	TestFolders folders;
	folders.PutOnDisc("start.txt", "hello");
	uint32_t size = 0;
	// Asks for 2 bytes before the contents and 1 behind them; size counts the file alone. The text
	// begins at block + 2 and the byte behind it ends the string, but block itself is what has to
	// be freed.
	char *block = static_cast<char *>(KRFileLoad("start.txt", "r", &size, 2, 1));
	ASSERT_TRUE(block);
	EXPECT_EQ(size, 5u);
	EXPECT_STREQ(block + 2, "hello");
	KRfreeWii(block);
	EXPECT_EQ(KRFileLoad("nothing.txt", "r", &size, 0, 0), nullptr);
	EXPECT_EQ(KRFileSize("nothing.txt"), 0u);
}
