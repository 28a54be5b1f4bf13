/*
 * Reads a font's glyph table and page textures, measures and breaks texts with them, and draws
 * texts as textured triangles. Measuring and drawing look characters up through FindGlyph, which
 * tries the font itself and then the symbol font. DrawText gathers corners in the shared
 * pagesToDraw through AddQuad, and DrawQuads draws and empties it before the next text. Loading
 * and destroying fonts needs the texture manager; drawing also needs the renderer and the font
 * manager, which owns the fonts and their common material.
 */
#include "engine/render/fonts/XFont.h"

#include "engine/app/PlatformApp.h"
#include "engine/files/Asset.h"
#include "engine/files/KRTypedIO.h"
#include "engine/foundation/Complaint.h"
#include "engine/foundation/KRMath.h"
#include "engine/foundation/KRScan.h"
#include "engine/foundation/Numbers.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/fonts/XFontMaterial.h"
#include "engine/render/textures/TextureManager.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

namespace
{

constexpr int32_t MOST_FONTS = 64;
constexpr int32_t MOST_BYTES_DRAWN = 480;
constexpr size_t MOST_PAGES = 16; // a text may take glyphs from two fonts
constexpr size_t LONGEST_NAME = 63;
// The header holds the numbers of glyphs and pages and the height, 16 bits each. A record has its
// character code in the first two bytes and single-byte fields from byte 4 on.
constexpr uint32_t HEADER_SIZE = 8, GLYPH_SIZE = 12;
constexpr uint32_t BYTE_ORDER_MARK = 0xFEFF;

// The fallback font is asked for at this size, which lets others scale it to theirs.
constexpr int32_t SYMBOL_SIZE = 1;
constexpr int32_t SYMBOL_DROP = 5; // texels that its glyphs hang lower than its file says
constexpr float SYMBOL_SCALE = 0.95f;

uint32_t FromWindows1252(uint8_t byte)
{
	// The five entries that repeat their own byte, such as 0x81, have no character in
	// Windows-1252.
	constexpr uint16_t codes[32] = {0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
	                                0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x8D,   0x017D, 0x8F,
	                                0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
	                                0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178};
	return byte >= 0x80 && byte < 0xA0 ? codes[byte - 0x80] : byte;
}

// Lines may be broken after these. From hiragana on, scripts do without blanks.
bool MayBreakAfter(uint32_t code)
{
	// Line feed and carriage return are below the blank and so count too; CalcLineBreaks relies on
	// this to start the next line behind them.
	return code <= ' ' || code == '-' || code >= 0x3040;
}

bool EndsLine(uint32_t code)
{
	return code == '\n' || code == '\r';
}

} // namespace

XFontManager *gXFontManager = nullptr;
// Borrowed from a slot of the font manager, and still null while the symbol font itself is
// loading.
XFont *gSymbolFont = nullptr;

// ---- Loading

XFont::~XFont()
{
	// After a failed Init, pages that were not reached still hold -1.
	for (int32_t page : m_aPages)
		gTextureManager->ReleaseTexture(page);
}

int32_t XFont::Init(const char *name, int32_t size, uint32_t flags)
{
	if (std::strlen(name) > LONGEST_NAME)
		return 0;
	// These come before reading, because ReadGlyphs looks at the size.
	m_sName = name;
	m_nSize = size;
	m_dwFlags = flags;

	const Asset file("FCD", name);
	if (!file)
		return 0;
	if (const char *fault = ReadGlyphs(reinterpret_cast<const uint8_t *>(file.GetData()), file.GetSize()))
		return Complain(file.GetFileName(), fault);
	for (size_t i = 0; i < m_aPages.size(); ++i)
	{
		m_aPages[i] = gTextureManager->AcquireTexture(StrFormat("%s%zu", name, i));
		if (m_aPages[i] < 0)
			return 0;
	}
	// One width serves for all pages and for both directions in AddQuad, so pages have to be
	// square and equally large.
	m_fPageWidth = float(gTextureManager->GetTextureWidth(m_aPages[0]));

	// A size is the height of a line on a picture of 640 x 480. The display may have fewer rows.
	const float rows = gPlatformApp ? float(gPlatformApp->GetDisplayHeight()) : 480;
	const float columns = gPlatformApp ? float(gPlatformApp->GetDisplayWidth()) : 640;
	// On a 4:3 display the last factors cancel out: size 16 with a height of 32 texels gives 0.5.
	// At 1280 x 720 they leave 0.75, and the scale is 0.375.
	m_fScale = float(size) / float(m_nHeight) * (4.0f / 3) * rows / columns;
	// Size 100 with 99 texels gives 1.01 on a 4:3 display. Taking that as 1 lets AddQuad put
	// texels on whole pixels.
	if (m_fScale >= 0.98f && m_fScale <= 1.02f)
		m_fScale = 1;
	m_fNarrow = gPlatformApp ? gPlatformApp->GetWideScreenFactor() : 1;
	return 1;
}

