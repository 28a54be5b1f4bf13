/*
 * Checks fonts from their stored bytes up to the pixels on the screen. The font is made here, with
 * solid glyphs 8 or 6 texels apart, so that widths and places can be worked out by hand. Tests put
 * their files first and then call Start, which makes the font manager; the drawing tests add a
 * picture and peek at its pixels.
 */
#include "engine/render/fonts/XFont.h"

#include "engine/foundation/KRMath.h"
#include "engine/render/tests/RenderAssets.h"
#include "tests/Damage.h"

#include <cstring>
#include <gtest/gtest.h>
#include <numbers>
#include <vector>

namespace
{

// A font with glyphs that are 10 texels high and fill their place: the missing one, the blank, "-", and "a" to the last
// letter. Each takes 8 texels of a line, the missing one 6.
std::string MakeFont(bool littleEndian = false, char last = 'z')
{
	std::string file;
	const auto put16 = [&](int value)
	{
		const char high = char(value >> 8), low = char(value);
		file += littleEndian ? std::string{low, high} : std::string{high, low};
	};
	std::vector<int> codes = {0, ' ', '-'};
	for (int code = 'a'; code <= last; ++code)
		codes.push_back(code);
	// The header is four 16-bit values, 8 bytes: glyphs, pages, height and a zero. With 12 bytes
	// for each glyph behind it, the font up to 'c' has 6 glyphs and 80 bytes.
	for (const int value : {int(codes.size()), 1, 10, 0})
		put16(value);
	for (const int code : codes)
	{
		put16(code);
		put16(0);
		file += {0, 0, 0, 7, 9, 0, 0, char(code ? 8 : 6)}; // page, x, y, width - 1, height - 1, offsets, advance
	}
	return file;
}

struct Fonts : RenderAssets
{
	Fonts()
	{
		Put("FCD", "arial", MakeFont());
		Put("wtx", "arial0", MakePlainTexture({255, 255, 255, 255}));
	}
	~Fonts() { m_pFonts.reset(); }
	void Start()
	{
		RenderAssets::Start();
		m_pFonts = std::make_unique<XFontManager>();
	}

	std::unique_ptr<XFontManager> m_pFonts;
};

} // namespace

TEST(XFont, DecodesTextWithoutReadingPastIt)
{
	// Well-formed UTF-8 is taken whole: C3 A9 gives 0xE9 from two bytes. A byte that starts no
	// complete sequence is taken alone and read as Windows-1252, so 80 is the euro sign, while 81,
	// which has no character there, keeps its value.
	const struct
	{
		const char *text;
		uint32_t bytes, code;
	} cases[] = {
	    {"a", 1, 'a'},       {"\xC3\xA9", 2, 0xE9}, {"\xE2\x82\xAC", 3, 0x20AC}, {"\xF0\x9F\x98\x80", 4, 0x1F600},
	    {"\x80", 1, 0x20AC}, {"\x81", 1, 0x81},     {"\x9F", 1, 0x178},          {"\xA0", 1, 0xA0},
	    {"", 0, 0},          {"\xC3", 1, 0xC3},     {"\xE2\x82", 1, 0xE2},       {"\xF0\x9F\x98", 1, 0xF0},
	};
	for (const auto &test : cases)
	{
		// Not 0, so that the empty text shows whether the code is written at all.
		uint32_t code = 1;
		const std::vector<char> exact(test.text, test.text + std::strlen(test.text) + 1); // the sanitizer sees its end
		EXPECT_EQ(XFont::GetNextCharacter(exact.data(), &code), test.bytes) << test.code;
		EXPECT_EQ(code, test.code);
	}
}

