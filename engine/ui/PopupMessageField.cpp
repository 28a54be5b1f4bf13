/*
 * Lays out a message box around its text, dims the parent behind it and turns presses and menu
 * actions into queued lines. Init sets the text and the lines of the two answers and makes the
 * buttons; every redraw then places the children anew. The buttons and a press on a box without
 * them meet in Answer, while backing out without a visible "no" queues the cancel line alone.
 */
#include "engine/ui/PopupMessageField.h"

#include "engine/render/KRRenderer.h"
#include "engine/render/RenderUtility.h"
#include "engine/ui/ButtonField.h"
#include "engine/ui/FieldManager.h"
#include "engine/ui/ImageArray.h"
#include "engine/ui/TextField.h"

#include <algorithm>
#include <functional>

namespace
{
// Pixels of a 1024 x 768 screen
constexpr float WIDTH = 600;
constexpr float MARGIN = 40;
constexpr float BUTTON_WIDTH = 220;
constexpr float BUTTON_HEIGHT = 46;
constexpr float LEAST_TEXT_HEIGHT = 90;

// A button that calls a function of its box after the usual press. It makes itself a child of the
// box.
class AnswerButton : public ButtonField
{
public:
	AnswerButton(Field *box, const char *label, std::function<void()> answer) : m_Answer(std::move(answer))
	{
		SetFieldParent(box);
		Init();
		SetText(label, true);
	}

	void Press() override
	{
		ButtonField::Press();
		m_Answer();
	}

private:
	std::function<void()> m_Answer;
};
} // namespace

PopupMessageField::PopupMessageField(Field *parent, const char *name, bool modal)
    : m_pPanel(std::make_unique<ImageArray>("panel")), m_pText(new TextField)
{
	SetFieldParent(parent);
	SetFieldName(name);
	m_pText->SetFieldParent(this);
	m_pText->SetFormat(TEXT_CENTER | TEXT_KEEP_ALIGN);
	m_pText->Init();
	if (modal)
		AddMessageBoxCapture();
}

PopupMessageField::~PopupMessageField() = default;

int32_t PopupMessageField::Init(const char *text, bool isKey, bool buttons, const char *yesLine, const char *noLine,
                                bool, bool)
{
	m_pText->SetText(text, isKey);
	m_sYesLine = yesLine ? yesLine : "";
	m_sNoLine = noLine ? noLine : "";
	// The buttons are made once and a later Init reuses them. Their functions read m_sYesLine and
	// m_sNoLine when pressed, so new lines take effect without new buttons.
	if (buttons && !m_pYes)
	{
		m_pYes = new AnswerButton(this, "select_yes", [this] { Answer(m_sYesLine); });
		m_pNo = new AnswerButton(this, "select_no", [this] { Answer(m_sNoLine); });
	}
	PlaceChildren();
	return 1;
}

// Does nothing until Init has made the buttons.
void PopupMessageField::SetYesText(const char *label, bool isKey)
{
	if (m_pYes)
		m_pYes->SetText(label, isKey);
}

void PopupMessageField::SetNoText(const char *label, bool isKey)
{
	if (m_pNo)
		m_pNo->SetText(label, isKey);
}

void PopupMessageField::SetSingleButton(bool single)
{
	if (m_pNo)
		m_pNo->SetFieldVisible(!single);
	// With "no" hidden the yes button moves to the middle.
	PlaceChildren();
}

void PopupMessageField::SelectNo()
{
	gFieldManager->SelectField(m_pNo);
	gFieldManager->LeavePointer();
}

// Closed first: the answer's own line may open the next message box.
void PopupMessageField::Answer(const std::string &line)
{
	Queue(m_sCloseLine);
	Queue(line);
}

