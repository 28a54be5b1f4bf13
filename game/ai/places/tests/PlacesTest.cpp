/*
 * Exercises doors, ladders, cover points, info points, way points and roads in small scenes, built
 * by hand except for one door test that loads a scenario. Each test makes its scene object before
 * it touches the global managers. Where saving is tested, the points go out to a string and come
 * back through the loader, and the manager is asked again. Damaged copies of such strings then go
 * through the same loader, which has to survive them.
 */
#include "engine/collision/Collision.h"
#include "engine/files/SnapshotStream.h"
#include "engine/foundation/KRString.h"
#include "engine/mesh/nodes/DoorNode.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/scene/nodes/LadderNode.h"
#include "engine/script/TimeManager.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/ai/places/DoorwayNode.h"
#include "game/ai/places/InfoPointManager.h"
#include "game/ai/places/MarkerNodes.h"
#include "game/ai/places/PathManager.h"
#include "game/vehicles/roads/RoadManager.h"
#include "tests/Damage.h"
#include "tests/EditorScene.h"
#include "tests/PlainCharacter.h"

#include <tuple>

namespace
{
// The bytes in front of each chunk's content; the expected sizes below count one head for every
// chunk.
constexpr size_t CHUNK_HEAD = 8;

PlacedPoint At(KRVECTOR3 position)
{
	return {&EditorScene::GetScene(), position};
}

// The result begins with the head of the section itself. Callers cut that off where the loader
// expects to start inside the section. Without a list, points of all scenes are saved.
template <class Owner>
std::string SaveSection(Owner &manager, const KRStringList *scenes = nullptr)
{
	return EditorScene::Save([&](KRFile &file) { manager.SaveScenario(file, scenes); });
}

InfoNode *AddInfo(KRVECTOR3 position, uint32_t type)
{
	return gInfoPointManager->AddInfoPoint({At(position), {0, -1, 0}, 20, type});
}

// Two squares, and a road with a bend from the east side of the first to the south side of the second
void LayRoad(RoadType type, float firstHeight = 0)
{
	// NO_POINT starts a new intersection, and the number returned adds the next corner to it. The
	// squares become intersections 0 and 1, with corners 0 to 5 each.
	for (const KRVECTOR3 low : {KRVECTOR3{0, 0, firstHeight}, {400, 350}})
	{
		int32_t index = NO_POINT;
		for (const KRVECTOR3 corner : {KRVECTOR3{100, 0}, {100, 100}, {0, 100}, {0, 90}, {0, 0}, {90, 0}})
			index = gRoadManager->AddIntersectionPoint(index, At(low + corner), type);
	}
	// The road gets points 0, 1 and 2, with legs of 350 and 300. Its ends lie on the sides that
	// start at corner 0 of the first square and at corner 4 of the second.
	int32_t last = gRoadManager->AddRoadPoint(At({100, 50, firstHeight}), NO_POINT);
	gRoadManager->AttachRoad(0, 0, last);
	for (const KRVECTOR3 place : {KRVECTOR3{450, 50}, {450, 350}})
		last = gRoadManager->AddRoadPoint(At(place), last);
	gRoadManager->AttachRoad(1, 4, last);
}

Node *FindWhatStopsAShot()
{
	// The line runs along x from -100 to 100 at height 40, straight through a door that stands at
	// the origin.
	const auto hit = EditorScene::GetScene().SphereIntersectsAnything({{-100, 0, 40}, {200, 0, 0}, 0, SWEEP_SHOOTABLE});
	return hit ? hit->node : nullptr;
}
} // namespace

