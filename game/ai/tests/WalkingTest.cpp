/*
 * Makes computer-led soldiers walk and checks whether they arrive, give up in time or get past one
 * another. Tests on the disc's maps build a Map, put walkers on it with AddWalker, set them off
 * with Send and then run the game until the walker's brain reports that he no longer moves. The
 * others use a bare BattleScene with at most a wall or two, where distances can be reckoned by
 * hand. Stopping alone proves little, since a brain also stops when it gives up, so most tests
 * then measure how far he stands from his goal. WalksBriskly adds a check that he does not tread
 * on the spot meanwhile.
 */
#include "engine/foundation/Random.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/scene/nodes/LadderNode.h"
#include "game/ai/AIManager.h"
#include "game/ai/Bearings.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/navigation/ObstacleSpace.h"
#include "game/ai/places/DoorwayNode.h"
#include "game/ai/squads/Spawner.h"
#include "game/vehicles/GroundVehicleNode.h"
#include "game/weapons/WeaponNode.h"
#include "tests/BattleScene.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <map>

namespace
{
// A map of the disc without its people and vehicles, and with its doors unlocked
struct Map : SoldierScene
{
	explicit Map(const char *name) : SoldierScene(EMPTY)
	{
		// Loading must come first, since the loop below goes over the scenes that it brings. The
		// event queue is emptied at once, so that nothing the scenario has queued fires in the
		// middle of a test.
		EXPECT_EQ(gEnvironment->LoadScenario(name), 0);
		gCommander->ClearEventQueue();
		for (const auto &scene : GetLevel().GetScenes())
			scene->ForEachNode(
			    [](Node &node)
			    {
				    // Spawners go as well as the people, or they could bring in new ones later.
				    // What is left is the bare map, with only those whom the test adds.
				    if (dynamic_cast<Spawner *>(&node) || SkinnedCharacterNode::From(&node) ||
				        GroundVehicleNode::From(&node))
					    delete &node;
				    else if (auto *door = dynamic_cast<DoorwayNode *>(&node))
					    door->SetLocked(false);
			    });
	}

	SkinnedCharacterNode &AddWalker(const std::string &name, KRVECTOR3 feet)
	{
		SkinnedCharacterNode &walker = AddCharacter("rifleman", name.c_str(), ENEMY_TEAM, feet, 0, GetSceneAt(feet));
		Arm(walker, "rifle_ak74");
		gAIManager->CreateAIForCharacter(walker);
		return walker;
	}

	// The scene is guessed from a point 20 units above the feet, so that a height lying exactly on
	// or just under a floor still counts as the room above that floor.
	static KRSceneContainer *GetSceneAt(KRVECTOR3 feet) { return GetLevel().GuessScene(feet + WORLD_UP * 20); }

	static KRVECTOR3 PickCover()
	{
		const CoverPoint *point = nullptr;
		// Slots of the manager can be empty, so it draws until it hits a filled one. On a map
		// without any cover point this would not end.
		while (!point)
			point = gCoverPointManager->GetCoverPoint(KRRand() % gCoverPointManager->GetCapacity());
		return point->position;
	}

	// Null where it would stand in a wall
	GroundVehicleNode *AddWreck(KRVECTOR3 place, float heading)
	{
		KRSceneContainer *scene = GetSceneAt(place);
		float ground = 0;
		// Turns down a place with no ground below it, or whose ground lies more than 10 units from
		// the asked height, such as a ledge or a pit beside the path.
		if (!scene || !scene->GetTerrainHeight(place + WORLD_UP * 10, &ground) || std::abs(ground - place.z) > 10)
			return nullptr;
		auto &vehicle = *GroundVehicleNode::From(&AddFromScript("technical", "wreck"));
		vehicle.SetScene(scene);
		vehicle.Place(RotationZ(Radians(heading)) * Translation(Flat(place) + WORLD_UP * ground));
		vehicle.FinishCreate();
		vehicle.SetHealth(0);
		// Half a second for the wreck to settle; only then do its tilt and its overlap with the
		// terrain mean anything.
		Run(0.5f);
		// A z of 0.99 in its up axis allows a tilt of about 8 degrees. The box tree is tested 8
		// units higher than it stands, so that the ground under the wheels does not count as a
		// wall.
		if (vehicle.GetTransform().GetRow(2).z > 0.99f && // else it stands on something
		    !scene->OBBTreeIntersectsTerrain(*vehicle.GetOBBTree(), vehicle.GetTransform() * Translation(WORLD_UP * 8)))
			return &vehicle;
		delete &vehicle;
		return nullptr;
	}

