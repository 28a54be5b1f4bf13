#include "game/screens/story/StoryScreen.h"

#include "engine/ui/FieldManager.h"
#include "game/flow/HalvecsApp.h"
#include "platform/wii/WiimoteDevice.h"

#include <utility>

StoryScreen::StoryScreen(Field *parent, const char *name) : GameMenuField(parent, name)
{
	gFieldManager->SetKeyCapture(this);
	gFieldManager->SetMouseCapture(this);
	gFieldManager->RestPointer(true); // there is nothing to point at
}

void StoryScreen::Advance()
{
	if (!std::exchange(m_bAdvanced, true))
		Queue("app.advance()");
}

int32_t StoryScreen::FieldKey(int32_t pressed, int32_t code)
{
	if (pressed && code == KEY_ESCAPE && m_bEscapeLoads)
		gHalvecsApp->RequestMode(eHALVECS_LOADING);
	else if (pressed)
		Skip();
	return 1;
}

int32_t StoryScreen::FieldMouse(uint32_t code, uint32_t held, uint32_t, float, float, float)
{
	const bool pressed = code < WIIMOTE_FIRST_EXTRA && held >> code & 1;
	if (!pressed || code == WIIMOTE_B || code == WIIMOTE_HOME) // which lead back, and out
		return 0;
	Skip();
	return 1;
}

int32_t StoryScreen::FieldMenu(int32_t action, int32_t value)
{
	if (!IsAccept(action))
		return GameMenuField::FieldMenu(action, value);
	Skip();
	return 1;
}
