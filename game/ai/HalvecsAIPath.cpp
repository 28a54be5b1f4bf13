#include "game/ai/HalvecsAI.h"

#include "engine/foundation/KRMath.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/scene/nodes/LadderNode.h"
#include "engine/script/TimeManager.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/navigation/ObstacleSpace.h"
#include "game/ai/places/DoorwayNode.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/tactics/Tactic.h"
#include "game/vehicles/GroundVehicleNode.h"

#include <utility>

// A path is kept from its destination back, so that shortening it or walking it only ever lowers an index. A ladder or
// a door is two points in a row with the same owner.

namespace
{
constexpr KRAbsoluteTime PLANNING_PAUSE{300};

bool IsCrossing(const AStarPathPoint &from, const AStarPathPoint &to, PathPointKind kind)
{
	return from.kind == kind && to.kind == kind && from.owner && from.owner.Get() == to.owner.Get();
}
} // namespace

// Where he stands on none, he counts himself on the last.
void HalvecsAI::FindOwnSpace()
{
	if (const KRSceneContainer *scene = m_pCharacter->GetScene())
		if (const int32_t space = scene->GetObstacleSpaceID(m_pCharacter->GetPos()); space != NO_SPACE)
			m_Walk.m_lSpaceID = space;
}

// ---- Planning

KRVECTOR3 HalvecsAI::SetDestination(KRVECTOR3 destination, KRSceneContainer *scene, bool plan, uint32_t flags)
{
	const KRSceneContainer *own = m_pCharacter->GetScene();
	int32_t space = scene ? scene->GetObstacleSpaceID(destination) : NO_SPACE;
	if (space == NO_SPACE && !own)
		return m_pCharacter->GetPos();
	if (space == NO_SPACE)
		space = own->GetObstacleSpaceID(destination);
	if (space == NO_SPACE)
		space = own->GetObstacleSpaceID(m_pCharacter->GetPos());
	return SetDestination(destination, space, plan, flags);
}

KRVECTOR3 HalvecsAI::SetDestination(KRVECTOR3 destination, int32_t space, bool plan, uint32_t flags)
{
	if (m_tNow < m_Walk.m_tNextReplan)
		return destination;
	m_Walk.m_tNextReplan = m_tNow + PLANNING_PAUSE;
	if (IsBusyWithLadder() || space == NO_SPACE)
		return destination;

	FindOwnSpace();
	m_Walk.m_vDestination = destination;
	m_Walk.m_lDestSpaceID = space;
	m_Walk.m_bWaitingForLadder = false;
	m_Walk.m_Headway = {};
	m_Walk.m_nFreshStarts = 0;
	m_Walk.m_aPath.clear();
	m_Walk.m_lPathIndex = 0;
	m_Walk.m_PrevPathPoint = {nullptr, m_pCharacter->GetFloatBoneWorldPos(), m_Walk.m_lSpaceID};
	m_Walk.m_PathPoint = {nullptr, destination, space};
	m_Walk.m_bMovingToDestination = !plan || PlanPath(flags);
	GoRoundOpenDoor();
	return m_Walk.m_vDestination;
}

bool HalvecsAI::PlanPath(uint32_t flags)
{
	int32_t stored = NO_PATH_INDEX;
	const bool found =
	    gObstacleManager->GetPathAroundObstacles(m_Walk.m_PathPoint, m_pCharacter->GetPos(), m_Walk.m_vDestination,
	                                             m_Walk.m_lSpaceID, m_Walk.m_lDestSpaceID, flags, &stored);
	if (stored != NO_PATH_INDEX)
	{
		m_Walk.m_aPath.resize(ObstacleManager::MAX_PATH_POINTS);
		m_Walk.m_aPath.resize(gObstacleManager->CopyLastPath(m_Walk.m_aPath));
		m_Walk.m_lPathIndex = static_cast<int32_t>(m_Walk.m_aPath.size()) - 1;
	}
	else if (found)
		m_Walk.m_aPath = {m_Walk.m_PathPoint};

	const OutlineTestCounts tests = gObstacleManager->TakeTestCounts();
	++m_PathStatistics.m_dwPathSearches;
	m_PathStatistics.m_dwObstacleTests += tests.pointSides;
	m_PathStatistics.m_dwEdgeTests += tests.segments;
	return found;
}

