/*
 * Keeps the obstacles of one floor and answers where a walker can stand, what a line crosses and
 * which portal node is near. Centre, radius, floor height and a lazily built index of edges, nodes
 * and doors all derive from the obstacle list. Changes to the list or to transforms therefore end
 * in CalculateBoundingInfo, which drops the index, and adding a portal node drops it directly.
 * Line queries start from the index, point queries ask the obstacles themselves, and
 * CanWalkStraight combines both.
 */
#include "game/ai/navigation/ObstacleSpace.h"

#include "engine/foundation/KRMath.h"
#include "game/ai/places/DoorwayNode.h"

#include <algorithm>

namespace
{
constexpr float BOUNDARY_TOLERANCE = 20; // so far outside its boundary a point still belongs to a space
constexpr float NEAR_DOOR = 30;
// Must stay above NEAR_DOOR, so that a pushed point no longer counts as near the door it was
// pushed from.
constexpr float CLEAR_OF_DOOR = 35;
constexpr int32_t ATTEMPTS_BEFORE_DOOR = 2; // pushes to one's own side of a door
} // namespace

// Builds the index on first use after a change and then reuses it. It holds raw pointers into the
// obstacles, so a reference to it must not be kept across a call that resets it.
const ObstacleSpace::Index &ObstacleSpace::GetIndex() const
{
	if (m_Index)
		return *m_Index;

	Index &index = m_Index.emplace();
	std::vector<OutlineEdge> edges;
	for (const auto &obstacle : m_aObstacles)
	{
		for (size_t i = 0; i < obstacle->GetVertices().size(); ++i)
			edges.push_back(obstacle->GetFacingEdge(i));
		for (AStarNode &corner : obstacle->GetCornerNodes())
			index.nodes.push_back(&corner);
		for (const auto &portal : obstacle->GetPortalNodes())
		{
			index.nodes.push_back(portal.get());
			index.portals.push_back(portal.get());
			const DoorwayNode *door = portal->GetDoorway();
			// Comparing with the last entry alone drops a door's second node when the two follow
			// each other. A door that still got in twice would merely be tested twice.
			if (door && (index.doors.empty() || index.doors.back()->GetDoorway() != door))
				index.doors.push_back(portal.get());
		}
	}
	index.outlines = OutlineIndex(std::move(edges));
	return index;
}

void ObstacleSpace::CalculateBoundingInfo()
{
	m_Index.reset();
	m_vCentre = {};
	// With no obstacles the radius stays negative, so IsInReach is false for every point.
	m_fRadius = -1;
	m_fFloorHeight = FLT_MAX;
	// The centre has to be complete before the next loop measures from it. Two obstacles with
	// centres 100 apart and radii 10 and 30 put it halfway, and the radius becomes max(50 + 10, 50
	// + 30) = 80.
	for (const auto &obstacle : m_aObstacles)
		m_vCentre += obstacle->GetCentre() / m_aObstacles.size();
	for (const auto &obstacle : m_aObstacles)
	{
		m_fRadius = std::max(m_fRadius, Distance(m_vCentre, obstacle->GetCentre()) + obstacle->GetRadius());
		m_fFloorHeight = std::min(m_fFloorHeight, obstacle->GetWorldHeight());
	}
}

bool ObstacleSpace::IsInReach(KRVECTOR3 point) const
{
	return Length(Flat(point - m_vCentre)) < m_fRadius;
}

bool ObstacleSpace::PointInsideSpace(KRVECTOR3 point) const
{
	return std::ranges::any_of(m_aObstacles,
	                           [&](const auto &obstacle)
	                           {
		                           // Squares are compared to save a root: a point 15 outside gives
		                           // 225, below 400, and still belongs; one exactly 20 outside
		                           // does not.
		                           return obstacle->IsInverted() &&
		                                  (obstacle->PointInsideObstacle(point) ||
		                                   obstacle->GetNearestEdgeToPoint(point)->distanceSquared <
		                                       Square(BOUNDARY_TOLERANCE));
	                           });
}

void ObstacleSpace::PlaceObstacles(const KRMATRIX &sceneMatrix)
{
	for (const auto &obstacle : m_aObstacles)
		obstacle->SetTransform(sceneMatrix);
	CalculateBoundingInfo();
}

// Numbering continues one above the highest index present, starting at 1: with 1, 2 and 5 there,
// the next is 6. The whole batch shares its first index as m_nFirstOfMesh, by which
// ReleaseObstacle and SetObstacleTransform find all its members from any one of them.
int32_t ObstacleSpace::AddObstacles(Obstacles obstacles)
{
	int32_t first = 1;
	for (const auto &obstacle : m_aObstacles)
		first = std::max(first, obstacle->GetIndex() + 1);
	for (int32_t index = first; auto &obstacle : obstacles)
	{
		obstacle->Number(m_nID, index++);
		obstacle->m_nFirstOfMesh = first;
		m_aObstacles.push_back(std::move(obstacle));
	}
	CalculateBoundingInfo();
	return first;
}

