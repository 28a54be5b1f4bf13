#pragma once

#include "engine/foundation/Handle.h"
#include "engine/foundation/KRTypes.h"

#include <algorithm>
#include <cfloat>
#include <cstdint>
#include <vector>

class DoorwayNode;
class Node;
struct PortalAStarNode;

// What a node of the navigation graph is: a corner has the first bit alone, a portal node the first two.
enum : uint16_t
{
	ASTAR_NODE = 0x1,
	ASTAR_PORTAL = 0x2,
	ASTAR_LADDER = 0x4,
	ASTAR_DOOR = 0x8,
};

constexpr float SAME_NODE_PLACE = 1; // two nodes that are nearer stand on one spot

// A place where a path may turn. Nodes never move in memory, so they point at each other freely.
struct AStarNode
{
	bool IsPortal() const { return kind & ASTAR_PORTAL; }
	bool IsPlainPortal() const { return (kind & (ASTAR_PORTAL | ASTAR_LADDER | ASTAR_DOOR)) == ASTAR_PORTAL; }
	// A shortest path is a taut string: it grazes a corner, and never comes from where both its edges are seen.
	bool IsTangentFrom(KRVECTOR3 point) const
	{
		const auto getHeight = [&](KRVECTOR2 normal)
		{ return normal.x * (point.x - position.x) + normal.y * (point.y - position.y); };
		return std::min(getHeight(normals[0]), getHeight(normals[1])) <= SAME_NODE_PLACE;
	}
	PortalAStarNode *AsPortal();
	PortalAStarNode *GetPartner() const;
	DoorwayNode *GetDoorway() const; // null unless it is a door node
	bool IsInDoorway() const;        // a door's crossing node, or the portal's node that it leads to

	std::vector<AStarNode *> neighbours; // those of its space that it reaches in a straight line
	std::vector<AStarNode *> tangents;   // of those, where the line grazes both
	KRVECTOR3 position;                  // at height 0
	KRVECTOR3 lookout;                   // where lines of sight end: off the outline that a corner stands on
	KRVECTOR2 normals[2];                // of a corner's edges
	uint16_t obstacle = 0, space = 0;
	uint16_t kind = ASTAR_NODE;
	uint16_t vertex = 0; // of a corner
	bool onHull = false;

	// What the last search has left
	struct Search
	{
		AStarNode *parent = nullptr;
		float cost = 0;     // of the best known way from the start
		float estimate = 0; // that, and the least that the rest may cost; 0 for a node that was not touched
		uint32_t entry = 0; // in the open list, while it is open
		bool open = false, closed = false;
	} search;
};

// Where a path leaves its space, or passes a door: it goes on from the partner.
struct PortalAStarNode : AStarNode
{
	PortalAStarNode() { kind |= ASTAR_PORTAL; }
	PortalAStarNode(const PortalAStarNode &) = delete;
	~PortalAStarNode() { SetPartner(nullptr); }

	void SetPartner(PortalAStarNode *other); // both ways; former partners are left without one

	Handle<Node> owner; // the doorway, ladder or portal; none for an end of a link
	PortalAStarNode *partner = nullptr;
};

inline PortalAStarNode *AStarNode::AsPortal()
{
	return IsPortal() ? static_cast<PortalAStarNode *>(this) : nullptr;
}

inline PortalAStarNode *AStarNode::GetPartner() const
{
	return IsPortal() ? static_cast<const PortalAStarNode *>(this)->partner : nullptr;
}

// The open list: a binary min-heap on the estimate. No node passes another of the same estimate.
class AStarNodePriorityQueue
{
public:
	void Add(AStarNode &node);        // it becomes open
	AStarNode *Remove();              // the one of the lowest estimate, which becomes closed; null when there is none
	void UpdateNode(AStarNode &node); // after its estimate has changed; adds one that is not open
	void Clear();                     // closes them all
	float GetLowestEstimate() const { return IsEmpty() ? FLT_MAX : m_aHeap[0]->search.estimate; }
	bool IsEmpty() const { return m_aHeap.empty(); }

private:
	void Place(AStarNode &node, uint32_t entry);
	void SiftUp(AStarNode &node, uint32_t entry);
	void SiftDown(AStarNode &node, uint32_t entry);

	std::vector<AStarNode *> m_aHeap;
};
