/*
 * Joins a list, a scroll bar and optional buttons into one box that captures keys and mouse.
 * Script words and menu actions drive it: scrolling goes through ScrollTo(), and a changed
 * selection through TellChoice(), which queues a line for the parent. UpdateScrollbar() brings the
 * bar back in step with the list after each of these. The buttons only send their lines; the words
 * "open" and "cancel" end the box.
 */
#include "game/screens/LoadListField.h"

#include "engine/foundation/KRScan.h"
#include "engine/foundation/Numbers.h"
#include "engine/render/fonts/XFont.h"
#include "engine/script/Words.h"
#include "engine/settings/KRLanguageStrings.h"
#include "engine/ui/ButtonField.h"
#include "engine/ui/FieldList.h"
#include "engine/ui/FieldManager.h"
#include "engine/ui/ScrollBar.h"
#include "game/screens/Widgets.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr int32_t MOST_ITEMS = 400, LONGEST_ITEM = 1024;
constexpr float ROW_SPACING = 1.333f;

void Resize(Field &field, LoadListField::Box box)
{
	field.ResizeField(box.left, box.top, box.width, box.height);
}
} // namespace

LoadListField *LoadListField::Open(Field &parent, const char *confirmKey, const char *confirmLine,
                                   const char *cancelLine)
{
	static constexpr Layout USUAL = {
	    "loadlist-wii", {0.1345f, 0.0722f, 0.7623f, 0.7f}, {0.0832f, 0.0668f, 0.0359f, 0.7f}, 14, 0};
	auto *list = new LoadListField(&parent, true, true);
	MoveTo(*list, {0, 214, 700, 352});
	list->Init(USUAL, confirmKey, confirmLine, cancelLine);
	return list;
}

// Creates no children yet: Init() has to run before lines are added or the choice is read, as
// those methods use the list and the bar unchecked.
LoadListField::LoadListField(Field *parent, bool withButtons, bool selectable)
    : ImageField(parent, "loadscenefield"), m_bWithButtons(withButtons), m_bSelectable(selectable)
{
}

void LoadListField::Init(const Layout &layout, const char *confirmKey, const char *confirmLine, const char *cancelLine)
{
	LoadImage(layout.frame);

	const int32_t size = layout.fontSize + 2;
	m_pList = new FieldList(this, "loadlist", 1, MOST_ITEMS, false, 0);
	Resize(*m_pList, layout.list);
	// The list keeps this use of the font.
	m_pList->InitFieldList(gXFontManager->GetXFont(Look::FONT, size), false, "", "", "", "", 0, nullptr, m_bSelectable);
	// With the usual layout the font size is 14 + 2 = 16, and a row height of 0 becomes 1.333 * 16
	// = 21.3, so 21 pixels.
	m_pList->CalcListItemsVisible(
	    static_cast<float>(layout.rowHeight > 0 ? layout.rowHeight : ToSInt32(ROW_SPACING * static_cast<float>(size))));
	m_pList->SetStyle(LIST_SINGLE | LIST_FIRST);
	if (m_bSelectable)
		m_pList->AddToMenu();
	// Row 0 counts as already told, so TellChoice() stays quiet until another row is selected.
	m_nLastSelected = 0;

	if (m_bWithButtons)
		AddButtons(confirmKey, confirmLine, cancelLine);
	m_pScrollBar = new ScrollBar(this, 0, 0, 0, false);
	m_pScrollBar->InitScrollBar("guigray", "tt_scroll_up", "tt_scroll_down", "tt_scroll_thumb", 0, nullptr);
	Resize(*m_pScrollBar, layout.scrollBar);
	UpdateScrollbar();

	gFieldManager->SetKeyCapture(this);
	gFieldManager->SetMouseCapture(this);
}

void LoadListField::AddButtons(const char *confirmKey, const char *confirmLine, const char *cancelLine)
{
	m_pCancel = AddButton(*this, "cancel", Translate("menu_cancel"), cancelLine, {385, 286, 196, 44});
	m_pConfirm = AddButton(*this, "confirm", Translate(confirmKey), confirmLine, {140, 286, 196, 44});
}

void LoadListField::AddLine(const std::string &text)
{
	m_pList->AddItem(text.c_str(), 0, LONGEST_ITEM);
	UpdateScrollbar();
}

int32_t LoadListField::GetChoice() const
{
	return m_pList->GetSelected();
}

std::string LoadListField::GetChoiceText() const
{
	return m_pList->GetItemText(GetChoice());
}

int32_t LoadListField::GetWholeRows() const
{
	return ToSInt32(m_pList->GetVisibleRows());
}

void LoadListField::UpdateScrollbar()
{
	// With 30 items and 12 whole rows the bar runs to 18. With 10 items the difference is -2,
	// which becomes 0 and hides the bar.
	const int32_t hiddenRows = std::max(m_pList->GetItemCount() - GetWholeRows(), 0);
	m_pScrollBar->SetScrollMax(hiddenRows);
	m_pScrollBar->SetScrollValue(m_pList->GetFirstVisible());
	m_pScrollBar->SetFieldVisible(hiddenRows > 0);
}

// Undoes only the mouse half of what Init() captured; the keys stay with the box.
void LoadListField::ReleaseMouseCapture()
{
	gFieldManager->ReleaseMouseCapture(this);
}

void LoadListField::ScrollTo(int32_t row)
{
	m_pList->SetFirstVisible(row);
	m_pList->UpdateTextFields();
	// The bar takes its value from the list, not from the row asked for, so it shows where the
	// list really stands.
	UpdateScrollbar();
}

void LoadListField::TellChoice()
{
	UpdateScrollbar(); // the list follows its selection
	const int32_t choice = GetChoice();
	// The exchange stores the new row and returns the old one. Going from row 0 to 3 queues
	// "x.litm(loadscenefield, 1, 3)" for a parent named "x"; selecting row 3 again queues nothing.
	if (std::exchange(m_nLastSelected, choice) != choice)
		Queue(StrFormat("%s.litm(%s, 1, %d)", GetFieldParent()->GetName(), GetName(), choice));
}

// Keys and gamepad need not walk to the buttons.
int32_t LoadListField::FieldMenu(int32_t action, int32_t value)
{
	// A box without buttons has null here for both actions, so they fall through to the base
	// class.
	ButtonField *button = IsAccept(action) ? m_pConfirm : action == MENU_BACK ? m_pCancel : nullptr;
	if (!button)
		return ImageField::FieldMenu(action, value);
	button->Press();
	return 1;
}

// The arguments of "litm" are not read, since TellChoice() asks the list itself. Ending goes
// through DeleteLater() because the box is still running its own method at that moment. Words not
// in the table go to the base class.
int32_t LoadListField::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<LoadListField> WORDS[] = {
	    {"litm", AtLeast(2), [](auto &box, Arguments) { box.TellChoice(); }},
	    {"pgup", ANY, [](auto &box, Arguments) { box.ScrollTo(box.m_pList->GetFirstVisible() - box.GetWholeRows()); }},
	    {"pgdown", ANY,
	     [](auto &box, Arguments) { box.ScrollTo(box.m_pList->GetFirstVisible() + box.GetWholeRows()); }},
	    {"scroll", ANY, [](auto &box, Arguments) { box.ScrollTo(box.m_pScrollBar->GetScrollValue()); }},
	    {"open", ANY, [](auto &box, Arguments) { box.DeleteLater(); }},
	    {"cancel", ANY, [](auto &box, Arguments) { box.DeleteLater(); }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return ImageField::HandleCommand(word, arguments, count, result);
}
