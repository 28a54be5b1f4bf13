#pragma once

#include "game/tactics/Tactic.h"

// He goes to a place by a way that keeps clear of his leader's line of fire, and stops behind its last corner, as soon
// as he sees the place ("flan"). He passes by the enemy whom he knew of, and fights those whom he meets.
class TacticFlank : public Tactic
{
public:
	using Tactic::Tactic;

	uint32_t GetType() const override { return TACTIC_FLANK; }
	std::string GetString() const override { return "FLANKING: "; }
	HUDState GetHUDState() const override { return HUD_STATE_FLANKING; }
	void Init(KRAbsoluteTime now) override; // again for each new order
	void DecideTactic(KRAbsoluteTime now) override;
	void Refresh(KRAbsoluteTime now) override;
	void LeaveTactic(uint32_t next) override;

private:
	enum class Stage
	{
		Start,
		Moving,
		Engaging,
		Ended,
		Failed
	};

	void Move(KRAbsoluteTime now);
	void PlanRoute();
	void Engage(KRAbsoluteTime now);
	void WatchFromCorner(KRAbsoluteTime now);
	bool IsUnderFire() const;
	bool SeesPlace() const;

	Stage m_Stage = Stage::Start;
	KRVECTOR3 m_vFlankStart; // where the leader stood
	bool m_bMayEngage = true;
};
