/*
 * Plays the map "range" with a scripted player and checks what happens when a lesson is lost, done
 * too early, begun anew or done wrongly. The tests enter the map, move on by Follow or by a
 * console command, and look for hints on the screen. The fixture is the player himself, so his
 * steps are called straight from the tests.
 */
#include "tests/playthrough/Route.h"

#include "engine/mesh/MeshNode.h"
#include "engine/script/Commander.h"
#include "game/flow/campaign/GameData.h"
#include "tests/playthrough/Logbook.h"

#include <deque>

namespace
{
struct Range : GameTest, Logbook, ScriptedPlayer
{
};
} // namespace

TEST_F(Range, EachLessonIsLostHalfWayAndBegunAgainSlowly)
{
	std::deque<const char *> hints = {"range_overhead", "range_grenade", "range_follow",
	                                  "range_barrels",  "range_secure",  "range_ankle"};
	m_AfterFrame.push_back(
	    [&]
	    {
		    // Only the front hint is looked for, so they must show in this order; one that does
		    // not show stays in the list and fails the check at the end.
		    if (hints.empty() || !IsPlaying() || !IsTold(hints.front())())
			    return;
		    // Taken off before the map is lost, or the same hint would lose it again after the
		    // restart.
		    hints.pop_front();
		    gGameData->FailMap(FAIL_LEFT_AREA, 0);
	    });
	ASSERT_TRUE(Enter("range"));
	EXPECT_TRUE(Follow(*this, RANGE_ROUTE));
	EXPECT_TRUE(hints.empty());
	EXPECT_EQ(ReadComplaints(), std::vector<std::string>());
}

TEST_F(Range, CratesThatAreShotBeforeTheirLessonCountSlowly)
{
	ASSERT_TRUE(Enter("range"));
	for (const char *name : {"crate1", "crate2", "crate3"})
	{
		const MeshNode &crate = *FindHandler<MeshNode>(name);
		ASSERT_TRUE(Advance(Flat(Middle(crate)) - KRVECTOR3{0, 4, 0}));
		for (int shots = 0; shots < 12 && !crate.IsDestroyed() && LookAt(Middle(crate)); ++shots)
			Tap(Control::Fire, 0.4f);
	}
	// Follow stops as soon as checkpoint 2 begins; HasPassed(2) must then come true within 2 s,
	// without another shot fired by the test.
	ASSERT_TRUE(Advance({12, 5, 0}) && Follow(*this, RANGE_ROUTE, 2));
	EXPECT_TRUE(Until(HasPassed(2), 2));
	Pause(1);
	EXPECT_TRUE(IsTold("range_cp2_d")()) << "the way down from the tower";
	EXPECT_TRUE(WalkTo(9.25f, 23.2f) && Climb({9.9f, 23.2f, 5.5f}, Control::Backward));
	EXPECT_TRUE(Until(IsTold("range_arms"), 2)) << "what the lesson would have taught him";
	EXPECT_TRUE(Until(IsTold("range_cp3_d"), 11));
}

TEST_F(Range, BegunAnewItTellsItsFirstTaskAgainSlowly)
{
	ASSERT_TRUE(Enter("range"));
	gCommander->ParseCommandLine("game.check(4)");
	ASSERT_TRUE(Until(IsTold("range_cp4_d"), 2));
	gCommander->ParseCommandLine("app.failrestart()");
	ASSERT_TRUE(Until([] { return IsPlaying() && gGameData->GetCheckpoint() == 1; }, 5));
	Pause(3);
	EXPECT_TRUE(IsTold("range_cp1_d")());
}

TEST_F(Range, WhoTellsTheSquadToHoldOnlyNearTheMarkerGoesOnSlowly)
{
	ASSERT_TRUE(Enter("range"));
	gCommander->ParseCommandLine("game.check(3)");
	ASSERT_TRUE(Advance({39, 8.5f, 0}) && Until(IsTold("range_hold"), 5));
	Pause(4);
	// About 2.8 m short of the place he goes to next: 2.5 m in x and 1.3 m in y.
	ASSERT_TRUE(Advance({47.5f, 4.5f, 0}));
	Tap(Control::FollowOrHold);
	ASSERT_TRUE(Advance({50, 3.2f, 0}));
	EXPECT_TRUE(Until(IsTold("range_follow"), 5));
}

TEST_F(Range, WhoEntersTheHutsAloneAndShootsYurkoMayTryAgainSlowly)
{
	ASSERT_TRUE(Enter("range"));
	ASSERT_TRUE(Follow(*this, RANGE_ROUTE, 4));
	Tap(Control::FollowOrHold);
	ASSERT_TRUE(Advance({68, 14.6f, 0}) && Open("hutdoora", {68, 16.15f, 1.2f}) && WalkTo(68, 18));
	ASSERT_TRUE(Until(IsTold("range_takedown"), 8));
	ASSERT_TRUE(Advance({57, 14.6f, 0}) && Open("hutdoorb", {57, 16.15f, 1.2f}) && WalkTo(57, 18));
	ASSERT_TRUE(Until(IsTold("range_secure"), 2) && LookAt(Middle(*Find("yurko"))));
	for (int shots = 0; shots < 10 && IsPlaying(); ++shots)
		Tap(Control::Fire, 0.3f);

	// The loop also ends when all ten shots are fired, so HasMapFailed tells that apart from a
	// lost map.
	ASSERT_TRUE(gGameData->HasMapFailed() && Restart());
	EXPECT_EQ(gGameData->GetCheckpoint(), 4u);
	EXPECT_TRUE(Follow(*this, RANGE_ROUTE));
}
