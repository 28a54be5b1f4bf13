/*
 * Reads the two texts that go with a model: one becomes numbered bones that are then linked to
 * their parents, the other fills the animation slots, the faces and the idle groups. ReadLines
 * hands both texts, line by line, to a reader of single lines, and the first line that fails ends
 * the reading. Within a line a number out of range only raises a complaint and the reading goes
 * on; EndsWell, at the end of the line, turns any complaint into failure.
 */
#include "engine/files/GltfFile.h"
#include "engine/files/TextReader.h"
#include "engine/foundation/Complaint.h"
#include "engine/mesh/animation/Skeleton.h"

#include <algorithm>

namespace
{

constexpr float LARGEST_MEASURE = 10000; // of a hit box in units, and of a speed in units a second
constexpr int32_t FIRST_STANCE = 1, LAST_STANCE = 3;

// Gives the number back even when it is out of range, so callers need no branch of their own; the
// complaint makes EndsWell fail the line.
float ReadNumber(TextReader &text, float least, float most)
{
	const float number = text.Number();
	if (number < least || number > most)
		text.Complain("a number is out of range");
	return number;
}

KRVECTOR3 ReadVector(TextReader &text, float least)
{
	return {ReadNumber(text, least, LARGEST_MEASURE), ReadNumber(text, least, LARGEST_MEASURE),
	        ReadNumber(text, least, LARGEST_MEASURE)};
}

bool EndsWell(TextReader &text)
{
	if (!text.AtEnd())
		text.Complain("\"" + std::string(text.PeekWord()) + "\" means nothing here");
	return !text.HasComplained();
}

// What is left of a cut text may read well. So one that says "begin" must reach its "end".
template <class ReadLine>
bool ReadLines(TextReader &text, ReadLine readLine)
{
	bool isEndDue = false;
	while (text.NextLine())
	{
		if (text.TakeWord("begin"))
			isEndDue = true;
		else if (text.TakeWord("end"))
			isEndDue = false;
		else if (!readLine())
			return false;
	}
	return !isEndDue || text.Complain("the text is cut off before its \"end\"");
}

void ReadEvents(TextReader &text, Animation &animation)
{
	while (text.IsNumberNext())
	{
		const float time = ReadNumber(text, 0, LARGEST_MEASURE);
		const std::string command(text.Word());
		// "step" and "step(1)" are whole commands, "step(1" is not.
		if (command.empty() || (command.find('(') != std::string::npos && command.back() != ')'))
			text.Complain("an event has no whole command");
		animation.events.push_back({time, command});
	}
	// Sorted first: those beyond the end of the clip, which all come at its end, keep their order.
	std::ranges::stable_sort(animation.events, {}, &AnimationEvent::fTime);
	// In a clip of 2 seconds, events at 5 and 3 are sorted to 3 and 5, then both moved to 2, with
	// the one from 3 still first. Moved before sorting, they would tie and stay as written.
	for (AnimationEvent &event : animation.events)
		event.fTime = std::min(event.fTime, animation.GetLength());
}

} // namespace

// ---- The "cob"

bool Skeleton::ReadBones(TextReader &text, const GltfFile &file)
{
	if (!ReadLines(text, [&] { return ReadBone(text, file); }))
		return false;
	if (m_Bones.empty() || m_nGroundBone == 0)
		return text.Complain("bone 0 must be a joint");

	const std::vector<int32_t> joints = FindJoints(file);
	for (size_t bone = 0; bone < m_Bones.size(); ++bone)
	{
		int32_t &parent = m_Bones[bone].nParent;
		// Climbs from the bone's joint through the file's joints to the nearest one that is a bone
		// too, passing over those the text leaves out. If bone 1 is joint 7, which hangs from the
		// unlisted joint 6, and that from joint 4, which is bone 0, then bone 1 gets parent 0.
		for (int32_t joint = joints[bone]; parent == NO_BONE && joint != NO_BONE;)
		{
			joint = file.joints[joint].parent;
			// A bone without a joint can stand in `joints` as NO_BONE. A match with that entry
			// must not count, or it would become the parent of a root.
			if (const auto above = std::ranges::find(joints, joint); joint != NO_BONE && above != joints.end())
				parent = int32_t(above - joints.begin());
		}
		if (parent > int32_t(bone))
			return Complain(text.GetFileName(), m_Bones[bone].sName + " stands before its parent");
	}
	return true;
}