TEST(Doorway, SwingsInAQuarterOfASecondAndIsInTheWayOnlyWhileShut)
{
	EditorScene level;
	gEditor = false;
	DoorwayNode &doorway = level.AddDoor("door", {0, 0});
	const auto isSolid = [&] { return gPhysicsManager->GetActive(OBJECT_STATIC, doorway.GetDoor()->GetPhysicsSlot()); };
	level.Run(0.5f);
	ASSERT_TRUE(isSolid());
	EXPECT_EQ(FindWhatStopsAShot(), &doorway);
	EXPECT_TRUE(doorway.SphereIntersectsNode({{100, 0, 40}, {-200, 0, 0}, 0, SWEEP_LADDERS}));

	// A locked door ignores the command to open, so it must still be shut after twice the time
	// that a swing takes.
	level.Command("door.lock(1); door.open()");
	level.Run(0.5f);
	EXPECT_TRUE(doorway.IsShut());
	level.Command("door.lock(0); door.open()");
	doorway.SetImpassable();
	EXPECT_FALSE(isSolid());
	level.Run(0.1f);
	// A quarter turn in 0.25 seconds makes 36 degrees after 0.1. The next 0.2 seconds go past the
	// end of the swing, and the angle must stop at exactly 90.
	EXPECT_NEAR(doorway.GetCurrentAngle(), 36, 1);
	level.Run(0.2f);
	EXPECT_EQ(doorway.GetCurrentAngle(), 90);
	EXPECT_EQ(FindWhatStopsAShot(), nullptr);
	PassedDoorway passed;
	// An open door does not stop this sweep but is noted in passing. It stands at x 0 on a line
	// from -100 to 100, hence the fraction of one half.
	EXPECT_FALSE(doorway.SphereIntersectsNode({{-100, 0, 40}, {200, 0, 0}, 0, SWEEP_LADDERS, nullptr, &passed}));
	EXPECT_EQ(passed.node, &doorway);
	EXPECT_FLOAT_EQ(passed.fraction, 0.5f);

	const std::string whileOpen = EditorScene::Save(
	    [&](KRFile &file)
	    {
		    // The stream is a global that is set only around the call, so that nothing later
		    // writes to a file that is gone.
		    gSnapshot.pWriting = &file;
		    doorway.SnapshotSave(false);
		    gSnapshot.pWriting = nullptr;
	    });
	level.Command("door.close()");
	level.Run(0.3f);
	// Shutting the door also takes back the SetImpassable from above, and its body is solid again.
	EXPECT_TRUE(doorway.IsShut() && doorway.IsPassable() && isSolid());

	KRFile snapshot;
	snapshot.Open(whileOpen.data(), whileOpen.size(), "rb", "snapshot");
	gSnapshot.pReading = &snapshot;
	doorway.SnapshotRestart();
	gSnapshot.pReading = nullptr;
	// The door was shut when the snapshot was read, so the open state can only have come from
	// there. Both the physics body and the sweep for shots have to follow it.
	EXPECT_FALSE(isSolid() || FindWhatStopsAShot());

	doorway.SetImpassable(); // by a thrower who never shuts it
	level.Run(4);
	// The mark must outlast the first 4 seconds and then run out by itself within 6 more, although
	// the door stays open.
	EXPECT_TRUE(doorway.BarsTheWay());
	EXPECT_TRUE(level.RunUntil([&] { return !doorway.BarsTheWay(); }, 6));
}

TEST(Doorway, ItsOpenLeafIsInTheRoomThatItHasSwungInto)
{
	TestScene game(TestScene::EMPTY);
	ASSERT_EQ(gEnvironment->LoadScenario("yard"), 0);
	const DoorwayNode &doorway = *FindHandler<DoorwayNode>("housedoor");
	KRSceneContainer *house = game.GetLevel().GetScene("yard_house");
	const auto stopsAShotInside = [&] {
		// Only the house is asked, not the whole level, so a hit shows that the leaf now belongs
		// to that scene. Once shut, it must be back in the doorway's own.
		return house->SphereIntersectsNode({{224, 700, 44}, {0, -160, 0}, 0, SWEEP_SHOOTABLE});
	};
	ASSERT_FALSE(stopsAShotInside());

	game.Command("housedoor.open()");
	game.Run(0.5f);
	EXPECT_TRUE(stopsAShotInside());
	game.Command("housedoor.close()");
	game.Run(0.5f);
	EXPECT_EQ(doorway.GetDoor()->GetScene(), doorway.GetScene());
}

