#include "tests/playthrough/Hands.h"

#include "platform/console/tests/TestGamepad.h"
#include "platform/console/tests/TestInput.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <iterator>

namespace
{
struct OnDesk
{
	SDL_Scancode key = SDL_SCANCODE_UNKNOWN;
	uint8_t mouseButton = 0;
};

struct OnGamepad
{
	SDL_GameControllerButton button = SDL_CONTROLLER_BUTTON_INVALID;
	bool shifted = false;
	SDL_GameControllerAxis axis = SDL_CONTROLLER_AXIS_INVALID;
	float way = 1;
};

struct Binding
{
	Control control;
	OnDesk desk;
	OnGamepad gamepad;
};

constexpr bool WITH_Y = true;
constexpr Binding BINDINGS[] = {
    {Control::Forward, {SDL_SCANCODE_W}, {.axis = SDL_CONTROLLER_AXIS_LEFTY, .way = -1}},
    {Control::Backward, {SDL_SCANCODE_S}, {.axis = SDL_CONTROLLER_AXIS_LEFTY}},
    {Control::Left, {SDL_SCANCODE_A}, {.axis = SDL_CONTROLLER_AXIS_LEFTX, .way = -1}},
    {Control::Right, {SDL_SCANCODE_D}, {.axis = SDL_CONTROLLER_AXIS_LEFTX}},
    {Control::Sprint, {SDL_SCANCODE_LSHIFT}, {SDL_CONTROLLER_BUTTON_LEFTSTICK}},
    {Control::Crouch, {SDL_SCANCODE_C}, {SDL_CONTROLLER_BUTTON_B}},
    {Control::Fire, {.mouseButton = SDL_BUTTON_LEFT}, {.axis = SDL_CONTROLLER_AXIS_TRIGGERRIGHT}},
    {Control::Zoom, {.mouseButton = SDL_BUTTON_RIGHT}, {.axis = SDL_CONTROLLER_AXIS_TRIGGERLEFT}},
    {Control::Use, {SDL_SCANCODE_F}, {SDL_CONTROLLER_BUTTON_A}},
    {Control::Reload, {SDL_SCANCODE_R}, {SDL_CONTROLLER_BUTTON_X}},
    {Control::RateOfFire, {SDL_SCANCODE_B}, {SDL_CONTROLLER_BUTTON_DPAD_UP}},
    {Control::Melee, {SDL_SCANCODE_V}, {SDL_CONTROLLER_BUTTON_RIGHTSTICK}},
    {Control::NightVision, {SDL_SCANCODE_N}, {SDL_CONTROLLER_BUTTON_DPAD_DOWN}},
    {Control::Weapons, {SDL_SCANCODE_TAB}, {SDL_CONTROLLER_BUTTON_RIGHTSHOULDER}},
    {Control::Orders, {SDL_SCANCODE_SPACE}, {SDL_CONTROLLER_BUTTON_LEFTSHOULDER}},
    {Control::GoThere, {SDL_SCANCODE_G}, {SDL_CONTROLLER_BUTTON_A, WITH_Y}},
    {Control::FollowOrHold, {SDL_SCANCODE_T}, {SDL_CONTROLLER_BUTTON_DPAD_LEFT}},
    {Control::OpenOrHoldFire, {SDL_SCANCODE_H}, {SDL_CONTROLLER_BUTTON_DPAD_RIGHT}},
    {Control::Mate1, {SDL_SCANCODE_F2}, {SDL_CONTROLLER_BUTTON_DPAD_LEFT, WITH_Y}},
    {Control::Mate2, {SDL_SCANCODE_F3}, {SDL_CONTROLLER_BUTTON_DPAD_UP, WITH_Y}},
    {Control::Mate3, {SDL_SCANCODE_F4}, {SDL_CONTROLLER_BUTTON_DPAD_RIGHT, WITH_Y}},
    {Control::AllMates, {SDL_SCANCODE_F5}, {SDL_CONTROLLER_BUTTON_DPAD_DOWN, WITH_Y}},
    {Control::Pause, {SDL_SCANCODE_P}, {SDL_CONTROLLER_BUTTON_START}},
    {Control::Home, {SDL_SCANCODE_HOME}, {SDL_CONTROLLER_BUTTON_BACK}},
    {Control::Confirm, {SDL_SCANCODE_RETURN}, {SDL_CONTROLLER_BUTTON_A}},
    {Control::Back, {SDL_SCANCODE_ESCAPE}, {SDL_CONTROLLER_BUTTON_B}},
    {Control::StepUp, {SDL_SCANCODE_UP}, {SDL_CONTROLLER_BUTTON_DPAD_UP}},
    {Control::StepDown, {SDL_SCANCODE_DOWN}, {SDL_CONTROLLER_BUTTON_DPAD_DOWN}},
    {Control::StepLeft, {SDL_SCANCODE_LEFT}, {SDL_CONTROLLER_BUTTON_DPAD_LEFT}},
    {Control::StepRight, {SDL_SCANCODE_RIGHT}, {SDL_CONTROLLER_BUTTON_DPAD_RIGHT}},
};
static_assert(std::size(BINDINGS) == size_t(Control::COUNT));

const Binding &FindBinding(Control control)
{
	return *std::ranges::find(BINDINGS, control, &Binding::control);
}

class KeysAndMouse : public Hands
{
public:
	void Hold(Control control, bool down) override
	{
		if (const OnDesk &desk = FindBinding(control).desk; desk.mouseButton)
			PushClick(desk.mouseButton, down);
		else
			PushKey(desk.key, down);
	}

	void Move(float right, float down) override { PushMouse(0, 0, int(right), int(down)); }
};

class Gamepad : public Hands
{
public:
	void Hold(Control control, bool down) override
	{
		const OnGamepad &place = FindBinding(control).gamepad;
		if (place.shifted)
			m_Device.Press(SDL_CONTROLLER_BUTTON_Y, down);
		if (place.button != SDL_CONTROLLER_BUTTON_INVALID)
			m_Device.Press(place.button, down);
		else
			Push(place.axis, down ? place.way : place.axis >= SDL_CONTROLLER_AXIS_TRIGGERLEFT ? -1 : 0);
	}

	// His thumb knows the stick's dead zone and its curve.
	void Move(float right, float down) override
	{
		constexpr float DEAD_ZONE = 0.15f, COUNTS_AT_THE_RIM = 50;
		const float counts = std::hypot(right, down);
		if (counts == 0)
			return;
		const float push = DEAD_ZONE + (1 - DEAD_ZONE) * std::sqrt(std::min(counts / COUNTS_AT_THE_RIM, 1.0f));
		Push(SDL_CONTROLLER_AXIS_RIGHTX, push * right / counts);
		Push(SDL_CONTROLLER_AXIS_RIGHTY, push * down / counts);
	}

	void EndFrame() override
	{
		Push(SDL_CONTROLLER_AXIS_RIGHTX, 0);
		Push(SDL_CONTROLLER_AXIS_RIGHTY, 0);
	}

private:
	void Push(SDL_GameControllerAxis axis, float way) { m_Device.Push(axis, Sint16(way * SDL_JOYSTICK_AXIS_MAX)); }

	TestGamepad m_Device;
};
} // namespace

std::unique_ptr<Hands> Hands::Make(Kind kind)
{
	if (kind == GAMEPAD)
		return std::make_unique<Gamepad>();
	return std::make_unique<KeysAndMouse>();
}
