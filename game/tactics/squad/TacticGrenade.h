#pragma once

#include "game/tactics/GrenadeThrow.h"
#include "game/tactics/Tactic.h"

// He gets to where he can throw a grenade at the place that he was shown, throws it, and goes back to the order that he
// had before ("gren").
class TacticGrenade : public Tactic
{
public:
	using Tactic::Tactic;

	uint32_t GetType() const override { return TACTIC_GRENADE; }
	std::string GetString() const override { return "Grenading"; }
	void Init(KRAbsoluteTime now) override;
	void DecideTactic(KRAbsoluteTime now) override;
	void Refresh(KRAbsoluteTime now) override;
	void ArrivedAtDestination(KRAbsoluteTime now) override;
	void LeaveTactic(uint32_t next) override;
	bool DecideToLowerGun(KRAbsoluteTime) override { return SetGunDown(false); }

private:
	enum class Stage
	{
		Approach,
		PullPin,
		Aim,
		Release,
		Thrown
	};

	void DecideBeforeThrow();
	bool TakeGrenade();
	void Approach(KRAbsoluteTime now);
	bool PlanHisThrow(); // false when he must get nearer, or to a clear line
	bool IsWayStillClear();
	void ThrowFromHere();
	void FindClearLine();
	bool IsStuck(KRAbsoluteTime now);

	Stage m_Stage = Stage::Approach;
	KRVECTOR3 m_vTarget;
	GrenadeThrow m_Throw;
	bool m_bThrowsBlindly = false; // there is no better place
	KRAbsoluteTime m_tPinPulled, m_tThrown;
	KRAbsoluteTime m_tLastHeadway;
	KRVECTOR3 m_vLastHeadway;
	bool m_bWentToLeader = false; // who could see the place
	bool m_bArrivedOnce = false;
	bool m_bSaidMoving = false;
	bool m_bHasGunAgain = false;
};
