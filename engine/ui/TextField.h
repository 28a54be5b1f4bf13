#pragma once

#include "engine/ui/Field.h"
#include "engine/ui/Look.h"

#include <string>
#include <vector>

// How a text field lays its text out
enum TextFormat : uint32_t
{
	TEXT_LINES = 1, // several lines from the top, broken at the field's width; otherwise the text stands in the middle
	TEXT_LEFT = 2,
	TEXT_CENTER = 4,
	TEXT_RIGHT = 8,
	TEXT_ONE_LINE = 64,    // stops at the first line break
	TEXT_KEEP_ALIGN = 128, // also when it is wider than the field; otherwise such a text starts at the left
	TEXT_SHADOW = 0x200
};

// A text in one font and colour. Without a font nothing is drawn.
class TextField : public Field
{
public:
	TextField() = default;
	TextField(const char *text, XFont *font, uint32_t colour, uint32_t format); // takes a use of the font
	~TextField() override;

	int32_t Init() override; // takes the usual font when there is none
	virtual void SetText(const char *text, bool isKey);
	const std::string &GetText() const { return m_sText; }
	bool SetFont(const char *name, int32_t size);              // false for an unknown one: the last one stays
	void SetTextColor(uint32_t colour) { m_nColour = colour; } // 0xRRGGBBAA
	uint32_t GetTextColor() const { return m_nColour; }
	void SetFormat(uint32_t format) { m_nFormat = format; }
	bool IsParagraph() const { return m_nFormat & TEXT_LINES; }
	void ResizeTextField(float left, float top, float width, float height) { ResizeField(left, top, width, height); }

	// In pixels of the display; spacing is the distance of the lines over the font's height.
	int32_t GetLineHeight(float width, float scale, float spacing) const;
	// Breaks the text into lines for a box, whatever the field's own size, and returns their number.
	int32_t CalcLineBreaks(float width, float height, float scale, float spacing);
	void SetSpaceLines(bool on) { m_fSpacing = on ? 1.333f : 1; }
	float GetLineSpacing() const { return m_fSpacing; }

	int32_t FieldRedraw() override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

protected:
	bool LetsPointerThrough() const override { return true; }
	XFont *GetFont() const { return m_pFont; }
	int32_t MeasureText(size_t from, size_t to) const; // pixels; 0 without a font

private:
	void BreakLines(float width);
	void DrawLine(size_t from, size_t to, float top) const;

	std::string m_sText;
	XFont *m_pFont = nullptr; // one counted use
	uint32_t m_nColour = Look::TEXT;
	uint32_t m_nFormat = TEXT_LEFT;
	std::vector<size_t> m_Breaks; // where lines but the first begin
	int32_t m_nBrokenFor = 0;     // pixels that the breaks were made for, -1 when somebody asked for them
	float m_fSpacing = 1;
};
