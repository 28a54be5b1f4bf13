/*
 * Builds a skeleton from the clauses of a description and turns it into what the game loads:
 * joints placed relative to their parents, and a text list of bones. Bones lie in one array and
 * refer to their parent by index, so a parent must be added before its children, and right bones
 * before the left ones that copy them. Rest placements stay in the description's centimetres and
 * axes until the joints are made.
 */
#include "disc/maker/models/Rig.h"

#include "engine/foundation/KRMath.h"

#include <algorithm>
#include <cstdio>

namespace
{
constexpr KRVECTOR3 RIG_FORWARD = {0, 1, 0};

// Normalizing the rows takes out UNITS_PER_CM, which a joint's rotation cannot hold. The position
// keeps its scale.
KRMATRIX WithoutScale(const KRMATRIX &m)
{
	return MatrixFromRows(Normalized(m.GetRow(0)), Normalized(m.GetRow(1)), Normalized(m.GetRow(2)), m.GetPos());
}

KRVECTOR3 Mirrored(KRVECTOR3 v)
{
	return {-v.x, v.y, v.z};
}
} // namespace

// The rows are where the description's x, y and z go. With "weapon", a point 10 cm ahead of the
// palm, (0, 10, 0), lands at 4 + 2.4 = 6.4 units along X from the wrist.
KRMATRIX GetGameAxes(const Clause &heading)
{
	constexpr float SIZE = UNITS_PER_CM;
	const std::string *axes = heading.Find("axes");
	if (axes && *axes == "weapon")
		return MatrixFromRows({0, -SIZE, 0}, {SIZE, 0, 0}, {0, 0, SIZE}, {WRIST_TO_PALM_CM * SIZE, 0, 0});
	if (axes && *axes == "vehicle")
		return MatrixFromRows({0, -SIZE, 0}, {SIZE, 0, 0}, {0, 0, SIZE});
	if (axes)
		heading.Refuse("there are no axes " + Quoted(*axes));
	return MatrixFromRows({-SIZE, 0, 0}, {0, -SIZE, 0}, {0, 0, SIZE});
}

// Keeps a pointer to the heading, so that clause must outlive the rig.
Rig::Rig(const Clause &heading) : m_pHeading(&heading), m_GameAxes(GetGameAxes(heading))
{
	heading.ExpectSettings({"prefix", "axes"});
}

void Rig::CheckRoomFor(const std::string &bone, const Clause &clause) const
{
	if (Find(bone) >= 0)
		clause.Refuse("there is a bone " + Quoted(bone) + " already");
	if (!m_Bones.empty() && m_Bones.back().half == "ground")
		clause.Refuse("the ground is the last bone");
}

void Rig::AddBone(const Clause &clause)
{
	if (!clause.ExpectNames(1, 2) || !clause.ExpectNumbers(3, 3) ||
	    !clause.ExpectSettings({"in", "along", "up", "towards", "box", "bend", "head"}))
		return;
	Bone bone;
	bone.name = clause.names[0];
	bone.half = clause.names.size() > 1 ? clause.names[1] : "legs";
	if (bone.half != "legs" && bone.half != "torso" && bone.half != "face" && bone.half != "ground")
		clause.Refuse("a bone belongs to the legs, the torso, the face or the ground");
	CheckRoomFor(bone.name, clause);

	const std::string *parent = clause.Find("in");
	// Without "in", a bone hangs on the one before it. The first gets 0 - 1 = -1 and is a root, as
	// is the ground.
	bone.parent = parent ? Find(*parent) : bone.half == "ground" ? -1 : static_cast<int32_t>(m_Bones.size()) - 1;
	if (parent && bone.parent < 0)
		clause.Refuse("there is no bone " + Quoted(*parent) + " above");

	// Undoes the turn that GetJoints applies, so that a bone without its own axes has no rotation
	// in the game at rest.
	bone.rest = Inverse(WithoutScale(m_GameAxes));
	bone.hasOwnAxes = clause.Find("along") != nullptr;
	if (bone.hasOwnAxes)
	{
		const KRVECTOR3 x = Normalized(clause.GetVector("along"));
		// Without "up", this is forward less its part along x: x = (1, 0, 0) gives y = (0, 1, 0).
		// It vanishes if x itself points forward.
		const KRVECTOR3 y = Normalized(Cross(clause.Find("up") ? clause.GetVector("up") : Cross(x, RIG_FORWARD), x));
		if (y == KRVECTOR3{})
			clause.Refuse("a bone along y needs an \"up\" that is across it");
		bone.rest = MatrixFromRows(x, y, Cross(x, y));
	}
	bone.rest.SetPos(clause.GetVectorAt(0));
	if (clause.Find("towards"))
		bone.towards = clause.GetVector("towards");
	if (clause.Find("box"))
		bone.box = clause.GetNumbers("box", {0, 0, 0, 0, 0});
	bone.bend = clause.GetNumber("bend");
	bone.head = clause.GetNumber("head");
	m_Bones.push_back(bone);
}

