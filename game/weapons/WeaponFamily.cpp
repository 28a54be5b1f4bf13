#include "game/weapons/WeaponFamily.h"

#include <algorithm>

namespace
{
constexpr int32_t NO_FLASH = WeaponFamily::NO_FLASH;

// The first that a file's name contains gives its code.
constexpr WeaponFamily FAMILIES[] = {
    {WEAPON_M16, "m16", "weapon_m16", "M16OptimumRange", "M16ShortRange", 3},
    {WEAPON_M203, "m203", "weapon_m203", "M203OptimumRange", "M203ShortRange", 3},
    {WEAPON_M249, "m249", "weapon_m249", "M249OptimumRange", "M249ShortRange", 2},
    {WEAPON_M40, "m40", "weapon_m40", "M40OptimumRange", "M40ShortRange", NO_FLASH},
    {WEAPON_AK74, "ak74", "weapon_ak74", "AK74OptimumRange", "AK74ShortRange", 2},
    {WEAPON_M67, "m67", "weapon_m67", "GrenadeOptimumRange", "GrenadeShortRange", NO_FLASH},
    {WEAPON_M8HC, "m8hc", "weapon_m8hc", "GrenadeOptimumRange", "GrenadeShortRange", NO_FLASH},
    {WEAPON_M1911, "m191", "weapon_m1911", "M1911OptimumRange", "M1911ShortRange", 1},
    {WEAPON_RPG, "rpg", "weapon_rpg", "RPGOptimumRange", "RPGShortRange", NO_FLASH},
    {WEAPON_RPK, "rpk", "weapon_rpk", "RPKOptimumRange", "RPKShortRange", 2},
    {WEAPON_SVD, "svd", "weapon_svd", "SVDOptimumRange", "SVDShortRange", 4},
    {WEAPON_M590, "m590", "weapon_m590", "M590OptimumRange", "M590ShortRange", 2},
    {WEAPON_MOUNTED, "mountedm2", nullptr, "DefaultOptimumRange", "DefaultShortRange", NO_FLASH},
};
constexpr WeaponFamily PLAIN = {WEAPON_NONE, "", nullptr, "DefaultOptimumRange", "DefaultShortRange", NO_FLASH};
} // namespace

const WeaponFamily &GetWeaponFamily(WeaponCode code)
{
	const auto found = std::ranges::find(FAMILIES, code, &WeaponFamily::code);
	return found == std::end(FAMILIES) ? PLAIN : *found;
}

WeaponCode FindWeaponCode(std::string_view fileName)
{
	for (const WeaponFamily &family : FAMILIES)
		if (fileName.find(family.inFileName) != fileName.npos)
			return family.code;
	return WEAPON_NONE;
}
