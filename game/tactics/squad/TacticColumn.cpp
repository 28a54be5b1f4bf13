#include "game/tactics/squad/TacticColumn.h"

#include "engine/foundation/KRMath.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/ai/squads/Team.h"
#include "game/characters/RoadFollowing.h"
#include "game/characters/SkinnedCharacterNode.h"

namespace
{
constexpr float LEFT_BEHIND = 400; // by this much he does not wait at the road's end
}

HUDState TacticColumn::GetHUDState() const
{
	return InDoubleColumn() && !m_bOnSecondFile ? HUD_STATE_DOUBLE_COLUMN : HUD_STATE_COLUMN;
}

void TacticColumn::Init(KRAbsoluteTime now)
{
	Tactic::Init(now);
	if (const Team *team = GetTeam())
		m_bDoubleMode = team->IsDoubleColumn();
	if (const SkinnedCharacterNode *leader = GetLeader())
		m_bStartedInIntersection = leader->GetRoadFollowing().m_bInIntersection;
}

void TacticColumn::SetDoubleMode(bool on)
{
	if (m_bDoubleMode && !on && m_bOnSecondFile) // he crosses over to a road that may be measured from its other end
	{
		if (!GetLeader())
			return;
		const RoadPosition &road = GetLeader()->GetRoadFollowing().m_roadPosition;
		m_fLeaderRoadDistance = road.distance;
		m_bReversed = m_bReversed != (m_bRoadRunsForward != road.forward);
	}
	m_bDoubleMode = on;
}

bool TacticColumn::InDoubleColumn() const
{
	return m_bDoubleMode && !(GetLeader() && GetLeader()->GetRoadFollowing().m_roadPosition.copied);
}

void TacticColumn::DecideTactic(KRAbsoluteTime)
{
	if (!ReactToGrenade())
		ObeyOrdersOnTheMarch();
}

void TacticColumn::Refresh(KRAbsoluteTime now)
{
	const Team *team = GetTeam();
	if (!team)
		return m_AI.ClearFormationOrders();
	const SkinnedCharacterNode *leader = GetLeader();
	m_bSneaks = leader && leader->IsSneaking();
	m_nPlace = team->GetPositionInTeam(&m_Character, Team::ANY_TACTIC);
	m_fPreferredTargetArc = m_nRoadType == ROAD_STAIRS ? 180 : 135;
	SetDoubleMode(team->IsDoubleColumn());

	ChooseAimTarget();
	DecideToLowerGun(now);
	AttackIfPossible(now);
	if (leader && leader->GetRoadFollowing().m_bInIntersection && !m_bStartedInIntersection)
		DoIntersectionPosition(*leader);
	else if (leader)
		March(leader->GetRoadFollowing());
	ChangeMoveMode(now);
}

void TacticColumn::ArrivedAtDestination(KRAbsoluteTime now)
{
	m_bArrivedAtCover = GetCover() != nullptr;
	m_tCrouch = now + KRAbsoluteTime(m_bArrivedAtCover ? 1000 : 4000);
	Tactic::ArrivedAtDestination(now);
}

void TacticColumn::ChangeMoveMode(KRAbsoluteTime now)
{
	if (m_nRoadType != ROAD_ORDINARY)
	{
		SetScanning(false);
		if (m_nRoadType == ROAD_CLOSED_FORMATION || m_nRoadType == ROAD_STAIRS)
			Stand();
	}
	else if (GetSurity() > 0.5f)
	{
		if (!GetCover())
			Crouch();
	}
	else if (IsWalking())
	{
		SetSneaking(m_bSneaks);
		if (!m_bSneaks)
			Stand();
		SetScanning(false);
	}
	else if (m_tCrouch < now)
		Crouch();
}

// ---- On the road

void TacticColumn::March(const RoadFollowing &leader)
{
	m_bStartedInIntersection = false;
	m_bOnSecondFile = InDoubleColumn() && (m_nPlace == 1 || (m_nPlace > 0 && m_nPlace % 2 == 0));
	const RoadPosition &mine = m_bOnSecondFile ? leader.m_roadPositionAhead : leader.m_roadPosition;
	const RoadPosition &other = m_bOnSecondFile ? leader.m_roadPosition : leader.m_roadPositionAhead;
	m_nRoadType = mine.roadType;
	if (std::exchange(m_bFreshFromIntersection, false))
	{
		NoteIntersection(leader);
		SetPreferredTargetDir(nullptr);
		m_fLeaderRoadDistance = mine.distance;
		m_bReversed = !mine.forward;
	}
	if (mine.roadPoint == NO_POINT)
		return;

	KRVECTOR3 target = mine.position;
	const bool onRoad = CalculateMyPositionOnRoad(mine, target);
	const int32_t slot = m_Character.GetTeamMember();
	GetTeam()->GetModifedMovePosition(slot, target, GetGap());
	CalculateMyArc(mine, other, target);
	const bool isLeftBehind = Length(Flat(target - GetPos())) > LEFT_BEHIND;
	if (onRoad || isLeftBehind || (slot == 1 && InDoubleColumn())) // the head of the second file does not wait
		DoRoadPosition(mine, target);
	else
		DoCoverPoint();
}

// Behind the leader. On an ordinary road the two files are staggered.
float TacticColumn::GetOffsetOnRoad() const
{
	if (!InDoubleColumn())
		return GetGap() * m_nPlace;
	const float stagger = m_nRoadType == ROAD_ORDINARY ? 0.5f : 0;
	switch (m_Character.GetTeamMember())
	{
	case 1:
		return GetGap() * stagger;
	case 2:
		return GetGap() * (stagger + (m_nPlace < 2 ? 0 : 1));
	case 3:
		return GetGap();
	default:
		return GetGap() * (stagger + m_nPlace / 2);
	}
}

