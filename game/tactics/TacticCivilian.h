#pragma once

#include "game/tactics/Tactic.h"

// A villager stands until something frightens him ("civi"). Then he cowers or runs to a refuge, where he vanishes once
// the player cannot see him.
class TacticCivilian : public Tactic
{
public:
	using Tactic::Tactic;

	uint32_t GetType() const override { return TACTIC_CIVILIAN; }
	std::string GetString() const override { return ""; }
	void Init(KRAbsoluteTime now) override;
	void DecideTactic(KRAbsoluteTime now) override;
	void Refresh(KRAbsoluteTime now) override;
	void ArrivedAtDestination(KRAbsoluteTime now) override;
	bool DecideToLowerGun(KRAbsoluteTime) override { return false; }

	void NotifyWasHit() { m_bWasHit = true; }
	bool IsFrightened() const { return m_State != State::Calm; }

private:
	enum class State
	{
		Calm,
		Cowering,
		Fleeing
	};

	void DoFleeDecision(KRAbsoluteTime now);
	void Cower();
	void Cry(const char *sound, KRAbsoluteTime now);
	bool IsHiddenFromPlayer() const;

	State m_State = State::Calm;
	KRAbsoluteTime m_tNextCry;
	bool m_bReachedRefuge = false;
	bool m_bWasHit = false;
};
