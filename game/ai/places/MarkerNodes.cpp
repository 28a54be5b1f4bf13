/*
 * Ties editor nodes to the records of the managers and doorways. MarkerNode catches each change of
 * scene or transform, lets BoneNode apply it, and then has the subclass copy the result into its
 * record by index. Destroying a linked marker removes its record. Until a marker is linked it
 * writes nothing, which lets it be set up from the record without disturbing it.
 */
#include "game/ai/places/MarkerNodes.h"

#include "engine/foundation/KRMath.h"
#include "engine/scene/level/Environment.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/ai/places/DoorwayNode.h"
#include "game/ai/places/InfoPointManager.h"
#include "game/ai/places/PathManager.h"

#include <algorithm>

MarkerNode::MarkerNode(NodeClassMask classBit, float radius)
{
	m_nClassMask |= classBit;
	SetVisible(true);
	SetBSRadius(radius);
}

void MarkerNode::Link(const std::string &name, int32_t index, const PlacedPoint &point, KRVECTOR3 direction)
{
	Init(name.c_str(), true);
	SetScene(point.GetScene());
	// The direction should be level and of unit length; a vertical one would make the cross
	// product zero. Direction (0, 1, 0) with up (0, 0, 1) gives (1, 0, 0) as the first row, so the
	// node is unturned.
	Place(MatrixFromRows(Cross(direction, WORLD_UP), direction, WORLD_UP, point.position));
	// Set last, because IsLinked turns true here and the steps above would otherwise write
	// half-finished state back to the record.
	m_nIndex = index;
}

void MarkerNode::SetScene(KRSceneContainer *scene)
{
	BoneNode::SetScene(scene);
	if (IsLinked())
		MirrorScene();
}

void MarkerNode::SetTransform(const KRMATRIX &world, bool movePhysics)
{
	// The base goes first, as MirrorPlacement reads position and direction from the new matrix.
	BoneNode::SetTransform(world, movePhysics);
	if (IsLinked())
		MirrorPlacement();
}

std::optional<TRIANGLE_COLLISION_DATA> MarkerNode::SphereIntersectsNode(const Sweep &sweep)
{
	if (!(sweep.mask & GetSphereIntersectFlags()) || !IsPickable())
		return {};
	return SweepOwnSphere(sweep, GetBSRadius());
}

CoverNode::~CoverNode()
{
	if (IsLinked())
		gCoverPointManager->RemoveCoverPoint(m_nIndex);
}

Node *CoverNode::Duplicate(const char *name, const KRVECTOR3 *offset, Node *target)
{
	// Without a target the record is duplicated first, and the node that comes back becomes the
	// target. If there is none, nothing is copied.
	if (!target)
		target = gCoverPointManager->DuplicateCoverPoint(m_nIndex);
	return target ? Node::Duplicate(name, offset, target) : nullptr;
}

void CoverNode::MirrorScene()
{
	gCoverPointManager->SetCoverPointScene(m_nIndex, GetScene());
}

void CoverNode::MirrorPlacement()
{
	gCoverPointManager->MoveCoverPointTo(m_nIndex, GetPos());
	gCoverPointManager->SetCoverPointDirection(m_nIndex, GetDirection());
}

InfoNode::~InfoNode()
{
	if (IsLinked())
		gInfoPointManager->RemoveInfoPoint(m_nIndex);
}

Node *InfoNode::Duplicate(const char *, const KRVECTOR3 *offset, Node *target)
{
	const InfoPoint *point = gInfoPointManager->GetInfoPoint(m_nIndex);
	if (target || !gEditor || !point)
		return nullptr;
	// Copied by value, so the offset leaves the original record alone. The name passed in is not
	// used; the new marker is named after its index.
	InfoPoint copy = *point;
	copy.position += offset ? *offset : KRVECTOR3{};
	return gInfoPointManager->AddInfoPoint(copy);
}

void InfoNode::Stretch(KRVECTOR3 change)
{
	// Half the sum of the three axes is added: radius 10 with change (4, 0, 2) becomes 13, and
	// (-30, 0, 0) would give -5, which is held at 0.
	if (const InfoPoint *point = gInfoPointManager->GetInfoPoint(m_nIndex))
		gInfoPointManager->SetInfoPointRadius(m_nIndex,
		                                      std::max(0.0f, point->radius + (change.x + change.y + change.z) / 2));
}

void InfoNode::MirrorScene()
{
	gInfoPointManager->SetInfoPointScene(m_nIndex, GetScene());
}

void InfoNode::MirrorPlacement()
{
	// These setters change only the record and not the marker, so the call does not come back
	// here.
	gInfoPointManager->SetInfoPointPosition(m_nIndex, GetPos());
	gInfoPointManager->SetInfoPointDirection(m_nIndex, GetDirection());
}

PathNode::~PathNode()
{
	if (IsLinked())
		gPathManager->RemovePathPoint(m_nIndex);
}

void PathNode::MirrorScene()
{
	gPathManager->SetPathPointScene(m_nIndex, GetScene());
}

void PathNode::MirrorPlacement()
{
	gPathManager->MovePathPointTo(m_nIndex, GetPos());
}

ObstacleLinkNode::~ObstacleLinkNode()
{
	if (IsLinked())
		gObstacleManager->RemoveObstacleLinkPair(m_nIndex);
}

void ObstacleLinkNode::MirrorScene()
{
	gObstacleManager->EditorSetObstacleLinkPointScene(m_nIndex, GetScene());
}

void ObstacleLinkNode::MirrorPlacement()
{
	gObstacleManager->EditorMoveObstacleLinkPointTo(m_nIndex, GetPos());
	// The second marker is put where the manager now has its point. Handles should run one way,
	// from first to second, or the ends could keep moving each other.
	if (ObstacleLinkNode *second = m_pSecondEnd.Get())
		second->SetPos(gObstacleManager->GetObstacleLinkPoint(second->m_nIndex));
}

TakeDownNode::~TakeDownNode()
{
	// The handle takes the place of the IsLinked test: it is null before SetDoorway and after the
	// doorway has dropped the point.
	if (DoorwayNode *doorway = m_pDoorway.Get())
		doorway->RemoveTakeDownPoint(m_nIndex, m_bGoTo);
}

void TakeDownNode::SetDoorway(DoorwayNode *doorway, bool goTo)
{
	m_pDoorway = doorway;
	m_bGoTo = goTo;
}

void TakeDownNode::MirrorScene()
{
	if (DoorwayNode *doorway = m_pDoorway.Get())
		doorway->SetTakeDownNodeScene(m_nIndex, m_bGoTo, GetScene());
}

void TakeDownNode::MirrorPlacement()
{
	if (DoorwayNode *doorway = m_pDoorway.Get())
	{
		doorway->SetTakeDownNodePosition(m_nIndex, m_bGoTo, GetPos());
		// The doorway ignores this for stack points, so turning their markers changes nothing in
		// the record.
		doorway->SetTakeDownNodeDirection(m_nIndex, m_bGoTo, GetDirection());
	}
}

bool TakeDownNode::IsPickable() const
{
	// In the editor a doorway's markers can be picked only while it shows them; one without a
	// doorway stays pickable, so it can still be selected.
	return !gEditor || !m_pDoorway || m_pDoorway.Get()->m_bShowsTakeDownPoints;
}
