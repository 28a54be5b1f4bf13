#include "game/tactics/TacticRetreat.h"

#include "engine/foundation/KRMath.h"
#include "engine/foundation/Random.h"
#include "game/ai/AIManager.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/ai/places/InfoPointManager.h"
#include "game/characters/SkinnedCharacterNode.h"

namespace
{
constexpr KRAbsoluteTime BETWEEN_SEARCHES{15000}, SHORTEST_DASH{2000};
}

void TacticRetreat::Init(KRAbsoluteTime now)
{
	Tactic::Init(now);
	m_tLegStart = now;
	if (RandomShare() < 0.5f)
		Say("intense_back");
}

bool TacticRetreat::IsBelow(Check check) const
{
	return m_AI.GetDiscipline() < check.fDiscipline && m_AI.GetMorale() < check.fMorale;
}

void TacticRetreat::DecideTactic(KRAbsoluteTime)
{
	if (ReactToGrenade())
		return;
	if (IsBelow(m_Flee))
		Break();
	else if (IsBelow(m_Surrender))
		CanReachAnyPlayer() ? SurrenderOrCharge() : m_AI.SetWantedTactic(TACTIC_FLEE);
	else if (m_AI.GetDiscipline() > m_Engage.fDiscipline && m_AI.GetMorale() > m_Engage.fMorale)
		m_AI.SetWantedTactic(TACTIC_ENGAGE);
	else if (m_Leg == Leg::Ended)
		m_AI.SetWantedTactic(IsHighValueTarget() ? TACTIC_ENGAGE : TACTIC_FLEE);
}

// Those who are wanted alive do not get away.
void TacticRetreat::Break()
{
	if (m_bHasSearched && !m_pRetreatPoint)
		return CanReachAnyPlayer() ? SurrenderOrCharge() : m_AI.DemandTactic(TACTIC_FLEE);
	gAIManager->ReactToDefeatedAI(m_Character);
	m_AI.SetWantedTactic(IsHighValueTarget() ? TACTIC_SURRENDER : TACTIC_FLEE);
	if (!IsHighValueTarget() && RandomShare() < 0.5f)
		Say("intense_retreat");
}

void TacticRetreat::Refresh(KRAbsoluteTime now)
{
	Tactic::Refresh(now);
	if (IsLimpingAlong())
	{
		m_AI.ReleaseTrigger();
		LookAround();
	}
	else
		AttackIfPossible(now);

	const AITarget *target = m_AI.GetAimTarget();
	if (!target)
	{
		if (!std::exchange(m_bHasSearched, true))
			m_pRetreatPoint = gInfoPointManager->GetClosestInfoPointOfType(INFO_RETREAT, GetPos(), GetScene(), false);
		if (m_pRetreatPoint)
		{
			Dash();
			LookAround();
		}
		return;
	}

	const KRVECTOR3 enemy = target->m_vLastKnownPos;
	if (!std::exchange(m_bHasSearched, true) || now > m_tNextSearch)
	{
		m_pRetreatPoint =
		    gInfoPointManager->GetClosestInfoPointAwayFromLocation(INFO_RETREAT, GetPos(), GetScene(), enemy);
		m_tNextSearch = now + BETWEEN_SEARCHES;
	}
	if (m_pRetreatPoint)
		DoRetreatingFromTarget(now, enemy);
	else
		FallBackToNextCover(now, enemy);
}

void TacticRetreat::DoRetreatingFromTarget(KRAbsoluteTime now, KRVECTOR3 enemy)
{
	if (m_Leg == Leg::ToCover && GetCover())
	{
		if (!m_bInCover)
			return IsWalking() || WalkToCover(*GetCover()) ? void() : Dash();
		const bool hasStayed = now - m_tLegStart > KRAbsoluteTime::FromSeconds(RandomBetween(5, 10));
		if (!hasStayed || !m_bPoppedOut)
			return UseCover(now);
		m_tLegStart = now;
	}
	else if (now - m_tLegStart > SHORTEST_DASH)
	{
		constexpr float ALONG_HIS_WAY = 45, NEAR = 200;
		m_tLegStart = now;
		const KRVECTOR3 behindHim = Normalized(Flat(GetPos() - m_AI.GetPathPointPos()));
		CoverPoint *cover =
		    gCoverPointManager->GetNearestCoverPointInCone(GetPos(), GetScene(), enemy, behindHim, ALONG_HIS_WAY, NEAR);
		if (cover && TakeCoverPoint(*cover))
		{
			m_Leg = Leg::ToCover;
			return;
		}
	}
	Dash();
}

// He gives up his cover point, or he would go back to it.
void TacticRetreat::Dash()
{
	if (GetCover())
	{
		m_Character.UnselectCover();
		StraightenUp();
	}
	m_AI.SetDestination(m_pRetreatPoint->position, m_pRetreatPoint->space);
	m_Leg = Leg::ToRetreatPoint;
}

void TacticRetreat::FallBackToNextCover(KRAbsoluteTime now, KRVECTOR3 enemy)
{
	if (m_tLegStart + BETWEEN_SEARCHES < now)
	{
		if (CoverPoint *cover = FindCoverFrom(enemy, BuildEnemyPositionArray(), COVER_SEARCH_BEHIND))
			TakeCoverPoint(*cover);
		m_Leg = Leg::None;
		m_tLegStart = now;
	}
	else if (m_bInCover)
		UseCover(now);
}

void TacticRetreat::ArrivedAtDestination(KRAbsoluteTime now)
{
	const bool wasInCover = m_bInCover;
	Tactic::ArrivedAtDestination(now);
	if (m_Leg == Leg::ToCover && !wasInCover)
		m_tLegStart = now;
	else if (m_Leg == Leg::ToRetreatPoint)
		m_Leg = Leg::Ended;
}
