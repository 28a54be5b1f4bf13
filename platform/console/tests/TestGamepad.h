/*
 * Attaches a virtual SDL joystick for as long as the object lives, so that tests can move its axes
 * and buttons and see whether rumble was asked for. SDL holds the object's address for the rumble
 * callback, so the object has to stay where it is.
 */
#pragma once

#include <SDL.h>

#include <gtest/gtest.h>

// A gamepad that the system believes in, while it lives.
class TestGamepad
{
public:
	TestGamepad()
	{
		// Without this hint SDL drops joystick events while no window of the program has the
		// focus.
		SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
		SDL_VirtualJoystickDesc description = {};
		description.version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION;
		description.type = SDL_JOYSTICK_TYPE_GAMECONTROLLER;
		description.naxes = SDL_CONTROLLER_AXIS_MAX;
		description.nbuttons = SDL_CONTROLLER_BUTTON_MAX;
		description.userdata = this;
		description.Rumble = [](void *self, Uint16 low, Uint16 high)
		{
			static_cast<TestGamepad *>(self)->m_bRumbles = low || high;
			return 0;
		};
		m_nDevice = SDL_JoystickAttachVirtualEx(&description);
		EXPECT_GE(m_nDevice, 0) << SDL_GetError();
		m_pStick = SDL_JoystickOpen(m_nDevice);
	}
	~TestGamepad()
	{
		const SDL_JoystickID id = SDL_JoystickInstanceID(m_pStick);
		SDL_JoystickClose(m_pStick);
		// Detaching takes a device index, which may have changed since attaching, so the instance
		// id, read before the stick is closed, finds it.
		for (int device = 0; device < SDL_NumJoysticks(); ++device) // their numbers move up when one goes
		{
			if (SDL_JoystickGetDeviceInstanceID(device) == id)
				SDL_JoystickDetachVirtual(device);
		}
	}
	TestGamepad(const TestGamepad &) = delete;
	TestGamepad &operator=(const TestGamepad &) = delete;

	void Push(SDL_GameControllerAxis axis, Sint16 way) { SDL_JoystickSetVirtualAxis(m_pStick, axis, way); }
	void Press(SDL_GameControllerButton button, bool down) { SDL_JoystickSetVirtualButton(m_pStick, button, down); }
	bool IsRumbling() const { return m_bRumbles; }

private:
	int m_nDevice = -1;
	SDL_Joystick *m_pStick = nullptr;
	bool m_bRumbles = false;
};
