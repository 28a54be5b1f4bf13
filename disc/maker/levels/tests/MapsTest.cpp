/*
 * Loads finished maps and tries small broken ones, to prove that a map is sound or that its
 * mistake is named with the right line. The first two tests go through gEnvironment and probe the
 * loaded level's portals and shots. The last two fill a levels::Level by hand or from text, pass
 * its nodes to AddNode, and compare level.mistake with the text expected, which is empty for a
 * sound case. CheckPlay comes last, once the nodes have been added.
 */
#include "tests/TestScene.h"

#include "disc/maker/levels/Playing.h"
#include "disc/maker/levels/Reading.h"
#include "disc/maker/levels/Scenario.h"
#include "disc/maker/shapes/ShapeLibrary.h"
#include "engine/collision/Collision.h"
#include "engine/foundation/Complaint.h"
#include "engine/scene/level/PortalNode.h"
#include "tests/EditorScene.h"

#include <cstring>

namespace
{
TEST(Maps, LoadWithoutAComplaintAndTheirPortalsComeInPairs)
{
	// One scene serves all five maps, so each load after the first also meets what the one before
	// it left behind.
	TestScene game(TestScene::EMPTY);
	for (const char *map : {"yard", "range", "village", "mill", "pass"})
	{
		// GoogleTest allows one capture of stderr at a time, so this one is ended before the
		// ASSERT below can leave the test.
		testing::internal::CaptureStderr();
		const int32_t result = gEnvironment->LoadScenario(map);
		EXPECT_EQ(testing::internal::GetCapturedStderr(), "") << map;
		ASSERT_EQ(result, 0) << map;
		for (const auto &scene : game.GetLevel().GetScenes())
		{
			EXPECT_FALSE(scene->GetPortals().empty()) << scene->GetResourceName();
			for (const PortalNode *portal : scene->GetPortals())
			{
				const PortalNode *opposite = portal->GetOppositeFace();
				// An ASSERT, since the next two checks read through this pointer.
				ASSERT_TRUE(opposite) << portal->GetStoredName();
				EXPECT_EQ(opposite->GetOppositeFace(), portal) << portal->GetStoredName();
				// Unit normals that look exactly opposite ways give -1; the limit of -0.999 lets
				// them be about 2.5 degrees off.
				EXPECT_LT(Dot(portal->GetFaceNormal(), opposite->GetFaceNormal()), -0.999f) << portal->GetStoredName();
			}
		}
	}
}

TEST(Maps, ShotsPassThroughTheYardsWindowAndHatch)
{
	TestScene game(TestScene::EMPTY);
	ASSERT_EQ(gEnvironment->LoadScenario("yard"), 0);
	// Takes and returns metres, while the sweep itself runs in engine units. The scene is where
	// the shot starts. A miss gives the zero vector, which is far from both points expected below,
	// so it fails the test.
	const auto shoot = [&](const char *scene, KRVECTOR3 from, KRVECTOR3 move)
	{
		const auto hit = gEnvironment->SphereIntersectsAnything(
		    game.GetLevel().GetScene(scene), {from * UNITS_PER_METRE, move * UNITS_PER_METRE, 0, SWEEP_SHOT});
		return hit ? hit->point / UNITS_PER_METRE : KRVECTOR3{};
	};
	// The shot could go on to y = 25 and must stop at 18.7, within a centimetre; the one below it
	// starts at z = 2, could fall to -7 and must stop at -2.9.
	EXPECT_LT(Distance(shoot("yard", {3.4f, 5, 1.8f}, {0, 20, 0}), {3.4f, 18.7f, 1.8f}), 0.01f);
	EXPECT_LT(Distance(shoot("yard_house", {2.2f, 18, 2}, {0, 0, -9}), {2.2f, 18, -2.9f}), 0.01f);
}

TEST(Maps, ASpawnerThatWouldBringTheWrongManIsAMistake)
{
	EditorScene game;
	// Each of the two profiles lacks one thing: the first has both sections but no chartype, the
	// second has a chartype but no [psychstats].
	game.PutAsset("prf", "profile_nameless", "[charinfo]\n[psychstats]\n");
	game.PutAsset("prf", "profile_nerveless", "[charinfo]\nchartype opfor\n");
	const struct
	{
		const char *profile, *loadout, *mistake;
	} cases[] = {{"bandit", "bandit", ""},
	             {"bandit", "bow", ":0: there is no loadout \"bow\""},
	             {"nobody", "bandit", ":0: there is no profile \"nobody\""},
	             {"nameless", "bandit", ":0: the profile \"nameless\" lacks \"chartype\""},
	             {"nerveless", "bandit", ":0: the profile \"nerveless\" lacks \"[psychstats]\""}};
	for (const auto &[profile, loadout, mistake] : cases)
	{
		// A new level for each case, so that no mistake is carried over. It has no file name and
		// the node no line, hence the ":0:" in front of the messages.
		levels::Level level;
		levels::AddNode(level, {.className = "spawner",
		                        .name = std::string(profile) + loadout,
		                        .settings = {{"profile", profile}, {"loadout", loadout}}});
		EXPECT_EQ(level.mistake, mistake);
	}
}

// Each case changes a map that is sound.
TEST(Maps, WhatWouldOnlyShowInPlayIsAMistakeOfItsLine)
{
	// The numbers in the expected mistakes count the lines of this text from 1: the lead is on 3,
	// "one" on 4, "two" on 5, the checkpoints on 6 and 7.
	const std::string map = "scene field open\nroom 0 0 0  30 30 2  sand stone\n"
	                        "node spawner lead 2 2 0  team=0 slot=0 name=player profile=player\n"
	                        "node spawner one 4 2 0  team=6 slot=0 name=bandit profile=bandit checkpoint=1\n"
	                        "node spawner two 6 2 0  team=6 slot=1 name=guard profile=bandit checkpoint=2\n"
	                        "node checkpoint checkpoint1 9 9 0\n"
	                        "node checkpoint checkpoint2 9 9 0  final=1\n"
	                        "info 2 9 0  retreat\ninfo 2 9 0  refuge\n";
	const struct
	{
		const char *before, *after, *mistake;
	} cases[] = {
	    {"", "", ""},
	    {"final=1", "", "map:7: the map does not end here, for want of \"final=1\" or a \"checkpoint3\""},
	    {"checkpoint2 9", "checkpoint3 9",
	     "map:6: the map does not end here, for want of \"final=1\" or a \"checkpoint2\""},
	    {"checkpoint=2", "checkpoint=3", "map:5: no player gets to checkpoint 3"},
	    {"slot=1", "slot=0 tactic=aggr", ""}, // the one is gone when the other comes
	    {"slot=1 name=guard profile=bandit checkpoint=2", "slot=0 name=guard profile=bandit",
	     "map:5: slot 0 of team 6 is taken by \"one\""},
	    {"name=guard", "name=bandit", "map:5: the name \"bandit\" is taken"},
	    {"name=guard", "name=one", "map:5: the name \"one\" is taken"},
	    {"name=guard", "name=Guard",
	     "map:5: \"Guard\" must begin with a small letter, and hold only letters, digits and _"},
	    {"name=guard", "name=car kind=9", "map:5: there is no kind 9"},
	    {"name=guard", "kind=4", "map:5: a vehicle needs a \"name\""},
	    {"final=1", "final=1 wait=1 group=3",
	     "map:7: \"checkpoint2\" waits for enemies, and no spawner has \"checkpoint=3\""},
	    {"slot=0 name=player", "slot=9 name=player",
	     "map:3: the map lacks the player's spawner, with \"team=0 slot=0\""},
	    {"team=6", "team=90", "map:4: there is no team 90"},
	    {"name=guard", "tactic=agrr", "map:5: there is no tactic \"agrr\""},
	    {" refuge", " guard", "map:3: the map needs an \"info\" point for \"refuge\""},
	};
	const std::unique_ptr<ShapeLibrary> shapes = levels::ReadProps(PROJECT_FOLDER);
	for (const auto &[before, after, mistake] : cases)
	{
		const EditorScene game;
		std::string text = map;
		// An empty "before" is found at 0 and replaces nothing, which leaves the map as it is for
		// the first case.
		text.replace(text.find(before), std::strlen(before), after);
		levels::Level level = levels::ReadLevel("field", "map", text, *shapes);
		// The loop walks level.nodes itself, so AddNode must not add to that list.
		for (const levels::NodeLine &node : level.nodes)
			levels::AddNode(level, node);
		levels::CheckPlay(level);
		EXPECT_EQ(level.mistake, mistake) << after;
	}
}
} // namespace