// bone NUMBER NAME legs|torso|face|ground [HALF SIZES, CENTRE] [bend SHARE] [head SHARE]
bool Skeleton::ReadBone(TextReader &text, const GltfFile &file)
{
	// The number must be the index that the bone is about to get, so a line left out or swapped is
	// noticed.
	const int32_t number = int32_t(m_Bones.size());
	if (!text.TakeWord("bone") || text.Integer(-1) != number)
		return text.Complain("\"bone " + std::to_string(number) + "\" is due");
	Bone bone;
	bone.sName = text.Word();
	if (FindBoneIDByName(bone.sName) != NO_BONE)
		return text.Complain("there is a bone of this name already");

	// The ground bone needs no joint in the file, and only the first one is taken: for a second,
	// "ground" is no longer a known word.
	if (m_nGroundBone == NO_BONE && text.TakeWord("ground"))
		m_nGroundBone = number;
	else if (FindJoint(file, bone.sName) == NO_BONE)
		return text.Complain("the skeleton has no joint of this name");
	else if (text.TakeWord("torso"))
		bone.nPart = BODY_UPPER;
	else if (text.TakeWord("face"))
		bone.nPart = BODY_FACE;
	else if (!text.TakeWord("legs"))
		return text.Complain("a bone is of the legs, the torso or the face, or the one on the ground");

	if (text.IsNumberNext())
	{
		bone.vHalfSize = ReadVector(text, 0);
		bone.vCenter = ReadVector(text, -LARGEST_MEASURE);
	}
	if (text.TakeWord("bend"))
		bone.fBendShare = ReadNumber(text, 0, 1);
	if (text.TakeWord("head"))
		bone.fHeadShare = ReadNumber(text, 0, 1);
	m_Bones.push_back(bone);
	return EndsWell(text);
}

// ---- The "seq"

bool Skeleton::ReadSlots(TextReader &text, int32_t &lastID)
{
	const auto readLine = [&]
	{
		if (text.TakeWord("face"))
			ReadFace(text, lastID);
		else if (text.TakeWord("idle"))
			ReadWaitIdleGroup(text, lastID);
		else
			ReadSlot(text, lastID);
		return EndsWell(text);
	};
	return ReadLines(text, readLine);
}

// SLOT CLIP once|loop [move X Y Z] [SECONDS COMMAND]...
void Skeleton::ReadSlot(TextReader &text, int32_t &lastID)
{
	const int32_t slot = text.Integer(-1);
	const Clip *clip = FindClip(text.Word());
	const bool loop = text.TakeWord("loop");
	if (slot < 0 || slot >= SLOTS || m_Slots[slot])
		text.Complain("the slot is out of range or taken");
	else if (!loop && !text.TakeWord("once"))
		text.Complain("a clip is played \"once\" or in a \"loop\"");
	// Returns before a bad slot can be used as an index below, and before an animation is made for
	// it.
	if (text.HasComplained())
		return;

	Animation &animation = AddAnimation(clip, loop, lastID);
	animation.nSlot = slot;
	if (text.TakeWord("move"))
		animation.vVelocity = ReadVector(text, -LARGEST_MEASURE);
	ReadEvents(text, animation);
	m_Slots[slot] = &animation;
}

// face SLOT CLIP
void Skeleton::ReadFace(TextReader &text, int32_t &lastID)
{
	const int32_t slot = text.Integer(-1);
	if (slot < 1 || slot >= FACE_SLOTS || m_FaceSlots[slot] || text.AtEnd())
		text.Complain("a face needs a free slot from 1 to 10, and a clip");
	else
		m_FaceSlots[slot] = &AddAnimation(FindClip(text.Word()), true, lastID);
}

// idle STANCE base CLIP... [transition CLIP...]
void Skeleton::ReadWaitIdleGroup(TextReader &text, int32_t &lastID)
{
	WaitIdleGroup &group = m_WaitIdleGroups.emplace_back();
	group.nStance = text.Integer();
	// The bases end at the word "transition" or with the line. Each mention makes an animation of
	// its own, even when a clip is named twice.
	if (text.TakeWord("base"))
		while (!text.AtEnd() && text.PeekWord() != "transition")
			group.bases.push_back(&AddAnimation(FindClip(text.Word()), false, lastID));
	if (text.TakeWord("transition"))
		while (!text.AtEnd())
			group.transitions.push_back(&AddAnimation(FindClip(text.Word()), false, lastID));
	if (group.nStance < FIRST_STANCE || group.nStance > LAST_STANCE || group.bases.empty())
		text.Complain("an idle needs a stance from 1 to 3, and a base clip");
}
