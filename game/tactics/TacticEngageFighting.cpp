#include "game/tactics/TacticEngage.h"

#include "engine/foundation/KRMath.h"
#include "engine/foundation/KRScan.h"
#include "engine/foundation/Random.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/vehicles/GroundVehicleNode.h"

void TacticEngage::Refresh(KRAbsoluteTime now)
{
	Tactic::Refresh(now);
	if (IsLimpingAlong())
	{
		m_AI.ReleaseTrigger();
		Stand();
	}
	if (m_AI.HasOrder(ORDER_FOLLOW))
		HandleFollowingLeader(now);
	const bool guards = m_AI.HasOrder(ORDER_GUARD);
	if (guards && !m_GuardPost)
		return;

	if (m_AI.IsTargetConfirmed() && !m_bInCover) // somebody new: he shoots first
	{
		m_Character.UnselectCover();
		m_AI.StopMovingToDestination();
		StartPhase(now, true);
	}
	const AITarget *target = m_AI.GetAimTarget();
	if (!target)
	{
		m_AI.ReleaseTrigger(); // the last one may have fallen in the middle of a burst
		return guards ? IdleFindCoverInRadius(now) : m_AI.SetLookInDirection(m_Character.GetFacingVector());
	}

	if (m_tPhaseEnd < now)
		m_bHoldsGround = false;
	if (GetCover() && CoverIsInsufficient(now))
	{
		if (!guards || target->m_fSurity >= 0.4f)
			m_AI.AbandonCover();
	}
	else if (target->m_fSurity < AITarget::CONFIRMED)
		WatchForLostTarget(now);
	else
		FightSureTarget(now, target->GetNode()->GetPos());
}

// ---- He is sure of his enemy

void TacticEngage::FightSureTarget(KRAbsoluteTime now, KRVECTOR3 enemy)
{
	if (m_bInCover)
	{
		const GroundVehicleNode *vehicle = m_AI.GetAimCharacter()->GetSeat().GetMyVehicle();
		const bool isHarmless = vehicle && !vehicle->HasGunner();
		UseCover(now, isHarmless ? STEP_ASIDE : STEP_ASIDE | HIDE_IN_TURN);
		return AttackIfPossible(now);
	}
	if (GetCover())
		return EngagedGoToCover(now);

	const bool aggressive = m_AI.HasOrder(ORDER_AGGRESSIVE);
	if (aggressive && !IsStressed() && !m_AI.IsFriendlyInLineOfFire())
	{
		m_AI.StopMovingToDestination();
		if (RandomShare() > 0.2f)
			Crouch();
		AttackIfPossible(now);
	}
	else if (m_AI.HasOrder(ORDER_CAUTIOUS))
		FightCautiously(now, enemy);
	else if (m_AI.HasOrder(ORDER_STANCES))
	{
		const std::vector<KRVECTOR3> enemies = BuildEnemyPositionArray();
		if (CoverPoint *cover =
		        m_AI.HasOrder(ORDER_GUARD) ? FindCoverAtPost(enemy, enemies, 0) : FindCoverFrom(enemy, enemies))
		{
			TakeCoverPoint(*cover);
			EngagedGoToCover(now);
		}
		else if (aggressive && m_AI.IsFriendlyInLineOfFire())
			Hunt(*m_AI.GetAimTarget()); // past him
		else if (aggressive)
			AttackIfPossible(now);
		else
			FightInTheOpen(now);
	}
	SeekRefuge();
}

void TacticEngage::FightCautiously(KRAbsoluteTime now, KRVECTOR3 enemy)
{
	const float distance = GetCautiousDistance();
	if (CoverPoint *far = FindCoverFrom(enemy, BuildEnemyPositionArray(), COVER_SEARCH_KEEP_AWAY, distance))
	{
		TakeCoverPoint(*far);
		m_sStatus = StrFormat(" MaintDist=%f", distance);
		return EngagedGoToCover(now);
	}

	const KRVECTOR3 lastKnown = m_AI.GetAimTarget()->m_vLastKnownPos;
	if (CoverPoint *any = FindCoverFrom(lastKnown, {&lastKnown, 1}))
	{
		TakeCoverPoint(*any);
		AttackIfPossible(now);
	}
	else
		FightInTheOpen(now);
	HoldGround(now);
}

void TacticEngage::HoldGround(KRAbsoluteTime now)
{
	m_bHoldsGround = true;
	StartWaiting(now);
}

void TacticEngage::FightInTheOpen(KRAbsoluteTime now)
{
	if (!IsWalking())
		Crouch();
	AttackIfPossible(now);
}

