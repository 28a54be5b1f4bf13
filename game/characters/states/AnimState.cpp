#include "game/characters/states/AnimState.h"

#include "engine/mesh/SkinnedMeshNode.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "game/characters/states/AnimStateTable.h"

#include <algorithm>
#include <utility>

using enum AnimStateFamily;

AnimStateCharacter::AnimStateCharacter(SkinnedMeshNode &node) : m_Node(node), m_pRow(&GetAnimStateRow(STATE_IDLE))
{
	SetPosture();
}

// ---- The halves

void AnimStateCharacter::Timer::Refresh(KRScaledTime now)
{
	if (!tStart)
		tStart = now - KRScaledTime::FromSeconds(fElapsed);
	fElapsed = std::max(fElapsed, (now - *tStart) / KRScaledTime::FromSeconds(1)); // a ladder turns the clock back
}

float AnimStateCharacter::Timer::GetShare() const
{
	return fLength > 0 ? std::min(fElapsed / fLength, 1.0f) : 0;
}

void AnimStateCharacter::Half::Play(CHAR_ANIM_ID transition, float blend, float start)
{
	nTransition = transition;
	bPending = true;
	fBlend = blend;
	timer.Set(0, start);
}

void AnimStateCharacter::Half::Rest(float blend)
{
	Play(ANIM_NONE, blend);
}

void AnimStateCharacter::Half::SetStable(CHAR_ANIM_ID stable)
{
	if (std::exchange(nStable, stable) != stable && !IsBusy() && !bPending)
		Rest(BLEND_SECONDS);
}

// ---- Changing

void AnimStateCharacter::SetState(ANIMATION_STATE state, float blend)
{
	m_nPosture = m_nPostureDesired = 0;
	m_nLean = UPRIGHT;
	m_Lower.Rest(blend);
	Enter({.nNextState = state, .fBlendIn = blend});
}

// Posture and lean go with him from weapon to weapon, and his legs go on with what they are doing.
void AnimStateCharacter::Enter(AnimStateBlock next)
{
	const bool wasClimbing = IsClimbing(), wasOnFeet = m_pRow->IsOnFeet();
	m_pRow = &GetAnimStateRow(next.nNextState);
	if (wasClimbing || IsDead())
		m_Node.SetClockRate(1);
	if (IsClimbing())
		m_nPostureDesired = 0;

	m_Seat.reset();
	m_nHold = FREE;
	m_bGunDown = false;
	m_nPosture &= ~(POSTURE_SPRINT | POSTURE_LIMP);
	if (!wasOnFeet || !m_pRow->IsOnFeet() || next.nLowerAnim != ANIM_NONE)
	{
		m_nLean = UPRIGHT;
		m_Lower.Rest(next.fBlendIn);
	}
	Play(next.nUpperAnim, next.nLowerAnim, next.fBlendIn);
	SetPosture();
}

// Without a transition of their own the torso comes to rest, and the legs go on.
void AnimStateCharacter::Play(CHAR_ANIM_ID upper, CHAR_ANIM_ID lower, float blend)
{
	m_Exit.reset();
	m_Interrupted = {};
	m_Upper.Play(upper, blend);
	if (lower != ANIM_NONE)
		m_Lower.Play(lower, blend);
}

void AnimStateCharacter::SetStableAnims(int32_t lower, int32_t upper)
{
	m_Seat = {lower, upper};
	SetPosture();
}

void AnimStateCharacter::PlayAgain()
{
	for (Half *half : {&m_Lower, &m_Upper})
		if (!half->IsBusy())
			half->Rest(BLEND_SECONDS);
}

// ---- The frame

void AnimStateCharacter::RefreshState(KRScaledTime now)
{
	for (Half *half : {&m_Lower, &m_Upper})
		if (!half->bPending)
			half->timer.Refresh(now);
	if (m_Lower.IsBusy() && m_Lower.timer.HasEnded())
		m_Lower.Rest(BLEND_SECONDS);
	if (m_Upper.IsBusy() && m_Upper.timer.HasEnded())
		EndUpperTransition();

	SetPosture();
	m_Stopping.Refresh(now);
	m_HeightChange.Refresh(now);
	StartPending(m_Upper, now);
	StartPending(m_Lower, now);
	if (SkinnedMultiMesh *mesh = m_Node.GetSkinnedMesh())
		mesh->SetFireAnimations(m_pRow->nFireUp, m_pRow->nFire, m_pRow->nFireDown);
}

void AnimStateCharacter::EndUpperTransition()
{
	if (m_Exit)
		return Enter(*m_Exit);

	const Interruption resumed = std::exchange(m_Interrupted, {});
	const bool snaps = GetState() == STATE_PISTOL_IDLE && IsAttacking(); // a fade would blur its quick shots
	m_Upper.Play(resumed.nUpperAnim, snaps ? 0 : BLEND_SECONDS, resumed.fElapsed);
	m_Node.SetTimeScale(1);
}

