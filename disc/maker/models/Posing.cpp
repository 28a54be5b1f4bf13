/*
 * Turns a moment of a clip into one matrix for each bone, which carries it from its rest place to
 * its posed one. Poser first builds the moves of freely posed bones, parents before children. For
 * a figure, PoseFigure then sets hips and trunk, lets legs and arms reach their targets, and turns
 * the upper body last. These steps change the shared m_Moves in place, and each takes its joints
 * from what the earlier ones left there, so their order matters.
 */
#include "disc/maker/models/Posing.h"

#include "engine/foundation/KRMath.h"

#include <algorithm>

namespace
{
constexpr float MOST_TOE_BEND = 55;     // degrees
constexpr float TOE_LIFT_CM = 9;        // above this the ground bends no toe
constexpr float LOWEST_JOINT_CM = 3.5f; // a clip that was made standing must not reach into the ground when lying
constexpr float MOST_POLE_LIFT = 1, POLE_LIFT_STEP = 0.01f;
constexpr KRVECTOR3 FORWARD = {0, 1, 0};

KRMATRIX GetRotation(KRMATRIX m)
{
	m.SetPos({});
	return m;
}

// A share of 0 gives from, 1 gives to.
KRMATRIX MixRotations(const KRMATRIX &from, const KRMATRIX &to, float share)
{
	KRQUATERNION a, b, between;
	QuatRotationMatrix(&a, &from);
	QuatRotationMatrix(&b, &to);
	QuatSlerp(&between, &a, &b, share);
	KRMATRIX mixed;
	MatRotationQuaternion(&mixed, &between);
	return mixed;
}

// The rotation that brings a bone's direction and the axis of its hinge from one place to another.
KRMATRIX Swing(KRVECTOR3 fromAlong, KRVECTOR3 fromHinge, KRVECTOR3 toAlong, KRVECTOR3 toHinge)
{
	const auto axes = [](KRVECTOR3 along, KRVECTOR3 hinge)
	{
		// The third axis comes out as the hinge made square to the bone, so the hinge need not be
		// square to it, but must not be parallel.
		const KRVECTOR3 x = Normalized(along), y = Normalized(Cross(hinge, x));
		return MatrixFromRows(x, y, Cross(x, y));
	};
	return Inverse(axes(fromAlong, fromHinge)) * axes(toAlong, toHinge);
}

class Poser
{
public:
	Poser(const Rig &rig, const Moment &moment) : m_Rig(rig), m_Moment(moment), m_Pose(moment.pose)
	{
		for (const Rig::Bone &bone : rig.GetBones())
		{
			KRMATRIX own;
			// Turns the bone about its joint at rest, then shifts it. The left factor acts first,
			// so the parent's move below comes last.
			if (!rig.IsFigure() || bone.half == "face")
				own = Translation(-bone.rest.GetPos()) * Turn(m_Pose.GetSecond(bone.name)) *
				      Translation(bone.rest.GetPos() + m_Pose.GetFirst(bone.name));
			m_Moves.push_back(bone.parent < 0 ? own : own * m_Moves[bone.parent]);
			// Bones further on have no move yet. They take over this turn when they multiply by
			// their parent's move.
			if (bone.towards)
				Point(static_cast<int32_t>(m_Moves.size()) - 1, TransformPoint(*bone.towards, m_Moves[0]));
		}
	}

	const Moves &GetMoves() const { return m_Moves; }

	// The game plays legs and torso from different clips and mixes each bone in its parent's axes. So the legs' clip
	// keeps the spine square to the world whatever the hips do, and takes back at the shoulders what it hunches the
	// chest by: the weapon then points where the torso's clip has it.
	void PoseFigure()
	{
		// These are turns in the model's axes, not relative to the parent. Going from the hips to
		// the head, each Orient replaces the turn that the one before has carried along.
		const KRMATRIX chest = Turn(m_Pose.GetFirst("chest")), look = Turn(m_Pose.GetFirst("look"));
		MoveBranch(0, Translation(m_Pose.GetFirst("hips") - GetJoint(0)));
		Orient(0, Turn(m_Pose.GetSecond("hips")));
		Orient(m_Rig.Find("spine"), Turn(m_Pose.GetFirst("waist")));
		Orient(m_Rig.Find("twist"), chest);
		Orient(m_Rig.Find("chest"), Turn(m_Pose.GetFirst("hunch")) * chest);
		Orient(m_Rig.Find("shoulders"), chest);
		Orient(m_Rig.Find("neck"), MixRotations(chest, look, 0.5f));
		Orient(m_Rig.Find("head"), look);
		// The limbs start from joints that the trunk has just placed, so they cannot come earlier.
		for (bool left : {false, true})
		{
			PoseLeg(left);
			PoseArm(left);
		}
		// Comes after the limbs, so that whatever hangs on these bones turns as one piece and
		// keeps its pose within.
		TurnBranch(m_Rig.Find("spine"), Turn(m_Pose.GetFirst("tilt")) * Inverse(Turn(m_Pose.GetFirst("legsteer"))));
		TurnBranch(m_Rig.Find("twist"), Inverse(Turn(m_Pose.GetFirst("torsosteer"))));
	}

private:
	KRVECTOR3 GetRest(int32_t bone) const { return m_Rig.GetBones()[bone].rest.GetPos(); }
	KRVECTOR3 GetJoint(int32_t bone) const { return TransformPoint(GetRest(bone), m_Moves[bone]); }

