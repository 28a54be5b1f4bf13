#include "tests/playthrough/Route.h"

#include "game/flow/campaign/Dossier.h"
#include "game/flow/campaign/GameData.h"
#include "platform/console/console.h"
#include "tests/playthrough/Logbook.h"
#include "tests/playthrough/Onlooker.h"

TEST_F(GameTest, ACarefulPlayerGetsFromTheFirstStartToTheCreditsSlowly)
{
	const Logbook logbook;
	ConsoleClock::Advance(GetSetting("ROUTE_SEED", 0)); // all luck comes from the clock
	ScriptedPlayer he(Hands::KEYS_AND_MOUSE, HalvecsStartScreen::BEFORE_ALL);
	FilmIfAsked(he);
	Onlooker onlooker(he);
	ASSERT_TRUE(he.MakeProfile("Careful")) << he.GetPage();
	ASSERT_TRUE(he.BeginCampaign(DIFFICULTY_RECRUIT));
	ASSERT_TRUE(Follow(he, RANGE_ROUTE));
	ASSERT_TRUE(he.ReadOnTo(eHALVECS_PLAY));
	ASSERT_TRUE(Follow(he, VILLAGE_ROUTE));
	ASSERT_TRUE(he.ReadOnTo(eHALVECS_PLAY));
	ASSERT_TRUE(Follow(he, MILL_ROUTE));
	EXPECT_EQ(onlooker.faults, std::vector<std::string>());
	EXPECT_EQ(Logbook::ReadComplaints(), std::vector<std::string>());
}
