#include "game/characters/SkinnedCharacterNode.h"

#include "engine/foundation/KRMath.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/mesh/animation/AnimationManager.h"
#include "engine/scene/nodes/LadderNode.h"
#include "game/weapons/WeaponNode.h"

#include <algorithm>
#include <utility>

namespace
{

constexpr float LEG_TURN_RATE = 180; // degrees a second

bool AreLegsIdle(int32_t slot)
{
	return slot == ANIM_ARMED_LEGS || slot == ANIM_ARMED_LEGS_ALT || slot == ANIM_STANDING_IDLE ||
	       slot == ANIM_CROUCH_IDLE;
}

} // namespace

// ---- The state

void SkinnedCharacterNode::DoInputAnimStateDesired(ANIMATION_STATE request)
{
	m_AnimState.InputStateDesired(request);
}

void SkinnedCharacterNode::SetNewAnimState(ANIMATION_STATE state, float blend)
{
	if (state == STATE_ANY_RIFLE)
		ExecuteCommand(COMMAND_EQUIP_RIFLE);
	else if (state != STATE_NONE)
	{
		m_WaitIdle.StopPlayingWaitIdle();
		m_WaitIdle.SetIdle(false);
		m_AnimState.SetState(state, blend);
	}
}

void SkinnedCharacterNode::RefreshAnimState()
{
	KeepStateWithLadder();
	KeepStateWithWeapon();
	m_AnimState.RefreshState(GetNodeTime());

	m_Facing.m_fLean = FULL_LEAN * m_AnimState.GetLean();
	const float rotation = m_AnimState.GetLowerBodyRotation();
	if (std::exchange(m_Facing.m_fGaitRotation, rotation) != rotation) // in between, a script may turn his legs
		SetLowerBodyRotation(rotation);
}

// The ladder may have been full, or he may have been stopped on his way to it.
void SkinnedCharacterNode::KeepStateWithLadder()
{
	if (m_AnimState.HasAction(ACTION_TO_LADDER))
		return;
	if (!m_AnimState.IsClimbing())
	{
		if (LadderNode *ladder = m_pLadder ? m_pLadder.Get() : m_pLadderPending.Get())
			ladder->CharacterGetsOff(this);
	}
	else if (m_pLadderPending)
		m_Arms.FinishUnequip();
	else if (!m_pLadder)
	{
		SetFloating(false);
		DoInputAnimStateDesired(REQUEST_PUT_AWAY);
	}
}

// Only an animation's event puts a weapon into his hand. There is none when that animation was cut short, or when the
// new weapon is held like the old one: he would never fire again.
void SkinnedCharacterNode::KeepStateWithWeapon()
{
	const WeaponNode *weapon = m_Arms.GetEquippedWeapon();
	if (m_AnimState.HasPinOut() && !(weapon && weapon->IsGrenade()))
		SetNewAnimState(STATE_IDLE);
	if (m_AnimState.HasPinOut() && !m_AnimState.IsReadying() && !weapon->IsFiring()) // no release will come to throw it
		SetNewAnimState(STATE_GRENADE_IDLE);

	const bool isUsable = m_Arms.IsWeaponReady() && m_Arms.GetWeaponInHand() == weapon;
	if (weapon && !isUsable && !m_AnimState.IsTransitioning() && !m_AnimState.IsCowering())
		DoInputAnimStateDesired(REQUEST_FRESH_WEAPON);
}

void SkinnedCharacterNode::GetBackOnFeet()
{
	static constexpr float LIFT = 46, FLOOR_TRACK_SECONDS = 20;
	ResetRefreshCount();
	SetNewAnimState(STATE_IDLE, 0);
	SetLowerBodyRotation(0);
	m_Facing.m_fYawInput = m_Facing.m_fPitchInput = m_Facing.m_fPitch = 0;

	m_Footing = {.m_fFloorTrackTime = FLOOR_TRACK_SECONDS};
	Move({0, 0, LIFT});
	RegisterPhysics(OBJECT_CHARACTER);
}

// ---- Facing