int32_t ObstacleSpace::AddObstacle(std::unique_ptr<Obstacle> obstacle)
{
	Obstacles one;
	one.push_back(std::move(obstacle));
	return AddObstacles(std::move(one));
}

void ObstacleSpace::ReleaseObstacle(int32_t index)
{
	const Obstacle *released = GetObstacle(index);
	if (!released)
		return;
	DeleteVisibilityInfo(); // which names the nodes that go
	// The mesh number is copied into the lambda because the obstacle it was read from is itself
	// destroyed during the erase.
	std::erase_if(m_aObstacles,
	              [mesh = released->m_nFirstOfMesh](auto &other) { return other->m_nFirstOfMesh == mesh; });
	CalculateBoundingInfo();
}

void ObstacleSpace::SetObstacleTransform(int32_t index, const KRMATRIX &transform)
{
	const Obstacle *moved = GetObstacle(index);
	if (!moved)
		return;
	for (const auto &obstacle : m_aObstacles)
		if (obstacle->m_nFirstOfMesh == moved->m_nFirstOfMesh)
			obstacle->SetTransform(transform);
	CalculateBoundingInfo();
}

Obstacle *ObstacleSpace::GetObstacle(int32_t index) const
{
	const auto found = std::ranges::find(m_aObstacles, index, &Obstacle::GetIndex);
	return found == m_aObstacles.end() ? nullptr : found->get();
}

Obstacle *ObstacleSpace::FindBoundary() const
{
	const auto found = std::ranges::find_if(m_aObstacles, &Obstacle::IsInverted);
	return found == m_aObstacles.end() ? nullptr : found->get();
}

Obstacle *ObstacleSpace::GetNearestObstacle(KRVECTOR3 point) const
{
	Obstacle *nearest = nullptr;
	float least = FLT_MAX;
	for (const auto &obstacle : m_aObstacles)
	{
		// No edge can be nearer than the distance to the centre less the radius. With the centre
		// 200 away and a radius of 50 that is 150, so the obstacle is skipped once an edge at 120
		// is known.
		if (Distance(Flat(point), obstacle->GetCentre()) - obstacle->GetRadius() > least)
			continue;
		const auto edge = obstacle->GetNearestEdgeToPoint(point);
		if (edge && std::sqrt(edge->distanceSquared) < least)
		{
			nearest = obstacle.get();
			least = std::sqrt(edge->distanceSquared);
		}
	}
	return nearest;
}

bool ObstacleSpace::PointInsideAnyHull(KRVECTOR3 point) const
{
	return std::ranges::any_of(m_aObstacles, [&](const auto &obstacle) { return obstacle->PointInsideHull(point); });
}

// A point is blocked inside any ordinary obstacle, or outside every boundary if there is one.
// Being within one of several boundaries is enough, and without a boundary only the ordinary
// obstacles block.
bool ObstacleSpace::PointInsideAnyObstacle(KRVECTOR3 point) const
{
	bool bounded = false, withinBoundary = false;
	for (const auto &obstacle : m_aObstacles)
	{
		const bool inside = obstacle->PointInsideObstacle(point);
		if (inside && !obstacle->IsInverted())
			return true;
		bounded |= obstacle->IsInverted();
		withinBoundary |= inside;
	}
	return bounded && !withinBoundary;
}

bool ObstacleSpace::SegmentIntersectsAnyObstacle(KRVECTOR3 a, KRVECTOR3 b, KRVECTOR3 *hit) const
{
	if (!GetIndex().outlines.IsCrossedBy(a, b))
		return false;
	if (!hit)
		return true;
	*hit = Flat(b);
	// Each obstacle is tested only as far as the hit found so far, so the hit can only move
	// towards a. With crossings at 80 and 30, either order ends at 30. When nothing is crossed,
	// the caller's hit is left untouched.
	for (const auto &obstacle : m_aObstacles)
		if (const auto crossing = obstacle->SegmentIntersectsObstacle(a, *hit))
			*hit = crossing->point;
	return true;
}

bool ObstacleSpace::RayIntersectsObstacles(KRVECTOR3 start, KRVECTOR3 direction) const
{
	// The length of direction is the length of the ray. The second test catches a ray that lies
	// wholly within an obstacle and so crosses no outline.
	return SegmentIntersectsAnyObstacle(start, start + direction) || PointInsideAnyObstacle(start);
}

bool ObstacleSpace::CrossesShutDoor(KRVECTOR3 a, KRVECTOR3 b) const
{
	return std::ranges::any_of(GetIndex().doors,
	                           [&](const PortalAStarNode *node)
	                           {
		                           // The door's state is asked at each query, so opening or
		                           // shutting it needs no new index.
		                           const DoorwayNode *door = node->GetDoorway();
		                           return door && door->BarsTheWay() && SegmentsMeet(a, b, door->GetDoorLine());
	                           });
}

