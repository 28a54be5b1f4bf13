#include "game/tactics/TacticEngage.h"

#include "engine/foundation/KRMath.h"
#include "engine/foundation/Random.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/ai/AIManager.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/tactics/GrenadeThrow.h"

#include <algorithm>

namespace
{
struct StanceName
{
	OrderFlag nOrder;
	TacticCode nCode;
	const char *pText;
};

constexpr StanceName STANCES[] = {{ORDER_AGGRESSIVE, TACTIC_AGGRESSIVE, "AGGRESIVE: "},
                                  {ORDER_CAUTIOUS, TACTIC_CAUTIOUS, "CAUTIOUS: "},
                                  {ORDER_DEFENSIVE, TACTIC_DEFENSIVE, "DEFENSIVE: "},
                                  {ORDER_GUARD, TACTIC_GUARD, "GUARD: "}};

StanceName GetStance(const HalvecsAI &ai)
{
	for (const StanceName &stance : STANCES)
		if (ai.HasOrder(stance.nOrder))
			return stance;
	return {OrderFlag(), TACTIC_ENGAGE, ""};
}
} // namespace

uint32_t TacticEngage::GetType() const
{
	return GetStance(m_AI).nCode;
}

std::string TacticEngage::GetString() const
{
	if (GetType() == TACTIC_GUARD && m_AI.HasOrder(ORDER_FOLLOW))
		return (GetLeader() ? "GUARD-FOLLOW: " : "GUARD-FOLLOW: Anarchy! ") + m_sStatus;
	return GetStance(m_AI).pText + m_sStatus;
}

void TacticEngage::Init(KRAbsoluteTime now)
{
	Tactic::Init(now);
	m_bAtBay = IsHighValueTarget() && m_AI.GetPrevTactic() == TACTIC_RETREAT;
	if (!m_AI.HasOrder(ORDER_GUARD) || m_AI.HasOrder(ORDER_FOLLOW))
		return;
	if (const InfoPoint *post = gInfoPointManager->GetClosestInfoPointOfType(INFO_GUARD, GetPos(), GetScene(), false))
		m_GuardPost = *post;
	else
		SetStance(ORDER_DEFENSIVE);
}

// His brain must want the new stance too, or it would make the old one again at every think.
void TacticEngage::SetStance(uint32_t stance)
{
	m_AI.ChangeOrders(ORDER_STANCES, stance);
	m_AI.SetWantedTactic(GetType());
}

float TacticEngage::GetCautiousDistance() const
{
	return m_Tuning.fBaseCautiousDistance * Square(1.5f - m_AI.GetMorale());
}

void TacticEngage::StartWaiting(KRAbsoluteTime now)
{
	m_tPhaseEnd = now + KRAbsoluteTime::FromSeconds(m_Tuning.fIdleGuardMoveTime * RandomBetween(0.5f, 1.5f));
}

// ---- Decisions

void TacticEngage::DecideTactic(KRAbsoluteTime now)
{
	constexpr KRAbsoluteTime BETWEEN_GRENADES{35000};
	if (ReactToGrenade())
		return;
	const bool enemyHides = GetSurity() > 0.51f && GetSurity() < 0.9f;
	if (enemyHides && DecideToThrowGrenade(now))
	{
		m_AI.SetWantedTactic(TACTIC_GRENADE_COVER);
		m_AI.SetNextGrenadeTime(now + BETWEEN_GRENADES);
	}
	if (GetSurity() > 0.2f)
		DecideWhetherToGiveUp();
}

void TacticEngage::DecideWhetherToGiveUp()
{
	const auto isBelow = [this](float discipline, float morale)
	{ return m_AI.GetDiscipline() < discipline && m_AI.GetMorale() < morale; };

	if (isBelow(m_Tuning.fFleeDisciplineCheck, m_Tuning.fFleeMoraleCheck))
	{
		gAIManager->ReactToDefeatedAI(m_Character);
		m_AI.SetWantedTactic(TACTIC_FLEE);
	}
	else if (isBelow(m_Tuning.fSurrenderDisciplineCheck, m_Tuning.fSurrenderMoraleCheck) &&
	         GetSurity() > AITarget::TRACKED)
	{
		if (CanReachAnyPlayer())
			return SurrenderOrCharge();
		m_AI.SetWantedTactic(TACTIC_FLEE);
		if (RandomShare() < 0.5f)
			Say("intense_retreat");
	}
	else if (!isBelow(m_Tuning.fRetreatDisciplineCheck, m_Tuning.fRetreatMoraleCheck))
		m_bAtBay = false; // he has taken heart, and may fall back once more when he loses it
	else if (!m_bAtBay)
		m_AI.SetWantedTactic(TACTIC_RETREAT);
}

