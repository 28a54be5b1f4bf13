#pragma once

#include "engine/foundation/KRTypes.h"

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class XFontMaterial;

// How DrawText lays its lines out. Callers pass other bits too; they mean nothing here.
enum XFontFlags : uint32_t
{
	XFONT_LEFT = 2,
	XFONT_CENTER = 4,
	XFONT_RIGHT = 8,
	XFONT_SINGLE_LINE = 0x40,  // stops at the first line feed
	XFONT_BOX_AT_POINT = 0x100 // DrawText3D: a box of the text's size at the point
};

// A bitmap font at one size. Texts are UTF-8; a lone byte 0x80-0x9F is read as Windows-1252.
// Characters that the font lacks come from the font "symbol". Lengths are in bytes.
class XFont
{
public:
	XFont() = default;
	~XFont();
	XFont(const XFont &) = delete;
	XFont &operator=(const XFont &) = delete;

	// 0 when the font's file or one of its pages is missing or damaged.
	[[nodiscard]] int32_t Init(const char *name, int32_t size, uint32_t flags, uint32_t slot);

	// The number of bytes that the next character takes, 0 at the end of the text.
	static uint32_t GetNextCharacter(const char *text, uint32_t *code);

	// Measuring, in pixels of the display
	int32_t GetTextWidth(const char *text, int32_t length, bool firstLineOnly) const; // the widest line's
	uint32_t GetScaledFontHeight() const;

	// Breaks a text at blanks, hyphens and line feeds so that each line fits the width. Returns the number of lines;
	// lineStarts[k] receives the start of line k + 1 for as many as mostLines.
	int32_t CalcLineBreaks(const char *text, int32_t length, float width, int32_t mostLines,
	                       const char **lineStarts) const;

	// Draws up to 480 bytes from the rectangle's top, which is in fractions of the current viewport. Nothing is cut
	// at the rectangle. Colours are 0xRRGGBBAA.
	void DrawText(const char *text, int32_t length, const KRFLOATRECT &rectangle, uint32_t flags, uint32_t colour);
	// The same at a point of the world.
	void DrawText3D(const KRVECTOR3 &position, const char *text, uint32_t colour, uint32_t flags);
};

// The fonts in use, shared by name, size and flags and counted by use. 64 at most.
class XFontManager
{
public:
	XFontManager();
	virtual ~XFontManager();

	// The font with one more use, or two with the extra reference: it then stays for the program's life.
	// Null when it cannot be had. Every name with "orbit" in it is served by "arial".
	[[nodiscard]] XFont *GetXFont(const char *name, int32_t size, uint32_t flags = 0, bool extraReference = false);
	void AddRefXFont(XFont *font);
	void ReleaseXFont(XFont *font); // null is fine
};

extern XFontManager *gXFontManager;
