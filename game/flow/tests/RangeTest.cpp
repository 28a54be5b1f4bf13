#include "engine/scene/cameras/BaseCameraNode.h"
#include "game/flow/HalvecsViewPort.h"
#include "game/flow/campaign/GameData.h"
#include "game/weapons/WeaponNode.h"
#include "platform/console/tests/TestGamepad.h"
#include "platform/console/tests/TestInput.h"
#include "tests/ScriptedPlayer.h"

namespace
{
struct Recruit : GameTest, ScriptedPlayer
{
	bool ShootCrate(float x)
	{
		const int32_t broken = gGameData->GetGameVariable(2);
		for (int shots = 0; shots < 12 && gGameData->GetGameVariable(2) == broken && LookAt({x, 23, 0.5f}); ++shots)
			ClickMouse(SDL_BUTTON_LEFT, 0.05f, 0.4f);
		return gGameData->GetGameVariable(2) == broken + 1;
	}
};

// Touches neither keys nor mouse
struct GamepadRecruit : GameTest, ScriptedPlayer
{
	void Press(SDL_GameControllerButton button, float heldSeconds = 0.05f)
	{
		gamepad.Press(button, true);
		Pause(heldSeconds);
		gamepad.Press(button, false);
		Pause(1.5f);
	}
	bool Push(SDL_GameControllerAxis axis, float way, const Condition &until, float seconds)
	{
		gamepad.Push(axis, Sint16(way * SDL_JOYSTICK_AXIS_MAX));
		const bool done = Until(until, seconds);
		gamepad.Push(axis, axis >= SDL_CONTROLLER_AXIS_TRIGGERLEFT ? SDL_JOYSTICK_AXIS_MIN : 0);
		Pause(0.5f);
		return done;
	}
	void Push(SDL_GameControllerAxis axis, float way, float seconds)
	{
		Push(
		    axis, way, [] { return false; }, seconds);
	}
	bool Face(float x, float y)
	{
		const auto toTheRight = [=] {
			return Wrap180(GetYaw(gCamera->GetViewVector()) - GetYaw(KRVECTOR3{x, y, 0} - Feet()));
		};
		return Push(
		    SDL_CONTROLLER_AXIS_RIGHTX, std::copysign(0.6f, toTheRight()), [&] { return std::abs(toTheRight()) < 1; },
		    5);
	}
	bool MarchTo(float x, float y)
	{
		const auto arrived = [=] { return Length(Flat(KRVECTOR3{x, y, 0} - Feet())) < 0.4f; };
		return Face(x, y) && Push(SDL_CONTROLLER_AXIS_LEFTY, -1, arrived, 10);
	}
	float MeasureSecondOfWalking()
	{
		const KRVECTOR3 start = Feet();
		Push(SDL_CONTROLLER_AXIS_LEFTY, -1, 1);
		return Distance(Feet(), start);
	}
	void ChooseWeapon(float down)
	{
		gamepad.Press(SDL_CONTROLLER_BUTTON_RIGHTSHOULDER, true);
		Pause(0.5f);
		Push(SDL_CONTROLLER_AXIS_RIGHTY, down, 0.2f);
		gamepad.Press(SDL_CONTROLLER_BUTTON_RIGHTSHOULDER, false);
		Pause(2);
	}

	TestGamepad gamepad;
};
} // namespace

