#include "engine/physics/RagDoll.h"

#include "engine/collision/CharacterOBB.h"
#include "engine/foundation/KRMath.h"
#include "engine/mesh/CharacterBody.h"
#include "engine/mesh/animation/SimpleBone.h"
#include "engine/scene/BoneNode.h"

#include <algorithm>
#include <utility>

namespace
{
// The same about every axis: the true inertia of a thin limb about its length makes its joints flutter.
constexpr float GYRATION_RADIUS = 6;
constexpr float LIMP_SECONDS = 1.5f, STIFFENING_SECONDS = 2;
constexpr float LIMP_DRAG = 0.05f, STIFF_DRAG = 1; // rates of decay, a second
constexpr float LIMP_SPIN_DRAG = 1.5f, STIFF_SPIN_DRAG = 12;
constexpr float MOST_GAIN = 500, MOST_LIMB_GAIN = 150; // units a second from one push; more would tear the joints
constexpr float WATCH_SECONDS = 0.5f;                  // between two looks at whether he still moves
constexpr float LONGEST_SECONDS = 10;                  // for one who falls out of the world
constexpr float CREEP_DISTANCE = 0.4f; // that does not count as moving, for each second that he has lain

// The figure faces -Y. Directions are those of the rest pose, with X counted outwards from his middle.
struct PartPlan
{
	int32_t bone, parent; // the parent is a part
	float mass;
	bool hinged;
	KRVECTOR3 direction; // the middle of a cone; for a hinge, where the limb's end goes when it bends
	float swing, twist;  // degrees
};

enum Part
{
	PELVIS,
	CHEST,
	HEAD,
	RIGHT_THIGH,
	RIGHT_CALF,
	LEFT_THIGH,
	LEFT_CALF,
	RIGHT_ARM,
	RIGHT_FOREARM,
	LEFT_ARM,
	LEFT_FOREARM
};

constexpr PartPlan PLANS[RagDoll::PARTS] = {
    {BONE_PELVIS, -1, 16, false, {}, 0, 0},
    {BONE_CHEST, PELVIS, 20, false, {0, -0.2f, 1}, 25, 25},
    {BONE_HEAD, CHEST, 6, false, {0, -0.1f, 1}, 35, 50},
    {BONE_R_THIGH, PELVIS, 8, false, {0.15f, -0.6f, -1}, 45, 25},
    {BONE_R_CALF, RIGHT_THIGH, 6, true, {0, 1, 0}, 120, 0},
    {BONE_L_THIGH, PELVIS, 8, false, {0.15f, -0.6f, -1}, 45, 25},
    {BONE_L_CALF, LEFT_THIGH, 6, true, {0, 1, 0}, 120, 0},
    {BONE_R_ARM, CHEST, 3, false, {1, -0.5f, -0.5f}, 80, 60},
    {BONE_R_FOREARM, RIGHT_ARM, 3, true, {0, -1, 0}, 130, 0},
    {BONE_L_ARM, CHEST, 3, false, {1, -0.5f, -0.5f}, 80, 60},
    {BONE_L_FOREARM, LEFT_ARM, 3, true, {0, -1, 0}, 130, 0},
};

KRVECTOR3 NoLongerThan(KRVECTOR3 vector, float length)
{
	return Normalized(vector) * std::min(Length(vector), length);
}

float AngleBetween(KRVECTOR3 a, KRVECTOR3 b)
{
	return Vec3Angle(a, b);
}

// The capsule along a box's longest side.
std::array<SphereBVol, 2> CapsuleIn(const CharacterOBB::HitBox &box, const KRMATRIX &placement)
{
	const KRVECTOR3 half = box.halfSize;
	const float longest = std::max({half.x, half.y, half.z}), radius = (half.x + half.y + half.z - longest) / 2;
	const KRVECTOR3 axis = longest == half.x   ? KRVECTOR3{1, 0, 0}
	                       : longest == half.y ? KRVECTOR3{0, 1, 0}
	                                           : KRVECTOR3{0, 0, 1};
	const KRVECTOR3 reach = axis * (longest - radius);
	return {{{TransformPoint(box.center - reach, placement), radius},
	         {TransformPoint(box.center + reach, placement), radius}}};
}
} // namespace

