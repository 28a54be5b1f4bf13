/*
 * Moves a vehicle in steps. Process first chooses the speed from gear, throttle, brake and cruise
 * control, then Travel moves it along its heading, and RideOnSprings settles height, pitch and
 * roll from the ground under each wheel. Driving speed is kept apart from drift and spin, which
 * hold what springs and shoves add. Once all of it is still the vehicle falls asleep, and Process
 * returns early until it is placed or shoved anew or gets a speed.
 */
#include "game/vehicles/VehicleDynamics.h"

#include "engine/collision/Collision.h"
#include "engine/foundation/KRMath.h"
#include "engine/render/RenderUtility.h"
#include "engine/scene/level/KRSceneContainer.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace
{
constexpr float RATE_UNIT = 5 * UNITS_PER_METRE;
constexpr float ROLLING_RESISTANCE = 4; // units a second, each second: what brings coasting to an end

constexpr float PLAIN_MASS = 2000;
constexpr float GYRATION_RADIUS = 30;
constexpr float FASTEST_SPIN = 0.8f;                  // radians a second: no blast turns it over
constexpr float STEEPEST_TILT = 0.8f;                 // radians
constexpr float GRIP = 5;                             // the share of a sideways shove that the tyres take in a second
constexpr float DIVE = 1.0f / 130, LEAN = 1.0f / 110; // the turn of the hull, for each unit of acceleration

// At the longest step of 0.018 seconds a damper of 40 takes 40 * 0.018 = 0.72 of the speed, so it
// cannot turn the motion round.
constexpr float STIFFEST_SPRING = 1000, HARDEST_DAMPER = 40; // beyond these a step would overshoot
constexpr float HIGHEST_STEP = 30, DEEPEST_DROP = 500;
constexpr float STILL = 0.02f; // units a second

std::optional<float> FindGround(KRSceneContainer *scene, KRVECTOR3 foot)
{
	if (!scene)
		return std::nullopt;
	// Starting above the foot also finds ground that has risen past the wheel. The reach is from
	// 30 units above the foot to 500 below it.
	const auto ground = scene->SphereIntersectsTerrain(
	    {foot + WORLD_UP * HIGHEST_STEP, WORLD_UP * -(HIGHEST_STEP + DEEPEST_DROP), 1, SWEEP_COLLIDEABLE});
	return ground ? std::optional(ground->point.z) : std::nullopt;
}
} // namespace

// Wheels with a radius of 0 are passed over, which is why Travel may divide by the radius.
template <class Visit>
void VehicleDynamics::ForEachWheel(Visit visit) const
{
	for (int32_t wheel = 0; wheel < MOST_WHEELS; ++wheel)
		if (m_aWheels[wheel].fRadius > 0)
			visit(WheelType(wheel));
}

// ---- What it is

VehicleDynamics::VehicleDynamics()
{
	SetMass(PLAIN_MASS);
}

void VehicleDynamics::SetMass(float mass)
{
	m_Body.mass = mass;
	// The hull turns equally hard about each axis: a mass of 2000 gives 2000 * 30 * 30 = 1800000.
	// A mass of 0 or less gets an inverse of 0 instead of a division by zero.
	const float inertia = std::max(mass, 0.0f) * Square(GYRATION_RADIUS);
	for (int axis = 0; axis < 3; ++axis)
	{
		m_Body.inertia.m[axis][axis] = inertia;
		m_Body.inverseInertia.m[axis][axis] = inertia > 0 ? 1 / inertia : 0;
	}
}

void VehicleDynamics::SetWheelRadius(WheelType wheel, float radius)
{
	m_aWheels[wheel].fRadius = radius;
}

void VehicleDynamics::SetWheelSpringConstant(WheelType wheel, float constant)
{
	m_aWheels[wheel].fSpring = std::clamp(constant, 0.0f, STIFFEST_SPRING);
}

void VehicleDynamics::SetWheelDampingConstant(WheelType wheel, float constant)
{
	m_aWheels[wheel].fDamping = std::clamp(constant, 0.0f, HARDEST_DAMPER);
}

void VehicleDynamics::SetWheelRestingSuspensionOffset(WheelType wheel, float offset)
{
	m_aWheels[wheel].fRestingOffset = std::max(offset, 0.0f);
}

