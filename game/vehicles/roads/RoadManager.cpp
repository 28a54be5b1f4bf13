/*
 * Answers questions about the road network: where on a road somebody is, which place lies so far
 * along it, and which intersection or mouth is near. A road is a doubly linked chain of slots in
 * m_Roads, walked by index until GetRoadPoint gives null. Road points name the mouth they are
 * attached to and a mouth names the end of its road, so a caller can cross from one table to the
 * other. Distances and lengths are taken as stored, so they must have been calculated first.
 */
#include "game/vehicles/roads/RoadManager.h"

#include "engine/foundation/KRMath.h"
#include "game/ai/navigation/Outline.h"

#include <algorithm>
#include <cfloat>

// Set by the constructor and null again after the destructor, which presumes one manager at a
// time.
RoadManager *gRoadManager = nullptr;

namespace
{
constexpr float HIP_ABOVE_ROAD = 24;
constexpr float HIP_ABOVE_INTERSECTION = 34, INTERSECTION_HALF_HEIGHT = 50;
} // namespace

bool RoadIntersection::IsListed(const KRStringList *scenes) const
{
	return std::ranges::any_of(points, [&](const IntersectionPoint &point) { return point.IsListed(scenes); });
}

RoadManager::RoadManager()
{
	gRoadManager = this;
}

RoadManager::~RoadManager()
{
	gRoadManager = nullptr;
}

void RoadManager::Cleanup()
{
	m_Roads.Clear();
	m_Intersections.Clear();
}

std::optional<RoadPosition> RoadManager::GetClosestRoadPosition(int32_t roadPoint, KRVECTOR3 position) const
{
	const RoadPoint *from = GetRoadPoint(roadPoint);
	if (!from)
		return std::nullopt;
	// Only a road's first point has no previous one.
	const bool forward = from->previous == NO_POINT;
	const KRVECTOR3 feet = position - WORLD_UP * HIP_ABOVE_ROAD;

	std::optional<RoadPosition> nearest;
	// A stretch is known by the point that begins it, in whichever direction the walk goes, so
	// from the last point it starts one back. On a road 4, 5, 6 asked by 6, it tries 5 to 6 and
	// then 4 to 5.
	for (int32_t at = forward ? roadPoint : from->previous; const RoadPoint *begin = GetRoadPoint(at);
	     at = forward ? begin->next : begin->previous)
	{
		// Going forward, the last point begins no stretch and ends the walk. A road of a single
		// point therefore gives nullopt.
		const RoadPoint *end = GetRoadPoint(begin->next);
		if (!end)
			break;
		KRVECTOR3 closest = begin->position;
		FindClosestPointOnLineSegment(feet, begin->position, end->position, &closest, nullptr);
		// Of two equally near stretches the first one met stays, so at a corner the answer can
		// depend on the end that was given.
		if (nearest && Distance(closest, feet) >= Distance(nearest->position, feet))
			continue;
		// The length is kept in the mouth and not in the road points, so it is 0 where none is
		// attached.
		const IntersectionPoint *mouth = GetIntersectionPoint(begin->intersection, begin->intersectionPoint);
		nearest = {
		    {begin->scene, closest},       at,     ROAD_ORDINARY, begin->distance + Distance(begin->position, closest),
		    mouth ? mouth->roadLength : 0, forward};
	}
	return nearest;
}

bool RoadManager::TraceBackPosition(int32_t roadPoint, float distance, float offset, KRVECTOR3 &place) const
{
	const RoadPoint *from = GetRoadPoint(roadPoint);
	if (!from)
		return false;
	const float target = std::max(distance + offset, 0.0f);
	// The walk may start at any point of the road. With points at 0, 100 and 250, asked by the
	// middle one, a target of 160 goes forward and lands (160 - 100) / (250 - 100) = 0.4 of the
	// way to the last.
	const bool forward = target > from->distance;
	// The strict comparisons pass over points at equal distances, so the division below never has
	// a zero divisor.
	for (; const RoadPoint *to = GetRoadPoint(forward ? from->next : from->previous); from = to)
		if (forward ? target < to->distance : target > to->distance)
		{
			place = Lerp(from->position, to->position, (target - from->distance) / (to->distance - from->distance));
			return true;
		}
	place = from->position;
	return false;
}

