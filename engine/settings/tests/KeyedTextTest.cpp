/*
 * Checks the tables that are read from keyed text: number constants, language strings, and the
 * sample disc's languages against each other. The first tests load small texts with one oddity on
 * each line and then ask by name. The gamepad test also drives the input layer, because a string's
 * wording follows the device that was used last. The last test reads the real assets and compares
 * their sets of keys.
 */
#include "engine/settings/KeyedText.h"
#include "engine/files/KRAssetManager.h"
#include "engine/settings/KRConstants.h"
#include "engine/settings/KRLanguageStrings.h"
#include "platform/console/kpad.h"
#include "platform/console/tests/TestGamepad.h"
#include "platform/console/tests/TestInput.h"
#include "platform/console/vi.h"
#include "tests/TestFolders.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <iterator>
#include <set>
#include <vector>

TEST(KRConstants, ValuesByName)
{
	KRConstants constants;
	// The blank line is passed over, the second walkspeed loses to the first whatever its letter
	// case, and a key without a TAB reads as 0. Whole numbers drop the fraction towards zero, so
	// -2.9 gives -2.
	constants.LoadBuffer("Name\tValue\r\n\r\nWalkSpeed\t2.9\tmetres\r\nwalkspeed\t7\nFall\t-2.9e0\nempty\nlast\t4");
	const struct
	{
		const char *name;
		float value;
		int32_t whole;
	} cases[] = {{"WALKSPEED", 2.9f, 2}, {"fall", -2.9f, -2}, {"empty", 0, 0},
	             {"last", 0, 0}, // cut off: its line does not end
	             {"Name", 0, 0},         {"nobody", 0, 0},    {nullptr, 0, 0}};
	for (const auto &[name, value, whole] : cases)
	{
		EXPECT_EQ(constants.GetFloat(name), value) << (name ? name : "null");
		EXPECT_EQ(constants.GetSInt32(name), whole) << (name ? name : "null");
	}
	// A new load replaces the old table even when it brings no entries: fall is gone afterwards.
	EXPECT_EQ(constants.LoadBuffer("a heading and nothing else\n"), 0u);
	EXPECT_EQ(constants.GetFloat("fall"), 0);
}

TEST(KRLanguageStrings, AMissingLanguageLeavesThePresentOne)
{
	TestFolders folders;
	folders.PutOnDisc("libs.txt", ".");
	// The doubled backslashes put a backslash and an n into the asset, which GetString gives back
	// as a carriage return and a line feed. A key without a TAB has an empty text, which differs
	// from the null of an unknown key.
	folders.PutOnDisc("txt/german.txt", "Key\tText\nmenu_quit\tEnde\\n\\njetzt\nmenu_empty\n");
	folders.PutOnDisc("txt/french.txt", "Key\tText\n");
	KRAssetManager assets("AssetManager", "libs.txt");
	KRLanguageStrings strings;
	EXPECT_TRUE(strings.SetLanguage("German"));
	EXPECT_FALSE(strings.SetLanguage("latin"));
	EXPECT_FALSE(strings.SetLanguage(KRLanguageStrings::ITALIAN)); // not on this disc
	EXPECT_FALSE(strings.SetLanguage(KRLanguageStrings::FRENCH));  // without a text
	EXPECT_EQ(strings.GetLanguage(), KRLanguageStrings::GERMAN);
	EXPECT_STREQ(strings.GetString("Menu_Quit"), "Ende\r\n\r\njetzt");
	EXPECT_STREQ(strings.GetString("menu_empty"), "");
	EXPECT_EQ(strings.GetString("menu_nothing"), nullptr);
}

TEST(KRLanguageStrings, NameWhatToPressOnTheDeviceInUse)
{
	VIInit();
	KPADReset();
	TestGamepad gamepad;
	KRLanguageStrings strings;
	// The wording before the bar is for the keyboard, the one after it for the gamepad. Braces
	// without a bar give the same on both, and a brace that is never closed stays as written.
	strings.LoadBuffer("Key\tText\nuse\tPress {F|A}, {hold it|and\\nlet go} {Q}.\nopen\t{F|A\n");
	const auto read = [&]
	{
		KPADStatus sample;
		int32_t status;
		for (int i = 0; i < 3; ++i)
			KPADReadEx(0, &sample, 1, &status);
		return std::string(strings.GetString("use"));
	};
	EXPECT_EQ(read(), "Press F, hold it Q.");
	gamepad.Press(SDL_CONTROLLER_BUTTON_B, true);
	read();
	gamepad.Press(SDL_CONTROLLER_BUTTON_B, false);
	EXPECT_EQ(read(), "Press A, and\r\nlet go Q.");
	// The key is down and up again before the next sample is read, and this short tap must still
	// bring the keyboard's wording back.
	PushKey(SDL_SCANCODE_W, true);
	PushKey(SDL_SCANCODE_W, false);
	EXPECT_EQ(read(), "Press F, hold it Q.");
	EXPECT_STREQ(strings.GetString("open"), "{F|A");
}

// What one language lacks, or says without the name that belongs into it, or for the keyboard alone, would only be seen
// by those who speak it.
TEST(SampleDisc, SaysTheSameInEveryLanguage)
{
	KRAssetManager assets("AssetManager", "libs.txt");
	const auto list = [](const char *language)
	{
		// A text with two names and a choice of buttons under the key "hint" is listed as
		// "hint%%{". A translation that loses one name gives "hint%{", so both forms turn up as
		// different.
		std::set<std::string> keys; // each with a % for every name in its text, and a { if it says what to press
		for (const auto &[key, text] : LoadKeyedText(language, "txt"))
			keys.insert(key + std::string(std::count(text.begin(), text.end(), '%'), '%') +
			            (text.find('{') != text.npos ? "{" : ""));
		return keys;
	};
	const std::set<std::string> english = list("english");
	// Without this, assets that failed to load would give empty sets, and those would pass as
	// equal.
	EXPECT_GT(english.size(), 1u);
	for (const char *language : {"uk", "german", "french", "spanish", "italian"})
	{
		const std::set<std::string> other = list(language);
		std::vector<std::string> different;
		std::set_symmetric_difference(english.begin(), english.end(), other.begin(), other.end(),
		                              std::back_inserter(different));
		EXPECT_EQ(different, std::vector<std::string>()) << language;
	}
}
