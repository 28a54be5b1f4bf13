#include "game/ai/navigation/ObstacleSpace.h"

#include "engine/foundation/KRMath.h"
#include "game/ai/places/DoorwayNode.h"

#include <algorithm>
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

bool ObstacleSpace::IsNodeVisibleTo(const AStarNode &node, KRVECTOR3 point) const
{
	if (node.IsPortal() && (!node.GetPartner() || IsInShutDoor(node)))
		return false;
	return !SegmentIntersectsAnyObstacle(point, node.lookout) && !CrossesShutDoor(point, node.lookout);
}

AStarNode *ObstacleSpace::GetNearestVisibleNode(KRVECTOR3 point) const
{
	return FindNearestCorner(GetNodes(), Flat(point),
	                         [&](const AStarNode &corner) { return IsNodeVisibleTo(corner, point); });
}

AStarNode *ObstacleSpace::GetNearestVisitedNode(KRVECTOR3 point) const
{
	return FindNearestCorner(GetNodes(), Flat(point),
	                         [](const AStarNode &corner) { return corner.search.estimate > 0; });
}

bool ObstacleSpace::IsFreeGround(KRVECTOR3 point) const
{
	const auto touches = [&](KRVECTOR3 reach) { return SegmentIntersectsAnyObstacle(point - reach, point + reach); };
	return !PointInsideAnyObstacle(point) && !FindShutDoorNear(point) && !touches({ON_THE_OUTLINE, 0, 0}) &&
	       !touches({0, ON_THE_OUTLINE, 0});
}

// Not simply the nearest: a vehicle may stand on ground that is barred anyway, and whoever is beside it there would
// only be kept away from the vehicle.
const Obstacle *ObstacleSpace::FindObstacleToLeave(KRVECTOR3 point) const
{
	if (const Obstacle *thing = FindThingAt(point))
		return thing;
	const auto around =
	    std::ranges::find_if(m_aObstacles, [&](const auto &obstacle)
	                         { return !obstacle->IsInverted() && obstacle->PointInsideObstacle(point); });
	return around == m_aObstacles.end() ? GetNearestObstacle(point) : around->get();
}

ObstacleSpace::End ObstacleSpace::MoveOntoFreeGround(KRVECTOR3 &point) const
{
	const KRVECTOR3 given = point;
	KRVECTOR3 before = point;
	for (int32_t attempt = 0; attempt <= MOST_ATTEMPTS; ++attempt)
	{
		if (IsFreeGround(point))
			return attempt == 0 ? End::AsGiven : End::Moved;
		const KRVECTOR3 between = Lerp(std::exchange(before, point), point, 0.5f);
		if (attempt >= PUSHES)
			point = between;
		else if (const Obstacle *obstacle = FindObstacleToLeave(point);
		         !PushPointOutsideDoors(point, attempt) && obstacle)
			point = obstacle->PushPointOutsideObstacle(point);
	}
	if (!FindThingAt(given))
		return End::Lost;

	// Between a thing and the wall beside it, each push leads from one into the other.
	const AStarNode *corner = FindNearestCorner(
	    GetNodes(), given, [this](const AStarNode &candidate) { return IsFreeGround(candidate.lookout); });
	if (!corner)
		return End::Lost;
	point = corner->lookout;
	return End::Moved;
}

void ObstacleSpace::OptimizePathStart(AStarNode &goal, KRVECTOR3 start) const
{
	for (;;)
	{
		AStarNode *second = nullptr, *first = &goal;
		while (first->search.parent)
			second = std::exchange(first, first->search.parent);
		if (!second || second->space != m_nID || IsNodeOfShutDoor(*first) || !IsNodeVisibleTo(*second, start))
			return;
		second->search.parent = nullptr;
	}
}

AStarNode &ObstacleSpace::OptimizePathEnd(AStarNode &goal, KRVECTOR3 destination) const
{
	AStarNode *parent = goal.search.parent;
	if (!parent || goal.space != m_nID || parent->space != m_nID || IsNodeOfShutDoor(goal) ||
	    !IsNodeVisibleTo(*parent, destination))
		return goal;
	return OptimizePathEnd(*parent, destination);
}

void ObstacleSpace::PrepareSearch()
{
	for (AStarNode *node : GetNodes())
	{
		node->tangents.clear();
		for (AStarNode *neighbour : node->neighbours)
			if (node->IsTangentFrom(neighbour->position) && neighbour->IsTangentFrom(node->position))
				node->tangents.push_back(neighbour);
	}
}

void ObstacleSpace::ResetAStarInfo()
{
	for (AStarNode *node : GetNodes())
		node->search = {};
	m_bVisited = false;
}
