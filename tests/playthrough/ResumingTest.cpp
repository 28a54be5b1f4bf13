/*
 * Checks that a campaign can be taken up again at each checkpoint, and that equal seeds give equal
 * runs. The first test plays a route once, while a watcher called after each frame keeps a
 * Situation and a copy of the save folder for each checkpoint; then each copy is resumed, compared
 * and played to the end of the map. The second plays the route twice in processes of their own and
 * compares the two logs.
 */
#include "tests/playthrough/Route.h"

#include "engine/foundation/KRScan.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/ai/places/DoorwayNode.h"
#include "game/flow/campaign/GameData.h"
#include "tests/Afresh.h"
#include "tests/TestFolders.h"
#include "tests/playthrough/Logbook.h"
#include "tests/playthrough/Onlooker.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <unistd.h>

namespace
{
namespace fs = std::filesystem;

constexpr int32_t FRAMES_TO_BEGIN = 4; // a checkpoint, with its scripts, which run again when it is resumed

// What a player would miss when he comes back another day
struct Situation
{
	static Situation Take();

	std::map<std::string, KRVECTOR3> places; // of the squad
	std::map<std::string, int32_t> facts;
};

// Reads the state from the game's globals into named numbers, so that two moments can be compared
// without knowing what each fact means. Only conscious members get a place, so a fallen one is not
// looked for later.
Situation Situation::Take()
{
	Situation now;
	now.facts["checkpoint"] = int32_t(gGameData->GetCheckpoint());
	for (int32_t index = 0; index < GAME_VARIABLES; ++index)
		now.facts[StrFormat("variable %d", index)] = gGameData->GetGameVariable(index);
	for (const SkinnedCharacterNode *member : gSides->GetLocalTeam().GetMembers())
		if (member->IsConscious())
			now.places[member->GetName()] = ScriptedPlayer::Feet(*member);

	const CarriedGear gear = ScriptedPlayer::Self().GetArms().GetCarriedGear();
	for (const CarriedGear::Gun &gun : gear.guns)
		now.facts[StrFormat("rounds in gun %d", gun.code)] = gun.rounds[0];
	now.facts["spare rounds"] = std::accumulate(gear.reserve.begin(), gear.reserve.end(), 0);
	now.facts["grenades"] = gear.grenades[0];
	now.facts["smoke grenades"] = gear.grenades[1];

	for (const auto &scene : gEnvironment->GetLevel().GetScenes())
		now.facts["lights of " + scene->GetResourceName()] = scene->m_Look.bLightingOn;
	for (const Node *node : ScriptedPlayer::GetNodes())
		if (const auto *door = dynamic_cast<const DoorwayNode *>(node))
			now.facts[StrFormat("%s is shut", door->GetName())] = door->IsShut();
	return now;
}

// Equal counts, and every resumed name looked up among the saved ones, show a fact that is missing
// on either side. Places are asked the other way round: each saved member must be there, within
// 2.5 m.
void ExpectAlike(const Situation &resumed, const Situation &saved)
{
	EXPECT_EQ(resumed.facts.size(), saved.facts.size());
	for (const auto &[name, value] : resumed.facts)
		EXPECT_EQ(value, saved.facts.contains(name) ? saved.facts.at(name) : -1) << name;
	for (const auto &[name, place] : saved.places)
		EXPECT_TRUE(resumed.places.contains(name) && Distance(resumed.places.at(name), place) < 2.5f) << name;
}

struct Again : GameTest, testing::WithParamInterface<const Route *>
{
	// As a process of its own, which leaves nothing but the trace
	[[noreturn]] void PlayAndExit(const char *extension) const
	{
		// The inner block ends the player and the Logbook before _exit, which runs no destructors;
		// for the same reason the save folders are removed by hand.
		bool finished = false;
		{
			const Logbook logbook;
			ScriptedPlayer he;
			finished = he.Enter(GetParam()->map, GetSetting("ROUTE_SEED", 3)) && Follow(he, *GetParam());
			fs::copy_file(Logbook::GetFile(".log"), Logbook::GetFile(extension), fs::copy_options::overwrite_existing);
		}
		fs::remove_all(m_Save);
		fs::remove_all(m_sEarlierSave);
		_exit(finished ? 0 : 1);
	}
};
} // namespace

TEST_P(Again, IsResumedAtEveryCheckpointAndFinishedSlowly)
{
	const Logbook logbook;
	const Route &route = *GetParam();
	const fs::path saves = MakeTemporaryFolder();
	std::map<uint32_t, Situation> situations;
	std::map<uint32_t, int32_t> frames;
	{
		ScriptedPlayer he;
		he.m_AfterFrame.push_back(
		    [&]
		    {
			    const uint32_t checkpoint = gGameData->GetCheckpoint();
			    // Frames count only while he plays, and the test for equality lets just the fourth
			    // of a checkpoint through, so each is taken once.
			    if (!he.IsPlaying() || !gGameData->GetCheckpointNode() || ++frames[checkpoint] != FRAMES_TO_BEGIN)
				    return;
			    situations[checkpoint] = Situation::Take();
			    fs::copy(m_Save, saves / std::to_string(checkpoint), fs::copy_options::recursive);
		    });
		ASSERT_TRUE(he.Enter(route.map, GetSetting("ROUTE_SEED", 2)));
		// Stops where the last checkpoint begins; the pause after it gives six more frames, enough
		// for the four that the watcher counts.
		ASSERT_TRUE(Follow(he, route, uint32_t(route.legs.size())));
		he.Pause(0.1f); // the last one begins, too
	}
	EXPECT_EQ(situations.size(), route.legs.size());

	for (const auto &[checkpoint, saved] : situations)
	{
		SCOPED_TRACE(checkpoint);
		StartAfresh();
		UseFolders(m_sDisc, saves / std::to_string(checkpoint));
		ScriptedPlayer he;
		ASSERT_TRUE(he.ResumeCampaign());
		ExpectAlike(Situation::Take(), saved);
		he.Pause(0.5f);
		// Plays all the legs that remain: a route of four makes 4 + 3 + 2 + 1 = 10 over the whole
		// loop.
		ASSERT_TRUE(Follow(he, route));
	}
	EXPECT_EQ(Logbook::ReadComplaints(), std::vector<std::string>());
	fs::remove_all(saves);
}

TEST_P(Again, GoesTheSameWaySlowly)
{
	GTEST_FLAG_SET(death_test_style, "threadsafe"); // which starts the program anew, at other addresses
	ASSERT_EXIT(PlayAndExit(".first.log"), testing::ExitedWithCode(0), "");
	ASSERT_EXIT(PlayAndExit(".second.log"), testing::ExitedWithCode(0), "");
	const std::string traces[] = {ReadWholeFile(Logbook::GetFile(".first.log")),
	                              ReadWholeFile(Logbook::GetFile(".second.log"))};
	// If one log is the beginning of the other, this is the shorter one's length; substr gives an
	// empty string there, which differs from the rest of the longer.
	const size_t alike = std::ranges::mismatch(traces[0], traces[1]).in1 - traces[0].begin();
	EXPECT_EQ(traces[0].substr(alike, 200), traces[1].substr(alike, 200)) << "after " << alike << " bytes";
}

INSTANTIATE_TEST_SUITE_P(Playthrough, Again, testing::Values(&RANGE_ROUTE, &VILLAGE_ROUTE, &MILL_ROUTE, &PASS_ROUTE),
                         [](const auto &route) { return std::string(route.param->map); });
