/*
 * Draws text into pictures with stb_truetype. One walk over the letters serves both measuring and
 * drawing, so a text takes up the width that was measured for it. Lines are broken by measuring,
 * and the game's name is drawn on a layer of its own before it is cut in two.
 */
#include "disc/maker/pictures/Lettering.h"

#include "disc/maker/DiscMaker.h"
#include "disc/maker/pictures/Patterns.h"
#include "disc/maker/pictures/Shapes.h"

#include "engine/render/fonts/XFont.h"

#include <stb/stb_truetype.h>

#include <fstream>
#include <iterator>
#include <sstream>

std::vector<uint8_t> ReadFontFile(const std::string &name)
{
	const std::string path = "/usr/share/fonts/truetype/dejavu/" + name + ".ttf";
	std::ifstream stream(path, std::ios::binary);
	std::vector<uint8_t> bytes(std::istreambuf_iterator<char>(stream), {});
	if (bytes.empty())
		GiveUp(path, "is missing: everything on the disc is written with it");
	return bytes;
}

// The outlines keep a pointer into the file's bytes, so those must stay in place for as long as
// the font is used.
struct Lettering::Font
{
	std::vector<uint8_t> file;
	stbtt_fontinfo outlines;
	float width; // of the letters, over their own
};

// Calls the visitor with each letter's outline and its place, in texels. Returns the text's width.
template <typename Visitor>
float Lettering::ForLetters(const std::string &text, float size, float spacing, const Visitor &visitor) const
{
	const stbtt_fontinfo &outlines = m_pFont->outlines;
	// Goes across only: the width narrows the advances here and the letters in Write, but not
	// their height.
	const float scale = stbtt_ScaleForMappingEmToPixels(&outlines, size) * m_pFont->width;
	float x = 0;
	uint32_t code;
	for (const char *letter = text.c_str(); const uint32_t bytes = XFont::GetNextCharacter(letter, &code);
	     letter += bytes)
	{
		const int outline = stbtt_FindGlyphIndex(&outlines, static_cast<int>(code));
		int advance, bearing;
		stbtt_GetGlyphHMetrics(&outlines, outline, &advance, &bearing);
		visitor(outline, x);
		x += static_cast<float>(advance) * scale + spacing;
	}
	// Takes off the spacing behind the last letter: three letters of 10 with a spacing of 2
	// measure 36 - 2 = 34.
	return x - (text.empty() ? 0 : spacing);
}

Lettering::Lettering(bool bold, float width) : m_pFont(std::make_unique<Font>())
{
	m_pFont->file = ReadFontFile(bold ? "DejaVuSansCondensed-Bold" : "DejaVuSansCondensed");
	stbtt_InitFont(&m_pFont->outlines, m_pFont->file.data(), 0);
	m_pFont->width = width;
}

// Stands here because the unique_ptr needs the whole of Font to delete it, and the header just
// declares it.
Lettering::~Lettering() = default;

float Lettering::Measure(const std::string &text, float size) const
{
	return ForLetters(text, size, 0, [](int, float) {});
}

void Lettering::Write(Picture &picture, float x, float foot, float size, const KRCOLORVALUE &colour,
                      const std::string &text, Align align, float spacing) const
{
	const stbtt_fontinfo &outlines = m_pFont->outlines;
	const float down = stbtt_ScaleForMappingEmToPixels(&outlines, size), across = down * m_pFont->width;
	// Measured with the same spacing as is drawn, or spaced text would end up off its centre or
	// its right edge.
	if (align != Align::Left)
		x -= ForLetters(text, size, spacing, [](int, float) {}) / (align == Align::Right ? 1 : 2);
	ForLetters(
	    text, size, spacing,
	    [&](int outline, float offset)
	    {
		    // The fraction goes into the letter's rendering and the whole part into its place: a
		    // start of 10.3 draws it shifted by 0.3 from column 10. Rounding instead would make
		    // the gaps uneven.
		    const float start = x + offset, shift = start - std::floor(start);
		    int left, top, right, bottom;
		    stbtt_GetGlyphBitmapBoxSubpixel(&outlines, outline, across, down, shift, 0, &left, &top, &right, &bottom);
		    const int width = right - left, height = bottom - top;
		    // A space has no ink but still advances.
		    if (width <= 0 || height <= 0)
			    return;
		    std::vector<uint8_t> ink(static_cast<size_t>(width * height));
		    stbtt_MakeGlyphBitmapSubpixel(&outlines, ink.data(), width, height, width, across, down, shift, 0, outline);
		    // The box is measured from the foot with y going down, so top is negative for what
		    // stands above the line.
		    const int firstX = static_cast<int>(std::floor(start)) + left, firstY = static_cast<int>(foot) + top;
		    for (int i = 0; i < width * height; ++i)
		    {
			    const int column = firstX + i % width, row = firstY + i / width;
			    if (column < 0 || row < 0 || column >= picture.GetWidth() || row >= picture.GetHeight())
				    continue;
			    KRCOLORVALUE dot = colour;
			    dot.a *= static_cast<float>(ink[static_cast<size_t>(i)]) / 255;
			    picture.At(column, row) = Over(picture.At(column, row), dot);
		    }
	    });
}

float Lettering::WriteLines(Picture &picture, float x, float foot, float width, float size, const KRCOLORVALUE &colour,
                            const std::string &text, Align align) const
{
	constexpr float LINE_HEIGHT = 1.35f;
	std::istringstream words(text);
	std::string line, word;
	const auto finishLine = [&]
	{
		Write(picture, x, foot, size, colour, line, align);
		// With a size of 20 each line moves the foot by 27. An empty text still takes one line.
		foot += LINE_HEIGHT * size;
		line.clear();
	};
	while (words >> word)
	{
		if (!line.empty() && Measure(line + " " + word, size) > width)
			finishLine();
		line += (line.empty() ? "" : " ") + word;
	}
	finishLine();
	return foot;
}

void WriteGameName(Picture &picture, float x, float foot, float size, float spacing)
{
	// On its own layer, so that the cut takes away letters and not the picture behind them.
	Picture letters(picture.GetWidth(), picture.GetHeight());
	Lettering(true).Write(letters, x, foot, size, LIGHT, "HALVECS", Align::Left, spacing);
	const float middle = foot - 0.27f * size, gap = std::max(0.035f * size, 0.8f);
	for (int row = 0; row < picture.GetHeight(); ++row)
		for (int column = 0; column < picture.GetWidth(); ++column)
		{
			KRCOLORVALUE dot = letters.At(column, row);
			const float below = static_cast<float>(row) + 0.5f - middle;
			// At a size of 100 the gap is 3.5: ink is gone within 2.8 texels of the middle and
			// whole from 4.2 on, with a soft edge between.
			dot.a *= Step(gap - 0.7f, gap + 0.7f, std::abs(below));
			if (below > 0)
				dot = {SAND.r, SAND.g, SAND.b, dot.a};
			picture.At(column, row) = Over(picture.At(column, row), dot);
		}
}
