#include "game/tactics/Tactic.h"

#include "engine/foundation/KRMath.h"
#include "engine/foundation/Random.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/characters/SkinnedCharacterNode.h"

#include <algorithm>

namespace
{
constexpr uint32_t COVER_LEAN = COVER_LEAN_LEFT | COVER_LEAN_RIGHT;
constexpr float HARD_TO_SEE = 0.6f, MOST_SURE_WHILE_HIDDEN = 0.81f, SEEN_FROM_HIDING = 0.95f;

bool LeansLeft(const AnimStateCharacter &body)
{
	return body.IsLeaningLeft() || body.IsLeanedLeft();
}

bool LeansRight(const AnimStateCharacter &body)
{
	return body.IsLeaningRight() || body.IsLeanedRight();
}

bool IsBetweenLeans(const AnimStateCharacter &body)
{
	return body.HasAction(ACTION_LEANING_IN | ACTION_LEANING_OUT);
}
} // namespace

// ---- Getting there

CoverPoint *Tactic::FindCoverFrom(KRVECTOR3 threat, std::span<const KRVECTOR3> threats, uint32_t flags,
                                  float radius) const
{
	return gCoverPointManager->GetNearestCoverPointFromPosition(GetPos(), GetScene(), threat, flags, threats, GetPos(),
	                                                            radius);
}

bool Tactic::WalkToCover(CoverPoint &point, uint32_t pathFlags)
{
	KRVECTOR3 end = point.position;
	const bool found = WalkTo(end, point.space, pathFlags);
	if (found && Flat(end) != Flat(point.position))
		point.position = end;
	return found;
}

bool Tactic::TakeCoverPoint(CoverPoint &point, uint32_t pathFlags)
{
	m_Character.SelectCoverPoint(&point);
	return WalkToCover(point, pathFlags);
}

CoverPoint *Tactic::HandleUnreachableCover()
{
	while (CoverPoint *next = gCoverPointManager->GetNextBestCoverPoint(true))
		if (TakeCoverPoint(*next, PATH_AVOID_SHUT_DOORS))
			return next;
	return nullptr;
}

void Tactic::ArrivedAtDestination(KRAbsoluteTime)
{
	if (m_bGoingToOverwatch)
	{
		m_bAtOverwatch = true;
		m_bGoingToOverwatch = false;
		return;
	}
	const CoverPoint *cover = GetCover();
	if (m_bInCover || !cover || LengthSquared(Flat(cover->position - GetPos())) >= 1)
		return;
	m_bInCover = true;
	m_AI.SetLastSettled(m_AI.GetNow());
	if (cover->flags & COVER_CROUCH)
		Crouch();
}

// ---- Fighting from it

void Tactic::UseCover(KRAbsoluteTime now, uint32_t uses)
{
	if (!GetCover())
		return;
	SeeWhetherPoppedOut(*GetCover());

	const AnimStateCharacter &body = GetBody();
	const bool isTime = m_tNextPop < now;
	const auto wait = [&](const char *least)
	{ m_tNextPop = now + KRAbsoluteTime::FromSeconds(GetConstant(least) + RandomShare()); };
	if (!m_bPoppedOut)
	{
		if (m_Character.GetWounds().GetShotStress() >= m_AI.GetStressThreshold() || body.IsReloading() ||
		    GetSurity() >= SEEN_FROM_HIDING || !isTime)
			m_bFaceCoverDir = false;
		else if (!IsBetweenLeans(body) && PopOutOfCover())
			wait("PoppedOutTime");
	}
	else if (IsStressed() || body.IsReloading() || ((uses & HIDE_IN_TURN) && isTime))
	{
		if (IsBetweenLeans(body))
			return;
		PopIntoCover();
		wait("PoppedInTime");
	}
	else if ((uses & STEP_ASIDE) && m_AI.GetAimTarget() && GetSurity() < HARD_TO_SEE && !UsesOverwatch())
		GoToOverwatchPosition();
}

// His body may have done otherwise than it was told.
void Tactic::SeeWhetherPoppedOut(const CoverPoint &cover)
{
	const AnimStateCharacter &body = GetBody();
	const bool standsOver = (cover.flags & COVER_POP_UP) && !body.IsCrouched();
	if (UsesOverwatch() || LeansLeft(body) || LeansRight(body) || standsOver)
	{
		m_bPoppedOut = true;
		m_AI.SetInCover(false);
	}
	else if (cover.flags & (COVER_LEAN | COVER_POP_UP))
		m_bPoppedOut = false;
}