void TacticEngage::StartPhase(KRAbsoluteTime now, bool firing)
{
	m_bFiringPhase = firing;
	m_tPhaseEnd = now + KRAbsoluteTime::FromSeconds(firing ? m_Tuning.fFiringWhileMovingTime
	                                                       : m_Tuning.fNotFiringWhileMovingTime);
}

// The disciplined fire and run by turns, the bold go only when they are shot at, and the rest just run.
void TacticEngage::EngagedGoToCover(KRAbsoluteTime now)
{
	Stand();
	if (IsLimpingAlong())
		return LookAround();

	const bool calm = m_Character.GetWounds().GetShotStress() < m_AI.GetStressThreshold();
	bool fires = true, sprints = false;
	if (m_AI.GetDiscipline() > m_Tuning.fGotoCoverDisciplineCheck)
	{
		if (m_tPhaseEnd < now)
			StartPhase(now, !m_bFiringPhase);
		fires = m_bFiringPhase;
		sprints = !fires && !calm;
	}
	else if (m_AI.GetMorale() <= m_Tuning.fGoToCoverMoraleCheck)
	{
		fires = false;
		sprints = true;
	}
	else if (calm && !m_AI.IsFriendlyInLineOfFire())
		return IsWalking() ? m_AI.StopMovingToDestination() : AttackIfPossible(now);

	if (fires)
		AttackIfPossible(now);
	else
	{
		m_AI.ReleaseTrigger();
		LookAround();
	}
	SetSprinting(sprints);
	if (!IsWalking() && !WalkToCover(*GetCover()))
		m_AI.AbandonCover();
}

// Whoever is under fire and has found no cover runs for it.
void TacticEngage::SeekRefuge()
{
	if (IsWalking() || GetCover() || !IsStressed())
		return;
	if (const InfoPoint *refuge = gInfoPointManager->GetClosestInfoPointAwayFromLocation(
	        INFO_RETREAT, GetPos(), GetScene(), m_AI.GetAimTarget()->m_vLastKnownPos))
	{
		m_AI.SetDestination(refuge->position, refuge->space);
		if (IsWalking())
			Stand();
	}
}

// ---- He has lost him

void TacticEngage::WatchForLostTarget(KRAbsoluteTime now)
{
	if (IsLimpingAlong())
		LookAround();
	else
		LookAtPathToLastKnown();
	m_AI.ReleaseTrigger();

	const bool hides = m_bInCover && !m_bPoppedOut;
	const bool needsCover = !GetCover() && (!m_AI.HasOrder(ORDER_AGGRESSIVE) || IsStressed());
	const bool countsDown = GetSurity() < 0.5f && IsWaiting();
	if (!hides && (needsCover || (countsDown && m_tPhaseEnd < now)))
	{
		SetSprinting(false);
		m_tPhaseEnd = UNSET;
		ActOnLostTarget(now, *m_AI.GetAimTarget());
		return SeekRefuge();
	}
	if (!hides && !countsDown)
		StartWaiting(now);
	if (m_bInCover)
		UseCover(now);
}

void TacticEngage::ActOnLostTarget(KRAbsoluteTime now, const AITarget &target)
{
	const KRVECTOR3 enemy = target.m_vLastKnownPos;
	const bool rash = m_AI.GetDiscipline() <= m_Tuning.fUnseenTargetDisciplineCheck &&
	                  m_AI.GetMorale() >= m_Tuning.fUnseenTargetMoraleCheck;
	CoverPoint *next = nullptr;
	if (rash)
		Hunt(target);
	else if (m_AI.HasOrder(ORDER_AGGRESSIVE))
	{
		m_Character.UnselectCover();
		Stand();
		Hunt(target);
	}
	else if (m_AI.HasOrder(ORDER_CAUTIOUS))
	{
		if (GetCover())
			m_AI.AbandonCover();
		next = gCoverPointManager->GetNearbyCoverPoint(GetPos(), GetScene(), enemy, GetCautiousDistance(), GetPos(),
		                                               COVER_SEARCH_CLOSER | COVER_SEARCH_KEEP_AWAY |
		                                                   COVER_SEARCH_PROTECTS);
		if (next)
			m_sStatus = StrFormat("DoingRandomCvr MaintDist=%f", GetCautiousDistance());
		else
		{
			next = FindCoverFrom(enemy, {&enemy, 1});
			HoldGround(now);
		}
	}
	else if (m_AI.HasOrder(ORDER_DEFENSIVE))
		DoDefensiveCantSeeAdvance(enemy);
	else if (m_AI.HasOrder(ORDER_GUARD))
	{
		next = FindCoverAtPost(enemy, {&enemy, 1}, COVER_SEARCH_CLOSER | COVER_SEARCH_KEEP_EXCLUDED);
		if (!next)
			next = FindWatchAtPost(true);
	}
	if (next)
		TakeCoverPoint(*next);
}