void Rig::AddLeftBones(const Clause &names)
{
	for (const std::string &name : names.names)
	{
		const int32_t right = Find("r_" + name);
		if (right < 0 || m_Bones[right].parent < 0)
		{
			names.Refuse("there is no bone " + Quoted("r_" + name) + " to mirror");
			return;
		}
		Bone bone = m_Bones[right];
		bone.name[0] = 'l';
		CheckRoomFor(bone.name, names);
		if (const std::string &parent = m_Bones[bone.parent].name; parent.starts_with("r_"))
			bone.parent = Find(parent.substr(2), true);
		if (bone.parent < 0)
			names.Refuse("the parent of " + Quoted(name) + " must be mirrored before it");
		// Mirroring all three axes would make a left-handed matrix, which no quaternion can hold,
		// so z is computed anew: x = (1, 0, 0) and y = (0, 1, 0) become (-1, 0, 0) and (0, 1, 0),
		// with z = (0, 0, -1).
		const KRVECTOR3 x = Mirrored(bone.rest.GetRow(0)), y = Mirrored(bone.rest.GetRow(1));
		const KRVECTOR3 joint = Mirrored(bone.rest.GetPos());
		if (bone.hasOwnAxes)
			bone.rest = MatrixFromRows(x, y, Cross(x, y));
		bone.rest.SetPos(joint);
		m_Bones.push_back(bone);
	}
}

std::string Rig::AddPrefix(std::string_view name) const
{
	const std::string *prefix = m_pHeading->Find("prefix");
	return (prefix ? *prefix : "") + std::string(name);
}

int32_t Rig::Find(std::string_view name) const
{
	const auto found = std::ranges::find(m_Bones, name, &Bone::name);
	return found == m_Bones.end() ? -1 : static_cast<int32_t>(found - m_Bones.begin());
}

int32_t Rig::Find(std::string_view name, bool left) const
{
	const int32_t paired = Find((left ? "l_" : "r_") + std::string(name));
	return paired >= 0 ? paired : Find(name);
}

std::vector<GltfJoint> Rig::GetJoints(const Moves &moves, bool withGround) const
{
	std::vector<GltfJoint> joints;
	std::vector<KRMATRIX> inGame;
	for (const Bone &bone : m_Bones)
	{
		const bool isGround = bone.half == "ground";
		if (isGround && !withGround)
			break;
		// There must be a move for each bone, in the bones' order. Parents come first, so the
		// parent's entry in inGame is filled by now.
		const KRMATRIX &placement = inGame.emplace_back(WithoutScale(bone.rest * moves[joints.size()] * m_GameAxes));
		const KRMATRIX local = bone.parent < 0 ? placement : placement * Inverse(inGame[bone.parent]);
		GltfJoint &joint = joints.emplace_back();
		joint.name = isGround ? bone.name : AddPrefix(bone.name);
		joint.parent = bone.parent;
		joint.position = local.GetPos();
		QuatRotationMatrix(&joint.rotation, &local);
		QuatNormalize(&joint.rotation);
	}
	return joints;
}

std::string Rig::WriteBoneList() const
{
	std::string text = "# number, joint, half, then the hit box's half sizes and centre in the bone's axes\n";
	int32_t number = 0;
	for (const Bone &bone : m_Bones)
	{
		text += "bone " + std::to_string(number++) + " " + (bone.half == "ground" ? bone.name : AddPrefix(bone.name)) +
		        " " + bone.half;
		// A box of -2, 10, 6, 8, 1 has half sizes 6, 3, 4 and its centre at 4, 1, 0, written as
		// 2.4 1.2 1.6 1.6 0.4 0.
		if (const std::vector<float> &box = bone.box; !box.empty())
			for (float cm : {(box[1] - box[0]) / 2, box[2] / 2, box[3] / 2, (box[0] + box[1]) / 2, box[4], 0.0f})
				text += " " + Decimal(cm * UNITS_PER_CM);
		if (bone.bend != 0)
			text += " bend " + Decimal(bone.bend);
		if (bone.head != 0)
			text += " head " + Decimal(bone.head);
		text += "\n";
	}
	return text;
}

std::string Decimal(float value)
{
	char text[32];
	// Adding 0.0 turns a negative zero into a plain one, so -0.0002 is written as "0" and not
	// "-0".
	std::snprintf(text, sizeof text, "%g", std::round(value * 1000) / 1000 + 0.0);
	return text;
}
