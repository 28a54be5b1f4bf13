/*
 * Draws a button in one of four looks and turns a click or an accept action into Press, which
 * notes the time, plays a sound and queues the command line. The noted time later makes
 * FieldRedraw show the pressed look for a moment. Layout scripts reach the same sheet, label and
 * line through HandleCommand. Press is virtual, so a derived button can add to it for mouse and
 * menu alike.
 */
#include "engine/ui/ButtonField.h"

#include "engine/script/Variable.h"
#include "engine/script/Words.h"
#include "engine/ui/ImageArray.h"
#include "engine/ui/TextField.h"
#include "platform/console/os.h"

#include <cstring>

namespace
{
constexpr int64_t PRESSED_LOOK = 120; // milliseconds that a press shows

// The order is that of the sheet's cells and of both colour tables below, since one value indexes
// all three. Change them together.
enum ButtonCell : int32_t
{
	CELL_REST,
	CELL_SELECTED,
	CELL_PRESSED,
	CELL_DISABLED
};

// For sheets of one cell
constexpr uint32_t TINTS[] = {0xD0D0D0FF, 0xFFFFFFFF, Look::ACCENT, 0xFFFFFF50};
constexpr uint32_t TEXT_COLOURS[] = {Look::QUIET_TEXT, Look::TEXT, Look::TEXT, Look::DISABLED_TEXT};
} // namespace

ButtonField::ButtonField(const char *name) : m_pLabel(new TextField)
{
	m_pLabel->SetFormat(TEXT_CENTER);
	m_pLabel->SetFieldParent(this);
	SetFieldName(name);
}

// Defined here and not in the header, where ImageArray is only declared: unique_ptr needs the
// whole type to delete it.
ButtonField::~ButtonField() = default;

int32_t ButtonField::Init()
{
	AddToMenu();
	return Init("menubutton", Look::FONT, Look::TEXT_SIZE);
}

int32_t ButtonField::Init(const char *sheet, const char *font, int32_t size)
{
	LoadSheet(sheet);
	m_pLabel->SetFont(font, size);
	return 1;
}

void ButtonField::LoadSheet(const char *sheet)
{
	m_pSheet = std::make_unique<ImageArray>(sheet);
}

void ButtonField::SetText(const char *label, bool isKey)
{
	m_pLabel->SetText(label, isKey);
}

void ButtonField::SetMessage(const char *event, const char *line)
{
	// Other events are ignored. A null line empties the command, and a line set here also replaces
	// what "post" has gathered.
	if (!strcmp(event, "button"))
		m_sLine = line ? line : "";
}

void ButtonField::Press()
{
	m_tPressed = OSGetTime();
	PlayMenuSound("mn_fx_1click");
	Queue(m_sLine);
}

int32_t ButtonField::FieldRedraw()
{
	// Disabled goes before pressed, and pressed before selected. A press at 5000 shows until 5119.
	// The start value of -1000 keeps a button from looking pressed when system time is still near
	// 0.
	int32_t cell = IsSelected() ? CELL_SELECTED : CELL_REST;
	if (!IsFieldEnabled())
		cell = CELL_DISABLED;
	else if (OSGetTime() - m_tPressed < PRESSED_LOOK)
		cell = CELL_PRESSED;

	if (m_pSheet)
	{
		UseViewport();
		// With more than one cell the look itself is the cell number, so such a sheet needs all
		// four.
		if (m_pSheet->GetCellCount() == 1)
			m_pSheet->DrawFrame(0, {0, 0, 1, 1}, GetViewport(), TINTS[cell]);
		else
			m_pSheet->DrawFrame(cell, {0, 0, 1, 1}, GetViewport());
	}
	m_pLabel->SetTextColor(TEXT_COLOURS[cell]);
	return Field::FieldRedraw();
}

int32_t ButtonField::FieldMenu(int32_t action, int32_t value)
{
	if (!IsFieldEnabled() || !IsAccept(action))
		return Field::FieldMenu(action, value);
	Press();
	return 1;
}

int32_t ButtonField::FieldMotion(uint32_t held, float x, float y, float wheel)
{
	// The wheel and the held buttons are no positions and pass through unchanged.
	if (m_bRelativeMotion)
		return Field::FieldMotion(held, GlobalToLocalWidth(x), GlobalToLocalHeight(y), wheel);
	return Field::FieldMotion(held, x, y, wheel);
}

int32_t ButtonField::FieldMouse(uint32_t code, uint32_t held, uint32_t, float, float, float)
{
	if (!IsClick(code, held))
		return 0;
	Press();
	return 1;
}

int32_t ButtonField::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	// "look" with the sheet alone leaves the label's font as it is. Posting "a" and then "b" makes
	// the line "a; b", and a post after SetMessage adds to that message's line.
	static constexpr Word<ButtonField> WORDS[] = {
	    {"look", AtLeast(1, PASS_ON),
	     [](auto &button, Arguments in) // sheet, and the label's size
	     {
		     button.LoadSheet(in.Text(0).c_str());
		     if (in.Has(1))
			     button.m_pLabel->SetFont(Look::FONT, in.Integer(1));
	     }},
	    // A script cannot write two statements into one text, but it can post twice.
	    {"post", AtLeast(1, PASS_ON),
	     [](auto &button, Arguments in) { button.m_sLine += (button.m_sLine.empty() ? "" : "; ") + in.Text(0); }},
	    {"settext", AtLeast(1, PASS_ON),
	     [](auto &button, Arguments in) { return in.PassTo(*button.m_pLabel, "settext"); }},
	    {"optname", AtLeast(1, PASS_ON),
	     [](auto &button, Arguments in) { button.m_pLabel->SetFieldVisible(in.Boolean(0)); }},
	};
	// No answer means that the word is not in the table, and then the base class gets its turn.
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return Field::HandleCommand(word, arguments, count, result);
}