// A node that has no mesh yet refuses, and is asked again in the next frame.
void AnimStateCharacter::StartPending(Half &half, KRScaledTime now)
{
	const CHAR_ANIM_ID slot = half.GetWanted();
	if (!half.bPending || slot == ANIM_NONE)
		return;

	const bool upper = &half == &m_Upper, stable = slot == half.nStable;
	const float start = half.timer.fElapsed;
	const int32_t failed = !stable && slot == half.nPlaying
	                           ? m_Node.RestartCurrentAnimationSlot(slot, upper, now, start)
	                           : m_Node.SetAnimations(slot, now, half.fBlend, upper, true, start);
	if (failed)
		return;
	half.nPlaying = slot;
	half.bPending = false;
	half.timer.Set(stable ? half.fBlend : m_Node.GetAnimationLength(slot), start);
	half.timer.Refresh(now);
}

// ---- What he may do

bool AnimStateCharacter::CanEquip() const
{
	return !HasPinOut() && !IsLimping() && !IsRestrained() && !IsDead();
}

bool AnimStateCharacter::CanFire() const
{
	if (IsRestrained() || IsSprinting())
		return false;
	if (!m_pRow->IsGun() && !m_pRow->Is(GRENADE))
		return m_pRow->Is(UNARMED) || HasPinOut() || m_pRow->Is(SEATED);
	if (IsLimping() || IsRisingFromProne())
		return false;
	if (m_pRow->bLoadsSingly)
		return !IsTransitioning() || IsReloading();

	const bool automatic = GetState() != STATE_M203_IDLE && GetState() != STATE_RPG_IDLE;
	const bool shrugsOffHits = !IsLying() || GetState() == STATE_HEAVY_PRONE;
	const bool onlyHit = IsPlaying(ANIM_HIT) && m_Interrupted.nUpperAnim == ANIM_NONE;
	return !m_Upper.IsBusy() || (automatic && IsAttacking()) || (shrugsOffHits && onlyHit);
}

bool AnimStateCharacter::StopsReloadingToFire() const
{
	return m_pRow->bLoadsSingly;
}

bool AnimStateCharacter::CanMove() const
{
	if (IsCowering() || IsRestrained() || IsClimbing() || IsGoingProne() || IsRisingFromProne())
		return false;
	return m_nLean == UPRIGHT && !HasAction(ACTION_LEANING_OUT | ACTION_TO_LADDER) && !(IsProne() && IsReloading());
}

bool AnimStateCharacter::CanPutGunDown() const
{
	return !IsCowering() && !IsTransitioning();
}

bool AnimStateCharacter::CanReload() const
{
	return !IsTransitioning() && !IsSprinting() && !IsLimping() && !IsRestrained();
}

bool AnimStateCharacter::CanSprint() const
{
	return (m_pRow->IsGun() || m_pRow->Is(GRENADE) || m_pRow->Is(UNARMED)) && !IsTransitioning() && CanMove();
}

bool AnimStateCharacter::CanZoom() const
{
	if (IsClimbing() || IsDead() || IsSurrendering() || m_pRow->Is(SEATED))
		return false;
	return !IsTransitioning() || (IsAttacking() && !m_pRow->bLoadsSingly);
}

// ---- His state

ANIMATION_STATE AnimStateCharacter::GetState() const
{
	return m_pRow->nState;
}

bool AnimStateCharacter::IsEquipped() const
{
	return !m_pRow->Is(UNARMED) && !IsClimbing() && !IsDead() && !IsSurrendering();
}

bool AnimStateCharacter::HoldsWeapon() const
{
	return m_pRow->IsGun() || m_pRow->Is(GRENADE) || HasPinOut();
}

bool AnimStateCharacter::HasPinOut() const
{
	return m_pRow->Is(PIN_OUT);
}

// ---- His arms

bool AnimStateCharacter::IsPlaying(CHAR_ANIM_ID upper) const
{
	return upper != ANIM_NONE && (m_Upper.nTransition == upper || m_Interrupted.nUpperAnim == upper);
}

bool AnimStateCharacter::IsAttacking() const
{
	return m_pRow->IsGun() && IsPlaying(m_pRow->nFire);
}

bool AnimStateCharacter::IsEquipping() const
{
	return IsPlaying(m_pRow->nEquip) || IsPlaying(ANIM_ROLL_GRENADE);
}

bool AnimStateCharacter::IsMeleeAttacking() const
{
	return IsPlaying(m_pRow->nMelee);
}

bool AnimStateCharacter::IsReadying() const
{
	return HasPinOut() && IsPlaying(FindGripChangeInto(GetState())->nAnim);
}

bool AnimStateCharacter::IsReloading() const
{
	return IsPlaying(m_pRow->nReload);
}

bool AnimStateCharacter::IsTaunting() const
{
	return IsPlaying(m_pRow->nTaunt);
}
