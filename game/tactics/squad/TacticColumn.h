#pragma once

#include "game/tactics/Tactic.h"
#include "game/vehicles/roads/RoadManager.h"

struct RoadFollowing;

// He marches behind his leader along a road, in one file or two ("colu"). While the leader crosses an intersection the
// first men cover it from its corners.
class TacticColumn : public Tactic
{
public:
	using Tactic::Tactic;

	uint32_t GetType() const override { return TACTIC_COLUMN; }
	std::string GetString() const override { return "Column: "; }
	HUDState GetHUDState() const override;
	void Init(KRAbsoluteTime now) override;
	void DecideTactic(KRAbsoluteTime now) override;
	void Refresh(KRAbsoluteTime now) override;
	void ArrivedAtDestination(KRAbsoluteTime now) override;
	bool DecideToLowerGun(KRAbsoluteTime) override { return SetGunDown(IsGunAgainstWall()); }

	void SetDoubleMode(bool on);
	bool InDoubleColumn() const; // not on a road that has only one side

private:
	void March(const RoadFollowing &leader);
	void NoteIntersection(const RoadFollowing &leader);
	float GetGap() const { return InDoubleColumn() ? 75 : 62.5f; }
	float GetOffsetOnRoad() const;
	bool CalculateMyPositionOnRoad(const RoadPosition &mine, KRVECTOR3 &target);
	void CalculateMyArc(const RoadPosition &mine, const RoadPosition &other, KRVECTOR3 target);
	void DoRoadPosition(const RoadPosition &mine, KRVECTOR3 target);
	void DoIntersectionPosition(const SkinnedCharacterNode &leader);
	CoverPoint *GetCorner() const; // the cover at it, or null
	void DoCoverPoint();
	void ChangeMoveMode(KRAbsoluteTime now);

	int32_t m_nPlace = 0; // among the living
	KRVECTOR3 m_vArcDirection;
	KRAbsoluteTime m_tCrouch = UNSET; // once he has halted
	bool m_bSneaks = false;           // as his leader does, unless he has to hurry
	bool m_bArrivedAtCover = false;

	RoadType m_nRoadType = ROAD_ORDINARY;
	float m_fLeaderRoadDistance = 0; // from which it is told which way the leader goes
	bool m_bReversed = false;        // towards the road's start
	bool m_bRoadRunsForward = false; // the one on which he was last sent
	bool m_bDoubleMode = false;
	bool m_bOnSecondFile = false;

	int32_t m_nIntersection = NO_POINT, m_nIntersectionPoint = NO_POINT; // the last, and its corner by his file
	bool m_bFreshFromIntersection = true;
	bool m_bStartedInIntersection = false;
};
