#include "engine/mesh/SkinnedMeshNode.h"
#include "game/characters/states/AnimStateTable.h"

#include <utility>

using enum AnimStateFamily;

namespace
{

constexpr GaitAnims UNARMED_GAIT = {ANIM_UNARMED_FORWARD, ANIM_UNARMED_BACK, ANIM_UNARMED_LEFT, ANIM_UNARMED_RIGHT};
constexpr GaitAnims WALK = {ANIM_WALK_FORWARD, ANIM_WALK_BACK, ANIM_WALK_LEFT, ANIM_WALK_RIGHT};
constexpr GaitAnims RUN = {ANIM_RUN_FORWARD, ANIM_RUN_BACK, ANIM_RUN_LEFT, ANIM_RUN_RIGHT};
constexpr GaitAnims CROUCH = {ANIM_CROUCH_FORWARD, ANIM_CROUCH_BACK, ANIM_CROUCH_LEFT, ANIM_CROUCH_RIGHT};
constexpr GaitAnims CRAWL = {ANIM_CRAWL_FORWARD, ANIM_CRAWL_BACK, ANIM_CRAWL_LEFT, ANIM_CRAWL_RIGHT};

constexpr float DIAGONAL_DEGREES = 45;

} // namespace

// ---- From what is asked for to the stable animations

void AnimStateCharacter::SetPosture()
{
	if (m_nHold == KNEELING && m_nPostureDesired)
		m_nHold = FREE;

	const uint32_t before = std::exchange(m_nPosture, ChoosePosture());
	const Pair stable = ChooseStableAnims();
	m_Lower.SetStable(stable.nLower);
	m_Upper.SetStable(stable.nUpper);
	NoteChangeOfPosture(before);
	if (IsClimbing())
		m_Node.SetClockRate(m_nPosture & POSTURE_FORWARD ? 1.0f : IsMoving() ? -1.0f : 0.0f);
}

// What he cannot do now stays desired, and comes into force as soon as he can.
uint32_t AnimStateCharacter::ChoosePosture() const
{
	uint32_t posture = m_nPostureDesired;
	if (IsDead() || m_pRow->Is(SEATED))
		return 0;
	if (IsClimbing())
		return posture & (POSTURE_FORWARD | POSTURE_BACKWARD);
	if (!CanMove())
		return (posture & POSTURE_WALK) | (m_nPosture & POSTURE_CROUCHED);
	if (IsLying())
		return posture & (POSTURE_MOVING | POSTURE_WALK);

	const bool goesOn = posture == m_nPosture; // a hit does not end a sprint
	if (!(posture & POSTURE_MOVING) || !(goesOn || CanSprint()))
		posture &= ~(POSTURE_SPRINT | POSTURE_LIMP);
	return posture;
}

AnimStateCharacter::Pair AnimStateCharacter::ChooseStableAnims() const
{
	const auto whole = [](CHAR_ANIM_ID slot) { return Pair{slot, slot}; };
	switch (m_nHold)
	{
	case COWERING:
		return whole(ANIM_COWER_IDLE);
	case SECURED:
		return whole(ANIM_SECURE_IDLE);
	case KNEELING:
		return whole(ANIM_KNEEL);
	case FREE:
		break;
	}
	if (m_Seat)
		return *m_Seat;
	if (IsLying())
		return whole(CRAWL.Choose(m_nPosture, m_pRow->nIdle));
	return m_pRow->IsOnFeet() ? ChooseUprightAnims() : whole(m_pRow->nIdle);
}

AnimStateCharacter::Pair AnimStateCharacter::ChooseUprightAnims() const
{
	const CHAR_ANIM_ID arms = m_bGunDown ? ANIM_GUN_DOWN : m_pRow->nIdle;
	if (m_nLean != UPRIGHT)
		return {GetLeanAnims(m_nLean == RIGHT, IsCrouched()).nHeld, arms};

	// A wound slows a man down, unless he has thrown everything away to run.
	const bool unarmed = m_pRow->Is(UNARMED);
	const bool limps = m_nPosture & POSTURE_LIMP && !(unarmed && m_nPosture & POSTURE_SPRINT);
	const bool hurries = m_nPosture & (POSTURE_SPRINT | POSTURE_LIMP);
	if (hurries && m_nPosture & POSTURE_FORWARD)
	{
		const CHAR_ANIM_ID slot = limps ? m_pRow->GetLimp() : m_pRow->GetSprint();
		return {slot, slot};
	}
	if (unarmed && IsMoving())
	{
		const CHAR_ANIM_ID slot = (limps ? RUN : UNARMED_GAIT).Choose(m_nPosture, arms);
		return {slot, slot};
	}

	const CHAR_ANIM_ID still = HoldsWeapon() ? ANIM_ARMED_LEGS : m_pRow->nIdle;
	if (IsCrouched() && !hurries)
		return {CROUCH.Choose(m_nPosture, ANIM_CROUCH_IDLE), arms};
	return {(m_nPosture & POSTURE_WALK && !hurries ? WALK : RUN).Choose(m_nPosture, still), arms};
}

