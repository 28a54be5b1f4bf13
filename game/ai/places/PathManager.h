#pragma once

#include "engine/script/Manager.h"
#include "game/ai/places/PointTable.h"

#include <array>

// A link from one way point to another. Each is recorded at both its ends; what a follower does on arriving stands in
// the link that leads back to where he came from.
struct PathBranch
{
	static constexpr uint32_t FORWARD = 0x1;
	static constexpr uint32_t NO_ACTION = 0xFFFFFFFF;

	int32_t target = NO_POINT; // none while the link is free
	uint32_t flags = 0;
	float wait = 0;              // seconds
	uint32_t action = NO_ACTION; // a four-character code: a soldier's tactic, or a word for a vehicle
	uint32_t mode = 0; // 0 to 3 a soldier's gait: walk, sneak, sprint, crouch; 4 to 7 quarters of a vehicle's speed
};

struct PathPoint : PlacedPoint
{
	std::array<PathBranch, 4> branches;
	uint32_t spare = 0; // stored only
	bool hasMarker = true;
	bool preferred = false; // wins at a fork
};

// The way points that patrols and vehicles follow ("pm"). An index that names no point has no links, and editing it
// changes nothing. Points and their links stay where they are in memory.
class PathManager : public Manager
{
public:
	static constexpr uint32_t CHUNK_PATHS = 0x10005;

	// One step along a path; false at its end.
	struct Step
	{
		explicit operator bool() const { return point != nullptr; }

		int32_t index = NO_POINT;
		const PathPoint *point = nullptr;
		const PathBranch *arrival = nullptr; // its link back; may be null
	};

	PathManager();
	~PathManager() override;
	void Cleanup() override { m_Points.Clear(); }

	// Following. At a fork the first preferred point is taken, or else the last link.
	const PathPoint *CurrentPathPointInfo(int32_t index) const { return m_Points.Find(index); } // or null
	Step GetNextPathPoint(int32_t index) const { return FindStep(index, true); }
	Step GetPreviousPathPoint(int32_t index) const { return FindStep(index, false); }
	PathBranch *GetPathBranch(int32_t index, uint32_t branch);                   // or null
	const PathBranch *GetPathBranchToPoint(int32_t index, int32_t target) const; // or null
	int32_t GetCapacity() const { return m_Points.GetCapacity(); }               // no path without a loop is longer

	// Editing
	int32_t AddPoint(KRVECTOR3 position, KRSceneContainer *scene, bool preferred, bool hasMarker);
	bool LinkPathPoints(int32_t from, int32_t to); // false when one of them has no link left
	void MovePathPointTo(int32_t index, KRVECTOR3 position);
	void SetPathPointScene(int32_t index, KRSceneContainer *scene);
	void RemovePathPoint(int32_t index); // with every link to it

	void LoadScenario(KRFile &section);
	void SaveScenario(KRFile &file, const KRStringList *scenes); // the whole section, unless it would be empty

	uint32_t GetCommandHandlerType() const override { return FourCC("Path"); }

private:
	Step FindStep(int32_t index, bool forward) const;
	void CutLooseLinks();
	void CreateMarker(int32_t index);

	PointTable<PathPoint> m_Points;
};

extern PathManager *gPathManager;
