// Paths among 200 turned boxes on a floor of 100 m by 100 m: ours beside those of Detour, a navigation mesh library,
// with the same clearance and between the same places. Each is asked for all corners of the path, from two bare
// positions.

#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/navigation/ObstacleSpace.h"
#include "game/ai/navigation/tests/FloorPlans.h"

#include "engine/scene/level/Environment.h"

#include <benchmark/benchmark.h>
#include <recastnavigation/DetourNavMeshBuilder.h>
#include <recastnavigation/DetourNavMeshQuery.h>
#include <recastnavigation/Recast.h>

namespace
{
constexpr float SIDE = 100 * UNITS_PER_METRE;
// Detour's side can keep its distance only in whole cells, so the clearance is a multiple of the
// cell: 24 / 12 = 2.
constexpr float CELL = 12, CLEARANCE = 2 * CELL;
constexpr int BOXES = 200, JOURNEYS = 4000;
constexpr int MOST_POLYGONS = 1024;

using Place = std::array<float, 3>; // Detour's: y is up

Place ToPlace(KRVECTOR3 point)
{
	// The game's y becomes Detour's z, and the flat floor lies at height 0.
	return {point.x, 0, point.y};
}

std::vector<Outline> MakeBoxes()
{
	Dice dice(12345);
	std::vector<Outline> boxes(BOXES);
	for (Outline &box : boxes)
	{
		// However it is turned, a box stays on the floor: with half sides of 100 its corners are
		// 141 from the middle, which is at least 200 from each side. The rest leaves room for the
		// clearance.
		const KRVECTOR3 middle = dice.Within({200, 200}, {SIDE - 200, SIDE - 200}),
		                half = dice.Within({20, 20}, {100, 100});
		box = Transformed(Block(-half, half), RotationZ(dice.Between(0, PI)) * Translation(middle));
	}
	return boxes;
}

class Ours
{
public:
	explicit Ours(const std::vector<Outline> &boxes)
	{
		gEditor = true;
		m_pSpace = m_Manager.GetSpace(m_Manager.CreateNewObstacleSpace("field"));
		// The edge is drawn in by the clearance because the erosion in Detour's mesh takes the
		// same strip from the rim of its floor.
		m_pSpace->AddObstacle(std::make_unique<Obstacle>(
		    "edge", Around({CLEARANCE, CLEARANCE}, {SIDE - CLEARANCE, SIDE - CLEARANCE}), 0));
		for (const Outline &box : boxes)
			m_pSpace->AddObstacle(std::make_unique<Obstacle>("box", Inflate(box), 0));
		m_Manager.PrepareGraph();
	}

	bool IsFree(KRVECTOR3 point) const { return !m_pSpace->PointInsideAnyObstacle(point); }

	float FindPath(KRVECTOR3 from, KRVECTOR3 to) // its length, or 0
	{
		AStarPathPoint next;
		int32_t index = NO_PATH_INDEX;
		if (!m_Manager.GetPathAroundObstacles(next, from, to, 0, 0, 0, &index))
			return 0;
		float length = 0;
		// The points are stored from the goal backwards, hence the countdown. Each round adds the
		// stretch from the old position to the point and goes on from there; the stretch to the
		// goal follows below. If the index is still NO_PATH_INDEX, the way is straight and only
		// that last stretch counts.
		for (int32_t i = index == NO_PATH_INDEX ? 0 : m_Manager.CopyLastPath(m_aPoints); i-- > 0;)
			length += Length(Flat(std::exchange(from, m_aPoints[i].position) - m_aPoints[i].position));
		return length + Length(Flat(to - from));
	}

private:
	// With its corners cut off at the clearance, since Detour's are round
	static Outline Inflate(const Outline &box)
	{
		Outline wider;
		for (size_t side = 0; side < box.size(); ++side)
		{
			// Each side moves out by 24 and grows at both ends by 24 * tan(22.5 degrees), about
			// 9.9. At a right-angled corner the cut between two neighbours is then 24 from the
			// corner too, and four corners become eight. The outline must run with its outside on
			// the right.
			const OutlineEdge edge = GetEdge(box, side);
			const KRVECTOR3 out = RightOf(edge) * CLEARANCE,
			                along = Normalized(edge.to - edge.from) * (CLEARANCE * std::tan(PI / 8));
			wider.insert(wider.end(), {edge.from + out - along, edge.to + out + along});
		}
		return wider;
	}

