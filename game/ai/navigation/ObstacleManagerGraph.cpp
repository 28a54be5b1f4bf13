#include "game/ai/navigation/ObstacleManager.h"

#include "engine/foundation/KRMath.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/scene/level/PortalNode.h"
#include "game/ai/navigation/ObstacleSpace.h"
#include "game/ai/places/MarkerNodes.h"

#include <algorithm>
#include <cstring>

namespace
{
PortalNode *GetScenePortal(const PortalAStarNode &node)
{
	return dynamic_cast<PortalNode *>(node.owner.Get());
}
} // namespace

void ObstacleManager::PrepareGraph()
{
	if (!gEditor)
		return;
	ForEachSpace([](ObstacleSpace &space) { space.PruneOffEditorAStarPortals(); });
	AddInEditorAStarPortals();
	MergeAllOverlappingObstacles();
	GenerateVisibilityGraph();
}

void ObstacleManager::MergeAllOverlappingObstacles()
{
	if (gEditor)
		ForEachSpace([](ObstacleSpace &space) { space.MergeAllOverlappingObstacles(); });
}

void ObstacleManager::GenerateVisibilityGraph()
{
	for (const Thing &thing : m_aThings)
		ForEachSpace([&](ObstacleSpace &space) { space.RemoveThing(*thing.node); });
	ForEachSpace([](ObstacleSpace &space) { space.DeleteVisibilityInfo(); });
	ForEachSpace([](ObstacleSpace &space) { space.GenerateVisibilityGraph(); });
	ForEachSpace(
	    [this](ObstacleSpace &space)
	    {
		    for (PortalAStarNode *node : space.GetPortalNodes())
			    if (!node->partner)
				    MatchPortalsInZStack(*node);
	    });
	ForEachSpace([](ObstacleSpace &space) { space.UnlinkAllNearbyDuplicatePortals(); });
	ForEachSpace([](ObstacleSpace &space) { space.SetupAllDoors(); });
	ForEachSpace([](ObstacleSpace &space) { space.PrepareSearch(); });
	if (gEditor)
		GenerateSpaceAdjacency();
	for (const Thing &thing : m_aThings)
		PlaceThing(thing);
}

// Behind a portal there may be a node on each storey. A node pairs with the one whose floor is nearest to its own,
// unless that one has a better partner; a worse partner has to look again.
void ObstacleManager::MatchPortalsInZStack(PortalAStarNode &node)
{
	const PortalNode *portal = GetScenePortal(node);
	const KRSceneContainer *behind = portal ? portal->GetSceneBehind() : nullptr;
	if (!behind || GetSpace(node.space)->PointInsideAnyObstacle(node.position))
		return;

	const auto step = [this](const AStarNode &a, const AStarNode &b)
	{ return std::abs(GetSpaceHeight(a.space) - GetSpaceHeight(b.space)); };
	PortalAStarNode *best = nullptr;
	for (const WalkingSpace *floor : behind->GetObstacleSpaces())
	{
		const ObstacleSpace &space = *GetSpace(floor->GetID());
		for (PortalAStarNode *other : space.GetPortalNodes())
			if (other != &node && GetScenePortal(*other) &&
			    Distance(other->position, node.position) < SAME_NODE_PLACE &&
			    !space.PointInsideAnyObstacle(other->position) &&
			    (!other->partner || step(node, *other) < step(*other->partner, *other)) &&
			    (!best || step(node, *other) < step(node, *best)))
				best = other;
	}
	if (!best)
		return;
	PortalAStarNode *ousted = best->partner;
	node.SetPartner(best);
	if (ousted)
		MatchPortalsInZStack(*ousted);
}

void ObstacleManager::GenerateSpaceAdjacency()
{
	for (Slot &slot : m_aSlots)
	{
		slot.joins = {};
		if (slot.space)
			for (const PortalAStarNode *node : slot.space->GetPortalNodes())
				if (const PortalAStarNode *partner = node->partner)
					slot.joins[partner->space] |= JOINED | (partner->kind & ASTAR_LADDER ? JOINED_BY_LADDER : 0) |
					                              (partner->kind & ASTAR_DOOR ? JOINED_BY_DOOR : 0);
		slot.neighbourCount = MAX_SPACES - std::ranges::count(slot.joins, 0);
	}
	for (int32_t from = 0; from < MAX_SPACES; ++from)
		SpaceReachableFromSpace(from, NO_SPACE, true);
}

int32_t ObstacleManager::CreateNewObstacleSpace(const char *name)
{
	const auto free = std::ranges::find_if(m_aSlots, &Slot::IsFree);
	if (!gEditor || free == m_aSlots.end())
		return NO_SPACE;
	for (const Slot &slot : m_aSlots)
		if (slot.space && std::strcmp(slot.space->GetName(), name) == 0)
		{
			++slot.space->m_nReferences;
			return NO_SPACE;
		}
	const int32_t id = free - m_aSlots.begin();
	free->space = std::make_unique<ObstacleSpace>(id, name);
	return id;
}