TEST(Doorway, KeepsItsTakeDownPointsEvenInASceneThatIsLoadedLater)
{
	EditorScene level;
	KRSceneContainer &room = level.AddScene("room", {0, -200, 0}, {400, 200, 100});
	DoorwayNode &doorway = level.AddDoor("door", {0, 0});
	const int32_t side = doorway.GetCurrentSide({-100, 0, 0});
	ASSERT_EQ(side, 1);
	// Side 1 owns the numbers 4 to 7. This loop fills its stack points and the next one its go-to
	// points, so goto5 is the one at y 100. A ninth point finds no place.
	for (const float y : {-40, -80, -120, -160})
		doorway.AddTakeDownPoint(side, At({-25, y}));
	for (const float y : {-100, 100, -30, 30})
		doorway.AddTakeDownPoint(side, {&room, {100, y}}, {1, 0, 0});
	EXPECT_FALSE(doorway.AddTakeDownPoint(side, At({})));
	// The first stack point is at x -25, and the grenade point lies 30 further from the door.
	EXPECT_EQ(doorway.GetTakeDownGrenadeStackPoint(true), (KRVECTOR3{-55, -40}));
	FindHandler<Node>("door-goto5")->Move({10, 0, 0});
	// The section is saved before any marker is deleted, so the copy further down gets all eight
	// points.
	const std::string stored = EditorScene::Save([&](KRFile &file) { doorway.SaveScenario(&file); });

	// This marker is fetched before its neighbour goes and is moved afterwards. It must still work
	// although slot 7 is empty by then.
	Node *marker = FindHandler<Node>("door-stack7");
	delete FindHandler<Node>("door-stack6");
	marker->Move({10, 0, 0});
	EXPECT_EQ(doorway.GetCurrentTakeDownPoint(side), 2);
	EXPECT_FALSE(doorway.GetTakeDownStackPoint(7)->IsUsed() || doorway.GetTakeDownGoToPoint(4)->IsUsed());

	// The room is gone while the copy loads and is added again only afterwards. The points must
	// find the new scene by its name, and their sides can be worked out only then.
	level.GetLevel().RemoveScene(room);
	gEditor = false;
	const auto load = [&](const std::string &bytes) -> DoorwayNode &
	{
		auto &loaded = level.Add<DoorwayNode>("copy");
		KRFile file;
		file.Open(bytes.data(), bytes.size(), "rb", "test.scn");
		loaded.LoadScenarioChunks(file);
		return loaded;
	};
	// The loader starts behind the head and two names of fixed size. The comparison of the saved
	// copy skips them too, since the copy is called differently.
	const std::string chunks = stored.substr(CHUNK_HEAD + 2 * STORED_NAME_SIZE);
	DoorwayNode &copy = load(chunks);
	const KRSceneContainer &later = level.AddScene("room", {0, -200, 0}, {400, 200, 100});
	copy.CalculateGoToPointSides();
	EXPECT_EQ(copy.GetTakeDownGoToPoint(5)->GetScene(), &later);
	EXPECT_EQ(copy.GetTakeDownGoToPoint(5)->position, (KRVECTOR3{110, 100}));
	// These two stand at y -100 and y 100, on opposite sides of the hinge.
	EXPECT_NE(copy.GetTakeDownGoToPoint(4)->hingeSide, copy.GetTakeDownGoToPoint(5)->hingeSide);
	EXPECT_FALSE(copy.GetTakeDownGoToPoint(0)->IsUsed());
	EXPECT_EQ(EditorScene::Save([&](KRFile &file) { copy.SaveScenario(&file); }).substr(stored.size() - chunks.size()),
	          chunks);
	// Each damaged load adds another node, which is deleted at once so that they do not pile up.
	ExpectSurvivesDamage(chunks, [&](const std::string &bytes) { delete &load(bytes); });
}

