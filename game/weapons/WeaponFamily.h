#pragma once

#include "game/weapons/WeaponTypes.h"

#include <span>
#include <string_view>

enum ANIMATION_STATE : int32_t;

// How a brain's finger treats the trigger
enum class FireHabit
{
	SHOTS, // one by one, slowly
	SHOTS_OR_BURSTS,
	SHOTS_OR_AUTOMATIC,
	MACHINE_GUN
};

// What the program knows of a weapon by its code alone.
struct WeaponFamily
{
	static constexpr int32_t NO_FLASH = -1;

	WeaponCode code;
	std::string_view name;                 // within a file's name, and in a profile's list of accuracies
	const char *shownName;                 // a key of the language files, or null
	const char *optimumRange, *shortRange; // named constants
	int32_t flashMaterial;                 // of the first-person model; a second mode has the next
	ANIMATION_STATE posture;               // of whoever holds it standing
	FireHabit habit;
	RateOfFire suppressingRate; // of whoever keeps an enemy's head down
	WeaponRole role = WeaponRole::RIFLEMAN;
};
std::span<const WeaponFamily> GetWeaponFamilies();
const WeaponFamily &GetWeaponFamily(WeaponCode code); // a plain one for a code that has none
WeaponCode FindWeaponCode(std::string_view fileName);
