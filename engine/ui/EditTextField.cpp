/*
 * Edits one line of UTF-8 text with a caret and a selection. Both are held as two byte offsets
 * that are equal when nothing is selected and must stand at the start of a character or at the end
 * of the text. Typing and deleting go through Replace, which swaps the selected bytes for new ones
 * if the result fits. The field manager's key capture decides who gets the keys. Drawing and mouse
 * clicks share the same margin and scroll, so a click finds the character that is seen there.
 */
#include "engine/ui/EditTextField.h"

#include "engine/render/RenderUtility.h"
#include "engine/render/fonts/XFont.h"
#include "engine/script/Words.h"
#include "engine/ui/FieldManager.h"
#include "engine/ui/ImageArray.h"
#include "platform/console/console.h"
#include "platform/console/os.h"

#include <algorithm>
#include <cctype>

namespace
{
constexpr int32_t DELETE_KEY = 127;
constexpr int64_t BLINK = 500; // milliseconds that the caret shows and hides
constexpr uint32_t SELECTION = 0xF2B54460;
constexpr int32_t WHITE = -2; // texture

// The first byte tells the length and each further one carries six bits. 0xE9 becomes 0xC0 | 3 =
// 0xC3 and 0x80 | 0x29 = 0xA9. Accepts has already refused what is negative or above 0x10FFFF.
std::string ToUTF8(int32_t code)
{
	if (code < 0x80)
		return {static_cast<char>(code)};
	if (code < 0x800)
		return {static_cast<char>(0xC0 | code >> 6), static_cast<char>(0x80 | (code & 0x3F))};
	if (code < 0x10000)
		return {static_cast<char>(0xE0 | code >> 12), static_cast<char>(0x80 | (code >> 6 & 0x3F)),
		        static_cast<char>(0x80 | (code & 0x3F))};
	return {static_cast<char>(0xF0 | code >> 18), static_cast<char>(0x80 | (code >> 12 & 0x3F)),
	        static_cast<char>(0x80 | (code >> 6 & 0x3F)), static_cast<char>(0x80 | (code & 0x3F))};
}

// True for the second and later bytes of a UTF-8 character, whose top two bits are 10. A caret
// must never stand before one.
bool IsInsideCharacter(char c)
{
	return (c & 0xC0) == 0x80;
}
} // namespace

EditTextField::EditTextField() = default;

EditTextField::EditTextField(const char *text, XFont *font, uint32_t colour, int32_t maximumLength, bool keepsKeys)
    : TextField(text, font, colour, TEXT_LEFT), m_nMaximumLength(maximumLength), m_bKeepsKeys(keepsKeys)
{
}

EditTextField::~EditTextField() = default;

int32_t EditTextField::Init()
{
	m_pSheet = std::make_unique<ImageArray>("edit");
	AddToMenu();
	return TextField::Init();
}

void EditTextField::SetText(const char *text, bool isKey)
{
	TextField::SetText(text, isKey);
	// The old offsets may lie outside the new text, so the caret goes to its end.
	m_nSelectionStart = m_nSelectionEnd = GetText().size();
}

void EditTextField::SetEditActive(bool active)
{
	if (active)
		gFieldManager->SetKeyCapture(this);
	else
		gFieldManager->ReleaseKeyCapture(this);
}

// Takes positions in characters and turns them into bytes: with a two-byte second character, 1 to
// 2 selects bytes 1 to 3. A last before the first selects nothing and leaves the caret at the
// first.
void EditTextField::SetSelection(int32_t first, int32_t last)
{
	m_nSelectionStart = GetOffset(first);
	m_nSelectionEnd = std::max(GetOffset(last), m_nSelectionStart);
}

size_t EditTextField::GetOffset(int32_t character) const
{
	size_t offset = 0;
	// Counts beyond the text stop at its end, and negative ones give 0.
	while (character-- > 0 && offset < GetText().size())
		offset = GetNext(offset);
	return offset;
}