TEST(Ladder, TakesEightClimbersAndForgetsTheDead)
{
	EditorScene level;
	auto &ladder = level.Add<LadderNode>("ladder");
	std::vector<PlainCharacter *> men;
	for (int i = 0; i < 9; ++i)
	{
		men.push_back(&level.Add<PlainCharacter>("man"));
		men[i]->m_pLadderPending = &ladder;
		EXPECT_EQ(ladder.CharacterGetsOn(men[i]), i < 8);
		// The first man is already on, so he is refused even while there are places left.
		EXPECT_FALSE(ladder.CharacterGetsOn(men[0]));
	}
	// Being refused also clears the ninth man's pending ladder. He gets on once a death has freed
	// a place.
	EXPECT_FALSE(men[8]->m_pLadderPending);
	delete men[0];
	EXPECT_TRUE(ladder.CharacterGetsOn(men[8]));

	for (int i = 1; i < 9; ++i)
	{
		// Neither end is ready as long as a single climber is left, so this holds up to the last
		// round.
		EXPECT_FALSE(ladder.TopIsReady() || ladder.BottomIsReady());
		men[i]->m_pLadder = &ladder;
		ladder.CharacterGetsOff(men[i]);
		EXPECT_FALSE(men[i]->m_pLadder);
	}
	EXPECT_TRUE(ladder.BottomIsReady());
}

TEST(Ladder, CarriesItsEndsAndLetsTheEditorDragThem)
{
	EditorScene level;
	auto &ladder = level.Add<LadderNode>("ladder", {100, 0, 10});
	level.Command("ladder.setheight(120); ladder.settop(100, 30); ladder.move(0, 100, 0)");
	// The height counts from the foot, 10 + 120 = 130. The top is set in world coordinates and
	// then carried along by the move, 30 + 100 = 130.
	EXPECT_EQ(ladder.GetTopPoint(), (KRVECTOR3{100, 130, 130}));
	// The height decides which end counts. At z 50 the foot at y 100 does, and 141 is just too
	// far; at z 200 the top at y 130 does, and 165 is only 35 away.
	EXPECT_TRUE(ladder.InRadius({100, 139, 200}, 0) && !ladder.InRadius({100, 141, 50}, 0));
	EXPECT_TRUE(ladder.InRadius({100, 165, 200}, 0) && !ladder.InRadius({100, 165, 50}, 0)); // behind a parapet
	EXPECT_TRUE(ladder.SphereIntersectsNode({{0, 100, 160}, {200, 0, 0}, 0, SWEEP_LADDERS}));
	EXPECT_FALSE(ladder.SphereIntersectsNode({{0, 100, 160}, {200, 0, 0}, 0, SWEEP_SHOT}));

	ASSERT_TRUE(ladder.ClickedOnSubItem({100, 100, 500}, {0, 0, -1}));
	ladder.SubItemDrag({200, 100, 500}, {0, 0, -1});
	// The drag asks for x 200, but the foot stops 40 from the top's x of 100.
	EXPECT_EQ(ladder.GetBottomPoint(), (KRVECTOR3{140, 100, 10}));
	ladder.Stretch({0, -500, 0});
	// Shrinking by far more than the height stops at zero, with the top level with the foot.
	EXPECT_EQ(ladder.GetTopPoint().z, 10);
}

