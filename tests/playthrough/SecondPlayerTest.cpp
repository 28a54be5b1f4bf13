#include "tests/playthrough/Route.h"

#include "game/ai/HalvecsAI.h"
#include "game/flow/campaign/GameData.h"
#include "game/weapons/WeaponNode.h"
#include "platform/console/tests/TestGamepad.h"
#include "platform/wii/WiimoteDevice.h"
#include "tests/SoldierScene.h"
#include "tests/playthrough/Logbook.h"
#include "tests/playthrough/Onlooker.h"

namespace
{
struct TwoPlayers : GameTest, Logbook, ScriptedPlayer
{
	TwoPlayers() : ScriptedPlayer(Hands::GAMEPAD) { FilmIfAsked(*this); }

	SkinnedCharacterNode &Rifleman() { return *gSides->GetLocalTeam().GetMember(3); }
	bool Shows(const char *field) { return FindHandler<Field>(field)->IsFieldVisible(); }

	void SecondTaps(SDL_GameControllerButton button)
	{
		for (const bool down : {true, false})
		{
			second->Press(button, down);
			Pause(0.1f);
		}
	}

	// How many rounds have left his rifle
	int32_t SecondFires()
	{
		const int32_t before = Rifleman().GetArms().GetEquippedWeapon()->GetRoundsInClip();
		for (const Sint16 way : {SDL_JOYSTICK_AXIS_MAX, SDL_JOYSTICK_AXIS_MIN})
		{
			second->Push(SDL_CONTROLLER_AXIS_TRIGGERRIGHT, way);
			Pause(0.3f);
		}
		return before - Rifleman().GetArms().GetEquippedWeapon()->GetRoundsInClip();
	}

	// He is in the first player's view, and takes neither that nor his hands from him.
	void ExpectHimToRideAlong()
	{
		EXPECT_STREQ(Self().GetName(), "player");
		EXPECT_EQ(app.GetViewPort()->GetFocusCharacter(), &Self());
		const KRVECTOR3 start = Feet();
		HoldFor(Control::Forward, 1);
		EXPECT_GT(GetDistanceTo(start), 1);
		EXPECT_LT(Distance(Rifleman().GetPos(), Self().GetPos()), 10);
		EXPECT_TRUE(Shows("riflemanhud"));
		const int32_t own = Self().GetArms().GetEquippedWeapon()->GetRoundsInClip();
		EXPECT_GT(SecondFires(), 0);
		EXPECT_EQ(Self().GetArms().GetEquippedWeapon()->GetRoundsInClip(), own);
	}

	std::optional<TestGamepad> second;
};
} // namespace

TEST_F(TwoPlayers, TheRangeIsFinishedWhileTheSecondComesAndGoesSlowly)
{
	ASSERT_TRUE(Enter("range"));
	for (const uint32_t checkpoint : {2u, 3u, 4u, 5u, END_OF_MAP})
	{
		if (second)
			second.reset();
		else
		{
			second.emplace();
			Pause(0.5f);
			SecondTaps(SDL_CONTROLLER_BUTTON_A);
		}
		Pause(0.5f);
		EXPECT_EQ(gSides->IsActiveSquadmate(&Rifleman()), second.has_value());
		EXPECT_EQ(Rifleman().RunsTactic(TACTIC_NONE), second.has_value());
		ASSERT_TRUE(Follow(*this, RANGE_ROUTE, checkpoint));
	}
	EXPECT_EQ(ReadComplaints(), std::vector<std::string>());
}

TEST_F(TwoPlayers, TheSecondJoinsAimsAndFiresAndIsThereAgainAfterARestartAndInTheNextMapSlowly)
{
	ASSERT_TRUE(Enter("range"));
	second.emplace();
	Pause(1);
	ASSERT_TRUE(gWiimoteDevice->CanSecondJoin());
	EXPECT_FALSE(Shows("riflemanhud"));
	SecondTaps(SDL_CONTROLLER_BUTTON_A);
	ExpectHimToRideAlong();

	// A man to the right of the first player's reticle
	const KRVECTOR3 ahead = Normalized(Flat(Self().GetLookDirection())), right = Cross(ahead, WORLD_UP);
	const KRVECTOR3 place = Self().GetFloatBoneWorldPos() + ahead * 160 + right * 50;
	const SkinnedCharacterNode &enemy =
	    SoldierScene::AddCharacter("rifleman", "enemy", SoldierScene::ENEMY_TEAM, place, 0, Self().GetScene());
	ASSERT_TRUE(LookAt((Lerp(enemy.GetPos(), enemy.GetHeadPos(), 0.5f) - right * 50) / UNITS_PER_METRE));
	SecondFires();
	EXPECT_EQ(enemy.GetWounds().GetHealth(), FULL_HEALTH);
	for (int nudges = 0; nudges < 15 && enemy.GetWounds().GetHealth() == FULL_HEALTH; ++nudges)
	{
		second->Push(SDL_CONTROLLER_AXIS_RIGHTX, SDL_JOYSTICK_AXIS_MAX);
		Pause(0.04f);
		second->Push(SDL_CONTROLLER_AXIS_RIGHTX, 0);
		SecondFires();
	}
	EXPECT_LT(enemy.GetWounds().GetHealth(), FULL_HEALTH);
	SecondTaps(SDL_CONTROLLER_BUTTON_X);
	EXPECT_TRUE(Until([&] { return Rifleman().GetAnimState().IsReloading(); }, 1));

	ASSERT_TRUE(gGameData->SnapRestart(RESTART_CHECKPOINT));
	Pause(2);
	ExpectHimToRideAlong();

	for (int checkpoints = 0; checkpoints < 10 && IsPlaying(); ++checkpoints)
	{
		Game::Run("game.check()");
		Pause(0.2f);
	}
	ASSERT_TRUE(ReadOnTo(eHALVECS_PLAY));
	Pause(2);
	ASSERT_EQ(gGameData->GetCurrentMap().name, "village");
	ExpectHimToRideAlong();
	EXPECT_EQ(ReadComplaints(), std::vector<std::string>());
}