size_t EditTextField::GetNext(size_t offset) const
{
	offset = std::min(offset + 1, GetText().size());
	while (offset < GetText().size() && IsInsideCharacter(GetText()[offset]))
		++offset;
	return offset;
}

size_t EditTextField::GetPrevious(size_t offset) const
{
	// At 0 nothing is taken off, since an unsigned offset would wrap round to a huge one.
	offset -= offset > 0;
	while (offset > 0 && IsInsideCharacter(GetText()[offset]))
		--offset;
	return offset;
}

bool EditTextField::Accepts(int32_t code) const
{
	if (code < ' ' || code == 0x7F || code > 0x10FFFF)
		return false;
	if (GetFont() && !GetFont()->CanDraw(static_cast<uint32_t>(code)))
		return false; // nobody would see it
	// With the name filter, codes from 0x80 to 0xBF are refused and those from 0xC0, where the
	// accented letters begin, are let in. isalnum is asked about ASCII alone, as larger codes may
	// be outside its range.
	return !m_bNameFilter || code >= 0xC0 || code == '_' || code == ' ' || (code < 0x80 && isalnum(code));
}

void EditTextField::Replace(const std::string &text)
{
	std::string all = GetText();
	all.replace(m_nSelectionStart, m_nSelectionEnd - m_nSelectionStart, text);
	// The limit counts bytes, not characters, so an accented letter takes two or more of it. A
	// text that would be too long is refused whole and the old one stays.
	if (all.size() > static_cast<size_t>(m_nMaximumLength))
		return;
	const size_t caret = m_nSelectionStart + text.size();
	// The base's SetText is called because this class's own would send the caret to the end, even
	// after typing in the middle.
	TextField::SetText(all.c_str(), false);
	m_nSelectionStart = m_nSelectionEnd = caret;
}

int32_t EditTextField::FieldKey(int32_t pressed, int32_t code)
{
	if (code == '\r' || code == KEY_ESCAPE)
	{
		// Left unhandled for the owner: the console runs its line on Enter and closes on Escape.
		if (m_bKeepsKeys)
			return 0;
		if (pressed)
			SetEditActive(false);
		return 1;
	}
	if (pressed && (code == '\b' || code == DELETE_KEY))
	{
		// Without a selection, one character before or behind the caret is selected first, so that
		// the same Replace removes it with all its bytes.
		const bool selected = m_nSelectionStart != m_nSelectionEnd;
		if (!selected && code == '\b')
			m_nSelectionStart = GetPrevious(m_nSelectionStart);
		else if (!selected)
			m_nSelectionEnd = GetNext(m_nSelectionEnd);
		Replace("");
		return 1;
	}
	if (code == LINE_START_KEY || code == LINE_END_KEY)
	{
		if (pressed)
			m_nSelectionStart = m_nSelectionEnd = code == LINE_START_KEY ? 0 : GetText().size();
		return 1;
	}
	if (!Accepts(code))
		return 0;
	// Only the press types, but the release is reported as handled too, so that it does not act
	// elsewhere.
	if (pressed)
		Replace(ToUTF8(code));
	return 1;
}

int32_t EditTextField::FieldMenu(int32_t action, int32_t value)
{
	switch (action)
	{
	case MENU_ACCEPT:
	case MENU_ACCEPT_TOO:
		// Accept starts and ends editing by turns. A field that keeps its keys is never switched
		// off by it.
		SetEditActive(!m_bEditing || m_bKeepsKeys);
		return 1;
	case MENU_BACK:
		if (!m_bEditing || m_bKeepsKeys)
			break;
		SetEditActive(false);
		return 1;
	case MENU_LEFT:
	case MENU_RIGHT:
		// Outside editing, left and right belong to the base class.
		if (!m_bEditing)
			break;
		// A selection ends one character beyond its edge: with plain letters selected from 2 to 5,
		// left goes to 1 and right to 6.
		m_nSelectionStart = m_nSelectionEnd =
		    action == MENU_LEFT ? GetPrevious(m_nSelectionStart) : GetNext(m_nSelectionEnd);
		return 1;
	}
	return TextField::FieldMenu(action, value);
}