TEST(XFont, MeasuresAndBreaksText)
{
	Fonts fonts;
	fonts.Put("FCD", "swapped", MakeFont(true));
	fonts.Put("wtx", "swapped0", MakePlainTexture({}));
	fonts.Start();
	for (const char *name : {"arial", "swapped", "orbitbold"})
	{
		XFont *font = fonts.m_pFonts->GetXFont(name, 10);
		ASSERT_TRUE(font) << name;
		EXPECT_EQ(font->GetScaledFontHeight(), 10u);
		// With true the first line alone is measured, 2 * 8; with false the widest one counts, 3 *
		// 8.
		EXPECT_EQ(font->GetTextWidth("ab\nabc", 6, true), 16);
		EXPECT_EQ(font->GetTextWidth("ab\nabc", 6, false), 24);
		EXPECT_EQ(font->GetTextWidth("aA", 2, false), 14); // no font has the "A"
	}
	EXPECT_EQ(fonts.m_pFonts->GetXFont("arial", 5)->GetTextWidth("abc", 3, false), 12);

	// A line breaks after a blank or a hyphen if it can. At 64, eight characters fit, but "hello
	// wo" goes back to "hello ". Without such a place it breaks before the character that does not
	// fit, and a line takes at least one character, or the text would never end.
	const struct
	{
		const char *text;
		float width;
		std::vector<std::string> lines;
	} cases[] = {
	    {"hello world", 64, {"hello ", "world"}},
	    {"hello world", 100, {"hello world"}},
	    {"well-known", 56, {"well-", "known"}},
	    {"abcdefgh", 33, {"abcd", "efgh"}}, // longer than a line
	    {"abcd ef", 33, {"abcd ", "ef"}},   // the blank that did not fit starts no line
	    {"ab", 3, {"a", "b"}},              // narrower than any character
	    {"ab\r\ncd\n\nef", 100, {"ab\r\n", "cd\n", "\n", "ef"}},
	    {"", 100, {}},
	};
	const XFont *font = fonts.m_pFonts->GetXFont("arial", 10);
	for (const auto &test : cases)
	{
		const char *starts[8];
		const int32_t length = int32_t(std::strlen(test.text));
		const int32_t count = font->CalcLineBreaks(test.text, length, test.width, 8, starts);
		std::vector<std::string> lines;
		// The first line's start is not stored: starts[0] is where the second one begins, and the
		// last line runs to the end of the text.
		for (int32_t i = 0; i < count; ++i)
			lines.emplace_back(i ? starts[i - 1] : test.text, i + 1 < count ? starts[i] : test.text + length);
		EXPECT_EQ(lines, test.lines) << test.text;
		// Without room for starts the lines are still counted.
		EXPECT_EQ(font->CalcLineBreaks(test.text, length, test.width, 0, nullptr), count);
	}
}

TEST(XFont, RefusesDamagedFonts)
{
	const std::string good = MakeFont(false, 'c');
	// Changes one byte of the good font. Offsets 1, 3 and 5 are the low bytes of the glyph count,
	// page count and height; 12 is the page of the first glyph, where 1 is too high for a font
	// with one page.
	const auto with = [&](size_t offset, char byte)
	{
		std::string file = good;
		file[offset] = byte;
		return file;
	};
	const struct
	{
		const char *name;
		std::string file;
	} cases[] = {
	    {"header", good.substr(0, 7)}, {"cut", good.substr(0, good.size() - 1)},
	    {"noglyphs", with(1, 0)},      {"nopages", with(3, 0)},
	    {"manypages", with(3, 33)},    {"noheight", with(5, 0)},
	    {"strangepage", with(12, 1)},  {"withoutitspage", good},
	};
	Fonts fonts;
	for (const auto &test : cases)
	{
		fonts.Put("FCD", test.name, test.file);
		if (std::strcmp(test.name, "withoutitspage") != 0)
			fonts.Put("wtx", std::string(test.name) + "0", MakePlainTexture({}));
	}
	fonts.Start();
	for (const auto &test : cases)
		EXPECT_EQ(fonts.m_pFonts->GetXFont(test.name, 10), nullptr) << test.name;
	EXPECT_EQ(fonts.m_pFonts->GetXFont(std::string(100, 'a').c_str(), 10), nullptr);

	ExpectSurvivesDamage(good,
	                     [&](const std::string &bytes)
	                     {
		                     // Damaged bytes may still make a font, so either result will do as
		                     // long as loading and measuring survive. The texture put for "cut" is
		                     // there for those that load.
		                     fonts.Overwrite("FCD", "cut", bytes);
		                     XFont *font = fonts.m_pFonts->GetXFont("cut", 10);
		                     if (font)
			                     font->GetTextWidth("abc", 3, false);
		                     fonts.m_pFonts->ReleaseXFont(font);
	                     });
}

