#pragma once

#include "game/tactics/Tactic.h"

// A grenade lies near ("tkcv"). He runs behind something or else just away, and afterwards does what he did before.
class TacticTakeCover : public Tactic
{
public:
	using Tactic::Tactic;

	uint32_t GetType() const override { return TACTIC_TAKE_COVER; }
	std::string GetString() const override { return "TAKECOVER: "; }
	void Init(KRAbsoluteTime now) override;
	void DecideTactic(KRAbsoluteTime now) override;
	void Refresh(KRAbsoluteTime now) override;

private:
	bool NeedToFleeGrenade(KRAbsoluteTime now);
	bool IsExposed() const;
	bool RunsTowardsGrenade() const;
	bool RunToCover();
	void RunAway();

	KRAbsoluteTime m_tNextDangerCheck = UNSET;
	bool m_bInDanger = false;
	bool m_bSeeksCover = true; // until the way to some has led towards the grenade
};
