#include "game/tactics/SimpleTactics.h"

#include "engine/foundation/KRMath.h"
#include "engine/foundation/Random.h"
#include "engine/scene/level/Environment.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/places/InfoPointManager.h"
#include "game/characters/SkinnedCharacterNode.h"

void TacticCharge::Init(KRAbsoluteTime now)
{
	Tactic::Init(now);
	Stand();
}

void TacticCharge::Refresh(KRAbsoluteTime now)
{
	Tactic::Refresh(now);
	AttackIfPossible(now);
	const AITarget *target = m_AI.GetAimTarget();
	if (!target || m_tNextPlan >= now)
		return;
	if (target->m_fSurity > 0.95f || target->m_fDistance > 300)
		m_AI.SetDestination(target->m_vLastKnownPos, target->GetScene());
	else
		m_AI.StopMovingToDestination(); // near, and unseen
	m_tNextPlan = now + KRAbsoluteTime(500);
}

void TacticStayPut::Init(KRAbsoluteTime now)
{
	Tactic::Init(now);
	m_vStartFacing = m_Character.GetFacingVector();
}

void TacticStayPut::Refresh(KRAbsoluteTime now)
{
	AttackIfPossible(now);
	if (!m_AI.GetAimTarget())
		m_AI.SetLookInDirection(m_vStartFacing);
	Tactic::Refresh(now);
}

void TacticWander::Refresh(KRAbsoluteTime now)
{
	constexpr float STROLL = 500;
	m_AI.ReleaseTrigger(); // he may have been in the middle of a burst
	if (now <= m_tNextStroll && GetBody().IsMoving())
		return;
	const KRVECTOR3 way = YawDirection(GetYaw(m_Character.GetFacingVector()) + RandomBetween(-45, 45)) * STROLL;
	const auto obstacle =
	    gEnvironment->SphereIntersectsAnything(GetScene(), {GetPos(), way, 0, SWEEP_COLLIDEABLE, &m_Character});
	m_AI.SetDestination(obstacle ? obstacle->point : GetPos() + way, nullptr);
	m_tNextStroll = now + KRAbsoluteTime(30000);
}

void TacticSearch::Init(KRAbsoluteTime now)
{
	Tactic::Init(now);
	GoToFreePoint();
}

bool TacticSearch::GoToFreePoint()
{
	m_pSearchPoint = gInfoPointManager->GetClosestInfoPointOfType(INFO_SEARCH, GetPos(), GetScene(), true);
	return m_pSearchPoint && WalkTo(*m_pSearchPoint);
}

void TacticSearch::DecideTactic(KRAbsoluteTime)
{
	if (!ReactToGrenade() && m_AI.GetAimTarget())
		m_AI.SetWantedTactic(TACTIC_DEFENSIVE);
}

void TacticSearch::Refresh(KRAbsoluteTime now)
{
	constexpr KRAbsoluteTime UNTIL_HE_ARRIVES{1000000000}, SEARCHED_FOR{120000};
	AttackIfPossible(now);
	if (now <= m_tNextSearch)
		SetScanning(true);
	else
	{
		if (GoToFreePoint())
		{
			LookAround();
			m_tNextSearch = now + UNTIL_HE_ARRIVES;
		}
		if (m_pSearchPoint)
			m_pSearchPoint->busyUntil = now + SEARCHED_FOR;
	}
	SetSneaking(true);
	Tactic::Refresh(now);
}

void TacticSearch::ArrivedAtDestination(KRAbsoluteTime now)
{
	Tactic::ArrivedAtDestination(now);
	if (m_AI.GetAimTarget() || !m_pSearchPoint)
		return;
	m_AI.SetLookInDirection(m_pSearchPoint->direction);
	SetScanning(true);
	m_tNextSearch = now + KRAbsoluteTime(4000 + 3 * now.Mod(1).GetValue());
}
