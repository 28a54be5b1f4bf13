#pragma once

#include "engine/script/Manager.h"
#include "game/ai/places/PointTable.h"

class CoverNode;
class SkinnedCharacterNode;

enum CoverFlag : uint32_t
{
	COVER_LEAN_LEFT = 0x2,
	COVER_LEAN_RIGHT = 0x4,
	COVER_POP_UP = 0x8,
	// The threats that it protects against, by their height
	COVER_FROM_ABOVE = 0x20,
	COVER_FROM_BELOW = 0x40,
	COVER_FROM_LEVEL = 0x80,
	COVER_FROM_ANY_HEIGHT = COVER_FROM_ABOVE | COVER_FROM_BELOW | COVER_FROM_LEVEL,
	COVER_SNIPER = 0x100, // found only by those who ask for such a point
};

// A place where a soldier can shelter. It protects within a cone that opens along its direction.
struct CoverPoint : PlacedPoint
{
	static constexpr float CONE_HALF_ANGLE = 0.349f; // radians

	KRVECTOR3 GetConeApex() const; // behind the point, so that the cone is as wide as a man there
	void ListFields(Record &record);

	KRVECTOR3 direction; // towards the threats that are expected
	uint32_t flags = 0;
	int32_t space = -1;
	Handle<SkinnedCharacterNode> occupant; // who has claimed it
};

// The level's cover points ("cvr").
class CoverPointManager : public Manager
{
public:
	static constexpr uint32_t CHUNK_COVER_POINTS = 0x10006;

	CoverPointManager();
	~CoverPointManager() override;
	void Cleanup() override { m_Points.Clear(); }

	CoverPoint *GetCoverPoint(int32_t index) { return m_Points.Find(index); } // null when there is none
	int32_t GetCapacity() const { return m_Points.GetCapacity(); }
	// The nearest that is no sniper's and lies in the position's space or in one next to it, or NO_POINT.
	int32_t GetNearestCoverPointIndex(KRVECTOR3 position, const KRSceneContainer &scene, float maxDistance) const;

	// Editing; an index that names no point is ignored. The new point's marker is null outside the editor.
	CoverNode *AddCoverPoint(const CoverPoint &point);
	CoverNode *DuplicateCoverPoint(int32_t index);
	void RemoveCoverPoint(int32_t index) { SetCoverPointScene(index, nullptr); }
	void MoveCoverPointTo(int32_t index, KRVECTOR3 position);
	void SetCoverPointDirection(int32_t index, KRVECTOR3 direction);
	void SetCoverPointScene(int32_t index, KRSceneContainer *scene);

	// Scenarios
	void LoadScenario(KRFile &section);
	void SaveScenario(KRFile &file, const KRStringList *scenes); // the whole section, unless it would be empty
	void SetupSpaceIDs();                                        // once the scenes have their obstacle spaces

	uint32_t GetCommandHandlerType() const override { return FourCC("cove"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	CoverNode *CreateMarker(int32_t index);

	PointTable<CoverPoint> m_Points;
};

extern CoverPointManager *gCoverPointManager;
