/*
 * Puts a thing on a floor's visibility graph and takes it off again. Adding cuts the edges that
 * the footprint blocks, then joins the new corners in; removing clears the references to those
 * corners, erases the obstacle and restores the edges that no remaining thing blocks. Both end in
 * PrepareSearch, because the tangents are derived from the neighbour lists and would otherwise be
 * stale.
 */
#include "game/ai/navigation/ObstacleSpace.h"

#include <algorithm>

// A thing that comes to stand on a floor is an obstacle like any other, with its corners in the visibility graph. The
// edges of the graph that it cuts are kept until it has gone.

void ObstacleSpace::AddThing(const Node &thing, const Outline &footprint)
{
	auto obstacle = std::make_unique<Obstacle>("thing", footprint, m_fFloorHeight);
	const auto holdsIt = [&](const auto &boundary)
	{
		return boundary->IsInverted() &&
		       (boundary->PointInsideObstacle(footprint[0]) || boundary->IntersectsObstacle(*obstacle));
	};
	// A footprint that no floor boundary contains or crosses is dropped silently; a later
	// RemoveThing for it finds nothing and returns.
	if (std::ranges::none_of(m_aObstacles, holdsIt))
		return;
	obstacle->m_pThing = &thing;
	CutGraphBy(*obstacle);
	Obstacle &added = *GetObstacle(AddObstacle(std::move(obstacle)));
	for (AStarNode &corner : added.GetCornerNodes())
		JoinToGraph(corner);
	PrepareSearch();
}

void ObstacleSpace::RemoveThing(const Node &thing)
{
	const auto found = std::ranges::find(m_aObstacles, &thing, [](const auto &obstacle) { return obstacle->m_pThing; });
	if (found == m_aObstacles.end())
		return;
	const auto isItsCorner = [index = (*found)->GetIndex()](const AStarNode *node) { return node->obstacle == index; };
	for (AStarNode *node : GetNodes())
		std::erase_if(node->neighbours, isItsCorner);
	// A thing added later may have cut edges that lead to this one's corners. Those pairs must go
	// before the obstacle does, or MendGraph would bring them back.
	std::erase_if(m_aCutEdges, [&](const auto &edge) { return isItsCorner(edge.first) || isItsCorner(edge.second); });
	m_aObstacles.erase(found);
	CalculateBoundingInfo();
	MendGraph();
	PrepareSearch();
}

const Obstacle *ObstacleSpace::FindThingAt(KRVECTOR3 point) const
{
	const auto found = std::ranges::find_if(m_aObstacles, [&](const auto &obstacle)
	                                        { return obstacle->m_pThing && obstacle->PointInsideObstacle(point); });
	return found == m_aObstacles.end() ? nullptr : found->get();
}

void ObstacleSpace::CutGraphBy(const Obstacle &thing)
{
	for (AStarNode *node : GetNodes())
		std::erase_if(node->neighbours,
		              [&](AStarNode *other)
		              {
			              const bool isCut = thing.SegmentIntersectsObstacle(node->lookout, other->lookout).has_value();
			              if (isCut)
				              m_aCutEdges.emplace_back(node, other);
			              return isCut;
		              });
}

void ObstacleSpace::MendGraph()
{
	std::erase_if(m_aCutEdges,
	              [this](const auto &edge)
	              {
		              const auto &[from, to] = edge;
		              // All things still standing are asked, not only the one that made the cut:
		              // if B came to stand across an edge that A had already cut, the edge was in
		              // no neighbour list and B recorded nothing.
		              for (const auto &obstacle : m_aObstacles)
			              if (obstacle->m_pThing && obstacle->SegmentIntersectsObstacle(from->lookout, to->lookout))
				              return false;
		              from->neighbours.push_back(to);
		              return true;
	              });
}
