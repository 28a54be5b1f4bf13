/*
 * Draws a text in one font and colour, broken into lines that are remembered between redraws.
 * m_Breaks holds the offsets at which the later lines begin, and m_nBrokenFor says what they were
 * made for: a width in pixels, 0 for not yet, or -1 when a caller set them through CalcLineBreaks
 * and redraws must keep them. SetText and SetFont go back to 0, so such a caller has to call
 * CalcLineBreaks again afterwards.
 */
#include "engine/ui/TextField.h"

#include "engine/render/fonts/XFont.h"
#include "engine/script/Variable.h"
#include "engine/script/Words.h"
#include "engine/settings/KRLanguageStrings.h"

#include <algorithm>

namespace
{
constexpr int32_t NO_WIDTH = 1 << 20; // pixels: only line feeds break such a text

// "lines" is a paragraph: broken at the field's width, from the top.
bool GetFormat(const std::string &alignment, uint32_t &format)
{
	static constexpr struct
	{
		const char *word;
		uint32_t format;
	} FORMATS[] = {
	    {"left", TEXT_LEFT}, {"centre", TEXT_CENTER}, {"right", TEXT_RIGHT}, {"lines", TEXT_LINES | TEXT_LEFT}};
	for (const auto &candidate : FORMATS)
		if (alignment == candidate.word)
		{
			format = candidate.format;
			return true;
		}
	// The format is left as it was.
	return false;
}
} // namespace

TextField::TextField(const char *text, XFont *font, uint32_t colour, uint32_t format)
    : m_pFont(font), m_nColour(colour), m_nFormat(format)
{
	if (font)
		gXFontManager->AddRefXFont(font);
	TextField::SetText(text, false);
}

TextField::~TextField()
{
	if (m_pFont)
		gXFontManager->ReleaseXFont(m_pFont);
}

int32_t TextField::Init()
{
	if (!m_pFont)
		SetFont(Look::FONT, Look::TEXT_SIZE);
	return 1;
}

bool TextField::SetFont(const char *name, int32_t size)
{
	XFont *font = gXFontManager->GetXFont(name, size);
	if (!font)
		return false;
	// Released only after the new font is held, so that asking for the same one again does not
	// drop it in between. A font that is not found leaves the old one in use.
	gXFontManager->ReleaseXFont(m_pFont);
	m_pFont = font;
	m_nBrokenFor = 0;
	return true;
}

void TextField::SetText(const char *text, bool isKey)
{
	text = text ? text : "";
	m_sText = isKey ? Translate(text) : text;
	// The old offsets may lie beyond the end of the new text.
	m_Breaks.clear();
	m_nBrokenFor = 0;
}

int32_t TextField::GetLineHeight(float, float scale, float spacing) const
{
	return m_pFont ? static_cast<int32_t>(static_cast<float>(m_pFont->GetScaledFontHeight()) * scale * spacing) : 0;
}

int32_t TextField::CalcLineBreaks(float width, float, float scale, float spacing)
{
	// The font measures unscaled, so a width of 300 at scale 1.5 is broken at 200.
	BreakLines(width / scale);
	m_nBrokenFor = -1;
	m_fSpacing = spacing;
	// Two breaks make three lines; an empty text has none.
	return m_sText.empty() ? 0 : static_cast<int32_t>(m_Breaks.size()) + 1;
}

void TextField::BreakLines(float width)
{
	m_Breaks.clear();
	if (!m_pFont)
		return;
	const int32_t length = static_cast<int32_t>(m_sText.size());
	static std::vector<const char *> starts; // kept, for some texts are set in every frame
	starts.resize(m_sText.size() + 1);
	const int32_t lines = m_pFont->CalcLineBreaks(m_sText.c_str(), length, width, length + 1, starts.data());
	// Pointers into the text become offsets, and the last line adds none: three lines give two
	// breaks.
	for (int32_t i = 0; i + 1 < lines; ++i)
		m_Breaks.push_back(static_cast<size_t>(starts[i] - m_sText.c_str()));
}

