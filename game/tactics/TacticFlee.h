#pragma once

#include "game/tactics/Tactic.h"

// Beaten, he sprints to a point away from his enemy and leaves the level there ("flee"). With nowhere to run he
// surrenders, charges or digs in.
class TacticFlee : public Tactic
{
public:
	using Tactic::Tactic;

	uint32_t GetType() const override { return TACTIC_FLEE; }
	std::string GetString() const override { return "Fleeing"; }
	void Init(KRAbsoluteTime now) override;
	void DecideTactic(KRAbsoluteTime now) override;
	void Refresh(KRAbsoluteTime now) override;
	void ArrivedAtDestination(KRAbsoluteTime now) override;
	bool DecideToLowerGun(KRAbsoluteTime) override { return SetGunDown(true); }

private:
	const InfoPoint *FindFleePoint(const AITarget *awayFrom) const;
	void LeaveLevel();

	const InfoPoint *m_pFleePoint = nullptr;
	KRAbsoluteTime m_tRetry; // of one who was told to flee whatever happens
	bool m_bHasSearched = false;
	bool m_bArrived = false;
};
