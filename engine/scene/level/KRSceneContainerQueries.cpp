#include "engine/scene/level/KRSceneContainer.h"

#include "engine/collision/NearestContact.h"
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

Node *KRSceneContainer::SphereIntersectsNode(KRVECTOR3 start, KRVECTOR3 move, float radius, uint32_t flags,
                                             NodeClassMask leaveOut)
{
	if (move == KRVECTOR3())
		return nullptr;

	NearestContact contact;
	Node *nearest = nullptr;
	for (const KRLinkItem<Node> *item = m_Nodes.GetFirstItem(); item; item = item->GetNext())
	{
		Node *node = item->GetObject();
		const bool isAsked =
		    node->HasFlag(NODE_ANSWERS_SWEEPS) && node != gCollisionData.ignore && !(node->GetClassMask() & leaveOut);
		if (isAsked && contact.Offer(node->SphereIntersectsNode(start, move, radius, flags)))
			nearest = node;
	}
	contact.Publish();
	return nearest;
}

bool KRSceneContainer::SphereIntersectsTerrain(KRVECTOR3 start, KRVECTOR3 move, float radius, uint32_t flags)
{
	NearestContact contact;
	if (flags & SWEEP_PORTALS && move == KRVECTOR3())
		return contact.Publish();

	for (const auto &tree : m_Terrain)
		if (tree->SphereIntersectsOBBTree(start, move, radius, m_Matrix, flags))
		{
			gCollisionData.TransformContact(m_Matrix);
			gCollisionData.scene = this;
			contact.Offer(true);
		}
	if (flags & SWEEP_PORTALS)
		for (PortalNode *portal : m_Portals)
			contact.Offer(portal->SphereIntersectsNode(start, move, radius, flags));
	return contact.Publish();
}

bool KRSceneContainer::SphereIntersectsAnything(KRVECTOR3 start, KRVECTOR3 move, float radius, uint32_t flags)
{
	NearestContact contact;
	contact.Offer(SphereIntersectsNode(start, move, radius, flags));
	contact.Offer(SphereIntersectsTerrain(start, move, radius, flags));
	return contact.Publish();
}

bool KRSceneContainer::GetTerrainHeight(KRVECTOR3 point, float *height)
{
	const bool found = SphereIntersectsTerrain(point + WORLD_UP * PROBE_ABOVE, WORLD_UP * -PROBE_LENGTH, PROBE_RADIUS,
	                                           SWEEP_COLLIDEABLE);
	*height = found ? gCollisionData.point.z : NO_TERRAIN;
	return found;
}

bool KRSceneContainer::OBBTreeIntersectsTerrain(const OBBTree &tree, const KRMATRIX &matrix)
{
	const bool touches = !m_Terrain.empty() && tree.DebugTestIntersect(*m_Terrain.front(), m_Matrix, matrix);
	gCollisionData.scene = touches ? this : nullptr;
	if (touches)
		gCollisionData.node = nullptr;
	return touches;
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
