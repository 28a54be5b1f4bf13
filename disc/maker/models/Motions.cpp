/*
 * Reads a text of skeletons, points, poses and clips, then samples the clips for a rig and lists
 * the slots they play in. The constructor hands the statements one by one to Read, which refers
 * back to what was read before, so bones come before the poses that use them, and poses and points
 * before the clips. Apply and Set turn clauses into a KeyPose for poses and clips alike.
 * MakeSkeleton later has Sample solve each clip frame by frame. A refusal does not stop the
 * reading, so the methods must cope with half-read clips.
 */
#include "disc/maker/models/Motions.h"

#include "engine/foundation/KRMath.h"
#include "engine/mesh/animation/Skeleton.h"

#include "disc/maker/models/Gait.h"
#include "disc/maker/models/Posing.h"

#include <algorithm>

namespace
{
constexpr float FRAMES_PER_SECOND = 30; // as the game keeps them, so that it changes nothing
constexpr float LONGEST_CLIP_SECONDS = 60;

float ToSeconds(int32_t frames)
{
	return static_cast<float>(frames) / FRAMES_PER_SECOND;
}

int32_t ToFrames(const Clause &clause, float seconds)
{
	if (seconds <= 0 || seconds > LONGEST_CLIP_SECONDS)
		clause.Refuse("a clip lasts more than 0 seconds and at most 60");
	return static_cast<int32_t>(std::round(std::clamp(seconds * FRAMES_PER_SECOND, 1.0f, 10000.0f)));
}

// The dot product. It is negative when the two lie on opposite sides, and a quaternion and its
// negative are the same rotation.
float GetLikeness(const KRQUATERNION &a, const KRQUATERNION &b)
{
	return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
}

bool IsAlike(KRVECTOR3 a, KRVECTOR3 b)
{
	return Distance(a, b) < 0.002f;
}

bool IsAlike(const KRQUATERNION &a, const KRQUATERNION &b)
{
	// Turns b to the side of a first, or two equal rotations with opposite signs would count as
	// different.
	const float sign = std::copysign(1.0f, GetLikeness(a, b));
	return Distance({a.x, a.y, a.z}, KRVECTOR3{b.x, b.y, b.z} * sign) + std::abs(a.w - b.w * sign) < 0.0002f;
}

// A value that never changes needs one key, and none if it stays at rest.
template <class Value>
void DropNeedlessKeys(GltfKeys<Value> &keys, const Value &rest)
{
	// Each value is compared with the first, not with its neighbour, so a slow drift still keeps
	// its keys. There must be at least one key.
	if (!std::ranges::all_of(keys.values, [&](const Value &value) { return IsAlike(value, keys.values[0]); }))
		return;
	keys.values.resize(IsAlike(keys.values[0], rest) ? 0 : 1);
	keys.times.resize(keys.values.size());
}
} // namespace

Motions::Motions(const std::string &file, const std::string &text)
{
	for (const Statement *statement : m_Description.Read(file, text))
		Read(*statement);
	// These checks wait for the end of the text, since bones and clips follow the skeleton's own
	// statement.
	for (const Rig &rig : m_Rigs)
	{
		if (rig.GetBones().empty())
			rig.GetHeading().Refuse("a skeleton needs bones");
		if (rig.IsFigure())
			CheckFigure(rig);
		else if (std::ranges::any_of(m_Clips, &Clip::isGait))
			rig.GetHeading().Refuse("only a figure has gaits");
	}
}

void Motions::Read(const Statement &statement)
{
	const auto &[word, head, clauses] = statement;
	// From here on names[0] exists, and the readers below take it without asking.
	if (!head.ExpectNames(1, SIZE_MAX))
		return;
	if (word == "skeleton")
		m_Rigs.emplace_back(head);
	else if (m_Rigs.empty())
		head.Refuse(Quoted(word) + " belongs to no skeleton");
	else if (word == "bone")
		m_Rigs.back().AddBone(head);
	else if (word == "left")
		m_Rigs.back().AddLeftBones(head);
	else if (word == "point")
		ReadPoint(head);
	else if (word == "pose")
	{
		KeyPose pose;
		// The pose's own name is names[0], so its parts begin at 1. The clauses that follow have
		// no name of their own and begin at 0.
		Apply(pose, head, 1);
		for (const Clause &more : clauses)
			Apply(pose, more, 0);
		if (!m_Poses.emplace(head.names[0], pose).second)
			head.Refuse("there is a pose " + Quoted(head.names[0]) + " already");
	}
	else if (word == "clip" || word == "face" || word == "gait" || word == "again")
		ReadClip(statement);
	else if (word == "idle")
		ReadIdles(head);
	else
		head.Refuse(Quoted(word) + " is no statement");
}

