#include "game/tactics/squad/TacticGrenade.h"

#include "engine/foundation/KRMath.h"
#include "engine/scene/level/Environment.h"
#include "game/ai/HalvecsAI.h"
#include "game/characters/SkinnedCharacterNode.h"

void TacticGrenade::Init(KRAbsoluteTime now)
{
	Tactic::Init(now);
	StraightenUp();
	m_AI.ReleaseTrigger();
	m_AI.StopMovingToDestination();
}

void TacticGrenade::DecideTactic(KRAbsoluteTime now)
{
	constexpr KRAbsoluteTime UNTIL_GUN{2500}, UNTIL_DONE{3000};
	if (m_Stage != Stage::Thrown)
		return DecideBeforeThrow();
	if (now - m_tThrown > UNTIL_GUN)
		TakeGunAgain();
	if (now - m_tThrown <= UNTIL_DONE)
		return;
	if (!m_Character.GetFragGrenade())
		Say("warning_grenade");
	if (m_AI.HasOrder(ORDER_GRENADES)) // an order that he was given meanwhile stands
		m_AI.RestorePrevOrders();
	ReturnToPreviousTactic();
}

void TacticGrenade::DecideBeforeThrow()
{
	if (m_AI.HasOrder(ORDER_GRENADES))
	{
		// Since he took one up he may have been asked for the other kind.
		if (GetBody().HasPinOut() ||
		    (m_AI.HasOrder(ORDER_SMOKE) ? m_Character.HasSmokeGrenades() : m_Character.HasFragGrenades()))
			return;
		m_AI.RestorePrevOrders();
		ReturnToPreviousTactic();
	}
	else if (ObeyOrders({ORDER_TARGET, ORDER_RESTRAIN}))
		return;
	else if (!ObeyOrders({ORDER_GO_TO, ORDER_FOLLOW, ORDER_TAKE_DOWN, ORDER_SUPPRESS, ORDER_COVER, ORDER_FLANK}))
		HoldHere();
	TakeGunAgain();
}

void TacticGrenade::TakeGunAgain()
{
	if (!std::exchange(m_bHasGunAgain, true))
		m_AI.ChooseAimWeapon();
}

void TacticGrenade::Refresh(KRAbsoluteTime now)
{
	constexpr float BEFORE_IT_ROLLS = 0.75f; // of the way
	Tactic::Refresh(now);
	if (m_Stage == Stage::Thrown)
		return;
	if (m_AI.GetOrderPos() != m_vTarget)
	{
		m_vTarget = m_AI.GetOrderPos();
		m_Stage = Stage::Approach;
	}
	Stand();

	const bool holdsGrenade = TakeGrenade();
	if (m_Stage == Stage::Approach)
		return Approach();
	const bool aimed = AimThrowAt(Lerp(Flat(GetPos()) + WORLD_UP * m_vTarget.z, m_vTarget, BEFORE_IT_ROLLS), 0.2f);
	if (m_Stage == Stage::PullPin && holdsGrenade && (m_Character.CanFireWeapon() || GetBody().HasPinOut()))
	{
		if (!GetBody().HasPinOut())
			Do(COMMAND_ATTACK);
		m_Stage = Stage::Aim;
	}
	if (m_Stage == Stage::Release)
	{
		Do(COMMAND_ATTACK, RELEASED);
		m_tThrown = now;
		m_Stage = Stage::Thrown;
	}
	else if (m_Stage == Stage::Aim && aimed)
		m_Stage = Stage::Release;
}

// Whether he holds the kind that he is to throw.
bool TacticGrenade::TakeGrenade()
{
	const bool smoke = m_AI.HasOrder(ORDER_SMOKE);
	if (GetBody().HasPinOut() || m_Character.GetEquippedWeaponType() == (smoke ? SLOT_SMOKE : SLOT_FRAG))
		return true;
	Do(smoke ? COMMAND_EQUIP_SMOKE : COMMAND_EQUIP_FRAG, RELEASED);
	return false;
}

void TacticGrenade::Approach()
{
	constexpr float FARTHEST_THROW = 2100;
	const KRVECTOR3 way = m_vTarget - GetPos();
	const IgnoreInSweeps himself(&m_Character);
	if (gEnvironment->SphereIntersectsAnything(GetScene(), GetPos(), way * 0.92f, 5, SWEEP_COLLIDEABLE | SWEEP_PORTALS))
		FindClearLine();
	else if (Length(way) >= FARTHEST_THROW)
		m_AI.SetDestination(m_vTarget, m_AI.GetOrderScene());
	else
	{
		m_AI.StopMovingToDestination();
		m_Stage = Stage::PullPin;
	}
}

// First from beside his leader, then from nearer; with no way there either, from where he is.
void TacticGrenade::FindClearLine()
{
	LookAround();
	if (!std::exchange(m_bSaidMoving, true))
		SayLater("movtoposition", 2400);
	if (IsWalking())
		return;
	const SkinnedCharacterNode *leader = GetLeader();
	if (leader && !std::exchange(m_bWentToLeader, true))
		if (KRVECTOR3 place = leader->GetPos(); WalkTo(place, leader->GetScene()))
			return;
	m_bArrivedOnce = true;
	if (KRVECTOR3 place = m_vTarget; !WalkTo(place, m_AI.GetOrderScene()) && !WalkTo(place, GetScene()))
		m_Stage = Stage::PullPin;
}

void TacticGrenade::ArrivedAtDestination(KRAbsoluteTime now)
{
	Tactic::ArrivedAtDestination(now);
	if (std::exchange(m_bArrivedOnce, true) && m_Stage == Stage::Approach)
		m_Stage = Stage::PullPin;
}
