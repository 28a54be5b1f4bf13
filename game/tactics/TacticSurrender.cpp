#include "game/tactics/TacticSurrender.h"

#include "engine/foundation/Random.h"
#include "game/ai/HalvecsAI.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/HalvecsViewPort.h"
#include "game/weapons/WeaponNode.h"

void TacticSurrender::Init(KRAbsoluteTime now)
{
	Tactic::Init(now);
	LookAround();
	m_AI.ReleaseTrigger();
	SetFidgeting(false);
	m_bRestrained = GetBody().IsRestrained();
	m_bTeammateNear = HasFightingTeammateNear();
}

void TacticSurrender::Restrain()
{
	m_bRestrained = true;
	m_bTeammateNear = false;
}

void TacticSurrender::Refresh(KRAbsoluteTime now)
{
	Tactic::Refresh(now);
	m_AI.StopMovingToDestination();
	if (m_bTeammateNear && !HasFightingTeammateNear())
	{
		m_bTeammateNear = false;
		m_tStart = now; // the burst that has felled his comrade may still go on
	}
	if (m_bTeammateNear != GetBody().IsCowering())
		Do(COMMAND_COWER, m_bTeammateNear ? PRESSED : RELEASED);
	if (m_bTeammateNear)
		return;
	GiveUp();
	if (!m_bDecided)
		DecideWhetherToFeign(now);
}

void TacticSurrender::GiveUp()
{
	constexpr float TOSS = 30;
	if (m_bRestrained)
	{
		m_AI.GetTacticChoice().m_bTacticLocked = true;
		if (!GetBody().IsRestrained())
			Do(COMMAND_BE_RESTRAINED, RELEASED);
	}
	else if (!GetBody().IsSurrendering())
	{
		Say("intense_surrender_random");
		Do(COMMAND_SURRENDER, RELEASED);
		if (HalvecsViewPort *view = HalvecsViewPort::Find())
			view->TakeBackMessage("comply_heard"); // which tells who would give up sooner
	}
	if (const Handle<WeaponNode> weapon = m_Character.GetArms().GetEquippedWeapon(); weapon.Get())
	{
		Do(COMMAND_DROP_WEAPON, RELEASED);
		if (weapon.Get())
			weapon.Get()->SetLinearVelocity(m_Character.GetFacingVector() * TOSS);
	}
}

void TacticSurrender::DecideWhetherToFeign(KRAbsoluteTime now)
{
	m_bDecided = true;
	m_bFake = RandomShare() <= 0.5f && !IsHighValueTarget();
	if (m_bFake)
		m_tCharge = now + KRAbsoluteTime::FromSeconds(RandomBetween(5, 15));
}

void TacticSurrender::DecideTactic(KRAbsoluteTime now)
{
	if (m_bRestrained || (!m_bDecided && !m_bTeammateNear))
		return;
	if (m_bFake)
	{
		if (m_tCharge >= now)
			return;
		m_bFake = m_Character.GetArms().GetPistol() != nullptr;
		if (m_bFake)
		{
			Do(COMMAND_EQUIP_ALT_RIFLE);
			m_AI.SetWantedTactic(TACTIC_CHARGE);
		}
	}
	else if (HasNerveAgain() && TakeUpWeapon())
	{
		m_AI.SetWantedTactic(TACTIC_CAUTIOUS);
		SetFidgeting(true);
	}
}

bool TacticSurrender::HasNerveAgain() const
{
	constexpr float UNGUARDED = 300;
	return m_AI.GetDistanceToClosestEnemy() >= UNGUARDED &&
	       m_AI.GetMorale() > GetConstant("SurrenderCautiousMoraleCheck") &&
	       m_AI.GetDiscipline() > GetConstant("SurrenderCautiousDisciplineCheck");
}

bool TacticSurrender::TakeUpWeapon()
{
	if (m_Character.GetArms().GetEquippedWeapon()) // he has only cowered
		return true;
	const WeaponNode *found = m_AI.GetNearestDiscardedWeapon();
	const bool hasPistol = m_Character.GetArms().GetPistol() != nullptr;
	if (found && (found->IsNodeOfType(NODECLASS_RIFLE) || (found->IsNodeOfType(NODECLASS_PISTOL) && !hasPistol)))
		return m_Character.ExecuteCommand(COMMAND_PICK_UP, found->GetName());
	if (hasPistol)
		Do(COMMAND_EQUIP_ALT_RIFLE);
	return hasPistol;
}
