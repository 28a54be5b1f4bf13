#include "engine/foundation/KRMath.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/HalvecsViewPort.h"
#include "game/flow/campaign/GameData.h"
#include "game/weapons/WeaponNode.h"
#include "platform/console/tests/TestInput.h"
#include "tests/GameFixture.h"

namespace
{
// A player who sees everything, and acts only by keys and mouse. Places are in metres, as the map gives them.
struct Recruit : GameTest, Game
{
	static SkinnedCharacterNode &Self() { return *gHalvecsApp->GetLocalPlayer(); }
	static KRVECTOR3 Feet() { return Self().GetFloatBoneWorldPos() / UNITS_PER_METRE; }

	template <class Condition>
	bool Until(Condition condition, float seconds)
	{
		for (int frames = ToSInt32(seconds * 60); frames > 0 && !condition(); --frames)
			app.MainLoop();
		return condition();
	}
	void Pause(float seconds)
	{
		Until([] { return false; }, seconds);
	}
	void Tap(SDL_Scancode key, float thenSeconds = 0.1f)
	{
		PushKey(key, true);
		PushKey(key, false);
		Pause(thenSeconds);
	}
	void ClickMouse(uint8_t button, float heldSeconds, float thenSeconds)
	{
		PushClick(button, true);
		Pause(heldSeconds);
		PushClick(button, false);
		Pause(thenSeconds);
	}

	// Moves the mouse by a part of the error. True when none is left.
	static bool TurnTowards(KRVECTOR3 place)
	{
		static constexpr float COUNTS_PER_DEGREE = 8;
		const KRVECTOR3 wanted = Normalized(place * UNITS_PER_METRE - gCamera->GetPos()),
		                view = gCamera->GetViewVector();
		const float right = Wrap180(GetYaw(view) - GetYaw(wanted)),
		            down = Degrees(std::asin(view.z) - std::asin(wanted.z));
		PushMouse(0, 0, ToSInt32(right * COUNTS_PER_DEGREE), ToSInt32(down * COUNTS_PER_DEGREE));
		return std::abs(right) < 0.3f && std::abs(down) < 0.3f;
	}
	bool LookAt(KRVECTOR3 place)
	{
		const bool there = Until([&] { return TurnTowards(place); }, 2);
		Pause(0.1f);
		return there;
	}
	template <class Condition>
	bool HoldKey(SDL_Scancode key, Condition until, float seconds)
	{
		PushKey(key, true);
		const bool done = Until(until, seconds);
		PushKey(key, false);
		Pause(0.2f);
		return done;
	}
	bool WalkTo(float x, float y)
	{
		const KRVECTOR3 goal = {x, y, Feet().z + 1.5f};
		const auto arrived = [&]
		{
			TurnTowards(goal);
			return Length(Flat(goal - Feet())) < 0.3f;
		};
		return LookAt(goal) && HoldKey(SDL_SCANCODE_W, arrived, 10);
	}
	bool Use(KRVECTOR3 place)
	{
		const bool seen = LookAt(place);
		Tap(SDL_SCANCODE_F, 1);
		return seen;
	}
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
	Game::Run("app.loadscene(range)");
	ASSERT_TRUE(Until([&] { return app.GetAppMode() == eHALVECS_PLAY && app.GetLocalPlayer(); }, 1));
	Pause(0.5f);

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
