#pragma once

#include "game/characters/states/AnimState.h"

// States of one family behave alike, and differ in their slots.
enum class AnimStateFamily
{
	GUN,
	GRENADE,
	PIN_OUT,
	UNARMED,
	SURRENDERED,
	PRONE_GUN,
	PRONE_UNARMED,
	CLIMBING,
	SEATED,
	DEAD
};

struct AnimStateRow
{
	bool Is(AnimStateFamily family) const { return nFamily == family; }
	bool IsGun() const { return Is(AnimStateFamily::GUN) || Is(AnimStateFamily::PRONE_GUN); }
	bool IsOnFeet() const { return nFamily <= AnimStateFamily::SURRENDERED; }
	bool IsLying() const { return Is(AnimStateFamily::PRONE_GUN) || Is(AnimStateFamily::PRONE_UNARMED); }
	bool IsRifle() const { return Is(AnimStateFamily::GUN) && nState != STATE_PISTOL_IDLE; } // in both hands
	CHAR_ANIM_ID GetSprint() const { return IsRifle() ? ANIM_RIFLE_SPRINT : ANIM_SPRINT; }
	CHAR_ANIM_ID GetLimp() const { return IsRifle() ? ANIM_RIFLE_LIMP : ANIM_LIMP; }

	ANIMATION_STATE nState;
	AnimStateFamily nFamily;
	ANIMATION_STATE nOtherStance; // the same lying for one who stands, and the other way round
	CHAR_ANIM_ID nIdle;
	CHAR_ANIM_ID nFire = ANIM_NONE, nFireUp = ANIM_NONE, nFireDown = ANIM_NONE;
	CHAR_ANIM_ID nEquip = ANIM_NONE, nUnequip = ANIM_NONE, nReload = ANIM_NONE;
	CHAR_ANIM_ID nMelee = ANIM_NONE, nTaunt = ANIM_NONE;
	bool bLoadsSingly = false; // round by round, and stops to fire
};

// From one state to another with the same weapon, which stays in the hands
struct GripChange
{
	ANIMATION_STATE nFrom, nRequest, nTo;
	CHAR_ANIM_ID nAnim;
};

// The four directions of a way to move
struct GaitAnims
{
	CHAR_ANIM_ID Choose(uint32_t posture, CHAR_ANIM_ID still) const; // of two directions, the first here

	CHAR_ANIM_ID nForward, nBack, nLeft, nRight;
};

struct LeanAnims
{
	CHAR_ANIM_ID nIn, nHeld, nOut;
};

const AnimStateRow &GetAnimStateRow(ANIMATION_STATE state); // STATE_IDLE's for a value that is no state
const GripChange *FindGripChange(ANIMATION_STATE from, ANIMATION_STATE request);
const GripChange *FindGripChangeInto(ANIMATION_STATE to);
const LeanAnims &GetLeanAnims(bool right, bool crouched);
