/*
 * Builds a skeleton from a model file and looks up its bones, clips and animations. Load keeps a
 * fixed order: bones, then their rest placements, which clips fall back on, then the clips, the
 * slots, and last an animation for each clip that has none. AddClip resamples a stored clip at
 * even steps, and PlaceBones turns the file's joints into this skeleton's bones at each key.
 * Joints and bones meet by name, so their order in a file does not matter. Animations point into
 * m_Clips, whose elements must not move when clips are added later.
 */
#include "engine/mesh/animation/Skeleton.h"

#include "engine/files/Asset.h"
#include "engine/files/GltfFile.h"
#include "engine/files/TextReader.h"
#include "engine/foundation/Complaint.h"

#include <algorithm>
#include <cctype>

namespace
{

constexpr size_t MOST_JOINTS = 256;
constexpr float KEYS_PER_SECOND = 30;
constexpr float SHORTEST_CLIP = 0.001f;     // seconds; a shorter one is a pose, for its turns could not be counted
constexpr size_t MOST_PLACEMENTS = 1 << 20; // in all clips of a skeleton: twenty minutes of a soldier

bool IsSameLetter(char a, char b)
{
	return std::tolower(uint8_t(a)) == std::tolower(uint8_t(b));
}

bool IsSameText(std::string_view a, std::string_view b)
{
	return std::ranges::equal(a, b, IsSameLetter);
}

// Modellers put the armature's name in front of a bone's.
bool IsSameBone(std::string_view a, std::string_view b)
{
	return IsSameText(a.substr(a.rfind('.') + 1), b.substr(b.rfind('.') + 1));
}

template <class Value, class MixValues>
Value Sample(const GltfKeys<Value> &keys, float time, Value atRest, MixValues mix)
{
	if (keys.times.empty())
		return atRest;
	// The first key later than `time`, so the times must rise, and the division below cannot be by
	// zero. With keys at 0, 1 and 3, time 2 gives the keys at 1 and 3 and a share of 0.5.
	const size_t after = std::ranges::upper_bound(keys.times, time) - keys.times.begin();
	if (after == 0 || after == keys.times.size())
		return after == 0 ? keys.values.front() : keys.values.back();
	const float share = (time - keys.times[after - 1]) / (keys.times[after] - keys.times[after - 1]);
	return mix(keys.values[after - 1], keys.values[after], share);
}

KRQUATERNION Slerp(KRQUATERNION from, KRQUATERNION to, float share)
{
	KRQUATERNION rotation;
	QuatSlerp(&rotation, &from, &to, share);
	QuatNormalize(&rotation);
	return rotation;
}

// Of every joint, in its parent's axes.
std::vector<BonePlacement> SampleJoints(const GltfFile &file, const GltfClip &clip, float time)
{
	std::vector<BonePlacement> placements;
	// What a track leaves out, and a joint without a track, keeps the file's own placement.
	for (const GltfJoint &joint : file.joints)
		placements.push_back({joint.rotation, joint.position});
	for (const GltfTrack &track : clip.tracks)
	{
		auto &[rotation, position] = placements[track.joint];
		rotation = Sample(track.rotations, time, rotation, Slerp);
		position =
		    Sample(track.positions, time, position, [](auto a, auto b, float share) { return Lerp(a, b, share); });
	}
	return placements;
}

float GetLength(const GltfClip &clip)
{
	float length = 0;
	for (const GltfTrack &track : clip.tracks)
		for (const std::vector<float> *times : {&track.positions.times, &track.rotations.times})
			length = std::max(length, times->empty() ? 0 : times->back());
	return length < SHORTEST_CLIP ? 0 : length;
}

} // namespace

// ---- Loading

