#pragma once

#include "game/tactics/Tactic.h"

// A fighting withdrawal ("retr"): from cover to cover towards a retreat point, until his nerve comes back or breaks.
class TacticRetreat : public Tactic
{
public:
	using Tactic::Tactic;

	uint32_t GetType() const override { return TACTIC_RETREAT; }
	std::string GetString() const override { return "Retreating"; }
	void Init(KRAbsoluteTime now) override;
	void DecideTactic(KRAbsoluteTime now) override;
	void Refresh(KRAbsoluteTime now) override;
	void ArrivedAtDestination(KRAbsoluteTime now) override;

private:
	struct Check
	{
		float fDiscipline, fMorale;
	};
	enum class Leg
	{
		None,
		ToCover, // or in it
		ToRetreatPoint,
		Ended
	};

	bool IsBelow(Check check) const;
	void Break();
	void DoRetreatingFromTarget(KRAbsoluteTime now, KRVECTOR3 enemy);
	void FallBackToNextCover(KRAbsoluteTime now, KRVECTOR3 enemy);
	void Dash();

	const Check m_Engage{GetConstant("RetreatEngageDisciplineCheck"), GetConstant("RetreatEngageMoraleCheck")};
	const Check m_Flee{GetConstant("RetreatFleeDisciplineCheck"), GetConstant("RetreatFleeMoraleCheck")};
	const Check m_Surrender{GetConstant("RetreatSurrenderDisciplineCheck"), GetConstant("RetreatSurrenderMoraleCheck")};

	const InfoPoint *m_pRetreatPoint = nullptr;
	bool m_bHasSearched = false;
	KRAbsoluteTime m_tNextSearch;
	Leg m_Leg = Leg::None;
	KRAbsoluteTime m_tLegStart;
};
