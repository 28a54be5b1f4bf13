#pragma once

#include "engine/foundation/KRTime.h"
#include "game/characters/states/AnimState.h"

#include <cstdint>

class SkinnedCharacterNode;

constexpr int32_t MAX_MOVE_WOUNDED = 3; // what a hit in the leg asks for

// What hands, brains and scripts ask of a man's body, key by key. Most of it becomes a request to his posture, now or
// as soon as he can follow.
class Controls
{
public:
	explicit Controls(SkinnedCharacterNode &man);
	void CopySettings(const Controls &other) { m_nMaxMove = other.m_nMaxMove; }
	void ForgetPendingInputs() { m_tCrouchToggleDue = {}, m_bLeanInput = false; }
	void RunPendingInputs();                  // at the beginning of a frame
	void RunCrouchToggle(KRAbsoluteTime now); // at its end

	// ---- Walking. A key's value is above 0 while it is pressed.
	void InputMove(float pressed, ANIMATION_STATE start, ANIMATION_STATE stop);
	void ReleaseMoveInputs(); // all four directions
	void InputSetSprint(float pressed);
	void InputSetLimp(float pressed);
	void InputSneak(float pressed);
	void SetMaxMove(int32_t limit); // MAX_MOVE_WOUNDED makes a badly hurt enemy charge or give up
	void StopSprinting() { m_bSprinting = false; }
	void ReleaseDistantCover(); // once a frame

	// ---- Stance
	void InputCrouchToggle(float pressed); // held for a second: he lies down
	void InputProne();
	void InputProneToggle();
	void DoProne();
	void DoStand();
	void InputLean(float pressed, ANIMATION_STATE side);
	void InputUnlean();
	void InputDuck(); // behind the sandbags of a gun's nest

	// ---- Looking, in degrees
	void Pitch(float degrees);    // downwards
	void InputYaw(float degrees); // to the right

	// ---- His gun, his hands, and what he gets on and off
	void InputPutGunDown();
	void InputBringGunUp();
	void InputTaunt();
	void InputSurrender();
	void InputOpenDoor(const char *name);
	void InputGetOffLadder(bool atTop);
	void InputDetachFrom();
	void InputTakeControlOfGroundVehicle(const char *name, int32_t seat);

private:
	void ClaimCoverAtHand();

	SkinnedCharacterNode &m_Man;
	AnimStateCharacter &m_State; // his posture
	int32_t m_nMaxMove = 0;      // the limit of his pace: 0 for none, 3 limps
	bool m_bSprinting = false;
	bool m_bLimping = false;
	KRAbsoluteTime m_tCrouchToggleDue; // 0 for none
	bool m_bLeanInput = false;         // he is to straighten up
};
