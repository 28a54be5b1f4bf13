#pragma once

#include "engine/mesh/animation/Animation.h"

#include <deque>
#include <memory>
#include <span>
#include <string_view>

class TextReader;
struct GltfClip;
struct GltfFile;

// The parts of a body that play their own animations.
enum BodyPart : uint8_t
{
	BODY_LOWER, // also every bone of what has no halves
	BODY_UPPER,
	BODY_FACE,
	BODY_PARTS
};

// Fidgets of one who stands about: a base and a transition are played by turns.
struct WaitIdleGroup
{
	int32_t nStance = 0; // 1 standing, 2 crouched, 3 prone
	std::vector<const Animation *> bases, transitions;
};

// What all figures of one kind share. Joints and clips come from a glTF file; the numbers that the game counts on stand
// in two texts of the same name, so that exporting a model again breaks none of them: bones, halves and hit boxes in
// the "cob", slots and events in the "seq". docs/model-files.md tells both.
class Skeleton
{
public:
	static constexpr int32_t SLOTS = 338, FACE_SLOTS = 11;
	static constexpr int32_t NO_BONE = -1;

	struct Bone
	{
		std::string sName;
		int32_t nParent = NO_BONE; // always a lower number
		BodyPart nPart = BODY_LOWER;
		BonePlacement rest;
		KRVECTOR3 vHalfSize, vCenter;         // of its hit box; no size, no box
		float fBendShare = 0, fHeadShare = 0; // of the upper body's and the head's turn
	};

	// Null, after one complaint, when the file is missing or any of the three is damaged. The animations get the
	// numbers that follow `lastID`, which is moved on.
	static std::unique_ptr<Skeleton> Load(const char *kind, const char *name, int32_t &lastID);

	std::span<const Bone> GetBones() const { return m_Bones; }
	// It lies on the ground below the hip, and the hip is the model's origin. NO_BONE where the origin is the file's.
	int32_t GetGroundBone() const { return m_nGroundBone; }
	int32_t FindBoneIDByName(std::string_view name) const; // ignoring case, and what precedes the last "."
	int32_t FindBoneIDByPartialName(std::string_view text) const;

	// Each gives null for none.
	const Animation *GetSlot(int32_t slot) const;
	const Animation *GetFaceSlot(int32_t slot) const;
	Animation *FindAnimation(int32_t id);
	const Animation *FindAnimation(std::string_view clip) const; // that of the first slot with this clip, if any has it
	const Animation *GetFirstAnimation() const { return m_Animations.empty() ? nullptr : &m_Animations.front(); }
	std::span<const WaitIdleGroup> GetWaitIdleGroups() const { return m_WaitIdleGroups; }

	// Adds the first clip of another file under this name; its joints are found by their names.
	const Animation *AddClipOf(const GltfFile &file, const char *name, int32_t &lastID);

private:
	// SkeletonTexts.cpp
	bool ReadBones(TextReader &text, const GltfFile &file);
	bool ReadBone(TextReader &text, const GltfFile &file);
	bool ReadSlots(TextReader &text, int32_t &lastID);
	void ReadSlot(TextReader &text, int32_t &lastID);
	void ReadFace(TextReader &text, int32_t &lastID);
	void ReadWaitIdleGroup(TextReader &text, int32_t &lastID);

	void TakeAllJoints(const GltfFile &file);
	static int32_t FindJoint(const GltfFile &file, std::string_view name);
	std::vector<int32_t> FindJoints(const GltfFile &file) const;
	void PlaceBones(const GltfFile &file, std::span<const int32_t> joints, const GltfClip &clip, float time,
	                std::span<BonePlacement> pose) const;
	bool AddClip(const GltfFile &file, const GltfClip &stored, const std::string &name);
	void LiftOriginToHip(std::span<BonePlacement> pose) const;
	const Clip *FindClip(std::string_view name) const;
	Animation &AddAnimation(const Clip *clip, bool loop, int32_t &lastID);

	std::vector<Bone> m_Bones;
	int32_t m_nGroundBone = NO_BONE;
	std::deque<Clip> m_Clips; // both keep their addresses while they grow
	std::deque<Animation> m_Animations;
	size_t m_nPlacements = 0; // in all clips
	const Animation *m_Slots[SLOTS] = {};
	const Animation *m_FaceSlots[FACE_SLOTS] = {};
	std::vector<WaitIdleGroup> m_WaitIdleGroups;
};