const char *XFont::ReadGlyphs(const uint8_t *file, uint32_t size)
{
	if (size < HEADER_SIZE)
		return "it is shorter than its header";
	// Files of either byte order exist. No font is higher than 1000 texels, so the height tells them apart.
	const bool swapped = (file[4] << 8 | file[5]) > 1000;
	// Reads 16 bits in the order just found. A height of 32 stored as 0x20 0x00 looks like 8192
	// with the high byte first, so such a file has its low bytes first.
	const auto read16 = [&](uint32_t offset)
	{ return uint32_t(swapped ? file[offset + 1] << 8 | file[offset] : file[offset] << 8 | file[offset + 1]); };

	const uint32_t glyphs = read16(0), pages = read16(2);
	m_nHeight = int32_t(read16(4));
	if (glyphs == 0 || pages == 0 || m_nHeight == 0)
		return "it is empty";
	if (pages > MOST_PAGES)
		return "it has too many pages";
	// The count has 16 bits, so the product cannot overflow. The loop below relies on this check
	// for its reads.
	if (HEADER_SIZE + glyphs * GLYPH_SIZE > size)
		return "its glyphs are cut off";

	const int32_t drop = m_nSize == SYMBOL_SIZE ? SYMBOL_DROP : 0;
	for (uint32_t i = 0; i < glyphs; ++i)
	{
		const uint32_t offset = HEADER_SIZE + i * GLYPH_SIZE;
		const uint8_t *record = file + offset;
		if (record[4] >= pages)
			return "a glyph lies on a page that does not exist";
		// Width and height are stored less one, so a byte of 255 means 256. Of the offsets, only
		// the horizontal one is signed.
		m_aGlyphs.push_back({record[4], record[5], record[6], record[7] + 1, record[8] + 1,
		                     static_cast<int8_t>(record[9]), record[10] + drop, record[11]});
		// The first glyph gets no code, since it stands for missing characters. Of two glyphs with
		// the same code, the later one counts.
		if (i > 0)
			m_Codes[read16(offset)] = i;
	}
	m_aPages.assign(pages, -1);
	return nullptr;
}

// ---- Measuring

uint32_t XFont::GetNextCharacter(const char *text, uint32_t *code)
{
	const auto byte = [text](int index) { return uint32_t(static_cast<uint8_t>(text[index])); };
	const uint32_t first = byte(0);
	const uint32_t length = (first & 0xE0) == 0xC0 ? 2 : (first & 0xF0) == 0xE0 ? 3 : (first & 0xF8) == 0xF0 ? 4 : 1;

	*code = length == 1 ? FromWindows1252(uint8_t(first)) : first & (0x7F >> length);
	// Each further byte adds six bits: E2 82 AC starts as 2, becomes 0x82 and ends as 0x20AC, the
	// euro sign.
	for (uint32_t i = 1; i < length; ++i)
	{
		// Taking the first byte alone keeps callers from stepping over the terminating zero.
		if (byte(i) == 0) // cut off in the middle of a character
		{
			*code = first;
			return 1;
		}
		*code = *code << 6 | (byte(i) & 0x3F);
	}
	return first ? length : 0;
}

XFont::Drawn XFont::FindGlyph(uint32_t code) const
{
	if (const auto found = m_Codes.find(code); found != m_Codes.end())
		return {&m_aGlyphs[found->second], this, m_fScale, m_fScale * m_fNarrow};
	if (gSymbolFont)
		if (const auto found = gSymbolFont->m_Codes.find(code); found != gSymbolFont->m_Codes.end())
		{
			// The symbol font's scale is for size 1, so this font's size multiplies it: 0.0475 at
			// size 16 gives 0.76 pixels for a texel.
			const float scale = gSymbolFont->m_fScale * float(m_nSize);
			return {&gSymbolFont->m_aGlyphs[found->second], gSymbolFont, scale, scale * m_fNarrow};
		}
	return {nullptr, this, m_fScale, m_fScale * m_fNarrow};
}

