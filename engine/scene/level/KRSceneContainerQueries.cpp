#include "engine/scene/level/KRSceneContainer.h"

#include "engine/collision/OBBTree.h"
#include "engine/foundation/KRMath.h"
#include "engine/foundation/KRText.h"
#include "engine/mesh/MeshNode.h"
#include "engine/scene/level/PortalNode.h"
#include "engine/scene/level/WalkingSpace.h"

#include <algorithm>

namespace
{
// The ground is felt for with a sphere, from a little above the point.
constexpr float PROBE_ABOVE = 30, PROBE_LENGTH = 4000, PROBE_RADIUS = 10;
constexpr float NEXT_STOREY = 30; // a floor so much above a point is not its own

// A floor that a point may belong to
struct Candidate
{
	WalkingSpace *space = nullptr;
	bool inside = false;
	float height = 0; // over the point
};

bool IsIndestructibleMesh(const Node &node)
{
	return node.IsNodeOfType(NODECLASS_MESH) && !static_cast<const MeshNode &>(node).IsDestructible();
}
} // namespace

Node *KRSceneContainer::GetNode(const char *name) const
{
	for (const KRLinkItem<Node> *item = m_Nodes.GetFirstItem(); item; item = item->GetNext())
		if (!StringCompare(item->GetObject()->GetName(), name, true))
			return item->GetObject();
	return nullptr;
}

std::vector<KRSceneContainer *> KRSceneContainer::GetNeighbours() const
{
	std::vector<KRSceneContainer *> neighbours;
	for (const PortalNode *portal : m_Portals)
		if (KRSceneContainer *scene = portal->GetSceneBehind();
		    scene && scene != this && !std::ranges::count(neighbours, scene))
			neighbours.push_back(scene);
	return neighbours;
}

void KRSceneContainer::BuildNodeListInSphere(KRVECTOR3 centre, float radius, NodeList *list, NodeClassMask include,
                                             NodeClassMask exclude, int32_t depth, bool matchAny, bool destructibleOnly)
{
	const auto isWanted = [&](Node &node)
	{
		const bool included = matchAny ? node.GetClassMask() & include : node.IsNodeOfType(include);
		return included && !(node.GetClassMask() & exclude) && node.InRadius(centre, radius) &&
		       !(destructibleOnly && IsIndestructibleMesh(node)) &&
		       !(depth > 0 && std::count(list->items, list->items + list->count, &node));
	};
	ForEachNode(
	    [&](Node &node)
	    {
		    if (list->count < list->capacity && isWanted(node))
			    list->items[list->count++] = &node;
	    });
	if (depth == 0)
		for (KRSceneContainer *neighbour : GetNeighbours())
			neighbour->BuildNodeListInSphere(centre, radius, list, include, exclude, 1, matchAny, false);
}

std::optional<TRIANGLE_COLLISION_DATA> KRSceneContainer::SphereIntersectsNode(const Sweep &sweep,
                                                                              NodeClassMask leaveOut)
{
	if (sweep.move == KRVECTOR3())
		return {};

	std::optional<TRIANGLE_COLLISION_DATA> nearest;
	for (const KRLinkItem<Node> *item = m_Nodes.GetFirstItem(); item; item = item->GetNext())
	{
		Node *node = item->GetObject();
		if (node->HasFlag(NODE_ANSWERS_SWEEPS) && node != sweep.ignore && !(node->GetClassMask() & leaveOut))
			KeepNearest(nearest, node->SphereIntersectsNode(sweep));
	}
	return nearest;
}

std::optional<TRIANGLE_COLLISION_DATA> KRSceneContainer::SphereIntersectsTerrain(const Sweep &sweep)
{
	if (sweep.mask & SWEEP_PORTALS && sweep.move == KRVECTOR3())
		return {};

	std::optional<TRIANGLE_COLLISION_DATA> nearest;
	for (const auto &tree : m_Terrain)
		KeepNearest(nearest, tree->SphereIntersectsOBBTree(sweep, m_Matrix));
	if (nearest)
		nearest->scene = this;
	if (sweep.mask & SWEEP_PORTALS)
		for (PortalNode *portal : m_Portals)
			KeepNearest(nearest, portal->SphereIntersectsNode(sweep));
	return nearest;
}

std::optional<TRIANGLE_COLLISION_DATA> KRSceneContainer::SphereIntersectsAnything(const Sweep &sweep)
{
	std::optional<TRIANGLE_COLLISION_DATA> nearest = SphereIntersectsNode(sweep);
	KeepNearest(nearest, SphereIntersectsTerrain(sweep));
	return nearest;
}

KRSceneContainer *KRSceneContainer::FollowThroughPortal(KRVECTOR3 start, KRVECTOR3 move)
{
	for (PortalNode *portal : m_Portals)
		if (portal->GetSceneBehind() && portal->SphereIntersectsNode({start, move, 0, SWEEP_PORTALS}))
			return portal->GetSceneBehind();
	return this;
}

bool KRSceneContainer::GetTerrainHeight(KRVECTOR3 point, float *height)
{
	const auto ground = SphereIntersectsTerrain(
	    {point + WORLD_UP * PROBE_ABOVE, WORLD_UP * -PROBE_LENGTH, PROBE_RADIUS, SWEEP_COLLIDEABLE});
	*height = ground ? ground->point.z : NO_TERRAIN;
	return ground.has_value();
}

bool KRSceneContainer::OBBTreeIntersectsTerrain(const OBBTree &tree, const KRMATRIX &matrix)
{
	return !m_Terrain.empty() && tree.DebugTestIntersect(*m_Terrain.front(), m_Matrix, matrix);
}

// The floor nearest in height, where one that holds the point goes before one that is only near it. But when that is
// the storey above, the highest floor below the point.
WalkingSpace *KRSceneContainer::GetObstacleSpace(KRVECTOR3 point) const
{
	Candidate nearest, below;
	for (WalkingSpace *space : m_ObstacleSpaces)
	{
		if (!space->IsInReach(point))
			continue;
		const Candidate floor = {space, space->PointInsideSpace(point), space->GetFloorHeight() - point.z};
		if (!nearest.space || floor.inside > nearest.inside ||
		    (floor.inside == nearest.inside && std::abs(floor.height) < std::abs(nearest.height)))
			nearest = floor;
		if (floor.height < 0 && (!below.space || (floor.height > below.height && floor.inside >= below.inside)))
			below = floor;
	}
	return below.space && nearest.height >= NEXT_STOREY ? below.space : nearest.space;
}

int32_t KRSceneContainer::GetObstacleSpaceID(KRVECTOR3 point) const
{
	const WalkingSpace *space = GetObstacleSpace(point);
	return space ? space->GetID() : -1;
}

bool KRSceneContainer::ApplyShockWave(const ShockWaveInfo &wave, uint32_t depth)
{
	const KRVECTOR3 centre = TransformPoint((m_Bounds.min + m_Bounds.max) / 2, m_Matrix);
	if (Distance(centre, wave.vOrigin) > wave.fRange + m_Bounds.GetRadius())
		return false;

	ForEachNode([&wave](Node &node) { node.ApplyShockWave(wave); });
	if (depth == 0)
		for (KRSceneContainer *neighbour : GetNeighbours())
			neighbour->ApplyShockWave(wave, 1);
	return true;
}