	void MoveBranch(int32_t root, const KRMATRIX &move)
	{
		std::vector<bool> carried(m_Moves.size());
		// One pass is enough, since a parent stands before its children in the list.
		for (size_t i = root; i < m_Moves.size(); ++i)
		{
			const int32_t parent = m_Rig.GetBones()[i].parent;
			carried[i] = static_cast<int32_t>(i) == root || (parent >= 0 && carried[parent]);
			if (carried[i])
				m_Moves[i] = m_Moves[i] * move;
		}
	}

	void TurnBranch(int32_t root, const KRMATRIX &rotation)
	{
		MoveBranch(root, Translation(-GetJoint(root)) * rotation * Translation(GetJoint(root)));
	}

	void Orient(int32_t bone, const KRMATRIX &rotation)
	{
		// Undoes the present turn before it sets the new one. A bone at 30 degrees that should
		// stand at 50 about the same axis is turned by 20, and its children with it.
		TurnBranch(bone, Inverse(GetRotation(m_Moves[bone])) * rotation);
	}

	void Point(int32_t bone, KRVECTOR3 target)
	{
		const KRVECTOR3 from = TransformDirection(m_Rig.GetBones()[bone].rest.GetRow(0), m_Moves[bone]);
		const KRVECTOR3 to = target - GetJoint(bone), hinge = Cross(from, to);
		// When the bone already points to the target, or straight away from it, there is no axis
		// to turn about and it stays.
		if (LengthSquared(hinge) > 1e-6f)
			TurnBranch(bone, Swing(from, hinge, to, hinge));
	}

	// Two-bone reach: the end of a limb, given at rest, goes to the target and its middle joint points to the pole,
	// or as far above it as keeps it out of the ground.
	void Reach(int32_t upper, int32_t lower, KRVECTOR3 restEnd, KRVECTOR3 restPole, KRVECTOR3 target, KRVECTOR3 pole)
	{
		const KRVECTOR3 restUpper = GetRest(lower) - GetRest(upper), restLower = restEnd - GetRest(lower);
		const float a = Length(restUpper), b = Length(restLower);
		const KRVECTOR3 way = Normalized(target - GetJoint(upper));
		// Keeps the triangle possible. A target out of reach leaves the limb almost stretched
		// towards it.
		const float span = std::clamp(Distance(target, GetJoint(upper)), std::abs(a - b) + 1, a + b - 0.01f);
		// The law of cosines: how far along the way the middle joint lies, and how far beside it.
		// With a = b = 40 and a span of 64, along is 32 and out is 24.
		const float along = (a * a - b * b + span * span) / (2 * span);
		const float out = std::sqrt(std::max(a * a - along * along, 0.0f));
		KRVECTOR3 hinge, middle;
		// Tilts the pole upwards step by step until the middle joint clears the ground. If no step
		// does, the last one stands.
		for (float lift = 0; lift < MOST_POLE_LIFT; lift += POLE_LIFT_STEP)
		{
			hinge = Normalized(Cross(way, Normalized(pole) + WORLD_UP * lift));
			middle = way * along + Cross(hinge, way) * out;
			if (GetJoint(upper).z + middle.z >= LOWEST_JOINT_CM)
				break;
		}
		const KRVECTOR3 restHinge = Cross(restUpper + restLower, restPole);
		// The upper bone goes first, as it carries the lower one's joint to the middle. The lower
		// bone then points from there to the end.
		Orient(upper, Swing(restUpper, restHinge, middle, hinge));
		Orient(lower, Swing(restLower, restHinge, way * span - middle, hinge));
	}

	void PoseLeg(bool left)
	{
		const int32_t foot = m_Rig.Find("foot", left), toe = m_Rig.Find("toe", left);
		const char *channel = left ? "footL" : "footR";
		const KRVECTOR3 turn = m_Pose.GetSecond(channel);
		Reach(m_Rig.Find("thigh", left), m_Rig.Find("calf", left), GetRest(foot), FORWARD, m_Pose.GetFirst(channel),
		      m_Pose.GetFirst(left ? "kneeL" : "kneeR"));
		Orient(foot, Turn(turn));
		// 1 with the toe at its rest height or below, 0 from 9 cm above it. At 3 cm it is 0.67,
		// and a foot pitched by 30 degrees then bends its toe back by 20. The foot must be turned
		// before, since that moves the toe.
		const float pressed = std::clamp(1 - (GetJoint(toe).z - GetRest(toe).z) / TOE_LIFT_CM, 0.0f, 1.0f);
		Orient(toe, Turn({0, -pressed * std::clamp(turn.y, 0.0f, MOST_TOE_BEND), 0}) * Turn(turn));
	}