// Only from cover to cover.
bool TacticEngage::DecideToThrowGrenade(KRAbsoluteTime now)
{
	constexpr KRVECTOR3 A_LITTLE_HIGHER{0, 0, 10};
	const SkinnedCharacterNode *enemy = m_AI.GetAimCharacter();
	const CoverPoint *own = GetCover(), *his = enemy ? enemy->GetCoverPoint() : nullptr;
	if (now < m_AI.GetNextGrenadeTime() || !m_Character.GetArms().HasFragGrenades() || !own || !m_bInCover || !his ||
	    !gCoverPointManager->ThreatInCoverCone(*own, his->position))
		return false;
	const std::optional<KRVECTOR3> from = gCoverPointManager->GetPoppedHeadPosition(*own);
	if (!from)
		return false;
	const KRVECTOR3 to =
	    gCoverPointManager->GetPoppedHeadPosition(*his).value_or(his->position + A_LITTLE_HIGHER) + A_LITTLE_HIGHER;
	return !gEnvironment->SphereIntersectsAnything(GetScene(), {*from, to - *from, 2, SWEEP_SHOT, &m_Character}) &&
	       PlanThrow(m_Character, *m_Character.GetArms().GetFragGrenade(), *from, his->position);
}

bool TacticEngage::DecideToLowerGun(KRAbsoluteTime)
{
	const AITarget *target = m_AI.GetAimTarget();
	const bool covered = GetCover() && m_bInCover;
	if (!target || (covered && m_bPoppedOut && target->m_fSightLength < 25))
		return SetGunDown(true);
	return SetGunDown(target->m_fSurity <= 0.9f && covered && (!m_bPoppedOut || GetBody().IsReloading()));
}

bool TacticEngage::CoverIsInsufficient(KRAbsoluteTime now)
{
	const auto isTooNear = [this](KRVECTOR3 enemy)
	{ return Distance(enemy, GetCover()->position) < GetCautiousDistance(); };
	return (m_AI.HasOrder(ORDER_CAUTIOUS) && !m_bHoldsGround &&
	        std::ranges::any_of(BuildEnemyPositionArray(), isTooNear)) ||
	       Tactic::CoverIsInsufficient(now);
}

void TacticEngage::AttackIfPossible(KRAbsoluteTime now)
{
	if (IsLimpingAlong())
		LookAround();
	else
		Tactic::AttackIfPossible(now);
}

void TacticEngage::ArrivedAtDestination(KRAbsoluteTime now)
{
	if (GetBody().InSprintPosture() && GetSurity() > 0.6f)
		m_AI.SetLookAt(m_AI.GetAimTarget()->m_vLastKnownPos);
	SetSprinting(false);
	Tactic::ArrivedAtDestination(now);
}

// ---- Guarding a leader

void TacticEngage::HandleFollowingLeader(KRAbsoluteTime now)
{
	constexpr float LEADER_HAS_MOVED = 100;
	const SkinnedCharacterNode *leader = GetLeader();
	if (!leader || !leader->GetScene())
		return GoOnWithoutLeader(now);
	if (m_GuardPost && Distance(leader->GetPos(), m_vLastLeaderPos) <= LEADER_HAS_MOVED)
		return;

	InfoPoint &post = m_GuardPost.emplace();
	post.scene = leader->GetScene();
	post.position = m_vLastLeaderPos = leader->GetPos();
	post.direction = leader->GetFacingVector();
	post.radius = m_Tuning.fDefaultFollowingRadius;
	post.space = post.FindSpace();
	post.type = INFO_GUARD;
	if (Distance(GetPos(), post.position) > post.radius)
		m_tPhaseEnd = KRAbsoluteTime(100); // long ago: his watch is over
}

void TacticEngage::GoOnWithoutLeader(KRAbsoluteTime now)
{
	if (!m_GuardPost)
	{
		m_AI.ClearFormationOrders();
		SetStance(ORDER_CAUTIOUS);
	}
	else if (m_AI.GetDiscipline() > m_Tuning.fTakeCommandDisciplineCheck &&
	         m_AI.GetMorale() > m_Tuning.fTakeCommandMoraleCheck && GetTeam() &&
	         GetTeam()->AppointNewLeader(now, m_Character.GetTeamMember()) == 0)
	{
		m_AI.ClearFormationOrders();
		SetStance(ORDER_DEFENSIVE);
	}
}