TEST(CoverPoints, FollowTheirMarkersAndAreSavedWithoutGaps)
{
	EditorScene level;
	CoverNode *first = gCoverPointManager->AddCoverPoint({At({0, 0}), {0, 1, 0}, COVER_LEAN_LEFT | COVER_LEAN_RIGHT});
	EXPECT_NEAR(gCoverPointManager->GetCoverPoint(0)->GetConeApex().y, -32.98f, 0.01f);
	const KRVECTOR3 offset = {50, 0, 0};
	// The transform replaces the offset of 50 altogether, so the copy ends at x 70. The quarter
	// turn takes its direction from +y to -x.
	first->Duplicate(nullptr, &offset, nullptr)->SetTransform(RotationZ(PI / 2) * Translation({70, 0, 0}));
	EXPECT_TRUE(first->SphereIntersectsNode({{0, -100, 0}, {0, 200, 0}, 0, SWEEP_PICKABLE}));
	delete first;

	KRStringList elsewhere;
	elsewhere.Append("attic");
	EXPECT_EQ(SaveSection(*gCoverPointManager, &elsewhere), "");
	const std::string stored = SaveSection(*gCoverPointManager);
	// Four heads stand for the section, the capacity, the count and the one point that is left;
	// the contents take 4, 4 and 92 bytes.
	EXPECT_EQ(stored.size(), 4 * CHUNK_HEAD + 4 + 4 + 92);
	EditorScene::Load(*gCoverPointManager, stored.substr(CHUNK_HEAD));
	// Saved without gaps, the copy comes back as number 0, although it was made second.
	const CoverPoint &point = *gCoverPointManager->GetCoverPoint(0);
	EXPECT_EQ(point.position, (KRVECTOR3{70, 0}));
	EXPECT_NEAR(point.direction.x, -1, 0.001f);
	EXPECT_EQ(point.flags, 0xE6u);
	EXPECT_FALSE(gCoverPointManager->GetCoverPoint(1) || gCoverPointManager->GetCoverPoint(-1));
	ExpectSurvivesDamage(stored.substr(CHUNK_HEAD),
	                     [](const std::string &bytes) { EditorScene::Load(*gCoverPointManager, bytes); });
}

TEST(InfoPoints, TheNearestThatCanBeWalkedToIsFound)
{
	EditorScene level;
	// The wall reaches beyond the eastern edge of the space, so the only way round it is past its
	// western end at x -60.
	level.AddSpace({Around({-500, -500}, {500, 500}), Block({-60, 30}, {600, 50})});
	level.AddSpace({Around({-500, -500}, {500, 500})}, 200);
	gObstacleManager->PrepareGraph();
	// In a straight line this is the nearest to the origin, 200 against 250, but no path leads up
	// to it.
	AddInfo({0, 0, 200}, INFO_SEARCH); // upstairs, without stairs
	AddInfo({250, 0}, INFO_SEARCH | INFO_RETREAT)->Stretch({-100, 0, 0});
	AddInfo({300, 100}, INFO_RETREAT); // the way round the wall starts to the west
	const KRVECTOR3 west = {-700, -100, 0};
	AddInfo({300, 0}, INFO_SEARCH | INFO_RETREAT)->Duplicate(nullptr, &west, nullptr);
	const std::string stored = SaveSection(*gInfoPointManager).substr(CHUNK_HEAD);
	EditorScene::Load(*gInfoPointManager, stored);

	const auto point = [](int32_t index) { return gInfoPointManager->GetInfoPoint(index); };
	const auto find = [&](uint32_t types)
	{ return gInfoPointManager->GetClosestInfoPointOfType(types, {}, &level.GetScene(), true); };
	// The stretch by -100 is more than the radius of 20, which stops at zero.
	EXPECT_EQ(point(1)->radius, 0);
	// One matching type is enough: no point has INFO_GUARD, yet the search succeeds.
	EXPECT_EQ(find(INFO_SEARCH | INFO_GUARD), point(1));
	EXPECT_EQ(find(INFO_GUARD), nullptr);
	// A point still counts as busy at the very moment that is set here, and is free again one step
	// later.
	point(1)->busyUntil = gTimeManager->GetGameTime();
	EXPECT_EQ(find(INFO_SEARCH), point(3));
	level.Step();
	EXPECT_EQ(find(INFO_SEARCH), point(1));
	// Point 2 lies to the east, but the walk to it starts westwards, away from the given place. It
	// is preferred to point 4, which is 412 away in a straight line against 316.
	EXPECT_EQ(gInfoPointManager->GetClosestInfoPointAwayFromLocation(INFO_RETREAT, {}, &level.GetScene(), {400, 0}),
	          point(2));
	EXPECT_EQ(gInfoPointManager->GetClosestInfoPointAwayFromLocation(INFO_SEARCH, {}, &level.GetScene(), {400, 0}),
	          point(4));
	ExpectSurvivesDamage(stored, [](const std::string &bytes) { EditorScene::Load(*gInfoPointManager, bytes); });
}

