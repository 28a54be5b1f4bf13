/*
 * Checks how navigation is baked from the text of a level and how finished maps can be walked. The
 * first test puts lines into a small farm, bakes it in an editor scene and compares the complaint
 * that comes back. The other tests load whole maps into a test scene and ask the global managers
 * for paths, roads, cover and info points. The helpers turn metres into placed points, search
 * paths between them and sweep a sphere along each leg. The managers are global, so a test makes
 * its scene and loads its map before it asks them anything.
 */
#include "disc/maker/levels/Reading.h"
#include "disc/maker/levels/Scenario.h"
#include "disc/maker/levels/ways/Navigation.h"
#include "disc/maker/shapes/ShapeLibrary.h"
#include "engine/collision/Collision.h"
#include "engine/files/Asset.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "game/ai/navigation/ObstacleSpace.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/ai/places/DoorwayNode.h"
#include "game/ai/places/InfoPointManager.h"
#include "game/ai/places/PathManager.h"
#include "game/vehicles/roads/RoadManager.h"
#include "platform/console/tests/Colour.h"
#include "tests/EditorScene.h"

namespace
{
constexpr const char *FARM = "scene out open\n"
                             "room 0 0 0  30 20 2  sand stone\n"
                             "block 5 5 0  6 6 3  concrete\n"
                             "block 20 0 0  0.4 20 2  stone\n" // nothing leads to the field beyond
                             "node spawner lead 2 2 0 team=0 slot=0\n"
                             "scene in\n"
                             "room 5.3 5.3 0.1  5.4 5.4 2.6  concrete concrete\n"
                             "hole out in  4.5 7 0.1  1 1.2 2.1\n"
                             "door front 5.1 7.5 1\n"
                             "node checkpoint checkpoint1 8 8 0.1\n";

// What is wrong with the farm when these lines stand in its open scene
std::string Bake(const std::string &lines)
{
	// Works on a copy of the farm, and an empty result means that the level was read and baked
	// without complaint. A mistake in reading returns early, before a scene is made.
	std::string text = FARM;
	text.insert(text.find("scene in"), lines + "\n");
	// Static, so the props are read once and serve every case.
	static const std::unique_ptr<ShapeLibrary> shapes = levels::ReadProps(PROJECT_FOLDER);
	levels::Level level = levels::ReadLevel("field", "farm", text, *shapes);
	if (!level.mistake.empty())
		return level.mistake;

	EditorScene game;
	// The doorway is an upright rectangle halfway through the hole. The farm's hole begins at 4.5
	// 7 0.1 and measures 1 by 1.2 by 2.1, so the rectangle stands at x = 5, the outer face of the
	// block, from y = 7 to 8.2.
	const levels::Box &door = level.holes[0].box;
	const KRVECTOR3 toMiddle = {door.size.x / 2, 0, 0};
	game.AddDoorway(game.GetScene(), game.AddScene("field_in", {}, {1, 1, 1}), (door.low + toMiddle) * UNITS_PER_METRE,
	                (door.low + toMiddle + KRVECTOR3{0, door.size.y, door.size.z}) * UNITS_PER_METRE);
	// Baking comes after these nodes are in the scene. Spawners are left out: they are known from
	// the level's lines alone.
	for (const levels::NodeLine &node : level.nodes)
		if (node.className == "doorway" || node.className == "ladder" || node.className == "checkpoint")
			levels::AddNode(level, node);
	levels::BakeNavigation(level);
	return level.mistake;
}

PlacedPoint At(const char *scene, KRVECTOR3 metres)
{
	return {TestScene::GetLevel().GetScene(scene), metres * UNITS_PER_METRE};
}

std::vector<AStarPathPoint> Walk(const PlacedPoint &from, const PlacedPoint &to)
{
	return FindPath(from.position, from.FindSpace(), to.position, to.FindSpace());
}

// Any place of any space
AStarPathPoint PickPlace(Dice &dice)
{
	// Draws again until the number belongs to a space and the place is clear of its obstacles, so
	// a map without such a place would keep this loop running.
	for (;;)
	{
		const ObstacleSpace *space = gObstacleManager->GetSpace(static_cast<int32_t>(dice.Between(0, 12)));
		const KRVECTOR3 place = dice.Within({0, 0}, {3600, 1600});
		if (space && !space->PointInsideAnyObstacle(place))
			return {nullptr, place + WORLD_UP * space->GetFloorHeight(), space->GetID()};
	}
}

// As the physics moves a soldier; a slope is no wall.
std::optional<TRIANGLE_COLLISION_DATA> FindWall(const AStarPathPoint &from, const AStarPathPoint &to)
{
	// Both points must lie in the same space, because only the scene of the second is searched.
	// The sphere's centre is 27 units above the ground for points that lie PATH_HEIGHT above it,
	// so its underside passes 12.1 units up and misses low edges.
	constexpr float RADIUS = 14.9f, CENTRE = 27 - ObstacleManager::PATH_HEIGHT;
	// The sweep is level, at the height of the leg's end.
	const KRVECTOR3 start = Flat(from.position) + WORLD_UP * (to.position.z + CENTRE);
	const auto hit = gObstacleManager->GetSpace(to.space)->GetScene()->SphereIntersectsTerrain(
	    {start, Flat(to.position - from.position), RADIUS, SWEEP_COLLIDEABLE});
	// With a normal of length 1, 0.5 is the cosine of 60 degrees: flatter faces count as slopes,
	// steeper ones as walls.
	return hit && hit->normal.z < 0.5f ? hit : std::nullopt;
}

void UnlockAllDoors()
{
	// A locked door closes the way through it, and then journeys between rooms would find no path.
	for (const auto &scene : gEnvironment->GetLevel().GetScenes())
		scene->ForEachNode(
		    [](Node &node)
		    {
			    if (auto *door = dynamic_cast<DoorwayNode *>(&node))
				    door->SetLocked(false);
		    });
}
} // namespace

