#include "game/characters/SkinnedCharacterNode.h"

#include "engine/foundation/KRMath.h"
#include "engine/scene/nodes/LadderNode.h"
#include "engine/script/TimeManager.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/ai/places/DoorwayNode.h"
#include "game/vehicles/GroundVehicleNode.h"
#include "game/weapons/WeaponNode.h"

#include <utility>

namespace
{

constexpr KRAbsoluteTime HOLD_TO_LIE_DOWN{1000};

} // namespace

// ---- Moving

void SkinnedCharacterNode::InputMove(float pressed, ANIMATION_STATE start, ANIMATION_STATE stop)
{
	DoInputAnimStateDesired(pressed > 0 ? start : stop);
	if (pressed <= 0)
		ClaimCoverAtHand();
}

void SkinnedCharacterNode::ReleaseMoveInputs()
{
	for (ANIMATION_STATE stop : {REQUEST_STOP_FORWARD, REQUEST_STOP_BACKWARD, REQUEST_STOP_LEFT, REQUEST_STOP_RIGHT})
		DoInputAnimStateDesired(stop);
	ClaimCoverAtHand();
}

// So that no mate takes the place where the player has stopped
void SkinnedCharacterNode::ClaimCoverAtHand()
{
	if (GetCoverPoint() || !IsPlayer() || m_AnimState.IsMoving() || !GetScene())
		return;
	const KRVECTOR3 feet = GetPos() - HIP_ABOVE_FEET;
	CoverPoint *point = gCoverPointManager->GetCoverPoint(
	    gCoverPointManager->GetNearestCoverPointIndex(feet, *GetScene(), COVER_REACH));
	if (point && !point->occupant)
		SelectCoverPoint(point);
}

void SkinnedCharacterNode::InputSetSprint(float pressed)
{
	if (m_Gait.m_nMaxMove != 0)
		return;
	m_Optics.SuspendZoom();
	m_Gait.m_bSprinting = pressed > 0;
	WeaponNode *weapon = m_Arms.GetEquippedWeapon();
	if (m_Gait.m_bSprinting && weapon && !weapon->IsReadied() && !m_AnimState.HasPinOut())
		weapon->CeaseFire();
	DoInputAnimStateDesired(m_Gait.m_bSprinting ? REQUEST_SPRINT : REQUEST_STOP_SPRINT);
}

void SkinnedCharacterNode::InputSetLimp(float pressed)
{
	m_Optics.SuspendZoom();
	m_Gait.m_bLimping = pressed > 0;
	DoInputAnimStateDesired(m_Gait.m_bLimping ? REQUEST_LIMP : REQUEST_STOP_LIMP);
}

void SkinnedCharacterNode::InputSneak(float pressed)
{
	if (pressed <= 0)
		return;
	if (IsSneaking())
		DoInputAnimStateDesired(REQUEST_STOP_WALK);
	else if (m_Gait.m_nMaxMove < MAX_MOVE_WOUNDED)
		DoInputAnimStateDesired(REQUEST_WALK);
}

// A direction that he holds carries him away from the ladder.
void SkinnedCharacterNode::InputGetOffLadder(bool atTop)
{
	LadderNode *ladder = m_pLadder.Get();
	if (!ladder)
		return;
	const uint32_t held = IsPlayer() ? m_AnimState.GetPosture() : 0;
	SetPos((atTop ? ladder->GetTopPoint() : ladder->GetBottomPoint()) + WORLD_UP * HIP_ABOVE_FEET.z);
	ladder->CharacterGetsOff(this);
	SetNewAnimState(STATE_IDLE, 0);
	if (held & POSTURE_MOVING)
		DoInputAnimStateDesired(held & POSTURE_FORWARD ? REQUEST_FORWARD : REQUEST_BACKWARD);
	RefreshAnimState();
}

// ---- Stance

