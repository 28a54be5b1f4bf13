#include "game/ai/navigation/ObstacleSpace.h"

#include "engine/foundation/KRMath.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/places/DoorwayNode.h"

#include <utility>

namespace
{
constexpr int32_t PUSHES = 6;          // out of the nearest obstacle, which may be into the next
constexpr int32_t MOST_ATTEMPTS = 10;  // the rest look between the last two places
constexpr float ON_THE_OUTLINE = 0.1f; // from there every line touches it

bool IsNodeOfShutDoor(const AStarNode &node)
{
	const DoorwayNode *door = node.GetDoorway();
	return door && door->BarsTheWay();
}

// Nodes in the plane of a shut door belong to neither side: they are reached through the door's own pair alone.
bool IsInShutDoor(const AStarNode &node)
{
	return node.IsInDoorway() && (IsNodeOfShutDoor(node) || IsNodeOfShutDoor(*node.neighbours[0]));
}

template <class Qualifies>
AStarNode *FindNearestCorner(const std::vector<AStarNode *> &nodes, KRVECTOR3 point, Qualifies qualifies)
{
	AStarNode *nearest = nullptr;
	for (AStarNode *node : nodes)
		if (!node->IsPortal() &&
		    (!nearest || DistanceSquared(node->position, point) < DistanceSquared(nearest->position, point)) &&
		    qualifies(*node))
			nearest = node;
	return nearest;
}
} // namespace

AStarNode *ObstacleSpace::GetNearestVisibleNode(KRVECTOR3 point) const
{
	return FindNearestCorner(GetNodes(), Flat(point),
	                         [&](const AStarNode &corner) {
		                         return !SegmentIntersectsAnyObstacle(point, corner.lookout) &&
		                                !CrossesShutDoor(point, corner.lookout);
	                         });
}

AStarNode *ObstacleSpace::GetNearestVisitedNode(KRVECTOR3 point) const
{
	return FindNearestCorner(GetNodes(), Flat(point),
	                         [](const AStarNode &corner) { return corner.search.estimate > 0; });
}

void ObstacleSpace::CollectNodesVisibleTo(KRVECTOR3 point)
{
	m_aVisible.clear();
	if (FindShutDoorNear(point))
		return;

	const bool nearestOnly = gObstacleManager->UsesNearestCornerOnly();
	if (AStarNode *corner = nearestOnly ? GetNearestVisibleNode(point) : nullptr)
		m_aVisible.push_back(corner);
	const Horizon horizon(GetIndex().outlines, point);
	for (AStarNode *node : GetNodes())
	{
		const bool leadsOn = node->IsPortal() ? node->GetPartner() && !IsInShutDoor(*node) : !nearestOnly;
		if (leadsOn && horizon.Sees(node->lookout) && !CrossesShutDoor(point, node->lookout) && !IsBlocked(*node))
			m_aVisible.push_back(node);
	}
}

bool ObstacleSpace::IsFreeGround(KRVECTOR3 point) const
{
	if (PointInsideAnyObstacle(point) || FindShutDoorNear(point))
		return false;
	const Obstacle *nearest = GetNearestObstacle(point);
	return nearest && nearest->GetNearestEdgeToPoint(point)->distanceSquared > Square(ON_THE_OUTLINE);
}

// A point that sees no node is moved until it does. One on free ground stays: a plain room has no nodes to see.
ObstacleSpace::End ObstacleSpace::FindNodesVisibleTo(KRVECTOR3 &point)
{
	MarkVisited();
	KRVECTOR3 before = point;
	for (int32_t attempt = 0;; ++attempt)
	{
		CollectNodesVisibleTo(point);
		if (!m_aVisible.empty() || IsFreeGround(point) || attempt == MOST_ATTEMPTS)
			return attempt == 0 ? End::AsGiven : End::Moved;

		const Obstacle *nearest = GetNearestObstacle(point);
		if (!nearest)
			return End::Lost;
		const KRVECTOR3 between = Lerp(before, point, 0.5f);
		before = point;
		if (attempt >= PUSHES)
			point = between;
		else if (!PushPointOutsideDoors(point, attempt))
			point = nearest->PushPointOutsideObstacle(point);
	}
}

ObstacleSpace::End ObstacleSpace::OpenAllNodesVisibleToStart(KRVECTOR3 &start, KRVECTOR3 destination, uint32_t flags)
{
	const End end = FindNodesVisibleTo(start);
	for (AStarNode *node : m_aVisible)
		gObstacleManager->OpenFirstNode(*node, start, destination, flags);
	return end;
}

ObstacleSpace::End ObstacleSpace::SetAsGoalNodesVisibleToDestination(KRVECTOR3 &destination, int32_t &goalCount)
{
	const End end = FindNodesVisibleTo(destination);
	for (AStarNode *node : m_aVisible)
		node->search.goal = true;
	goalCount = m_aVisible.size();
	return end;
}

void ObstacleSpace::OptimizePathStart(AStarNode &goal, KRVECTOR3 start) const
{
	for (;;)
	{
		AStarNode *second = nullptr, *first = &goal;
		while (first->search.parent)
			second = std::exchange(first, first->search.parent);
		if (!second || second->space != m_nID || IsNodeOfShutDoor(*first) ||
		    SegmentIntersectsAnyObstacle(start, second->lookout) || CrossesShutDoor(start, second->lookout))
			return;
		second->search.parent = nullptr;
	}
}

AStarNode &ObstacleSpace::OptimizePathEnd(AStarNode &goal, KRVECTOR3 destination) const
{
	AStarNode *parent = goal.search.parent;
	if (!parent || goal.space != m_nID || parent->space != m_nID || IsNodeOfShutDoor(goal) ||
	    SegmentIntersectsAnyObstacle(parent->lookout, destination) || CrossesShutDoor(parent->lookout, destination))
		return goal;
	return OptimizePathEnd(*parent, destination);
}

void ObstacleSpace::ResetAStarInfo()
{
	for (AStarNode *node : GetNodes())
		node->search = {};
	m_bVisited = false;
}
