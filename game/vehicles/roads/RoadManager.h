#pragma once

#include "engine/script/Manager.h"
#include "game/ai/places/PointTable.h"

#include <array>
#include <optional>

// What a squad does whose leader leaves an intersection by a point of the type
enum RoadType : int32_t
{
	ROAD_NONE = -1, // there is no such point
	ROAD_ORDINARY,  // it marches in column
	ROAD_CLOSED_FORMATION,
	ROAD_STAIRS, // a column too; such a road runs upwards
	ROAD_OPEN_FORMATION,
	ROAD_TRANSFER // it goes on with the road that passes there
};

// A road is a chain of these, and is known by any of them. No chain closes into a loop.
struct RoadPoint : PlacedPoint
{
	int32_t next = NO_POINT, previous = NO_POINT;
	int32_t intersection = NO_POINT, intersectionPoint = NO_POINT; // where its road is attached
	float distance = -1;                                           // along the road from its first point
};

struct IntersectionPoint : PlacedPoint
{
	int32_t coverIndex = NO_POINT; // the nearest cover point
	int32_t roadIndex = NO_POINT;  // the end of the road that leaves here
	RoadType roadType = ROAD_ORDINARY;
	int32_t spare = 0; // stored only
	float roadLength = 0;
};

// A closed outline. Its points are pairs, 0 and 1, 2 and 3 and so on, and each pair is a mouth by which roads leave.
struct RoadIntersection
{
	bool IsUsed() const { return count > 0; }
	bool IsListed(const KRStringList *scenes) const;

	std::array<IntersectionPoint, 12> points;
	int32_t count = 0;
};

// A place on a road
struct RoadPosition : PlacedPoint
{
	int32_t roadPoint = NO_POINT;      // that begins its stretch
	RoadType roadType = ROAD_ORDINARY; // the caller's
	float distance = 0;                // along the road
	float roadLength = 0;
	bool forward = false; // it was found from the road's first point
	bool copied = false;  // the caller's
};

// The roads that squads march along, and their intersections. An index that names nothing gives null, NO_POINT or
// false, and editing it changes nothing.
class RoadManager : public Manager
{
public:
	static constexpr uint32_t CHUNK_ROADS = 0x140008;

	RoadManager();
	~RoadManager() override;
	void Cleanup() override;

	// Roads
	// Nearest to the feet of somebody whose hip is at the position. The point is one of the road's two ends.
	std::optional<RoadPosition> GetClosestRoadPosition(int32_t roadPoint, KRVECTOR3 position) const;
	// The place so far along the road. False when that is at its start or past its end: then the place is that end.
	bool TraceBackPosition(int32_t roadPoint, float distance, float offset, KRVECTOR3 &place) const;
	const RoadPoint *GetRoadPoint(int32_t index) const { return m_Roads.Find(index); }
	int32_t GetRoadIntersection(int32_t roadPoint) const;
	int32_t GetRoadIntersectionPoint(int32_t roadPoint) const;

	// Intersections
	int32_t IsInIntersection(KRVECTOR3 position) const; // the first that holds somebody whose hip is there
	int32_t GetClosestIntersectionPointIndex(int32_t intersection, KRVECTOR3 position) const; // of the nearest mouth
	const RoadIntersection *GetIntersection(int32_t intersection) const
	{
		return m_Intersections.GetSlot(intersection);
	}
	const IntersectionPoint *GetIntersectionPoint(int32_t intersection, int32_t point) const;
	int32_t GetIntersectionPointCoverIndex(int32_t intersection, int32_t point) const;
	int32_t GetIntersectionPointRoadIndex(int32_t intersection, int32_t point) const;
	RoadType GetIntersectionPointRoadType(int32_t intersection, int32_t point) const;

	// Editing: RoadManagerEditing.cpp. The first two answer the index, and make markers in the editor.
	int32_t AddRoadPoint(const PlacedPoint &place, int32_t previous); // NO_POINT begins a road
	// NO_POINT begins an intersection; that is also the answer when it has all its points.
	int32_t AddIntersectionPoint(int32_t intersection, const PlacedPoint &place, RoadType type);
	// The road point is an end of its road, or NO_POINT for no road. Points that are not yet attached follow it.
	void AttachRoad(int32_t intersection, int32_t point, int32_t roadPoint);
	void SetNextRoad(int32_t point, int32_t next); // not where that would close a loop
	void MoveRoadPoint(int32_t point, KRVECTOR3 position);
	void MoveIntersectionPoint(int32_t intersection, int32_t point, KRVECTOR3 position);
	void SetRoadPointScene(int32_t point, KRSceneContainer *scene);
	void SetIntersectionPointScene(int32_t intersection, int32_t point, KRSceneContainer *scene);
	void RemoveRoadPoint(int32_t point);                               // with the rest of its road
	void RemoveIntersectionPoint(int32_t intersection, int32_t point); // with the later ones, and their roads

	// The contents of its section of a scenario: RoadManagerFile.cpp
	void LoadScenario(KRFile &section);
	void SaveScenario(KRFile &file, const KRStringList *scenes);

	uint32_t GetCommandHandlerType() const override { return FourCC("Road"); }
	int32_t HandleCommand(const char *, Variable **, int32_t, Variable *) override { return 0; }

	bool m_bMarkersPickable = true;

private:
	IntersectionPoint *FindOutlinePoint(int32_t intersection, int32_t point);
	int32_t FindLastPoint(int32_t roadPoint) const;
	void DetachRoadEnd(int32_t roadPoint);
	void CreateRoadMarker(int32_t point);
	void CreateIntersectionMarker(int32_t intersection, int32_t point);

	void LoadIntersections(KRFile &group);
	void LoadRoads(KRFile &group);
	bool ConnectRoadNodes();
	void CalculateRoadDistances();
	void CreateStairRoadStandard();
	void LinkCoverAndTransfers(RoadIntersection &intersection);
	void LinkRoadsToTransfers(IntersectionPoint &first, IntersectionPoint &second);
	void SaveIntersections(KRFile &file, const KRStringList *scenes);
	void SaveRoads(KRFile &file, const KRStringList *scenes);

	PointTable<RoadPoint> m_Roads;
	PointTable<RoadIntersection> m_Intersections;
};

extern RoadManager *gRoadManager;
