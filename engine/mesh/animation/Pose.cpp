/*
 * Turns the animations of legs, torso and face into one matrix for each bone. Play sets a part's
 * track going and freezes what the part shows; Refresh then moves the tracks on, mixes each part
 * into m_Animated, copies that to m_Working, and there adds the recoil and multiplies out into
 * m_Bones. m_Animated stays free of recoil, aim and extra turns, so that the next fade or frame
 * does not take them in twice. Bones are walked in rising order, since a child builds on its
 * parent's finished placement.
 */
#include "engine/mesh/animation/Pose.h"

#include <utility>

namespace
{

// Roll, then pitch, then yaw, so that the pitch is about the turned figure's own sideways axis.
KRQUATERNION ToRotation(const BodyAngles &angles, float share)
{
	const float yaw = Radians(angles.fYaw) * share / 2, pitch = Radians(angles.fPitch) * share / 2,
	            roll = Radians(angles.fRoll) * share / 2;
	const KRQUATERNION aboutY = {0, std::sin(roll), 0, std::cos(roll)};
	const KRQUATERNION aboutX = {-std::sin(pitch), 0, 0, std::cos(pitch)};
	const KRQUATERNION aboutZ = {0, 0, std::sin(yaw), std::cos(yaw)};
	return Then(Then(aboutY, aboutX), aboutZ);
}

// Shares the aim out along spine and neck, which are met in this order. Each bone adds what takes the turn so far to
// its own part of the whole; so the last one has the whole turn exactly, however the shares lie.
class Bending
{
public:
	Bending(const BodyAngles &body, const BodyAngles &head) : m_Body(body), m_Head(head) {}

	KRQUATERNION Next(const Skeleton::Bone &bone)
	{
		if (bone.fBendShare > 0)
			m_BodyTurn = ToRotation(m_Body, m_fBodyShare += bone.fBendShare);
		if (bone.fHeadShare > 0)
			m_HeadTurn = ToRotation(m_Head, m_fHeadShare += bone.fHeadShare);
		// A bending bone has inherited the turn of the one before it, so just the difference is
		// given back: with shares of 0.5 and 0.5 and a yaw of 40 degrees, each of two spine bones
		// adds 20. Call it once for each bending bone, in rising order.
		const KRQUATERNION before = std::exchange(m_Turn, Then(m_HeadTurn, m_BodyTurn));
		return Then(Reversed(before), m_Turn);
	}

private:
	const BodyAngles &m_Body, &m_Head;
	float m_fBodyShare = 0, m_fHeadShare = 0;
	KRQUATERNION m_BodyTurn, m_HeadTurn, m_Turn;
};

KRQUATERNION AddBlend(KRQUATERNION rotation, const SimpleBone &bone)
{
	const KRQUATERNION none;
	KRQUATERNION extra;
	QuatSlerp(&extra, &none, &bone.blendRotation, bone.blendPercent);
	// A turn applied before the bone's rotation is about its own axes, one applied after it about
	// the model's.
	return bone.blendIsLocal ? Then(extra, rotation) : Then(rotation, extra);
}

float SecondsBetween(KRScaledTime from, KRScaledTime to)
{
	return float((to - from).GetValue()) / 1000;
}

} // namespace

Pose::Pose(std::shared_ptr<Skeleton> skeleton) : m_pSkeleton(std::move(skeleton))
{
	for (const Skeleton::Bone &bone : m_pSkeleton->GetBones())
	{
		m_Animated.push_back(bone.rest);
		m_Bones.emplace_back().parent = bone.nParent;
	}
	m_Working = m_FadingOut = m_Animated;
	MultiplyOut();
	// With no aim, recoil or extra turn set yet, multiplying out has given the rest matrices.
	for (SimpleBone &bone : m_Bones)
		bone.rest = bone.matrix;
}

// ---- Starting

void Pose::Play(BodyPart part, const Animation *animation, KRScaledTime time, float blend, float offset,
                PendingEvents *events)
{
	Track &track = m_Tracks[part];
	// States end an animation by their own clocks, before this frame's refresh; its last events must not get lost.
	if (track.playback.HasEndedBy(time))
		track.playback.Advance(time, events);
	// The way since the last refresh still belongs to the old animation: at 100 units a second, a
	// Play 10 ms after it leaves 1 unit for the next Advance to hand out, which then counts from
	// here.
	track.vOwedMotion += track.vVelocity * SecondsBetween(std::exchange(track.tRefreshed, time), time);

	// Arms swing in step with the legs that are walking already, and the other way round.
	const Playback &otherHalf = m_Tracks[part == BODY_LOWER ? BODY_UPPER : BODY_LOWER].playback;
	const bool restarts = track.playback.GetAnimation() == animation;
	// The copy takes over the other half's clock, so `offset` has no say here. An animation that
	// is started again over itself begins afresh.
	if (!restarts && animation && animation->bLoop && otherHalf.GetAnimation() == animation)
		track.playback = otherHalf;
	else
		track.playback.Start(animation, time, offset);

	track.vVelocityBefore = track.vVelocity;
	track.fFaded = 0;
	track.fFadeSeconds = track.bHasShown || part == BODY_FACE ? blend : 0; // nobody is to see a figure at rest
	// m_Animated may itself be half-way through a fade; frozen as it is, the part does not jump.
	const std::span<const Skeleton::Bone> bones = m_pSkeleton->GetBones();
	for (size_t bone = 0; bone < bones.size(); ++bone)
		if (bones[bone].nPart == part)
			m_FadingOut[bone] = m_Animated[bone];
}

