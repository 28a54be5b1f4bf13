#pragma once

#include "game/ai/navigation/AStarNode.h"
#include "game/ai/navigation/Outline.h"

#include <memory>
#include <optional>
#include <string>

class PortalNode;

// One closed outline on the floor of an obstacle space, which soldiers walk around, with the nodes of the navigation
// graph that stand on it. An inverted one runs the other way round: it is the boundary that they stay inside. Outlines
// already keep a man's width from the walls, so a path is a line without a width.
class Obstacle
{
public:
	// Where a segment crosses the outline
	struct Crossing
	{
		KRVECTOR3 point;
		size_t edge = 0; // from this vertex to the next
	};
	struct NearestEdge
	{
		OutlineEdge edge; // with the free ground to its right
		KRVECTOR3 point;
		float distanceSquared = 0;
	};

	Obstacle(std::string name, Outline vertices, float height);

	const std::string &GetName() const { return m_sName; }
	const Outline &GetVertices() const { return m_aVertices; }
	OutlineEdge GetFacingEdge(size_t index) const; // with the free ground to its right, also after a mirroring
	KRVECTOR3 GetCentre() const { return m_vCentre; }
	float GetRadius() const { return m_fRadius; } // with a margin
	float GetWorldHeight() const { return m_fWorldHeight; }
	bool IsInverted() const { return m_bInverted; }
	bool IsMirrored() const { return m_bMirrored; }
	int32_t GetIndex() const { return m_nIndex; }

	// Points and segments
	bool PointInsideHull(KRVECTOR3 point) const;
	bool PointInsideObstacle(KRVECTOR3 point) const; // of an inverted one: on the walkable side
	std::optional<Crossing> SegmentIntersectsObstacle(KRVECTOR3 a, KRVECTOR3 b) const; // the crossing nearest to a
	std::optional<NearestEdge> GetNearestEdgeToPoint(KRVECTOR3 point) const;           // none without vertices
	KRVECTOR3 PushPointOutsideObstacle(KRVECTOR3 point) const; // a little beyond the nearest edge
	bool IntersectsObstacle(const Obstacle &other) const;      // their outlines meet
	bool IsEnclosedByObstacle(const Obstacle &other) const;    // hull within hull

	// Its nodes: one at each convex corner, and any number of portal nodes
	std::vector<AStarNode> &GetCornerNodes() { return m_aCorners; }
	const std::vector<std::unique_ptr<PortalAStarNode>> &GetPortalNodes() const { return m_aPortals; }
	AStarNode *GetNodeByIndicies(uint32_t index, uint16_t kind); // null when there is none
	int32_t GetAStarNodeIndex(const AStarNode &node) const;      // among those of its kind, or -1

private:
	// It changes through its space alone, which keeps an index of all outlines and nodes.
	friend class NavigationFile;
	friend class ObstacleSpace;

	void Number(int32_t space, int32_t index);
	void SetTransform(const KRMATRIX &transform);
	void EliminateTinyEdges();
	PortalAStarNode &AddPortalAStarNode(KRVECTOR3 position, uint16_t kind);
	void AddPortalNode(PortalNode &portal); // nodes along the whole width of a scene's portal

	void Survey();
	void CalculateBoundingInformation();
	void CreateAStarNodesFromConvexVertices();
	void PlaceCorner(AStarNode &corner) const; // on its vertex
	bool IsOutOfReach(KRVECTOR3 point) const;

	std::string m_sName;
	Outline m_aVertices;
	std::vector<uint8_t> m_abOnHull;
	std::vector<AStarNode> m_aCorners;
	std::vector<std::unique_ptr<PortalAStarNode>> m_aPortals;
	KRMATRIX m_Transform; // without its height, which is part of the world height
	KRVECTOR3 m_vCentre;
	float m_fRadius = 0;
	float m_fBaseHeight, m_fWorldHeight; // before and after the transform
	int32_t m_nSpace = 0, m_nIndex = 0;
	int32_t m_nFirstOfMesh = 0; // an index: obstacles that were added together move and leave together
	bool m_bMirrored = false;   // then clockwise is the way round a thing
	bool m_bInverted = false;
	bool m_bMerged = false;
	const Node *m_pThing = nullptr; // whose footprint it is, if it comes and goes; only to be compared
};

using Obstacles = std::vector<std::unique_ptr<Obstacle>>;
