#include "game/tactics/GrenadeThrow.h"

#include "engine/foundation/KRMath.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/weapons/AmmoManager.h"
#include "game/weapons/WeaponNode.h"

#include <algorithm>
#include <cfloat>
#include <vector>

namespace
{
constexpr float LOWEST = -45, STEEPEST = 80, BETWEEN_TRIES = 2.5f; // degrees upwards
constexpr float NEAR_ENOUGH = 130;
constexpr float CLOSE_QUARTERS = 400, NEAR_ENOUGH_THERE = 250; // where no ceiling leaves room for a lob
constexpr float STEP = 0.1f;                                   // seconds of flight

// Measured on level ground: what it keeps of its speed when it comes down, and how fast it then rolls out.
constexpr float KEPT_BY_ROLLING = 0.7f, ROLLING_BRAKE = 100;

// A body that the air slows down, from where it leaves the hand
class Flight
{
public:
	Flight(KRVECTOR3 velocity, float lostInASecond) : m_vVelocity(velocity), m_fDrag(-std::log(1 - lostInASecond)) {}

	KRVECTOR3 GetPlace(float seconds) const
	{
		const float glide = m_fDrag > 0 ? (1 - std::exp(-m_fDrag * seconds)) / m_fDrag : seconds;
		const float fall = m_fDrag > 0 ? (seconds - glide) / m_fDrag : Square(seconds) / 2;
		return m_vVelocity * glide - WORLD_UP * (GRAVITY * fall);
	}
	float GetGroundSpeed(float seconds) const { return Length(Flat(m_vVelocity)) * std::exp(-m_fDrag * seconds); }

	// When it comes down to that height; 0 when it never rises above it.
	float FindLanding(float height) const
	{
		float time = 0, before = 0;
		for (bool above = height <= 0; time < LONGEST; before = GetPlace(time).z)
		{
			time += STEP;
			const float now = GetPlace(time).z;
			if (above && now <= height)
				return time - STEP * (height - now) / std::max(before - now, FLT_MIN);
			above = above || now > height;
		}
		return 0;
	}

private:
	static constexpr float LONGEST = 6; // seconds

	KRVECTOR3 m_vVelocity;
	float m_fDrag;
};

float GetRoll(float speed, float seconds)
{
	const float time = std::min(seconds, speed / ROLLING_BRAKE);
	return time * (speed - ROLLING_BRAKE * time / 2);
}

// Down to where it lands, and on to the target
bool IsWayClear(const SkinnedCharacterNode &thrower, const Flight &flight, float end, KRVECTOR3 from, KRVECTOR3 target)
{
	constexpr float THICKNESS = 8, OFF_THE_GROUND = 15;
	constexpr float A_MAN = 100, A_TOUCH = 30; // so near it has met him who stands there, or what the place leans on
	KRSceneContainer *scene = thrower.GetScene();
	KRVECTOR3 place = from;
	bool isThere = false;
	const auto getTo = [&](KRVECTOR3 next)
	{
		if (isThere)
			return true;
		next.z = std::max(next.z, target.z + OFF_THE_GROUND);
		const KRVECTOR3 move = next - place;
		if (const auto hit = gEnvironment->SphereIntersectsAnything(
		        scene, {place, move, THICKNESS, SWEEP_COLLIDEABLE | SWEEP_PORTALS, &thrower}))
			return isThere = Distance(hit->point, target) < (SkinnedCharacterNode::From(hit->node) ? A_MAN : A_TOUCH);
		scene = scene->FollowThroughPortal(place, move);
		place = next;
		return true;
	};
	for (float time = STEP; time < end; time += STEP)
		if (!getTo(from + flight.GetPlace(time)))
			return false;
	return getTo(from + flight.GetPlace(end)) && getTo(target);
}

struct Try
{
	GrenadeThrow way;
	Flight flight;
	float end, error;
};
} // namespace

std::optional<GrenadeThrow> PlanThrow(const SkinnedCharacterNode &thrower, const WeaponNode &grenade, KRVECTOR3 from,
                                      KRVECTOR3 target)
{
	constexpr float SPREAD_OF_ROLL = 0.3f, SPREAD_OF_FLIGHT = 20; // a unit of the one, a second of the other
	const KRVECTOR3 way = target - from, ahead = Normalized(Flat(way));
	const bool rollsOn = grenade.GetWeaponCode() == WEAPON_M8HC; // also when it smokes
	std::vector<Try> tries;
	for (int32_t mode = 0; mode < grenade.GetNumFireModes(); ++mode)
		for (float pitch = LOWEST; pitch <= STEEPEST; pitch += BETWEEN_TRIES)
		{
			const FireModeData &arm = grenade.GetMode(mode);
			const KRVECTOR3 direction = ahead * std::cos(Radians(pitch)) + WORLD_UP * std::sin(Radians(pitch));
			const Flight flight(direction * Length(arm.vVelocity), gAmmoManager->GetDrag(arm.nAmmoType));
			const float landing = flight.FindLanding(way.z);
			if (landing <= 0)
				continue;
			const float fuse = rollsOn ? FLT_MAX : gAmmoManager->GetAmmoTypeData(arm.nAmmoType).fLifetime;
			const float end = std::min(landing, fuse); // it may burst in the air
			const KRVECTOR3 place = flight.GetPlace(end);
			const float roll = GetRoll(KEPT_BY_ROLLING * flight.GetGroundSpeed(end), fuse - end);
			const float miss = std::abs(Length(Flat(place)) + roll - Length(Flat(way))) + std::abs(place.z - way.z);
			const float error = miss + SPREAD_OF_ROLL * roll + SPREAD_OF_FLIGHT * end;
			if (error < (Length(way) < CLOSE_QUARTERS ? NEAR_ENOUGH_THERE : NEAR_ENOUGH))
				tries.push_back({{direction, mode}, flight, end, error});
		}

	std::ranges::sort(tries, {}, &Try::error);
	const auto found = std::ranges::find_if(tries, [&](const Try &one)
	                                        { return IsWayClear(thrower, one.flight, one.end, from, target); });
	return found == tries.end() ? std::nullopt : std::optional(found->way);
}
