/*
 * Chooses what a model plays: clips for the two halves of the body, recoil, wait idles and faces.
 * Requests for the halves end in Play, which lets a running clip go on, except for restarts, which
 * go straight to the pose. Refresh then advances the pose and hands back the root motion. The
 * event list, if there is one, goes along as listener to the halves and to Refresh.
 */
#include "engine/mesh/SkinnedMultiMesh.h"

#include <algorithm>

namespace
{

constexpr int32_t STARTED = 0, FAILED = 1;
constexpr float STEEP_PITCH_DEGREES = 30; // beyond it the recoil is that for aiming up or down

BodyPart GetHalf(bool upper)
{
	return upper ? BODY_UPPER : BODY_LOWER;
}

bool IsSlot(int32_t slot)
{
	return slot >= 0 && slot < Skeleton::SLOTS;
}

} // namespace

// ---- The halves

int32_t SkinnedMultiMesh::SetAnimationSlot(int32_t slot, KRScaledTime time, float blend, bool upper, float start)
{
	if (!m_Pose || !IsSlot(slot))
		return FAILED;
	Play(upper, GetSkeleton()->GetSlot(slot), slot, time, blend, start);
	return STARTED;
}

int32_t SkinnedMultiMesh::SetFFAnimationSlot(int32_t slot, KRScaledTime time, float blend, float start, bool upper)
{
	return SetAnimationSlot(slot, time, blend, upper, start);
}

int32_t SkinnedMultiMesh::SetAnimation(int32_t animation, KRScaledTime time, float blend, bool upper, float start)
{
	const Animation *found = m_Pose ? GetSkeleton()->FindAnimation(animation) : nullptr;
	if (!found)
		return FAILED;
	// The animation's own slot is recorded, so the current slot stays in step with clips chosen by
	// number.
	Play(upper, found, found->nSlot, time, blend, start);
	return STARTED;
}

int32_t SkinnedMultiMesh::RestartCurrentAnimationSlot(int32_t slot, bool upper, KRScaledTime time, float start)
{
	if (!m_Pose || !IsSlot(slot))
		return FAILED;
	// Goes round Play, which would let the same clip run on. The blend of 0 makes it start without
	// a fade.
	m_CurrentSlots[GetHalf(upper)] = slot;
	m_Pose->Play(GetHalf(upper), GetSkeleton()->GetSlot(slot), time, 0, start, GetListener());
	return STARTED;
}

// The states set both halves again whenever one of them changes, and the legs must not stumble at each shot.
void SkinnedMultiMesh::Play(bool upper, const Animation *animation, int32_t slot, KRScaledTime time, float blend,
                            float start)
{
	const BodyPart half = GetHalf(upper);
	// Recorded even if the clip below runs on, so the current slot is that of the latest request.
	m_CurrentSlots[half] = slot;
	const Playback &playback = m_Pose->GetPlayback(half);
	// While the same clip runs, `blend` and `start` have no effect. Asked for at 1 s and again at
	// 1.2 s, it keeps its first start; once it has ended, the same request plays it again.
	if (playback.GetAnimation() != animation || playback.HasEndedBy(time))
		m_Pose->Play(half, animation, time, blend, start, GetListener());
}

float SkinnedMultiMesh::GetAnimationLength(int32_t slot) const
{
	const Animation *animation = m_Pose ? GetSkeleton()->GetSlot(slot) : nullptr;
	return animation ? animation->GetLength() : 0;
}

int32_t SkinnedMultiMesh::GetCurrentAnim(BodyPart half) const
{
	const Animation *animation = m_Pose ? m_Pose->GetPlayback(half).GetAnimation() : nullptr;
	return animation ? animation->nID : NONE;
}

KRVECTOR3 SkinnedMultiMesh::Refresh(KRScaledTime time)
{
	if (!m_Pose || !m_bAnimating)
		return {};
	// Only a real posing raises the number, so while animation is off the skins keep their
	// vertices and do no work.
	++m_nPoseNumber;
	return m_Pose->Refresh(time, GetListener());
}

// ---- The recoil

void SkinnedMultiMesh::SetFireAnimations(int32_t up, int32_t level, int32_t down)
{
	m_FireSlots = {up, level, down};
}