float XFont::GetAdvance(uint32_t code) const
{
	const Drawn drawn = FindGlyph(code);
	return float(drawn.glyph ? drawn.glyph->advance : m_aGlyphs[0].advance) * drawn.across;
}

int32_t XFont::GetTextWidth(const char *text, int32_t length, bool firstLineOnly) const
{
	float width = 0, widest = 0;
	uint32_t code;
	while (text && length > 0)
	{
		const uint32_t bytes = GetNextCharacter(text, &code);
		if (bytes == 0)
			break;
		text += bytes;
		// This falls below zero when the length ends inside a character; the loop's condition
		// allows for it.
		length -= int32_t(bytes);
		if (!EndsLine(code))
		{
			width += GetAdvance(code);
			continue;
		}
		widest = std::max(widest, width);
		if (firstLineOnly)
			break;
		width = 0;
	}
	// The last line may have no line end that recorded its width, so it is compared here.
	return ToSInt32(std::max(widest, width) + 0.5f);
}

uint32_t XFont::GetScaledFontHeight() const
{
	return ToUInt32(float(m_nHeight) * m_fScale);
}

// Walks each line until it is full and returns to the last break point. With advances of 10 and a
// width of 35, "ab cdef" breaks after the blank, as c would reach 40, and then before f, for want
// of a break point: three lines, with c and f as the stored starts. An empty text has no lines.
int32_t XFont::CalcLineBreaks(const char *text, int32_t length, float width, int32_t mostLines,
                              const char **lineStarts) const
{
	const char *const end = text + length;
	int32_t lines = 0;
	for (const char *line = text; line < end && *line;)
	{
		const char *position = line, *breakPoint = line;
		float lineWidth = 0;
		bool ended = false;
		while (!ended && position < end && *position)
		{
			uint32_t code;
			const uint32_t bytes = GetNextCharacter(position, &code);
			lineWidth += EndsLine(code) ? 0 : GetAdvance(code);
			// A line's first character is taken however wide it is; otherwise a narrow width would
			// keep the outer loop from advancing.
			if (std::floor(lineWidth + 0.5f) < width || position == line)
			{
				position += bytes;
				ended = EndsLine(code);
				// Both bytes make one line end. Stepping over the second has to precede setting
				// breakPoint, or it would count as an empty line.
				if (code == '\r' && *position == '\n')
					++position;
				if (MayBreakAfter(code))
					breakPoint = position;
			}
			else
			{
				// A word that is longer than the line is broken where the line is full.
				ended = true;
				if (breakPoint == line)
					breakPoint = position + (*position == ' ');
			}
		}
		++lines;
		if (!ended)
			break;
		// Counting goes on when the array is full. After a final line feed the end of the text is
		// stored here, but no further line is counted.
		if (lineStarts && lines <= mostLines)
			lineStarts[lines - 1] = breakPoint;
		line = breakPoint;
	}
	return lines;
}

// ---- Drawing

namespace
{

// The text being drawn, by the pages that its glyphs lie on: first the font's own, then the fallback font's. Each page
// is one draw. The memory is kept from text to text.
struct PageQuads
{
	int32_t texture;
	std::vector<GXVertex> corners;
};
// The symbol font's page 2 uses list 18, so that it stays apart from page 2 of the font itself.
std::array<PageQuads, 2 * MOST_PAGES> pagesToDraw;

void DrawQuads(uint32_t colour)
{
	XFontMaterial &material = gXFontManager->GetMaterial();
	material.SetColor(colour);
	gKRRenderer->SetTransformIdentity(KRTRANSFORM_WORLD);
	for (PageQuads &page : pagesToDraw)
	{
		if (page.corners.empty())
			continue;
		material.SetTexture(page.texture);
		material.SetupPass(0, 0, {});
		GXDrawVertices(GXTriangles, page.corners.data(), uint32_t(page.corners.size()));
		// Corners left here would be drawn again with the next text.
		page.corners.clear();
	}
}

} // namespace

