#pragma once

#include "game/tactics/Tactic.h"

// What a member of the squad does without an order ("hold"): he crouches where he is, with his back to the others.
class TacticHalvecsHold : public Tactic
{
public:
	using Tactic::Tactic;

	uint32_t GetType() const override { return TACTIC_HOLD; }
	std::string GetString() const override { return "HalvecsHolding"; }
	void Init(KRAbsoluteTime now) override;
	void DecideTactic(KRAbsoluteTime now) override;
	void Refresh(KRAbsoluteTime now) override;
	bool DecideToLowerGun(KRAbsoluteTime now) override;

private:
	void CalculateMyArc();
	KRVECTOR3 GetOutwardDirection() const;

	float m_fLastDirectionX = 100; // he does not turn for every little change
};