std::unique_ptr<Skeleton> Skeleton::Load(const char *kind, const char *name, int32_t &lastID)
{
	const auto refuse = [&](const char *reason)
	{
		Complain(std::string(name) + "." + kind, reason);
		return nullptr;
	};
	const std::optional<GltfFile> file = GltfFile::Load(kind, name);
	if (!file)
		return nullptr;
	if (file->joints.empty() || file->joints.size() > MOST_JOINTS)
		return refuse("it has no joints, or more than 256");

	auto skeleton = std::make_unique<Skeleton>();
	// A "cob" asset, where there is one, decides on the bones; otherwise each joint becomes one,
	// with the same number.
	if (const Asset cob("cob", name); !cob)
		skeleton->TakeAllJoints(*file);
	else if (TextReader text(cob); !skeleton->ReadBones(text, *file))
		return nullptr;

	std::vector<BonePlacement> rest(skeleton->m_Bones.size());
	// An empty clip gives the rest pose. It goes to a vector of its own, since PlaceBones reads
	// the bones' present rest for those without a joint.
	skeleton->PlaceBones(*file, skeleton->FindJoints(*file), {}, 0, rest);
	for (size_t bone = 0; bone < rest.size(); ++bone)
		skeleton->m_Bones[bone].rest = rest[bone];
	for (const GltfClip &clip : file->clips)
		if (!skeleton->AddClip(*file, clip, clip.name))
			return refuse("its clips are too long");

	if (TextReader text(Asset("seq", name)); !skeleton->ReadSlots(text, lastID))
		return nullptr;
	// Clips that no animation plays yet get a looping one, so that they can be played by name.
	for (const Clip &clip : skeleton->m_Clips)
		if (!skeleton->FindAnimation(clip.sName))
			skeleton->AddAnimation(&clip, true, lastID);
	return skeleton;
}

void Skeleton::TakeAllJoints(const GltfFile &file)
{
	for (const GltfJoint &joint : file.joints)
	{
		Bone &bone = m_Bones.emplace_back();
		bone.sName = joint.name;
		bone.nParent = joint.parent;
	}
}

int32_t Skeleton::FindJoint(const GltfFile &file, std::string_view name)
{
	const auto joint = std::ranges::find_if(file.joints, [name](auto &each) { return IsSameBone(each.name, name); });
	return joint == file.joints.end() ? NO_BONE : int32_t(joint - file.joints.begin());
}

// Of each bone; NO_BONE where the file has none.
std::vector<int32_t> Skeleton::FindJoints(const GltfFile &file) const
{
	std::vector<int32_t> joints;
	// The count of joints so far is this bone's number. The ground bone is left out even if a
	// joint bears its name, as LiftOriginToHip places it.
	for (const Bone &bone : m_Bones)
		joints.push_back(int32_t(joints.size()) == m_nGroundBone ? NO_BONE : FindJoint(file, bone.sName));
	return joints;
}

void Skeleton::PlaceBones(const GltfFile &file, std::span<const int32_t> joints, const GltfClip &clip, float time,
                          std::span<BonePlacement> pose) const
{
	const std::vector<BonePlacement> placements = SampleJoints(file, clip, time);
	for (size_t bone = 0; bone < m_Bones.size(); ++bone)
	{
		pose[bone] = m_Bones[bone].rest;
		if (joints[bone] == NO_BONE)
			continue;
		// Joints that are no bones hand their placement down.
		const int32_t parentJoint = m_Bones[bone].nParent == NO_BONE ? NO_BONE : joints[m_Bones[bone].nParent];
		// If a joint "twist", which is no bone, lies between the joints of "hand" and its parent
		// "arm", the hand's placement is followed by the twist's, and the climb stops at the arm.
		// Without a parent's joint it goes up to the root.
		pose[bone] = placements[joints[bone]];
		for (int32_t above = file.joints[joints[bone]].parent; above != parentJoint && above != NO_BONE;
		     above = file.joints[above].parent)
			pose[bone] = Then(pose[bone], placements[above]);
	}
	if (m_nGroundBone != NO_BONE && joints[0] != NO_BONE)
		LiftOriginToHip(pose);
}

void Skeleton::LiftOriginToHip(std::span<BonePlacement> pose) const
{
	// Read before the loop, which moves bone 0 too: with the hip at height 40, the hip goes to 0,
	// and a ground bone without a parent to -40.
	const float height = pose[0].position.z;
	pose[m_nGroundBone] = {};
	for (size_t bone = 0; bone < m_Bones.size(); ++bone)
		if (m_Bones[bone].nParent == NO_BONE)
			pose[bone].position.z -= height;
}