void Motions::ReadPoint(const Clause &point)
{
	static constexpr std::string_view ORIGINS[] = {"gun", "chest", "neck", "ground"}; // as HandPoint::From
	if (!point.ExpectNames(2, 2) || !point.ExpectNumbers(3, 3))
		return;
	// The index becomes the enumerator: "chest" is found at 1 and cast to the From with the value
	// 1, so both must keep one order.
	const auto origin = std::ranges::find(ORIGINS, point.names[1]);
	if (origin == std::end(ORIGINS))
		point.Refuse("a point is measured from the gun, the chest, the neck or the ground");
	else
		m_Points[point.names[0]] = {static_cast<HandPoint::From>(origin - ORIGINS), point.GetVectorAt(0)};
}

void Motions::ReadClip(const Statement &statement)
{
	const Clause &head = statement.head;
	Clip clip;
	if (statement.word == "gait")
		ReadGait(clip, head);
	else if (statement.word == "again")
		ReadVariant(clip, head);
	else
		ReadKeys(clip, statement);
	// Name, slots and isFace are set after the readers, because ReadVariant overwrites the whole
	// clip with a copy of its original.
	clip.name = head.names[0];
	clip.slots = head.numbers;
	clip.isFace = statement.word == "face";
	// Slots are read as floats, so 2.5 has to be refused here. Those of faces begin at 1, the
	// others at 0.
	for (const float slot : clip.slots)
		if (slot != std::floor(slot) || slot < (clip.isFace ? 1 : 0) ||
		    slot >= (clip.isFace ? Skeleton::FACE_SLOTS : Skeleton::SLOTS))
			head.Refuse("there is no slot " + Decimal(slot));

	// A name may occur once in the text, but a slot once for each kind: a face and another clip
	// may both have slot 3.
	for (const Clip &other : m_Clips)
	{
		if (other.name == clip.name)
			head.Refuse("there is a clip " + Quoted(clip.name) + " already");
		const auto taken = std::ranges::find_first_of(clip.slots, other.slots);
		if (taken != clip.slots.end() && other.isFace == clip.isFace)
			head.Refuse("slot " + Decimal(*taken) + " plays " + Quoted(other.name) + " already");
	}
	// A clip is kept even after a refusal, perhaps without keys, which is why FindClip looks at
	// them.
	m_Clips.push_back(std::move(clip));
}

// A key keeps what it does not name. A loop comes back to its first key by itself.
void Motions::ReadKeys(Clip &clip, const Statement &statement) const
{
	const Clause &head = statement.head;
	KeyPose pose;
	Apply(pose, head, 1);
	for (const Clause &key : statement.clauses)
	{
		if (!key.ExpectNumbers(1, 1))
			return;
		// The first key must be at exactly 0 and each later one after its forerunner: 0, 0.4, 0.4
		// is refused.
		if (clip.times.empty() ? key.numbers[0] != 0 : key.numbers[0] <= clip.times.back())
			key.Refuse("keys begin at 0 and follow each other");
		Apply(pose, key, 0);
		clip.times.push_back(key.numbers[0]);
		clip.keys.push_back(pose);
		// A name such as "!word" is an event at the key's time. Apply passes over it.
		for (const std::string &name : key.names)
			if (name.starts_with('!'))
				clip.events.push_back({key.numbers[0], name.substr(1)});
	}
	// Without keys the head's pose is held throughout. Its last key is then at 0, so the clip
	// needs a loop setting to have a length.
	if (clip.keys.empty())
	{
		clip.times.push_back(0);
		clip.keys.push_back(pose);
	}

	clip.loops = head.Find("loop") != nullptr;
	clip.straight = head.Has("straight");
	clip.velocity = head.GetVector("move") / UNITS_PER_CM;
	clip.frames = ToFrames(head, head.GetNumber("loop", clip.times.back()));
	if (clip.loops)
	{
		if (head.GetNumber("loop") <= clip.times.back())
			head.Refuse("a loop ends after its last key");
		// The closing key lies on the rounded length, so that the last sampled frame meets it: a
		// loop of 0.99 seconds has 30 frames and closes at 1.
		clip.times.push_back(ToSeconds(clip.frames));
		clip.keys.push_back(clip.keys.front());
	}
}