// Only what is in front of the leaf is near it, not what is beside a post.
DoorwayNode *ObstacleSpace::FindShutDoorNear(KRVECTOR3 point) const
{
	for (const PortalAStarNode *node : GetIndex().doors)
	{
		DoorwayNode *door = node->GetDoorway();
		if (!door || !door->BarsTheWay())
			continue;
		const OutlineEdge line = door->GetDoorLine();
		const KRVECTOR3 closest = ClosestPointOnEdge(line, point);
		// A closest point at either end means the point lies beyond the leaf. For a leaf from x =
		// 0 to 100, a point 20 in front of x = 50 is near, while one at x = 110 is not, however
		// close.
		if (closest != line.from && closest != line.to && Distance(closest, Flat(point)) < NEAR_DOOR)
			return door;
	}
	return nullptr;
}

bool ObstacleSpace::SegmentIntersectsAnyDoors(KRVECTOR3 a, KRVECTOR3 b) const
{
	return CrossesShutDoor(a, b) || FindShutDoorNear(a) || FindShutDoorNear(b);
}

bool ObstacleSpace::PushPointOutsideDoors(KRVECTOR3 &point, int32_t attempt) const
{
	const DoorwayNode *door = FindShutDoorNear(point);
	if (!door)
		return false;
	const OutlineEdge line = door->GetDoorLine();
	const bool onTheRight = SideOfLine(line.from, line.to, point) <= 0;
	const bool goesThrough = attempt >= ATTEMPTS_BEFORE_DOOR && !door->IsLocked();
	// The two flags differ when the point must end on the right: it is there and stays, or is on
	// the left and goes through. Attempts 0 and 1 keep the side, and from 2 on an unlocked door is
	// passed. Whether the new place is free of obstacles is not tested here.
	point =
	    ClosestPointOnEdge(line, point) + RightOf(line) * (onTheRight != goesThrough ? CLEAR_OF_DOOR : -CLEAR_OF_DOOR);
	return true;
}

bool ObstacleSpace::CanWalkStraight(KRVECTOR3 from, KRVECTOR3 to) const
{
	// Testing only the far end is enough: when no outline is crossed, both ends lie on the same
	// side of all of them.
	return !SegmentIntersectsAnyObstacle(from, to) && !SegmentIntersectsAnyDoors(from, to) &&
	       !PointInsideAnyObstacle(to);
}

PortalAStarNode *ObstacleSpace::AddPortalAStarNode(KRVECTOR3 position, bool ladder, bool door)
{
	Obstacle *boundary = FindBoundary();
	if (!boundary)
		return nullptr;
	// An index made earlier would not list the new node.
	m_Index.reset();
	return &boundary->AddPortalAStarNode(position, (ladder ? ASTAR_LADDER : 0) | (door ? ASTAR_DOOR : 0));
}

void ObstacleSpace::AddPortalNodeToObstacle(PortalNode &portal, int32_t index)
{
	if (Obstacle *obstacle = GetObstacle(index))
		obstacle->AddPortalNode(portal);
	m_Index.reset();
}

void ObstacleSpace::MoveAllPortalNodes(KRVECTOR3 offset)
{
	// Tries the offset, then its opposite, and leaves the node in place if both cross an outline.
	// The index stays valid, since it holds pointers to nodes and not their positions.
	for (PortalAStarNode *node : GetPortalNodes())
		for (const KRVECTOR3 moved : {node->position + Flat(offset), node->position - Flat(offset)})
			if (!SegmentIntersectsAnyObstacle(moved, node->position))
			{
				node->position = node->lookout = moved;
				break;
			}
}

AStarNode *ObstacleSpace::GetNodeByIndicies(int32_t obstacle, uint32_t index, uint16_t kind) const
{
	Obstacle *holder = GetObstacle(obstacle);
	return holder ? holder->GetNodeByIndicies(index, kind) : nullptr;
}

int32_t ObstacleSpace::GetAStarNodeIndex(const AStarNode &node) const
{
	const Obstacle *holder = GetObstacle(node.obstacle);
	return holder ? holder->GetAStarNodeIndex(node) : -1;
}

PortalAStarNode *ObstacleSpace::GetNearestPortalASNWithinRadius(KRVECTOR3 point, uint16_t kind, float radius,
                                                                bool linkedOnly) const
{
	PortalAStarNode *nearest = nullptr;
	for (PortalAStarNode *node : GetPortalNodes())
	{
		// A plain portal has to be asked for by itself; otherwise one shared ladder or door bit is
		// enough.
		const bool ofKind =
		    kind == ASTAR_PORTAL ? node->IsPlainPortal() : node->kind & kind & (ASTAR_LADDER | ASTAR_DOOR);
		const float distance = Distance(node->position, Flat(point));
		if (ofKind && (node->partner || !linkedOnly) && distance <= radius)
		{
			nearest = node;
			// The radius shrinks to the best distance so far: from 50, nodes at 40, 30 and 35
			// leave the one at 30. At equal distance the later node wins.
			radius = distance;
		}
	}
	return nearest;
}
