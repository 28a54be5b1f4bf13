/*
 * Feeds small texts straight to the constants and the language strings, without assets, to pin
 * down how lines, keys and values are read.
 */
#include "engine/app/KRConstants.h"
#include "engine/app/KRLanguageStrings.h"

#include <gtest/gtest.h>

TEST(KRConstants, ValuesByName)
{
	KRConstants constants;
	// Mixes both kinds of line end, a blank line, a third field, a repeated key and a key without
	// a value.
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
	EXPECT_EQ(constants.LoadBuffer("a heading and nothing else\n"), 0u);
	// Loading replaces the former table, even with an empty one.
	EXPECT_EQ(constants.GetFloat("fall"), 0);
}

TEST(KRLanguageStrings, AMissingLanguageLeavesThePresentOne)
{
	KRLanguageStrings strings;
	strings.LoadBuffer("Key\tText\nmenu_quit\tQuit\\n\\nnow\nmenu_empty\n");
	// The second round proves that the failed language changes of the first have left the strings
	// in place.
	for (int i = 0; i < 2; ++i)
	{
		EXPECT_STREQ(strings.GetString("Menu_Quit"), "Quit\r\n\r\nnow");
		EXPECT_STREQ(strings.GetString("menu_empty"), "");
		EXPECT_EQ(strings.GetString("menu_nothing"), nullptr);
		EXPECT_FALSE(strings.SetLanguage("latin"));
		EXPECT_FALSE(strings.SetLanguage(KRLanguageStrings::ITALIAN));
	}
	EXPECT_EQ(strings.GetLanguage(), KRLanguageStrings::ENGLISH);
}
