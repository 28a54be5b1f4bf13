/*
 * Pins down how numbers and words are scanned from text: what is skipped in front, where a piece
 * stops and what is returned. A scanner hands back the place behind its piece, so that calls can
 * be chained. The last test covers the short-lived texts of StrFormat and StrAlphaOnly.
 */
#include "engine/foundation/KRScan.h"

#include <gtest/gtest.h>

// Below, "rest" is what stands behind the scanned piece; null where the end was reached.

TEST(KRScan, WholeNumbers)
{
	// Only the signed scan knows hexadecimal, with a small x and small digits, so 0x1F stops at F
	// with 1. The natural scan passes over a minus sign. -4294967297 is -(2^32 + 1), which wraps
	// to -1, or to 1 without its sign.
	const struct
	{
		const char *text;
		int end; // characters before the end, 0 for none
		int32_t number;
		uint32_t natural;
		const char *rest, *restOfNatural;
	} cases[] = {
	    {"  -42;", 0, -42, 42, ";", ";"},      {"a - 42", 0, 42, 42, "", ""},
	    {"0x1f,", 0, 31, 0, ",", "x1f,"},      {"0x1F", 0, 1, 0, "F", "x1F"},
	    {"0X1F", 0, 0, 0, "X1F", "X1F"},       {"-4294967297 ", 0, -1, 1, " ", " "}, // wraps
	    {"12", 2, 12, 12, nullptr, nullptr},   {"1234", 2, 12, 12, nullptr, nullptr},
	    {"0x12", 1, 0, 0, nullptr, nullptr},   {"none", 0, 0, 0, "", ""},
	    {"none 5", 4, 0, 0, nullptr, nullptr},
	};
	for (const auto &[text, length, number, natural, rest, restOfNatural] : cases)
	{
		const char *end = length ? text + length : nullptr;
		// Starting at 7 proves that 0 is written even where no number is found.
		int32_t scanned = 7;
		uint32_t scannedNatural = 7;
		EXPECT_STREQ(ScanSInt32(text, &scanned, end), rest) << text;
		EXPECT_EQ(scanned, number) << text;
		EXPECT_STREQ(ScanUInt32(text, &scannedNatural, end), restOfNatural) << text;
		EXPECT_EQ(scannedNatural, natural) << text;
	}
}

TEST(KRScan, Fractions)
{
	// A leading dot is skipped like any other stray character, so .5 gives 5.
	const struct
	{
		const char *text;
		float number;
		const char *rest;
	} cases[] = {{"x=1.25;", 1.25f, ";"}, {"-0.5", -0.5f, ""}, {".5", 5, ""},
	             {"3e2", 3, "e2"},        {"7.", 7, ""},       {"", 0, ""}};
	for (const auto &[text, number, rest] : cases)
	{
		float scanned = 7;
		EXPECT_STREQ(ScanFloat(text, &scanned), rest) << text;
		EXPECT_FLOAT_EQ(scanned, number) << text;
	}

	const std::string colour = "0.5, 1 0.25";
	float r = 7, g = 7, b = 7, a = 7;
	EXPECT_EQ(ScanFloat(colour.c_str(), colour.c_str() + colour.size(), &r, &g, &b, &a), nullptr);
	// The text ends after three numbers, so a keeps its 7.
	EXPECT_EQ(r + g + b + a, 0.5f + 1 + 0.25f + 7);
	EXPECT_STREQ(ScanFloat(colour.c_str(), nullptr, &r, &g), ", 1 0.25");
}

TEST(KRScan, Words)
{
	const char *text = "  = -foo_bar2.5(x) end";
	std::string word;
	EXPECT_STREQ(ScanAlphaNum(text, word), "_bar2.5(x) end");
	EXPECT_EQ(word, "foo");
	EXPECT_STREQ(ScanArgument(text, word), " end");
	EXPECT_EQ(word, "foo_bar2.5(x)");
	EXPECT_STREQ(ScanValue(text, word), "(x) end");
	EXPECT_EQ(word, "-foo_bar2.5");
	// The given end is the underscore, and here it is returned itself instead of null.
	EXPECT_STREQ(ScanName(text, word, text + 8), "_bar2.5(x) end");
	EXPECT_EQ(word, "foo");
	EXPECT_STREQ(ScanName("()", word), "");
	EXPECT_EQ(word, "");
}

TEST(KRScan, ShortLivedTextsLastForThreeMore)
{
	const char *first = StrFormat("%s.hide(%d)", "door", 1);
	StrFormat("%2000d", 2);
	StrAlphaOnly("player2_x");
	EXPECT_STREQ(StrAlphaOnly("player2_x"), "playerx");
	EXPECT_STREQ(first, "door.hide(1)");
	// 1023 characters and the terminator make 1024 bytes; the rest is cut.
	EXPECT_EQ(std::string(StrFormat("%2000d", 2)).size(), 1023u);
}
