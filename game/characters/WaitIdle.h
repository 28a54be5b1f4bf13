#pragma once

#include "engine/foundation/KRTime.h"

#include <array>
#include <cstdint>

class SkinnedCharacterNode;

// What scripts set of his idling
struct IdleSettings
{
	float m_fWaitIdleTime = 15;       // seconds before a wait idle may start
	float m_fWaitIdleMaxAddTime = 10; // and at most so many more, by chance
	bool m_bWaitIdlesEnabled = true;
};

// How a man waits. Whoever has nothing to do for a while makes a remark perhaps, turns his weapon aside and fidgets,
// until something happens. He keeps to one group of clips, whose bases and transitions take turns.
class WaitIdle
{
public:
	explicit WaitIdle(SkinnedCharacterNode &man); // draws his first delay by chance

	IdleSettings &GetSettings() { return m_Settings; }
	void SetIdle(bool idle); // from now on, by what his legs play
	void Refresh();          // once a frame

	bool IsPlayingWaitIdle() const { return m_nWaitIdlePlaying != -1; }
	void StopPlayingWaitIdle();
	void AnimHasEnded(); // the next clip's turn
	void Interrupt();    // he looks round, and begins to wait anew

private:
	void PlayWaitIdle();  // the first clip of a group, or the next
	bool BeginWaitIdle(); // false when his stance has none
	void MakeIdleRemark();
	void TurnWeaponTo(float twist);

	SkinnedCharacterNode &m_Man;
	IdleSettings m_Settings;

	KRScaledTime m_tIdleSince{-1};                       // -1 while he is not idle
	float m_fWaitIdleDelay;                              // seconds, by chance
	int32_t m_nWaitIdleAnim = -1;                        // the group
	int32_t m_nWaitIdlePlaying = -1;                     // within it
	bool m_bWaitIdleBase = false;                        // so the next is a transition
	std::array<int32_t, 2> m_anSavedSlotAnim = {-1, -1}; // of legs and torso, to go back to

	KRScaledTime m_tIdlePoseBlendStart{-1};
	float m_fIdleTwist = 0, m_fIdleTwistStart = 0, m_fIdleTwistTarget = 0; // of the weapon, in degrees
};
