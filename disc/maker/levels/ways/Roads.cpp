/*
 * Lays the intersections and the roads between them. Each side of an intersection is a mouth with
 * two points, and each road becomes two parallel files that are attached to the points of the
 * mouths at its ends. LayRoads adds all the intersections first, because the files refer to them
 * by index.
 */
#include "disc/maker/levels/ways/Roads.h"

#include "disc/maker/levels/ways/Survey.h"
#include "engine/foundation/KRMath.h"
#include "game/ai/navigation/Outline.h"
#include "game/vehicles/roads/RoadManager.h"

#include <algorithm>
#include <optional>

namespace levels
{
namespace
{
constexpr float MOUTH_INSET = 0.1f; // of a side's length, from each corner
constexpr float REACH_OF_MOUTH = 1; // metres from it where a road may end
constexpr int SIDES_OF_INTERSECTION = 4;

// Side s owns the points 2s and 2s + 1 of its intersection.
struct Mouth
{
	int32_t intersection, side;
	bool operator==(const Mouth &) const = default;
};

std::optional<Mouth> FindMouth(const Ways &ways, KRVECTOR3 end)
{
	std::optional<Mouth> nearest;
	// The limit shrinks with each better side. An end exactly 1 m away has no mouth, and of two
	// sides equally near the earlier one is kept.
	float least = REACH_OF_MOUTH;
	for (int32_t index = 0; index < std::ssize(ways.intersections); ++index)
		for (int32_t side = 0; side < SIDES_OF_INTERSECTION; ++side)
		{
			const OutlineEdge edge = GetEdge(ways.intersections[index].corners, side);
			// The point on the edge is raised to the height of the edge, so a road that passes
			// above or below does not end here.
			const float distance = Distance(ClosestPointOnEdge(edge, end) + WORLD_UP * edge.from.z, end);
			if (distance < least)
			{
				least = distance;
				nearest = {index, side};
			}
		}
	return nearest;
}

// Without a road a mouth sets a formation: a column would stand still there.
RoadType GetType(const Ways &ways, Mouth mouth)
{
	for (const Road &road : ways.roads)
		if (FindMouth(ways, road.middle.front()) == mouth || FindMouth(ways, road.middle.back()) == mouth)
			return road.stairs ? ROAD_STAIRS : ROAD_ORDINARY;
	return ways.intersections[mouth.intersection].open ? ROAD_OPEN_FORMATION : ROAD_CLOSED_FORMATION;
}

void AddIntersection(const Survey &survey, int32_t index)
{
	// NO_POINT starts a new intersection; handing back each result adds the next points to the
	// same one.
	int32_t added = NO_POINT;
	for (int32_t side = 0; side < SIDES_OF_INTERSECTION; ++side)
	{
		const OutlineEdge edge = GetEdge(survey.level.ways.intersections[index].corners, side);
		// A side of 10 m gets its points at 1 m and 9 m. This order, side by side, gives the
		// numbers that AddFile counts on.
		for (const float share : {MOUTH_INSET, 1 - MOUTH_INSET})
			added = gRoadManager->AddIntersectionPoint(added,
			                                           survey.Locate(Lerp(edge.from, edge.to, share) * UNITS_PER_METRE),
			                                           GetType(survey.level.ways, {index, side}));
	}
}

// Mouths run counter-clockwise, so whoever leaves by one has its first point to his right.
void AddFile(const Survey &survey, const Road &road, Mouth from, Mouth to, bool onTheRight)
{
	const std::vector<KRVECTOR3> &middle = road.middle;
	int32_t last = NO_POINT;
	for (size_t i = 0; i < middle.size(); ++i)
	{
		// At either end of the road the place itself stands in for the missing neighbour.
		// Elsewhere the offset points between the right-hand sides of both stretches; with a width
		// of 3 it is 1.5 m.
		const KRVECTOR3 before = middle[i == 0 ? 0 : i - 1], after = middle[std::min(i + 1, middle.size() - 1)];
		const KRVECTOR3 right = Normalized(RightOf({before, middle[i]}) + RightOf({middle[i], after}));
		const KRVECTOR3 place = middle[i] + right * (onTheRight ? road.width / 2 : -road.width / 2);
		last = gRoadManager->AddRoadPoint(survey.Settle(place, road.line, "the side of the road"), last);
		if (i == 0)
			gRoadManager->AttachRoad(from.intersection, 2 * from.side + !onTheRight, last);
	}
	// Whoever arrives faces the other way, so the points are swapped. A road from side 2 to side 1
	// has its right file run from point 4 to point 3, and its left one from 5 to 2.
	gRoadManager->AttachRoad(to.intersection, 2 * to.side + onTheRight, last);
}
} // namespace

void LayRoads(const Survey &survey)
{
	const Ways &ways = survey.level.ways;
	for (int32_t index = 0; index < std::ssize(ways.intersections); ++index)
		AddIntersection(survey, index);
	for (const Road &road : ways.roads)
	{
		const std::optional<Mouth> from = FindMouth(ways, road.middle.front()),
		                           to = FindMouth(ways, road.middle.back());
		// Looking at the first point is enough, since a road takes both points of a mouth.
		const auto isFree = [](const std::optional<Mouth> &mouth) {
			return mouth &&
			       gRoadManager->GetIntersectionPointRoadIndex(mouth->intersection, 2 * mouth->side) == NO_POINT;
		};
		if (!isFree(from) || !isFree(to) || from == to)
			return survey.level.Blame(road.line, "each end of a road needs a side of an intersection to itself");
		for (const bool onTheRight : {true, false})
			AddFile(survey, road, *from, *to, onTheRight);
	}
}

} // namespace levels
