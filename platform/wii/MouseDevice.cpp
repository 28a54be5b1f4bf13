#include "platform/wii/MouseDevice.h"

#include "engine/foundation/KRScan.h"
#include "engine/script/Commander.h"
#include "engine/script/Variable.h"
#include "platform/wii/InputManager.h"

MouseDevice *gMouseDevice = nullptr;

MouseDevice::MouseDevice(uint32_t inputs) : InputDevice("mouse", inputs)
{
	gMouseDevice = this;
}

MouseDevice::~MouseDevice()
{
	gMouseDevice = nullptr;
}

int32_t MouseDevice::HandleCommand(const char *word, Variable **arguments, int32_t count)
{
	switch (FourCC(word))
	{
	case FourCC("inve"):
		m_bInvert = !m_bInvert;
		return 1;
	case FourCC("show"):
		ShowCursor(count == 1 ? arguments[0]->GetBoolean() : !m_bCursorShown);
		return 1;
	// Answered, for scripts use them, but this mouse has neither smoothing nor a scale.
	case FourCC("help"):
	case FourCC("scal"):
	case FourCC("smoo"):
	case FourCC("verb"):
		return 1;
	}
	return 0;
}

void MouseDevice::SendInputMouse(int32_t input, float value, bool analog)
{
	const bool isWheel = input == 11 || input == 12;
	const Binding *binding = GetBinding(input);
	if (!binding || binding->object.empty() || !(analog || isWheel || binding->Fires(value)))
		return;
	const char *object = binding->object.c_str(), *argument = binding->argument.c_str();
	gCommander->AddEvent(binding->IsWholeCommand() ? StrFormat("%s.%s", object, argument)
	                                               : StrFormat("%s.%.4s(%f)", object, argument, value));
}