// To where he knew him last, or as near to that as he can get.
void TacticEngage::Hunt(const AITarget &target)
{
	if (!IsWalking())
		m_AI.AllowReplan(); // or a plan that was only refused would pass for one that has failed
	m_AI.SetDestination(target.m_vLastKnownPos, target.GetScene());
	if (IsWalking())
		return;
	KRVECTOR3 place = target.m_vLastKnownPos;
	const int32_t own = GetScene()->GetObstacleSpaceID(GetPos());
	if (!target.GetScene() || target.GetScene()->GetObstacleSpaceID(place) != own)
		WalkTo(place, own);
	else if (AStarPathPoint corner = gObstacleManager->GetNearestVisitedAStarPathPoint(place); corner.space != NO_SPACE)
		WalkTo(corner.position, corner.space);
}

void TacticEngage::DoDefensiveCantSeeAdvance(KRVECTOR3 enemy)
{
	constexpr int32_t TRIES = 2;
	for (int32_t tried = 0; tried < TRIES; ++tried)
	{
		CoverPoint *next = GetCover();
		if (!next || m_bInCover)
		{
			next = FindCoverFrom(enemy, {&enemy, 1}, COVER_SEARCH_CLOSER | COVER_SEARCH_KEEP_EXCLUDED);
			if (!next && GetCover())
				GoToOverwatchPosition();
			else if (!next && !(next = FindCoverFrom(enemy, {&enemy, 1})))
				next = gCoverPointManager->GetNearestCoverPoint(GetPos(), GetScene());
			if (!next || next == GetCover())
				return;
		}
		if (TakeCoverPoint(*next))
			return;
		m_AI.AbandonCover();
	}
}

// ---- On guard

uint32_t TacticEngage::GetGuardFlags() const
{
	return IsJoinedByLadder(m_GuardPost->space) ? COVER_SEARCH_LADDERS : 0u;
}

CoverPoint *TacticEngage::FindCoverAtPost(KRVECTOR3 threat, std::span<const KRVECTOR3> threats, uint32_t flags) const
{
	return gCoverPointManager->GetNearestCoverPointFromPosition(GetPos(), GetScene(), threat,
	                                                            flags | COVER_SEARCH_NEAR_CENTRE | GetGuardFlags(),
	                                                            threats, m_GuardPost->position, m_GuardPost->radius);
}

CoverPoint *TacticEngage::FindWatchAtPost(bool nearIt) const
{
	return gCoverPointManager->GetNearbyCoverPoint(
	    GetPos(), GetScene(), m_GuardPost->position, m_GuardPost->radius, m_GuardPost->direction,
	    COVER_SEARCH_WITHIN | (nearIt ? COVER_SEARCH_HUG : 0u) | GetGuardFlags());
}

// With nobody to fight he keeps watch at one cover point after another.
void TacticEngage::IdleFindCoverInRadius(KRAbsoluteTime now)
{
	if (IsWaiting() && m_tPhaseEnd < now)
	{
		m_AI.AbandonCover();
		m_tPhaseEnd = UNSET;
	}
	const CoverPoint *cover = GetCover();
	if (IsWaiting())
	{
		if (cover)
			m_AI.SetLookInDirection(cover->direction);
	}
	else if (!cover)
		ChooseNextWatch();
	else if (!IsWalking())
	{
		if (m_AI.GetMorale() > m_Tuning.fIdleGuardMoraleCheck)
			Stand();
		else
		{
			Crouch();
			if (m_bInCover)
				m_AI.SetLookInDirection(cover->direction, PopOutOfCover() ? LOOK_WITH_TORSO : LOOK_WITH_BODY);
		}
		StartWaiting(now);
	}
}

// Whoever feels safe does not trouble to get behind it.
void TacticEngage::ChooseNextWatch()
{
	LookAround();
	CoverPoint *cover = FindWatchAtPost(m_AI.GetDiscipline() > m_Tuning.fIdleGuardDisciplineCheck);
	if (!cover)
		return;
	m_Character.SelectCoverPoint(cover);
	if (m_AI.GetMorale() <= m_Tuning.fIdleGuardMoraleCheck)
	{
		WalkToCover(*cover);
		return;
	}
	const KRVECTOR3 way = Normalized({RandomBetween(-1, 1), RandomBetween(-1, 1), 0}) * (m_GuardPost->radius / 2);
	KRVECTOR3 spot = cover->position + KRVECTOR3{way.x * RandomShare(), way.y * RandomShare(), 0};
	if (Distance(spot, cover->position) > 1)
		WalkTo(spot, cover->space);
}
