#include "game/ai/navigation/ObstacleManager.h"

#include "engine/foundation/KRMath.h"
#include "game/ai/navigation/ObstacleSpace.h"

#include <algorithm>

namespace
{
bool IsStraightWalk(const PathSearch::Request &request)
{
	return &request.from == &request.to && !(request.flags & PATH_FLANK) &&
	       request.from.CanWalkStraight(request.start, request.destination);
}

// The two nodes of a portal stand on one spot. Of the last pair the walker needs only the one beyond.
void OptimizePortalCrossings(AStarNode &goal)
{
	for (AStarNode *node = &goal; AStarNode *parent = node->search.parent; node = parent)
		if (parent == node->GetPartner() && node->IsPlainPortal() && parent->IsPlainPortal())
		{
			node->search.parent = parent->search.parent;
			return;
		}
}

PathPointKind GetPointKind(const AStarNode &node)
{
	if (!node.IsPortal() || !static_cast<const PortalAStarNode &>(node).owner)
		return PathPointKind::Plain;
	return node.kind & ASTAR_LADDER ? PathPointKind::Ladder
	       : node.kind & ASTAR_DOOR ? PathPointKind::Door
	                                : PathPointKind::Plain;
}
} // namespace

bool ObstacleManager::GetPathAroundObstacles(AStarPathPoint &next, KRVECTOR3 start, KRVECTOR3 &destination,
                                             int32_t startSpace, int32_t destinationSpace, uint32_t flags,
                                             int32_t *pathIndex, int32_t *nextSpace)
{
	int32_t index = pathIndex ? *pathIndex : NO_PATH_INDEX;
	Plan plan = TakeNextPoint(index, next) ? Plan::Stored : Plan::NoWay;
	if (plan == Plan::NoWay && GetSpace(startSpace) && GetSpace(destinationSpace))
	{
		Request request = {*GetSpace(startSpace), *GetSpace(destinationSpace), Flat(start), Flat(destination), flags,
		                   Flat(m_vFlankPoint),   m_bNearestCornerOnly};
		plan = PlanPath(request);
		destination = AboveFloor(request.destination, plan == Plan::NoWay ? startSpace : destinationSpace);
		if (plan == Plan::Stored)
			TakeNextPoint(index = m_aPaths[0].index, next);
	}

	if (plan != Plan::Stored)
		next = {nullptr, destination, NO_SPACE, PathPointKind::Plain, -1};
	if (pathIndex)
		*pathIndex = plan == Plan::Stored ? index : NO_PATH_INDEX;
	if (nextSpace)
		*nextSpace = plan == Plan::Stored ? next.space : startSpace;
	return plan != Plan::NoWay;
}

ObstacleManager::Plan ObstacleManager::PlanPath(Request &request)
{
	using End = ObstacleSpace::End;

	ForEachSpace(
	    [](ObstacleSpace &space)
	    {
		    if (space.WasVisited())
			    space.ResetAStarInfo();
	    });
	if (IsStraightWalk(request))
		return Plan::Straight;
	if (!SpaceReachableFromSpace(request.from.GetID(), request.to.GetID()))
		return Plan::NoWay;

	const End last = request.to.MoveOntoFreeGround(request.destination);
	if (last == End::Moved && IsStraightWalk(request))
		return Plan::Straight;
	const End first = request.from.MoveOntoFreeGround(request.start);
	if (first == End::Lost || last == End::Lost)
		return Plan::NoWay;
	if (first == End::Moved && IsStraightWalk(request))
	{
		RebuildAndQueuePath(request, nullptr, true);
		return Plan::Stored;
	}
	AStarNode *goal = m_Search.RunAStar(request);
	return goal ? FinishPath(request, goal, first == End::Moved, last == End::Moved) : Plan::NoWay;
}

// A flanker goes no farther round than to where he sees the destination.
ObstacleManager::Plan ObstacleManager::FinishPath(const Request &request, AStarNode *goal, bool startMoved,
                                                  bool destinationMoved)
{
	const bool oneSpace = &request.from == &request.to;
	if (request.nearestCornerOnly || startMoved)
		request.from.OptimizePathStart(*goal, request.start);
	if ((request.nearestCornerOnly && !startMoved && !destinationMoved) || (request.flags & PATH_FLANK))
	{
		goal = &request.to.OptimizePathEnd(*goal, request.destination);
		if (!goal->search.parent && oneSpace && request.from.CanWalkStraight(request.start, request.destination))
			return Plan::Straight;
	}
	OptimizePortalCrossings(*goal);
	if (!goal->search.parent && goal->IsPlainPortal() && !oneSpace)
		goal = &ShortenPortalOnlyPath(*goal->AsPortal(), request.start, request.destination);
	RebuildAndQueuePath(request, goal, startMoved);
	return Plan::Stored;
}

