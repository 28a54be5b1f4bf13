#include "game/ai/navigation/ObstacleSpace.h"

#include "engine/foundation/KRMath.h"
#include "game/ai/places/DoorwayNode.h"

#include <algorithm>
#include <utility>

// The visibility graph: a node's neighbours are all that it sees. Doors are spliced in afterwards, so that every way
// through one leads over its own pair of nodes, which is where the search asks whether it is locked and where the
// walker opens it.

namespace
{
constexpr float DUPLICATE_DISTANCE = 20;

void Connect(AStarNode &a, AStarNode &b)
{
	a.neighbours.push_back(&b);
	b.neighbours.push_back(&a);
}

void Isolate(AStarNode &node)
{
	for (AStarNode *neighbour : std::exchange(node.neighbours, {}))
		std::erase(neighbour->neighbours, &node);
}

void UnlinkUselessAStarPortal(PortalAStarNode &node)
{
	if (node.partner)
		Isolate(*node.partner);
	Isolate(node);
	node.SetPartner(nullptr);
}

bool CrossesDoorLine(const AStarNode &a, const AStarNode &b, const DoorwayNode &door)
{
	return SegmentsMeet(a.lookout, b.lookout, door.GetDoorLine());
}
} // namespace

void ObstacleSpace::DeleteVisibilityInfo()
{
	for (const auto &obstacle : m_aObstacles)
	{
		for (AStarNode &corner : obstacle->GetCornerNodes())
			corner.neighbours = corner.tangents = {};
		for (const auto &portal : obstacle->GetPortalNodes())
			portal->neighbours = portal->tangents = {};
	}
	m_Index.reset(); // nodes may have been given their owners since it was made
}

void ObstacleSpace::GenerateVisibilityGraph()
{
	for (AStarNode *node : GetNodes())
		if (!(node->kind & ASTAR_DOOR))
			GenerateVisibilityForNode(*node);
}

void ObstacleSpace::GenerateVisibilityForNode(AStarNode &node)
{
	node.neighbours.clear();
	if (PointInsideAnyObstacle(node.lookout))
	{
		if (PortalAStarNode *portal = node.AsPortal())
			UnlinkUselessAStarPortal(*portal);
		return;
	}
	const Horizon horizon(GetIndex().outlines, node.lookout);
	for (AStarNode *other : GetNodes())
		if (other != &node && !(other->kind & ASTAR_DOOR) && horizon.Sees(other->lookout))
			node.neighbours.push_back(other);
}

bool ObstacleSpace::NodeVisibleToNode(const AStarNode &a, const AStarNode &b) const
{
	return !SegmentIntersectsAnyObstacle(a.lookout, b.lookout);
}

void ObstacleSpace::UnlinkAllNearbyDuplicatePortals()
{
	for (PortalAStarNode *node : GetPortalNodes())
	{
		const auto isDuplicate = [&](const PortalAStarNode *other)
		{
			return other != node && other->IsPlainPortal() && other->partner &&
			       other->partner->space == node->partner->space &&
			       Distance(other->position, node->position) < DUPLICATE_DISTANCE;
		};
		if (node->IsPlainPortal() && node->partner && std::ranges::any_of(GetPortalNodes(), isDuplicate))
			UnlinkUselessAStarPortal(*node);
	}
}

// A door within a space has one node on each side. One in a scene's portal has a pair in each of the two spaces: a node
// in front of it, and after that one a crossing node where the portal's own stands.
void ObstacleSpace::SetupAllDoors()
{
	std::vector<AStarNode *> reachable;
	std::vector<PortalAStarNode *> fronts;
	for (PortalAStarNode *node : GetPortalNodes())
		if (node->GetDoorway() && node->partner)
		{
			const bool followsPartner = std::ranges::count(fronts, node->partner) > 0;
			if (!followsPartner || !SetupDoorOnPortal(*node))
				fronts.push_back(node);
		}
	for (PortalAStarNode *front : fronts)
		SetupDoor(*front->GetDoorway());

	for (AStarNode *node : GetNodes())
		if (!(node->kind & ASTAR_DOOR) && !node->IsInDoorway())
			reachable.push_back(node);
	for (PortalAStarNode *front : fronts)
	{
		for (AStarNode *other : reachable)
		{
			const auto isBetween = [&](const AStarNode *door)
			{ return CrossesDoorLine(*front, *other, *door->GetDoorway()); };
			if (NodeVisibleToNode(*front, *other) && std::ranges::none_of(fronts, isBetween))
				Connect(*front, *other);
		}
		reachable.push_back(front);
	}
}

// For one corner what the whole graph has been through: doors are passed by their own nodes alone.
void ObstacleSpace::JoinToGraph(AStarNode &corner)
{
	if (PointInsideAnyObstacle(corner.lookout))
		return;
	const auto isBehindDoor = [&](const AStarNode &other)
	{
		return std::ranges::any_of(GetIndex().doors,
		                           [&](const PortalAStarNode *door) {
			                           return door->GetDoorway() && CrossesDoorLine(corner, other, *door->GetDoorway());
		                           });
	};
	const Horizon horizon(GetIndex().outlines, corner.lookout);
	for (AStarNode *other : GetNodes())
		if (other != &corner && !other->IsInDoorway() && (!other->IsPortal() || other->GetPartner()) &&
		    std::ranges::count(corner.neighbours, other) == 0 && horizon.Sees(other->lookout) && !isBehindDoor(*other))
			Connect(corner, *other);
}

// No line of sight passes the door any more.
void ObstacleSpace::SetupDoor(const DoorwayNode &door)
{
	for (AStarNode *node : GetNodes())
		if (!node->IsInDoorway())
			std::erase_if(node->neighbours,
			              [&](const AStarNode *other) { return CrossesDoorLine(*node, *other, door); });
}

// The portal's node is reached from the crossing node alone. False when no such node stands there.
bool ObstacleSpace::SetupDoorOnPortal(PortalAStarNode &crossing)
{
	PortalAStarNode *passage = GetNearestPortalASNWithinRadius(crossing.position, ASTAR_PORTAL, SAME_NODE_PLACE, true);
	if (!passage)
		return false;
	for (PortalAStarNode *other : GetPortalNodes()) // a wide portal has more, which would lead past the door
		if (other != passage && other->IsPlainPortal() && other->owner && other->owner.Get() == passage->owner.Get())
			UnlinkUselessAStarPortal(*other);
	Isolate(*passage);
	Connect(crossing, *passage);
	return true;
}

void ObstacleSpace::PruneOffEditorAStarPortals()
{
	DeleteVisibilityInfo();
	for (const auto &obstacle : m_aObstacles)
		std::erase_if(obstacle->m_aPortals, [](const auto &node) { return !node->owner; });
}
