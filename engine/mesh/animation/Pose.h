#pragma once

#include "engine/mesh/animation/Playback.h"
#include "engine/mesh/animation/SimpleBone.h"
#include "engine/mesh/animation/Skeleton.h"

#include <array>
#include <memory>

// Degrees, for a figure that faces -Y: yaw turns it to its left, pitch raises its look, roll leans it to its left.
struct BodyAngles
{
	float fYaw = 0, fPitch = 0, fRoll = 0;
};

// How one figure stands. Legs, torso and face each play an animation, which fades in over a frozen copy of what the
// part showed before. A recoil is added to the torso, spine and neck are bent by the aim, single bones get their extra
// turn, and all is multiplied out from the root. Nothing is allocated after construction.
class Pose
{
public:
	explicit Pose(std::shared_ptr<Skeleton> skeleton); // at rest

	Skeleton &GetSkeleton() const { return *m_pSkeleton; }
	std::span<SimpleBone> GetBones() { return m_Bones; }
	std::span<const SimpleBone> GetBones() const { return m_Bones; }

	// An animation without a clip leaves its part as it stands; with none at all the face relaxes. Events may be null.
	void Play(BodyPart part, const Animation *animation, KRScaledTime time, float blend, float offset,
	          PendingEvents *events);
	const Playback &GetPlayback(BodyPart part) const { return m_Tracks[part].playback; }
	void StartRecoil(const Animation *animation, KRScaledTime time);
	void ShiftClock(KRScaledTime shift); // for a copy that goes on by another node's clock

	KRVECTOR3 Refresh(KRScaledTime time, PendingEvents *events); // gives the root motion, in the model's axes

	BodyAngles m_UpperBody, m_Head; // the head's on top of the upper body's

private:
	struct Track
	{
		float GetFadeShare() const { return fFaded < fFadeSeconds ? fFaded / fFadeSeconds : 1; }

		Playback playback;
		KRScaledTime tRefreshed;
		float fFadeSeconds = 0, fFaded = 0;
		KRVECTOR3 vVelocity, vVelocityBefore; // as shown, and when the fade began
		KRVECTOR3 vOwedMotion;                // between the last refresh and the start of a new animation
		bool bHasShown = false;
	};

	KRVECTOR3 Advance(Track &track, KRScaledTime time, PendingEvents *events);
	void Sample(BodyPart part);
	void AddRecoil(KRScaledTime time);
	void MultiplyOut();

	std::shared_ptr<Skeleton> m_pSkeleton;
	std::array<Track, BODY_PARTS> m_Tracks;
	const Clip *m_pRecoil = nullptr; // while one plays
	KRScaledTime m_tRecoil;

	// One for each bone
	std::vector<BonePlacement> m_Animated;  // in the parent's axes, as the tracks have mixed it
	std::vector<BonePlacement> m_FadingOut; // the same when its part's fade began
	std::vector<BonePlacement> m_Working;   // with the recoil, then in the model's axes
	std::vector<SimpleBone> m_Bones;
};
