#include "engine/files/GltfFile.h"
#include "engine/scene/nodes/LadderNode.h"
#include "game/ai/navigation/ObstacleSpace.h"
#include "game/ai/places/DoorwayNode.h"
#include "tests/Damage.h"
#include "tests/EditorScene.h"

#include <cfloat>
#include <iterator>
#include <tuple>

namespace
{
using Path = std::vector<AStarPathPoint>;

std::string SaveNavigation()
{
	return EditorScene::Save([](KRFile &file) { gObstacleManager->SaveScenario(file, nullptr); });
}

// Dijkstra's algorithm over all corners, with every line tested against every edge. It knows no spaces and no nodes.
class SlowSearch
{
public:
	void AddWall(const Outline &outline)
	{
		m_Walls.push_back(outline);
		for (size_t i = 0; i < outline.size(); ++i)
		{
			m_Edges.push_back(GetEdge(outline, i));
			const KRVECTOR3 outwards = RightOf(m_Edges.back()) + RightOf(GetEdge(outline, (i + 1) % outline.size()));
			m_Corners.push_back(m_Edges.back().to + outwards * 0.05f);
		}
	}

	bool IsFree(KRVECTOR3 point) const { return CountAround(m_Walls, point) == 0; }

	// Paths run along the outlines, and may cut them by less than a unit.
	bool IsWalkable(KRVECTOR3 from, KRVECTOR3 to) const
	{
		for (float way = 0; way < Distance(from, to); way += 3)
		{
			const KRVECTOR3 point = Flat(from + Normalized(to - from) * way);
			const auto isNear = [&](const OutlineEdge &edge)
			{ return Distance(ClosestPointOnEdge(edge, point), point) < 1; };
			if (!IsFree(point) && std::ranges::none_of(m_Edges, isNear))
				return false;
		}
		return true;
	}

	// To each of the places; FLT_MAX where there is no way
	std::vector<float> Measure(KRVECTOR3 from, std::vector<KRVECTOR3> places) const
	{
		const size_t count = places.size();
		std::ranges::copy_if(m_Corners, std::back_inserter(places), [&](KRVECTOR3 corner) { return IsFree(corner); });
		places.push_back(from);
		std::vector<float> way(places.size(), FLT_MAX);
		std::vector<bool> done(places.size());
		way.back() = 0;
		for (size_t at = places.size() - 1; at < places.size();)
		{
			done[at] = true;
			size_t nearest = places.size();
			for (size_t next = 0; next < places.size(); ++next)
			{
				const float length = way[at] + Distance(places[at], places[next]);
				const auto blocks = [&](const OutlineEdge &edge)
				{ return SegmentsMeet(places[at], places[next], edge); };
				if (length < way[next] && std::ranges::none_of(m_Edges, blocks))
					way[next] = length;
				if (!done[next] && way[next] < (nearest < places.size() ? way[nearest] : FLT_MAX))
					nearest = next;
			}
			at = nearest;
		}
		way.resize(count);
		return way;
	}

private:
	std::vector<Outline> m_Walls;
	std::vector<OutlineEdge> m_Edges;
	std::vector<KRVECTOR3> m_Corners;
};

// Three yards in a row, full of boxes. The first two share a scene and have two doors between them; the third has a
// scene of its own, behind a door and a wide gate with a door. Chance locks them.
struct Yards
{
	static constexpr float DEPTH = 700, FIRST_WALL = 600, SECOND_WALL = 1200, WIDTH = 1800, HALF_WALL = 23;
	static constexpr KRVECTOR3 SILLS[] = {{FIRST_WALL, 150}, {FIRST_WALL, 500}, {SECOND_WALL, 150}, {SECOND_WALL, 500}};

