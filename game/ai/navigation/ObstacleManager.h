#pragma once

#include "engine/scene/level/WalkingSpace.h"
#include "engine/script/Manager.h"
#include "game/ai/navigation/AStarPathPoint.h"
#include "game/ai/navigation/Outline.h"
#include "game/ai/navigation/PathSearch.h"
#include "game/ai/places/PointTable.h"

#include <array>
#include <memory>
#include <span>

class Obstacle;
class ObstacleSpace;
class PortalNode;

// The navigation world ("obs"): it owns the level's obstacle spaces, knows which of them are joined, and plans the
// paths of all soldiers with A* over their visibility graph. The level maker builds that graph; the game only loads it.
class ObstacleManager : public Manager, public WalkingSpaceOwner
{
public:
	static constexpr int32_t MAX_SPACES = 100;
	static constexpr int32_t MAX_PATH_POINTS = 64; // a longer path loses its far end, and is planned on from there
	static constexpr float PATH_HEIGHT = 5;        // of the points that are handed out, above their floor
	static constexpr uint32_t CHUNK_NAVIGATION = 0x10007;

	ObstacleManager();
	~ObstacleManager() override;
	void Cleanup() override;

	// Paths: ObstacleManagerPaths.cpp
	// True with the point to go to next; false, with the destination itself, when there is no way. A straight walk has
	// that one point too. Any other path is stored, and its index is written: asking again with it gives the next
	// point, until three more paths have been stored. The destination is moved out of obstacles and onto its floor. The
	// last two arguments may be null; they get the path's index and the point's space.
	[[nodiscard]] bool GetPathAroundObstacles(AStarPathPoint &next, KRVECTOR3 start, KRVECTOR3 &destination,
	                                          int32_t startSpace, int32_t destinationSpace, uint32_t flags = 0,
	                                          int32_t *pathIndex = nullptr, int32_t *nextSpace = nullptr);
	// From the destination back to the point that was handed out last; how many were copied.
	int32_t CopyLastPath(std::span<AStarPathPoint> points) const;
	// The nearest corner that the last search got to; its space is NO_SPACE when there is none.
	AStarPathPoint GetNearestVisitedAStarPathPoint(KRVECTOR3 point) const;
	void SetFlankPoint(KRVECTOR3 point) { m_vFlankPoint = point; }
	OutlineTestCounts TakeTestCounts(); // since they were last taken

	// Spaces. An id that names none is joined to nothing and has no obstacles.
	ObstacleSpace *GetSpace(int32_t id) const; // null when there is none
	float GetSpaceHeight(int32_t id) const;    // 0 when there is none
	void SetSpaceDisplacement(int32_t id, float displacement);
	bool SpaceHasInvertedObstacle(int32_t id) const;
	bool SpaceReachableFromSpace(int32_t from, int32_t to,
	                             bool search = false); // without a search: by the level's table
	bool SpaceAdjacentToSpace(int32_t a, int32_t b, bool notByLadder, bool notByDoor) const;
	bool SpaceAdjacentByLadder(int32_t a, int32_t b) const;
	bool SegmentIntersectsAnyObstacle(KRVECTOR3 a, KRVECTOR3 b, KRVECTOR3 *hit, int32_t space) const; // hit may be null
	bool RayIntersectsObstaclesInSpace(int32_t space, KRVECTOR3 start, KRVECTOR3 direction) const;
	AStarNode *GetNodeByIndicies(int32_t space, int32_t obstacle, uint32_t index, uint16_t kind) const; // or null
	int32_t GetAStarNodeIndex(const AStarNode &node) const;                                             // or -1

	// Vehicles that have come to rest, seen from above, anticlockwise. All ways then lead round them.
	void AddThing(const Node &thing, Outline footprint); // in place of its last
	void RemoveThing(const Node &thing);

	// For the scenes and their ladders
	WalkingSpace *FindSpace(int32_t id) override;
	void ReleaseObstacleSpace(int32_t id) override;
	bool AddObstaclesFromMesh(KRSceneContainer &scene, const char *mesh) override; // ObstaclesFromMesh.cpp
	bool AddLadder(Node &ladder, KRVECTOR3 bottom, KRVECTOR3 top) override;

	// Building: ObstacleManagerGraph.cpp. All but the first act in the editor only, and answer null or -1 elsewhere.
	void GenerateVisibilityGraph();
	int32_t CreateNewObstacleSpace(const char *name); // also -1 for a name in use, whose space gains a reference
	// In the space of the nearest floor that is free at that place
	PortalAStarNode *AddAStarPortalNode(KRVECTOR3 position, bool ladder, bool door);
	PortalAStarNode *AddAStarPortalNodeToSpace(int32_t space, KRVECTOR3 position, bool ladder, bool door);
	void AddPortalNodeToObstacle(PortalNode &portal, int32_t space, int32_t obstacle);
	void MergeAllOverlappingObstacles();
	void PrepareGraph(); // links, merging and the graph, as every save does it
	// One obstacle for each boundary of a flat mesh but that of the sheet itself; none unless there is such a sheet.
	std::vector<std::unique_ptr<Obstacle>> CreateObstaclesFromMesh(const char *mesh) const;

