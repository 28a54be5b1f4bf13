#pragma once

#include "game/tactics/Tactic.h"

// He goes where he was sent ("goto"): in a fight by turns with the others, each stopping a little short of the last,
// and into cover where there is some. Then he holds. Sent to a prisoner, he restrains him.
class TacticHalvecsGoTo : public Tactic
{
public:
	using Tactic::Tactic;

	uint32_t GetType() const override { return TACTIC_GO_TO; }
	std::string GetString() const override { return "HalvecsHolding"; }
	HUDState GetHUDState() const override { return HUD_STATE_GOING_TO; }
	void Init(KRAbsoluteTime now) override;
	void DecideTactic(KRAbsoluteTime now) override;
	void Refresh(KRAbsoluteTime now) override;
	void ArrivedAtDestination(KRAbsoluteTime now) override;

	KRVECTOR3 GetModifiedOrderPosition() const { return m_vGoal; }

private:
	bool FinishRestraining(KRAbsoluteTime now);
	bool IsHisTurn(KRAbsoluteTime now) const;
	void SetOff(KRAbsoluteTime now);
	void TurnIntoCover();
	void Finish();
	void PassTurnOn();

	KRVECTOR3 m_vOrderPos;
	KRVECTOR3 m_vGoal;    // his own
	int32_t m_nPlace = 0; // among those who were sent, from 1
	KRAbsoluteTime m_tNextMove;
	bool m_bArrived = false;
	bool m_bCantReach = false;
};
