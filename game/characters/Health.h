#pragma once

#include <cstdint>

constexpr int32_t FULL_HEALTH = 100;
constexpr int32_t DEAD_HEALTH = -100; // between this and 0 a squad mate is down, and can be saved

// What has hurt somebody; scripts give the number. The difficulty scales all from a blow on, chance all beyond it.
enum DamageCause : uint32_t
{
	DAMAGE_SCRIPT = 0,
	DAMAGE_FATE = 1, // a script kills him, or he has left the world
	DAMAGE_FALL = 2,
	DAMAGE_MELEE = 3,
	DAMAGE_MISSILE = 4, // or the blast of a vehicle
	DAMAGE_BULLET = 5,
	DAMAGE_GRENADE = 6,
	DAMAGE_ROCKET = 7
};
