#include "tests/playthrough/Route.h"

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
	                                  "range_smoke",    "range_secure",  "range_ankle"};
	m_AfterFrame.push_back(
	    [&]
	    {
		    if (hints.empty() || !IsPlaying() || !IsTold(hints.front())())
			    return;
		    hints.pop_front();
		    gGameData->FailMap(FAIL_LEFT_AREA, 0);
	    });
	ASSERT_TRUE(Enter("range"));
	EXPECT_TRUE(Follow(*this, RANGE_ROUTE));
	EXPECT_TRUE(hints.empty());
	EXPECT_EQ(ReadComplaints(), std::vector<std::string>());
}

TEST_F(Range, WhoEntersTheHutsAloneAndShootsYurkoMayTryAgainSlowly)
{
	ASSERT_TRUE(Enter("range"));
	ASSERT_TRUE(Follow(*this, RANGE_ROUTE, 4));
	Tap(Control::FollowOrHold);
	ASSERT_TRUE(Advance({57, 14.6f, 0}) && Open("hutdoora", {57, 16.15f, 1.2f}) && WalkTo(57, 18));
	ASSERT_TRUE(Until(IsTold("range_takedown"), 8));
	ASSERT_TRUE(Advance({68, 14.6f, 0}) && Open("hutdoorb", {68, 16.15f, 1.2f}) && WalkTo(68, 18));
	ASSERT_TRUE(Until(IsTold("range_secure"), 2) && LookAt(Middle(*Find("yurko"))));
	for (int shots = 0; shots < 10 && IsPlaying(); ++shots)
		Tap(Control::Fire, 0.3f);

	ASSERT_TRUE(gGameData->HasMapFailed() && Restart());
	EXPECT_EQ(gGameData->GetCheckpoint(), 4u);
	EXPECT_TRUE(Follow(*this, RANGE_ROUTE));
}
