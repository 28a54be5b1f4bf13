/*
 * Writes changed settings out, checks the bytes, and reads them back through a second object, then
 * feeds Init hand-made bytes with parts missing or unknown. A record is eight bytes, a setting's
 * number and then its value, and an end mark closes the list. What no whole record gives keeps its
 * default, such as 90 for music.
 */
#include "engine/settings/KRPreferences.h"

#include "tests/TestFolders.h"

#include <fstream>
#include <gtest/gtest.h>

TEST(KRPreferences, ComeBackFromTheirFile)
{
	TestFolders folders;
	KRPreferences changed;
	changed.SetPref(PREF_SOUND, PREF_SOUND_MUSIC, 35);
	changed.SetPref(PREF_VIDEO, PREF_VIDEO_SENSITIVITY, 300);
	changed.SetPref(PREF_FURTHER, 0, 8);
	changed.SetPref(PREF_SOUND, 4, 1); // there is none
	ASSERT_TRUE(changed.WritePrefs());

	const std::string bytes = folders.ReadSaved("data/Options.txt");
	// 18 records of 8 bytes make 144, and the end mark brings it to 152, so the setting that does
	// not exist has added nothing.
	ASSERT_EQ(bytes.size(), 152u);                                         // 18 settings and the end
	EXPECT_EQ(bytes.substr(0, 8), std::string("\x10\0\0\0\0\0\0\x23", 8)); // most significant byte first
	EXPECT_EQ(bytes.substr(144), "\xFE\xDC\x12\x34\xFE\xDC\x12\x34");

	KRPreferences read;
	read.Init();
	EXPECT_EQ(read.GetPref(PREF_SOUND, PREF_SOUND_MUSIC), 35);
	EXPECT_EQ(read.GetPref(PREF_SOUND, PREF_SOUND_EFFECTS), 100);
	EXPECT_EQ(read.GetPref(PREF_VIDEO, PREF_VIDEO_SENSITIVITY), 300);
	EXPECT_EQ(read.GetPref(PREF_FURTHER, 0), 3); // never saved
}

TEST(KRPreferences, DamagedFilesKeepWhatIsWhole)
{
	const std::string music("\x10\0\0\0\0\0\0\x23", 8);
	const std::string effects("\x10\0\0\1\0\0\0\x24", 8);
	// Three records whose numbers belong to no setting. They must be skipped one by one, for the
	// records after them still count.
	const std::string nowhere("\x10\0\0\7\0\0\0\1\0\0\0\x20\0\0\0\1\x30\0\0\0\0\0\0\1", 24);
	const std::string end("\xFE\xDC\x12\x34\xFE\xDC\x12\x34");
	const struct
	{
		std::string bytes;
		// The end mark stops the reading even when a good record follows it, and a record cut to 7
		// bytes is dropped without harm to the one before it.
		int32_t music, effects;
	} cases[] = {{"", 90, 100},
	             {end + music, 90, 100},
	             {music + effects.substr(0, 7), 35, 100},
	             {nowhere + music + effects, 35, 36}};
	TestFolders folders;
	for (const auto &[bytes, expectedMusic, expectedEffects] : cases)
	{
		// The stream is a temporary that closes at the end of this statement, so the bytes are on
		// disc before Init reads them.
		std::ofstream(folders.m_Root / "save/data/Options.txt", std::ios::binary) << bytes;
		KRPreferences preferences;
		preferences.Init();
		EXPECT_EQ(preferences.GetPref(PREF_SOUND, PREF_SOUND_MUSIC), expectedMusic);
		EXPECT_EQ(preferences.GetPref(PREF_SOUND, PREF_SOUND_EFFECTS), expectedEffects);
		EXPECT_EQ(preferences.GetPref(PREF_VIDEO, PREF_VIDEO_BRIGHTNESS), 10);
	}
}
