#include "game/characters/Controls.h"

#include "engine/foundation/KRMath.h"
#include "engine/scene/nodes/LadderNode.h"
#include "engine/script/TimeManager.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/ai/places/DoorwayNode.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/campaign/GameData.h"
#include "game/vehicles/GroundVehicleNode.h"
#include "game/weapons/WeaponNode.h"

#include <utility>

namespace
{
constexpr KRAbsoluteTime HOLD_TO_LIE_DOWN(1000);
constexpr int32_t DESPERATE_HEALTH = 20;
constexpr float COVER_REACH = 30; // so near a cover point, a player holds it
} // namespace

Controls::Controls(SkinnedCharacterNode &man) : m_Man(man), m_State(man.GetAnimState()) {}

// What was asked for at a moment when he could not do it
void Controls::RunPendingInputs()
{
	m_Man.GetArms().RunReloadRequest();
	m_Man.GetOptics().RefreshRezoom();
	if (m_bLeanInput && !m_State.IsTransitioning() && !m_State.IsEquipping())
	{
		if (const float lean = m_State.GetLean(); lean != 0)
			m_State.InputStateDesired(lean > 0 ? REQUEST_STOP_LEAN_RIGHT : REQUEST_STOP_LEAN_LEFT);
		m_bLeanInput = false;
	}
	if (WeaponNode *weapon = m_Man.GetArms().GetEquippedWeapon(); weapon && weapon->GetRoundsInClip() == 0)
		weapon->CeaseFire();
}

// ---- Walking

void Controls::InputMove(float pressed, ANIMATION_STATE start, ANIMATION_STATE stop)
{
	m_State.InputStateDesired(pressed > 0 ? start : stop);
	if (pressed <= 0)
		ClaimCoverAtHand();
}

void Controls::ReleaseMoveInputs()
{
	for (ANIMATION_STATE stop : {REQUEST_STOP_FORWARD, REQUEST_STOP_BACKWARD, REQUEST_STOP_LEFT, REQUEST_STOP_RIGHT})
		m_State.InputStateDesired(stop);
	ClaimCoverAtHand();
}

// So that no mate takes the place where the player has stopped
void Controls::ClaimCoverAtHand()
{
	if (m_Man.GetCoverPoint() || !m_Man.IsPlayer() || m_State.IsMoving() || !m_Man.GetScene())
		return;
	const KRVECTOR3 feet = m_Man.GetPos() - SkinnedCharacterNode::HIP_ABOVE_FEET;
	CoverPoint *point = gCoverPointManager->GetCoverPoint(
	    gCoverPointManager->GetNearestCoverPointIndex(feet, *m_Man.GetScene(), COVER_REACH));
	if (point && !point->occupant)
		m_Man.SelectCoverPoint(point);
}

void Controls::InputSetSprint(float pressed)
{
	if (m_nMaxMove != 0)
		return;
	m_Man.GetOptics().SuspendZoom();
	m_bSprinting = pressed > 0;
	WeaponNode *weapon = m_Man.GetArms().GetEquippedWeapon();
	if (m_bSprinting && weapon && !weapon->IsReadied() && !m_State.HasPinOut())
		weapon->CeaseFire();
	m_State.InputStateDesired(m_bSprinting ? REQUEST_SPRINT : REQUEST_STOP_SPRINT);
}

void Controls::InputSetLimp(float pressed)
{
	m_Man.GetOptics().SuspendZoom();
	m_bLimping = pressed > 0;
	m_State.InputStateDesired(m_bLimping ? REQUEST_LIMP : REQUEST_STOP_LIMP);
}

void Controls::InputSneak(float pressed)
{
	if (pressed <= 0)
		return;
	if (m_Man.IsSneaking())
		m_State.InputStateDesired(REQUEST_STOP_WALK);
	else if (m_nMaxMove < MAX_MOVE_WOUNDED)
		m_State.InputStateDesired(REQUEST_WALK);
}