void AnimStateCharacter::NoteChangeOfPosture(uint32_t before)
{
	if (IsMoving() && m_nPosture != before && m_Lower.IsBusy())
		m_Lower.Rest(BLEND_SECONDS); // walking goes before a taunt or a shot of the whole body
	if (IsSprinting() || IsLimping())
		m_bGunDown = false;

	if (IsMoving() || !m_pRow->IsOnFeet())
		m_Stopping = {};
	else if (before & POSTURE_MOVING)
		m_Stopping.Set(BLEND_SECONDS);

	const bool wasLow = std::exchange(m_bLow, IsCrouched() && !IsSprinting());
	if (m_Lower.IsBusy() || !m_pRow->IsOnFeet())
		m_HeightChange = {};
	else if (m_bLow != wasLow) // he turns round where he is on the way
		m_HeightChange.Set(BLEND_SECONDS, m_HeightChange.IsRunning() ? BLEND_SECONDS - m_HeightChange.fElapsed : 0);
}

// ---- Questions

uint32_t AnimStateCharacter::GetActionFlags() const
{
	uint32_t flags = 0;
	if (m_Stopping.IsRunning())
		flags |= ACTION_STOPPING;
	if (m_HeightChange.IsRunning())
		flags |= m_bLow ? ACTION_CROUCHING_DOWN : ACTION_STANDING_UP;
	if (IsLeaningIn())
		flags |= ACTION_LEANING_IN;
	if (GetSideLeanedOutOf() != UPRIGHT)
		flags |= ACTION_LEANING_OUT;
	if (m_Exit && m_Exit->nNextState == STATE_CLIMBING)
		flags |= ACTION_TO_LADDER;
	return flags;
}

bool AnimStateCharacter::IsSprinting() const
{
	return m_Upper.nStable == m_pRow->GetSprint();
}

bool AnimStateCharacter::IsLimping() const
{
	return m_Upper.nStable == m_pRow->GetLimp();
}

bool AnimStateCharacter::InSprintPosture() const
{
	return m_nPostureDesired & POSTURE_SPRINT && m_nPostureDesired & POSTURE_MOVING;
}

bool AnimStateCharacter::InLimpPosture() const
{
	return m_nPostureDesired & POSTURE_LIMP && m_nPostureDesired & POSTURE_MOVING;
}

bool AnimStateCharacter::IsStanding() const
{
	return !IsLying() && !IsCrouched() && !GetActionFlags();
}

bool AnimStateCharacter::IsLying() const
{
	return m_pRow->IsLying();
}

bool AnimStateCharacter::IsProne() const
{
	return IsLying() && !IsGoingProne();
}

float AnimStateCharacter::GetLBElapsedPercent() const
{
	if (m_Lower.IsBusy())
		return m_Lower.timer.GetShare();
	return m_HeightChange.IsRunning() ? m_HeightChange.GetShare() : 0;
}

// There are no clips for the diagonals: the whole man turns, and his torso turns back.
float AnimStateCharacter::GetLowerBodyRotation() const
{
	const auto goes = [this](uint32_t directions) { return (m_nPosture & directions) == directions; };
	if (!m_pRow->IsOnFeet())
		return 0;
	if (goes(POSTURE_FORWARD | POSTURE_LEFT) || goes(POSTURE_BACKWARD | POSTURE_RIGHT))
		return DIAGONAL_DEGREES;
	if (goes(POSTURE_FORWARD | POSTURE_RIGHT) || goes(POSTURE_BACKWARD | POSTURE_LEFT))
		return -DIAGONAL_DEGREES;
	return 0;
}

AnimStateCharacter::Side AnimStateCharacter::GetSideLeanedOutOf() const
{
	for (Side side : {LEFT, RIGHT})
		if (m_Lower.nTransition == GetLeanAnims(side == RIGHT, IsCrouched()).nOut)
			return side;
	return UPRIGHT;
}

float AnimStateCharacter::GetLean() const
{
	if (m_nLean == UPRIGHT)
		return float(GetSideLeanedOutOf()) * (1 - GetLBElapsedPercent());
	return float(m_nLean) * (IsLeaningIn() ? GetLBElapsedPercent() : 1);
}
