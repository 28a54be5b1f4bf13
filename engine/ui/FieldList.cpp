#include "engine/ui/FieldList.h"

#include "engine/foundation/KRScan.h"
#include "engine/foundation/Numbers.h"
#include "engine/render/fonts/XFont.h"
#include "engine/script/Words.h"
#include "engine/settings/KRLanguageStrings.h"
#include "engine/ui/ImageArray.h"
#include "engine/ui/Look.h"
#include "engine/ui/ScrollBar.h"

#include <algorithm>

namespace
{
enum ListCell : int32_t
{
	CELL_ROW,
	CELL_ROW_IN_FOCUS
};
constexpr float ROWS_PER_NOTCH = 3; // of the wheel

// The text behind a number of characters
const char *SkipCharacters(const char *text, int32_t count)
{
	uint32_t code;
	while (count-- > 0)
	{
		const uint32_t bytes = XFont::GetNextCharacter(text, &code);
		if (!bytes)
			break;
		text += bytes;
	}
	return text;
}
} // namespace

FieldList::FieldList() = default;

FieldList::FieldList(Field *parent, const char *name, float visibleRows, int32_t capacity, bool, float scrollBarWidth)
    : m_fScrollBarWidth(scrollBarWidth), m_fVisibleRows(visibleRows), m_nCapacity(capacity)
{
	SetFieldParent(parent);
	SetFieldName(name);
}

FieldList::~FieldList()
{
	if (m_pFont)
		gXFontManager->ReleaseXFont(m_pFont);
}

int32_t FieldList::Init()
{
	XFont *font = gXFontManager->GetXFont(Look::FONT, Look::TEXT_SIZE);
	InitFieldList(font, false, "guigray", "", "", "tt_scroll_thumb", 0, nullptr, true);
	if (font)
	{
		CalcListItemsVisible(1.5f * static_cast<float>(font->GetScaledFontHeight()));
		gXFontManager->ReleaseXFont(font);
	}
	AddToMenu();
	return 1;
}

void FieldList::InitFieldList(XFont *font, bool, const char *base, const char *less, const char *more,
                              const char *thumb, int32_t, const char *, bool selectable)
{
	if (m_pFont)
	{
		if (font)
			gXFontManager->AddRefXFont(font);
		gXFontManager->ReleaseXFont(m_pFont);
	}
	m_pFont = font;
	m_bSelectable = selectable;
	SetFieldMotion(true);
	m_pSheet = std::make_unique<ImageArray>("list");
	if (!thumb || !*thumb || m_pScrollBar)
		return;
	m_pScrollBar = new ScrollBar(this, 0, 0, 0, false);
	m_pScrollBar->InitScrollBar(base, less, more, thumb, 0, nullptr);
	m_pScrollBar->ResizeField(1 - m_fScrollBarWidth, 0, m_fScrollBarWidth, 1);
}

void FieldList::CalcListItemsVisible(float rowHeight)
{
	if (rowHeight > 0)
		m_fVisibleRows = static_cast<float>(GetViewport().height) / rowHeight;
	UpdateTextFields();
}

void FieldList::AddItem(const char *text, int32_t firstShown, int32_t longest)
{
	if (GetItemCount() >= m_nCapacity)
		return;
	const char *shown = SkipCharacters(text, firstShown);
	m_Items.push_back({text, std::string(shown, SkipCharacters(shown, longest)), false});
	if (GetItemCount() == 1 && m_nStyle & LIST_FIRST && m_bSelectable)
		SetSelected(0);
	UpdateTextFields();
}

void FieldList::ClearList()
{
	m_Items.clear();
	m_nFirstVisible = 0;
	UpdateTextFields();
}

const char *FieldList::GetItemText(int32_t index) const
{
	return index >= 0 && index < GetItemCount() ? m_Items[index].text.c_str() : "";
}

int32_t FieldList::GetSelected() const
{
	const auto found = std::find_if(m_Items.begin(), m_Items.end(), [](const Item &item) { return item.selected; });
	return found == m_Items.end() ? -1 : static_cast<int32_t>(found - m_Items.begin());
}

void FieldList::SetSelected(int32_t index)
{
	const int32_t last = GetSelected();
	for (int32_t i = 0; i < GetItemCount(); ++i)
		m_Items[i].selected = i == index;
	const int32_t selected = GetSelected();
	if (selected < 0 || (selected == last && !(m_nStyle & LIST_MESSAGE)))
		return;
	m_nFirstVisible = std::clamp(m_nFirstVisible, selected - GetWholeRows() + 1, selected);
	UpdateTextFields();
	TellChoice(selected);
}

void FieldList::TellChoice(int32_t index) const
{
	if (GetFieldParent() && GetFieldParent()->IsRegistered())
		Queue(StrFormat("%s.litm(%s, 1, %d)", GetFieldParent()->GetName(), GetFieldName(), index));
}