TEST(WayPoints, ForksAreDecidedAndNoLinkOutlivesItsPoint)
{
	EditorScene level;
	PathManager &paths = *gPathManager;
	for (int32_t index = 0; index < 4; ++index)
		paths.AddPoint({index * 100.0f, 0}, &level.GetScene(), index == 3, index == 3);
	ASSERT_TRUE(paths.LinkPathPoints(0, 1) && paths.LinkPathPoints(0, 2));
	EXPECT_EQ(paths.GetNextPathPoint(0).index, 2);
	ASSERT_TRUE(paths.LinkPathPoints(1, 3) && paths.LinkPathPoints(1, 2) && paths.LinkPathPoints(3, 2));
	// This is the link from 3 back to 1, the first one made at 3 and therefore its branch 0. The
	// wait set on the next line must show through this pointer.
	const PathBranch *arrival = paths.GetNextPathPoint(1).arrival;
	paths.GetPathBranch(3, 0)->wait = 2.5f;
	const std::string stored = SaveSection(paths).substr(CHUNK_HEAD);
	// The capacity takes one chunk with a number of 4 bytes. Each of the four points takes 170:
	// 166 for its fields and 4 for its index.
	EXPECT_EQ(stored.size(), CHUNK_HEAD + 4 + 4 * (CHUNK_HEAD + 170));
	// The table has to grow several times here, while the link held above must stay at its
	// address.
	for (int i = 0; i < 100; ++i)
		paths.AddPoint({}, &level.GetScene(), false, false);
	EXPECT_EQ(arrival->wait, 2.5f); // a patrol holds on to it meanwhile

	delete FindHandler<PathNode>("pp3");
	// Slot 3 is used again by another preferred point. If the old link from 1 had survived, the
	// next step would lead there instead of to 2.
	EXPECT_EQ(paths.AddPoint({}, &level.GetScene(), true, false), 3);
	EXPECT_EQ(paths.GetNextPathPoint(1).index, 2);
	EXPECT_EQ(paths.GetPreviousPathPoint(2).index, 1);
	EXPECT_FALSE(paths.GetNextPathPoint(2) || paths.GetNextPathPoint(NO_POINT) || paths.GetNextPathPoint(5000));

	EditorScene::Load(paths, stored);
	EXPECT_EQ(paths.GetNextPathPoint(1).arrival->wait, 2.5f);
	EXPECT_EQ(SaveSection(paths).substr(CHUNK_HEAD), stored);
	ExpectSurvivesDamage(stored,
	                     [&](const std::string &bytes)
	                     {
		                     EditorScene::Load(paths, bytes);
		                     // Two steps are taken so that links from the damaged data are really
		                     // followed.
		                     paths.GetNextPathPoint(paths.GetNextPathPoint(0).index);
	                     });
}

TEST(WayPoints, OlderRecordsGetWhatTheyLack)
{
	EditorScene level;
	EditorScene::Load(*gPathManager, EditorScene::Save(
	                                     [](KRFile &file)
	                                     {
		                                     Chunks chunks = Chunks::Saving(file);
		                                     PlacedPoint point = At({1, 2, 3});
		                                     int32_t onward[] = {1, 1, -1, 0, -1, 0, -1, 0},
		                                             back[] = {0, 0, -1, 0, -1, 0, -1, 0};
		                                     // The capacity has to come first, because a point
		                                     // without a slot is dropped.
		                                     chunks(0xE0001, 2);
		                                     // This record has 117 bytes and the next one, with
		                                     // its marker flag, 118. Neither holds an index, so
		                                     // they become points 0 and 1.
		                                     chunks(0xE0003, SceneOf(point), point.position, false, onward, 1, 0);
		                                     chunks(0xE0003, SceneOf(point), point.position, false, back, 1, 0, false);
	                                     }));
	const PathManager::Step step = gPathManager->GetNextPathPoint(0);
	ASSERT_TRUE(step && step.arrival);
	EXPECT_EQ(step.arrival->action, PathBranch::NO_ACTION);
	// The first record has no flag and gets the default, a marker; the second says that it has
	// none.
	EXPECT_TRUE(gPathManager->CurrentPathPointInfo(0)->hasMarker && !step.point->hasMarker);
}

