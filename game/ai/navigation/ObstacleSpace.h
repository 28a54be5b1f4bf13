#pragma once

#include "engine/scene/level/WalkingSpace.h"
#include "game/ai/navigation/Obstacle.h"
#include "game/ai/navigation/OutlineIndex.h"

#include <cfloat>
#include <utility>

constexpr float SAME_FLOOR_HEIGHT = 30; // obstacles whose heights differ by less stand on one floor

// One walkable region of the level: a floor at one height in one scene, bounded by its inverted obstacles and holed by
// the others. It does what is local to that floor; the obstacle manager owns the spaces and plans across them.
class ObstacleSpace : public WalkingSpace
{
public:
	// What became of the start or the destination of a path
	enum class End
	{
		AsGiven,
		Moved, // out of an obstacle, or away from a shut door
		Lost   // no free ground was found
	};

	ObstacleSpace(int32_t id, std::string name) : m_nID(id), m_sName(std::move(name)) {}

	// For its scene
	int32_t GetID() const override { return m_nID; }
	const char *GetName() const override { return m_sName.c_str(); }
	float GetFloorHeight() const override { return m_fFloorHeight; }
	bool IsInReach(KRVECTOR3 point) const override;
	bool PointInsideSpace(KRVECTOR3 point) const override; // within its boundary, or just outside
	void PlaceObstacles(const KRMATRIX &sceneMatrix) override;
	void Render() const override; // ObstacleManagerDrawing.cpp

	// Obstacles
	int32_t AddObstacles(Obstacles obstacles); // the index of the first
	int32_t AddObstacle(std::unique_ptr<Obstacle> obstacle);
	void ReleaseObstacle(int32_t index);                                 // with those that were added together with it
	void SetObstacleTransform(int32_t index, const KRMATRIX &transform); // likewise
	Obstacle *GetObstacle(int32_t index) const;                          // null when there is none
	const Obstacles &GetObstacles() const { return m_aObstacles; }
	bool HasInvertedObstacle() const { return FindBoundary() != nullptr; }
	Obstacle *GetNearestObstacle(KRVECTOR3 point) const;

	// Points and lines
	bool PointInsideAnyHull(KRVECTOR3 point) const;
	bool PointInsideAnyObstacle(KRVECTOR3 point) const; // nobody can stand there
	bool SegmentIntersectsAnyObstacle(KRVECTOR3 a, KRVECTOR3 b, KRVECTOR3 *hit = nullptr) const;
	bool RayIntersectsObstacles(KRVECTOR3 start, KRVECTOR3 direction) const; // also when it starts in one
	bool SegmentIntersectsAnyDoors(KRVECTOR3 a, KRVECTOR3 b) const;          // shut ones; also when an end is near one
	// From the third attempt on it goes through the door, unless that is locked. False when no shut door is near.
	bool PushPointOutsideDoors(KRVECTOR3 &point, int32_t attempt) const;
	bool CanWalkStraight(KRVECTOR3 from, KRVECTOR3 to) const;

	// Nodes; what is not there is null, or -1
	PortalAStarNode *AddPortalAStarNode(KRVECTOR3 position, bool ladder, bool door); // null without a boundary
	void AddPortalNodeToObstacle(PortalNode &portal, int32_t index);
	void MoveAllPortalNodes(KRVECTOR3 offset); // each as far as it stays on its side of all outlines
	const std::vector<AStarNode *> &GetNodes() const { return GetIndex().nodes; }
	const std::vector<PortalAStarNode *> &GetPortalNodes() const { return GetIndex().portals; }
	AStarNode *GetNodeByIndicies(int32_t obstacle, uint32_t index, uint16_t kind) const;
	int32_t GetAStarNodeIndex(const AStarNode &node) const; // within its obstacle
	// The kind is ASTAR_LADDER, ASTAR_DOOR, or ASTAR_PORTAL for a node that is neither.
	PortalAStarNode *GetNearestPortalASNWithinRadius(KRVECTOR3 point, uint16_t kind, float radius,
	                                                 bool linkedOnly) const;