void Controls::SetMaxMove(int32_t limit)
{
	const bool wounded = limit == MAX_MOVE_WOUNDED;
	m_nMaxMove = wounded ? 0 : limit;

	HalvecsAI *brain = m_Man.GetAI();
	const CharacterIdentity &identity = m_Man.GetIdentity();
	if (wounded && brain && m_Man.GetWounds().GetHealth() <= DESPERATE_HEALTH &&
	    !(identity.m_nCharacterFlags & CHARACTER_SQUAD) && !m_Man.IsInVehicle())
	{
		const bool isCivilian = m_Man.GetTeam() && m_Man.GetTeam()->IsOn(SIDE_CIVILIAN); // who runs and hides as before
		if (identity.HasHvtNumber())
			brain->SetWantedTactic(TACTIC_SURRENDER);
		else if (!isCivilian && !m_Man.RunsTactic(TACTIC_SURRENDER))
			brain->ForceTactic(TACTIC_CHARGE);
	}
	if (m_State.GetPostureDesired() & POSTURE_LIMP)
		InputSetLimp(RELEASED);
}

// A player claims cover by standing in it, so that no mate runs there.
void Controls::ReleaseDistantCover()
{
	const CoverPoint *point = m_Man.GetCoverPoint();
	if (point && m_Man.IsPlayer() && !m_State.HasAction(ACTION_LEANING_IN) && !m_State.IsLeaned() &&
	    Distance(m_Man.GetPos() - SkinnedCharacterNode::HIP_ABOVE_FEET, point->position) > COVER_REACH)
		m_Man.UnselectCover();
}

// ---- Stance

void Controls::InputCrouchToggle(float pressed)
{
	const KRAbsoluteTime now = gTimeManager->GetGameTime();
	if (pressed > 0)
	{
		if (m_tCrouchToggleDue == KRAbsoluteTime())
			m_tCrouchToggleDue = now + HOLD_TO_LIE_DOWN;
		return;
	}
	const KRAbsoluteTime due = std::exchange(m_tCrouchToggleDue, {});
	if (due == KRAbsoluteTime())
		return;
	if (now < due)
		m_Man.ExecuteCommand(m_State.IsCrouched() ? COMMAND_STAND : COMMAND_CROUCH);
	else
		InputProneToggle();
}

void Controls::RunCrouchToggle(KRAbsoluteTime now)
{
	if (m_tCrouchToggleDue != KRAbsoluteTime() && now >= m_tCrouchToggleDue)
		InputCrouchToggle(RELEASED);
}

void Controls::InputProne()
{
	if (!m_State.IsReloading())
		DoProne();
}

void Controls::InputProneToggle()
{
	m_Man.ExecuteCommand(m_State.IsProne() ? COMMAND_STAND : COMMAND_PRONE);
}

// The frame straightens him up, once his hands are free.
void Controls::InputLean(float pressed, ANIMATION_STATE side)
{
	m_bLeanInput = pressed <= 0;
	if (pressed > 0)
		m_State.InputStateDesired(side);
}

void Controls::InputUnlean()
{
	if (m_State.IsLeaned() || m_State.HasAction(ACTION_LEANING_IN))
		m_bLeanInput = true;
}

void Controls::DoProne()
{
	if (m_State.IsProne() || m_State.IsGoingProne())
		return;
	const WeaponNode *weapon = m_Man.GetArms().GetWeaponInHand();
	if (weapon && (weapon->IsGrenade() || weapon->IsFor(WeaponRole::ROCKETEER)))
		m_Man.ShowGameMessage("you_cant_do_that");
	else
		m_State.InputStateDesired(REQUEST_GO_PRONE);
}

void Controls::DoStand()
{
	if (m_bSprinting)
		m_State.InputStateDesired(REQUEST_SPRINT);
	if (m_bLimping)
		m_State.InputStateDesired(REQUEST_LIMP);

	if (m_State.GetPostureDesired() & POSTURE_CROUCHED || m_State.IsCrouched())
		m_State.InputStateDesired(REQUEST_STAND);
	else if (m_State.IsProne())
		m_State.InputStateDesired(REQUEST_GET_UP);
	else if (m_State.IsSurrendering())
		m_State.InputStateDesired(REQUEST_PUT_AWAY);
}