TEST(LevelWays, NamesWhatCannotBeWalked)
{
	const std::pair<const char *, const char *> CASES[] = {
	    {"node checkpoint checkpoint2 25 10 0", "\"checkpoint2\" cannot be reached from the squad's start, \"lead\""},
	    {"node checkpoint checkpoint2 8 8 3", "\"checkpoint2\" cannot be reached"},
	    {"node checkpoint checkpoint2 2 9 2 top=80", "\"checkpoint2\" is above or below whoever stands there"},
	    {"node checkpoint checkpoint2 2 9 0 shape=1 x=80 y=80 z=20", "\"checkpoint2\" is above or below"},
	    {"node spawner bandit 20.2 10 0", "\"bandit\" at 20.2 10 0 lies off all walkable ground"},
	    {"cover 4.8 10 0 over", "the cover point at 4.8 10 0 lies off"},
	    {"cover 14 3 0 over\nnode nod:tree oak 14 3 0", "the cover point at 14 3 0 lies off"},
	    {"info 2 2 -3 guard", "the info point at 2 2 -3 lies off"},
	    {"path round 2 2 0  2 30 0", "the point of the path \"round\" at 2 30 0 lies off"},
	    {"node spawner bandit 2 9 0 path=round", "there is no path \"round\""},
	    {"road 2 2 0  2 9 0", "needs a side of an intersection"},
	    {"door back 11 8 1", "there is no hole in a wall"},
	    {"ladder up 8 5 0  6", "no walkable ground at its head"},
	    {"ladder up 14 7 0  2.8\nblock 12 5 2.5  4 4 0.3  wood", "ends at a ceiling without a hatch"},
	    {"node spawner bandit 14 3 0\nprop crate 14 3 0", "ground: what line 7 places is too near"},
	    {"node spawner gun 14 3 0 kind=1\nprop crate 12 3 0", "the place behind \"gun\", from where"},
	    {"takedown back  1 1 0 1 1 0 1 1 0 1 1 0  1 1 0 1 1 0 1 1 0 1 1 0", "there is no door \"back\""}};
	for (const auto &[line, complaint] : CASES)
	{
		const std::string mistake = Bake(line);
		EXPECT_TRUE(mistake.starts_with("farm:6: ") && mistake.find(complaint) != mistake.npos)
		    << line << " gives: " << mistake;
	}

	// The same checkpoint on the roof, 3 m up, is out of reach in the second case above. A ladder
	// or a ramp to the roof's edge must be enough to mend that.
	for (const char *way : {"ladder up 8 5 0  3", "ramp 11 7 0  6 2 3 concrete rises=w"})
		EXPECT_EQ(Bake(std::string(way) + "\nnode checkpoint checkpoint2 8 8 3"), "") << way;
	// The avoided ground reaches from x = 3 to 4.8 and from y = 6 to 9, which covers the approach
	// to the door at x = 5.
	EXPECT_NE(Bake("avoid 3 6 0  1.8 3").find("\"front\" has no walkable ground"), std::string::npos);
}