bool RagDoll::Suits(std::span<const SimpleBone> bones, const CharacterOBB &boxes)
{
	return std::ranges::all_of(PLANS, [&](const PartPlan &plan)
	                           { return plan.bone < std::ssize(bones) && boxes.FindBox(plan.bone); });
}

RagDoll::RagDoll(DynamicsWorld &world, BoneNode &node, std::span<const SimpleBone> bones, const CharacterOBB &boxes,
                 KRVECTOR3 velocity)
{
	for (int32_t bone = 0; bone < std::ssize(bones); ++bone)
	{
		int32_t part = std::ranges::find(PLANS, bone, &PartPlan::bone) - PLANS;
		if (part == PARTS)
			part = bones[bone].parent < 0 ? NO_PART : m_aFollowers[bones[bone].parent].part;
		m_aFollowers.push_back(
		    {part, part == NO_PART ? KRMATRIX{} : bones[bone].matrix * Inverse(bones[PLANS[part].bone].matrix)});
	}
	for (int32_t part = 0; part < PARTS; ++part)
	{
		const KRMATRIX placement = bones[PLANS[part].bone].matrix * node.GetTransform();
		Body &body =
		    *(m_aBodies[part] = std::make_unique<Body>(world, &node, Body::LIMB, ShapeOf(part, boxes), placement));
		m_aStates[part].mass = PLANS[part].mass;
		body.SetGravity(WORLD_UP * -GRAVITY);
		UpdateBody(part);
		body.SetVelocity(velocity);
		if (part != PELVIS)
			Join(part, bones, node.GetTransform());
	}
}

// Around the hit boxes of all the bones that it carries, so that feet and hands stay out of the ground too.
BodyShape RagDoll::ShapeOf(int32_t part, const CharacterOBB &boxes) const
{
	BodyShape shape;
	for (const CharacterOBB::HitBox &box : boxes.GetBoxes())
		if (m_aFollowers[box.bone].part == part)
			for (const SphereBVol &sphere : CapsuleIn(box, m_aFollowers[box.bone].offset))
				shape.spheres.push_back(sphere);
	return shape;
}

// Every joint starts within its limits, however the animation has bent it: a doll that had to be forced would jump.
void RagDoll::Join(int32_t part, std::span<const SimpleBone> bones, const KRMATRIX &world)
{
	const PartPlan &plan = PLANS[part];
	Body &parent = *m_aBodies[plan.parent], &body = *m_aBodies[part];
	const SimpleBone &bone = bones[plan.bone], &parentBone = bones[PLANS[plan.parent].bone];
	const KRVECTOR3 pivot = body.GetPlacement().GetPos();
	const KRVECTOR3 outwards{std::copysign(1.0f, bone.rest.GetPos().x) * plan.direction.x, plan.direction.y,
	                         plan.direction.z};
	const KRVECTOR3 direction =
	    Normalized(TransformDirection(outwards, Inverse(parentBone.rest) * parentBone.matrix * world));

	// A limb points at the bone that follows it, or without one at its own middle.
	const auto next = std::ranges::find(bones, plan.bone, &SimpleBone::parent);
	const bool isLimb = part != HEAD && next != bones.end();
	const KRVECTOR3 limb =
	    Normalized((isLimb ? TransformPoint(next->matrix.GetPos(), world) : body.GetCenter()) - pivot);
	if (!plan.hinged)
	{
		const float swing = std::max(Radians(plan.swing), AngleBetween(limb, direction));
		m_aJoints.push_back(
		    std::make_unique<Joint>(parent, body, Joint::Cone{pivot, limb, direction, swing, Radians(plan.twist)}));
		return;
	}

	// A knee or an elbow that is bent shows its axis; a straight one has that of the rest pose.
	constexpr float CLEARLY_BENT = Radians(15);
	const KRVECTOR3 upper = Normalized(pivot - parent.GetPlacement().GetPos());
	const float bend = AngleBetween(upper, limb);
	const KRVECTOR3 axis = Normalized(Cross(upper, bend > CLEARLY_BENT ? limb : direction));
	const Joint::Hinge hinge{pivot, axis, -bend, std::max(Radians(plan.swing) - bend, 0.0f)};
	m_aJoints.push_back(std::make_unique<Joint>(parent, body, hinge));
}

