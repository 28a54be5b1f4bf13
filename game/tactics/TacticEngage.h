#pragma once

#include "game/ai/places/InfoPointManager.h"
#include "game/tactics/Tactic.h"

#include <optional>

// How a soldier fights who carries out no order. His stance is among his brain's order bits, and outlives this:
//   aggressive  stands in the open until he is shot at, and hunts whom he has lost
//   cautious    keeps his distance, the more the lower his morale
//   defensive   takes the nearest cover, and advances from one to the next on whom he has lost
//   guard       stays about a post, or about his leader when he follows
class TacticEngage : public Tactic
{
public:
	using Tactic::Tactic;

	// TacticEngage.cpp
	uint32_t GetType() const override;
	std::string GetString() const override;
	void Init(KRAbsoluteTime now) override;
	void DecideTactic(KRAbsoluteTime now) override;
	void ArrivedAtDestination(KRAbsoluteTime now) override;
	void LeaveTactic(uint32_t) override { StraightenUp(); }
	void AttackIfPossible(KRAbsoluteTime now) override;
	bool DecideToLowerGun(KRAbsoluteTime now) override;
	bool DecideToThrowGrenade(KRAbsoluteTime now) override;

	// TacticEngageFighting.cpp
	void Refresh(KRAbsoluteTime now) override;

private:
	// Checks are compared with morale and discipline, from 0 to 1. Times are seconds.
	struct Tuning
	{
		float fBaseCautiousDistance = GetConstant("EngageBaseCautiousDistance");
		float fDefaultFollowingRadius = GetConstant("EngageDefaultFollowingRadius");
		float fGotoCoverDisciplineCheck = GetConstant("EngageGotoCoverDisciplineCheck");
		float fGoToCoverMoraleCheck = GetConstant("EngageGoToCoverMoraleCheck");
		float fFiringWhileMovingTime = GetConstant("EngageFiringWhileMovingTime");
		float fNotFiringWhileMovingTime = GetConstant("EngageNotFiringWhileMovingTime");
		float fFleeDisciplineCheck = GetConstant("EngageFleeMoraleCheck"); // crosswise, as data files have them
		float fFleeMoraleCheck = GetConstant("EngageFleeDisciplineCheck");
		float fIdleGuardDisciplineCheck = GetConstant("EngageIdleGuardDisciplineCheck");
		float fIdleGuardMoraleCheck = GetConstant("EngageIdleGuardMoraleCheck");
		float fIdleGuardMoveTime = GetConstant("EngageIdleGuardMoveTime");
		float fRetreatDisciplineCheck = GetConstant("EngageRetreatDisciplineCheck");
		float fRetreatMoraleCheck = GetConstant("EngageRetreatMoraleCheck");
		float fSurrenderDisciplineCheck = GetConstant("EngageSurrenderDisciplineCheck");
		float fSurrenderMoraleCheck = GetConstant("EngageSurrenderMoraleCheck");
		float fTakeCommandDisciplineCheck = GetConstant("EngageTakeCommandDisciplineCheck");
		float fTakeCommandMoraleCheck = GetConstant("EngageTakeCommandMoraleCheck");
		float fUnseenTargetDisciplineCheck = GetConstant("EngageUnseenTargetDisciplineCheck");
		float fUnseenTargetMoraleCheck = GetConstant("EngageUnseenTargetMoraleCheck");
	};

	// TacticEngage.cpp
	void SetStance(uint32_t stance);
	float GetCautiousDistance() const;
	void StartWaiting(KRAbsoluteTime now);
	bool IsWaiting() const { return m_tPhaseEnd > KRAbsoluteTime(); }
	bool CoverIsInsufficient(KRAbsoluteTime now) override;
	void DecideWhetherToGiveUp();
	void HandleFollowingLeader(KRAbsoluteTime now);
	void GoOnWithoutLeader(KRAbsoluteTime now);

	// TacticEngageFighting.cpp
	void FightSureTarget(KRAbsoluteTime now, KRVECTOR3 enemy);
	void FightCautiously(KRAbsoluteTime now, KRVECTOR3 enemy);
	void HoldGround(KRAbsoluteTime now);
	void FightInTheOpen(KRAbsoluteTime now);
	void EngagedGoToCover(KRAbsoluteTime now);
	void StartPhase(KRAbsoluteTime now, bool firing);
	void WatchForLostTarget(KRAbsoluteTime now);
	void ActOnLostTarget(KRAbsoluteTime now, const AITarget &target);
	void Hunt(const AITarget &target);
	void DoDefensiveCantSeeAdvance(KRVECTOR3 enemy);
	void SeekRefuge();
	uint32_t GetGuardFlags() const;
	CoverPoint *FindCoverAtPost(KRVECTOR3 threat, std::span<const KRVECTOR3> threats, uint32_t flags) const;
	CoverPoint *FindWatchAtPost(bool nearIt) const;
	void IdleFindCoverInRadius(KRAbsoluteTime now);
	void ChooseNextWatch();

	const Tuning m_Tuning;
	std::string m_sStatus;
	std::optional<InfoPoint> m_GuardPost;
	KRVECTOR3 m_vLastLeaderPos;
	KRAbsoluteTime m_tPhaseEnd; // of firing or running on his way to cover, of a watch, or of waiting for a lost target
	bool m_bFiringPhase = false;
	bool m_bAtBay = false;       // wanted alive, he does not get away: he has fallen back as far as he can
	bool m_bHoldsGround = false; // though he is cautious: there was no cover far enough away
};
