#pragma once

#include "engine/mesh/animation/BonePlacement.h"

#include <string>
#include <vector>

// A movement of a whole skeleton, as evenly spaced keys.
struct Clip
{
	// The two keys around a moment, each with a placement for every bone.
	struct Moment
	{
		BonePlacement Get(size_t bone) const { return Mix(pBefore[bone], pAfter[bone], fShare); }

		const BonePlacement *pBefore, *pAfter;
		float fShare;
	};

	Moment At(float seconds) const; // held at both ends

	std::string sName;
	float fLength = 0; // seconds
	size_t nBones = 0;
	size_t nKeys = 0; // one at least
	std::vector<BonePlacement> placements;
};

// What an animation tells its node at a set moment: a script word, as in "foot(0.5)". With a handler's name in front
// it is a whole command line, which is queued.
struct AnimationEvent
{
	float fTime = 0; // seconds, within the clip
	std::string sCommand;
};

// A clip in the role that a slot gives it.
struct Animation
{
	float GetLength() const { return pClip ? pClip->fLength : 0; }

	int32_t nID = -1;            // the animation manager's; never given twice
	int32_t nSlot = -1;          // -1 for a clip that is played by name
	const Clip *pClip = nullptr; // the skeleton's; null for a missing one, which counts as played at once
	bool bLoop = false;
	KRVECTOR3 vVelocity;                // units a second in the model's axes: the clips themselves stay in place
	std::vector<AnimationEvent> events; // by time
};
