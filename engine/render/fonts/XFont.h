#pragma once

#include "engine/foundation/KRTypes.h"

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

class XFontMaterial;

// How DrawText lays a text out. Callers pass other bits too; they mean nothing here.
enum XFontFlags : uint32_t
{
	XFONT_LEFT = 2,
	XFONT_CENTER = 4,
	XFONT_RIGHT = 8,
	XFONT_SINGLE_LINE = 0x40,   // stops at the first line feed
	XFONT_BOX_AT_POINT = 0x100, // DrawText3D: the text's own box, for centring it on the point
	XFONT_SHADOW = 0x200        // a dark copy behind it, for texts before the world
};

// A bitmap font at one size. Texts are UTF-8; a lone byte 0x80-0x9F is read as Windows-1252. What the font lacks comes
// from the font "symbol". Lengths are in bytes.
class XFont
{
public:
	XFont() = default;
	~XFont();
	XFont(const XFont &) = delete;
	XFont &operator=(const XFont &) = delete;

	// 0 when the font's file or one of its pages is missing or damaged.
	[[nodiscard]] int32_t Init(const char *name, int32_t size, uint32_t flags);

	// How many bytes the next character takes; 0 at the end of the text.
	static uint32_t GetNextCharacter(const char *text, uint32_t *code);

	bool CanDraw(uint32_t code) const { return FindGlyph(code).glyph; }

	// Pixels of the display
	int32_t GetTextWidth(const char *text, int32_t length, bool firstLineOnly) const; // the widest line's
	uint32_t GetScaledFontHeight() const;

	// Breaks a text at blanks, hyphens and line feeds, so that each line is narrower than the width. Returns the number
	// of lines; lineStarts, which may be null, receives the starts of the second line and of those after it, up to
	// mostLines of them.
	int32_t CalcLineBreaks(const char *text, int32_t length, float width, int32_t mostLines,
	                       const char **lineStarts) const;

	// Draws up to 480 bytes from the rectangle's top on. The rectangle is in fractions of the current viewport, and
	// nothing is cut at it. Colours are 0xRRGGBBAA.
	void DrawText(const char *text, int32_t length, const KRFLOATRECT &rectangle, uint32_t flags, uint32_t colour);
	// The same at a point of the world, unless that lies behind the far plane.
	void DrawText3D(KRVECTOR3 position, const char *text, uint32_t colour, uint32_t flags);

private:
	friend class XFontManager;

	// In texels of its page, as are the distances from the pen and the way to the next character.
	struct Glyph
	{
		int32_t page, x, y, width, height;
		int32_t offsetX, offsetY, advance;
	};
	// A glyph with the font that it comes from and its size there.
	struct Drawn
	{
		const Glyph *glyph; // null when no font has the character
		const XFont *font;
		float scale, across; // pixels for a texel, down and across
	};

	const char *ReadGlyphs(const uint8_t *file, uint32_t size); // null, or what is wrong
	Drawn FindGlyph(uint32_t code) const;
	float GetAdvance(uint32_t code) const;

	// Positions are in pixels of the viewport from here on.
	float GetFirstLineLeft(const char *text, const char *end, const KRFLOATRECT &rectangle, uint32_t flags) const;
	void AddQuad(const Drawn &drawn, float x, float y) const;

	std::string m_sName;
	int32_t m_nSize = 0;
	uint32_t m_dwFlags = 0;       // only told apart
	int32_t m_nHeight = 1;        // texels
	float m_fScale = 1;           // pixels for a texel
	float m_fNarrow = 1;          // less across, so that letters keep their shape on a wide screen
	std::vector<Glyph> m_aGlyphs; // the first stands for characters that no font has
	std::unordered_map<uint32_t, uint32_t> m_Codes;
	std::vector<int32_t> m_aPages; // textures, one use each
	float m_fPageWidth = 1;        // texels
};

// The fonts in use, shared by name, size and flags and counted by use. 64 at most.
class XFontManager
{
public:
	XFontManager();
	virtual ~XFontManager();
	XFontManager(const XFontManager &) = delete;
	XFontManager &operator=(const XFontManager &) = delete;

	// The font with one more use; null when it cannot be had. A font that this call has to load gets two uses with the
	// extra reference, and so stays for the program's life. "arial" serves every name with "orbit" in it.
	[[nodiscard]] XFont *GetXFont(const char *name, int32_t size, uint32_t flags = 0, bool extraReference = false);
	void AddRefXFont(XFont *font);
	void ReleaseXFont(XFont *font); // null is fine

	XFontMaterial &GetMaterial() { return *m_pMaterial; } // all text is drawn with it

private:
	struct Slot
	{
		int32_t users = 0;
		std::unique_ptr<XFont> font;
	};

	std::vector<Slot> m_aSlots;
	std::unique_ptr<XFontMaterial> m_pMaterial;
};

extern XFontManager *gXFontManager;
extern XFont *gSymbolFont; // null when there is none