	Yards(EditorScene &level, uint32_t seed) : dice(seed)
	{
		KRSceneContainer &east = level.AddScene("east", {SECOND_WALL, 0, 0}, {WIDTH, DEPTH, 100});
		level.AddDoorway(level.GetScene(), east, {SECOND_WALL, 126, 0}, {SECOND_WALL, 174, 84});
		level.AddDoorway(level.GetScene(), east, {SECOND_WALL, 440, 0}, {SECOND_WALL, 560, 84});
		std::vector<Outline> walls;
		for (const auto &[x, gate] : {std::pair(FIRST_WALL, 8.0f), std::pair(SECOND_WALL, 44.0f)})
			for (const auto &[from, to] : {std::pair(-50.0f, 142.0f), {158, 500 - gate}, {500 + gate, DEPTH + 50}})
				walls.push_back(Block({x - HALF_WALL, from}, {x + HALF_WALL, to}));
		while (walls.size() < 22)
			walls.push_back(PickBox());

		const auto within = [&](float left, float right)
		{
			std::vector<Outline> outlines = {Around({left, 0}, {right, DEPTH})};
			std::ranges::copy(walls, std::back_inserter(outlines));
			return outlines;
		};
		level.AddSpace(within(0, SECOND_WALL + 12));
		level.AddSpace(within(SECOND_WALL - 12, WIDTH), 0, &east);
		for (const KRVECTOR3 &sill : SILLS)
		{
			const float width = &sill == &SILLS[3] ? 120 : 48;
			DoorwayNode &door = level.AddDoor(("door" + std::to_string(&sill - SILLS)).c_str(), sill, width);
			EXPECT_TRUE(door.InitializeAStarNodes());
			door.OpenOrCloseDoor(dice.Between(0, 1) < 0.25f);
			level.Run(0.3f);
			door.SetLocked(dice.Between(0, 1) < 0.6f);
			if (door.IsLocked() && door.IsShut())
				walls.push_back(Block(sill - KRVECTOR3{3, width / 2}, sill + KRVECTOR3{3, width / 2}));
		}
		for (const Outline &wall : walls)
			slow.AddWall(wall);
		for (const auto &[low, high] : {OutlineEdge{{-99, -99}, {0, DEPTH + 99}},
		                                {{WIDTH, -99}, {WIDTH + 99, DEPTH + 99}},
		                                {{-99, -99}, {WIDTH + 99, 0}},
		                                {{-99, DEPTH}, {WIDTH + 99, DEPTH + 99}}})
			slow.AddWall(Block(low, high));
	}

	Outline PickBox() // which leaves the doors free
	{
		for (;;)
		{
			const Outline box = dice.TurnedBlock({0, 0}, {WIDTH, DEPTH});
			const Obstacle thing("", box, 0);
			if (std::ranges::none_of(SILLS, [&](KRVECTOR3 sill)
			                         { return Distance(sill, thing.GetCentre()) < thing.GetRadius() + 50; }))
				return box;
		}
	}

	KRVECTOR3 PickPlace() // from which no path has to step aside first
	{
		for (;;)
		{
			const KRVECTOR3 place = dice.Within({0, 0}, {WIDTH, DEPTH});
			if (slow.IsFree(place) && std::abs(place.x - FIRST_WALL) > 36 && std::abs(place.x - SECOND_WALL) > 36)
				return place;
		}
	}

	static Path Find(KRVECTOR3 from, KRVECTOR3 to)
	{
		return FindPath(from, from.x > SECOND_WALL, to, to.x > SECOND_WALL);
	}

	struct Journey
	{
		KRVECTOR3 from, to;
		float length; // 0 where there is no way
	};