	KRVECTOR3 Locate(const HandPoint &point, bool left) const
	{
		const KRVECTOR3 neck = GetJoint(m_Rig.Find("neck")), offset = point.offset;
		switch (point.from)
		{
		case HandPoint::From::Gun:
			return neck + m_Pose.GetFirst("gun") + TransformDirection(offset, Turn(m_Pose.GetSecond("gun")));
		case HandPoint::From::Chest:
			// The offset is a place at rest which the chest carries along. Its x is mirrored for
			// the left hand, so one point serves both.
			return TransformPoint({left ? -offset.x : offset.x, offset.y, offset.z}, m_Moves[m_Rig.Find("chest")]);
		case HandPoint::From::Neck:
			return neck + offset;
		case HandPoint::From::Ground:
			break;
		}
		return offset;
	}

	void PoseArm(bool left)
	{
		std::array<KRVECTOR3, 4> places;
		std::array<float, 4> grips;
		// The points may be measured from different origins, so each is located first and the
		// places are mixed, not the offsets. Only a right hand at the gun counts as a grip.
		for (size_t i = 0; i < places.size(); ++i)
		{
			places[i] = Locate(m_Moment.hands[left][i], left);
			grips[i] = !left && m_Moment.hands[left][i].from == HandPoint::From::Gun ? 1 : 0;
		}
		KRVECTOR3 palm = m_Moment.ease.Mix(places);
		palm.z = std::max(palm.z, LOWEST_JOINT_CM);

		const int32_t arm = m_Rig.Find("arm", left), forearm = m_Rig.Find("forearm", left),
		              hand = m_Rig.Find("hand", left);
		const KRVECTOR3 elbow = m_Pose.GetFirst(left ? "elbowL" : "elbowR");
		const KRMATRIX restHand = GetRotation(m_Rig.GetBones()[hand].rest);
		const KRVECTOR3 toPalm = restHand.GetRow(0) * WRIST_TO_PALM_CM;
		// A first reach with the hand as a stiff end of the forearm, to learn how the hand would
		// lie by itself.
		Reach(arm, forearm, GetRest(hand) + toPalm, -FORWARD, palm, elbow);

		const KRMATRIX aimed = Inverse(restHand) * RotationZ(PI / 2) * Turn(m_Pose.GetSecond("gun"));
		// Turns the hand from there towards the gun's direction by the mixed share of the grips.
		const KRMATRIX rotation = MixRotations(GetRotation(m_Moves[hand]), aimed, m_Moment.ease.Mix(grips));
		// The second reach puts the wrist where the palm, with the hand so turned, meets its
		// target. The hand is oriented last, as the reach carries it along.
		Reach(arm, forearm, GetRest(hand), -FORWARD, palm - TransformDirection(toPalm, rotation), elbow);
		Orient(hand, rotation);
	}

	const Rig &m_Rig;
	// Both the moment and its pose are held by reference, so a Poser must not outlive the moment.
	const Moment &m_Moment;
	const KeyPose &m_Pose;
	Moves m_Moves;
};
} // namespace

Moves Solve(const Rig &rig, const Moment &moment)
{
	Poser poser(rig, moment);
	if (rig.IsFigure())
		poser.PoseFigure();
	return poser.GetMoves();
}

// Must name the channels that PoseFigure and its helpers read. Motions refuses a setting for a
// figure that is neither here, nor a gait's, nor a bone of the face.
bool IsFigureChannel(std::string_view name)
{
	static constexpr std::string_view CHANNELS[] = {"hips",  "waist",  "chest",  "hunch",    "tilt",
	                                                "look",  "gun",    "footR",  "footL",    "kneeR",
	                                                "kneeL", "elbowR", "elbowL", "legsteer", "torsosteer"};
	return std::ranges::find(CHANNELS, name) != std::end(CHANNELS);
}

// Poser uses what Find returns as an index without a test, so a figure has to pass this before it
// is solved.
bool CheckFigure(const Rig &rig)
{
	for (const char *name : {"pelvis", "spine", "twist", "chest", "shoulders", "neck", "head", "thigh", "calf", "foot",
	                         "toe", "arm", "forearm", "hand"})
		if (rig.Find(name, false) < 0 || rig.Find(name, true) < 0)
			return rig.GetHeading().Refuse("a figure needs a bone " + Quoted(name));
	return true;
}