void FieldList::SetSelectedByName(const char *text)
{
	const auto found =
	    std::find_if(m_Items.begin(), m_Items.end(), [&](const Item &item) { return item.text == text; });
	if (found != m_Items.end())
		SetSelected(static_cast<int32_t>(found - m_Items.begin()));
}

// By the player
void FieldList::Choose(int32_t index)
{
	if (!m_bSelectable || index < 0 || index >= GetItemCount())
		return;
	PlayMenuSound("mn_fx_4click");
	if (!(m_nStyle & LIST_MULTIPLE))
		return SetSelected(index);
	m_Items[index].selected = !m_Items[index].selected;
	TellChoice(index);
}

int32_t FieldList::GetWholeRows() const
{
	return std::max(ToSInt32(m_fVisibleRows), 1);
}

void FieldList::UpdateTextFields()
{
	const int32_t lastFirst = std::max(GetItemCount() - GetWholeRows(), 0);
	m_nFirstVisible = std::clamp(m_nFirstVisible, 0, lastFirst);
	if (!m_pScrollBar)
		return;
	m_pScrollBar->SetScrollMax(lastFirst);
	m_pScrollBar->SetScrollValue(m_nFirstVisible);
	m_pScrollBar->SetFieldVisible(lastFirst > 0);
}

int32_t FieldList::FieldRedraw()
{
	if (m_pScrollBar)
		m_nFirstVisible = m_pScrollBar->GetScrollValue();
	const KRVIEWPORT &viewport = GetViewport();
	if (!m_pFont || viewport.height <= 0)
		return Field::FieldRedraw();

	UseViewport();
	const float right = m_pScrollBar && m_pScrollBar->IsFieldVisible() ? 1 - m_fScrollBarWidth : 1;
	const float rowHeight = 1 / std::max(m_fVisibleRows, 1.0f);
	const float fontHeight = static_cast<float>(m_pFont->GetScaledFontHeight()) / static_cast<float>(viewport.height);
	const float margin = ScaledPixelsToFieldWidth1024x768(Look::MARGIN);
	for (int32_t i = m_nFirstVisible; i < std::min(m_nFirstVisible + GetWholeRows(), GetItemCount()); ++i)
	{
		const Item &item = m_Items[i];
		const float top = rowHeight * static_cast<float>(i - m_nFirstVisible);
		if (item.selected && m_pSheet)
			m_pSheet->DrawFrame(IsSelected() ? CELL_ROW_IN_FOCUS : CELL_ROW, {top, 0, top + rowHeight, right},
			                    viewport);
		const uint32_t colour = item.selected || !m_bSelectable ? Look::TEXT : Look::QUIET_TEXT;
		m_pFont->DrawText(item.shown.c_str(), static_cast<int32_t>(item.shown.size()),
		                  {top + (rowHeight - fontHeight) / 2, margin, top + rowHeight, right},
		                  XFONT_LEFT | XFONT_SINGLE_LINE, colour);
	}
	return Field::FieldRedraw();
}

int32_t FieldList::FieldMenu(int32_t action, int32_t value)
{
	const int32_t next = GetSelected() + (action == MENU_UP ? -1 : 1);
	if (!m_bSelectable || m_nStyle & LIST_MULTIPLE || (action != MENU_UP && action != MENU_DOWN) || next < 0 ||
	    next >= GetItemCount())
		return Field::FieldMenu(action, value); // out of the list at its ends
	Choose(next);
	return 1;
}

int32_t FieldList::FieldMotion(uint32_t held, float x, float y, float wheel)
{
	if (held & POINTER_INSIDE && wheel != 0)
	{
		m_nFirstVisible -= ToSInt32(ROWS_PER_NOTCH * wheel);
		UpdateTextFields();
	}
	return Field::FieldMotion(held, x, y, wheel);
}

int32_t FieldList::FieldMouse(uint32_t code, uint32_t held, uint32_t, float, float y, float)
{
	if (!IsClick(code, held))
		return 0;
	const int32_t row = ToSInt32(GlobalToLocalHeight(y) * std::max(m_fVisibleRows, 1.0f));
	if (row < GetWholeRows())
		Choose(m_nFirstVisible + row);
	return 1;
}

int32_t FieldList::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<FieldList> WORDS[] = {
	    {"entry", Exactly(1, REFUSE),
	     [](auto &list, Arguments in) { list.AddItem(Translate(in.Text(0).c_str()).c_str(), 0, 1024); }},
	    {"message", ANY, [](auto &list, Arguments) { list.m_nStyle |= LIST_MESSAGE; }},
	    {"force", ANY, [](auto &list, Arguments) { list.m_nStyle |= LIST_FIRST; }},
	    {"single", ANY, [](auto &list, Arguments) { list.m_nStyle = (list.m_nStyle & ~LIST_MULTIPLE) | LIST_SINGLE; }},
	    {"multiple", ANY,
	     [](auto &list, Arguments) { list.m_nStyle = (list.m_nStyle & ~LIST_SINGLE) | LIST_MULTIPLE; }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return Field::HandleCommand(word, arguments, count, result);
}