// The frame sends the release by itself when the button has been held long enough.
void SkinnedCharacterNode::InputCrouchToggle(float pressed)
{
	const KRAbsoluteTime now = gTimeManager->GetGameTime();
	if (pressed > 0)
	{
		if (m_Inputs.m_tCrouchToggleDue == KRAbsoluteTime())
		{
			m_Inputs.m_tCrouchToggleDue = now + HOLD_TO_LIE_DOWN;
			m_Inputs.m_nCrouchToggleCommand = COMMAND_CROUCH_BUTTON;
		}
		return;
	}

	const bool tapped = now < std::exchange(m_Inputs.m_tCrouchToggleDue, {});
	if (!std::exchange(m_Inputs.m_nCrouchToggleCommand, 0u))
		return;
	if (tapped)
		ExecuteCommand(m_AnimState.IsCrouched() ? COMMAND_STAND : COMMAND_CROUCH);
	else
		InputProneToggle();
}

void SkinnedCharacterNode::InputProne()
{
	if (!m_AnimState.IsReloading())
		DoProne();
}

void SkinnedCharacterNode::InputProneToggle()
{
	ExecuteCommand(m_AnimState.IsProne() ? COMMAND_STAND : COMMAND_PRONE);
}

// The frame straightens him up, once his hands are free.
void SkinnedCharacterNode::InputLean(float pressed, ANIMATION_STATE side)
{
	m_Inputs.m_bLeanInput = pressed <= 0;
	if (pressed > 0)
		DoInputAnimStateDesired(side);
}

void SkinnedCharacterNode::InputUnlean()
{
	if (m_AnimState.IsLeaned() || m_AnimState.HasAction(ACTION_LEANING_IN))
		m_Inputs.m_bLeanInput = true;
}

// ---- Looking

void SkinnedCharacterNode::Pitch(float degrees)
{
	if (m_Wounds.IsDead())
		return;
	m_WaitIdle.Interrupt();
	if (!GetCarrier() || !IsPlayer())
		m_Facing.m_fPitchInput -= degrees * m_Optics.GetLookScale();
	else if (GroundVehicleNode *vehicle = GetMyVehicle())
		vehicle->InputPitch(m_nVehicleSeat, degrees);
}

void SkinnedCharacterNode::InputYaw(float degrees)
{
	if (m_Wounds.IsDead() || m_AnimState.IsClimbing())
		return;
	m_WaitIdle.Interrupt();
	if (!GetCarrier())
		m_Facing.m_fYawInput -= degrees * m_Optics.GetLookScale();
	else if (GroundVehicleNode *vehicle = GetMyVehicle(); vehicle && IsPlayer())
		vehicle->InputYaw(m_nVehicleSeat, -degrees);
}

// ---- Weapons

// He fires into the air.
void SkinnedCharacterNode::InputTaunt()
{
	if (m_Arms.GetEquippedWeapon())
	{
		m_Arms.InputSetROF(ROF_AUTOMATIC);
		m_Arms.StartAttackPrimary(PRESSED);
	}
	NoteAction();
	DoInputAnimStateDesired(REQUEST_TAUNT);
}

void SkinnedCharacterNode::InputPutGunDown()
{
	if (m_AnimState.CanPutGunDown())
		DoInputAnimStateDesired(REQUEST_GUN_DOWN);
}

void SkinnedCharacterNode::InputBringGunUp()
{
	if (m_AnimState.IsGunDown())
		DoInputAnimStateDesired(REQUEST_GUN_UP);
}

// ---- Actions

void SkinnedCharacterNode::InputOpenDoor(const char *name)
{
	if (DoorwayNode *doorway = FindHandler<DoorwayNode>(name); doorway && doorway->HasDoor())
		doorway->OpenOrCloseDoor();
}

void SkinnedCharacterNode::InputTakeControlOfGroundVehicle(const char *name, int32_t seat)
{
	TakeControlOfGroundVehicle(name, seat);
}