	ObstacleManager m_Manager;
	ObstacleSpace *m_pSpace;
	AStarPathPoint m_aPoints[ObstacleManager::MAX_PATH_POINTS];
};

class Detour
{
public:
	explicit Detour(const std::vector<Outline> &boxes)
	{
		constexpr int HEIGHT = 10, CLIMB = 4; // in cells
		constexpr float CELL_HEIGHT = 8;
		const float floor[] = {0, 0, 0, 0, 0, SIDE, SIDE, 0, SIDE, SIDE, 0, 0}, low[] = {0, 0, 0},
		            high[] = {SIDE, 0, SIDE};
		const int triangles[] = {0, 1, 2, 0, 2, 3}, cells = int(SIDE / CELL + 0.5f);
		const unsigned char areas[] = {RC_WALKABLE_AREA, RC_WALKABLE_AREA};

		rcContext context(false);
		rcHeightfield solid;
		rcCompactHeightfield ground;
		rcContourSet contours;
		rcPolyMesh mesh;
		rcCreateHeightfield(&context, solid, cells, cells, low, high, CELL, CELL_HEIGHT);
		rcRasterizeTriangles(&context, floor, 4, triangles, areas, 2, solid, CLIMB);
		rcBuildCompactHeightfield(&context, HEIGHT, CLIMB, solid, ground);
		for (const Outline &box : boxes)
		{
			// The boxes go in at their true size and before the erosion, which then takes the
			// clearance from them and from the rim alike.
			const Place corners[] = {ToPlace(box[0]), ToPlace(box[1]), ToPlace(box[2]), ToPlace(box[3])};
			rcMarkConvexPolyArea(&context, corners[0].data(), 4, -40, 120, RC_NULL_AREA, ground);
		}
		rcErodeWalkableArea(&context, int(CLEARANCE / CELL), ground);
		rcBuildDistanceField(&context, ground);
		rcBuildRegions(&context, ground, 0, 64, 400);
		rcBuildContours(&context, ground, 1.3f, 40, contours);
		rcBuildPolyMesh(&context, contours, DT_VERTS_PER_POLYGON, mesh);
		// A default dtQueryFilter passes only polygons with a flag set, and Recast leaves them at
		// 0: without this no path would be found.
		std::fill_n(mesh.flags, mesh.npolys, 1);

		dtNavMeshCreateParams tile{};
		tile.verts = mesh.verts;
		tile.vertCount = mesh.nverts;
		tile.polys = mesh.polys;
		tile.polyAreas = mesh.areas;
		tile.polyFlags = mesh.flags;
		tile.polyCount = mesh.npolys;
		tile.nvp = mesh.nvp;
		rcVcopy(tile.bmin, mesh.bmin);
		rcVcopy(tile.bmax, mesh.bmax);
		tile.cs = CELL;
		tile.ch = CELL_HEIGHT;
		tile.buildBvTree = true;
		unsigned char *data = nullptr;
		int size = 0;
		dtCreateNavMeshData(&tile, &data, &size);
		m_Mesh.init(data, size, DT_TILE_FREE_DATA);
		// The query keeps the address of m_Mesh, so this object must stay where it was built.
		m_Query.init(&m_Mesh, 2 * MOST_POLYGONS);
	}

	float FindPath(KRVECTOR3 from, KRVECTOR3 to) // its length, or 0
	{
		const Place start = ToPlace(from), end = ToPlace(to), reach = {1, 80, 1};
		dtPolyRef first = 0, last = 0, polygons[MOST_POLYGONS];
		Place corners[256];
		int polygonCount = 0, cornerCount = 0;
		// corners[0] merely takes the nearest point, which is not read. With a reach of 1
		// sideways, a place too near a box finds no polygon; its reference stays 0 and findPath
		// fails.
		m_Query.findNearestPoly(start.data(), reach.data(), &m_Filter, &first, corners[0].data());
		m_Query.findNearestPoly(end.data(), reach.data(), &m_Filter, &last, corners[0].data());
		// A path that stops short of the goal is also a success, but with DT_PARTIAL_RESULT added.
		// Comparing the whole status makes it count as none.
		if (m_Query.findPath(first, last, start.data(), end.data(), &m_Filter, polygons, &polygonCount,
		                     MOST_POLYGONS) != DT_SUCCESS)
			return 0;
		m_Query.findStraightPath(start.data(), end.data(), polygons, polygonCount, corners[0].data(), nullptr, nullptr,
		                         &cornerCount, 256);
		float length = 0;
		for (int i = 1; i < cornerCount; ++i)
			length += std::hypot(corners[i][0] - corners[i - 1][0], corners[i][2] - corners[i - 1][2]);
		return length;
	}

private:
	dtNavMesh m_Mesh;
	dtNavMeshQuery m_Query;
	dtQueryFilter m_Filter;
};

struct Field
{
	Field()
	{
		// Pairs are drawn until 4000 are found that both can join, so both averages are taken over
		// the same journeys.
		for (Dice dice(1); journeys.size() < JOURNEYS;)
		{
			const KRVECTOR3 from = dice.Within({}, {SIDE, SIDE}), to = dice.Within({}, {SIDE, SIDE});
			if (ours.IsFree(from) && ours.IsFree(to) && ours.FindPath(from, to) > 0 && detour.FindPath(from, to) > 0)
				journeys.push_back({from, to});
		}
	}

	// Members are built in this order, and both finders read the boxes, so these must come first.
	std::vector<Outline> boxes = MakeBoxes();
	Ours ours{boxes};
	Detour detour{boxes};
	std::vector<OutlineEdge> journeys; // that both can make
};

Field &GetField()
{
	static Field field;
	return field;
}

template <class Finder>
void FindPaths(benchmark::State &state, Finder Field::*finder)
{
	Field &field = GetField();
	double length = 0;
	// A batch counts as 4000 iterations, so the time shown is that of one path, and whole rounds
	// give each journey the same weight. The field is built before the clock starts.
	while (state.KeepRunningBatch(JOURNEYS))
		for (const auto &[from, to] : field.journeys)
			length += (field.*finder).FindPath(from, to);
	state.counters["metres"] = length / UNITS_PER_METRE / state.iterations();
}
BENCHMARK_CAPTURE(FindPaths, Ours, &Field::ours)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(FindPaths, Detour, &Field::detour)->Unit(benchmark::kMicrosecond);
} // namespace

BENCHMARK_MAIN();