	static void Send(SkinnedCharacterNode &walker, KRVECTOR3 feet)
	{
		// A destination that follows too soon on another is not taken up, as
		// AShortenedPathEndsSoMuchEarlier shows. Without this call a second Send could leave him
		// on his old way.
		walker.GetAI()->AllowReplan();
		walker.GetAI()->SetDestination(feet + WORLD_UP * 5, GetSceneAt(feet));
	}
};

struct Stand
{
	KRSceneContainer *scene;
	KRVECTOR3 feet;
};

// Places under the sky, a step apart, from which people walk to the goal
std::vector<Stand> FindStands(KRVECTOR3 goal)
{
	constexpr float A_STEP = 20, LENGTH = 7200, WIDTH = 1600, SKY = 200, A_ROCK = 110;
	const int32_t goalSpace = Map::GetSceneAt(goal)->GetObstacleSpaceID(goal);
	std::vector<Stand> stands;
	for (const auto &scene : SoldierScene::GetLevel().GetScenes())
		for (int32_t id = 0; id < ObstacleManager::MAX_SPACES; ++id)
			if (const ObstacleSpace *space = gObstacleManager->GetSpace(id);
			    space && gObstacleManager->SpaceReachableFromSpace(id, goalSpace))
				for (float x = 0; x < LENGTH; x += A_STEP)
					for (float y = 0; y < WIDTH; y += A_STEP)
					{
						KRVECTOR3 feet{x, y, space->GetFloorHeight()};
						// The order matters: the first three tests use the space's floor height,
						// then the probe from 200 units above overwrites feet.z with the ground it
						// finds. Under a roof it meets the roof first, which lies 110 or more
						// above the floor and so rules the place out.
						if (space->PointInsideSpace(feet) && !space->PointInsideAnyObstacle(feet) &&
						    scene->GetObstacleSpaceID(feet) == id &&
						    scene->GetTerrainHeight(feet + WORLD_UP * SKY, &feet.z) &&
						    feet.z - space->GetFloorHeight() < A_ROCK) // and no tree
							stands.push_back({scene.get(), feet});
					}
	return stands;
}

bool IsEdge(const Stand &stand, KRVECTOR3 way)
{
	constexpr float REACH = 55, A_DROP = 40;
	// Probes the ground at 15, 25, 35, 45 and 55 units along the way, each time from 30 above his
	// feet. One probe that finds ground more than 40 below him is enough; one that finds no ground
	// at all does not count as an edge.
	for (float distance = 15; distance <= REACH; distance += 10)
		if (float ground = 0; stand.scene->GetTerrainHeight(stand.feet + way * distance + WORLD_UP * 30, &ground) &&
		                      stand.feet.z - ground > A_DROP)
			return true;
	return false;
}

// Until he stops. False when he has walked on the spot for half a second, or is still on his way.
bool WalksBriskly(TestScene &scene, const SkinnedCharacterNode &walker, float seconds = 30)
{
	for (; seconds > 0 && walker.GetAI()->IsMovingToDestination(); seconds -= 0.5f)
	{
		const KRVECTOR3 before = walker.GetPos();
		// True as soon as his legs stand still within the half second, for instance while he
		// waits. Only a man whose legs moved all that time must have got 8 units further; one who
		// stands is given another half second instead. Such a turn costs only 0.5 of `seconds`,
		// though it may take up to a whole one.
		if (!scene.RunUntil([&] { return !walker.GetAnimState().IsMoving(); }, 0.5f))
		{
			if (Distance(before, walker.GetPos()) < 8)
				return false;
		}
		else
			scene.Run(0.5f);
	}
	return seconds > 0;
}

constexpr KRVECTOR3 Metres(float x, float y, float z)
{
	return KRVECTOR3{x, y, z} * UNITS_PER_METRE;
}

const BattleScene::Box WALL = {{200, -300, 0}, {220, 300, 120}};
} // namespace

