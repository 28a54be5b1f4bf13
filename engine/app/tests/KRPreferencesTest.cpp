/*
 * Checks the options file byte by byte through the real save system, then feeds damaged files to
 * Init. The tests share one file, "Options.txt", and each writes it before reading.
 */
#include "engine/app/KRPreferences.h"

#include "platform/wii/SaveLoadSystem.h"

#include <gtest/gtest.h>
#include <string>

namespace
{
constexpr uint32_t FILE_SIZE = 152; // of the defaults: 18 settings and the end, 8 bytes each

std::string ReadOptions()
{
	std::string bytes(FILE_SIZE, 0);
	SaveFileHandle file;
	EXPECT_TRUE(gSaveLoadSystem->OpenRootFile("Options.txt", &file, false));
	EXPECT_TRUE(gSaveLoadSystem->ReadSaveFileData(file, bytes.data(), FILE_SIZE));
	char more;
	// One more byte must fail to read, which proves that the file is exactly as long as expected.
	EXPECT_FALSE(gSaveLoadSystem->ReadSaveFileData(file, &more, 1));
	(void)gSaveLoadSystem->CloseSaveFile(file);
	return bytes;
}

// An empty string still creates the file, with nothing in it.
void WriteOptions(const std::string &bytes)
{
	SaveFileHandle file;
	ASSERT_TRUE(gSaveLoadSystem->OpenRootFile("Options.txt", &file, true));
	for (const char byte : bytes)
		ASSERT_TRUE(gSaveLoadSystem->WriteSaveFileData(file, &byte, 1));
	ASSERT_TRUE(gSaveLoadSystem->CloseSaveFile(file));
}
} // namespace

TEST(KRPreferences, ComeBackFromTheirFile)
{
	KRPreferences changed;
	changed.SetPref(PREF_SOUND, 0, 35);
	changed.SetPref(PREF_VIDEO, 18, 300);
	changed.SetPref(PREF_FURTHER, 0, 8);
	changed.SetPref(PREF_SOUND, 4, 1); // there is none
	ASSERT_TRUE(changed.WritePrefs());
	const std::string bytes = ReadOptions();
	// The key is 0x10000000, sound setting 0, and the value 0x23 is 35.
	EXPECT_EQ(bytes.substr(0, 8), std::string("\x10\0\0\0\0\0\0\x23", 8)); // most significant byte first
	EXPECT_EQ(bytes.substr(FILE_SIZE - 8), "\xFE\xDC\x12\x34\xFE\xDC\x12\x34");

	// A fresh object, so the changed values can come from nowhere but the file.
	KRPreferences read;
	read.Init();
	EXPECT_EQ(read.GetPref(PREF_SOUND, 0), 35);
	EXPECT_EQ(read.GetPref(PREF_SOUND, 1), 100);
	EXPECT_EQ(read.GetPref(PREF_VIDEO, 18), 300);
	EXPECT_EQ(read.GetPref(PREF_FURTHER, 0), 3); // never saved
}

TEST(KRPreferences, DamagedFilesKeepWhatIsWhole)
{
	// The length is given because the bytes contain zeros, at which a plain literal would end.
	const std::string music("\x10\0\0\0\0\0\0\x23", 8);
	const std::string effects("\x10\0\0\1\0\0\0\x24", 8);
	// Three whole records without a setting: sound 7, video 32 and a group 3. Reading must pass
	// over them and go on.
	const std::string nowhere("\x10\0\0\7\0\0\0\1\0\0\0\x20\0\0\0\1\x30\0\0\0\0\0\0\1", 24);
	const std::string end("\xFE\xDC\x12\x34\xFE\xDC\x12\x34");
	// In turn: an empty file, a setting behind the end mark, a second record one byte short, and
	// unknown records before good ones.
	const struct
	{
		std::string bytes;
		int32_t music, effects;
	} cases[] = {{"", 90, 100},
	             {end + music, 90, 100},
	             {music + effects.substr(0, 7), 35, 100},
	             {nowhere + music + effects, 35, 36}};
	for (const auto &[bytes, expectedMusic, expectedEffects] : cases)
	{
		WriteOptions(bytes);
		KRPreferences preferences;
		preferences.Init();
		EXPECT_EQ(preferences.GetPref(PREF_SOUND, 0), expectedMusic);
		EXPECT_EQ(preferences.GetPref(PREF_SOUND, 1), expectedEffects);
		EXPECT_EQ(preferences.GetPref(PREF_VIDEO, 0), 10);
	}
}
