#pragma once

#include "engine/script/CommandHandler.h"

#include <cstdint>

// The numbers by which characters, brains, screens and saved games speak of weapons.

// A weapon's model, from the name of its file. Several types share one: a scope does not change it.
enum WeaponCode : uint32_t
{
	WEAPON_NONE = 0,
	WEAPON_AK74 = FourCC("ak74"),
	WEAPON_M16 = FourCC("m16"),
	WEAPON_M1911 = FourCC("m191"),
	WEAPON_M203 = FourCC("m203"),
	WEAPON_M249 = FourCC("m249"),
	WEAPON_M40 = FourCC("m40"),
	WEAPON_M590 = FourCC("m590"),
	WEAPON_M67 = FourCC("m67"),
	WEAPON_M8HC = FourCC("m8hc"),
	WEAPON_MOUNTED = FourCC("moun"),
	WEAPON_RPG = FourCC("rpg"),
	WEAPON_RPK = FourCC("rpk"),
	WEAPON_SVD = FourCC("svd")
};

// What it makes of whoever holds it
enum class WeaponRole
{
	RIFLEMAN, // or anybody else
	SNIPER,   // soldiers warn each other of him
	GUNNER,   // he speaks for the squad, and his gun goes to another when he falls
	ROCKETEER // he goes for vehicles, and neither strikes with it nor lies down
};

// The types that characters carry have the numbers of their rows in WeaponManager.cpp, and so have they in saved games.
// There 14 has always been none: no type takes that number.
constexpr int32_t NO_WEAPON_TYPE = 14, WEAPON_TYPES = 15;

enum WeaponType : int32_t
{
	WEAPONTYPE_GRENADE = 0,
	WEAPONTYPE_PISTOL = 1,
	WEAPONTYPE_RIFLE = 2,
	WEAPONTYPE_ANY = 3 // only to search with
};

// A fire mode allows a set of these, and is set to one.
enum RateOfFire : uint32_t
{
	ROF_SINGLE = 0x1,
	ROF_BURST = 0x2,
	ROF_AUTOMATIC = 0x4,
	ROF_SPECIAL = 0x8 // a blow with the butt: the trigger fires nothing
};

// The kinds of ammunition. Saved games count spare rounds in this order, and only what soldiers can carry: that comes
// first, and a new kind last of it.
enum AmmoType : int32_t
{
	AMMO_NONE = -1,
	AMMO_AK47,
	AMMO_AK74,
	AMMO_SMOKE_GRENADE,
	AMMO_M16,
	AMMO_M40,
	AMMO_FRAG_GRENADE,
	AMMO_M203_GRENADE,
	AMMO_M203, // what soldiers carry for the launcher
	AMMO_M249,
	AMMO_M590,
	AMMO_M1911,
	AMMO_RPG7,
	AMMO_RPK,
	AMMO_SVD,

	AMMO_AAV_CANNON,
	AMMO_BMP_CANNON,
	AMMO_BRDM_CANNON,
	AMMO_HELLFIRE,
	AMMO_LAV_CANNON,
	AMMO_M1_CANNON,
	AMMO_MINIGUN,
	AMMO_MORTAR,
	AMMO_TYPES
};
