/*
 * Builds and changes the road network and keeps its two-way links in agreement. Road points are
 * tied and cut by SetNextRoad, through which adding and removing go as well, while AttachRoad
 * writes both sides of the tie between a road and a mouth. Removing empties slots where they are,
 * so the indices of other points stay good. Markers are made only while there is an editor.
 */
#include "game/vehicles/roads/RoadManager.h"

#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/vehicles/roads/RoadMarkers.h"

#include <utility>

int32_t RoadManager::AddRoadPoint(const PlacedPoint &place, int32_t previous)
{
	RoadPoint point = {place};
	// A road that grows stays attached where its previous point is. For NO_POINT both answers are
	// NO_POINT, and the new road hangs on nothing.
	point.intersection = GetRoadIntersection(previous);
	point.intersectionPoint = GetRoadIntersectionPoint(previous);
	const int32_t index = m_Roads.Add(point, 1);
	// The point must be in the table before it can be linked. If previous already led on to
	// another point, that one is cut off and begins a road of its own.
	SetNextRoad(previous, index);
	CreateRoadMarker(index);
	return index;
}

int32_t RoadManager::AddIntersectionPoint(int32_t intersection, const PlacedPoint &place, RoadType type)
{
	if (intersection == NO_POINT)
		intersection = m_Intersections.Add({}, 1);
	RoadIntersection *outline = m_Intersections.GetSlot(intersection);
	if (!outline || outline->count == std::ssize(outline->points))
		return NO_POINT;
	outline->points[outline->count] = {place, NO_POINT, NO_POINT, type};
	// The marker gets the number the point has, before the count goes up: in an outline of three,
	// the new one is 3 and the count becomes 4.
	CreateIntersectionMarker(intersection, outline->count++);
	return intersection;
}

void RoadManager::CreateRoadMarker(int32_t point)
{
	if (gEditor && GetRoadPoint(point))
		MarkerNode::Create<RoadNode>("RP" + std::to_string(point), point, m_Roads[point]);
}

void RoadManager::CreateIntersectionMarker(int32_t intersection, int32_t point)
{
	// Both indices must be valid, since the place is looked up before any check.
	const IntersectionPoint &place = m_Intersections[intersection].points[point];
	const std::string name = "Int" + std::to_string(intersection) + "-" + std::to_string(point);
	if (gEditor && place.IsUsed())
		MarkerNode::Create<IntersectionNode>(name, intersection, place).SetOutlinePoint(point);
}

void RoadManager::AttachRoad(int32_t intersection, int32_t point, int32_t roadPoint)
{
	IntersectionPoint *mouth = FindOutlinePoint(intersection, point);
	if (!mouth)
		return;
	RoadPoint *end = m_Roads.Find(roadPoint);
	mouth->roadIndex = end ? roadPoint : NO_POINT;
	const bool forward = end && end->previous == NO_POINT;
	// The given end is taken over in any case, those after it only up to the first that is
	// attached already. If a road 1, 2, 3, 4 was attached by 1, attaching 4 elsewhere changes 4
	// alone.
	for (RoadPoint *at = end; at && (at == end || at->intersection == NO_POINT);
	     at = m_Roads.Find(forward ? at->next : at->previous))
	{
		at->intersection = intersection;
		at->intersectionPoint = point;
	}
}

void RoadManager::SetNextRoad(int32_t point, int32_t next)
{
	RoadPoint *from = m_Roads.Find(point), *to = m_Roads.Find(next);
	if (!from)
		return;
	// If the chain ahead of next leads to the point, or next is the point itself, the link would
	// close a loop. Nothing has been changed yet, so the old links stay.
	for (const RoadPoint *ahead = to; ahead; ahead = GetRoadPoint(ahead->next))
		if (ahead == from)
			return;

	// Both points let go of their former neighbours before they are joined. With chains 1, 2 and
	// 3, 4, linking 1 to 4 leaves 2 and 3 alone. NO_POINT as next makes this a plain cut.
	if (RoadPoint *former = m_Roads.Find(std::exchange(from->next, NO_POINT)))
		former->previous = NO_POINT;
	if (!to)
		return;
	if (RoadPoint *former = m_Roads.Find(std::exchange(to->previous, point)))
		former->next = NO_POINT;
	from->next = next;
}

void RoadManager::MoveRoadPoint(int32_t point, KRVECTOR3 position)
{
	if (RoadPoint *moved = m_Roads.Find(point))
		moved->position = position;
}

void RoadManager::MoveIntersectionPoint(int32_t intersection, int32_t point, KRVECTOR3 position)
{
	if (IntersectionPoint *moved = FindOutlinePoint(intersection, point))
		moved->position = position;
}

void RoadManager::SetRoadPointScene(int32_t point, KRSceneContainer *scene)
{
	if (!scene)
		RemoveRoadPoint(point);
	else if (RoadPoint *moved = m_Roads.Find(point))
		moved->scene = scene;
}

void RoadManager::SetIntersectionPointScene(int32_t intersection, int32_t point, KRSceneContainer *scene)
{
	// A null scene is stored too: the point keeps its place, so the pairs after it don't shift.
	if (IntersectionPoint *moved = FindOutlinePoint(intersection, point))
		moved->scene = scene;
}

void RoadManager::DetachRoadEnd(int32_t roadPoint)
{
	IntersectionPoint *mouth = FindOutlinePoint(m_Roads[roadPoint].intersection, m_Roads[roadPoint].intersectionPoint);
	// Many points can name the same mouth, but it is cleared only by the one that it names.
	if (mouth && mouth->roadIndex == roadPoint)
		mouth->roadIndex = NO_POINT;
}

void RoadManager::RemoveRoadPoint(int32_t point)
{
	// Cuts the road in front of the point, so that the part before it ends cleanly. At a first
	// point this does nothing.
	if (GetRoadPoint(point))
		SetNextRoad(m_Roads[point].previous, NO_POINT);
	while (GetRoadPoint(point))
	{
		DetachRoadEnd(point);
		// The exchange empties the slot and still gives the old next, by which the loop goes on.
		point = std::exchange(m_Roads[point], {}).next;
	}
}

void RoadManager::RemoveIntersectionPoint(int32_t intersection, int32_t point)
{
	if (!FindOutlinePoint(intersection, point))
		return;
	RoadIntersection &outline = m_Intersections[intersection];
	// Goes from the back, so the count fits what is left: removing 1 of four takes 3, 2 and 1. The
	// point is out of the outline before its road goes, so DetachRoadEnd no longer finds it.
	while (outline.count > point)
		RemoveRoadPoint(std::exchange(outline.points[--outline.count], {}).roadIndex);
}
