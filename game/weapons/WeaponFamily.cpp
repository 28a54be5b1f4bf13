/*
 * Holds one constant table of weapon traits and answers look-ups in it. FindWeaponCode turns a
 * file name into a code, and GetWeaponFamily turns the code into its row. A miss in the first
 * gives WEAPON_NONE, which the second answers with PLAIN, so the two chain without a check between
 * them. The rows are constants, so references and spans to them stay valid for the whole run.
 */
#include "game/weapons/WeaponFamily.h"

#include "game/characters/states/AnimState.h"

#include <algorithm>

namespace
{
using enum FireHabit;
constexpr int32_t NO_FLASH = WeaponFamily::NO_FLASH;

// The first whose name is in a file's name gives its code.
// clang-format off
constexpr WeaponFamily FAMILIES[] = {
	{WEAPON_M16,     "m16",       "weapon_m16",   "M16OptimumRange",     "M16ShortRange",     3,
	     STATE_M16_IDLE,     SHOTS_OR_BURSTS,    ROF_BURST},
	{WEAPON_M203,    "m203",      "weapon_m203",  "M203OptimumRange",    "M203ShortRange",    3,
	     STATE_ASSAULT_IDLE, SHOTS,              ROF_BURST},
	{WEAPON_M249,    "m249",      "weapon_m249",  "M249OptimumRange",    "M249ShortRange",    2,
	     STATE_HEAVY_IDLE,   MACHINE_GUN,        ROF_AUTOMATIC, WeaponRole::GUNNER},
	{WEAPON_AK74,    "ak74",      "weapon_ak74",  "AK74OptimumRange",    "AK74ShortRange",    2,
	     STATE_AK74_IDLE,    SHOTS_OR_AUTOMATIC, ROF_AUTOMATIC},
	{WEAPON_M1911,   "m1911",     "weapon_m1911", "M1911OptimumRange",   "M1911ShortRange",   1,
	     STATE_PISTOL_IDLE,  SHOTS,              ROF_SINGLE},
	{WEAPON_RPG,     "rpg",       "weapon_rpg",   "RPGOptimumRange",     "RPGShortRange",     NO_FLASH,
	     STATE_RPG_IDLE,     SHOTS,              ROF_SINGLE,    WeaponRole::ROCKETEER},
	{WEAPON_RPK,     "rpk",       "weapon_rpk",   "RPKOptimumRange",     "RPKShortRange",     2,
	     STATE_RPK_IDLE,     MACHINE_GUN,        ROF_AUTOMATIC},
	{WEAPON_SVD,     "svd",       "weapon_svd",   "SVDOptimumRange",     "SVDShortRange",     4,
	     STATE_SVD_IDLE,     SHOTS,              ROF_SINGLE,    WeaponRole::SNIPER},
	{WEAPON_MOUNTED, "mountedm2", nullptr,        "DefaultOptimumRange", "DefaultShortRange", NO_FLASH,
	     STATE_NONE,         SHOTS,              ROF_SINGLE},
	{WEAPON_M40,     "m40",       "weapon_m40",   "M40OptimumRange",     "M40ShortRange",     NO_FLASH,
	     STATE_SVD_IDLE,     SHOTS,              ROF_SINGLE},
	{WEAPON_M590,    "m590",      "weapon_m590",  "M590OptimumRange",    "M590ShortRange",    2,
	     STATE_SHOTGUN_IDLE, SHOTS,              ROF_SINGLE},
	{WEAPON_M67,     "m67",       "weapon_m67",   "GrenadeOptimumRange", "GrenadeShortRange", NO_FLASH,
	     STATE_GRENADE_IDLE, SHOTS,              ROF_SINGLE},
	{WEAPON_M8HC,    "m8hc",      "weapon_m8hc",  "GrenadeOptimumRange", "GrenadeShortRange", NO_FLASH,
	     STATE_GRENADE_IDLE, SHOTS,              ROF_SINGLE},
};
// clang-format on
constexpr WeaponFamily PLAIN = {WEAPON_NONE, "",    nullptr,   "DefaultOptimumRange", "DefaultShortRange", NO_FLASH,
                                STATE_NONE,  SHOTS, ROF_SINGLE};
// A row cut short leaves its suppressingRate at zero, which fails the test. The role after it may
// be left out, as in the M16 row, and isn't checked.
static_assert(std::ranges::all_of(FAMILIES, &WeaponFamily::suppressingRate), "a column is missing");
} // namespace

std::span<const WeaponFamily> GetWeaponFamilies()
{
	return FAMILIES;
}

const WeaponFamily &GetWeaponFamily(WeaponCode code)
{
	// Codes are compared, not used as positions, so the order of the rows doesn't matter here.
	const auto found = std::ranges::find(FAMILIES, code, &WeaponFamily::code);
	return found == std::end(FAMILIES) ? PLAIN : *found;
}

WeaponCode FindWeaponCode(std::string_view fileName)
{
	// Row order decides when a file name holds two of them: m16_m203 gives WEAPON_M16, for that
	// row comes first. The match is case-sensitive and may lie anywhere in the name. An empty name
	// would match every file, so PLAIN has to stay out of the table.
	for (const WeaponFamily &family : FAMILIES)
		if (fileName.find(family.name) != fileName.npos)
			return family.code;
	return WEAPON_NONE;
}
