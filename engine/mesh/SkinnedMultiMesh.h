#pragma once

#include "engine/collision/CharacterOBB.h"
#include "engine/mesh/MultiMesh.h"
#include "engine/mesh/animation/Pose.h"

#include <optional>

class Skin;

// A model on a skeleton: a soldier, his first-person arms, a weapon with moving parts, a vehicle. Skeleton, clips and
// meshes are shared; the pose is its own. Without a skeleton it is a plain multi-mesh that knows no bone and plays
// nothing. Times are those of one node's clock.
class SkinnedMultiMesh : public MultiMesh
{
public:
	static constexpr int32_t NONE = -1; // for bones, slots and animations

	SkinnedMultiMesh();
	SkinnedMultiMesh(const SkinnedMultiMesh &other); // with its pose and what it plays
	SkinnedMultiMesh &operator=(const SkinnedMultiMesh &) = delete;
	~SkinnedMultiMesh() override;
	std::unique_ptr<MultiMesh> Duplicate() const override;

	// Loading, in any order (SkinnedMultiMesh.cpp). What fails changes nothing.
	[[nodiscard]] bool LoadSkinnedMesh(const char *name); // the skeleton with its clips
	bool LoadMesh(const char *name, int32_t part = 0) override;
	bool LoadSkin(const char *name,
	              int32_t part = 0); // the weights come with the mesh: loads it unless the part has it
	int32_t AttachMesh(const char *name, int32_t bone); // a rigid mesh on a bone, as a new instance; NONE when missing
	Skeleton *GetSkeleton() const { return m_Pose ? &m_Pose->GetSkeleton() : nullptr; }

	// Only what is drawn is skinned, and only once for each pose.
	void Render(const KRMATRIX &world, uint32_t pass, KRAbsoluteTime time) override;

	// Bones (SkinnedMultiMesh.cpp). A number that is no bone is ignored, and stands for the model's origin.
	int32_t FindBoneIDByName(const char *name) const;        // ignoring case, and what precedes the last "."
	int32_t FindBoneIDByPartialName(const char *text) const; // the first whose name contains it
	std::span<const SimpleBone> GetBones() const;
	std::span<SimpleBone> EditBones();                 // to be changed after Refresh, before the next draw
	const SimpleBone *GetBoneByID(int32_t bone) const; // null for none
	KRMATRIX GetBoneNodeLocalMat(int32_t bone) const;  // in the model's axes
	KRMATRIX GetBoneWorldMat(int32_t bone, const KRMATRIX &world) const;
	KRVECTOR3 GetBoneWorldPos(int32_t bone, const KRMATRIX &world) const;
	float GetHipHeight() const;                  // of the origin above the ground bone; 0 without one
	const CharacterOBB *GetCharacterOBB() const; // null without hit boxes

	// Turns on top of the animation, which stay until they are set again. Degrees, see BodyAngles.
	void SetUpperBodyTwistAndPitch(float twist, float pitch, float roll);
	void SetHeadYawPitchRoll(float yaw, float pitch, float roll);
	void SetBoneBlendQuat(int32_t bone, KRQUATERNION rotation);
	void SetBoneBlendPercent(int32_t bone, float share); // 0..1, at first 0
	void SetBoneBlendRotIsLocal(int32_t bone, bool local);

	// Playing (SkinnedMultiMeshAnimation.cpp). The results are 0 for success, and 1 without a skeleton or for a number
	// out of range. `blend` is the seconds of the fade, `start` those to skip. What a half is playing already runs on,
	// unless it has ended. A slot without a clip has length 0 and sends its events at once.
	int32_t SetAnimationSlot(int32_t slot, KRScaledTime time, float blend, bool upper, float start = 0);
	int32_t SetFFAnimationSlot(int32_t slot, KRScaledTime time, float blend, float start, bool upper);
	int32_t SetAnimation(int32_t animation, KRScaledTime time, float blend, bool upper, float start = 0);
	int32_t RestartCurrentAnimationSlot(int32_t slot, bool upper, KRScaledTime time, float start = 0);
	float GetAnimationLength(int32_t slot) const; // seconds
	int32_t GetLowerBodyCurrentAnim() const { return GetCurrentAnim(BODY_LOWER); }
	int32_t GetUpperBodyCurrentAnim() const { return GetCurrentAnim(BODY_UPPER); }
	int32_t GetLowerBodyCurrentAnimSlot() const { return m_CurrentSlots[BODY_LOWER]; }
	int32_t GetUpperBodyCurrentAnimSlot() const { return m_CurrentSlots[BODY_UPPER]; }

	// Poses the bones for this time and gives the root motion since the last, in the model's axes.
	KRVECTOR3 Refresh(KRScaledTime time);
	bool IsAnimating() const { return m_bAnimating; }
	void SetAnimating(bool on) { m_bAnimating = on; } // while off, Refresh leaves the bones as they are

	// The recoil: what the slot for the present pitch does after its first key is added to the upper body.
	void SetFireAnimations(int32_t up, int32_t level, int32_t down);
	void Fire(KRScaledTime time);

	// Wait idles. Stances are 1 standing, 2 crouched and 3 prone.
	int32_t GetNumWaitIdleGroups() const;
	int32_t GetNumWaitIdleGroupsOfStanceType(int32_t stance) const;
	int32_t GetGroupStanceType(int32_t group) const;
	int32_t GetGroupNumBaseAnims(int32_t group) const;
	int32_t GetGroupNumTransitionAnims(int32_t group) const;
	// In a group without transitions, a base stands in for one.
	int32_t SetWaitIdleAnimationSlot(int32_t group, bool base, int32_t index, KRScaledTime time, float blend,
	                                 bool upper);
	void SetWaitIdleFlag(bool on) { m_bWaitIdle = on; } // while set, the node hears AnimHasEnded

	// Faces. Slot 0, and any without a clip, is the face at rest.
	void SetFaceAnimationSlot(int32_t slot, KRScaledTime time, float blend = FACE_BLEND_SECONDS);
	void ClearFacialExpression(KRScaledTime time) { SetFaceAnimationSlot(0, time); }
	int32_t GetFaceAnimationID(int32_t slot) const;

private:
	friend class SkinnedMeshNode; // the one who listens: arms and weapons play the same slots and stay silent

	static constexpr float FACE_BLEND_SECONDS = 0.15f;

	struct Part
	{
		std::unique_ptr<Skin> pSkin; // null for a rigid mesh
		int32_t nBone = NONE;        // that a rigid mesh rides on
	};

	void TieSkin(int32_t part);
	void CollectHitBoxes();
	SimpleBone *FindBone(int32_t bone);

	int32_t GetCurrentAnim(BodyPart half) const;
	void Play(bool upper, const Animation *animation, int32_t slot, KRScaledTime time, float blend, float start);
	const WaitIdleGroup &GetWaitIdleGroup(int32_t group) const;
	bool HasWaitIdleEnded(KRScaledTime time) const;
	PendingEvents *GetListener() { return m_Events ? &*m_Events : nullptr; }

	std::optional<Pose> m_Pose;
	uint32_t m_nPoseNumber = 1; // changes whenever the bones may have
	std::vector<Part> m_Parts;  // one for each instance
	CharacterOBB m_HitBoxes;

	std::array<int32_t, 2> m_CurrentSlots{NONE, NONE}; // by half
	std::array<int32_t, 3> m_FireSlots{NONE, NONE, NONE};
	std::optional<PendingEvents> m_Events; // while a node listens
	bool m_bAnimating = true;
	bool m_bWaitIdle = false;
};
