#include "game/tactics/squad/TacticGrenade.h"

#include "engine/foundation/KRMath.h"
#include "engine/scene/level/Environment.h"
#include "game/ai/HalvecsAI.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/weapons/WeaponNode.h"

void TacticGrenade::Init(KRAbsoluteTime now)
{
	Tactic::Init(now);
	StraightenUp();
	m_AI.ReleaseTrigger();
	m_AI.StopMovingToDestination();
	m_tLastHeadway = now;
	m_vLastHeadway = GetPos();
}

void TacticGrenade::DecideTactic(KRAbsoluteTime now)
{
	constexpr KRAbsoluteTime UNTIL_GUN{2500}, UNTIL_DONE{3000};
	if (m_Stage != Stage::Thrown)
		return DecideBeforeThrow();
	if (now - m_tThrown > UNTIL_GUN && !std::exchange(m_bHasGunAgain, true))
		m_AI.ChooseAimWeapon();
	if (now - m_tThrown <= UNTIL_DONE)
		return;
	if (!m_AI.HasOrder(ORDER_SMOKE) && !m_Character.GetArms().HasFragGrenades())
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
		if (GetBody().HasPinOut() || (m_AI.HasOrder(ORDER_SMOKE) ? m_Character.GetArms().HasSmokeGrenades()
		                                                         : m_Character.GetArms().HasFragGrenades()))
			return;
		m_AI.RestorePrevOrders();
		ReturnToPreviousTactic();
	}
	else if (!ObeyOrders(ORDER_GRENADES))
		HoldHere();
}

// Else he would march on with the grenade, and throw it at the next enemy.
void TacticGrenade::LeaveTactic(uint32_t next)
{
	if (next != TACTIC_GRENADE && !GetBody().HasPinOut())
		m_AI.ChooseAimWeapon();
}

void TacticGrenade::Refresh(KRAbsoluteTime now)
{
	constexpr float ON_TARGET = 0.02f;
	constexpr KRAbsoluteTime PATIENCE{5000}; // with somebody in the way
	Tactic::Refresh(now);
	if (m_Stage == Stage::Thrown)
	{
		if (const WeaponNode *inHand = m_Character.GetArms().GetEquippedWeapon(); !inHand || !inHand->IsGrenade())
			m_AI.SetLookAt(m_vTarget); // no longer up where he threw
		return;
	}
	if (m_AI.GetOrderPos() != m_vTarget)
	{
		m_vTarget = m_AI.GetOrderPos();
		m_tLastHeadway = now;
		m_Stage = Stage::Approach;
	}
	Stand();

	const bool holdsGrenade = TakeGrenade();
	if (m_Stage == Stage::PullPin && !m_bThrowsBlindly && !PlanHisThrow()) // his last step has hidden the way
		m_Stage = Stage::Approach;
	if (m_Stage == Stage::Approach)
		return Approach(now);
	const bool aimed = LookToThrow(m_Throw.direction, ON_TARGET);
	if (m_Stage == Stage::PullPin && holdsGrenade && (m_Character.GetArms().CanFireWeapon() || GetBody().HasPinOut()))
	{
		m_Character.GetArms().GetEquippedWeapon()->SetFireMode(m_Throw.mode);
		if (!GetBody().HasPinOut())
			Do(COMMAND_ATTACK);
		m_tPinPulled = now;
		m_Stage = Stage::Aim;
	}
	if (m_Stage == Stage::Release)
	{
		Do(COMMAND_ATTACK, RELEASED);
		m_tThrown = now;
		m_Stage = Stage::Thrown;
	}
	else if (m_Stage == Stage::Aim && aimed && (m_bThrowsBlindly || IsWayStillClear()))
		m_Stage = Stage::Release;
	else if (m_Stage == Stage::Aim && now > m_tPinPulled + PATIENCE)
		m_Stage = Stage::Approach; // with the pin in his hand
}

// Whether he holds the kind that he is to throw.
bool TacticGrenade::TakeGrenade()
{
	const bool smoke = m_AI.HasOrder(ORDER_SMOKE);
	if (GetBody().HasPinOut() || m_Character.GetArms().GetEquippedWeaponType() == (smoke ? SLOT_SMOKE : SLOT_FRAG))
		return true;
	Do(smoke ? COMMAND_EQUIP_SMOKE : COMMAND_EQUIP_FRAG, RELEASED);
	return false;
}

void TacticGrenade::Approach(KRAbsoluteTime now)
{
	const KRVECTOR3 way = m_vTarget - GetPos();
	if (PlanHisThrow())
	{
		m_bThrowsBlindly = false;
		m_AI.StopMovingToDestination();
		m_Stage = Stage::PullPin;
	}
	else if (IsStuck(now) && GetBody().HasPinOut())
		ThrowFromHere();
	else if (IsStuck(now))
	{
		Say("order_cantreach");
		m_AI.RestorePrevOrders();
	}
	else if (gEnvironment->SphereIntersectsAnything(
	             GetScene(), {GetPos(), way * 0.92f, 5, SWEEP_COLLIDEABLE | SWEEP_PORTALS, &m_Character}))
		FindClearLine();
	else
		m_AI.SetDestination(m_vTarget, m_AI.GetOrderScene());
}

bool TacticGrenade::IsStuck(KRAbsoluteTime now)
{
	constexpr KRAbsoluteTime PATIENCE{10000};
	constexpr float HEADWAY = 40;
	if (Distance(GetPos(), m_vLastHeadway) > HEADWAY)
	{
		m_tLastHeadway = now;
		m_vLastHeadway = GetPos();
	}
	return now - m_tLastHeadway > PATIENCE;
}

bool TacticGrenade::PlanHisThrow()
{
	const WeaponNode *grenade = m_Character.GetArms().GetWeapon(m_AI.HasOrder(ORDER_SMOKE) ? SLOT_SMOKE : SLOT_FRAG);
	const std::optional<GrenadeThrow> plan =
	    grenade ? PlanThrow(m_Character, *grenade, m_Character.GetFirstPersonCameraPos(), m_vTarget) : std::nullopt;
	m_Throw = plan.value_or(m_Throw);
	return plan.has_value();
}

// A comrade may have stepped into it while he was taking aim.
bool TacticGrenade::IsWayStillClear()
{
	const KRVECTOR3 before = m_Throw.direction;
	if (!PlanHisThrow())
		return false;
	m_Character.GetArms().GetEquippedWeapon()->SetFireMode(m_Throw.mode);
	return Distance(m_Throw.direction, before) < 0.1f;
}

void TacticGrenade::ThrowFromHere()
{
	constexpr float SLOPE = 0.5f;
	const KRVECTOR3 way = Flat(m_vTarget - GetPos());
	m_bThrowsBlindly = !PlanHisThrow();
	if (m_bThrowsBlindly)
		m_Throw = {Normalized((Length(way) > 1 ? Normalized(way) : m_Character.GetFacingVector()) + WORLD_UP * SLOPE)};
	m_Stage = Stage::PullPin;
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
		ThrowFromHere();
}

void TacticGrenade::ArrivedAtDestination(KRAbsoluteTime now)
{
	Tactic::ArrivedAtDestination(now);
	if (std::exchange(m_bArrivedOnce, true) && m_Stage == Stage::Approach)
		ThrowFromHere();
}
