#pragma once

#include "game/tactics/Tactic.h"

// A villager stands until something frightens him ("civi"). Then he cowers or runs to a refuge, where he vanishes once
// the player cannot see him.
class TacticCivilian : public Tactic
{
public:
	using Tactic::Tactic;
	static bool HasCauseForFright(HalvecsAI &ai); // shots, a soldier of the player's side, or his own people's flight

	uint32_t GetType() const override { return TACTIC_CIVILIAN; }
	std::string GetString() const override { return ""; }
	void Init(KRAbsoluteTime now) override;
	void DecideTactic(KRAbsoluteTime) override { ReactToGrenade(); }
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

	bool IsEnemy(const SkinnedCharacterNode &other) const override;
	void TakeFright(KRAbsoluteTime now);
	void DoFleeDecision(KRAbsoluteTime now);
	void Cower();
	void Cry(const char *sound, KRAbsoluteTime now);
	bool IsHiddenFromPlayer() const;

	State m_State = State::Calm;
	KRAbsoluteTime m_tNextCry;
	bool m_bReachedRefuge = false;
	bool m_bWasHit = false;
};