// False when the road ends before his place. The column turns about once the leader has gone back by a whole gap.
bool TacticColumn::CalculateMyPositionOnRoad(const RoadPosition &mine, KRVECTOR3 &target)
{
	if (std::abs(mine.distance - m_fLeaderRoadDistance) > GetGap())
	{
		m_bReversed = mine.distance < m_fLeaderRoadDistance;
		m_fLeaderRoadDistance = mine.distance;
	}
	const float behind = GetOffsetOnRoad();
	return gRoadManager->TraceBackPosition(mine.roadPoint, mine.distance, m_bReversed ? behind : -behind, target);
}

// Ahead and across the road; the second man looks back when they halt. On stairs they look along them.
void TacticColumn::CalculateMyArc(const RoadPosition &mine, const RoadPosition &other, KRVECTOR3 target)
{
	if (m_nPlace < 1 || m_nPlace > 3)
		return;
	if (m_nRoadType == ROAD_ORDINARY || m_nRoadType == ROAD_CLOSED_FORMATION)
	{
		const float ahead = m_nPlace == 3 ? 3 : m_nPlace == 1 || IsWalking() ? 5 : -5;
		m_vArcDirection = (mine.position - target) * ahead + other.position - target;
	}
	else if (m_nRoadType == ROAD_STAIRS)
	{
		constexpr float ALONG[] = {400, -600, -400};
		constexpr KRVECTOR3 BREAST_HIGH{0, 0, 36};
		KRVECTOR3 watched;
		gRoadManager->TraceBackPosition(mine.roadPoint, mine.distance, ALONG[m_nPlace - 1] * (m_bReversed ? -1 : 1),
		                                watched);
		m_vArcDirection = watched + BREAST_HIGH - GetPos();
	}
	SetPreferredTargetDir(LengthSquared(m_vArcDirection) > 0 ? &m_vArcDirection : nullptr);
}

void TacticColumn::DoRoadPosition(const RoadPosition &mine, KRVECTOR3 target)
{
	constexpr float FALLEN_BEHIND = 100;
	const bool isLast = m_nPlace == GetTeam()->GetNumMembersAlive() - 1;
	const float tolerance = GetBody().IsMoving() ? 15 : !m_bSneaks ? 20 : isLast ? 25 : 35;
	if (Length(Flat(m_AI.GetDestination() - GetPos())) > FALLEN_BEHIND)
		m_bSneaks = false;
	if (Length(Flat(m_AI.GetDestination() - target)) <= tolerance &&
	    (IsWalking() || IsNearOnFloor(target, FALLEN_BEHIND)))
		return;
	if (GetCover())
		m_Character.UnselectCover();
	m_bRoadRunsForward = mine.forward;
	m_AI.SetDestination(target, mine.GetScene());
}

// ---- At an intersection

void TacticColumn::NoteIntersection(const RoadFollowing &leader)
{
	m_nIntersection = leader.m_nRoadIntersection;
	m_nIntersectionPoint = leader.m_nRoadIntersectionPoint ^ (m_bOnSecondFile ? 1 : 0); // the mouth's other corner
}

void TacticColumn::DoIntersectionPosition(const SkinnedCharacterNode &leader)
{
	constexpr float CORNER_IS_FREE = 20;
	const RoadFollowing &road = leader.GetRoadFollowing();
	m_bSneaks = false;
	if (!std::exchange(m_bFreshFromIntersection, true))
	{
		SetPreferredTargetDir(nullptr);
		NoteIntersection(road);
	}
	if (road.m_nRoadIntersection != m_nIntersection)
		NoteIntersection(road);

	const IntersectionPoint *corner =
	    gRoadManager->GetIntersectionPoint(road.m_nRoadIntersection, road.m_nRoadIntersectionPoint);
	const bool leaderHasPassed = corner && Length(Flat(corner->position - leader.GetPos())) > CORNER_IS_FREE;
	const bool twoFiles = InDoubleColumn();
	if ((m_nPlace == 1 && (twoFiles || leaderHasPassed)) || (m_nPlace == 3 && twoFiles && leaderHasPassed))
		DoCoverPoint();
	if (IsWalking() || Length(Flat(leader.GetPos() - GetPos())) <= LEFT_BEHIND ||
	    (GetCover() && GetCover() == GetCorner()))
		return;
	if (GetCover())
		m_Character.UnselectCover();
	WalkUpTo(leader);
}

CoverPoint *TacticColumn::GetCorner() const
{
	return gCoverPointManager->GetCoverPoint(
	    gRoadManager->GetIntersectionPointCoverIndex(m_nIntersection, m_nIntersectionPoint));
}

// He covers from the point at his corner of the last intersection, unless a comrade does.
void TacticColumn::DoCoverPoint()
{
	m_bSneaks = false;
	CoverPoint *point = GetCorner();
	const SkinnedCharacterNode *holder = point ? point->occupant.Get() : nullptr;
	if (point && !holder)
	{
		m_Character.SelectCoverPoint(point);
		m_bArrivedAtCover = false;
		if (!GoToOverwatchPosition())
			WalkToCover(*point);
	}
	else if (holder != &m_Character)
	{
		if (GetCover() && !m_bArrivedAtCover)
			m_Character.UnselectCover();
	}
	else if (!IsWalking())
	{
		m_vArcDirection = point->direction;
		SetPreferredTargetDir(&m_vArcDirection);
	}
}
