#pragma once

#include "engine/foundation/KRTime.h"
#include "game/vehicles/roads/RoadManager.h"

class Team;

// Where a squad's leader is on the roads. The mouth by which he leaves an intersection chooses his squad's formation,
// and the two roads of that mouth are those that it marches along: the one that he is on, and the other side's.
struct RoadFollowing
{
	void TeamFormationHelper(Team &team, KRVECTOR3 leader, KRAbsoluteTime now); // once a frame
	void LeaveBy(int32_t intersection, int32_t point);                          // chooses the roads of that mouth

	int32_t m_nRoadIntersection = NO_POINT; // that he is in, or has last left
	int32_t m_nRoadIntersectionPoint = NO_POINT;
	int32_t m_nRoadIndex = NO_POINT;
	int32_t m_nRoadIndexNext = NO_POINT;
	RoadType m_nRoadType = ROAD_NONE;
	RoadPosition m_roadPosition;
	RoadPosition m_roadPositionAhead; // on the other road
	bool m_bInIntersection = false;

private:
	void March(Team &team, KRVECTOR3 leader, KRAbsoluteTime now);
	void ChooseFile(Team &team, KRVECTOR3 leader, KRAbsoluteTime now);
	RoadPosition Locate(int32_t road, KRVECTOR3 leader) const;

	bool m_bTurnedOff = false; // between two intersections
};
