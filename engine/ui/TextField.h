#pragma once

#include "engine/ui/Field.h"

#include <string>
#include <vector>

// How a text field lays its text out
enum TextFormat : uint32_t
{
	TEXT_LINES = 1, // several lines
	TEXT_LEFT = 2,
	TEXT_CENTER = 4,
	TEXT_RIGHT = 8,
	TEXT_ONE_LINE = 64,   // stops at the first line break
	TEXT_KEEP_ALIGN = 128 // also when it is wider than the field; otherwise such a text starts at the left
};

// A text in one font and colour. Without a font nothing is drawn.
class TextField : public Field
{
public:
	TextField();                                                                // what layouts start from
	TextField(const char *text, XFont *font, uint32_t colour, uint32_t format); // takes a use of the font
	~TextField() override;

	virtual void SetText(const char *text, bool isKey); // a key is shown as it stands when the language lacks it
	const std::string &GetText() const { return m_sText; }
	void SetFont(const char *name, int32_t size);
	void SetTextColor(uint32_t colour) { m_nColour = colour; } // 0xRRGGBBAA
	uint32_t GetTextColor() const { return m_nColour; }
	void SetFormat(uint32_t format);
	void ResizeTextField(float left, float top, float width, float height);

	// In pixels of the display. Breaking the text for a box keeps the lines and returns their number.
	int32_t GetLineHeight(float width, float scale, float spacing) const;
	int32_t CalcLineBreaks(float width, float height, float scale, float spacing);
	void SetSpaceLines(bool on) { m_bSpaceLines = on; } // spreads several lines over the field's height

	int32_t FieldRedraw() override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

protected:
	XFont *GetFont() const { return m_pFont; }

private:
	std::string m_sText;
	XFont *m_pFont = nullptr; // one counted use
	uint32_t m_nColour = 0xFFFFFFFF;
	uint32_t m_nFormat = TEXT_LEFT;
	std::vector<size_t> m_LineStarts; // where lines but the first begin
	float m_fSpacing = 1;
	bool m_bSpaceLines = false;
};