void HalvecsAI::InsertImmediateDestination(KRVECTOR3 point)
{
	if (IsBusyWithLadder())
		return;
	const Walk before = m_Walk;
	AllowReplan();
	SetDestination(point, m_Walk.m_lSpaceID);
	if (!m_Walk.m_bMovingToDestination || m_Walk.m_aPath.empty())
	{
		m_Walk = before; // there is no way round
		return;
	}
	m_Walk.m_vDestination = before.m_vDestination;
	m_Walk.m_lDestSpaceID = before.m_lDestSpaceID;
	m_Walk.m_aPath.front().kind = PathPointKind::EndOfDetour;
	m_Walk.m_PathPoint = m_Walk.m_aPath[m_Walk.m_lPathIndex];
}

void HalvecsAI::PlanAround(const GroundVehicleNode &vehicle)
{
	KRVECTOR3 from = m_pCharacter->GetPos();
	bool isBarred = vehicle.SegmentIntersectsPathingBox(from, GetPathPointPos(), nullptr);
	for (int32_t index = m_Walk.m_lPathIndex; index >= 0 && index < std::ssize(m_Walk.m_aPath) && !isBarred; --index)
	{
		const KRVECTOR3 to = m_Walk.m_aPath[index].position;
		isBarred = vehicle.SegmentIntersectsPathingBox(std::exchange(from, to), to, nullptr);
	}
	if (!isBarred)
		return;
	AllowReplan();
	SetDestination(m_Walk.m_vDestination, m_Walk.m_lDestSpaceID);
}

// A door or a ladder is left out whole, never cut in the middle.
KRVECTOR3 HalvecsAI::ShortenPath(float distance)
{
	std::vector<AStarPathPoint> &path = m_Walk.m_aPath;
	int32_t &index = m_Walk.m_lPathIndex;
	if (distance <= 0 || IsBusyWithLadder())
		return m_Walk.m_vDestination;
	if (path.empty())
		path = {{nullptr, m_Walk.m_vDestination, m_Walk.m_lDestSpaceID}};

	for (;; --index, path.erase(path.begin()))
	{
		const AStarPathPoint &before = index > 0 ? path[1] : m_Walk.m_PrevPathPoint;
		const bool crosses = before.owner && before.owner.Get() == path[0].owner.Get();
		const KRVECTOR3 back = (index > 0 ? before.position : m_pCharacter->GetPos()) - path[0].position;
		const float length = crosses ? 0 : Length(Flat(back));
		if (length > distance)
		{
			const int32_t space = path[0].space == NO_SPACE ? m_Walk.m_lDestSpaceID : path[0].space;
			path[0] = {nullptr, path[0].position + back * (distance / length), space};
			m_Walk.m_lDestSpaceID = space;
			m_Walk.m_PathPoint = path[index];
			return m_Walk.m_vDestination = path[0].position;
		}
		if (index == 0)
			break;
		distance -= length;
	}
	const KRVECTOR3 here = m_pCharacter->GetPos();
	AdjustDestination(here);
	return here;
}

void HalvecsAI::AdjustDestination(KRVECTOR3 point)
{
	if (m_Walk.m_vDestination == m_Walk.m_PathPoint.position)
		m_Walk.m_PathPoint.position = point;
	m_Walk.m_vDestination = point;
	StopMovingToDestination();
	TellTactic(&Tactic::ArrivedAtDestination, gTimeManager->GetGameTime());
}

// ---- From point to point