void SkinnedMultiMesh::Fire(KRScaledTime time)
{
	if (!m_Pose)
		return;
	const auto [up, level, down] = m_FireSlots;
	const float pitch = m_Pose->m_UpperBody.fPitch;
	// A pitch of 40 takes the slot for up, -40 that for down, and exactly 30 still counts as
	// level. If the steep slot has no clip, the level one is used.
	const Animation *steep =
	    std::abs(pitch) > STEEP_PITCH_DEGREES ? GetSkeleton()->GetSlot(pitch > 0 ? up : down) : nullptr;
	m_Pose->StartRecoil(steep && steep->pClip ? steep : GetSkeleton()->GetSlot(level), time);
}

// ---- Wait idles

const WaitIdleGroup &SkinnedMultiMesh::GetWaitIdleGroup(int32_t group) const
{
	static const WaitIdleGroup EMPTY;
	// Any number outside the range gives the shared empty group, so callers need no test of their
	// own. Without a pose the count is 0, which keeps the null skeleton from being used.
	return group >= 0 && group < GetNumWaitIdleGroups() ? GetSkeleton()->GetWaitIdleGroups()[group] : EMPTY;
}

int32_t SkinnedMultiMesh::GetNumWaitIdleGroups() const
{
	return m_Pose ? int32_t(GetSkeleton()->GetWaitIdleGroups().size()) : 0;
}

int32_t SkinnedMultiMesh::GetNumWaitIdleGroupsOfStanceType(int32_t stance) const
{
	return m_Pose ? int32_t(std::ranges::count(GetSkeleton()->GetWaitIdleGroups(), stance, &WaitIdleGroup::nStance))
	              : 0;
}

int32_t SkinnedMultiMesh::GetGroupStanceType(int32_t group) const
{
	return GetWaitIdleGroup(group).nStance;
}

int32_t SkinnedMultiMesh::GetGroupNumBaseAnims(int32_t group) const
{
	return int32_t(GetWaitIdleGroup(group).bases.size());
}

int32_t SkinnedMultiMesh::GetGroupNumTransitionAnims(int32_t group) const
{
	return int32_t(GetWaitIdleGroup(group).transitions.size());
}

int32_t SkinnedMultiMesh::SetWaitIdleAnimationSlot(int32_t group, bool base, int32_t index, KRScaledTime time,
                                                   float blend, bool upper)
{
	const WaitIdleGroup &idles = GetWaitIdleGroup(group);
	const std::vector<const Animation *> &choice = base || idles.transitions.empty() ? idles.bases : idles.transitions;
	// The cast also rejects negative numbers, and an empty list fails for every index.
	if (size_t(index) >= choice.size())
		return FAILED;
	// NONE is recorded, so no slot counts as current while a wait idle plays. The wait idle flag
	// is left for the caller to set.
	Play(upper, choice[index], NONE, time, blend, 0);
	return STARTED;
}

bool SkinnedMultiMesh::HasWaitIdleEnded(KRScaledTime time) const
{
	// The lower half alone decides, whatever the upper one is playing.
	return m_bWaitIdle && m_bAnimating && m_Pose && m_Pose->GetPlayback(BODY_LOWER).HasEndedBy(time);
}

// ---- Faces

void SkinnedMultiMesh::SetFaceAnimationSlot(int32_t slot, KRScaledTime time, float blend)
{
	if (!m_Pose)
		return;
	const Animation *face = GetSkeleton()->GetFaceSlot(slot);
	// Unlike Play, this does not start a face again once it has ended. With no listener its clip
	// reports no events to the node.
	if (face != m_Pose->GetPlayback(BODY_FACE).GetAnimation()) // brains choose it anew at every thought
		m_Pose->Play(BODY_FACE, face, time, blend, 0, nullptr);
}

int32_t SkinnedMultiMesh::GetFaceAnimationID(int32_t slot) const
{
	// NONE stands both for a model without a skeleton and for a slot that yields no animation.
	const Animation *face = m_Pose ? GetSkeleton()->GetFaceSlot(slot) : nullptr;
	return face ? face->nID : NONE;
}
