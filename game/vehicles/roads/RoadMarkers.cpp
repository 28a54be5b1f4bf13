#include "game/vehicles/roads/RoadMarkers.h"

#include "game/vehicles/roads/RoadManager.h"

RoadNode::~RoadNode()
{
	if (IsLinked())
		gRoadManager->RemoveRoadPoint(m_nIndex);
}

void RoadNode::SetPrevRoadNode(const RoadNode *previous)
{
	if (previous)
		gRoadManager->SetNextRoad(previous->m_nIndex, m_nIndex);
	else if (const RoadPoint *point = gRoadManager->GetRoadPoint(m_nIndex))
		gRoadManager->SetNextRoad(point->previous, NO_POINT);
}

void RoadNode::MirrorScene()
{
	gRoadManager->SetRoadPointScene(m_nIndex, GetScene());
}

void RoadNode::MirrorPlacement()
{
	gRoadManager->MoveRoadPoint(m_nIndex, GetPos());
}

bool RoadNode::IsPickable() const
{
	return gRoadManager->m_bMarkersPickable;
}

IntersectionNode::~IntersectionNode()
{
	if (IsLinked())
		gRoadManager->RemoveIntersectionPoint(m_nIndex, m_nPoint);
}

void IntersectionNode::SetRoadNode(const RoadNode *end)
{
	gRoadManager->AttachRoad(m_nIndex, m_nPoint, end ? end->GetIndex() : NO_POINT);
}

void IntersectionNode::MirrorScene()
{
	gRoadManager->SetIntersectionPointScene(m_nIndex, m_nPoint, GetScene());
}

void IntersectionNode::MirrorPlacement()
{
	gRoadManager->MoveIntersectionPoint(m_nIndex, m_nPoint, GetPos());
}

bool IntersectionNode::IsPickable() const
{
	return gRoadManager->m_bMarkersPickable;
}