	// A link joins two floors at one spot. Its ends are an even link point and the odd one behind it.
	int32_t AddObstacleLinkPair(KRSceneContainer &scene, KRVECTOR3 position, float otherHeight); // the first end
	void RemoveObstacleLinkPair(int32_t point);
	void EditorMoveObstacleLinkPointTo(int32_t point, KRVECTOR3 position); // the first end takes the second along
	void EditorSetObstacleLinkPointScene(int32_t point, KRSceneContainer *scene);
	KRVECTOR3 GetObstacleLinkPoint(int32_t point) const;

	// The contents of its section of a scenario: NavigationFile.cpp. The game loads the graph, the editor the links.
	void LoadScenario(KRFile &file);                             // what is damaged is dropped whole, with one complaint
	void SaveScenario(KRFile &file, const KRStringList *scenes); // the editor builds the graph anew first

	// What "obs.draw" and its kin show in a scene: ObstacleManagerDrawing.cpp
	void RenderSpace(const ObstacleSpace &space) const;

	uint32_t GetCommandHandlerType() const override { return FourCC("ObsM"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	friend class NavigationFile;

	// How one space is joined to another
	enum : uint16_t
	{
		JOINED = 0x1,
		REACHABLE = 0x2, // through others
		JOINED_BY_LADDER = 0x4,
		JOINED_BY_DOOR = 0x8,
	};
	struct Slot
	{
		bool IsFree() const { return !space; }

		std::unique_ptr<ObstacleSpace> space;
		int32_t neighbourCount = 0;
		std::array<uint16_t, MAX_SPACES> joins{};
	};
	struct StoredPath
	{
		std::vector<AStarPathPoint> points; // from the destination back
		int32_t left = 0;                   // not yet handed out
		int32_t index = NO_PATH_INDEX;
	};
	struct Thing
	{
		const Node *node; // only to be compared
		Outline footprint;
	};
	using Request = PathSearch::Request;
	enum class Plan
	{
		NoWay,
		Straight,
		Stored
	};

	uint16_t GetJoin(int32_t from, int32_t to) const;
	void ToggleAtCamera(bool ObstacleSpace::*shown);
	template <class Visit>
	void ForEachSpace(Visit visit) const
	{
		for (const Slot &slot : m_aSlots)
			if (slot.space)
				visit(*slot.space);
	}

	void PlaceThing(const Thing &thing);

	Plan PlanPath(Request &request);
	Plan FinishPath(const Request &request, AStarNode *goal, bool startMoved, bool destinationMoved);
	AStarNode &ShortenPortalOnlyPath(PortalAStarNode &goal, KRVECTOR3 start, KRVECTOR3 destination) const;
	void RebuildAndQueuePath(const Request &request, const AStarNode *goal, bool startMoved);
	bool TakeNextPoint(int32_t pathIndex, AStarPathPoint &next);
	KRVECTOR3 AboveFloor(KRVECTOR3 point, int32_t space) const;

	void RenderOutlines(const ObstacleSpace &space, uint32_t flags) const;
	void RenderGraph(const ObstacleSpace &space, uint32_t flags) const;
	void RenderPath(const ObstacleSpace &space) const;

	void MatchPortalsInZStack(PortalAStarNode &node);
	void GenerateSpaceAdjacency();
	void AddInEditorAStarPortals();
	void CreateLinkMarkers(int32_t firstEnd);
	bool IsLinkPoint(int32_t point) const;

	std::array<Slot, MAX_SPACES> m_aSlots;
	std::vector<PlacedPoint> m_aLinkPoints;
	std::vector<Thing> m_aThings;

	PathSearch m_Search;
	KRVECTOR3 m_vFlankPoint;
	bool m_bNearestCornerOnly = false; // a path begins and ends with the nearest corner, and is shortened afterwards

	std::array<StoredPath, 3> m_aPaths; // the latest first
	int32_t m_nNextPathIndex = 0;

	struct
	{
		bool spaces = false;     // as their own two switches say, hidden by what is in front
		bool seeThrough = false; // the same through walls
		bool path = false;       // the latest
		bool edges = false;      // which side of each edge is free
	} m_Draw;
};

extern ObstacleManager *gObstacleManager;
