#pragma once

#include "game/ai/places/MarkerNodes.h"

// "roadpoint"
class RoadNode : public MarkerNode
{
public:
	RoadNode() : MarkerNode(NODECLASS_ROAD, 12) {}
	~RoadNode() override;
	void SetPrevRoadNode(const RoadNode *previous); // null begins a road here

private:
	void MirrorScene() override;
	void MirrorPlacement() override;
	bool IsPickable() const override;
};

// "intersection": one point of the outline. Its index is the intersection's.
class IntersectionNode : public MarkerNode
{
public:
	IntersectionNode() : MarkerNode(NODECLASS_INTERSECTION, 5) {}
	~IntersectionNode() override;
	void SetOutlinePoint(int32_t point) { m_nPoint = point; }
	void SetRoadNode(const RoadNode *end); // of the road that leaves here; null for none

private:
	void MirrorScene() override;
	void MirrorPlacement() override;
	bool IsPickable() const override;

	int32_t m_nPoint = NO_POINT;
};