void RagDoll::SetActive(bool active)
{
	for (const auto &body : m_aBodies)
		body->SetEnabled(active);
	for (const auto &joint : m_aJoints)
		joint->SetEnabled(active);
}

void RagDoll::UpdateBody(int32_t part)
{
	Body &body = *m_aBodies[part];
	if (const float mass = m_aStates[part].mass; mass > 0 && mass != body.GetMass())
		body.SetMass(mass, KRVECTOR3{1, 1, 1} * (mass * Square(GYRATION_RADIUS)));

	// Once he has had the time to fall he stiffens, as flesh swallows what a chain of bodies would keep swinging with.
	const float stiffness = std::clamp((m_fSeconds - LIMP_SECONDS) / STIFFENING_SECONDS, 0.0f, 1.0f);
	const auto damping = [stiffness](float limp, float stiff) { return 1 - std::exp(-Lerp(limp, stiff, stiffness)); };
	body.SetDamping(damping(LIMP_DRAG, STIFF_DRAG), damping(LIMP_SPIN_DRAG, STIFF_SPIN_DRAG));
}

// Places tell of rest, not speeds: a limb pressed between two others trembles without getting anywhere.
bool RagDoll::Refresh(float seconds)
{
	m_fSeconds += seconds;
	for (int32_t part = 0; part < PARTS; ++part)
		UpdateBody(part);
	if (m_fSeconds < m_fLastLook + WATCH_SECONDS)
		return false;

	m_fLastLook = m_fSeconds;
	float farthest = 0;
	for (int32_t part = 0; part < PARTS; ++part)
	{
		const KRVECTOR3 center = m_aBodies[part]->GetCenter();
		farthest = std::max(farthest, Distance(center, std::exchange(m_aLastPoints[part], center)));
	}
	return farthest < CREEP_DISTANCE * m_fSeconds || m_fSeconds > LONGEST_SECONDS;
}

// What a light part cannot take goes into the chest.
void RagDoll::Push(int32_t bone, KRVECTOR3 impulse, std::optional<KRVECTOR3> point)
{
	const bool carried = bone >= 0 && bone < std::ssize(m_aFollowers) && m_aFollowers[bone].part != NO_PART;
	Body &body = *m_aBodies[carried ? m_aFollowers[bone].part : CHEST], &chest = *m_aBodies[CHEST];
	const KRVECTOR3 taken = NoLongerThan(impulse, body.GetMass() * MOST_LIMB_GAIN);
	body.ApplyImpulse(taken, point.value_or(body.GetCenter()));
	chest.ApplyImpulse(NoLongerThan(impulse - taken, chest.GetMass() * MOST_GAIN), chest.GetCenter());
	m_fLastLook = m_fSeconds = 0;
}

// Light parts gain more than heavy ones, or he would fly off as stiff as he stood.
void RagDoll::Throw(KRVECTOR3 gain)
{
	constexpr float USUAL_MASS = 9;
	for (const auto &body : m_aBodies)
		body->SetVelocity(body->GetVelocity() +
		                  NoLongerThan(gain, MOST_GAIN) * std::sqrt(USUAL_MASS / body->GetMass()));
	m_fLastLook = m_fSeconds = 0;
}

KRVECTOR3 RagDoll::GetRootPos() const
{
	return m_aBodies[PELVIS]->GetPlacement().GetPos();
}

void RagDoll::Pose(std::span<SimpleBone> bones, const KRMATRIX &world) const
{
	const KRMATRIX toModel = Inverse(world);
	std::array<KRMATRIX, PARTS> leaders;
	KRVECTOR3 ground = GetRootPos();
	for (int32_t part = 0; part < PARTS; ++part)
	{
		leaders[part] = m_aBodies[part]->GetPlacement() * toModel;
		ground.z = std::min(ground.z, m_aBodies[part]->GetLowestHeight());
	}
	for (size_t bone = 0; bone < std::min(bones.size(), m_aFollowers.size()); ++bone)
	{
		const Follower &follower = m_aFollowers[bone];
		if (follower.part == NO_PART)
			bones[bone].matrix.SetPos(TransformPoint(ground, toModel));
		else
			bones[bone].matrix = follower.offset * leaders[follower.part];
	}
}