void VehicleDynamics::SetWheelMaxSuspensionOffset(WheelType wheel, float offset)
{
	m_aWheels[wheel].fMaxOffset = std::max(offset, 0.0f);
}

// ---- Where it is

void VehicleDynamics::Reset()
{
	// Position, angles and the wheels' lifts stay as they are.
	m_Controls = {};
	m_nGear = GEAR_NEUTRAL;
	m_bCruiseControl = false;
	m_fSpeed = 0;
	m_vDrift = m_vSpin = {};
}

void VehicleDynamics::SetPosition(KRVECTOR3 position)
{
	m_vPosition = position;
	m_bAsleep = false;
}

void VehicleDynamics::SetAttitude(const KRMATRIX &rotation)
{
	// The rows are the hull's axes ahead, left and up. Pitch is above 0 with the nose down and
	// roll with the left side up; FitSway and the lean and dive in RideOnSprings count on these
	// signs.
	const KRVECTOR3 ahead = rotation.GetRow(0);
	m_vAngles = {std::atan2(rotation.GetRow(1).z, rotation.GetRow(2).z), std::atan2(-ahead.z, Length(Flat(ahead))),
	             std::atan2(ahead.y, ahead.x)};
	m_bAsleep = false;
}

KRMATRIX VehicleDynamics::GetAttitude() const
{
	// Roll comes first, then pitch, then heading. SetAttitude takes the angles apart in this same
	// order, so the two must change together.
	return RotationX(m_vAngles.x) * RotationY(m_vAngles.y) * RotationZ(m_vAngles.z);
}

KRMATRIX VehicleDynamics::GetModelMatrix() const
{
	return Translation(GetModelOffset()) * GetAttitude() * Translation(m_vPosition);
}

// Tilting moves the wheels over other ground, so it takes a few rounds.
void VehicleDynamics::PlaceOnGround(KRSceneContainer *scene)
{
	constexpr int ROUNDS = 3;
	// The height under the centre comes first, so that the wheels start near the ground and the
	// rounds below only have to correct the rest.
	const std::optional<float> ground = FindGround(scene, m_vPosition - WORLD_UP * m_Chassis.fCGHeight);
	if (ground)
		m_vPosition.z = *ground + m_Chassis.fCGHeight;
	for (int round = 0; round < ROUNDS; ++round)
	{
		const Sway sway = FitSway(FeelGround(scene));
		m_vPosition.z += sway.fHeave;
		m_vAngles.x = std::clamp(m_vAngles.x + sway.fRoll, -STEEPEST_TILT, STEEPEST_TILT);
		m_vAngles.y = std::clamp(m_vAngles.y + sway.fPitch, -STEEPEST_TILT, STEEPEST_TILT);
	}
	// The lifts are stored for the final pose. Otherwise the next step would take the whole move
	// for a sudden jolt and the dampers would kick.
	const WheelValues lifts = FeelGround(scene);
	ForEachWheel([&](WheelType wheel) { m_aWheels[wheel].fLift = lifts[wheel]; });
	// FeelGround has just set this from the wheels alone; for a vehicle without wheels the ground
	// under its centre decides.
	m_bOverTerrain = m_bOverTerrain || ground;
	m_vDrift = m_vSpin = {};
}

// ---- Driving

void VehicleDynamics::SetCruiseControl(bool on, float speed)
{
	m_bCruiseControl = on;
	if (on)
		m_fCruiseSpeed = std::abs(speed);
}

KRVECTOR3 VehicleDynamics::GetVelocity() const
{
	return YawDirection(Degrees(m_vAngles.z)) * m_fSpeed + m_vDrift;
}

void VehicleDynamics::Process(KRSceneContainer *scene, float seconds)
{
	if (seconds <= 0)
		return;
	// The old speed is kept because the change in it makes the hull dive or squat.
	const float before = std::exchange(m_fSpeed, ChooseSpeed(seconds));
	if (m_bAsleep && m_fSpeed == 0)
		return;

	// Without wheels there are no springs to settle it, so it is put on the ground once and then
	// sleeps.
	if (std::ranges::none_of(m_aWheels, [](const Wheel &wheel) { return wheel.fRadius > 0; }))
	{
		m_fSpeed = 0; // it is dug in
		m_bAsleep = true;
		return PlaceOnGround(scene);
	}
	Travel(seconds);
	RideOnSprings(scene, (m_fSpeed - before) / seconds, seconds);
}