int32_t RoadManager::GetRoadIntersection(int32_t roadPoint) const
{
	return GetRoadPoint(roadPoint) ? m_Roads[roadPoint].intersection : NO_POINT;
}

int32_t RoadManager::GetRoadIntersectionPoint(int32_t roadPoint) const
{
	return GetRoadPoint(roadPoint) ? m_Roads[roadPoint].intersectionPoint : NO_POINT;
}

// The index must be that of a used point: it goes into the table unchecked. The walk ends because
// no chain is a loop.
int32_t RoadManager::FindLastPoint(int32_t roadPoint) const
{
	while (GetRoadPoint(m_Roads[roadPoint].next))
		roadPoint = m_Roads[roadPoint].next;
	return roadPoint;
}

int32_t RoadManager::IsInIntersection(KRVECTOR3 position) const
{
	static Outline outline; // keeps its memory: a leader asks in every frame
	// GetIntersection answers for empty slots too, so a gap in the table doesn't stop the search.
	for (int32_t index = 0; const RoadIntersection *intersection = GetIntersection(index); ++index)
	{
		// With the first point at a height of 100 the hip is expected at 134, and heights between
		// 84 and 184 pass.
		if (std::abs(HIP_ABOVE_INTERSECTION + intersection->points[0].position.z - position.z) >=
		    INTERSECTION_HALF_HEIGHT)
			continue;
		outline.clear();
		for (int32_t point = 0; point < intersection->count; ++point)
			outline.push_back(intersection->points[point].position);
		if (IsInsideOutline(outline, position))
			return index;
	}
	return NO_POINT;
}

int32_t RoadManager::GetClosestIntersectionPointIndex(int32_t intersection, KRVECTOR3 position) const
{
	const RoadIntersection *outline = GetIntersection(intersection);
	position = Flat(position);
	int32_t nearest = NO_POINT;
	float least = FLT_MAX;
	// Steps by pairs, and a last point without a partner is left out. An unknown intersection runs
	// no round and gives NO_POINT.
	for (int32_t first = 0; outline && first + 1 < outline->count; first += 2)
	{
		const OutlineEdge mouth = {Flat(outline->points[first].position), Flat(outline->points[first + 1].position)};
		const float distance = Distance(ClosestPointOnEdge(mouth, position), position);
		if (distance < least)
		{
			least = distance;
			// Within the nearest mouth the nearer point is the answer, and the first one when both
			// are as near.
			nearest = Distance(mouth.to, position) < Distance(mouth.from, position) ? first + 1 : first;
		}
	}
	return nearest;
}

// Bounded by the count and not by the size of the array. It also gives points that IsUsed denies,
// which GetIntersectionPoint hides.
IntersectionPoint *RoadManager::FindOutlinePoint(int32_t intersection, int32_t point)
{
	RoadIntersection *outline = m_Intersections.GetSlot(intersection);
	return outline && point >= 0 && point < outline->count ? &outline->points[point] : nullptr;
}

const IntersectionPoint *RoadManager::GetIntersectionPoint(int32_t intersection, int32_t point) const
{
	// FindOutlinePoint changes nothing itself, and its result leaves here as const again.
	const IntersectionPoint *found = const_cast<RoadManager *>(this)->FindOutlinePoint(intersection, point);
	return found && found->IsUsed() ? found : nullptr;
}

int32_t RoadManager::GetIntersectionPointCoverIndex(int32_t intersection, int32_t point) const
{
	const IntersectionPoint *found = GetIntersectionPoint(intersection, point);
	return found ? found->coverIndex : NO_POINT;
}

int32_t RoadManager::GetIntersectionPointRoadIndex(int32_t intersection, int32_t point) const
{
	const IntersectionPoint *found = GetIntersectionPoint(intersection, point);
	return found ? found->roadIndex : NO_POINT;
}

RoadType RoadManager::GetIntersectionPointRoadType(int32_t intersection, int32_t point) const
{
	const IntersectionPoint *found = GetIntersectionPoint(intersection, point);
	return found ? found->roadType : ROAD_NONE;
}