int32_t TextField::MeasureText(size_t from, size_t to) const
{
	return m_pFont ? m_pFont->GetTextWidth(m_sText.c_str() + from, static_cast<int32_t>(to - from), true) : 0;
}

int32_t TextField::FieldRedraw()
{
	const KRVIEWPORT &viewport = GetViewport();
	if (!m_pFont || m_sText.empty() || viewport.width <= 0 || viewport.height <= 0)
		return Field::FieldRedraw();
	const int32_t width = m_nFormat & TEXT_LINES ? viewport.width : NO_WIDTH;
	// The same width as before needs no new breaks. No width equals 0 here, because an empty
	// viewport has already returned.
	if (!(m_nFormat & TEXT_ONE_LINE) && m_nBrokenFor != -1 && m_nBrokenFor != width)
	{
		BreakLines(static_cast<float>(width));
		m_nBrokenFor = width;
	}

	UseViewport();
	const float lineHeight = static_cast<float>(m_pFont->GetScaledFontHeight()) / static_cast<float>(viewport.height);
	const float height = lineHeight * (1 + m_fSpacing * static_cast<float>(m_Breaks.size()));
	// A font 20 high in a viewport of 100, with two breaks and spacing 1, takes 0.6 and starts at
	// 0.2. A text higher than the field starts at its top, so that its beginning stays in view.
	float top = m_nFormat & TEXT_LINES ? 0 : std::max(0.0f, (1 - height) / 2);
	size_t from = 0;
	for (size_t line = 0; line <= m_Breaks.size(); ++line, top += lineHeight * m_fSpacing)
	{
		const size_t to = line < m_Breaks.size() ? m_Breaks[line] : m_sText.size();
		DrawLine(from, to, top);
		from = to;
	}
	return Field::FieldRedraw();
}

void TextField::DrawLine(size_t from, size_t to, float top) const
{
	// Line feeds go too. Without the cast, bytes above 127 would be negative where char is signed
	// and would be cut off as well.
	while (to > from && static_cast<unsigned char>(m_sText[to - 1]) <= ' ') // a blank at the end would shift the rest
		--to;
	uint32_t align = m_nFormat & (XFONT_LEFT | XFONT_CENTER | XFONT_RIGHT);
	// A centred or right-aligned line too wide for the field falls back to the left, so that its
	// beginning shows, unless TEXT_KEEP_ALIGN is set.
	if (!align || (!(m_nFormat & TEXT_KEEP_ALIGN) && MeasureText(from, to) > GetViewport().width))
		align = XFONT_LEFT;
	const uint32_t lines = m_nFormat & TEXT_ONE_LINE ? uint32_t{XFONT_SINGLE_LINE} : 0;
	const uint32_t shadow = m_nFormat & TEXT_SHADOW ? uint32_t{XFONT_SHADOW} : 0;
	m_pFont->DrawText(m_sText.c_str() + from, static_cast<int32_t>(to - from), {top, 0, 1, 1}, align | lines | shadow,
	                  m_nColour);
}

int32_t TextField::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<TextField> WORDS[] = {
	    {"settext", Exactly(1, REFUSE), [](auto &text, Arguments in) { text.SetText(in.Text(0).c_str(), true); }},
	    {"look", AtLeast(1, REFUSE),
	     [](auto &text, Arguments in) // font, size, alignment
	     {
		     if (!text.SetFont(in.Text(0).c_str(), in.Integer(1, Look::TEXT_SIZE)))
			     ReportFault(in.Text(0), "is no font");
		     // A known alignment replaces the whole format, including flags such as TEXT_SHADOW.
		     if (in.Has(2) && !GetFormat(in.Text(2), text.m_nFormat))
			     ReportFault(in.Text(2), "is none of left, centre, right, lines");
		     text.SetSpaceLines(text.m_nFormat & TEXT_LINES);
	     }},
	    {"colour", Exactly(4, REFUSE), [](auto &text, Arguments in) { text.m_nColour = ReadColour(in); }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return Field::HandleCommand(word, arguments, count, result);
}
