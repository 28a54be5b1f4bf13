#include "game/ai/navigation/ObstacleManager.h"

#include "engine/foundation/KRMath.h"
#include "game/ai/navigation/ObstacleSpace.h"
#include "game/ai/places/DoorwayNode.h"

#include <algorithm>

// A* over the visibility graph. Start and destination are no nodes of it: the nodes that the start sees are opened,
// those that see the destination are marked, and the search ends when it takes a marked one from the open list. Its
// estimate is then the length of the whole way.

namespace
{
constexpr float PORTAL_CROSSING_COST = 1;

// A flanker keeps out of the circle whose diameter runs from the flank point, where his squad draws the fire, to the
// destination, and does not arrive from that side.
constexpr float FLANK_CROSSING_FACTOR = 250;
constexpr float FLANK_CENTRE_FACTOR = 50, FLANK_RIM_FACTOR = 1.1f;
constexpr float FLANK_FRONT_COSINE = 0.342f; // 70 degrees

float GetFlankingFactor(KRVECTOR3 from, KRVECTOR3 to, KRVECTOR3 flankPoint, KRVECTOR3 destination)
{
	const KRVECTOR3 centre = Lerp(flankPoint, destination, 0.5f);
	const float radius = Distance(flankPoint, centre);
	const KRVECTOR3 across = RightOf({from, centre}) * radius;

	float factor = 1;
	for (const OutlineEdge &line :
	     {OutlineEdge{centre - across, centre + across}, OutlineEdge{flankPoint, destination}})
		if (SegmentsMeet(from, to, line))
			factor *= FLANK_CROSSING_FACTOR;
	if (const float distance = Distance(to, centre); distance < radius)
		factor *= std::max(FLANK_CENTRE_FACTOR * Square(1 - distance / radius), FLANK_RIM_FACTOR);
	return factor;
}

bool MayCrossToPartner(const AStarNode &node, uint32_t flags)
{
	const DoorwayNode *door = node.GetDoorway();
	if (!door || !door->BarsTheWay())
		return true;
	return door->IsPassable() && !door->IsLocked() && !(flags & PATH_AVOID_SHUT_DOORS);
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

struct ObstacleManager::Request
{
	bool IsStraightWalk() const
	{
		return &from == &to && !(flags & PATH_FLANK) && from.CanWalkStraight(start, destination);
	}

	ObstacleSpace &from, &to;
	KRVECTOR3 start, destination; // at height 0
	uint32_t flags = 0;
	bool startMoved = false;
};

bool ObstacleManager::GetPathAroundObstacles(AStarPathPoint &next, KRVECTOR3 start, KRVECTOR3 &destination,
                                             int32_t startSpace, int32_t destinationSpace, uint32_t flags,
                                             int32_t *pathIndex, int32_t *nextSpace)
{
	int32_t index = pathIndex ? *pathIndex : NO_PATH_INDEX;
	Plan plan = TakeNextPoint(index, next) ? Plan::Stored : Plan::NoWay;
	if (plan == Plan::NoWay && GetSpace(startSpace) && GetSpace(destinationSpace))
	{
		Request request = {*GetSpace(startSpace), *GetSpace(destinationSpace), Flat(start), Flat(destination), flags};
		plan = PlanPath(request);
		m_OpenList.Clear();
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
	if (request.IsStraightWalk())
		return Plan::Straight;
	if (!SpaceReachableFromSpace(request.from.GetID(), request.to.GetID()))
		return Plan::NoWay;

	const End last = request.to.SetAsGoalNodesVisibleToDestination(request.destination, m_nGoalCount);
	if (last == End::Moved && request.IsStraightWalk())
		return Plan::Straight;
	const End first = request.from.OpenAllNodesVisibleToStart(request.start, request.destination, request.flags);
	if (first == End::Lost || last == End::Lost)
		return Plan::NoWay;
	request.startMoved = first == End::Moved;
	if (request.startMoved && request.IsStraightWalk())
		return FinishPath(request, nullptr, false, false);

	AStarNode *goal = RunAStar(request.destination, request.flags);
	if (!goal)
		return Plan::NoWay;
	const bool endsAsGiven = first == End::AsGiven && last == End::AsGiven;
	return FinishPath(request, goal, m_bNearestCornerOnly || request.startMoved,
	                  (m_bNearestCornerOnly && endsAsGiven) || (request.flags & PATH_FLANK));
}

ObstacleManager::Plan ObstacleManager::FinishPath(const Request &request, AStarNode *goal, bool shortenStart,
                                                  bool shortenEnd)
{
	const bool oneSpace = &request.from == &request.to;
	if (shortenStart)
		request.from.OptimizePathStart(*goal, request.start);
	if (shortenEnd)
	{
		goal = &request.to.OptimizePathEnd(*goal, request.destination);
		if (!goal->search.parent && oneSpace && request.from.CanWalkStraight(request.start, request.destination))
			return Plan::Straight;
	}
	if (goal)
	{
		OptimizePortalCrossings(*goal);
		if (!goal->search.parent && goal->IsPlainPortal() && !oneSpace)
			goal = &ShortenPortalOnlyPath(*goal->AsPortal(), request.start, request.destination);
	}
	RebuildAndQueuePath(request, goal);
	return Plan::Stored;
}

void ObstacleManager::OpenFirstNode(AStarNode &node, KRVECTOR3 start, KRVECTOR3 destination, uint32_t flags)
{
	AStarNode origin;
	origin.position = start;
	UpdateAStarNode(origin, node, destination, flags);
	node.search.parent = nullptr;
}

AStarNode *ObstacleManager::RunAStar(KRVECTOR3 destination, uint32_t flags)
{
	while (m_nGoalCount > 0 && !m_OpenList.IsEmpty())
	{
		AStarNode &node = *m_OpenList.Remove();
		if (node.search.goal)
			return &node;
		for (AStarNode *neighbour : node.neighbours)
			UpdateAStarNode(node, *neighbour, destination, flags);
		if (PortalAStarNode *partner = node.GetPartner(); partner && MayCrossToPartner(node, flags))
		{
			GetSpace(partner->space)->MarkVisited();
			UpdateAStarNode(node, *partner, destination, flags);
		}
	}
	return nullptr;
}

// A closed node is opened again when a cheaper way to it turns up, since a ladder may cost less than the way it saves.
void ObstacleManager::UpdateAStarNode(AStarNode &from, AStarNode &to, KRVECTOR3 destination, uint32_t flags)
{
	AStarNode::Search &known = to.search;
	const bool isNew = !known.open && !known.closed;
	if (!isNew && known.cost <= from.search.cost)
		return;
	const float cost = from.search.cost + CalculateCostToNodeFromNode(from, to, destination, flags);
	if (!isNew && !(cost < known.cost))
		return;

	known.estimate = cost + CalculateCostToGoal(to, destination, flags);
	known.cost = cost;
	known.parent = &from;
	if (!(flags & PATH_LIMIT_COST) || known.estimate < m_fMaximumPathCost)
		m_OpenList.UpdateNode(to);
}

float ObstacleManager::CalculateCostToNodeFromNode(const AStarNode &from, const AStarNode &to, KRVECTOR3 destination,
                                                   uint32_t flags) const
{
	float cost = Distance(from.position, to.position);
	if (from.GetPartner() == &to && !(from.kind & to.kind & ASTAR_DOOR))
		cost = from.kind & to.kind & ASTAR_LADDER ? std::abs(GetSpaceHeight(from.space) - GetSpaceHeight(to.space))
		                                          : PORTAL_CROSSING_COST;
	if (flags & PATH_FLANK)
		cost *= GetFlankingFactor(from.position, to.position, Flat(m_vFlankPoint), destination);
	return cost;
}

float ObstacleManager::CalculateCostToGoal(AStarNode &node, KRVECTOR3 destination, uint32_t flags)
{
	if ((flags & PATH_FLANK) && node.search.goal &&
	    Dot(Normalized(node.position - destination), Normalized(Flat(m_vFlankPoint) - destination)) >
	        FLANK_FRONT_COSINE)
	{
		node.search.goal = false;
		--m_nGoalCount;
	}
	return Distance(node.position, destination);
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

void ObstacleManager::RebuildAndQueuePath(const Request &request, const AStarNode *goal)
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
	if (request.startMoved)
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