TEST(BrainWalk, CrossesTheYardByStepsDoorAndLadder)
{
	Map yard("yard");
	SkinnedCharacterNode &walker = yard.AddWalker("walker", Metres(3, 36, 0));
	// Each station starts where the last one ended, so the order makes the route: up to a raised
	// place in the yard, down into the cellar, up 3 metres into the house and out again.
	const std::pair<KRVECTOR3, const char *> stations[] = {
	    {Metres(18, 12, 1.08f), "yard"},
	    {Metres(4, 15, -2.9f), "yard_cellar"},
	    {Metres(5, 17, 0.1f), "yard_house"},
	    {Metres(2, 3, 0), "yard"},
	};
	// The door has to be shut at first, or the walk would not show that he can open it.
	ASSERT_TRUE(FindHandler<DoorwayNode>("housedoor")->IsShut());
	for (const auto &[place, scene] : stations)
	{
		Map::Send(walker, place);
		ASSERT_TRUE(WalksBriskly(yard, walker)) << scene << ", at " << walker.GetPos().x << " " << walker.GetPos().y;
		EXPECT_LT(Distance(walker.GetFloatBoneWorldPos(), place), 5) << scene;
		EXPECT_EQ(walker.GetScene()->GetResourceName(), scene);
	}
	EXPECT_NE(walker.GetArms().GetWeaponInHand(), nullptr) << "after the ladder he takes it up again";
}

TEST(BrainWalk, TakesNoPlaceUnderHisGoalForTheGoal)
{
	// The two places differ only in height, by 3 metres, so a check that looked at the ground plan
	// alone would take the cellar for the goal.
	const KRVECTOR3 goal = Metres(3, 16.6f, 0.1f), under = Metres(3, 16.6f, -2.9f);
	for (const bool fallsBack : {false, true})
	{
		Map yard("yard");
		SkinnedCharacterNode &walker = yard.AddWalker("walker", Metres(5, 13, -2.9f));
		KRSceneContainer *cellar = walker.GetScene();
		if (!fallsBack)
			yard.AddWalker("idler", under); // whom he brushes on his way to the ladder
		Map::Send(walker, goal);
		// Being off the ladder counts too, since he passes height 0 while he still climbs.
		const auto isUp = [&] { return !walker.m_pLadder && walker.GetFloatBoneWorldPos().z > 0; };
		ASSERT_TRUE(yard.RunUntil(isUp, 20)) << fallsBack;
		if (fallsBack)
		{
			walker.SetScene(cellar);
			// Moves him by the difference between the two places, 3 metres straight down, and
			// leaves x and y alone. His brain is not told, so it must notice by itself that he is
			// no longer where it led him.
			walker.SetPos(walker.GetPos() - goal + under);
		}
		EXPECT_TRUE(yard.RunUntil([&] { return !walker.GetAI()->IsMovingToDestination(); }, 20));
		EXPECT_LT(Distance(walker.GetFloatBoneWorldPos(), goal), 40) << fallsBack;
	}
}

TEST(BrainWalk, ACrowdGetsThroughADoorAndPastEachOtherOnALadder)
{
	Map yard("yard");
	std::vector<std::pair<SkinnedCharacterNode *, KRVECTOR3>> errands;
	for (int i = 0; i < 3; ++i)
	{
		const KRVECTOR3 outside = Metres(9, 14 + 1.5f * i, 0), below = Metres(2 + 1.5f * i, 15, -2.9f);
		// Each pair swaps places: the one outside goes to where the other stands in the cellar,
		// and the other way round. All six therefore meet at the same door and ladder in opposite
		// directions.
		errands.emplace_back(&yard.AddWalker("down" + std::to_string(i), outside), below);
		errands.emplace_back(&yard.AddWalker("up" + std::to_string(i), below), outside);
	}
	for (const auto &[walker, place] : errands)
		Map::Send(*walker, place);
	// Runs the full time instead of stopping at the first arrival, and then judges only where each
	// man stands.
	yard.Run(50);
	for (const auto &[walker, place] : errands)
		EXPECT_LT(Distance(walker->GetFloatBoneWorldPos(), place), 40) << walker->GetName();
}

TEST(BrainWalk, WhoWaitsInADoorLetsAComradeThrough)
{
	const KRVECTOR3 outside = Metres(9, 14, 0), inside = Metres(4, 14, 0.1f);
	// Each row is one case: where he comes from, where he goes, and the x and y in metres at which
	// the idler stands about the doorway. The first goes in, the other two go out.
	for (const auto &[from, to, x, y] :
	     {std::tuple{outside, inside, 6.3f, 15.7f}, {inside, outside, 6.2f, 15.2f}, {inside, outside, 6.4f, 15.7f}})
	{
		Map yard("yard");
		FindHandler<DoorwayNode>("housedoor")->OpenOrCloseDoor(true);
		SkinnedCharacterNode &walker = yard.AddWalker("walker", from);
		yard.AddWalker("idler", Metres(x, y, 0.1f)).GetAI()->SetFollowing(true);
		Map::Send(walker, to);
		// The result is not checked here; the distance below decides, whether he stopped or the
		// time ran out.
		yard.RunUntil([&] { return !walker.GetAI()->IsMovingToDestination(); }, 25);
		EXPECT_LT(Distance(walker.GetFloatBoneWorldPos(), to), 60) << x << " " << y;
	}
}