PortalAStarNode *ObstacleManager::AddAStarPortalNode(KRVECTOR3 position, bool ladder, bool door)
{
	int32_t nearest = NO_SPACE;
	const auto offFloor = [&](int32_t space) { return std::abs(GetSpaceHeight(space) - position.z); };
	ForEachSpace(
	    [&](const ObstacleSpace &space)
	    {
		    if (space.PointInsideAnyHull(position) && !space.PointInsideAnyObstacle(position) &&
		        (nearest == NO_SPACE || offFloor(space.GetID()) < offFloor(nearest)))
			    nearest = space.GetID();
	    });
	return AddAStarPortalNodeToSpace(nearest, position, ladder, door);
}

PortalAStarNode *ObstacleManager::AddAStarPortalNodeToSpace(int32_t space, KRVECTOR3 position, bool ladder, bool door)
{
	return gEditor && GetSpace(space) ? GetSpace(space)->AddPortalAStarNode(position, ladder, door) : nullptr;
}

void ObstacleManager::AddPortalNodeToObstacle(PortalNode &portal, int32_t space, int32_t obstacle)
{
	if (gEditor && GetSpace(space))
		GetSpace(space)->AddPortalNodeToObstacle(portal, obstacle);
}

// An end that stays without the other has no owner, and goes with the next pruning.
bool ObstacleManager::AddLadder(Node &ladder, KRVECTOR3 bottom, KRVECTOR3 top)
{
	PortalAStarNode *foot = AddAStarPortalNode(bottom, true, false);
	PortalAStarNode *head = foot ? AddAStarPortalNode(top, true, false) : nullptr;
	if (!head)
		return false;
	foot->SetPartner(head);
	foot->owner = head->owner = &ladder;
	return true;
}

void ObstacleManager::AddInEditorAStarPortals()
{
	for (int32_t first = 0; first < std::ssize(m_aLinkPoints); first += 2)
	{
		if (!IsLinkPoint(first))
			continue;
		PortalAStarNode *a = AddAStarPortalNode(m_aLinkPoints[first].position, false, false);
		PortalAStarNode *b = AddAStarPortalNode(m_aLinkPoints[first + 1].position, false, false);
		if (a && b && a->space != b->space)
			a->SetPartner(b);
	}
}

bool ObstacleManager::IsLinkPoint(int32_t point) const
{
	return point >= 0 && point < std::ssize(m_aLinkPoints) && m_aLinkPoints[point].scene;
}

int32_t ObstacleManager::AddObstacleLinkPair(KRSceneContainer &scene, KRVECTOR3 position, float otherHeight)
{
	if (!gEditor)
		return -1;
	int32_t first = 0;
	while (IsLinkPoint(first))
		first += 2;
	m_aLinkPoints.resize(std::max<size_t>(m_aLinkPoints.size(), first + 2));
	m_aLinkPoints[first] = {&scene, position};
	m_aLinkPoints[first + 1] = {&scene, {position.x, position.y, otherHeight}};
	CreateLinkMarkers(first);
	return first;
}

void ObstacleManager::CreateLinkMarkers(int32_t firstEnd)
{
	const auto create = [this](int32_t point) -> ObstacleLinkNode &
	{ return MarkerNode::Create<ObstacleLinkNode>("olp" + std::to_string(point), point, m_aLinkPoints[point]); };
	ObstacleLinkNode &first = create(firstEnd);
	first.SetSecondEnd(create(firstEnd + 1));
}

void ObstacleManager::RemoveObstacleLinkPair(int32_t point)
{
	if (IsLinkPoint(point))
		m_aLinkPoints[point].scene = m_aLinkPoints[point ^ 1].scene = nullptr;
}

void ObstacleManager::EditorMoveObstacleLinkPointTo(int32_t point, KRVECTOR3 position)
{
	if (!IsLinkPoint(point))
		return;
	KRVECTOR3 &moved = m_aLinkPoints[point].position;
	if (point % 2 == 0)
	{
		KRVECTOR3 &second = m_aLinkPoints[point + 1].position;
		second = position + WORLD_UP * (second.z - moved.z);
		moved = position;
	}
	else
		moved.z = position.z;
}

void ObstacleManager::EditorSetObstacleLinkPointScene(int32_t point, KRSceneContainer *scene)
{
	if (IsLinkPoint(point) && point % 2 == 0)
		m_aLinkPoints[point].scene = m_aLinkPoints[point + 1].scene = scene;
}

KRVECTOR3 ObstacleManager::GetObstacleLinkPoint(int32_t point) const
{
	return IsLinkPoint(point) ? m_aLinkPoints[point].position : KRVECTOR3{};
}
