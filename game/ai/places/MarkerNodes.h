#pragma once

#include "engine/scene/BoneNode.h"
#include "game/ai/places/PointTable.h"

class DoorwayNode;

// The level editor's grip on one record of a manager: moving or turning the node, or giving it another scene, is
// written through to the record, and deleting it removes the record. The record is what a scenario holds, never the
// marker.
class MarkerNode : public BoneNode
{
public:
	// In the point's scene, which owns it. Its second row is the direction.
	template <class Marker>
	static Marker &Create(const std::string &name, int32_t index, const PlacedPoint &point,
	                      KRVECTOR3 direction = {0, 1, 0})
	{
		auto *marker = new Marker;
		marker->Link(name, index, point, direction);
		return *marker;
	}

	int32_t GetIndex() const { return m_nIndex; } // NO_POINT while it stands for nothing

	void SetScene(KRSceneContainer *scene) override;
	void SetTransform(const KRMATRIX &world, bool movePhysics = true) override;
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsNode(const Sweep &sweep) override;
	uint32_t SaveScenario(KRFile *, const char * = nullptr) override { return 0; }

protected:
	MarkerNode(NodeClassMask classBit, float radius);
	bool IsLinked() const { return m_nIndex != NO_POINT; }
	KRVECTOR3 GetDirection() const { return m_World.GetRow(1); }

	virtual void MirrorScene() = 0;
	virtual void MirrorPlacement() = 0;
	virtual bool IsPickable() const { return true; }

	int32_t m_nIndex = NO_POINT;

private:
	void Link(const std::string &name, int32_t index, const PlacedPoint &point, KRVECTOR3 direction);
};

// "cover"
class CoverNode : public MarkerNode
{
public:
	CoverNode() : MarkerNode(NODECLASS_COVER, 12) {}
	~CoverNode() override;
	Node *Duplicate(const char *name, const KRVECTOR3 *offset, Node *target) override;

private:
	void MirrorScene() override;
	void MirrorPlacement() override;
};

// "info"
class InfoNode : public MarkerNode
{
public:
	InfoNode() : MarkerNode(NODECLASS_INFO, 10) {}
	~InfoNode() override;
	Node *Duplicate(const char *name, const KRVECTOR3 *offset, Node *target) override; // never into a target
	void Stretch(KRVECTOR3 change) override;                                           // the point's radius

private:
	void MirrorScene() override;
	void MirrorPlacement() override;
};

// "path"
class PathNode : public MarkerNode
{
public:
	PathNode() : MarkerNode(NODECLASS_PATH, 2) {}
	~PathNode() override;
	uint32_t GetCommandHandlerType() const override { return FourCC("Path"); }

private:
	void MirrorScene() override;
	void MirrorPlacement() override;
};

// "obstaclelink": one end of a link between two floors
class ObstacleLinkNode : public MarkerNode
{
public:
	ObstacleLinkNode() : MarkerNode(NODECLASS_OBSTACLE_LINK, 5) {}
	~ObstacleLinkNode() override;
	void SetSecondEnd(ObstacleLinkNode &second) { m_pSecondEnd = &second; } // which the first takes along

private:
	void MirrorScene() override;
	void MirrorPlacement() override;

	Handle<ObstacleLinkNode> m_pSecondEnd;
};

// "takedown": a stack or go-to point of a doorway
class TakeDownNode : public MarkerNode
{
public:
	TakeDownNode() : MarkerNode(NODECLASS_TAKE_DOWN, 20) {}
	~TakeDownNode() override;
	void SetDoorway(DoorwayNode *doorway, bool goTo); // null when the doorway has removed the point

private:
	void MirrorScene() override;
	void MirrorPlacement() override;
	bool IsPickable() const override;

	Handle<DoorwayNode> m_pDoorway;
	bool m_bGoTo = false;
};
