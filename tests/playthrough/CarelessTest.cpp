#include "tests/playthrough/Route.h"

#include "engine/settings/KRLanguageStrings.h"
#include "game/flow/campaign/GameData.h"
#include "game/screens/tests/Visitor.h"
#include "tests/playthrough/Logbook.h"

#include <algorithm>

namespace
{
struct CarelessPlayer : GameTest, Logbook, ScriptedPlayer
{
	~CarelessPlayer() override { EXPECT_EQ(ReadComplaints(), std::vector<std::string>()); }

	bool Shoot(const char *name)
	{
		const Handle<SkinnedCharacterNode> victim = Find(name);
		const auto isUp = [&] { return victim && victim.Get()->IsConscious(); };
		float range = 6; // at first from where he stands, before a fight on the way holds him up
		const auto isNear = [&] { return !isUp() || GetDistanceTo(Feet(*victim.Get())) < range; };
		for (int tries = 0; tries < 6 && isUp() && IsPlaying(); ++tries, range = std::max(range - 2, 2.0f))
			if (Advance(Feet(*victim.Get()), isNear) && isUp() &&
			    LookAt(Lerp(Middle(*victim.Get()), victim.Get()->GetHeadPos() / UNITS_PER_METRE, 0.6f)))
				for (int rounds = 0; rounds < 4; ++rounds) // before the wounded can run
					Tap(Control::Fire, 0.05f);
		return victim && !isUp();
	}

	// The dialog gives that reason, and its button takes him back to the checkpoint.
	void LoseAndRestart(const char *reason, float withinSeconds = 10)
	{
		const uint32_t checkpoint = gGameData->GetCheckpoint();
		ASSERT_TRUE(Until([] { return FindOnScreen("failrestart") != nullptr; }, withinSeconds)) << reason;
		EXPECT_NE(ReadScreen().find(Translate(reason)), std::string::npos) << ReadScreen();
		ASSERT_TRUE(Restart());
		EXPECT_EQ(gGameData->GetCheckpoint(), checkpoint);
		EXPECT_EQ(Self().GetWounds().GetHealth(), FULL_HEALTH);
	}
};
} // namespace

TEST_F(CarelessPlayer, ShootsAPrisonerSlowly)
{
	ASSERT_TRUE(Enter("range", 1, DIFFICULTY_HALVEC) && Follow(*this, RANGE_ROUTE, 4));
	for (const auto &[door, x] : {std::pair("hutdoora", 68.0f), {"hutdoorb", 57.0f}})
	{
		ASSERT_TRUE(Advance({x, 15, 0}) && Open(door, {x, 16.15f, 1.3f}) && Advance({x, 18, 0.1f})) << door;
		Pause(6);
	}
	ASSERT_TRUE(Shoot("yurko"));
	ASSERT_NO_FATAL_FAILURE(LoseAndRestart("failmap_killed_surrendered"));
	EXPECT_TRUE(Follow(*this, RANGE_ROUTE, 5));
}

TEST_F(CarelessPlayer, ShootsThreeVillagersSlowly)
{
	ASSERT_TRUE(Enter("village", 1, DIFFICULTY_HALVEC));
	Tap(Control::OpenOrHoldFire); // or a mate's stray round may come first
	ASSERT_TRUE(Shoot("vendor"));
	ASSERT_TRUE(Shoot("shopper"));
	EXPECT_FALSE(gGameData->HasMapFailed());
	ASSERT_TRUE(Shoot("farmer"));
	ASSERT_NO_FATAL_FAILURE(LoseAndRestart("failmap_civ_deaths"));

	ASSERT_TRUE(Shoot("vendor"));
	EXPECT_FALSE(gGameData->HasMapFailed()) << "the count has begun anew";
}

TEST_F(CarelessPlayer, StandsUnderAShellAndLeavesTheAreaSlowly)
{
	ASSERT_TRUE(Enter("pass", 1, DIFFICULTY_HALVEC));
	Tap(Control::FollowOrHold);
	Advance({30, 5, 0});
	ASSERT_NO_FATAL_FAILURE(LoseAndRestart("failmap_player_dead", 60));

	WalkTo(0.5f, 7);
	ASSERT_NO_FATAL_FAILURE(LoseAndRestart("inv_missionover"));
	EXPECT_TRUE(Follow(*this, PASS_ROUTE, 2));
}

TEST_F(CarelessPlayer, WalksUpTheStreetAloneAndFallsOnTheHardestDifficultySlowly)
{
	ASSERT_TRUE(Enter("village", 1, DIFFICULTY_SIMULATION));
	m_Manner = {.ducks = false, .secondsPerShot = 1};
	Tap(Control::FollowOrHold);
	Tap(Control::OpenOrHoldFire);
	for (const auto &[checkpoint, x] : {std::pair(1u, 28.0f), {2u, 59.0f}})
		Comb({{x, 17.5f, 0}}, HasPassed(checkpoint));
	EXPECT_LT(gGameData->GetCheckpoint(), 3u);
	EXPECT_TRUE(gGameData->HasMapFailed());
	EXPECT_FALSE(Self().IsConscious());
}

TEST_F(CarelessPlayer, SendsAMateUnderAShellAndMournsHimSlowly)
{
	ASSERT_TRUE(Enter("pass", 1, DIFFICULTY_HALVEC));
	Tap(Control::Mate3);
	ASSERT_TRUE(PointAt({30, 5, 0}));
	Tap(Control::GoThere);
	Tap(Control::AllMates);
	ASSERT_TRUE(Until([] { return gGameData->DeathsOnLevel(); }, 60));

	ASSERT_TRUE(Follow(*this, PASS_ROUTE));
	ASSERT_TRUE(ReadOnTo(eHALVECS_MEMORIAL));
	Pause(1);
	EXPECT_TRUE(FindOnScreen("kia_3"));
}