void Pose::StartRecoil(const Animation *animation, KRScaledTime time)
{
	m_pRecoil = animation ? animation->pClip : nullptr;
	m_tRecoil = time;
}

void Pose::ShiftClock(KRScaledTime shift)
{
	for (Track &track : m_Tracks)
	{
		track.playback.ShiftClock(shift);
		track.tRefreshed = track.tRefreshed + shift;
	}
	m_pRecoil = nullptr;
}

// ---- The frame

KRVECTOR3 Pose::Refresh(KRScaledTime time, PendingEvents *events)
{
	const KRVECTOR3 rootMotion = Advance(m_Tracks[BODY_LOWER], time, events);
	Advance(m_Tracks[BODY_UPPER], time, events);
	Advance(m_Tracks[BODY_FACE], time, nullptr);
	for (BodyPart part : {BODY_LOWER, BODY_UPPER, BODY_FACE})
		Sample(part);
	m_Working = m_Animated;
	AddRecoil(time);
	MultiplyOut();
	return rootMotion;
}

// The speed fades as the pose does, so that the feet keep their grip.
KRVECTOR3 Pose::Advance(Track &track, KRScaledTime time, PendingEvents *events)
{
	const float seconds = SecondsBetween(std::exchange(track.tRefreshed, time), time);
	const float played = track.playback.Advance(time, events);
	track.fFaded += std::abs(seconds);

	const Animation *animation = track.playback.GetAnimation();
	// A loop travels for the whole frame even if its clip is a single pose, which plays no
	// seconds; an animation that does not loop stops travelling at its end.
	const KRVECTOR3 own = animation ? animation->vVelocity * (animation->bLoop ? seconds : played) : KRVECTOR3{};
	// Half way through a fade from 100 to 200 units a second, a frame of 0.1 seconds moves 15
	// units, and 150 is kept as the speed shown. When no time has passed, the speed stays as it
	// was.
	const KRVECTOR3 motion =
	    seconds == 0 ? KRVECTOR3{} : Lerp(track.vVelocityBefore * seconds, own, track.GetFadeShare());
	if (seconds != 0)
		track.vVelocity = motion / seconds;
	return motion + std::exchange(track.vOwedMotion, {});
}

void Pose::Sample(BodyPart part)
{
	Track &track = m_Tracks[part];
	const Animation *animation = track.playback.GetAnimation();
	const Clip *clip = animation ? animation->pClip : nullptr;
	if (!clip && part != BODY_FACE)
		return;
	track.bHasShown = true;

	const Clip::Moment moment = clip ? clip->At(track.playback.GetPosition()) : Clip::Moment{};
	const float share = track.GetFadeShare();
	const std::span<const Skeleton::Bone> bones = m_pSkeleton->GetBones();
	for (size_t bone = 0; bone < bones.size(); ++bone)
	{
		if (bones[bone].nPart != part)
			continue;
		const BonePlacement wanted = clip ? moment.Get(bone) : bones[bone].rest;
		m_Animated[bone] = share < 1 ? Mix(m_FadingOut[bone], wanted, share) : wanted;
	}
}

void Pose::AddRecoil(KRScaledTime time)
{
	const float seconds = SecondsBetween(m_tRecoil, time);
	if (m_pRecoil && (seconds < 0 || seconds >= m_pRecoil->fLength))
		m_pRecoil = nullptr;
	const Animation *torso = m_Tracks[BODY_UPPER].playback.GetAnimation();
	if (!m_pRecoil || (torso && torso->pClip == m_pRecoil)) // else it would kick twice
		return;

	const Clip::Moment moment = m_pRecoil->At(seconds);
	const std::span<const Skeleton::Bone> bones = m_pSkeleton->GetBones();
	for (size_t bone = 0; bone < bones.size(); ++bone)
	{
		if (bones[bone].nPart != BODY_UPPER)
			continue;
		// What is added is the way from the recoil's first key: with x at 2 there and 5 now, the
		// bone moves by 3, and at second 0 nothing changes.
		const BonePlacement first = m_pRecoil->placements[bone], present = moment.Get(bone);
		BonePlacement &placement = m_Working[bone];
		placement.rotation = Then(Then(present.rotation, Reversed(first.rotation)), placement.rotation);
		placement.position += present.position - first.position;
	}
}

void Pose::MultiplyOut()
{
	Bending bending(m_UpperBody, m_Head);
	const std::span<const Skeleton::Bone> shapes = m_pSkeleton->GetBones();
	for (size_t number = 0; number < shapes.size(); ++number)
	{
		const Skeleton::Bone &shape = shapes[number];
		SimpleBone &bone = m_Bones[number];
		BonePlacement placement = m_Working[number];
		// The parent's entries are in the model's axes by now, with its bend and extra turn, which
		// the child so inherits.
		if (shape.nParent != Skeleton::NO_BONE)
			placement = {Then(placement.rotation, m_Working[shape.nParent].rotation),
			             TransformPoint(placement.position, m_Bones[shape.nParent].matrix)};
		// This turn and the next come after the position is set, so they turn the bone about its
		// own origin.
		if (shape.fBendShare > 0 || shape.fHeadShare > 0)
			placement.rotation = Then(placement.rotation, bending.Next(shape));
		if (bone.blendPercent > 0)
			placement.rotation = AddBlend(placement.rotation, bone);
		m_Working[number] = placement;
		bone.matrix = ToMatrix(placement);
	}
}
