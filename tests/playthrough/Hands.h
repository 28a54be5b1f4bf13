#pragma once

#include <memory>

// What a player can do with a finger. The README's table says which key or button it is.
enum class Control
{
	Forward,
	Backward,
	Left,
	Right,
	Sprint,
	Crouch,
	Fire,
	Zoom,
	Use,
	Reload,
	RateOfFire,
	Melee,
	NightVision,
	Weapons, // the two radial menus
	Orders,
	GoThere,
	FollowOrHold,
	OpenOrHoldFire,
	Mate1,
	Mate2,
	Mate3,
	AllMates,
	Pause,
	Home,
	Confirm, // in menus
	Back,
	StepUp,
	StepDown,
	StepLeft,
	StepRight,
	COUNT
};

// One way of holding the game. Whatever they do reaches it as the system's events do, with the next frame.
class Hands
{
public:
	enum Kind
	{
		KEYS_AND_MOUSE,
		GAMEPAD
	};

	static std::unique_ptr<Hands> Make(Kind kind);
	virtual ~Hands() = default;

	virtual void Hold(Control control, bool down) = 0;
	virtual void Move(float right, float down) = 0; // in counts of the mouse; a stick does what it can in one frame
	virtual void EndFrame() {}
};