void Motions::ReadGait(Clip &clip, const Clause &gait) const
{
	// A gait keeps a single key, which holds its settings. Sample works out the steps for each
	// frame from it.
	KeyPose &pose = clip.keys.emplace_back();
	Apply(pose, gait, 1);
	if (pose.GetNumber("speed") <= 0 || pose.GetNumber("duty") <= 0 || pose.GetNumber("duty") >= 1)
		gait.Refuse("a gait needs a speed, and a duty between 0 and 1");
	clip.times = {0};
	clip.isGait = clip.loops = true;
	clip.frames = ToFrames(gait, gait.GetNumber("loop"));
	clip.velocity = GetGaitVelocity(pose);
	// The share is one of the loop's rounded length: 0.5 of 30 frames would be 0.5 seconds.
	for (float share : FOOTFALLS)
		clip.events.push_back({share * ToSeconds(clip.frames), "foot(" + Decimal(pose.GetNumber("loud")) + ")"});
}

// Another clip, with something changed in every key, or played backwards.
void Motions::ReadVariant(Clip &clip, const Clause &variant) const
{
	const std::string *name = variant.Find("of");
	const Clip *original = FindClip(variant, name ? *name : "");
	if (!original)
		return;
	// Length, looping, events and velocity come along with the copy. It is made before ReadClip
	// adds to m_Clips, which could move the original.
	clip = *original;
	for (KeyPose &key : clip.keys)
		Apply(key, variant, 1);
	if (!variant.Has("backwards"))
		return;
	// Reversing the lists and subtracting from the end keeps the times rising: 0, 0.4, 1 become 0,
	// 0.6, 1. Events are mirrored with the keys, and the movement changes its sign.
	const float end = clip.times.back();
	std::ranges::reverse(clip.keys);
	std::ranges::reverse(clip.times);
	std::ranges::reverse(clip.events);
	for (float &time : clip.times)
		time = end - time;
	for (Event &event : clip.events)
		event.time = end - event.time;
	clip.velocity = -clip.velocity;
}

void Motions::ReadIdles(const Clause &idles)
{
	if (!idles.ExpectNumbers(1, 1))
		return;
	// These two words name no clip, and WriteSlotList leaves them without the rig's prefix.
	for (const std::string &name : idles.names)
		if (name != "base" && name != "transition")
			FindClip(idles, name);
	m_Idles.push_back(&idles);
}

// First the poses that the clause names, then its own settings.
void Motions::Apply(KeyPose &pose, const Clause &clause, size_t firstName) const
{
	for (size_t i = firstName; i < clause.names.size(); ++i)
	{
		const std::string &name = clause.names[i];
		// Events and the words "straight" and "backwards" are read by the clip readers. They are
		// let through here so that a misspelt pose is still refused.
		if (const auto named = m_Poses.find(name); named != m_Poses.end())
			pose.Overlay(named->second);
		else if (!name.starts_with('!') && name != "straight" && name != "backwards")
			clause.Refuse("there is no pose " + Quoted(name));
	}
	for (const Setting &setting : clause.settings)
		if (setting.key != "loop" && setting.key != "move" && setting.key != "of")
			Set(pose, clause, setting);
}

void Motions::Set(KeyPose &pose, const Clause &clause, const Setting &setting) const
{
	const auto &[key, value] = setting;
	if (key == "R" || key == "L")
	{
		// A point's name, with an offset after a plus sign if wanted. Numbers left out of the
		// offset count as 0.
		const std::vector<std::string_view> terms = SplitList(value, '+');
		const auto point = m_Points.find(terms[0]);
		std::vector<float> offset = clause.ToNumbers(terms.size() > 1 ? terms[1] : "0");
		// Index 0 of hands is the right one and 1 the left, as PoseArm reads them.
		offset.resize(3);
		if (point == m_Points.end())
			clause.Refuse("there is no point " + Quoted(terms[0]));
		else
			pose.hands[key == "L"] = {point->second.from,
			                          point->second.offset + KRVECTOR3{offset[0], offset[1], offset[2]}};
		return;
	}

	// "hips+" adds to what the pose has for "hips" so far, while "hips" replaces it. Add itself
	// only adds, hence the erase.
	const bool adds = key.ends_with('+');
	const std::string channel = key.substr(0, key.size() - adds);
	if (!IsChannel(channel))
		clause.Refuse(Quoted(channel) + " cannot be posed");
	if (!adds)
		pose.channels.erase(channel);
	const std::vector<float> n = clause.GetNumbers(key, {0, 0, 0, 0, 0, 0});
	pose.Add(channel, {n[0], n[1], n[2]}, {n[3], n[4], n[5]});
}

bool Motions::IsChannel(std::string_view name) const
{
	const auto has = [&](const Rig &rig)
	{
		const int32_t bone = rig.Find(name);
		if (!rig.IsFigure())
			return bone >= 0;
		// The other bones of a figure are placed by the solver and cannot be posed by name.
		return IsFigureChannel(name) || IsGaitChannel(name) || (bone >= 0 && rig.GetBones()[bone].half == "face");
	};
	return std::ranges::any_of(m_Rigs, has);
}