TEST(BrainWalk, GetsOutFromBehindACounter)
{
	Map range("range");
	SkinnedCharacterNode &walker = range.AddWalker("walker", Metres(17.66f, 9.25f, 0)); // between a stall's posts
	const KRVECTOR3 street = Metres(17, 4, 0);
	Map::Send(walker, street);
	range.RunUntil([&] { return !walker.GetAI()->IsMovingToDestination(); }, 20);
	EXPECT_LT(Distance(walker.GetFloatBoneWorldPos(), street), 10);
}

TEST(BrainWalk, GivesUpBeforeAWallThatIsNotOnHisMap)
{
	BattleScene scene;
	// AddWall puts up a wall that his path planning does not know, while boxes handed to the
	// constructor are ones that he plans round. He therefore sets out straight at this one and has
	// to notice that he gets nowhere.
	scene.AddWall(WALL.lowest, WALL.highest);
	HalvecsAI &brain = *scene.AddFighter("walker", {}, 0, TACTIC_NONE).GetAI();
	brain.SetDestination({400, 0, 0}, nullptr);
	EXPECT_TRUE(scene.RunUntil([&] { return !brain.IsMovingToDestination(); }, 10));
}

TEST(BrainWalk, GivesUpAlsoWhereHisMapLetsHimStepBackFromSuchAWall)
{
	BattleScene scene({BattleScene::Box{{100, -50, 0}, {200, 50, 100}}}); // along which he comes to the wall
	// Long enough to close off his straight way, which crosses x = 105 at about y = -221.
	scene.AddWall({105, -1990, 0}, {115, 1990, 100});
	HalvecsAI &brain = *scene.AddFighter("walker", {0, -300, 0}, 0, TACTIC_NONE).GetAI();
	brain.SetDestination({400, 0, 0}, nullptr);
	EXPECT_TRUE(scene.RunUntil([&] { return !brain.IsMovingToDestination(); }, 30));
}

TEST(BrainWalk, KeepsHisEyesOnAThreatWhicheverWayHeGoes)
{
	// The gait follows from the angle between his view and his way, which runs along x. Looking 70
	// degrees to the left of it, he has to step to his right; at 170 he walks backwards.
	for (const auto &[degrees, gait] :
	     {std::pair{20.f, MOVE_FORWARD}, {70, MOVE_RIGHT}, {-100, MOVE_LEFT}, {170, MOVE_BACK}})
		for (const LookPriority priority : {LOOK_WITH_TORSO, LOOK_WITH_BODY})
		{
			BattleScene scene;
			// He starts facing 200 degrees, so that he must turn for each of the four views.
			SkinnedCharacterNode &walker = scene.AddFighter("walker", {}, 200, TACTIC_NONE);
			HalvecsAI &brain = *walker.GetAI();
			brain.SetLookInDirection(YawDirection(degrees), priority);
			brain.SetDestination({300, 0, 0}, nullptr);
			scene.Run(1);
			EXPECT_EQ(brain.GetWalk().m_lMoveDir, gait) << degrees;
			EXPECT_NEAR(GetTurn(walker.GetLookDirection(), YawDirection(degrees)), 0, 2) << degrees;
			EXPECT_TRUE(WalksBriskly(scene, walker, 4)) << degrees;
			EXPECT_LT(GetGroundDistance(walker, {300, 0, 0}), 2) << degrees;
		}
}

