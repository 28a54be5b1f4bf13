#include "platform/wii/MouseDevice.h"

#include "engine/foundation/KRScan.h"
#include "engine/script/Commander.h"
#include "engine/script/Words.h"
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
	static constexpr Word<MouseDevice> WORDS[] = {
	    {"invert", ANY, [](auto &mouse, Arguments) { mouse.m_bInvert = !mouse.m_bInvert; }},
	    {"show", Exactly(1, PASS_ON), [](auto &mouse, Arguments in) { mouse.ShowCursor(in.Boolean(0)); }},
	    {"show", ANY, [](auto &mouse, Arguments) { mouse.ShowCursor(!mouse.m_bCursorShown); }},
	    // Answered, for scripts use them, but this mouse has neither smoothing nor a scale.
	    {"help", ANY, NO_EFFECT},
	    {"scale", ANY, NO_EFFECT},
	    {"smooth", ANY, NO_EFFECT},
	    {"verbose", ANY, NO_EFFECT},
	};
	return RunWord(WORDS, *this, word, {arguments, count, nullptr}).has_value();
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
