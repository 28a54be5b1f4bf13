/*
 * Turns two fonts into sheets for the disc: pages of glyphs as textures and a table that says
 * where each glyph lies. A FontSheet opens its font and adds the box for missing characters first,
 * then takes ranges of characters, and Write comes last. Each glyph is measured, given room on the
 * last page, drawn there and noted in the table. Pages fill from left to right in rows, and a full
 * page is followed by a new one.
 */
#include "disc/maker/DiscMaker.h"
#include "disc/maker/pictures/Lettering.h"
#include "disc/maker/pictures/Picture.h"
#include "disc/maker/pictures/TextureFile.h"

#include <stb/stb_truetype.h>

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

namespace
{

// A larger page would have places that the one-byte x and y of a glyph cannot name.
constexpr int PAGE_SIZE = 256; // glyphs are found by bytes
constexpr int LINE_HEIGHT = 34;
constexpr int BASELINE = 29; // below the line's top: the highest accents just fit
constexpr float EM_SIZE = 30;

// Clear texels around each glyph that belong to it, so that its outline fades out in the smaller levels too.
constexpr int MARGIN = 2;

// One entry of the table, 12 bytes in the file with its two bytes of padding. The first offset is
// signed, because ink may begin left of the pen.
struct Glyph
{
	uint16_t code;
	uint8_t page, x, y, width, height;
	int8_t offsetX;
	uint8_t offsetY, advance;
};

struct CodeRange
{
	int first, last;
};

// Draws glyphs onto pages, row by row.
class FontSheet
{
public:
	// The outlines keep pointing into m_aFile, so its bytes must stay where they are as long as
	// glyphs are drawn.
	FontSheet(const char *font, int shiftUp) : m_aFile(ReadFontFile(font)), m_nShiftUp(shiftUp)
	{
		stbtt_InitFont(&m_Outlines, m_aFile.data(), 0);
		m_fScale = stbtt_ScaleForMappingEmToPixels(&m_Outlines, EM_SIZE);
		Add(0, 0); // the box that stands for missing characters
	}

	void AddCharacters(const CodeRange &range)
	{
		// Index 0 means that the font lacks the character; it gets no entry. Entries keep the
		// order in which they are added, and as the ranges below ascend, so do the codes.
		for (int code = range.first; code <= range.last; ++code)
			if (const int outline = stbtt_FindGlyphIndex(&m_Outlines, code))
				Add(code, outline);
	}

	void Write(DiscWriter &disc, const std::string &name) const
	{
		std::vector<uint8_t> file;
		// High byte first: 34 is written as 00 22 in hexadecimal.
		const auto put16 = [&](size_t value)
		{
			file.push_back(static_cast<uint8_t>(value >> 8));
			file.push_back(static_cast<uint8_t>(value));
		};
		for (const size_t value : {m_aGlyphs.size(), m_aPages.size(), size_t{LINE_HEIGHT}, size_t{0}})
			put16(value);
		for (const Glyph &glyph : m_aGlyphs)
		{
			put16(glyph.code);
			put16(0);
			// Width and height are stored one less than they are, so 12 texels are written as 11.
			file.insert(file.end(), {glyph.page, glyph.x, glyph.y, static_cast<uint8_t>(glyph.width - 1),
			                         static_cast<uint8_t>(glyph.height - 1), static_cast<uint8_t>(glyph.offsetX),
			                         glyph.offsetY, glyph.advance});
		}
		disc.Write("FCD", name, file);
		for (size_t i = 0; i < m_aPages.size(); ++i)
			WriteTexture(disc, name + std::to_string(i), m_aPages[i], TexelFormat::IA8);
	}

private:
	void Add(int code, int outline)
	{
		int left, top, right, bottom, advance;
		stbtt_GetGlyphBitmapBox(&m_Outlines, outline, m_fScale, m_fScale, &left, &top, &right, &bottom);
		stbtt_GetGlyphHMetrics(&m_Outlines, outline, &advance, nullptr);
		// Glyphs cannot begin above the line: there the margin is what room is left.
		const int inkTop = BASELINE + top - m_nShiftUp;
		// With no shift, a top of -28 puts the ink 1 texel below the line's top, so only 1 texel
		// of margin fits above it and the glyph begins at 0. A top of -20 leaves the full margin
		// of 2 and begins at 7.
		const int marginTop = std::clamp(inkTop, 0, MARGIN);
		const int width = right - left + 2 * MARGIN, height = bottom - top + marginTop + MARGIN;
		// Must come before anything is drawn or noted, as it may move the pen or open a new page.
		FindRoom(width, height);

		// A space has no ink; one byte keeps the buffer from being empty.
		std::vector<uint8_t> ink(std::max(1, (right - left) * (bottom - top)));
		stbtt_MakeGlyphBitmap(&m_Outlines, ink.data(), right - left, bottom - top, right - left, m_fScale, m_fScale,
		                      outline);
		for (int y = 0; y < bottom - top; ++y)
			for (int x = 0; x < right - left; ++x)
				m_aPages.back().At(m_nX + MARGIN + x, m_nY + marginTop + y).a = ink[y * (right - left) + x] / 255.0f;

		m_aGlyphs.push_back({static_cast<uint16_t>(code), static_cast<uint8_t>(m_aPages.size() - 1),
		                     static_cast<uint8_t>(m_nX), static_cast<uint8_t>(m_nY), static_cast<uint8_t>(width),
		                     static_cast<uint8_t>(height), static_cast<int8_t>(left - MARGIN),
		                     static_cast<uint8_t>(inkTop - marginTop),
		                     static_cast<uint8_t>(std::lround(advance * m_fScale))});
		m_nX += width;
	}

