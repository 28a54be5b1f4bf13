#pragma once

#include "game/tactics/Tactic.h"

// He fires at a place for some seconds, or keeps watch on it or on an enemy ("supp"). When he cannot see it he moves
// to cover from where he can, unless he was holding his position.
class TacticSuppress : public Tactic
{
public:
	using Tactic::Tactic;

	uint32_t GetType() const override { return TACTIC_SUPPRESS; }
	std::string GetString() const override { return "Suppressing:"; }
	HUDState GetHUDState() const override;
	void Init(KRAbsoluteTime now) override;
	void DecideTactic(KRAbsoluteTime now) override;
	void Refresh(KRAbsoluteTime now) override;
	void ArrivedAtDestination(KRAbsoluteTime now) override;
	void AttackIfPossible(KRAbsoluteTime now) override;
	bool DecideToLowerGun(KRAbsoluteTime now) override;

private:
	// What belongs to one order
	struct Task
	{
		KRVECTOR3 vPlace;
		KRAbsoluteTime tSuppressUntil = UNSET;
		bool bCanSee = false;
		bool bCoverChosen = false;
		bool bSaidCovering = false;
		bool bHadSpareRounds = false; // then he keeps his last magazine
	};

	bool BeginTask();
	bool CheckSeeOrderPosition();
	bool IsViewClearFrom(KRVECTOR3 eye) const;
	void ReportNoView();
	void GetView();
	bool RunTo(CoverPoint &cover);
	CoverPoint *FindBestCoverPoint() const;
	void Watch(KRAbsoluteTime now);
	bool HasFreeTarget() const;
	void FireAtPlace();

	Task m_Task;
	bool m_bMayMove = false;
};