int32_t EditTextField::FieldMouse(uint32_t code, uint32_t held, uint32_t, float x, float, float)
{
	if (!IsClick(code, held))
		return 0;
	if (m_bEditing) // the first click keeps what is selected, so that typing replaces it
		m_nSelectionStart = m_nSelectionEnd =
		    GetOffsetAt(GlobalToLocalWidth(x) * static_cast<float>(GetViewport().width));
	SetEditNow();
	return 1;
}

size_t EditTextField::GetOffsetAt(float pixels) const
{
	// Undoes the shift with which FieldRedraw places the text, so the two must change together.
	const float text =
	    pixels + GetScroll() - ScaledPixelsToFieldWidth1024x768(Look::MARGIN) * static_cast<float>(GetViewport().width);
	size_t offset = 0;
	// Stops at the last character start at or before the click: with letters 10 pixels wide, 25
	// gives offset 2, and anything left of the text gives 0.
	while (offset < GetText().size() && static_cast<float>(MeasureText(0, GetNext(offset))) <= text)
		offset = GetNext(offset);
	return offset;
}

float EditTextField::GetScroll() const
{
	const float width =
	    static_cast<float>(GetViewport().width) * (1 - 2 * ScaledPixelsToFieldWidth1024x768(Look::MARGIN));
	// Keeps the end of the selection in view. If the text up to it is 230 pixels wide and 200 fit
	// between the margins, everything moves left by 30.
	return std::max(0.0f, static_cast<float>(MeasureText(0, m_nSelectionEnd)) - width);
}

int32_t EditTextField::FieldRedraw()
{
	const KRVIEWPORT &viewport = GetViewport();
	XFont *font = GetFont();
	if (viewport.width <= 0 || viewport.height <= 0)
		return 1;
	UseViewport();
	if (m_pSheet)
		m_pSheet->DrawFrame(IsSelected() || m_bEditing, {0, 0, 1, 1}, viewport);
	if (!font)
		return Field::FieldRedraw();

	// Text is measured in pixels but drawn in shares of the field, and this is the share of one
	// pixel. The test above keeps the divisor from being 0.
	const float pixel = 1 / static_cast<float>(viewport.width);
	const float left = ScaledPixelsToFieldWidth1024x768(Look::MARGIN) - GetScroll() * pixel;
	const float height = static_cast<float>(font->GetScaledFontHeight()) / static_cast<float>(viewport.height);
	const float top = std::max(0.0f, (1 - height) / 2);
	const float from = left + pixel * static_cast<float>(MeasureText(0, m_nSelectionStart));
	const float to = left + pixel * static_cast<float>(MeasureText(0, m_nSelectionEnd));
	const auto fill = [&](float start, float end, uint32_t colour)
	{
		const KRFLOATRECT area = {top, start, top + height, end};
		gRenderUtility->DrawScreenSpacePolygon(WHITE, nullptr, &area, colour);
	};
	const bool isWritten = m_bEditing || m_bCaret;
	// The selection is filled before the text is drawn, so that it lies behind the letters.
	if (isWritten && to > from)
		fill(from, to, SELECTION);
	font->DrawText(GetText().c_str(), static_cast<int32_t>(GetText().size()), {top, left, 1, 1},
	               XFONT_LEFT | XFONT_SINGLE_LINE, GetTextColor());
	// Even half seconds show the caret and odd ones hide it: 1200 / 500 = 2 shows, 1700 / 500 = 3
	// does not.
	if (isWritten && OSGetTime() / BLINK % 2 == 0)
		fill(to, to + 2 * pixel, Look::ACCENT);
	return Field::FieldRedraw();
}

int32_t EditTextField::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<EditTextField> WORDS[] = {
	    {"range", Exactly(1, PASS_ON),
	     [](auto &entry, Arguments in) { entry.m_nMaximumLength = std::max(in.Integer(0), 0); }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return TextField::HandleCommand(word, arguments, count, result);
}