float VehicleDynamics::ChooseSpeed(float seconds) const
{
	const float braking = m_Chassis.fBrakeRate * RATE_UNIT * seconds;
	// The brake goes before throttle and cruise control, and Approach ends at 0 so that braking
	// never turns into reversing.
	if (m_Controls.fBrake > 0)
		return Approach(m_fSpeed, 0, m_Controls.fBrake * braking);

	const float throttle = m_bCruiseControl ? FULL_THROTTLE : m_Controls.fThrottle;
	// The power makes coasting independent of the step length: at 0.95 a second leaves 0.95 to the
	// 10th, about 60 percent. That alone would never reach 0, so the rolling resistance takes a
	// fixed amount as well.
	if (m_nGear == GEAR_NEUTRAL || throttle <= 0)
		return Approach(m_fSpeed * std::pow(std::clamp(m_Chassis.fRollStopRate, 0.0f, 1.0f), 10 * seconds), 0,
		                ROLLING_RESISTANCE * seconds);

	const float wanted = (m_bCruiseControl ? m_fCruiseSpeed : m_Chassis.fMaxSpeed) * (m_nGear == GEAR_REVERSE ? -1 : 1);
	// While it still rolls against the chosen gear it brakes at the full rate, and only from a
	// standstill does it gather speed the other way.
	if (wanted * m_fSpeed < 0)
		return Approach(m_fSpeed, 0, braking);
	return Approach(m_fSpeed, wanted, throttle * m_Chassis.fAccelerationRate * RATE_UNIT * seconds);
}

float VehicleDynamics::GetYawRate() const
{
	const float lock = Radians(FULL_LOCK) * std::clamp(m_Controls.fSteering, -1.0f, 1.0f);
	// At a speed of 100, a wheel base of 120 and full lock this is 100 * 0.84 / 120, about 0.7
	// radians a second. Backwards the sign turns with the speed, and at a standstill steering
	// turns nothing.
	return m_fSpeed * std::tan(lock) / std::max(m_Chassis.fWheelBase, 1.0f);
}

void VehicleDynamics::Travel(float seconds)
{
	const float yawRate = GetYawRate();
	m_vAngles.z = std::remainder(m_vAngles.z + (yawRate + m_vSpin.z) * seconds, 2 * PI);
	m_vPosition += Flat(GetVelocity()) * seconds;

	// Decay by a power gives the same result for short and long steps; after a second less than 1
	// percent is left. The vertical drift is spared, as the springs deal with it.
	const float left = std::exp(-GRIP * seconds);
	m_vDrift = {m_vDrift.x * left, m_vDrift.y * left, m_vDrift.z};
	m_vSpin.z *= left;

	ForEachWheel(
	    [&](WheelType type)
	    {
		    Wheel &wheel = m_aWheels[type];
		    // In a turn the inner wheels cover less ground: to the left the yaw rate is above 0,
		    // and so is y for the left wheels.
		    const float way = (m_fSpeed - yawRate * GetWheelPosition(type).y) * seconds;
		    wheel.fRotation = std::remainder(wheel.fRotation + way / wheel.fRadius, 2 * PI);
	    });
}

// ---- The springs

// A wheel over no ground, as at the edge of a scene, stays where it rests.
VehicleDynamics::WheelValues VehicleDynamics::FeelGround(KRSceneContainer *scene)
{
	const KRMATRIX hull = GetAttitude() * Translation(m_vPosition);
	WheelValues lifts = {};
	m_bOverTerrain = false;
	ForEachWheel(
	    [&](WheelType wheel)
	    {
		    const KRVECTOR3 foot = TransformPoint(GetWheelPosition(wheel), hull);
		    if (const std::optional<float> ground = FindGround(scene, foot))
		    {
			    // Above 0 the ground presses the wheel up from its rest, below 0 it falls away
			    // beneath it.
			    lifts[wheel] = *ground - foot.z;
			    m_bOverTerrain = true;
		    }
	    });
	return lifts;
}