	// Fifteen from each start, each as the slow search has it
	std::vector<Journey> Travel(int starts)
	{
		std::vector<Journey> journeys;
		while (starts-- > 0)
		{
			const KRVECTOR3 from = PickPlace();
			std::vector<KRVECTOR3> places(15);
			std::ranges::generate(places, [&] { return PickPlace(); });
			const std::vector<float> shortest = slow.Measure(from, places);
			for (size_t i = 0; i < places.size(); ++i)
			{
				const Path path = Find(from, places[i]);
				journeys.push_back({from, places[i], GetLength(path)});
				EXPECT_EQ(path.empty(), shortest[i] == FLT_MAX);
				if (path.empty() || shortest[i] == FLT_MAX)
					continue;
				for (size_t leg = 1; leg < path.size(); ++leg)
					EXPECT_TRUE(slow.IsWalkable(Flat(path[leg - 1].position), Flat(path[leg].position)));
				const bool byDoor = std::ranges::count(path, PathPointKind::Door, &AStarPathPoint::kind) > 0 ||
				                    path[0].space != path.back().space;
				EXPECT_NEAR(GetLength(path), shortest[i], byDoor ? 110 : 3); // a door is passed through its middle
			}
		}
		return journeys;
	}

	static void Repeat(const std::vector<Journey> &journeys)
	{
		for (const auto &[from, to, length] : journeys)
			ASSERT_NEAR(GetLength(Find(from, to)), length, 0.01f);
	}

	Dice dice;
	SlowSearch slow;
};

Path Kinds(const Path &path, PathPointKind kind)
{
	Path points;
	std::ranges::copy_if(path, std::back_inserter(points),
	                     [&](const AStarPathPoint &point) { return point.kind == kind; });
	return points;
}
} // namespace

TEST(PathFinding, AgreesWithASlowSearchAndIsTheSameAfterSavingAndLoading)
{
	size_t found = 0, refused = 0;
	for (uint32_t seed = 0; seed < 12; ++seed)
	{
		SCOPED_TRACE(seed);
		EditorScene level;
		Yards yards(level, seed);
		const std::string stored = SaveNavigation();
		const std::vector<Yards::Journey> journeys = yards.Travel(3);
		const size_t none = std::ranges::count(journeys, 0, &Yards::Journey::length);
		refused += none;
		found += journeys.size() - none;

		EditorScene::Load(*gObstacleManager, stored);
		Yards::Repeat(journeys);
		gEditor = false;
		level.Command("obs.calc()");
		Yards::Repeat(journeys);
	}
	EXPECT_GT(found, 200u);
	EXPECT_GT(refused, 50u);
}

TEST(PathFinding, LeadsRoundThingsForAsLongAsTheyStandThere)
{
	for (uint32_t seed = 0; seed < 6; ++seed)
	{
		SCOPED_TRACE(seed);
		EditorScene level;
		Yards yards(level, seed);
		gObstacleManager->PrepareGraph();
		const std::vector<Yards::Journey> before = yards.Travel(2);
		const SlowSearch bare = yards.slow;
		std::vector<Node *> things;
		for (int i = 0; i < 4; ++i)
		{
			const Outline footprint = yards.PickBox();
			yards.slow.AddWall(footprint);
			gObstacleManager->AddThing(*things.emplace_back(&level.Add<BoneNode>("thing")), footprint);
		}
		const std::vector<Yards::Journey> among = yards.Travel(2);
		level.Command("obs.calc()");
		Yards::Repeat(among);

		yards.slow = bare;
		for (const int gone : {1, 0, 3, 2})
			gObstacleManager->RemoveThing(*things[gone]);
		Yards::Repeat(before);
	}
}