// Finds clips that were read earlier, so a clip cannot refer to itself or to a later one. The
// pointer holds until m_Clips grows.
const Motions::Clip *Motions::FindClip(const Clause &asker, std::string_view name) const
{
	const auto found = std::ranges::find(m_Clips, name, &Clip::name);
	if (found != m_Clips.end() && !found->keys.empty())
		return &*found;
	asker.Refuse("there is no clip " + Quoted(name) + " above");
	return nullptr;
}

Moves Motions::Strike(const Rig &rig, std::string_view pose) const
{
	const auto found = m_Poses.find(pose);
	return found == m_Poses.end() ? Moves(rig.GetBones().size()) : Solve(rig, Moment(found->second));
}

GltfClip Motions::Sample(const Rig &rig, const Clip &clip)
{
	const std::vector<GltfJoint> rest = rig.GetJoints(Moves(rig.GetBones().size()));
	GltfClip sampled = {rig.AddPrefix(clip.name), std::vector<GltfTrack>(rest.size())};
	// Both ends are included: 30 frames give 31 samples, and in a loop the last repeats the first
	// pose.
	for (int32_t frame = 0; frame <= clip.frames; ++frame)
	{
		const float time = ToSeconds(frame);
		KeyPose stepping;
		// LayStepsOver writes into the pose it gets, so each frame starts from a fresh copy of the
		// gait's settings.
		if (clip.isGait)
			LayStepsOver(stepping = clip.keys[0], rig, ToSeconds(clip.frames), time);
		const Moment moment = clip.isGait ? Moment(stepping) : Moment(clip.keys, Ease(clip.times, time, clip.straight));
		const std::vector<GltfJoint> joints = rig.GetJoints(Solve(rig, moment));
		for (size_t i = 0; i < joints.size(); ++i)
		{
			auto &[joint, positions, rotations] = sampled.tracks[i];
			KRQUATERNION rotation = joints[i].rotation;
			// Of the two signs for one rotation takes the one nearer to the previous key, so that
			// blending between them goes the short way.
			if (frame > 0 && GetLikeness(rotation, rotations.values.back()) < 0)
				rotation = {-rotation.x, -rotation.y, -rotation.z, -rotation.w};
			joint = static_cast<int32_t>(i);
			positions.times.push_back(time);
			positions.values.push_back(joints[i].position);
			rotations.times.push_back(time);
			rotations.values.push_back(rotation);
		}
	}

	for (GltfTrack &track : sampled.tracks)
	{
		if (track.joint > 0) // the root's keys tell the clip's length
			DropNeedlessKeys(track.positions, rest[track.joint].position);
		DropNeedlessKeys(track.rotations, rest[track.joint].rotation);
	}
	return sampled;
}

GltfFile Motions::MakeSkeleton(const Rig &rig) const
{
	GltfFile file;
	file.joints = rig.GetJoints(Moves(rig.GetBones().size()));
	for (const Clip &clip : m_Clips)
		file.clips.push_back(Sample(rig, clip));
	return file;
}

std::string Motions::WriteSlotList(const Rig &rig) const
{
	// The order of the pair puts faces after the rest and sorts slots by number, not as text. A
	// clip with several slots gets a line for each, and one without slots gets none.
	std::map<std::pair<bool, float>, std::string> lines;
	for (const Clip &clip : m_Clips)
	{
		std::string line = rig.AddPrefix(clip.name);
		if (!clip.isFace)
			line += clip.loops ? " loop" : " once";
		// The axes come from the rig's heading, so the velocity is converted anew for each rig.
		// Clips that stay in place get no move.
		if (const KRVECTOR3 move = TransformDirection(clip.velocity, GetGameAxes(rig.GetHeading())); Length(move) > 0)
			line += " move " + Decimal(move.x) + " " + Decimal(move.y) + " " + Decimal(move.z);
		for (const Event &event : clip.events)
			line += " " + Decimal(event.time) + " " + event.word;
		for (float slot : clip.slots)
			lines[{clip.isFace, slot}] = (clip.isFace ? "face " : "") + Decimal(slot) + " " + line + "\n";
	}

	std::string text = "# slot, clip, once or loop, speed in units a second, events: seconds and command word\n";
	for (const auto &[slot, line] : lines)
		text += line;
	for (const Clause *idles : m_Idles)
	{
		text += "idle " + Decimal(idles->numbers[0]);
		for (const std::string &name : idles->names)
			text += " " + (name == "base" || name == "transition" ? name : rig.AddPrefix(name));
		text += "\n";
	}
	return text;
}