bool Skeleton::AddClip(const GltfFile &file, const GltfClip &stored, const std::string &name)
{
	constexpr float ROUNDING = 0.01f; // so that a file with our own spacing keeps its keys
	const float length = GetLength(stored);
	// One second gives 30 steps and 31 keys; a clip of length 0 gets a single key.
	const size_t intervals = length > 0 ? size_t(std::max(std::ceil(length * KEYS_PER_SECOND - ROUNDING), 1.0f)) : 0;
	const size_t keys = intervals + 1, bones = m_Bones.size();
	// Each key samples all joints, even those that no bone uses, so the larger number counts. The
	// check comes before the keys are allocated.
	const size_t cost = keys * std::max(bones, file.joints.size());
	if (m_nPlacements + cost > MOST_PLACEMENTS)
		return false;
	m_nPlacements += cost;

	const std::vector<int32_t> joints = FindJoints(file);
	Clip &clip = m_Clips.emplace_back(Clip{name, length, bones, keys, std::vector<BonePlacement>(keys * bones)});
	for (size_t key = 0; key < keys; ++key)
	{
		// The last key is taken at the length itself, so that rounding cannot miss the end.
		const float time = key == intervals ? length : length * float(key) / float(intervals);
		PlaceBones(file, joints, stored, time, std::span(clip.placements).subspan(key * bones, bones));
	}
	return true;
}

const Animation *Skeleton::AddClipOf(const GltfFile &file, const char *name, int32_t &lastID)
{
	// The clip gets the asked name, not the stored one, so that the next request finds it here.
	if (file.clips.empty() || file.joints.size() > MOST_JOINTS || !AddClip(file, file.clips[0], name))
		return nullptr;
	return &AddAnimation(&m_Clips.back(), true, lastID);
}

Animation &Skeleton::AddAnimation(const Clip *clip, bool loop, int32_t &lastID)
{
	Animation &animation = m_Animations.emplace_back();
	// Numbers are given in rising order, which keeps m_Animations sorted, as the search by number
	// needs.
	animation.nID = ++lastID;
	animation.pClip = clip;
	animation.bLoop = loop;
	return animation;
}

// ---- Questions

int32_t Skeleton::FindBoneIDByName(std::string_view name) const
{
	const auto bone = std::ranges::find_if(m_Bones, [name](const Bone &each) { return IsSameBone(each.sName, name); });
	return bone == m_Bones.end() ? NO_BONE : int32_t(bone - m_Bones.begin());
}

int32_t Skeleton::FindBoneIDByPartialName(std::string_view text) const
{
	// An empty text finds nothing, for its match is an empty range.
	const auto contains = [text](const Bone &each)
	{ return !std::ranges::search(each.sName, text, IsSameLetter).empty(); };
	const auto bone = std::ranges::find_if(m_Bones, contains);
	return bone == m_Bones.end() ? NO_BONE : int32_t(bone - m_Bones.begin());
}

const Animation *Skeleton::GetSlot(int32_t slot) const
{
	return slot >= 0 && slot < SLOTS ? m_Slots[slot] : nullptr;
}

const Animation *Skeleton::GetFaceSlot(int32_t slot) const
{
	return slot >= 0 && slot < FACE_SLOTS ? m_FaceSlots[slot] : nullptr;
}

const Clip *Skeleton::FindClip(std::string_view name) const
{
	const auto clip = std::ranges::find_if(m_Clips, [name](const Clip &each) { return IsSameText(each.sName, name); });
	return clip == m_Clips.end() ? nullptr : &*clip;
}

Animation *Skeleton::FindAnimation(int32_t id)
{
	const auto animation = std::ranges::lower_bound(m_Animations, id, {}, &Animation::nID);
	return animation != m_Animations.end() && animation->nID == id ? &*animation : nullptr;
}

const Animation *Skeleton::FindAnimation(std::string_view clip) const
{
	const Clip *wanted = FindClip(clip);
	// An unknown clip would match an animation whose clip is missing, both being null; so `wanted`
	// is tested as well. Of several animations with one clip, the first is given.
	const auto animation = std::ranges::find(m_Animations, wanted, &Animation::pClip);
	return wanted && animation != m_Animations.end() ? &*animation : nullptr;
}
