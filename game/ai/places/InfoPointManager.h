#pragma once

#include "engine/foundation/KRTime.h"
#include "engine/script/Manager.h"
#include "game/ai/places/PointTable.h"

class InfoNode;

// What the tactics take a point for
enum InfoPointType : uint32_t
{
	INFO_GUARD = 0x2,
	INFO_RETREAT = 0x4,
	INFO_REFUGE = 0x8, // of civilians
	INFO_SEARCH = 0x10,
};

// A place that means something to the AI.
struct InfoPoint : PlacedPoint
{
	void ListFields(Record &record) { record(SceneOf(*this), direction, type, position, radius); }

	KRVECTOR3 direction{0, -1, 0};
	float radius = 0;
	uint32_t type = 0;
	int32_t space = -1;
	KRAbsoluteTime busyUntil; // set by the tactic that uses it
};

// The level's info points. It has no name in scripts.
class InfoPointManager : public Manager
{
public:
	static constexpr uint32_t CHUNK_INFO_POINTS = 0x190009;

	InfoPointManager();
	~InfoPointManager() override;
	void Cleanup() override { m_Points.Clear(); }

	// The nearest that shares a bit with the types and can be walked to; null when there is none.
	InfoPoint *GetClosestInfoPointOfType(uint32_t types, KRVECTOR3 position, const KRSceneContainer *scene,
	                                     bool respectBusy);
	// Likewise, of those that lie away from the location or to which the way at least starts so.
	InfoPoint *GetClosestInfoPointAwayFromLocation(uint32_t types, KRVECTOR3 position, const KRSceneContainer *scene,
	                                               KRVECTOR3 location);
	InfoPoint *GetInfoPoint(int32_t index) { return m_Points.Find(index); } // null when there is none

	// Editing; an index outside the table is ignored. The new point's marker is null outside the editor.
	InfoNode *AddInfoPoint(const InfoPoint &point);
	void RemoveInfoPoint(int32_t index) { SetInfoPointScene(index, nullptr); }
	void SetInfoPointPosition(int32_t index, KRVECTOR3 position) { Set(index, &InfoPoint::position, position); }
	void SetInfoPointDirection(int32_t index, KRVECTOR3 direction) { Set(index, &InfoPoint::direction, direction); }
	void SetInfoPointScene(int32_t index, KRSceneContainer *scene);
	void SetInfoPointRadius(int32_t index, float radius) { Set(index, &InfoPoint::radius, radius); }
	bool SetInfoPointType(int32_t index, uint32_t types, bool on); // whether it has them now

	// Scenarios
	void LoadScenario(KRFile &section);
	void SaveScenario(KRFile &file, const KRStringList *scenes); // the whole section, unless it would be empty
	void SetupSpaceIDs();                                        // once the scenes have their obstacle spaces

	uint32_t GetCommandHandlerType() const override { return FourCC("info"); }

private:
	template <class Field, class Value>
	void Set(int32_t index, Field field, Value value)
	{
		if (InfoPoint *point = m_Points.GetSlot(index))
			point->*field = value;
	}
	template <class Suits>
	InfoPoint *FindClosest(uint32_t types, KRVECTOR3 position, const KRSceneContainer *scene, Suits suits);
	InfoNode *CreateMarker(int32_t index);

	PointTable<InfoPoint> m_Points;
};

extern InfoPointManager *gInfoPointManager;