	// The two ends of a search: ObstacleSpaceSearch.cpp
	End MoveOntoFreeGround(KRVECTOR3 &point) const;
	bool IsNodeVisibleTo(const AStarNode &node, KRVECTOR3 point) const; // and of use for a path that ends there
	void OptimizePathStart(AStarNode &goal, KRVECTOR3 start) const;
	AStarNode &OptimizePathEnd(AStarNode &goal, KRVECTOR3 destination) const; // the new goal
	AStarNode *GetNearestVisibleNode(KRVECTOR3 point) const;                  // a corner
	AStarNode *GetNearestVisitedNode(KRVECTOR3 point) const;                  // a corner that the last search touched
	void PrepareSearch();                                                     // when the graph is complete
	void MarkVisited() { m_bVisited = true; }
	bool WasVisited() const { return m_bVisited; }
	void ResetAStarInfo();

	// Building the graph: ObstacleSpaceGraph.cpp
	void GenerateVisibilityGraph();
	void GenerateVisibilityForNode(AStarNode &node);
	bool NodeVisibleToNode(const AStarNode &a, const AStarNode &b) const;
	void DeleteVisibilityInfo();
	void UnlinkAllNearbyDuplicatePortals();
	void SetupAllDoors();
	void PruneOffEditorAStarPortals(); // the ends of links, which every save adds anew

	// Things that come and go while the game runs: ObstacleSpaceThings.cpp
	void AddThing(const Node &thing, const Outline &footprint); // unless it stands outside
	void RemoveThing(const Node &thing);

	// Merging: ObstacleSpaceMerging.cpp
	int32_t MergeAllOverlappingObstacles();           // how many merges; drops what lies outside the boundary
	bool MergeTwoObstacles(Obstacle &a, Obstacle &b); // false when refused; else both are gone

	bool m_bShowVisibility = false, m_bShowOutline = true; // while the manager draws
	float m_fDisplacement = 0;
	int32_t m_nReferences = 1; // scenes that have asked for a space of this name

private:
	friend class NavigationFile;

	// Follows from the obstacles, and is made anew when it is asked for after a change.
	struct Index
	{
		OutlineIndex outlines;
		std::vector<AStarNode *> nodes; // by obstacle: its corners, then its portal nodes
		std::vector<PortalAStarNode *> portals;
		std::vector<PortalAStarNode *> doors;
	};
	const Index &GetIndex() const;
	void CalculateBoundingInfo(); // after every change of the obstacles

	Obstacle *FindBoundary() const;
	void EraseObstacle(const Obstacle &obstacle);
	bool CrossesShutDoor(KRVECTOR3 a, KRVECTOR3 b) const;
	DoorwayNode *FindShutDoorNear(KRVECTOR3 point) const;
	bool IsFreeGround(KRVECTOR3 point) const;
	const Obstacle *FindObstacleToLeave(KRVECTOR3 point) const; // from where nobody can stand

	const Obstacle *FindThingAt(KRVECTOR3 point) const; // null for none
	void CutGraphBy(const Obstacle &thing);
	void JoinToGraph(AStarNode &corner);
	void MendGraph();

	void SetupDoor(const DoorwayNode &door);
	bool SetupDoorOnPortal(PortalAStarNode &crossing);

	int32_t m_nID;
	std::string m_sName;
	Obstacles m_aObstacles;
	KRVECTOR3 m_vCentre;
	float m_fRadius = -1; // around all its obstacles
	float m_fFloorHeight = FLT_MAX;
	mutable std::optional<Index> m_Index;
	std::vector<std::pair<AStarNode *, AStarNode *>> m_aCutEdges; // of the graph: a thing stands across them
	bool m_bVisited = false;                                      // the last search has left its marks in the nodes
};