TEST_F(Recruit, PassesTheFirstTwoLessonsSlowly)
{
	ASSERT_TRUE(Enter("range"));

	// Up the watchtower
	PushKey(SDL_SCANCODE_LSHIFT, true);
	ASSERT_TRUE(WalkTo(12, 5));
	ASSERT_TRUE(WalkTo(12.5f, 13));
	PushKey(SDL_SCANCODE_LSHIFT, false);
	Tap(SDL_SCANCODE_C, 1);
	EXPECT_EQ(Self().GetStance(), STANCE_CROUCHED);
	Tap(SDL_SCANCODE_C, 1);
	ASSERT_TRUE(WalkTo(10.1f, 23.2f));
	ASSERT_TRUE(Use({9.5f, 23.2f, 1.5f}));
	ASSERT_TRUE(Self().m_pLadder);
	ASSERT_TRUE(HoldKey(
	    SDL_SCANCODE_W, [] { return !Self().m_pLadder; }, 10));
	ASSERT_TRUE(WalkTo(7.2f, 23.2f));
	EXPECT_NEAR(Feet().z, 5, 0.1f);

	ASSERT_TRUE(Use({6, 23.2f, 5.8f}));
	EXPECT_EQ(Self().GetCameraType(), CAMERA_OVERHEAD);
	ASSERT_TRUE(Until([] { return gGameData->GetCheckpoint() == 2; }, 5));
	EXPECT_EQ(Self().GetCameraType(), CAMERA_FIRST_PERSON);

	// Down to the firing line
	ASSERT_TRUE(WalkTo(9.25f, 23.2f));
	ASSERT_TRUE(Use({9.9f, 23.2f, 5.5f}));
	ASSERT_TRUE(Self().m_pLadder);
	ASSERT_TRUE(HoldKey(
	    SDL_SCANCODE_S, [] { return !Self().m_pLadder; }, 10));
	ASSERT_TRUE(WalkTo(17, 12));
	ASSERT_TRUE(WalkTo(20, 10.8f));
	ASSERT_TRUE(WalkTo(25.5f, 11));
	EXPECT_EQ(Self().GetHealth(), FULL_HEALTH);

	ClickMouse(SDL_BUTTON_RIGHT, 0.05f, 0.5f);
	EXPECT_TRUE(Self().IsZoomed());
	ASSERT_TRUE(ShootCrate(23));
	Pause(4.5f); // for the cow
	const WeaponNode &rifle = *Self().GetPrimaryWeapon();
	const int32_t left = rifle.GetRoundsInClip();
	Tap(SDL_SCANCODE_R, 4);
	EXPECT_GT(rifle.GetRoundsInClip(), left);
	const int32_t spare = Self().GetAmmunition().Get(AMMO_M16);
	ASSERT_TRUE(WalkTo(26.6f, 9.5f));
	ASSERT_TRUE(WalkTo(28, 11));
	EXPECT_GT(Self().GetAmmunition().Get(AMMO_M16), spare);

	Tap(SDL_SCANCODE_2, 2);
	ASSERT_EQ(Self().GetEquippedWeaponType(), SLOT_SECONDARY);
	ASSERT_TRUE(ShootCrate(27));

	Tap(SDL_SCANCODE_4, 2);
	ASSERT_EQ(Self().GetEquippedWeaponType(), SLOT_FRAG);
	ASSERT_TRUE(LookAt({31, 23, 1.5f}));
	ClickMouse(SDL_BUTTON_LEFT, 1.2f, 0);
	EXPECT_TRUE(Until([] { return gGameData->GetCheckpoint() == 3; }, 7));
	EXPECT_EQ(app.GetLocalTeam().GetNumMembersConscious(), 4);
}

TEST_F(GamepadRecruit, MovesShootsThrowsAndClimbs)
{
	ASSERT_TRUE(Enter("range"));
	const float walked = MeasureSecondOfWalking();
	EXPECT_GT(walked, 1);
	gamepad.Press(SDL_CONTROLLER_BUTTON_LEFTSTICK, true);
	EXPECT_GT(MeasureSecondOfWalking(), 1.2f * walked);
	gamepad.Press(SDL_CONTROLLER_BUTTON_LEFTSTICK, false);

	Press(SDL_CONTROLLER_BUTTON_B, 1.5f);
	EXPECT_EQ(Self().GetStance(), STANCE_PRONE);
	Press(SDL_CONTROLLER_BUTTON_B);
	EXPECT_EQ(Self().GetStance(), STANCE_CROUCHED);
	Press(SDL_CONTROLLER_BUTTON_B);

	// Each gun from the hip and from the sights, then the next from the menu
	for (const auto slot : {SLOT_PRIMARY, SLOT_SECONDARY})
	{
		ASSERT_EQ(Self().GetEquippedWeaponType(), slot);
		const WeaponNode &gun = *Self().GetEquippedWeapon();
		const int32_t full = gun.GetRoundsInClip();
		for (const bool zoomed : {false, true})
		{
			EXPECT_EQ(Self().IsZoomed(), zoomed);
			Push(SDL_CONTROLLER_AXIS_TRIGGERRIGHT, 1, 0.05f);
			Push(SDL_CONTROLLER_AXIS_TRIGGERLEFT, 1, 0.05f);
		}
		EXPECT_EQ(gun.GetRoundsInClip(), full - 2);
		Press(SDL_CONTROLLER_BUTTON_X);
		EXPECT_TRUE(Until([&] { return gun.GetRoundsInClip() >= full; }, 4));
		Pause(2);
		ChooseWeapon(slot == SLOT_PRIMARY ? -1 : 1); // the other gun is above, the grenade below
	}
	ASSERT_EQ(Self().GetEquippedWeaponType(), SLOT_FRAG);
	const int32_t grenades = Self().GetAmmunition().Get(AMMO_FRAG_GRENADE);
	Push(SDL_CONTROLLER_AXIS_TRIGGERRIGHT, 1, 1.2f);
	Pause(2);
	EXPECT_EQ(Self().GetAmmunition().Get(AMMO_FRAG_GRENADE), grenades - 1);

	ASSERT_TRUE(MarchTo(12, 6));
	ASSERT_TRUE(MarchTo(12, 23.2f));
	ASSERT_TRUE(MarchTo(9.9f, 23.2f));
	Press(SDL_CONTROLLER_BUTTON_A);
	ASSERT_TRUE(Self().m_pLadder);
	EXPECT_TRUE(Push(
	    SDL_CONTROLLER_AXIS_LEFTY, -1, [] { return !Self().m_pLadder; }, 10));
	EXPECT_NEAR(Feet().z, 5, 0.1f);
}