// In a nest he can drop behind the sandbags.
void Controls::InputDuck()
{
	if (const GroundVehicleNode *vehicle = m_Man.GetSeat().GetMyVehicle(); vehicle && vehicle->IsNest())
	{
		m_Man.DetachFrom();
		m_Man.SetNewAnimState(STATE_PRONE);
	}
}

// ---- Looking

void Controls::Pitch(float degrees)
{
	if (m_Man.GetWounds().IsDead())
		return;
	m_Man.GetWaitIdle().Interrupt();
	if (!m_Man.GetCarrier() || !m_Man.IsPlayer())
		m_Man.TurnBy(0, -degrees * m_Man.GetOptics().GetLookScale());
	else if (GroundVehicleNode *vehicle = m_Man.GetSeat().GetMyVehicle())
		vehicle->InputPitch(m_Man.GetSeat().GetVehicleSeat(), degrees);
}

void Controls::InputYaw(float degrees)
{
	if (m_Man.GetWounds().IsDead() || m_State.IsClimbing())
		return;
	m_Man.GetWaitIdle().Interrupt();
	if (!m_Man.GetCarrier())
		m_Man.TurnBy(-degrees * m_Man.GetOptics().GetLookScale(), 0);
	else if (GroundVehicleNode *vehicle = m_Man.GetSeat().GetMyVehicle(); vehicle && m_Man.IsPlayer())
		vehicle->InputYaw(m_Man.GetSeat().GetVehicleSeat(), -degrees);
}

// ---- His gun, his hands, and what he gets on and off

// He fires into the air.
void Controls::InputTaunt()
{
	if (m_Man.GetArms().GetEquippedWeapon())
	{
		m_Man.GetArms().InputSetROF(ROF_AUTOMATIC);
		m_Man.GetArms().StartAttackPrimary(PRESSED);
	}
	m_Man.GetUpperBody().NoteAction();
	m_State.InputStateDesired(REQUEST_TAUNT);
}

void Controls::InputPutGunDown()
{
	if (m_State.CanPutGunDown())
		m_State.InputStateDesired(REQUEST_GUN_DOWN);
}

void Controls::InputBringGunUp()
{
	if (m_State.IsGunDown())
		m_State.InputStateDesired(REQUEST_GUN_UP);
}

void Controls::InputSurrender()
{
	const bool hadSurrendered = m_State.IsSurrendering();
	m_State.InputStateDesired(REQUEST_SURRENDER);
	if (m_State.IsSurrendering() && !hadSurrendered)
		gGameData->PostTimeTagEvent(EVENT_ENEMY_SURRENDERED, m_Man.GetName(), 0,
		                            m_Man.GetIdentity().m_nSurrenderPoints / 2);
}

void Controls::InputOpenDoor(const char *name)
{
	if (DoorwayNode *doorway = FindHandler<DoorwayNode>(name); doorway && doorway->HasDoor())
		doorway->OpenOrCloseDoor();
}

void Controls::InputDetachFrom()
{
	m_Man.DetachFrom();
}

void Controls::InputTakeControlOfGroundVehicle(const char *name, int32_t seat)
{
	m_Man.GetSeat().TakeControlOfGroundVehicle(name, seat);
}

// A direction that he holds carries him away from the ladder.
void Controls::InputGetOffLadder(bool atTop)
{
	LadderNode *ladder = m_Man.m_pLadder.Get();
	if (!ladder)
		return;
	const uint32_t held = m_Man.IsPlayer() ? m_State.GetPosture() : 0;
	m_Man.SetPos((atTop ? ladder->GetTopPoint() : ladder->GetBottomPoint()) + SkinnedCharacterNode::HIP_ABOVE_FEET);
	ladder->CharacterGetsOff(&m_Man);
	m_Man.SetNewAnimState(STATE_IDLE, 0);
	if (held & POSTURE_MOVING)
		m_State.InputStateDesired(held & POSTURE_FORWARD ? REQUEST_FORWARD : REQUEST_BACKWARD);
	m_Man.RefreshAnimState();
}