// Of the ways into the next space the one that lies nearest to the straight line, if both ends see it.
AStarNode &ObstacleManager::ShortenPortalOnlyPath(PortalAStarNode &goal, KRVECTOR3 start, KRVECTOR3 destination) const
{
	const auto offLine = [&](const AStarNode &node) {
		return DistanceSquared(node.position, ClosestPointOnEdge({start, destination}, node.position));
	};
	const ObstacleSpace &here = *GetSpace(goal.partner->space), &beyond = *GetSpace(goal.space);
	PortalAStarNode *best = &goal;
	for (PortalAStarNode *node : beyond.GetPortalNodes())
		if (node->IsPlainPortal() && node->partner && node->partner->space == here.GetID() && !node->IsInDoorway() &&
		    offLine(*node) < offLine(*best) && here.CanWalkStraight(start, node->partner->position) &&
		    beyond.CanWalkStraight(node->position, destination))
			best = node;
	best->search.parent = nullptr;
	return *best;
}

void ObstacleManager::RebuildAndQueuePath(const Request &request, const AStarNode *goal, bool startMoved)
{
	std::rotate(m_aPaths.begin(), m_aPaths.end() - 1, m_aPaths.end());
	StoredPath &path = m_aPaths[0];
	path.points.clear();
	const auto add = [&](KRVECTOR3 position, int32_t space) -> AStarPathPoint & {
		return path.points.emplace_back(AStarPathPoint{nullptr, AboveFloor(position, space), space});
	};

	add(request.destination, request.to.GetID());
	for (const AStarNode *node = goal; node; node = node->search.parent)
	{
		AStarPathPoint &point = add(node->position, node->space);
		point.cost = node->search.estimate;
		point.kind = GetPointKind(*node);
		if (point.kind != PathPointKind::Plain)
			point.owner = static_cast<const PortalAStarNode *>(node)->owner;
	}
	if (startMoved)
		add(request.start, request.from.GetID());

	if (std::ssize(path.points) > MAX_PATH_POINTS)
		path.points.erase(path.points.begin(), path.points.end() - MAX_PATH_POINTS);
	path.left = path.points.size();
	path.index = m_nNextPathIndex;
	m_nNextPathIndex = (m_nNextPathIndex + 1) % INT32_MAX;
}

bool ObstacleManager::TakeNextPoint(int32_t pathIndex, AStarPathPoint &next)
{
	const auto path = std::ranges::find(m_aPaths, pathIndex, &StoredPath::index);
	if (path == m_aPaths.end() || path->left == 0)
		return false;
	next = path->points[--path->left];
	return true;
}

int32_t ObstacleManager::CopyLastPath(std::span<AStarPathPoint> points) const
{
	const StoredPath &path = m_aPaths[0];
	const size_t count = std::min({size_t(path.left) + 1, path.points.size(), points.size()});
	std::copy_n(path.points.begin(), count, points.begin());
	return count;
}

AStarPathPoint ObstacleManager::GetNearestVisitedAStarPathPoint(KRVECTOR3 point) const
{
	AStarPathPoint nearest;
	ForEachSpace(
	    [&](const ObstacleSpace &space)
	    {
		    const AStarNode *node = space.WasVisited() ? space.GetNearestVisitedNode(point) : nullptr;
		    if (!node)
			    return;
		    const KRVECTOR3 position = {node->position.x, node->position.y, space.GetFloorHeight()};
		    if (nearest.space == NO_SPACE ||
		        DistanceSquared(position, point) < DistanceSquared(nearest.position, point))
			    nearest = {nullptr, position, space.GetID()};
	    });
	return nearest;
}

KRVECTOR3 ObstacleManager::AboveFloor(KRVECTOR3 point, int32_t space) const
{
	return {point.x, point.y, GetSpaceHeight(space) + PATH_HEIGHT};
}
