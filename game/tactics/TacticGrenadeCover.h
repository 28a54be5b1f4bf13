#pragma once

#include "game/tactics/GrenadeThrow.h"
#include "game/tactics/Tactic.h"

// From behind his cover he throws one grenade at an enemy who is behind his own, takes up his rifle again and goes on
// as before ("grcv").
class TacticGrenadeCover : public Tactic
{
public:
	using Tactic::Tactic;

	uint32_t GetType() const override { return TACTIC_GRENADE_COVER; }
	std::string GetString() const override;
	void Init(KRAbsoluteTime now) override;
	void DecideTactic(KRAbsoluteTime now) override;
	void Refresh(KRAbsoluteTime now) override;
	bool DecideToLowerGun(KRAbsoluteTime) override { return false; }

private:
	enum class Stage
	{
		Hide,
		TakeGrenade,
		PullPin,
		WaitForPin,
		PopOut,
		Aim,
		Throw,
		HideAgain,
		TakeRifle,
		Fight
	};

	// Each does a think's work, and answers with the stage that follows.
	Stage Step(KRAbsoluteTime now);
	Stage TakeGrenade();
	Stage PullPin();
	Stage PopOut();
	Stage Aim();
	Stage Throw();
	Stage HideAgain();
	Stage TakeRifle(KRAbsoluteTime now);
	bool HoldsLiveGrenade() const;

	Stage m_Stage = Stage::Hide;
	KRVECTOR3 m_vTarget;
	GrenadeThrow m_Throw;
	KRAbsoluteTime m_tFightUntil;
};
