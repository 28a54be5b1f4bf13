/*
 * Finds info points for the tactics and keeps their table for the editor and the scenarios. Both
 * searches share FindClosest and add one condition of their own. A point's obstacle space is not
 * stored but derived by AddInfoPoint and SetupSpaceIDs, so after other changes of place or scene
 * it is renewed by the next SetupSpaceIDs. In the editor each used point has a marker, whose
 * changes arrive through the setters.
 */
#include "game/ai/places/InfoPointManager.h"

#include "engine/foundation/KRMath.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/script/TimeManager.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/places/MarkerNodes.h"

InfoPointManager *gInfoPointManager = nullptr;

namespace
{
constexpr uint32_t CHUNK_INFO_CAPACITY = 0x190001;
constexpr int32_t INFO_GROWTH = 4;
constexpr float FARTHEST = 99999;
} // namespace

InfoPointManager::InfoPointManager()
{
	// Linked InfoNodes use this pointer without a test, so they have to be gone before the manager
	// is.
	gInfoPointManager = this;
}

InfoPointManager::~InfoPointManager()
{
	gInfoPointManager = nullptr;
}

// Whether a point suits is asked with the first corner of the way to it.
template <class Suits>
InfoPoint *InfoPointManager::FindClosest(uint32_t types, KRVECTOR3 position, const KRSceneContainer *scene, Suits suits)
{
	const int32_t space = scene ? scene->GetObstacleSpaceID(position) : NO_SPACE;
	InfoPoint *closest = nullptr;
	float least = FARTHEST;
	for (InfoPoint &point : m_Points)
	{
		// Nearest is by straight distance, not by length of the path.
		const float distance = Distance(point.position, position);
		KRVECTOR3 destination = point.position;
		AStarPathPoint first;
		// The order matters: the path query comes after the cheap tests, and it fills in the first
		// corner that the caller's condition reads. On equal distances the earlier point wins, and
		// one at FARTHEST or beyond is not found.
		if (point.IsUsed() && (point.type & types) && distance < least &&
		    gObstacleManager->GetPathAroundObstacles(first, position, destination, space, point.space) &&
		    suits(point, first.position))
		{
			closest = &point;
			least = distance;
		}
	}
	return closest;
}

InfoPoint *InfoPointManager::GetClosestInfoPointOfType(uint32_t types, KRVECTOR3 position,
                                                       const KRSceneContainer *scene, bool respectBusy)
{
	return FindClosest(types, position, scene,
	                   [&](const InfoPoint &point, KRVECTOR3)
	                   { return !respectBusy || point.busyUntil < gTimeManager->GetGameTime(); });
}

InfoPoint *InfoPointManager::GetClosestInfoPointAwayFromLocation(uint32_t types, KRVECTOR3 position,
                                                                 const KRSceneContainer *scene, KRVECTOR3 location)
{
	// With the location 100 along x, a place at x = -50 gives -5000 and lies away, while x = 50
	// gives 5000 and does not. A right angle counts as away.
	const auto liesAway = [&](KRVECTOR3 place) { return Dot(Flat(place - position), location - position) <= 0; };
	return FindClosest(types, position, scene,
	                   [&](const InfoPoint &point, KRVECTOR3 firstCorner)
	                   { return liesAway(point.position) || liesAway(firstCorner); });
}

InfoNode *InfoPointManager::AddInfoPoint(const InfoPoint &point)
{
	const int32_t index = m_Points.Add(point, INFO_GROWTH);
	// Replaces whatever space came with the argument, so a shifted copy gets the space of its new
	// place.
	m_Points[index].space = point.FindSpace();
	return CreateMarker(index);
}

InfoNode *InfoPointManager::CreateMarker(int32_t index)
{
	const InfoPoint *point = GetInfoPoint(index);
	if (!gEditor || !point)
		return nullptr;
	return &MarkerNode::Create<InfoNode>("info" + std::to_string(index), index, *point, point->direction);
}

void InfoPointManager::SetInfoPointScene(int32_t index, KRSceneContainer *scene)
{
	Set(index, &InfoPoint::scene, scene);
}

bool InfoPointManager::SetInfoPointType(int32_t index, uint32_t types, bool on)
{
	InfoPoint *point = m_Points.GetSlot(index);
	// Switching 0x4 off in 0x6 leaves 0x2; other bits are kept.
	if (point)
		point->type = on ? point->type | types : point->type & ~types;
	return point && on;
}

void InfoPointManager::LoadScenario(KRFile &section)
{
	m_Points.LoadPacked(section, CHUNK_INFO_CAPACITY);
	SetupSpaceIDs();
	// Goes over the whole capacity, since CreateMarker passes over slots without a point.
	for (int32_t index = 0; index < m_Points.GetCapacity(); ++index)
		CreateMarker(index);
}

void InfoPointManager::SaveScenario(KRFile &file, const KRStringList *scenes)
{
	// LoadScenario passes the same capacity chunk, so the two must change together.
	m_Points.SavePacked(file, CHUNK_INFO_POINTS, CHUNK_INFO_CAPACITY, scenes);
}

void InfoPointManager::SetupSpaceIDs()
{
	for (InfoPoint &point : m_Points)
		point.space = point.FindSpace();
}
