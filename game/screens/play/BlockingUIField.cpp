#include "game/screens/play/BlockingUIField.h"

#include "engine/foundation/KRScan.h"
#include "engine/foundation/Numbers.h"
#include "engine/script/TimeManager.h"
#include "engine/script/Words.h"
#include "engine/settings/KRLanguageStrings.h"
#include "engine/ui/FieldManager.h"
#include "game/screens/Widgets.h"
#include "platform/wii/WiimoteDevice.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr uint32_t CLEAR_YELLOW = 0xFFF06400;
constexpr uint32_t TICK_MILLISECONDS = 100;
constexpr Place PANEL = {186, 238, 652, 220};

int32_t nInstances = 0;

KRAbsoluteTime After(float seconds)
{
	return gTimeManager->GetGameTime() + KRAbsoluteTime(ToSInt32(1000 * seconds));
}
} // namespace

BlockingUIField::BlockingUIField(const char *name, Field &parent, const Message &message)
    : m_nInstance(nInstances++), m_sExitLine(message.exitLine), m_tExit(After(message.exitSeconds))
{
	SetFieldParent(&parent);
	SetFieldName(name);
	if (message.enableSeconds > 0 && message.exitSeconds > message.enableSeconds)
		m_tEnable = After(message.enableSeconds);
	else
		m_bDismissable = message.enableSeconds > 0;

	if (message.withPanel)
	{
		MoveTo(*this, PANEL);
		AddPicture(*this, "BlockingFieldBackdrop", "popup-nobuttons-small", {0, 0, PANEL.width, PANEL.height});
	}
	m_pText = AddText(*this, Translate(message.text.c_str()), {76, 31, 500, 160}, 20, PARAGRAPH, CLEAR_YELLOW | 0xFF);
	AddMessageBoxCapture();
	gFieldManager->SetKeyCapture(this);
	SetFieldIdle(TICK_MILLISECONDS, true);
}

void BlockingUIField::TellSelf(const char *word) const
{
	Queue(StrFormat("%s.%s(%i)", GetName(), word, m_nInstance));
}

int32_t BlockingUIField::FieldIdle()
{
	const KRAbsoluteTime now = gTimeManager->GetGameTime();
	if (!m_bDismissable && m_tEnable && *m_tEnable < now)
		TellSelf("enab");
	if (m_tExit < now)
		TellSelf("exit");
	if (m_bPulsing)
		Pulse();
	return 0;
}

void BlockingUIField::Pulse()
{
	static constexpr float STEP = 0.25f;
	static constexpr int32_t FAINTEST = 10;
	m_fPulse += STEP;
	const int32_t alpha = std::clamp(128 + ToSInt32(128 * std::sin(m_fPulse)), FAINTEST, 255);
	m_pText->SetTextColor(CLEAR_YELLOW | static_cast<uint32_t>(alpha));
}

int32_t BlockingUIField::FieldKey(int32_t pressed, int32_t code)
{
	if (pressed && code == KEY_ESCAPE && m_bDismissable) // not the release too: its line would run twice
		TellSelf("exit");
	return 1;
}

// A gamepad has no escape key, but its pause button.
int32_t BlockingUIField::FieldMouse(uint32_t code, uint32_t held, uint32_t, float, float, float)
{
	return code == WIIMOTE_2 ? FieldKey(held >> code & 1, KEY_ESCAPE) : 1;
}

int32_t BlockingUIField::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<BlockingUIField> WORDS[] = {
	    {"exit", Exactly(1, REFUSE),
	     [](auto &box, Arguments in)
	     {
		     if (in.Integer(0) != box.m_nInstance)
			     return;
		     Queue("app.block()");
		     Queue(box.m_sExitLine);
	     }},
	    {"enable", Exactly(1, REFUSE),
	     [](auto &box, Arguments in) { box.m_bDismissable |= in.Integer(0) == box.m_nInstance; }},
	    {"fade", Exactly(1, REFUSE), [](auto &box, Arguments in) { box.SetPulsing(in.Boolean(0)); }},
	};
	return RunWord(WORDS, *this, word, {arguments, count, result}).value_or(NOT_HANDLED);
}