TEST(LevelWays, LeadFromTheCellarByLadderAndDoorUpTheStepsOfTheYard)
{
	TestScene game(TestScene::EMPTY);
	ASSERT_EQ(gEnvironment->LoadScenario("yard"), 0);
	const PlacedPoint cellar = At("yard_cellar", {4, 15, -2.9f}), terrace = At("yard", {18, 13, 1.08f});

	// Collects the owners of the path's points in order. A name that has just been added is not
	// repeated, so several points of one ladder count once.
	std::string passed;
	for (const AStarPathPoint &point : Walk(cellar, terrace))
		if (point.owner && !passed.ends_with(point.owner.Get()->GetName()))
			passed += std::string(" ") + point.owner.Get()->GetName();
	EXPECT_EQ(passed, " cellarladder housedoor");
	EXPECT_NEAR(gObstacleManager->GetSpaceHeight(terrace.FindSpace()), terrace.position.z, 0.1f);
	// The door is the only way out of the cellar, so locking it must leave no path at all, not a
	// longer one.
	game.Command("housedoor.lock(1)");
	EXPECT_TRUE(Walk(cellar, terrace).empty());

	const PathManager::Step last = gPathManager->GetNextPathPoint(2);
	EXPECT_EQ(last.arrival->wait, 2);
	const int32_t road = gRoadManager->GetIntersectionPointRoadIndex(0, 4);
	EXPECT_GT(gRoadManager->GetClosestRoadPosition(road, {400, 600, 24}).value().roadLength, 1000);
	EXPECT_EQ(gRoadManager->GetIntersectionPointRoadType(0, 2), ROAD_CLOSED_FORMATION);
}

TEST(LevelWays, ASectionThatLiesCostsOneLineAndTheLevelStillLoads)
{
	TestScene game(TestScene::EMPTY);
	const std::string good(Asset("scn", "yard").GetBytes());
	// The capacities of paths, cover, info points and roads; a space's slot, and an obstacle's count of vertices
	for (const uint32_t chunk : {0xE0001, 0xF0001, 0x190001, 0x150001, 0x1F0001, 0x200007})
	{
		// The chunk's number as it lies in the file, lowest byte first: 0xE0001 becomes 01 00 0E
		// 00. Built from single characters, the string keeps its zeros.
		const std::string number = {char(chunk), char(chunk >> 8), char(chunk >> 16), 0},
		                  name = "liar" + std::to_string(chunk);
		// Finds the last chunk of this kind, by its number followed by a size of 4, or by the
		// number alone for 0x150001. The first 8 bytes are number and size, so the replacement
		// hits the first value behind them and makes it 0x7FFFFFFF. Each round damages a fresh
		// copy.
		const size_t head = chunk == 0x150001 ? good.rfind(number) : good.rfind(number + std::string("\4\0\0\0", 4));
		game.PutAsset("scn", name.c_str(), std::string(good).replace(head + 8, 4, "\xFF\xFF\xFF\x7F"));
		const std::string said = CatchComplaints([&] { EXPECT_EQ(gEnvironment->LoadScenario(name.c_str()), 0); });
		EXPECT_NE(said.find(name), std::string::npos) << said;
		// First and last occurrence are the same, so the name is mentioned exactly once.
		EXPECT_EQ(said.find(name), said.rfind(name)) << said;
		EXPECT_TRUE(game.GetLevel().GetNode("housedoor"));
	}
}

