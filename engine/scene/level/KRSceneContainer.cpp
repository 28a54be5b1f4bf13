#include "engine/scene/level/KRSceneContainer.h"

#include "engine/collision/OBBTree.h"
#include "engine/foundation/KRMath.h"
#include "engine/foundation/KRUnknown.h"
#include "engine/mesh/CharacterBody.h"
#include "engine/mesh/GeometryDecal.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/materials/BaseMaterial.h"
#include "engine/scene/level/KRZone.h"
#include "engine/scene/level/PortalNode.h"
#include "engine/scene/level/WalkingSpace.h"

#include <algorithm>

namespace
{
constexpr size_t ONE_TEXTURE_MATERIALS = 2, VOLUME_LIGHT_MATERIALS = 11; // places in a mask
constexpr uint32_t ALL_MATERIALS = 0xFFFFFFFF;
constexpr uint32_t GLOW = KRMATERIAL_ATTENUABLE | KRMATERIAL_SELFILLUM | KRMATERIAL_NOLIGHTMAP | KRMATERIAL_ALPHABLEND;
constexpr float DARKEST_LIGHT = 0.001f; // night vision divides by it

void RefreshNode(Node &node, KRAbsoluteTime now)
{
	const bool loading = now == KRAbsoluteTime(); // then everything has its first refresh
	const bool isDue = loading || (node.GetLastUpdateTime() < now && node.NeedRefresh());
	if (!isDue || node.IsNodeOfType(NODECLASS_CAMERA))
		return;
	if (node.IsDeletionPending() || (node.UpdateNodeTime(now) && node.Refresh(now) == REFRESH_DELETE_ME))
		delete &node;
}
} // namespace

SceneLook::SceneLook()
{
	zoneMask.fill(ALL_MATERIALS);
	nodeMask = zoneMask;
}

void SceneLook::ShowGlows(bool show)
{
	for (MaterialMask *mask : {&zoneMask, &nodeMask})
	{
		(*mask)[ONE_TEXTURE_MATERIALS] = show ? ALL_MATERIALS : ~GLOW;
		(*mask)[VOLUME_LIGHT_MATERIALS] = show ? ALL_MATERIALS : ~uint32_t(KRMATERIAL_ATTENUABLE);
	}
}

void SceneLook::SetLighting(bool on, KRVECTOR4 color)
{
	vAttenuationColor = {std::max(color.x, DARKEST_LIGHT), std::max(color.y, DARKEST_LIGHT),
	                     std::max(color.z, DARKEST_LIGHT), 1};
	bLightingOn = on;
	ShowGlows(on);
}

KRSceneContainer::KRSceneContainer(const char *name) : KRResource(KRRESOURCE_SCENECONTAINER, name) {}

KRSceneContainer::~KRSceneContainer()
{
	while (!m_ObstacleSpaces.empty())
	{
		WalkingSpace *space = m_ObstacleSpaces.front();
		space->SetScene(nullptr);
		if (gWalkingSpaceOwner)
			gWalkingSpaceOwner->ReleaseObstacleSpace(space->GetID());
	}

	// Ours first: a node that only leaves takes along what it carries. A dying node may also make or bring another.
	const auto findOwnNode = [this]
	{
		const KRLinkItem<Node> *item = m_Nodes.GetFirstItem();
		while (item && item->GetObject()->OwnedByOtherNode())
			item = item->GetNext();
		return item ? item->GetObject() : nullptr;
	};
	while (Node *node = findOwnNode())
		delete node;
	ForEachNode([](Node &node) { node.SetScene(nullptr); });
}

void KRSceneContainer::AddZone(std::unique_ptr<KRZone> zone)
{
	if (m_Zones.empty())
		m_Bounds = zone->GetBounds();
	m_Bounds.Merge(&zone->GetBounds());
	m_Zones.push_back(std::move(zone));
}

void KRSceneContainer::AddTerrain(std::unique_ptr<OBBTree> tree)
{
	m_Terrain.push_back(std::move(tree));
}

PortalNode &KRSceneContainer::AddPortal(const char *name, const std::array<KRVECTOR3, 4> &corners,
                                        const KRMATRIX &matrix)
{
	auto *portal = new PortalNode;
	portal->Init(name, true);
	portal->SetStoredName(name);
	portal->SetLocalCorners(corners);
	portal->Place(matrix);
	portal->SetScene(this);
	return *portal;
}

void KRSceneContainer::FixPortals()
{
	for (PortalNode *portal : m_Portals)
		portal->LinkToNearest();
}

bool KRSceneContainer::IsWithinBounds(KRVECTOR3 point) const
{
	const KRVECTOR3 local = TransformPoint(point, m_InverseMatrix);
	return Max(m_Bounds.min, Min(local, m_Bounds.max)) == local;
}

void KRSceneContainer::SetMatrix(const KRMATRIX &matrix, bool moveNodes)
{
	if (moveNodes)
		ForEachNode([&](Node &node) { node.Place(node.GetTransform() * m_InverseMatrix * matrix); });
	m_Matrix = matrix;
	m_InverseMatrix = Inverse(matrix);
	for (WalkingSpace *space : m_ObstacleSpaces)
		space->PlaceObstacles(matrix);
}

void KRSceneContainer::RemoveNode(Node &node)
{
	m_Nodes.Remove(&node);
	std::ranges::replace(m_VisibleNodes, &node, nullptr);
}

void KRSceneContainer::AdjustVisibilityDistances(float distance)
{
	ForEachNode(
	    [distance](Node &node)
	    {
		    if (CharacterBody *character = CharacterBody::From(&node))
			    character->SetVisibleDistance(distance);
	    });
}

void KRSceneContainer::AddGeometryDecal(Mesh *mesh, int32_t material, GEOMETRYDECAL_MODE mode, const KRMATRIX &matrix,
                                        uint32_t list)
{
	if (list >= DECAL_LISTS)
		return;
	auto &decals = m_Decals[list];
	if (decals.size() > gKRRenderer->GetSceneDecalLimit())
		decals.erase(decals.begin());
	decals.push_back(std::make_unique<GeometryDecal>(mesh, material, mode, matrix));
}

void KRSceneContainer::RemoveDecals()
{
	for (auto &decals : m_Decals)
		decals.clear();
}

void KRSceneContainer::AssociateObstacleSpaces()
{
	for (const uint32_t id : std::exchange(m_PendingSpaces, {}))
		if (WalkingSpace *space = gWalkingSpaceOwner ? gWalkingSpaceOwner->FindSpace(int32_t(id)) : nullptr)
			space->SetScene(this);
}

bool KRSceneContainer::LoadObstacleRSRC(const char *mesh)
{
	return mesh && gWalkingSpaceOwner && gWalkingSpaceOwner->AddObstaclesFromMesh(*this, mesh);
}

void KRSceneContainer::Refresh(KRAbsoluteTime now)
{
	m_RefreshHook.Run(now);
	for (const auto &zone : m_Zones)
		zone->Refresh(now);
	ForEachNode(
	    [](Node &node)
	    {
		    if (CharacterBody *character = CharacterBody::From(&node))
			    character->SetRenderOffset({});
	    });
	ForEachNode([now](Node &node) { RefreshNode(node, now); });
}