void HalvecsAI::ArrivedAtIntermediatePoint()
{
	if (m_Walk.m_lPathIndex == 0) // of a detour, or of a path that was too long to keep
	{
		const int32_t starts = m_Walk.m_nFreshStarts; // whoever gets stuck again behind it has to give up some time
		AllowReplan();
		SetDestination(m_Walk.m_vDestination, m_Walk.m_lDestSpaceID);
		m_Walk.m_nFreshStarts = starts;
		return;
	}

	m_Walk.m_Headway = {};
	const AStarPathPoint &from = m_Walk.m_PrevPathPoint = m_Walk.m_PathPoint;
	const AStarPathPoint &to = m_Walk.m_PathPoint = m_Walk.m_aPath[--m_Walk.m_lPathIndex];
	m_Walk.m_bWaitingForLadder = IsCrossing(from, to, PathPointKind::Ladder);
	if (to.kind == PathPointKind::Ladder)
		Move(MOVE_STOP);
	OpenDoorOnPath();
	GoRoundOpenDoor();
}

// The leaf blocks nobody, but whoever ran through it would be cut in two.
void HalvecsAI::GoRoundOpenDoor()
{
	constexpr float SHOULDERS = 22, SQUEEZE = 12; // past a table that stands near
	const AStarPathPoint next = m_Walk.m_PathPoint;
	const ObstacleSpace *space = gObstacleManager->GetSpace(next.space);
	for (const AStarPathPoint &point : m_Walk.m_aPath)
	{
		if (point.kind != PathPointKind::Door || !point.owner || !space)
			continue;
		const OutlineEdge leaf = static_cast<const DoorwayNode &>(*point.owner.Get()).GetLeafLine();
		if (!SegmentsMeet(m_pCharacter->GetPos(), next.position, leaf))
			continue;
		const KRVECTOR3 end = leaf.to + WORLD_UP * next.position.z, outwards = Normalized(leaf.to - leaf.from);
		KRVECTOR3 round = end + outwards * SHOULDERS;
		if (space->PointInsideAnyObstacle(round))
			round = end + outwards * SQUEEZE;
		if (space->PointInsideAnyObstacle(round))
			return;
		m_Walk.m_PathPoint = {nullptr, round, next.space};
		m_Walk.m_aPath.insert(m_Walk.m_aPath.begin() + ++m_Walk.m_lPathIndex, m_Walk.m_PathPoint);
		return;
	}
}

void HalvecsAI::OpenDoorOnPath()
{
	if (!IsGoingThroughDoor())
		return;
	const auto &doorway = static_cast<const DoorwayNode &>(*m_Walk.m_PathPoint.owner.Get());
	if (doorway.IsShut())
		m_pCharacter->ExecuteCommand(COMMAND_OPEN_DOOR, doorway.GetName());
}

void HalvecsAI::NotifyGotOffLadder()
{
	if (m_Walk.m_bMovingToDestination)
		ArrivedAtIntermediatePoint();
}

bool HalvecsAI::IsGoingAroundVehicle() const
{
	return !m_Walk.m_aPath.empty() && m_Walk.m_aPath.front().kind == PathPointKind::EndOfDetour;
}

bool HalvecsAI::IsGoingThroughDoor() const
{
	return IsCrossing(m_Walk.m_PrevPathPoint, m_Walk.m_PathPoint, PathPointKind::Door);
}

bool HalvecsAI::IsGoingUpLadder() const
{
	return IsCrossing(m_Walk.m_PrevPathPoint, m_Walk.m_PathPoint, PathPointKind::Ladder) &&
	       m_Walk.m_PathPoint.position.z > m_Walk.m_PrevPathPoint.position.z;
}

LadderNode *HalvecsAI::GetLadderOnPath() const
{
	if (!m_Walk.m_bMovingToDestination || m_Walk.m_aPath.empty())
		return nullptr;
	for (int32_t index = m_Walk.m_lPathIndex; index >= 0; --index)
		if (const AStarPathPoint &point = m_Walk.m_aPath[index]; point.kind == PathPointKind::Ladder && point.owner)
			return static_cast<LadderNode *>(point.owner.Get());
	return nullptr;
}
