#include "engine/scene/cameras/BaseCameraNode.h"
#include "game/flow/HalvecsViewPort.h"
#include "game/flow/campaign/GameData.h"
#include "game/weapons/WeaponNode.h"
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