TEST(BrainWalk, TurnsNoFasterForThinkingSeldom)
{
	BattleScene scene;
	SkinnedCharacterNode &guard = scene.AddFighter("guard", {}, 0, TACTIC_NONE);
	scene.Command("aim.maxr(0)");
	scene.Run(2);
	// This lies at a yaw of about 174 degrees, so the shorter way round is the positive one and
	// the turn is long enough to be measured halfway.
	guard.GetAI()->SetLookAt(KRVECTOR3{-1000, 100, 400}, LOOK_WITH_BODY);
	scene.Run(0.5f);
	// After half a second he may have turned by half of what his rate allows in a second, however
	// seldom his brain thinks.
	EXPECT_NEAR(GetYaw(guard.GetFacingVector()), guard.GetTurnRates().m_afMaxTurn[TurnRates::STANDING] / 2, 5);
	scene.Run(1);
	EXPECT_GT(Dot(guard.GetLookDirection(), Normalized(KRVECTOR3{-1000, 100, 400} - guard.GetHeadPos())), 0.999f);
}

TEST(BrainWalk, AShortenedPathEndsSoMuchEarlier)
{
	// Round the wall: 367 to its first corner, 56 along its end and 357 from there
	for (const auto &[cut, left] : {std::pair{100.f, 100.f}, {380, 365}, {5000, 400}})
	{
		BattleScene scene({WALL});
		SkinnedCharacterNode &walker = scene.AddFighter("walker", {}, 0, TACTIC_NONE);
		walker.GetAI()->SetDestination({400, 0, 0}, nullptr);
		// The call names the new place, yet the old path stays: the distances below are still
		// measured from the first goal.
		EXPECT_EQ(walker.GetAI()->SetDestination({0, 900, 0}, nullptr), (KRVECTOR3{0, 900, 0})) << "too soon";
		const KRVECTOR3 end = walker.GetAI()->ShortenPath(cut);
		EXPECT_NEAR(Length(Flat(end) - KRVECTOR3{400, 0, 0}), left, 5) << cut;
		EXPECT_TRUE(WalksBriskly(scene, walker));
		EXPECT_LT(GetGroundDistance(walker, end), 2) << cut;
	}
}

TEST(BrainWalk, GoesOnToHisDestinationAfterADetour)
{
	BattleScene scene({WALL});
	SkinnedCharacterNode &walker = scene.AddFighter("walker", {}, 0, TACTIC_NONE);
	HalvecsAI &brain = *walker.GetAI();
	scene.Command("walker.setdestination(400, 0)");
	// The detour goes before the destination already set. Nothing sends him again after it, so the
	// last two checks show that the first goal was kept.
	brain.InsertImmediateDestination({0, 150, 0});
	EXPECT_TRUE(brain.IsGoingAroundVehicle());
	ASSERT_TRUE(scene.RunUntil([&] { return !brain.IsGoingAroundVehicle(); }, 3));
	EXPECT_LT(GetGroundDistance(walker, {0, 150, 0}), 2);
	EXPECT_TRUE(WalksBriskly(scene, walker));
	EXPECT_LT(GetGroundDistance(walker, {400, 0, 0}), 2);
}

// A player who fell there could only begin again.
TEST(BrainWalk, NobodyIsTrappedWhereHisMatesMayPushHimSlow)
{
	constexpr float A_FALL = 25, ON_HIS_WAY = 80;
	for (const auto &[name, goal] : {std::pair{"range", Metres(20, 8, 0)},
	                                 {"village", Metres(45, 17, 0)},
	                                 {"mill", Metres(46, 9, 0)},
	                                 {"pass", Metres(100, 13, 0)}})
	{
		Map map(name);
		int falls = 0;
		for (const Stand &stand : FindStands(goal))
			for (float yaw = 0; yaw < 360; yaw += 45)
			{
				if (!IsEdge(stand, YawDirection(yaw)))
					continue;
				SkinnedCharacterNode &man = map.AddWalker("man", stand.feet);
				map.Run(0.1f);
				const float height = man.GetPos().z;
				// Pushes him for at most 22 frames, about a third of a second, and stops once he
				// has dropped 25 units, so that he is not shoved on along the bottom.
				for (int frame = 0; frame < 22 && man.GetPos().z > height - A_FALL; ++frame)
				{
					man.Push({}, YawDirection(yaw) * 3);
					map.Run(1 / 60.0f);
				}
				map.Run(0.6f);
				// Those who kept their footing are left out; only a man who fell has to find a way
				// out.
				if (const KRVECTOR3 below = man.GetPos(); below.z < height - A_FALL)
				{
					++falls;
					Map::Send(man, goal);
					// Near the goal counts as well, for one who lands there has no need to go 80
					// units.
					const auto isFree = [&]
					{ return Distance(man.GetPos(), below) > ON_HIS_WAY || Distance(man.GetPos(), goal) < ON_HIS_WAY; };
					EXPECT_TRUE(map.RunUntil(isFree, 12))
					    << name << " " << below.x / UNITS_PER_METRE << " " << below.y / UNITS_PER_METRE;
				}
				delete &man;
			}
		// Without a single fall the loop would have checked nothing and still passed.
		EXPECT_GT(falls, 0) << name;
	}
}

