#include "game/ai/navigation/PathSearch.h"

#include "engine/foundation/KRMath.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/navigation/ObstacleSpace.h"
#include "game/ai/places/DoorwayNode.h"

#include <algorithm>

namespace
{
constexpr float PORTAL_CROSSING_COST = 1;
constexpr float FIRST_SLACK = 40, SLACK_GROWTH = 1.5f; // of the detour up to which first steps are tried

// A flanker keeps out of the circle whose diameter runs from the flank point, where his squad draws the fire, to the
// destination, and does not arrive from that side.
constexpr float FLANK_CROSSING_FACTOR = 250;
constexpr float FLANK_CENTRE_FACTOR = 50, FLANK_RIM_FACTOR = 1.1f;
constexpr float FLANK_FRONT_COSINE = 0.342f; // 70 degrees

bool MayCrossToPartner(const AStarNode &node, uint32_t flags)
{
	const DoorwayNode *door = node.GetDoorway();
	if (!door || !door->BarsTheWay())
		return true;
	return door->IsPassable() && !door->IsLocked() && !(flags & PATH_AVOID_SHUT_DOORS);
}

float GetCrossingCost(const AStarNode &from, const AStarNode &to)
{
	if (from.kind & to.kind & ASTAR_DOOR)
		return Distance(from.position, to.position);
	if (from.kind & to.kind & ASTAR_LADDER)
		return std::abs(gObstacleManager->GetSpaceHeight(from.space) - gObstacleManager->GetSpaceHeight(to.space));
	return PORTAL_CROSSING_COST;
}
} // namespace

AStarNode *PathSearch::RunAStar(const Request &request)
{
	m_pRequest = &request;
	m_bTaut = !(request.flags & PATH_FLANK) && !request.nearestCornerOnly;
	m_pLastCorner = request.nearestCornerOnly ? request.to.GetNearestVisibleNode(request.destination) : nullptr;
	request.from.MarkVisited();
	ListFirstSteps();
	for (;;)
	{
		OpenNodesVisibleToStart();
		AStarNode *node = m_OpenList.Remove();
		if (!node || IsGoal(*node))
		{
			m_OpenList.Clear();
			return node;
		}
		Expand(*node);
	}
}

// Whether the node may be the first or the last of the path, if it sees that end.
inline bool PathSearch::MayEndWith(const AStarNode &node, KRVECTOR3 end, const AStarNode *nearestCorner) const
{
	if (m_bTaut)
		return node.IsTangentFrom(end);
	return !m_pRequest->nearestCornerOnly || node.IsPortal() || &node == nearestCorner;
}

void PathSearch::ListFirstSteps()
{
	const Request &request = *m_pRequest;
	const AStarNode *nearest = request.nearestCornerOnly ? request.from.GetNearestVisibleNode(request.start) : nullptr;
	m_aFirstSteps.resize(request.from.GetNodes().size());
	size_t count = 0;
	for (AStarNode *node : request.from.GetNodes()) // without a branch, which no processor could foresee
	{
		m_aFirstSteps[count].node = node;
		count += MayEndWith(*node, request.start, nearest);
	}
	m_aFirstSteps.resize(count);
	for (auto &[estimate, node] : m_aFirstSteps)
		estimate = Distance(request.start, node->position) + Distance(node->position, request.destination);
	m_fTriedUpTo = 0;
	m_fSlack = FIRST_SLACK;
}

// In ever wider ellipses around the two ends, until no step that is left could come before what is open.
void PathSearch::OpenNodesVisibleToStart()
{
	const Request &request = *m_pRequest;
	for (; m_fTriedUpTo < m_OpenList.GetLowestEstimate() && !m_aFirstSteps.empty(); m_fSlack *= SLACK_GROWTH)
	{
		m_fTriedUpTo = Distance(request.start, request.destination) + m_fSlack;
		const auto due =
		    std::ranges::partition(m_aFirstSteps, [&](const FirstStep &step) { return step.estimate > m_fTriedUpTo; });
		for (const FirstStep &step : due)
			if (request.from.IsNodeVisibleTo(*step.node, request.start))
				UpdateAStarNode(nullptr, *step.node, Distance(request.start, step.node->position));
		m_aFirstSteps.erase(due.begin(), due.end());
	}
}

bool PathSearch::IsGoal(const AStarNode &node) const
{
	const Request &request = *m_pRequest;
	if (node.space != request.to.GetID() || !MayEndWith(node, request.destination, m_pLastCorner))
		return false;
	if ((request.flags & PATH_FLANK) && Dot(Normalized(node.position - request.destination),
	                                        Normalized(request.flankPoint - request.destination)) > FLANK_FRONT_COSINE)
		return false;
	return request.to.IsNodeVisibleTo(node, request.destination);
}

void PathSearch::Expand(AStarNode &node)
{
	for (AStarNode *neighbour : m_bTaut ? node.tangents : node.neighbours)
		UpdateAStarNode(&node, *neighbour, Distance(node.position, neighbour->position));
	if (PortalAStarNode *partner = node.GetPartner(); partner && MayCrossToPartner(node, m_pRequest->flags))
	{
		gObstacleManager->GetSpace(partner->space)->MarkVisited();
		UpdateAStarNode(&node, *partner, GetCrossingCost(node, *partner));
	}
}

// The step comes from the start when there is no node before it. A closed node is opened again when a cheaper way to it
// turns up, since a ladder may cost less than the way it saves.
void PathSearch::UpdateAStarNode(AStarNode *from, AStarNode &to, float step)
{
	AStarNode::Search &known = to.search;
	const float before = from ? from->search.cost : 0;
	const auto isNoBetter = [&] { return (known.open || known.closed) && !(before + step < known.cost); };
	if (isNoBetter())
		return;
	if (m_pRequest->flags & PATH_FLANK)
	{
		step *= GetFlankingFactor(from ? from->position : m_pRequest->start, to.position);
		if (isNoBetter())
			return;
	}

	known.parent = from;
	known.cost = before + step;
	known.estimate = known.cost + Distance(to.position, m_pRequest->destination);
	m_OpenList.UpdateNode(to);
}

// 1 at least
float PathSearch::GetFlankingFactor(KRVECTOR3 from, KRVECTOR3 to) const
{
	const OutlineEdge lineOfFire = {m_pRequest->flankPoint, m_pRequest->destination};
	const KRVECTOR3 centre = Lerp(lineOfFire.from, lineOfFire.to, 0.5f);
	const float radiusSquared = DistanceSquared(lineOfFire.from, centre);
	if (DistanceSquared(ClosestPointOnEdge({from, to}, centre), centre) > radiusSquared)
		return 1;

	const float radius = std::sqrt(radiusSquared);
	const KRVECTOR3 across = RightOf({from, centre}) * radius;
	float factor = 1;
	for (const OutlineEdge &line : {OutlineEdge{centre - across, centre + across}, lineOfFire})
		if (SegmentsMeet(from, to, line))
			factor *= FLANK_CROSSING_FACTOR;
	if (const float distance = Distance(to, centre); distance < radius)
		factor *= std::max(FLANK_CENTRE_FACTOR * Square(1 - distance / radius), FLANK_RIM_FACTOR);
	return factor;
}
