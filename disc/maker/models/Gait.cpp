/*
 * Lays one moment of a walking cycle over a pose. The body's sway, bob and turn are added first;
 * then each leg gets a foot, a knee and, last, hips low enough to reach that foot. The numbers are
 * read from a copy made before the first addition, so what is added does not feed back into the
 * foot paths. A foot's path depends on its phase alone: a planted stretch, then a swing that
 * borrows its two ends from the planted one, so the cycle closes without a jump.
 */
#include "disc/maker/models/Gait.h"

#include "engine/foundation/KRMath.h"

#include <algorithm>

namespace
{
constexpr float HEEL_SHARE = 0.2f, TOE_SHARE = 0.45f; // of the time that a foot is down, at its start and end
constexpr float HEEL_CM = 6;                          // behind the ankle
constexpr float MOST_STRETCH = 0.985f;                // of a leg's length: a knee that locks snaps
constexpr float SWING_SLACK_CM = 45;                  // by which a swinging foot may fall short of its path

// The clamp matters: Plant passes shares far past 1, such as 0.5 / HEEL_SHARE = 2.5, and needs
// exactly 1 back.
float Smooth(float t)
{
	t = std::clamp(t, 0.0f, 1.0f);
	return t * t * (3 - 2 * t);
}

float Wave(float turns)
{
	return std::cos(2 * PI * turns);
}

// The index from Find is used as it is, so the bone must be in the rig.
KRVECTOR3 GetRest(const Rig &rig, const char *bone, bool left = false)
{
	return rig.GetBones()[rig.Find(bone, left)].rest.GetPos();
}

struct Footing
{
	KRVECTOR3 ankle;
	float pitch = 0;
	float slack = 0;
};

// The path of one foot
class Stride
{
public:
	Stride(const KeyPose &gait, const Rig &rig, float period, bool left)
	    : m_Gait(gait), m_fDuty(gait.GetNumber("duty")), m_vWay(Normalized(GetGaitVelocity(gait))),
	      m_vTravel(GetGaitVelocity(gait) * (period * m_fDuty)), m_vBall(GetRest(rig, "toe") - GetRest(rig, "foot"))
	{
		const float facing = gait.GetSecond("hips").x, side = left ? -1 : 1;
		const KRVECTOR3 across = Cross(m_vWay, WORLD_UP);
		// Walking backwards flips "across", and this sign flips it back, so that each foot keeps
		// to its own side of the body.
		const float outwards = std::copysign(1.0f, Dot(across, YawDirection(facing))) * side;
		m_fYaw = facing - side * gait.GetNumber("splay");
		m_vMiddle = across * (outwards * gait.GetNumber("track")) - m_vWay * gait.GetNumber("trail");
		m_vMiddle.z = GetRest(rig, "foot").z;
		m_fLift = gait.GetNumber("lift") * (left ? 1 : 1 - gait.GetNumber("limp"));
	}

	float GetYaw() const { return m_fYaw; }

	Footing At(float phase) const // from its landing
	{
		// Also wraps negative phases: -0.25 becomes 0.75. With a duty of 0.6, a phase of 0.8 is
		// halfway through the swing.
		phase -= std::floor(phase);
		return phase < m_fDuty ? Plant(phase / m_fDuty) : Swing((phase - m_fDuty) / (1 - m_fDuty));
	}

private:
	// It rolls over the heel, lies flat, and rolls over the ball.
	Footing Plant(float share) const
	{
		// The heel's part is gone by a share of 0.2 and the toe's begins at 0.55, so they never
		// overlap and the sign tells which one is at work. With a toe of 30, a share of 0.775
		// gives 30 * 0.5 * 0.5 = 7.5 degrees.
		const float pitch = m_Gait.GetNumber("toe") * Square(std::max(share - 1 + TOE_SHARE, 0.0f) / TOE_SHARE) -
		                    m_Gait.GetNumber("heel") * (1 - Smooth(share / HEEL_SHARE));
		const KRVECTOR3 pivot = pitch > 0 ? m_vBall : KRVECTOR3{0, -HEEL_CM, -m_vMiddle.z};
		// Shifts the ankle by as much as the pitch would move the pivot, which therefore stays
		// where it is under a flat foot.
		const KRVECTOR3 roll =
		    TransformDirection(pivot, Turn({m_fYaw, 0, 0})) - TransformDirection(pivot, Turn({m_fYaw, pitch, 0}));
		return {m_vMiddle + m_vTravel * (0.5f - share) + roll, pitch};
	}

