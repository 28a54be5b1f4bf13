#pragma once

#include "game/tactics/Tactic.h"

// An enemy's sniper ("snip"). He watches from a sniper's cover point, and moves to another when he is shot at or has
// long had nobody in his sights.
class TacticSniper : public Tactic
{
public:
	using Tactic::Tactic;

	uint32_t GetType() const override { return TACTIC_SNIPER; }
	std::string GetString() const override { return "OPFOR SNIPER: "; }
	void Init(KRAbsoluteTime now) override { Settle(now, "OpForSniperSightDistance", 0.4f); }
	void DecideTactic(KRAbsoluteTime now) override;
	void Refresh(KRAbsoluteTime now) override;
	void ArrivedAtDestination(KRAbsoluteTime now) override;
	void AttackIfPossible(KRAbsoluteTime now) override;
	bool DecideToLowerGun(KRAbsoluteTime) override { return SetGunDown(IsWalking()); }

protected:
	void Settle(KRAbsoluteTime now, const char *sightDistance, float watchSurity);

private:
	void Watch(KRAbsoluteTime now);
	void MoveToNewSniperCover(KRAbsoluteTime now);

	float m_fWatchSurity = 0; // above which he looks at his target, and not along his cover
	KRAbsoluteTime m_tRelocate = UNSET;
	KRAbsoluteTime m_tEarliestMove{1000};
};

// The squad's own ("msni"). He takes his time over each shot, and minds neither orders nor grenades.
class TacticHalvecSniper : public TacticSniper
{
public:
	using TacticSniper::TacticSniper;

	uint32_t GetType() const override { return TACTIC_HALVEC_SNIPER; }
	std::string GetString() const override { return "HALVEC SNIPER: "; }
	void Init(KRAbsoluteTime now) override;
	void DecideTactic(KRAbsoluteTime) override {}
	void ArrivedAtDestination(KRAbsoluteTime now) override;
	void AttackIfPossible(KRAbsoluteTime now) override;

private:
	bool m_bHasHeartenedSquad = false;
};
