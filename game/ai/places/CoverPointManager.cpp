/*
 * Holds the level's cover points in one table, through which they are looked up, edited, loaded
 * and saved by index. The number of the obstacle space a point lies in decides who can find it.
 * That number is worked out when a point is added and again after a load, while the setters for
 * position and scene leave it as it was until SetupSpaceIDs runs.
 */
#include "game/ai/places/CoverPointManager.h"

#include "engine/foundation/KRMath.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/script/Words.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/places/MarkerNodes.h"

CoverPointManager *gCoverPointManager = nullptr;

namespace
{
constexpr uint32_t CHUNK_COVER_CAPACITY = 0xF0001;
constexpr int32_t COVER_GROWTH = 8;
constexpr float CONE_RADIUS = 12; // at the point
} // namespace

KRVECTOR3 CoverPoint::GetConeApex() const
{
	// The tangent of 0.349 is about 0.364, so the apex lies about 12 / 0.364 = 33 units behind the
	// point. The direction must have length one for that.
	return position - direction * (CONE_RADIUS / std::tan(CONE_HALF_ANGLE));
}

void CoverPoint::ListFields(Record &record)
{
	// A point with no height flag would fail CanSelectCover against every threat, so it gets all
	// three before it is written: 0x1 becomes 0xE1. The point in memory changes too.
	if (!record.IsLoading() && !(flags & COVER_FROM_ANY_HEIGHT))
		flags |= COVER_FROM_ANY_HEIGHT;
	record(SceneOf(*this), position, direction, flags);
}

CoverPointManager::CoverPointManager()
{
	gCoverPointManager = this;
	RegisterAs("cvr");
}

CoverPointManager::~CoverPointManager()
{
	gCoverPointManager = nullptr;
}

void CoverPointManager::Cleanup()
{
	// These hold plain pointers to points, which must not outlive the table's contents.
	m_pExcluded = nullptr;
	m_Shunned.clear();
	m_aCandidates.clear();
	m_Points.Clear();
}

int32_t CoverPointManager::GetNearestCoverPointIndex(KRVECTOR3 position, const KRSceneContainer &scene,
                                                     float maxDistance) const
{
	const int32_t space = scene.GetObstacleSpaceID(position);
	int32_t nearest = NO_POINT;
	for (int32_t index = 0; index < m_Points.GetCapacity(); ++index)
	{
		const CoverPoint &point = m_Points[index];
		const float distance = Distance(point.position, position);
		// Each hit lowers maxDistance, so only a strictly nearer point replaces it and the first
		// of equals stays.
		if (point.IsUsed() && !(point.flags & COVER_SNIPER) && distance < maxDistance &&
		    (point.space == space || gObstacleManager->SpaceAdjacentToSpace(point.space, space, false, false)))
		{
			nearest = index;
			maxDistance = distance;
		}
	}
	return nearest;
}

CoverNode *CoverPointManager::AddCoverPoint(const CoverPoint &point)
{
	const int32_t index = m_Points.Add(point, COVER_GROWTH);
	// Worked out from the given point's place, whatever number it carried.
	m_Points[index].space = point.FindSpace();
	return CreateMarker(index);
}

CoverNode *CoverPointManager::DuplicateCoverPoint(int32_t index)
{
	return GetCoverPoint(index) ? AddCoverPoint(m_Points[index]) : nullptr;
}

CoverNode *CoverPointManager::CreateMarker(int32_t index)
{
	const CoverPoint *point = GetCoverPoint(index);
	if (!gEditor || !point)
		return nullptr;
	return &MarkerNode::Create<CoverNode>("cp" + std::to_string(index), index, *point, point->direction);
}

void CoverPointManager::MoveCoverPointTo(int32_t index, KRVECTOR3 position)
{
	if (CoverPoint *point = GetCoverPoint(index))
		point->position = position;
}

void CoverPointManager::SetCoverPointDirection(int32_t index, KRVECTOR3 direction)
{
	if (CoverPoint *point = GetCoverPoint(index))
		point->direction = direction;
}

void CoverPointManager::SetCoverPointScene(int32_t index, KRSceneContainer *scene)
{
	if (CoverPoint *point = GetCoverPoint(index))
		point->scene = scene;
}

void CoverPointManager::LoadScenario(KRFile &section)
{
	// The candidates point into the table that is about to be refilled.
	m_aCandidates.clear();
	m_Points.LoadPacked(section, CHUNK_COVER_CAPACITY);
	// ListFields does not carry the space, so it must follow the load.
	SetupSpaceIDs();
	for (int32_t index = 0; index < m_Points.GetCapacity(); ++index)
		CreateMarker(index);
}

void CoverPointManager::SaveScenario(KRFile &file, const KRStringList *scenes)
{
	m_Points.SavePacked(file, CHUNK_COVER_POINTS, CHUNK_COVER_CAPACITY, scenes);
}

void CoverPointManager::SetupSpaceIDs()
{
	for (CoverPoint &point : m_Points)
		point.space = point.FindSpace();
}

int32_t CoverPointManager::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<CoverPointManager> WORDS[] = {
	    {"draw", ANY, NO_EFFECT},
	    {"inobstacle", ANY, NO_EFFECT},
	};
	return RunWord(WORDS, *this, word, {arguments, count, result}).value_or(NOT_HANDLED);
}