bool Tactic::PopIntoCover()
{
	const CoverPoint *cover = GetCover();
	if (!m_bInCover || !m_bPoppedOut || !cover)
		return false;
	m_AI.ReleaseTrigger();
	if (AITarget *target = m_AI.GetAimTarget())
		target->m_fSurity = std::min(target->m_fSurity, MOST_SURE_WHILE_HIDDEN);

	if (UsesOverwatch())
		ReturnFromOverwatch();
	else
	{
		if (LeansLeft(GetBody()) || LeansRight(GetBody()))
			Do(LeansLeft(GetBody()) ? COMMAND_LEAN_LEFT : COMMAND_LEAN_RIGHT, RELEASED);
		if (cover->flags & COVER_POP_UP)
			Crouch();
	}
	m_bPoppedOut = false;
	m_AI.SetInCover(true);
	m_AI.SetLastSettled(m_AI.GetNow());
	return true;
}

bool Tactic::PopOutOfCover()
{
	const float chance = RandomShare();
	const CoverPoint *cover = GetCover();
	if (!m_bInCover || m_bPoppedOut || UsesOverwatch() || !cover)
		return false;

	const bool ratherOverIt = (cover->flags & COVER_POP_UP) && (chance < 0.3f || GetType() == TACTIC_GRENADE_COVER);
	if (ratherOverIt || !(cover->flags & COVER_LEAN))
		Stand();
	else if (IsReadyToLean(*cover))
		Do(PrefersRightLean(*cover, chance) ? COMMAND_LEAN_RIGHT : COMMAND_LEAN_LEFT);
	else
		return false;
	m_bPoppedOut = true;
	m_AI.SetInCover(false);
	return true;
}

bool Tactic::IsReadyToLean(const CoverPoint &cover)
{
	constexpr float SQUARELY = 0.195f; // radians
	const KRVECTOR3 facing = m_Character.GetFacingVector();
	m_bFaceCoverDir = Vec3Angle(facing, cover.direction) >= SQUARELY;
	return !m_bFaceCoverDir && !GetBody().IsMoving();
}

bool Tactic::PrefersRightLean(const CoverPoint &cover, float chance) const
{
	if ((cover.flags & COVER_LEAN) != COVER_LEAN)
		return cover.flags & COVER_LEAN_RIGHT;
	const SkinnedCharacterNode *enemy = m_AI.GetAimCharacter();
	return enemy ? Cross(enemy->GetPos() - GetPos(), cover.direction).z > 0 : chance > 0.3f;
}

bool Tactic::GoToOverwatchPosition()
{
	m_bFaceCoverDir = false;
	const CoverPoint *cover = GetCover();
	if (!cover)
		return false;
	const bool toTheLeft = m_bInCover && m_bPoppedOut && LeansLeft(GetBody());
	std::optional<KRVECTOR3> place = gCoverPointManager->GetOverwatchPosition(*cover, !toTheLeft);
	if (!place)
		return false;
	WalkTo(*place, cover->space);
	m_bGoingToOverwatch = true;
	return true;
}

void Tactic::ReturnFromOverwatch()
{
	m_bAtOverwatch = m_bGoingToOverwatch = false;
	if (CoverPoint *cover = GetCover())
		WalkToCover(*cover);
}

// ---- Leaving it

bool Tactic::CoverIsInsufficient(KRAbsoluteTime now)
{
	if (now < m_tNextCoverArcCheck)
		return false;
	m_tNextCoverArcCheck = now + KRAbsoluteTime(2000);
	return !m_AI.HasTargetsInCoverArc();
}

void Tactic::CheckStillInCover(KRAbsoluteTime now)
{
	if (!GetCover() || !m_bInCover || m_tNextInCoverCheck >= now)
		return;
	const float allowed = UsesOverwatch() ? 40 : m_bPoppedOut || IsBetweenLeans(GetBody()) ? 25 : 5;
	if (Length(Flat(GetCover()->position - GetPos())) <= allowed)
		return;
	m_bInCover = false;
	m_AI.SetInCover(false);
	m_tNextInCoverCheck = now + KRAbsoluteTime::FromSeconds(RandomBetween(10, 11));
}

void Tactic::UnselectCover()
{
	m_bInCover = m_bAtOverwatch = m_bGoingToOverwatch = m_bPoppedOut = false;
	m_AI.SetInCover(false);
	if (IsWalking())
		m_AI.StopMovingToDestination();
}