TEST(LevelWays, TheLatestPathIsShownThroughWalls)
{
	TestScene game(TestScene::EMPTY);
	ASSERT_EQ(gEnvironment->LoadScenario("yard"), 0);
	// The second point of the path; at() throws if the path is shorter.
	const KRVECTOR3 inCellar = Walk(At("yard_cellar", {4, 15, -2.9f}), At("yard", {18, 13, 1.08f})).at(1).position;
	game.Look({500, 700, 100}, inCellar + WORLD_UP * 10);
	const auto isShown = [&]
	{
		// A frame has to be drawn before its pixel can be read.
		game.Draw();
		return LooksLike(GXPeekPixel(320, 228), {0, 255, 64, 255});
	};
	// Shows that the colour is not there anyway, without which the second check would prove
	// nothing.
	EXPECT_FALSE(isShown());
	game.Command("obs.draw(1, 1); obs.visi(1); obs.edge(1)");
	EXPECT_TRUE(isShown());
}

TEST(LevelWays, OnEveryMapAManCanWalkEveryPathAndFindsWhatTacticsNeed)
{
	TestScene game(TestScene::EMPTY);
	for (const char *map : {"yard", "range", "village", "mill", "pass"})
	{
		SCOPED_TRACE(map);
		ASSERT_EQ(gEnvironment->LoadScenario(map), 0);
		UnlockAllDoors();
		// The same seed for every map, so a failing journey comes back on the next run.
		Dice dice(3);
		for (int journey = 0; journey < 400; ++journey)
		{
			const AStarPathPoint from = PickPlace(dice), to = PickPlace(dice);
			const std::vector<AStarPathPoint> path = FindPath(from.position, from.space, to.position, to.space);
			ASSERT_FALSE(path.empty()) << from.position.x << " " << from.position.y << " to " << to.position.x << " "
			                           << to.position.y;
			// Legs that lead from one space into another are passed over, since FindWall searches
			// a single scene.
			for (size_t leg = 1; leg < path.size(); ++leg)
				if (path[leg - 1].space == path[leg].space)
				{
					const auto wall = FindWall(path[leg - 1], path[leg]);
					ASSERT_FALSE(wall) << wall->point.x / 40 << " " << wall->point.y / 40 << " " << wall->point.z / 40;
				}
		}

		const KRVECTOR3 start = gRoadManager->GetIntersectionPoint(0, 0)->position;
		for (const uint32_t type : {INFO_RETREAT, INFO_REFUGE})
			EXPECT_TRUE(gInfoPointManager->GetClosestInfoPointOfType(type, start, &game.GetScene(), false));
		// The list ends at the first index that yields null.
		for (int32_t index = 0; const CoverPoint *cover = gCoverPointManager->GetCoverPoint(index); ++index)
			EXPECT_NE(cover->space, NO_SPACE);
		game.GetScene().ForEachNode(
		    [](Node &node)
		    {
			    if (const auto *door = dynamic_cast<DoorwayNode *>(&node))
			    {
				    // Only the sum counts: 3 on one side and 5 on the other will do.
				    EXPECT_GE(door->GetCurrentTakeDownPoint(0) + door->GetCurrentTakeDownPoint(1), 8)
				        << door->GetName();
			    }
		    });
	}
}
