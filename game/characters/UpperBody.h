#pragma once

#include "engine/foundation/KRTime.h"

#include <array>

class SkinnedCharacterNode;

// The reload, blow or taunt that is under way
struct TimedAction
{
	KRScaledTime m_tActionStart{-1};
	float m_fActionDuration = 0;   // seconds
	bool m_bActionStarted = false; // just now: the next frame notes the time
};

// What is added to the upper body's twist and pitch, so that the weapon points where he aims however he moves.
struct TwistModifiers
{
	void Refresh(std::array<float, 2> target, float seconds);

	float m_fParallaxTwistRate = 70;              // degrees a second
	float m_fTwistModBlendTime = 0.15f;           // seconds
	std::array<float, 3> m_vTwistMod = {};        // the parallax's twist, the movement's pitch, the movement's twist
	float m_fAimParallax = 0;                     // the twist that the first of these follows
	std::array<float, 2> m_afTwistModStart = {};  // the movement's twist and pitch
	std::array<float, 2> m_afTwistModTarget = {}; // the same
	float m_fTwistModShare = 0;                   // of the way between these two
};

// How a man holds himself above the hips. He keeps his weapon on what he looks at, however his legs move; he levels it
// for a reload, a blow or a taunt, and bends under a hit.
class UpperBody
{
public:
	explicit UpperBody(SkinnedCharacterNode &man) : m_Man(man) {}

	void Pose();                                            // once a frame, before his mesh is posed
	void NoteAction() { m_Action.m_bActionStarted = true; } // a reload, a blow or a taunt
	void UpdateAimParallaxTwistAndPitch();                  // for whoever sees him now

private:
	float GetPitchToShow() const;
	float RefreshAimShare();
	void UpdateTwistAndPitchMod();

	SkinnedCharacterNode &m_Man;
	TwistModifiers m_Twist;
	TimedAction m_Action;
};