// Least squares, around the middle of the wheel base
VehicleDynamics::Sway VehicleDynamics::FitSway(const WheelValues &values) const
{
	// With wheels set evenly about the middle the three sums do not mix, so each is a simple
	// quotient. If two front wheels at x = 60 ask for 6 and two rear ones at -60 for 0, the heave
	// is 12 / 4 = 3 and the pitch -720 / 14400 = -0.05, which raises the nose by 3 more.
	Sway sum, weight;
	ForEachWheel(
	    [&](WheelType wheel)
	    {
		    const KRVECTOR3 foot = GetWheelPosition(wheel) + KRVECTOR3{m_Chassis.fCGXOffset, 0, 0};
		    sum = {sum.fHeave + values[wheel], sum.fPitch - values[wheel] * foot.x, sum.fRoll + values[wheel] * foot.y};
		    weight = {weight.fHeave + 1, weight.fPitch + Square(foot.x), weight.fRoll + Square(foot.y)};
	    });
	// Wheels all in one line have no spread across it, and then that turn is 0.
	const auto mean = [](float total, float count) { return count > 0 ? total / count : 0; };
	return {mean(sum.fHeave, weight.fHeave), mean(sum.fPitch, weight.fPitch), mean(sum.fRoll, weight.fRoll)};
}

void VehicleDynamics::RideOnSprings(KRSceneContainer *scene, float acceleration, float seconds)
{
	// The speeds of the last step move the hull before the ground is felt, so the springs answer
	// to where it is now.
	m_vPosition.z += m_vDrift.z * seconds;
	m_vAngles.x = std::clamp(m_vAngles.x + m_vSpin.x * seconds, -STEEPEST_TILT, STEEPEST_TILT);
	m_vAngles.y = std::clamp(m_vAngles.y + m_vSpin.y * seconds, -STEEPEST_TILT, STEEPEST_TILT);

	const WheelValues lifts = FeelGround(scene);
	WheelValues pushes = {}; // beyond what bears the weight
	float unrest = 0;
	ForEachWheel(
	    [&](WheelType type)
	    {
		    Wheel &wheel = m_aWheels[type];
		    const float rate = (lifts[type] - std::exchange(wheel.fLift, lifts[type])) / seconds;
		    const bool hangs = wheel.fLift < -wheel.fRestingOffset;
		    // At rest the push is 0, since the weight is already borne. A spring of 60 with a
		    // damper of 7, lifted by 2 and rising at 3, pushes with 60 * 2 + 7 * 3 = 141. A wheel
		    // cannot pull the hull down, so the least is gravity alone.
		    pushes[type] = hangs ? -GRAVITY : std::max(wheel.fSpring * wheel.fLift + wheel.fDamping * rate, -GRAVITY);
		    unrest = std::max(unrest, std::abs(rate));
	    });
	// With no ground under any wheel no spring would stop a rise, a fall or a tilt, so these end
	// here.
	if (!m_bOverTerrain)
	{
		m_vDrift.z = m_vSpin.x = m_vSpin.y = 0;
		return;
	}

	const Sway sway = FitSway(pushes);
	m_vDrift.z += sway.fHeave * seconds;
	// Speed times yaw rate is the sideways acceleration, and it tips the hull towards the outside
	// of the turn. Braking, an acceleration below 0, presses the nose down in the next line.
	m_vSpin.x += (sway.fRoll + LEAN * m_fSpeed * GetYawRate()) * seconds;
	m_vSpin.y += (sway.fPitch - DIVE * acceleration) * seconds;
	StopAtBumpers();

	constexpr float LEVER = 100; // so that a turn compares with a way
	m_bAsleep = m_fSpeed == 0 && std::max({unrest, Length(m_vDrift), LEVER * Length(m_vSpin)}) < STILL;
}

// A spring that is at its end lifts the hull with it, so that no wheel sinks into the ground.
void VehicleDynamics::StopAtBumpers()
{
	float excess = 0;
	ForEachWheel(
	    [&](WheelType type)
	    {
		    const Wheel &wheel = m_aWheels[type];
		    // With a resting offset of 5 and a maximum of 10 a wheel has 5 left to rise, so a lift
		    // of 8 raises the hull by 3.
		    excess = std::max(excess, wheel.fLift - std::max(wheel.fMaxOffset - wheel.fRestingOffset, 0.0f));
	    });
	if (excess == 0)
		return;
	m_vPosition.z += excess;
	m_vDrift.z = std::max(m_vDrift.z, 0.0f);
	// The lifts shrink along with the raise, or the next step would take it for movement of the
	// ground.
	ForEachWheel([&](WheelType wheel) { m_aWheels[wheel].fLift -= excess; });
}

