#include "game/tactics/squad/TacticHalvecsHold.h"

#include "engine/foundation/KRMath.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"

void TacticHalvecsHold::Init(KRAbsoluteTime now)
{
	Tactic::Init(now);
	if (IsWalking())
	{
		m_Character.UnselectCover();
		m_AI.StopMovingToDestination();
	}
	Crouch();
	CalculateMyArc();
}

void TacticHalvecsHold::DecideTactic(KRAbsoluteTime)
{
	if (ReactToGrenade())
		return;
	if (m_Character.IsInPlayerTeam())
		ObeyOrders();
	else
		m_AI.SetWantedTactic(TACTIC_NONE);
}

void TacticHalvecsHold::Refresh(KRAbsoluteTime now)
{
	Tactic::Refresh(now);
	AttackIfPossible(now);
	m_bInCover = GetCover() != nullptr;
	if (m_bInCover)
		UseCover(now, STAY_OUT);
	else if (!IsWalking() && !m_Character.GetArms().HasTriggerDown())
		CalculateMyArc();
}

void TacticHalvecsHold::CalculateMyArc()
{
	if (const CoverPoint *cover = GetCover())
	{
		m_AI.SetLookInDirection(cover->direction);
		return SetScanning(false);
	}
	KRVECTOR3 direction = GetOutwardDirection();
	if (std::abs(direction.x - m_fLastDirectionX) <= 0.2f)
		return;
	m_fLastDirectionX = direction.x;
	AdjustVectorAwayFromWall(direction);
	SetPreferredTargetDir(&direction);
}

// Away from those mates who do not just follow the leader.
KRVECTOR3 TacticHalvecsHold::GetOutwardDirection() const
{
	constexpr int32_t SQUAD = 4;
	KRVECTOR3 away;
	for (int32_t slot = 0; GetTeam() && slot < SQUAD; ++slot)
	{
		const SkinnedCharacterNode *mate = GetTeam()->GetMember(slot);
		const HalvecsAI *brain = mate ? mate->GetAI() : nullptr;
		if (brain && (!brain->HasOrder(ORDER_FOLLOW) || brain->HasOrder(ORDER_GO_TO)))
			away += Flat(GetPos() - mate->GetPos());
	}
	return LengthSquared(away) > 0 ? Normalized(away) : m_Character.GetFacingVector();
}

bool TacticHalvecsHold::DecideToLowerGun(KRAbsoluteTime)
{
	if (IsGunAgainstWall() && GetSurity() >= 0.2f)
		return true; // but he leaves it as it is
	return SetGunDown(IsGunAgainstWall());
}