	// The drag starts and ends at 0.6 of the ground's speed whatever the duty, as (1 - duty) /
	// duty turns the travel of a step into that of a swing. The duty must be above 0. The slack is
	// 0 at both ends, so the hips do not jump there.
	Footing Swing(float share) const
	{
		const Footing from = Plant(1), to = Plant(0);
		// "early" peaks at a share of about 0.37, so the foot is highest before the middle of its
		// swing.
		const float arc = std::sin(PI * share), early = std::sin(PI * std::pow(share, 0.7f));
		// It leaves and meets the ground going the ground's way, or it would scuff.
		const KRVECTOR3 drag = m_vTravel * (0.6f * (1 - m_fDuty) / m_fDuty * share * (1 - share) * (1 - 2 * share));
		const KRVECTOR3 kick = m_vWay * (m_Gait.GetNumber("kick") * arc * (1 - share));
		return {Lerp(from.ankle, to.ankle, Smooth(share)) - drag - kick + WORLD_UP * (m_fLift * early),
		        Lerp(from.pitch, to.pitch, Smooth(share)) + m_Gait.GetNumber("kick") * 2 * arc * (1 - share),
		        SWING_SLACK_CM * arc * arc};
	}

	const KeyPose &m_Gait;
	// m_fDuty must stay declared before m_vTravel, whose initializer reads it.
	float m_fDuty, m_fYaw, m_fLift;
	KRVECTOR3 m_vWay, m_vTravel, m_vBall, m_vMiddle;
};

// The hips' turn must be final, since it places the hip joint. With a leg of 80 and an ankle 48
// away across the ground and 8 high, the joint may be at most 8 + 64 = 72 high. The hips only ever
// sink, so serving the second leg does not raise them for the first.
void SinkToReach(KeyPose &pose, const Rig &rig, bool left, const Footing &footing)
{
	const KRVECTOR3 thigh = GetRest(rig, "thigh", left), calf = GetRest(rig, "calf", left);
	const float leg =
	    MOST_STRETCH * (Distance(thigh, calf) + Distance(calf, GetRest(rig, "foot", left))) + footing.slack;
	const KRVECTOR3 hip =
	    pose.GetFirst("hips") + TransformDirection(thigh - GetRest(rig, "pelvis"), Turn(pose.GetSecond("hips")));
	const float highest =
	    footing.ankle.z + std::sqrt(std::max(Square(leg) - LengthSquared(Flat(hip - footing.ankle)), 0.0f));
	pose.Add("hips", {0, 0, std::min(highest - hip.z, 0.0f)});
}
} // namespace

bool IsGaitChannel(std::string_view name)
{
	static constexpr std::string_view CHANNELS[] = {"speed", "heading", "duty",  "lift",  "kick", "bob",
	                                                "sway",  "turn",    "track", "trail", "heel", "toe",
	                                                "splay", "limp",    "swing", "pump",  "loud"};
	return std::ranges::find(CHANNELS, name) != std::end(CHANNELS);
}

KRVECTOR3 GetGaitVelocity(const KeyPose &gait)
{
	// The hips' yaw plays no part, so a figure may face aside from its way.
	return YawDirection(90 + gait.GetNumber("heading")) * (gait.GetNumber("speed") / UNITS_PER_CM);
}

void LayStepsOver(KeyPose &pose, const Rig &rig, float period, float time)
{
	const KeyPose gait = pose;
	const float phase = time / period - FOOTFALLS[0];
	// The first peaks just before the right foot lands, the second halfway through its time on the
	// ground.
	const float rightAhead = Wave(phase + 0.04f), overRight = Wave(phase - gait.GetNumber("duty") / 2);
	const float dip = gait.GetNumber("limp") * (1 + overRight) * 5; // on the bad right leg
	// Two peaks a period, one over the middle of each foot's stand: with a duty of 0.6, at phases
	// 0.3 and 0.8.
	const float bob = gait.GetNumber("bob") * Wave(2 * phase - gait.GetNumber("duty"));
	const KRVECTOR3 right = YawDirection(gait.GetSecond("hips").x);
	pose.Add("hips", right * (gait.GetNumber("sway") * overRight) + WORLD_UP * (bob - dip),
	         {gait.GetNumber("turn") * rightAhead, 0, -gait.GetNumber("sway") * overRight});
	pose.Add("hunch", {0, dip * 1.5f - bob / 3, dip});

	const float swing = gait.GetNumber("swing") * rightAhead, pump = gait.GetNumber("pump") * rightAhead;
	pose.Add("chest", {-0.3f * swing - pump, 0, 0});
	pose.Add("gun", {pump / 2, -pump / 4, 0}, {-pump, 0, 0});

	for (bool left : {false, true})
	{
		const Stride stride(gait, rig, period, left);
		const Footing footing = stride.At(time / period - FOOTFALLS[left]);
		const KRVECTOR3 ankle = footing.ankle, knee = YawDirection(90 + stride.GetYaw());
		pose.channels[left ? "footL" : "footR"] = {ankle.x, ankle.y, ankle.z, stride.GetYaw(), footing.pitch, 0};
		pose.channels[left ? "kneeL" : "kneeR"] = {knee.x, knee.y, 0.15f};
		SinkToReach(pose, rig, left, footing);

		if (auto &hand = pose.hands[left]; hand && hand->from == HandPoint::From::Chest)
		{
			// Each hand goes with the opposite foot. A hand 20 ahead moves by {-5, 20, 8}, one 20
			// behind by {0, -20, 0}.
			const float ahead = left ? swing : -swing;
			hand->offset += {-std::max(ahead, 0.0f) / 4, ahead, Square(ahead) / 100 + ahead / 5};
		}
	}
}