float XFont::GetFirstLineLeft(const char *text, const char *end, const KRFLOATRECT &rectangle, uint32_t flags) const
{
	const float left = rectangle.left * float(gKRRenderer->GetViewport().width);
	const float right = rectangle.right * float(gKRRenderer->GetViewport().width);
	const float width = float(GetTextWidth(text, int32_t(end - text), true));
	// In a viewport 800 wide, a rectangle from 0.25 to 0.75 spans 200 to 600. A line of 100 pixels
	// starts at 350 when centred and at 500 when set right. Centring wins if both bits are set.
	if (flags & XFONT_CENTER)
		return left + (right - left - width) / 2;
	return flags & XFONT_RIGHT ? right - width : left;
}

void XFont::DrawText(const char *text, int32_t length, const KRFLOATRECT &rectangle, uint32_t flags, uint32_t colour)
{
	const KRVIEWPORT &viewport = gKRRenderer->GetViewport();
	if (!text || viewport.width <= 0 || viewport.height <= 0)
		return;
	// The copy is drawn first and so lies below the text. It keeps only the alpha of the colour,
	// which makes it black, and clearing the flag ends the recursion. Left and right move
	// together, so that every alignment shifts alike.
	if (flags & XFONT_SHADOW)
	{
		constexpr float PIXELS = 0.8f;
		const float across = PIXELS * m_fNarrow / float(viewport.width), down = PIXELS / float(viewport.height);
		DrawText(text, length,
		         {rectangle.top + down, rectangle.left + across, rectangle.bottom, rectangle.right + across},
		         flags & ~XFONT_SHADOW, colour & 0xFF);
	}

	const char *const end = text + std::min(length, MOST_BYTES_DRAWN);
	float x = GetFirstLineLeft(text, end, rectangle, flags);
	float y = rectangle.top * float(viewport.height);
	for (uint32_t code; text < end && *text;)
	{
		text += GetNextCharacter(text, &code);
		if (code == '\n')
		{
			if (flags & XFONT_SINGLE_LINE)
				break;
			x = GetFirstLineLeft(text, end, rectangle, flags);
			y += 0.5f * float(m_nHeight);
			continue;
		}
		if (code == '\r' || code == BYTE_ORDER_MARK)
			continue;
		// Line feed and carriage return are below the blank as well, so they must be dealt with
		// before this test. Other control characters end the text.
		if (code < ' ')
			break;
		if (const Drawn drawn = FindGlyph(code); drawn.glyph)
		{
			AddQuad(drawn, x, y);
			x += float(drawn.glyph->advance) * drawn.across;
		}
	}
	DrawQuads(colour);
}

void XFont::AddQuad(const Drawn &drawn, float x, float y) const
{
	const Glyph &glyph = *drawn.glyph;
	float left = x + float(glyph.offsetX) * drawn.across;
	float top = y + float(glyph.offsetY) * drawn.scale;
	if (drawn.across == 1) // then texels meet the display's pixels
	{
		left = std::floor(left + 0.5f);
		top = std::floor(top + 0.5f);
	}
	// A glyph keeps at least one pixel each way, however small the scale.
	const float right = left + std::max(1.0f, float(glyph.width) * drawn.across);
	const float bottom = top + std::max(1.0f, float(glyph.height) * drawn.scale);

	const KRVIEWPORT &viewport = gKRRenderer->GetViewport();
	const auto corner = [&](float cornerX, float cornerY, int32_t texelX, int32_t texelY)
	{
		// Pixels count down from the top left, the result runs from -1 to 1 with up positive: in
		// 800 x 600, the pixel (200, 150) becomes (-0.5, 0.5).
		return GXVertex{2 * cornerX / float(viewport.width) - 1, 1 - 2 * cornerY / float(viewport.height), -1,
		                float(texelX) / drawn.font->m_fPageWidth, float(texelY) / drawn.font->m_fPageWidth};
	};
	const GXVertex topLeft = corner(left, top, glyph.x, glyph.y);
	const GXVertex topRight = corner(right, top, glyph.x + glyph.width, glyph.y);
	const GXVertex bottomLeft = corner(left, bottom, glyph.x, glyph.y + glyph.height);
	const GXVertex bottomRight = corner(right, bottom, glyph.x + glyph.width, glyph.y + glyph.height);

	PageQuads &page = pagesToDraw[size_t(glyph.page) + (drawn.font == this ? 0 : MOST_PAGES)];
	page.texture = drawn.font->m_aPages[glyph.page];
	// Two triangles with the same winding share the diagonal from top left to bottom right.
	page.corners.insert(page.corners.end(), {topLeft, bottomLeft, bottomRight, bottomRight, topRight, topLeft});
}