// By hand, WRECKS=500 puts as many on each map.
TEST(BrainWalk, GetsPastAWreckOnEveryMapSlow)
{
	constexpr float FAR_ENOUGH = 150; // from both his ends
	const char *wanted = std::getenv("WRECKS");
	const int count = wanted ? std::atoi(wanted) : 12;
	for (const char *name : {"range", "village", "mill", "pass"})
	{
		Map map(name);
		// Seeded with the count, so a run with the same number places the same wrecks again.
		KRSeedRand(count);
		int passed = 0;
		// Counts only wrecks that found room. A place too near either end, or where AddWreck gives
		// null, is drawn anew with another walker.
		for (int wrecks = 0; wrecks < count;)
		{
			const KRVECTOR3 from = Map::PickCover(), to = Map::PickCover();
			SkinnedCharacterNode &walker = map.AddWalker("walker", from);
			const HalvecsAI &brain = *walker.GetAI();
			Map::Send(walker, to);
			// Taken from the path that he has just planned, so that the wreck lands on his first
			// leg, up to 60 units to either side, and not somewhere he never goes.
			const KRVECTOR3 leg = Flat(brain.GetPathPointPos() - from), goal = brain.GetDestination();
			const KRVECTOR3 place =
			    from + leg * RandomShare() + RandomBetween(-60, 60) * Cross(WORLD_UP, Normalized(leg));
			if (GroundVehicleNode *wreck =
			        Length(Flat(place - from)) > FAR_ENOUGH && Length(Flat(place - goal)) > FAR_ENOUGH
			            ? map.AddWreck(place, RandomBetween(0, 360))
			            : nullptr)
			{
				++wrecks;
				// Sent anew, because his path was planned before the wreck stood there. If he does
				// not even set out, the wreck has closed the only way, and he need not arrive.
				Map::Send(walker, to);
				const bool isBarred = !brain.IsMovingToDestination();
				passed += !isBarred;
				EXPECT_TRUE(map.RunUntil([&] { return !brain.IsMovingToDestination(); }, 120));
				EXPECT_TRUE(isBarred || Distance(walker.GetFloatBoneWorldPos(), goal) < 45)
				    << name << ", wreck at " << place.x << " " << place.y << ", he at " << walker.GetPos().x << " "
				    << walker.GetPos().y;
				delete wreck;
			}
			delete &walker;
		}
		// In whole numbers: of 12 wrecks 10 must leave him a way, of 500 it is 450.
		EXPECT_GE(passed, count * 9 / 10) << name; // the others filled a gate
	}
}

TEST(BrainWalk, SixWhoRunFromCoverToCoverAllArriveSlow)
{
	for (const char *name : {"yard", "range", "village"})
	{
		Map map(name);
		KRSeedRand(1);
		std::vector<SkinnedCharacterNode *> walkers;
		for (int i = 0; i < 6; ++i)
			walkers.push_back(&map.AddWalker("walker" + std::to_string(i), Map::PickCover()));

		for (int round = 0; round < 6; ++round)
		{
			std::map<SkinnedCharacterNode *, KRVECTOR3> errands;
			for (SkinnedCharacterNode *walker : walkers)
			{
				// A random place to look at makes them also run sideways and backwards.
				walker->GetAI()->SetLookAt(Map::PickCover());
				Map::Send(*walker, errands[walker] = Map::PickCover());
			}
			const auto hasEnded = [&](const auto &errand)
			{
				const auto &[walker, place] = errand;
				if (walker->GetAI()->IsMovingToDestination())
					return false;
				// Measured in the moment he stops, before others who still run can push him off
				// his place.
				EXPECT_LT(Distance(walker->GetFloatBoneWorldPos(), place), 45) << name << ", round " << round;
				return true;
			};
			// Takes out whoever has ended and then asks whether nobody is left. Each man is thus
			// judged once, and the next round begins where they all stand.
			EXPECT_TRUE(map.RunUntil([&] { return std::erase_if(errands, hasEnded), errands.empty(); }, 90)) << name;
		}
	}
}