TEST(Markers, EachTakesItsPointAlongToAnotherPlaceAndScene)
{
	EditorScene level;
	KRSceneContainer &attic = level.AddScene("attic", {-500, -500, 2000}, {500, 500, 2200});
	LayRoad(ROAD_ORDINARY);
	AddInfo({}, INFO_GUARD);
	gCoverPointManager->AddCoverPoint({At({}), {0, 1, 0}, COVER_POP_UP});
	gPathManager->AddPoint({}, &level.GetScene(), true, true);
	DoorwayNode &doorway = level.AddDoor("door", {0, 0});
	doorway.AddTakeDownPoint(1, At({-25, -40}));
	const std::pair<const char *, const PlacedPoint *> CASES[] = {
	    {"cp0", gCoverPointManager->GetCoverPoint(0)},  {"info0", gInfoPointManager->GetInfoPoint(0)},
	    {"pp0", gPathManager->CurrentPathPointInfo(0)}, {"door-stack4", doorway.GetTakeDownStackPoint(4)},
	    {"RP1", gRoadManager->GetRoadPoint(1)},         {"Int1-2", gRoadManager->GetIntersectionPoint(1, 2)}};
	for (KRVECTOR3 place = {10, 20, 2000}; const auto &[name, point] : CASES)
	{
		Node *marker = level.GetLevel().GetNode(name);
		ASSERT_TRUE(marker) << name;
		// Each marker gets a place of its own, from x 20 upwards, so that one which moved
		// another's point would be noticed.
		place.x += 10;
		marker->SetScene(&attic);
		marker->SetPos(place);
		EXPECT_EQ(point->GetScene(), &attic) << name;
		EXPECT_EQ(point->position, place) << name;
	}
}