TEST(XFont, DrawsEachAlignmentWhereItBelongs)
{
	// Declared before the fonts, so that it is destroyed after them.
	TestPicture picture;
	Fonts fonts;
	fonts.Start();
	XFont *font = fonts.m_pFonts->GetXFont("arial", 10);

	// A rectangle from 64 to 576 pixels, and a text 16 pixels wide
	const KRFLOATRECT rectangle{100.0f / 456, 0.1f, 1, 0.9f};
	// Of the 512 pixels the text leaves 496 free. Centred it starts at 64 + 248 = 312, at the
	// right at 576 - 16 = 560.
	const struct
	{
		uint32_t flags;
		uint32_t left;
	} cases[] = {{XFONT_LEFT, 64}, {XFONT_CENTER, 312}, {XFONT_RIGHT, 560}};
	for (const auto &test : cases)
	{
		picture.m_pRenderer->Clear(true, true);
		font->DrawText("ab\nab", 5, rectangle, test.flags, 0xFF8000FF);
		const GXColor orange{255, 128, 0, 255}, black{0, 0, 0, 255};
		EXPECT_PRED2(LooksLike, GXPeekPixel(test.left, 100), orange) << test.flags;
		EXPECT_PRED2(LooksLike, GXPeekPixel(test.left + 15, 109), orange) << test.flags;
		EXPECT_PRED2(LooksLike, GXPeekPixel(test.left - 1, 100), black) << test.flags;
		EXPECT_PRED2(LooksLike, GXPeekPixel(test.left + 16, 100), black) << test.flags;
		EXPECT_PRED2(LooksLike, GXPeekPixel(test.left, 99), black) << test.flags;
		EXPECT_PRED2(LooksLike, GXPeekPixel(test.left, 114), orange)
		    << test.flags; // the second line, half a height further down
		EXPECT_PRED2(LooksLike, GXPeekPixel(test.left, 115), black) << test.flags;
	}
}

TEST(XFont, LabelsStandInTheSceneOneAfterTheOther)
{
	TestPicture picture;
	Fonts fonts;
	fonts.Start();
	XFont *font = fonts.m_pFonts->GetXFont("arial", 10);
	KRMATRIX projection;
	MatPerspectiveFOV(&projection, std::numbers::pi_v<float> / 2, 1, 1, 50000);
	picture.m_pRenderer->SetTransform(KRTRANSFORM_PROJECTION, projection);
	picture.m_pRenderer->SetTransform(KRTRANSFORM_VIEW, {});

	// With 90 degrees of view, a point 100 away sees 100 to each side, so 50 is half way out: x is
	// 160 or 480 of 640, y is 114 or 342 of 456. Centring moves the second text 8 pixels left, to
	// 472.
	const struct
	{
		KRVECTOR3 position;
		uint32_t flags, left, top; // where the text of 16 pixels begins
	} cases[] = {
	    {{-50, 50, -100}, XFONT_LEFT, 160, 114},
	    {{50, -50, -100}, XFONT_CENTER | XFONT_BOX_AT_POINT, 472, 342},
	};
	const GXColor orange{255, 128, 0, 255}, black{0, 0, 0, 255};
	for (const auto &test : cases)
	{
		font->DrawText3D(test.position, "ab", 0xFF8000FF, test.flags);
		EXPECT_PRED2(LooksLike, GXPeekPixel(test.left, test.top), orange) << test.left;
		EXPECT_PRED2(LooksLike, GXPeekPixel(test.left + 15, test.top + 9), orange) << test.left;
		EXPECT_PRED2(LooksLike, GXPeekPixel(test.left - 1, test.top), black) << test.left;
	}
	font->DrawText3D({0, 0, 100}, "behind the eye", 0xFF8000FF, XFONT_LEFT);
	// Dividing by the negative depth would put this text at the middle of the screen, 320 by 228,
	// where its first glyph would cover this pixel.
	EXPECT_PRED2(LooksLike, GXPeekPixel(324, 232), black);
}