void XFont::DrawText3D(KRVECTOR3 position, const char *text, uint32_t colour, uint32_t flags)
{
	KRVECTOR3 point = position;
	Vec3TransformCoord(&point, &gKRRenderer->GetViewProjection());
	// The negated comparison also turns away a depth that is not a number.
	if (!text || !(point.z < 1))
		return;

	const int32_t length = int32_t(std::strlen(text));
	// From -1 to 1 into fractions from the top left: (-0.5, 0.5) gives left 0.25 and top 0.25. The
	// box first reaches to the viewport's right and bottom edges.
	KRFLOATRECT box{(1 - point.y) / 2, (1 + point.x) / 2, 1, 1};
	if (flags & XFONT_BOX_AT_POINT)
	{
		const float width = float(GetTextWidth(text, length, true)) / float(gKRRenderer->GetViewport().width);
		// Without its own box, a centred text would lie midway between the point and the
		// viewport's right edge.
		if (flags & XFONT_CENTER)
			box.left -= width / 2;
		box.right = box.left + width;
		box.bottom = box.top + float(m_nHeight) / float(gKRRenderer->GetViewport().height);
	}
	box = {std::max(box.top, 0.0f), std::max(box.left, 0.0f), std::min(box.bottom, 1.0f), std::min(box.right, 1.0f)};
	// A box outside the viewport turns inside out when it is cut: left 1.2 with right cut to 1.
	if (box.bottom < box.top || box.right < box.left)
		return;

	// Text lies on the screen, but what is drawn after a label stands in the scene again.
	const KRMATRIX projection = gKRRenderer->GetProjection(), view = gKRRenderer->GetView();
	DrawText(text, length, box, flags, colour);
	gKRRenderer->SetTransform(KRTRANSFORM_PROJECTION, projection);
	gKRRenderer->SetTransform(KRTRANSFORM_VIEW, view);
}

// ---- The fonts in use

XFontManager::XFontManager() : m_aSlots(MOST_FONTS), m_pMaterial(std::make_unique<XFontMaterial>())
{
	gXFontManager = this;
	// The extra use has no holder to give it back, so balanced calls of GetXFont and ReleaseXFont
	// never unload this font.
	gSymbolFont = GetXFont("symbol", SYMBOL_SIZE, 0, true);
	if (gSymbolFont)
		gSymbolFont->m_fScale *= SYMBOL_SCALE;
}

XFontManager::~XFontManager()
{
	// The slots are destroyed after this body, and their fonts then give back their pages, so the
	// texture manager has to outlive this object.
	gSymbolFont = nullptr;
	gXFontManager = nullptr;
}

XFont *XFontManager::GetXFont(const char *name, int32_t size, uint32_t flags, bool extraReference)
{
	// Renaming before the search lets such names share a slot with "arial" of the same size and
	// flags.
	if (std::strstr(name, "orbit"))
		name = "arial";
	for (Slot &slot : m_aSlots)
	{
		if (slot.font && slot.font->m_sName == name && slot.font->m_nSize == size && slot.font->m_dwFlags == flags)
		{
			++slot.users;
			return slot.font.get();
		}
	}
	const auto slot = std::find_if(m_aSlots.begin(), m_aSlots.end(), [](const Slot &each) { return !each.font; });
	if (slot == m_aSlots.end())
		return nullptr;

	// The slot is filled only after a successful Init. A failed font is destroyed here with the
	// pages it had acquired, and the slot stays free.
	auto font = std::make_unique<XFont>();
	if (!font->Init(name, size, flags))
		return nullptr;
	slot->font = std::move(font);
	slot->users = extraReference ? 2 : 1;
	return slot->font.get();
}

void XFontManager::AddRefXFont(XFont *font)
{
	for (Slot &slot : m_aSlots)
		if (font && slot.font.get() == font)
			++slot.users;
}

void XFontManager::ReleaseXFont(XFont *font)
{
	// The count is lowered only for the matching slot, because the tests before it stop the
	// others. At zero the font is destroyed, and pointers to it become invalid.
	for (Slot &slot : m_aSlots)
		if (font && slot.font.get() == font && --slot.users == 0)
			slot.font = nullptr;
}
