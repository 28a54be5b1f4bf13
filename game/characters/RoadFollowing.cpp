#include "game/characters/RoadFollowing.h"

#include "engine/foundation/KRMath.h"
#include "game/ai/TacticCode.h"
#include "game/ai/squads/Team.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr float TURNED_OFF = 220, BACK_ON_ROAD = 120; // from the nearer file
}

void RoadFollowing::TeamFormationHelper(Team &team, KRVECTOR3 leader, KRAbsoluteTime now)
{
	const int32_t intersection = gRoadManager->IsInIntersection(leader);
	const bool wasInside = std::exchange(m_bInIntersection, intersection != NO_POINT);
	if (m_bInIntersection)
	{
		m_nRoadIntersection = intersection;
		m_nRoadIntersectionPoint = gRoadManager->GetClosestIntersectionPointIndex(intersection, leader);
		m_roadPosition.roadPoint = m_roadPositionAhead.roadPoint = m_nRoadIndex = NO_POINT;
		return;
	}
	if (wasInside)
		LeaveBy(m_nRoadIntersection, gRoadManager->GetClosestIntersectionPointIndex(m_nRoadIntersection, leader));

	if (m_nRoadIndex != NO_POINT && m_nRoadType >= ROAD_ORDINARY && m_nRoadType <= ROAD_STAIRS)
		March(team, leader, now);
	else if (m_nRoadType == ROAD_CLOSED_FORMATION)
		team.SetTeamFormationTactic(TACTIC_CLOSED_FORMATION);
	else if (m_nRoadType == ROAD_OPEN_FORMATION)
		team.SetTeamFormationTactic(TACTIC_OPEN_FORMATION);
}

void RoadFollowing::LeaveBy(int32_t intersection, int32_t point)
{
	const RoadManager &roads = *gRoadManager;
	const auto take = [&](int32_t from, int32_t mouth)
	{
		m_nRoadIntersection = from;
		m_nRoadIntersectionPoint = mouth;
		m_nRoadIndex = roads.GetIntersectionPointRoadIndex(from, mouth);
		m_nRoadType = roads.GetIntersectionPointRoadType(from, mouth);
	};
	take(intersection, point);
	if (m_nRoadType == ROAD_TRANSFER)
		take(roads.GetRoadIntersection(m_nRoadIndex), roads.GetRoadIntersectionPoint(m_nRoadIndex));

	m_nRoadIndexNext = roads.GetIntersectionPointRoadIndex(m_nRoadIntersection, m_nRoadIntersectionPoint ^ 1);
	if (m_nRoadIndex == NO_POINT)
		std::swap(m_nRoadIndex, m_nRoadIndexNext);
}

RoadPosition RoadFollowing::Locate(int32_t road, KRVECTOR3 leader) const
{
	RoadPosition place = gRoadManager->GetClosestRoadPosition(road, leader).value_or(RoadPosition{});
	place.roadType = m_nRoadType;
	return place;
}

// A column cannot leave its road: it would wait in the street for a leader who has gone into an alley.
void RoadFollowing::March(Team &team, KRVECTOR3 leader, KRAbsoluteTime now)
{
	ChooseFile(team, leader, now);
	const auto getGap = [=](const RoadPosition &file) { return Length(Flat(file.position - leader)); };
	const float gap = std::min(getGap(m_roadPosition), getGap(m_roadPositionAhead));
	m_bTurnedOff = m_roadPosition.roadPoint != NO_POINT && gap > (m_bTurnedOff ? BACK_ON_ROAD : TURNED_OFF);
	team.SetTeamFormationTactic(m_bTurnedOff ? TACTIC_CLOSED_FORMATION : TACTIC_COLUMN);
}

// The column keeps to the side of the street that its leader is on, but does not cross back under fire.
void RoadFollowing::ChooseFile(Team &team, KRVECTOR3 leader, KRAbsoluteTime now)
{
	m_roadPosition = Locate(m_nRoadIndex, leader);
	if (m_nRoadIndexNext == NO_POINT)
	{
		m_roadPosition.copied = true;
		m_roadPositionAhead = m_roadPosition;
		return;
	}
	m_roadPositionAhead = Locate(m_nRoadIndexNext, leader);
	if (m_nRoadType == ROAD_CLOSED_FORMATION || m_nRoadIndex == m_nRoadIndexNext ||
	    m_roadPosition.roadPoint == NO_POINT || m_roadPositionAhead.roadPoint == NO_POINT)
		return;

	const bool otherIsNearer =
	    DistanceSquared(m_roadPositionAhead.position, leader) < DistanceSquared(m_roadPosition.position, leader);
	team.m_bFormationHelperFlag = otherIsNearer || (team.IsInCombat(now) && team.m_bFormationHelperFlag);
	if (team.m_bFormationHelperFlag)
		std::swap(m_roadPosition, m_roadPositionAhead);
	team.GetModifedMovePosition(0, m_roadPosition.position, 0);
}
