#pragma once

#include "game/weapons/WeaponTypes.h"

#include <cstdint>
#include <string>

// What a spawned character carries: the asset "loadout_<name>" of kind "lod". docs/levels.md lists its keys.
struct Loadout
{
	// A file or a weapon that does not exist costs a complaint, and leaves him without. An empty name is no mistake.
	static Loadout Read(const std::string &name);
	void RegisterWeapons() const; // while the map loads, so that no spawn has to wait for the disc

	uint32_t nPrimary = NO_WEAPON_TYPE, nSecondary = NO_WEAPON_TYPE; // types of the weapon manager
	int32_t nFragGrenades = 0, nSmokeGrenades = 0;
	int32_t nPistolClips = 0, nRifleClips = 0, nRifleAltClips = 0;
	int32_t nMedKits = 0;
	uint32_t dwArmor = 0; // ArmorFlags
	bool bNightVision = false;
};

constexpr const char *FRAG_GRENADE_TYPE = "grenade_m67";
constexpr const char *SMOKE_GRENADE_TYPE = "grenade_m8hc";