// The box grows with its text.
void PopupMessageField::PlaceChildren()
{
	const Field *screen = GetFieldParent();
	if (!screen)
		return;
	// Screen pixels for one pixel of the 1024 x 768 layout: 1.875 on a parent 1920 wide where that
	// pixel is 1/1024 of the width, so the text's 520 become 975.
	const float pixelsAcross =
	    static_cast<float>(screen->GetViewport().width) * screen->ScaledPixelsToFieldWidth1024x768(1);
	const float pixelsDown =
	    static_cast<float>(screen->GetViewport().height) * screen->ScaledPixelsToFieldHeight1024x768(1);
	const float spacing = m_pText->GetLineSpacing();
	const float textWidth = WIDTH - 2 * MARGIN;
	// This also fixes the breaks in the text field, whose own redraw then leaves them alone.
	const int32_t lines = m_pText->CalcLineBreaks(textWidth * pixelsAcross, 0, 1, spacing);
	const float lineHeight = static_cast<float>(m_pText->GetLineHeight(0, 1, spacing));
	const float textHeight = std::max(static_cast<float>(lines) * lineHeight / pixelsDown, LEAST_TEXT_HEIGHT);
	// The least box is 90 + 80 = 170 high, or 236 with buttons.
	const float height = textHeight + 2 * MARGIN + (m_pYes ? BUTTON_HEIGHT + MARGIN / 2 : 0);

	ResizeField(0.5f - screen->ScaledPixelsToFieldWidth1024x768(WIDTH / 2),
	            0.5f - screen->ScaledPixelsToFieldHeight1024x768(height / 2),
	            screen->ScaledPixelsToFieldWidth1024x768(WIDTH), screen->ScaledPixelsToFieldHeight1024x768(height));
	m_pText->ResizeField(MARGIN / WIDTH, MARGIN / height, textWidth / WIDTH, textHeight / height);
	if (!m_pYes)
		return;
	const float buttonTop = 1 - (MARGIN + BUTTON_HEIGHT) / height;
	// A lone button starts at (600 - 220) / 2 = 190; of two, yes starts at 40 and no at 340.
	const float buttonLeft = m_pNo->IsFieldVisible() ? MARGIN : (WIDTH - BUTTON_WIDTH) / 2;
	m_pYes->ResizeField(buttonLeft / WIDTH, buttonTop, BUTTON_WIDTH / WIDTH, BUTTON_HEIGHT / height);
	m_pNo->ResizeField(1 - (MARGIN + BUTTON_WIDTH) / WIDTH, buttonTop, BUTTON_WIDTH / WIDTH, BUTTON_HEIGHT / height);
}

int32_t PopupMessageField::FieldRedraw()
{
	PlaceChildren(); // the text field is our maker's to change
	if (GetFieldParent())
	{
		// The dimming covers the parent's viewport, so the box's own has to be set again before
		// the panel is drawn.
		gKRRenderer->SetViewport(GetFieldParent()->GetViewport());
		gRenderUtility->DrawScreenSpaceDarkeningPolygon(0.5f, 0.5f, 0.5f, 1);
	}
	UseViewport();
	m_pPanel->DrawFrame(0, {0, 0, 1, 1}, GetViewport());
	return Field::FieldRedraw();
}

// Returns 1 for every action, used or not, so that the box swallows them. Going back presses a
// visible "no", with all that its press does; a hidden or missing one leaves the cancel line.
int32_t PopupMessageField::FieldMenu(int32_t action, int32_t)
{
	if (IsAccept(action) && !m_pYes && m_bDismissedByPointer)
		Answer("");
	else if (action == MENU_BACK && m_pNo && m_pNo->IsFieldVisible())
		m_pNo->Press();
	else if (action == MENU_BACK)
		Queue(m_sCancelLine);
	return 1;
}

int32_t PopupMessageField::FieldMouse(uint32_t code, uint32_t held, uint32_t, float, float, float)
{
	if (code != 0)
		return 0; // it comes back as a menu action
	if (held & SELECT_HELD && !m_pYes && m_bDismissedByPointer)
		Answer("");
	return 1;
}