TEST(PathFinding, MovesItsEndsOutOfWhatBlocksThem)
{
	EditorScene level;
	const int32_t plain = level.AddSpace({Around({0, 0}, {400, 400})});
	const int32_t bent = level.AddSpace({{{0, 0}, {0, 400}, {100, 400}, {100, 100}, {400, 100}, {400, 0}}}, 200);
	const int32_t furnished = level.AddSpace({Around({0, 0}, {400, 400}), Block({100, 100}, {200, 200})}, 400);
	gObstacleManager->PrepareGraph();

	const struct
	{
		const char *what;
		int32_t space;
		KRVECTOR3 from, to;
		std::vector<KRVECTOR3> points;
	} CASES[] = {
	    {"straight", plain, {50, 50}, {300, 300}, {{300, 300, 5}}},
	    {"into the wall", plain, {50, 50}, {450, 300}, {{396, 300, 5}}},
	    {"out of the wall of a room without corners", plain, {-2, 50}, {300, 300}, {{4, 50, 5}, {300, 300, 5}}},
	    {"round the only corner", bent, {50, 350}, {350, 50}, {{100, 100, 205}, {350, 50, 205}}},
	    {"into a block", furnished, {50, 130}, {190, 130}, {{100, 100, 405}, {200, 100, 405}, {204, 130, 405}}},
	    {"from the edge of a block", furnished, {100, 150}, {20, 150}, {{96, 150, 405}, {20, 150, 405}}},
	};
	for (const char *near : {"obs.near(0)", "obs.near(1)"})
		for (const auto &each : CASES)
		{
			level.Command(near);
			std::vector<KRVECTOR3> points;
			for (const AStarPathPoint &point : FindPath(each.from, each.space, each.to, each.space))
				points.push_back(point.position);
			ASSERT_FALSE(points.empty()) << each.what << " " << near;
			EXPECT_EQ(std::vector(points.begin() + 1, points.end()), each.points) << each.what << " " << near;
		}
	// A vehicle on the block: its outline is the nearest, and leads no way out.
	gObstacleManager->AddThing(level.Add<BoneNode>("thing"), Block({130, 130}, {170, 170}));
	EXPECT_FALSE(FindPath({127, 150}, furnished, {20, 150}, furnished).empty());

	EXPECT_TRUE(FindPath({50, 50}, plain, {50, 50}, bent).empty());
	EXPECT_TRUE(FindPath({50, 50}, NO_SPACE, {50, 50}, plain).empty());
	EXPECT_TRUE(FindPath({50, 50}, plain, {50, 50}, 77).empty());
}

TEST(PathFinding, KeepsTheLastThreePathsAndCutsALongOneAtItsFarEnd)
{
	EditorScene level;
	std::vector<Outline> slalom = {Around({0, 0}, {4100, 300})};
	for (int gate = 1; gate <= 40; ++gate)
		slalom.push_back(
		    Block({gate * 100.0f, gate % 2 ? -50.0f : 100}, {gate * 100.0f + 20, gate % 2 ? 200.0f : 350}));
	const int32_t space = level.AddSpace(slalom);
	gObstacleManager->PrepareGraph();
	EXPECT_NEAR(GetLength(FindPath({50, 50}, space, {4050, 250}, space)), 40 * 20 + 39 * 128.06f + 158.1f + 153, 10);

	AStarPathPoint next, copied[ObstacleManager::MAX_PATH_POINTS];
	const auto ask = [&](int32_t &index)
	{
		KRVECTOR3 destination = {150, 50};
		EXPECT_TRUE(gObstacleManager->GetPathAroundObstacles(next, {50, 50}, destination, space, space, 0, &index));
		return next.position;
	};
	int32_t mine = NO_PATH_INDEX;
	const KRVECTOR3 first = ask(mine);
	ASSERT_EQ(gObstacleManager->CopyLastPath(copied), 3);
	EXPECT_EQ(copied[2].position, first);
	for (int32_t others[] = {NO_PATH_INDEX, NO_PATH_INDEX}; int32_t & index : others)
		ask(index);
	EXPECT_EQ(ask(mine), copied[1].position);
	int32_t third = NO_PATH_INDEX;
	ask(third);
	EXPECT_EQ(ask(mine), first); // planned anew
}