// ---- Shoves

void VehicleDynamics::AddLinearVelocity(KRVECTOR3 change)
{
	m_vDrift += change;
	m_bAsleep = false;
}

void VehicleDynamics::AddAngularVelocityLocalSpace(KRVECTOR3 change)
{
	m_vSpin += change;
	// The length is limited, not each axis, so the spin keeps its direction.
	if (Length(m_vSpin) > FASTEST_SPIN)
		m_vSpin = Normalized(m_vSpin) * FASTEST_SPIN;
	m_bAsleep = false;
}

void VehicleDynamics::AddAngularImpulse(KRVECTOR3 impulse)
{
	// The inertia is held in the hull's axes, so the impulse has to be brought into them first.
	const KRVECTOR3 local = TransformDirection(impulse, Inverse(GetAttitude()));
	AddAngularVelocityLocalSpace(TransformDirection(local, m_Body.inverseInertia));
}

// ---- The wheels as they are shown

KRVECTOR3 VehicleDynamics::GetWheelPosition(WheelType wheel) const
{
	// The wheel types come in pairs, left before right, so half the number picks the axle and an
	// even one means left. On a wheel base of 120 the middle axles lie 20 before and behind the
	// middle.
	constexpr float AXLES[] = {1 / 2.0f, -1 / 2.0f, 1 / 6.0f, -1 / 6.0f}; // in wheel bases
	const float side = wheel % 2 == 0 ? 0.5f : -0.5f;
	return {AXLES[wheel / 2] * m_Chassis.fWheelBase - m_Chassis.fCGXOffset, side * m_Chassis.fWheelTrack,
	        -m_Chassis.fCGHeight};
}

float VehicleDynamics::GetSuspensionOffset(WheelType type) const
{
	const Wheel &wheel = m_aWheels[type];
	// The upper end is the larger of the two offsets, so a wheel that rests beyond its maximum is
	// still shown at rest.
	return std::clamp(wheel.fRestingOffset + wheel.fLift, 0.0f, std::max(wheel.fMaxOffset, wheel.fRestingOffset));
}

float VehicleDynamics::GetRenderOffset(WheelType wheel) const
{
	return GetSuspensionOffset(wheel) - m_aWheels[wheel].fRestingOffset;
}

float VehicleDynamics::GetMaxWheelRenderOffset() const
{
	// Starting from nothing instead of 0 matters when all wheels hang below their rest, as the
	// highest offset is then below 0.
	std::optional<float> most;
	ForEachWheel([&](WheelType wheel) { most = std::max(most.value_or(-INFINITY), GetRenderOffset(wheel)); });
	return most.value_or(0);
}

// The second axle of four steers too, but less.
float VehicleDynamics::GetWheelRelativeHeading(WheelType wheel) const
{
	constexpr float SHARES[] = {1, 0, 0.6f, 0};
	return SHARES[wheel / 2] * Radians(FULL_LOCK) * std::clamp(m_Controls.fSteering, -1.0f, 1.0f);
}

void VehicleDynamics::RenderGeometry() const
{
	constexpr uint32_t HULL_COLOUR = 0xFFFF00FF, GROUND_COLOUR = 0xFF0000FF;
	const KRMATRIX hull = GetAttitude() * Translation(m_vPosition);
	ForEachWheel(
	    [&](WheelType wheel)
	    {
		    const KRVECTOR3 foot = GetWheelPosition(wheel);
		    // Flat puts the upper end of the line level with the centre of gravity, which is the
		    // origin of the hull's axes.
		    gRenderUtility->DrawLine(Flat(foot), foot + WORLD_UP * GetRenderOffset(wheel), HULL_COLOUR, GROUND_COLOUR,
		                             RenderUtility::THROUGH_EVERYTHING, &hull);
	    });
}