	void FindRoom(int width, int height)
	{
		// At x = 250 a glyph 12 wide would end at 262, so it opens the next row, below the tallest
		// glyph of this one.
		if (m_nX + width > PAGE_SIZE)
		{
			m_nX = 0;
			m_nY += m_nRowHeight;
			m_nRowHeight = 0;
		}
		// Height is checked for every glyph, because a tall one can outgrow the page even in the
		// middle of a row.
		if (m_aPages.empty() || m_nY + height > PAGE_SIZE)
		{
			// White and clear: glyphs change only the alpha, so their edges never blend towards
			// black.
			m_aPages.emplace_back(PAGE_SIZE, PAGE_SIZE, KRCOLORVALUE{1, 1, 1, 0});
			m_nX = m_nY = m_nRowHeight = 0;
		}
		m_nRowHeight = std::max(m_nRowHeight, height);
	}

	std::vector<uint8_t> m_aFile;
	stbtt_fontinfo m_Outlines;
	float m_fScale;
	int m_nShiftUp;
	std::vector<Glyph> m_aGlyphs;
	std::vector<Picture> m_aPages;
	int m_nX = 0, m_nY = 0, m_nRowHeight = 0; // where the next glyph goes on the last page
};

} // namespace

void MakeFonts(DiscWriter &disc)
{
	// All that the languages of western and middle Europe write.
	FontSheet arial("DejaVuSansCondensed", 0);
	for (const CodeRange &range : {CodeRange{0x20, 0x7E},
	                               {0xA0, 0x17F},
	                               {0x218, 0x21B},
	                               {0x2013, 0x2014},
	                               {0x2018, 0x201E},
	                               {0x2020, 0x2022},
	                               {0x2026, 0x2026},
	                               {0x2030, 0x2030},
	                               {0x2039, 0x203A},
	                               {0x20AC, 0x20AC},
	                               {0x2122, 0x2122}})
		arial.AddCharacters(range);
	arial.Write(disc, "arial");

	// What other fonts lack comes from here. The program draws these 5 texels lower than the file says.
	FontSheet symbol("DejaVuSans", 5);
	for (const CodeRange &range : {CodeRange{0x2190, 0x2199},
	                               {0x221E, 0x221E},
	                               {0x2248, 0x2248},
	                               {0x2260, 0x2265},
	                               {0x25A0, 0x25A1},
	                               {0x25B2, 0x25C7},
	                               {0x25CB, 0x25CF},
	                               {0x2605, 0x2606},
	                               {0x2620, 0x2620},
	                               {0x2660, 0x2667},
	                               {0x2690, 0x2691},
	                               {0x26A0, 0x26A0},
	                               {0x2713, 0x2718}})
		symbol.AddCharacters(range);
	symbol.Write(disc, "symbol");
}