TEST(Roads, AreMeasuredFromEitherEndAndLeadToTheirIntersections)
{
	EditorScene level;
	LayRoad(ROAD_ORDINARY);
	gCoverPointManager->AddCoverPoint({At({110, -20}), {0, 1, 0}, COVER_POP_UP});
	int32_t transfer = gRoadManager->AddIntersectionPoint(NO_POINT, At({500, 0}), ROAD_TRANSFER);
	gRoadManager->AddIntersectionPoint(transfer, At({500, 100}), ROAD_TRANSFER);
	RoadManager &roads = *gRoadManager;
	// Here the head of the section stays on, unlike with the other managers. The answers below
	// come from what was loaded, not from what was laid.
	EditorScene::Load(roads, SaveSection(roads));

	for (const int32_t end : {0, 2})
	{
		const RoadPosition place = roads.GetClosestRoadPosition(end, {500, 150, 24}).value();
		EXPECT_NEAR(Distance(place.position, {450, 150}), 0, 0.01f);
		// The distance counts from point 0 whichever end is given: 350 for the first leg and 100
		// of the second. Only the direction differs.
		EXPECT_NEAR(place.distance, 450, 0.01f);
		EXPECT_EQ(std::tuple(place.roadPoint, place.roadLength, place.forward), std::tuple(1, 650, end == 0));
	}
	// Offsets are added to 350, the distance of the bend. So -175 gives 175, halfway along the
	// first leg, while -400 and 400 leave the road of 650 and stop at its ends.
	const std::tuple<float, bool, KRVECTOR3> TRACES[] = {{-175, true, {275, 50}},
	                                                     {0, true, {450, 50}},
	                                                     {150, true, {450, 200}},
	                                                     {-400, false, {100, 50}},
	                                                     {400, false, {450, 350}}};
	for (const auto &[offset, onRoad, expected] : TRACES)
	{
		KRVECTOR3 place;
		EXPECT_EQ(roads.TraceBackPosition(1, 350, offset, place), onRoad) << offset;
		EXPECT_EQ(place, expected) << offset;
	}

	// An intersection reaches from 16 below its points to 84 above them, both limits excluded.
	for (const auto &[height, intersection] : {std::pair(83.9f, 1), {84, NO_POINT}, {-15.9f, 1}, {-16, NO_POINT}})
		EXPECT_EQ(roads.IsInIntersection({450, 400, height}), intersection) << height;
	EXPECT_EQ(roads.GetClosestIntersectionPointIndex(0, {120, 70, 30}), 1);
	EXPECT_EQ(roads.GetRoadIntersection(roads.GetIntersectionPointRoadIndex(1, 4)), 1);
	// The cover point stands about 22 from corner 0 and is found for that corner only.
	EXPECT_EQ(roads.GetIntersectionPointCoverIndex(0, 0), 0);
	EXPECT_EQ(roads.GetIntersectionPointCoverIndex(0, 1), NO_POINT);
	// No road was attached to the transfer, yet its second point leads to road point 1, the bend
	// beside it.
	EXPECT_EQ(roads.GetIntersectionPointRoadIndex(transfer, 1), 1);
	EXPECT_EQ(roads.GetIntersectionPointRoadType(0, 6), ROAD_NONE);
}

TEST(Roads, StairsAreSavedUpwardsAndMarkersTakeTheirRoadsWithThem)
{
	EditorScene level;
	LayRoad(ROAD_STAIRS, 100);
	// Saving is called for its side effect: the road was laid downhill from height 100 and is
	// turned round, so that it now runs from 2 over 1 to 0.
	SaveSection(*gRoadManager);
	EXPECT_EQ(gRoadManager->GetRoadPoint(2)->next, 1);
	// This would close the road into a ring and must be refused.
	gRoadManager->SetNextRoad(0, 2);
	EXPECT_EQ(gRoadManager->GetRoadPoint(0)->next, NO_POINT);

	delete level.GetLevel().GetNode("Int1-2");
	// The corners after the deleted one go with it, which leaves 2 of 6. Corner 4 held the road,
	// so its points vanish, and the other intersection loses its link as well.
	EXPECT_EQ(gRoadManager->GetIntersection(1)->count, 2);
	EXPECT_FALSE(gRoadManager->GetRoadPoint(1));
	EXPECT_EQ(gRoadManager->GetIntersectionPointRoadIndex(0, 0), NO_POINT);
}

TEST(Roads, EveryWalkEndsWhateverTheFileSays)
{
	EditorScene level;
	LayRoad(ROAD_ORDINARY);
	std::string stored = SaveSection(*gRoadManager);
	const auto loadAndWalk = [](const std::string &bytes)
	{
		EditorScene::Load(*gRoadManager, bytes);
		KRVECTOR3 place;
		gRoadManager->GetClosestRoadPosition(2, {});
		// The distance is far longer than the road, so on a ring this would go round for a very
		// long time if nothing stopped it.
		gRoadManager->TraceBackPosition(0, 1e9f, 0, place);
		gRoadManager->GetClosestIntersectionPointIndex(gRoadManager->IsInIntersection({50, 50}), {});
	};
	ExpectSurvivesDamage(stored, loadAndWalk);

	stored.replace(stored.size() - 8, 4, 4, '\0'); // the last point leads to the first
	// The ring is reported in a single line, and the walks must still come to an end.
	EXPECT_EQ(std::ranges::count(CatchComplaints([&] { loadAndWalk(stored); }), '\n'), 1);
}
