#include "tests/playthrough/Route.h"

#include "engine/audio/KRAudioManager.h"
#include "game/flow/campaign/GameData.h"
#include "game/weapons/WeaponManager.h"
#include "platform/console/console.h"
#include "tests/playthrough/Logbook.h"
#include "tests/playthrough/Onlooker.h"

#include <algorithm>
#include <numeric>

namespace
{
using Playthrough = GameTest;

std::set<int32_t> GetSquad()
{
	const auto &squad = gGameData->GetPlatoon().GetPlatoonData().squad;
	return {squad.begin(), squad.end()};
}

std::vector<HALVECS_APP_MODE> ListModes()
{
	return {// The first start, and a new game
	        eHALVECS_START_SCREEN, eHALVECS_SP_MANAGE_DOSSIER, eHALVECS_SP_FACE_ENTRY, eHALVECS_MAIN_MENU,
	        eHALVECS_SP_GAME_MENU, eHALVECS_SP_GAME_STARTUP, eHALVECS_LEVEL_QUOTE, eHALVECS_TUTORIAL_INTRO,
	        eHALVECS_TEAM_INTRO, eHALVECS_LEVEL_PROLOGUE,
	        // The camp
	        eHALVECS_LEVEL_BRIEFING, eHALVECS_LOADING, eHALVECS_PLAY, eHALVECS_AFTER_ACTION, eHALVECS_LEVEL_ADVANCE,
	        // The valley, of two maps
	        eHALVECS_LEVEL_BRIEFING, eHALVECS_LOADING, eHALVECS_PLAY, eHALVECS_TUTORIAL_MOVIE, eHALVECS_LOADING,
	        eHALVECS_PLAY, eHALVECS_AFTER_ACTION, eHALVECS_LEVEL_ADVANCE,
	        // The summit
	        eHALVECS_LEVEL_BRIEFING, eHALVECS_LOADING, eHALVECS_PLAY, eHALVECS_AFTER_ACTION, eHALVECS_LEVEL_ADVANCE,
	        eHALVECS_MISSION_ADVANCE, eHALVECS_GAME_COMPLETED, eHALVECS_CREDITS, eHALVECS_MAIN_MENU};
}

std::vector<std::string> ListCheckpoints()
{
	std::vector<std::string> checkpoints;
	for (const Route *route : CAMPAIGN_ROUTES)
		for (size_t number = 1; number <= route->legs.size(); ++number)
			checkpoints.push_back(route->map + (" " + std::to_string(number)));
	return checkpoints;
}

std::vector<std::string> ListSights()
{
	std::vector<std::string> sights = {
	    // The squad's tactics, and its helpers'
	    "clos", "open", "colu", "goto", "hold", "supp", "flan", "gren", "take", "corp", "msni",
	    // Everybody else's
	    "aggr", "caut", "defe", "guar", "pth1", "pth2", "pth3", "pth4", "char", "civi", "engf", "find", "flee", "grcv",
	    "retr", "sear", "snip", "stay", "surr", "tkcv", "wand",
	    // Vehicles and aircraft
	    "humvee", "m2_nest", "technical", "brdm", "bmp", "lav", "m1", "aav", "cobra", "a10", "harrier", "ch_46"};
	for (uint32_t type = 0; *WeaponManager::GetTypeName(type); ++type)
		sights.push_back(WeaponManager::GetTypeName(type));
	return sights;
}
} // namespace

// A line that the disc lacks is passed over in silence, and these are asked for without the commander's prefix.
TEST_F(GameTest, TheCommanderHasALineForEveryCheckpoint)
{
	const Game game;
	for (std::string line : ListCheckpoints())
	{
		line.replace(line.find(' '), 1, "_cp");
		EXPECT_GE(gAudioManager->GetVoiceID(line.c_str(), 0), 0) << line;
	}
}

TEST_F(Playthrough, ACarefulPlayerGetsFromTheFirstStartToTheCreditsSlowly)
{
	const Logbook logbook;
	ConsoleClock::Advance(GetSetting("ROUTE_SEED", 0)); // all luck comes from the clock
	ScriptedPlayer he(Hands::KEYS_AND_MOUSE, HalvecsStartScreen::BEFORE_ALL);
	FilmIfAsked(he);
	const Onlooker onlooker(he);
	std::vector<int32_t> scores; // as the reports show them
	const auto readReport = [&](HALVECS_APP_MODE until)
	{
		he.Pause(1);
		scores.push_back(gGameData->GetPlayerStats(0).score);
		return he.app.GetAppMode() == eHALVECS_AFTER_ACTION && he.ReadOnTo(until);
	};

	ASSERT_TRUE(he.MakeProfile("Careful")) << he.GetPage();
	ASSERT_TRUE(he.BeginCampaign(DIFFICULTY_RECRUIT));
	const std::set<int32_t> recruits = GetSquad();
	ASSERT_TRUE(Follow(he, RANGE_ROUTE));
	ASSERT_TRUE(readReport(eHALVECS_PLAY));
	EXPECT_EQ(std::ranges::count_if(GetSquad(), [&](int32_t mate) { return !recruits.contains(mate); }), 1)
	    << "somebody takes the place of him who broke his ankle";

	ASSERT_TRUE(Follow(he, VILLAGE_ROUTE));
	const CarriedGear leftWith = gGameData->GetPlayerStats(0).gear;
	ASSERT_TRUE(he.ReadOnTo(eHALVECS_PLAY));
	const CarriedGear cameWith = he.Self().GetArms().GetCarriedGear();
	EXPECT_EQ(cameWith.guns[0].name, "rifle_m203");
	EXPECT_EQ(cameWith.guns[0].rounds, leftWith.guns[0].rounds);
	EXPECT_EQ(cameWith.reserve, leftWith.reserve);
	ASSERT_TRUE(Follow(he, MILL_ROUTE));
	ASSERT_TRUE(readReport(eHALVECS_PLAY));

	ASSERT_TRUE(Follow(he, PASS_ROUTE));
	ASSERT_TRUE(readReport(eHALVECS_CREDITS));
	EXPECT_TRUE(gGameData->IsGameCompleted());
	EXPECT_EQ(gGameData->GetCareer().hvtsEliminated, 0b11111u) << "five cards";
	EXPECT_GT(gGameData->GetCareer().lanceCorporalsMade, 0);
	EXPECT_EQ(gGameData->GetCareer().gameScore, std::accumulate(scores.begin(), scores.end(), 0));
	ASSERT_TRUE(he.ReadOnTo(eHALVECS_MAIN_MENU));

	std::vector<HALVECS_APP_MODE> modes = onlooker.modes;
	std::erase(modes, eHALVECS_MEMORIAL); // luck decides whether somebody falls
	EXPECT_EQ(modes, ListModes());
	EXPECT_EQ(onlooker.checkpoints, ListCheckpoints());
	for (const std::string &sight : ListSights())
		EXPECT_TRUE(onlooker.seen.contains(sight)) << sight;
	EXPECT_EQ(onlooker.faults, std::vector<std::string>());
	EXPECT_EQ(Logbook::ReadComplaints(), std::vector<std::string>());
}