TEST(PathFinding, FlanksAndShutDoorsChangeTheWay)
{
	EditorScene level;
	const int32_t space =
	    level.AddSpace({Around({-900, -900}, {900, 900}), Block({-20, -700}, {20, -8}), Block({-20, 8}, {20, 100}),
	                    Block({-500, 400}, {-450, 450}), Block({500, 400}, {550, 450})});
	DoorwayNode &door = level.AddDoor("door", {0, 0});
	door.InitializeAStarNodes();
	gObstacleManager->PrepareGraph();
	const auto find = [&](uint32_t flags) { return FindPath({-300, 0}, space, {300, 0}, space, flags); };

	EXPECT_EQ(Kinds(find(0), PathPointKind::Door).at(1).owner.Get(), &door);
	EXPECT_TRUE(Kinds(find(PATH_AVOID_SHUT_DOORS), PathPointKind::Door).empty());
	EXPECT_EQ(FindPath({0, 0}, space, {300, 0}, space).at(1).position.y, 0); // from the door's very line
	EXPECT_EQ(Flat(FindPath({-300, 0}, space, {10, 0}, space).back().position), (KRVECTOR3{35, 0}));

	door.SetImpassable();
	EXPECT_GT(GetLength(find(0)), 620);
	EXPECT_EQ(gObstacleManager->GetNearestVisitedAStarPathPoint({-10, 90}).position, (KRVECTOR3{-20, 100}));

	gObstacleManager->SetFlankPoint({-300, -20});
	const Path flanking = find(PATH_FLANK);
	ASSERT_EQ(flanking.size(), 3u);
	EXPECT_GT(Length(flanking[1].position), 500); // far out, and no farther than to where he sees the destination
}

TEST(PathFinding, StoreysAreJoinedByLaddersLinksAndThePortalOfTheNearestHeight)
{
	EditorScene level;
	KRSceneContainer &house = level.AddScene("house", {0, 0, 0}, {400, 400, 900});
	level.AddDoorway(level.GetScene(), house, {0, 100, 0}, {0, 300, 800});
	const std::vector<Outline> storey = {Around({-12, 0}, {400, 400})};
	const int32_t attic = level.AddSpace(storey, 600, &house), upper = level.AddSpace(storey, 300, &house);
	const int32_t ground = level.AddSpace(storey, 0, &house), street = level.AddSpace({Around({-400, 0}, {12, 400})});
	auto &ladder = level.Add<LadderNode>("ladder", {350, 350, 0}, &house);
	level.Command("ladder.setheight(300); ladder.settop(380, 350); ladder.setbottom(320, 350)");
	level.Step();
	gObstacleManager->PrepareGraph();
	EXPECT_TRUE(gObstacleManager->SpaceAdjacentToSpace(street, ground, true, true));
	EXPECT_TRUE(gObstacleManager->SpaceAdjacentByLadder(upper, ground));
	EXPECT_FALSE(gObstacleManager->SpaceAdjacentToSpace(upper, ground, true, false));
	EXPECT_FALSE(gObstacleManager->SpaceReachableFromSpace(street, attic));

	const int32_t link = gObstacleManager->AddObstacleLinkPair(house, {50, 50, 300}, 600);
	level.Command("olp0.pos(60, 70, 300)");
	EXPECT_EQ(gObstacleManager->GetObstacleLinkPoint(link + 1), (KRVECTOR3{60, 70, 600}));
	SaveNavigation();
	const std::string stored = SaveNavigation();
	EXPECT_EQ(SaveNavigation(), stored); // the link's nodes are not added twice
	const Path path = FindPath({-300, 200}, street, {300, 50}, attic);
	const Path climb = Kinds(path, PathPointKind::Ladder);
	ASSERT_EQ(climb.size(), 2u);
	EXPECT_EQ(climb[0].owner.Get(), &ladder);
	EXPECT_EQ(climb[1].position, (KRVECTOR3{380, 350, 305}));
	EXPECT_EQ(path.end()[-2].position, (KRVECTOR3{60, 70, 605}));

	const Path inside = FindPath({-100, 270}, street, {100, 290}, ground);
	ASSERT_EQ(inside.size(), 3u);
	EXPECT_EQ(inside[1].position, (KRVECTOR3{0, 280, 5}));
	EXPECT_EQ(inside[1].space, ground);

	delete FindHandler<Node>("olp1");
	gObstacleManager->PrepareGraph();
	EXPECT_FALSE(gObstacleManager->SpaceReachableFromSpace(street, attic));
}