void SkinnedCharacterNode::CalculateOrientation()
{
	if (m_AnimState.IsClimbing()) // he faces the ladder, however he came up to it
		m_Facing.Straighten();
	const float yaw =
	    Wrap360(m_Facing.m_fYaw + std::exchange(m_Facing.m_fYawInput, 0.0f) + m_Facing.TurnLegs(GetFrameSeconds()));
	SetTransform(RotationZ(Radians(yaw)) * Translation(GetPos()));
	m_Facing.m_fYaw = yaw; // taken from the matrix in every frame, it would creep
}

void SkinnedCharacterNode::SetOrientationFromMatWorld()
{
	const KRVECTOR3 back = m_World.GetRow(1);
	m_Facing.m_fYaw = Wrap360(Degrees(std::atan2(back.y, back.x)) - 90);
}

void SkinnedCharacterNode::TurnBy(float yaw, float pitch)
{
	m_Facing.m_fYawInput += yaw;
	m_Facing.m_fPitchInput += pitch;
}

void SkinnedCharacterNode::AddRecoil(float kick, float lift)
{
	if (GetCameraType() == CAMERA_FIRST_PERSON)
		m_Facing.m_fYaw = Wrap360(m_Facing.m_fYaw - kick);
	TurnBy(-kick, lift);
}

void SkinnedCharacterNode::SetLowerBodyRotation(float degrees)
{
	if (m_AnimState.IsProne())
		degrees = 0;
	if (std::exchange(m_Facing.m_fLowerBodyRotation, degrees) != degrees)
		m_Facing.m_fLowerBodyTurnTime = std::abs(degrees != 0 ? degrees : m_Facing.m_fLowerBodyTurn) / LEG_TURN_RATE;
}

float Facing::TurnLegs(float seconds)
{
	if (m_fLowerBodyTurnTime <= 0)
		return 0;
	const float step = (m_fLowerBodyRotation - m_fLowerBodyTurn) * std::min(seconds / m_fLowerBodyTurnTime, 1.0f);
	m_fLowerBodyTurnTime = std::max(m_fLowerBodyTurnTime - seconds, 0.0f);
	m_fLowerBodyTurn += step;
	m_fUpperBodyRotation -= step;
	return step;
}

void Facing::Straighten()
{
	m_fUpperBodyRotation = m_fLowerBodyRotation = m_fLowerBodyTurn = m_fLowerBodyTurnTime = 0;
}

// ---- Animations

int32_t SkinnedCharacterNode::SetAnimations(int32_t slot, KRScaledTime time, float blend, bool upper, bool halfOnly,
                                            float start)
{
	m_WaitIdle.StopPlayingWaitIdle();
	if (const int32_t failed = CharacterBody::SetAnimations(slot, time, blend, upper, halfOnly, start))
		return failed;
	m_WaitIdle.SetIdle(AreLegsIdle(m_pMesh->GetLowerBodyCurrentAnimSlot()) && !m_AnimState.IsTransitioning());
	if (upper || !halfOnly)
		m_FirstPerson.PlaySlot(slot, blend, start);
	return 0;
}

int32_t SkinnedCharacterNode::SetFFAnimations(int32_t slot, KRScaledTime time, float blend, float start, bool upper,
                                              bool halfOnly)
{
	const int32_t failed = CharacterBody::SetFFAnimations(slot, time, blend, start, upper, halfOnly);
	if (!failed && (upper || !halfOnly))
		m_FirstPerson.PlaySlot(slot, blend, start);
	return failed;
}

int32_t SkinnedCharacterNode::RestartCurrentAnimationSlot(int32_t slot, bool upper, KRScaledTime time, float start)
{
	if (const int32_t failed = CharacterBody::RestartCurrentAnimationSlot(slot, upper, time, start))
		return failed;
	if (upper)
		m_FirstPerson.RestartSlot(slot, time, start);
	return 0;
}

void SkinnedCharacterNode::SetOverrideAnimation(const char *name)
{
	if (std::string_view(name) == "none")
	{
		m_nOverrideAnimation = SkinnedMultiMesh::NONE;
		m_AnimState.PlayAgain();
	}
	else if (m_pMesh && !m_Wounds.IsDead())
	{
		m_WaitIdle.StopPlayingWaitIdle();
		m_nOverrideAnimation = gAnimationManager->AcquireAnimation(name, m_pMesh.get());
	}
}
