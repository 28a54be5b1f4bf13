#pragma once

#include "game/weapons/WeaponTypes.h"

#include <string_view>

// What the program knows of a weapon by its code alone.
struct WeaponFamily
{
	static constexpr int32_t NO_FLASH = -1;

	WeaponCode code;
	std::string_view inFileName;
	const char *shownName;                 // a key of the language files, or null
	const char *optimumRange, *shortRange; // named constants
	int32_t flashMaterial;                 // of the first-person model; a second mode has the next
};

const WeaponFamily &GetWeaponFamily(WeaponCode code); // a plain one for a code that has none
WeaponCode FindWeaponCode(std::string_view fileName);