TEST(PathFinding, TheEditorGetsItsLinksBackWithTheirMarkers)
{
	EditorScene level;
	const int32_t ground = level.AddSpace({Around({0, 0}, {400, 400})});
	const int32_t upper = level.AddSpace({Around({0, 0}, {400, 400})}, 300);
	for (const float x : {50, 150})
		gObstacleManager->AddObstacleLinkPair(level.GetScene(), {x, 50, 0}, 300);
	for (const char *end : {"olp0", "olp1"})
		delete FindHandler<Node>(end);
	const std::string stored = SaveNavigation();
	for (const char *end : {"olp2", "olp3"})
		delete FindHandler<Node>(end);

	KRFile file;
	file.Open(stored.data(), stored.size(), "rb", "test.scn");
	gObstacleManager->LoadScenario(file);
	EXPECT_FALSE(FindHandler<Node>("olp0"));
	ASSERT_TRUE(FindHandler<Node>("olp3"));
	EXPECT_EQ(FindHandler<Node>("olp3")->GetPos(), (KRVECTOR3{150, 50, 300}));
	gObstacleManager->PrepareGraph();
	EXPECT_TRUE(gObstacleManager->SpaceReachableFromSpace(ground, upper));
}

TEST(PathFinding, DamagedNavigationIsDroppedWholeWithOneLine)
{
	EditorScene level;
	level.AddSpace({Around({-300, -300}, {300, 300}), Block({-20, -350}, {20, -8}), Block({-20, 8}, {20, 200})});
	level.AddDoor("door", {0, 0}).InitializeAStarNodes();
	const std::string stored = SaveNavigation();

	const std::string complaints =
	    CatchComplaints([&] { EditorScene::Load(*gObstacleManager, stored.substr(0, stored.size() / 2)); });
	EXPECT_EQ(std::ranges::count(complaints, '\n'), 1);
	EXPECT_FALSE(gObstacleManager->GetSpace(0));

	ExpectSurvivesDamage(
	    stored,
	    [&](const std::string &bytes)
	    {
		    EditorScene::Load(*gObstacleManager, bytes);
		    AStarPathPoint next;
		    for (KRVECTOR3 destination : {KRVECTOR3{200, -200}, {0, 100}})
			    std::ignore = gObstacleManager->GetPathAroundObstacles(next, {-200, -200}, destination, 0, 0);
	    });
}

TEST(PathFinding, AModellersSheetBecomesObstacles)
{
	// Five by five squares, of which the middle three by three are cut out but for the very middle one
	GltfPrimitive sheet;
	for (uint32_t corner = 0; corner < 36; ++corner)
		sheet.positions.push_back({corner % 6 * 80.0f, corner / 6 * 80.0f, 40});
	for (uint32_t y = 0; y < 5; ++y)
		for (uint32_t x = 0, at = y * 6; x < 5; ++x, ++at)
			if (x % 4 == 0 || y % 4 == 0 || (x == 2 && y == 2))
				sheet.indices.insert(sheet.indices.end(), {at, at + 1, at + 7, at, at + 7, at + 6});
	EditorScene level;
	level.PutAsset("msb", "plan", GltfFile{{sheet}}.Write());

	gEditor = false;
	EXPECT_FALSE(level.GetScene().LoadObstacleRSRC("plan"));
	gEditor = true;
	ASSERT_TRUE(level.GetScene().LoadObstacleRSRC("plan"));
	gObstacleManager->PrepareGraph();
	const ObstacleSpace &space = *gObstacleManager->GetSpace(level.GetScene().GetObstacleSpaceID({100, 100, 40}));
	EXPECT_EQ(space.GetObstacles().size(), 2u);
	EXPECT_FLOAT_EQ(space.GetFloorHeight(), 40);
	EXPECT_NEAR(GetLength(FindPath({120, 200}, space.GetID(), {280, 200}, space.GetID())), 80 + 2 * 56.57f, 0.1f);
}
