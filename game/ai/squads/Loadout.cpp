#include "game/ai/squads/Loadout.h"

#include "engine/files/Asset.h"
#include "engine/files/FileKeys.h"
#include "engine/foundation/Complaint.h"
#include "game/characters/SkinnedCharacterState.h"
#include "game/weapons/WeaponManager.h"

namespace
{
constexpr uint32_t BODY_ARMOR = ARMOR_LIGHT | ARMOR_HEAVY, HEAD_ARMOR = ARMOR_HELMET | ARMOR_HEAVY_HELMET;
constexpr uint32_t KEVLAR = 34;

template <uint32_t Loadout::*WEAPON>
void ReadWeapon(Loadout &loadout, TextReader &text)
{
	const std::string name = text.FindValue();
	loadout.*WEAPON = WeaponManager::WeaponTypeIDFromTypeString(name.c_str());
	if (loadout.*WEAPON == NO_WEAPON_TYPE)
		text.Complain("there is no weapon \"" + name + '"');
}

template <int32_t Loadout::*COUNT>
void ReadCount(Loadout &loadout, TextReader &text)
{
	loadout.*COUNT = FindCount(text);
}

constexpr FileKey<Loadout> WEAPON_KEYS[] = {
    {"rifle", ReadWeapon<&Loadout::nPrimary>},
    {"pistol", ReadWeapon<&Loadout::nSecondary>},
};

constexpr FileKey<Loadout> MISC_KEYS[] = {
    {"kevlar", [](Loadout &loadout, TextReader &) { loadout.dwArmor = KEVLAR; }},
    {"bodyarmor",
     [](Loadout &loadout, TextReader &text) { loadout.dwArmor = FindCount(text) | (loadout.dwArmor & HEAD_ARMOR); }},
    {"headarmor", [](Loadout &loadout, TextReader &text)
     { loadout.dwArmor = FindCount(text) * ARMOR_HELMET | (loadout.dwArmor & BODY_ARMOR); }},
    {"nightvision", [](Loadout &loadout, TextReader &) { loadout.bNightVision = true; }},
    {"pistolclips", ReadCount<&Loadout::nPistolClips>},
    {"rifleclips", ReadCount<&Loadout::nRifleClips>},
    {"riflealtclips", ReadCount<&Loadout::nRifleAltClips>},
    {"fraggrenades", ReadCount<&Loadout::nFragGrenades>},
    {"smokegrenades", ReadCount<&Loadout::nSmokeGrenades>},
    {"medkits", ReadCount<&Loadout::nMedKits>},
};
} // namespace

Loadout Loadout::Read(const std::string &name)
{
	const Asset file("lod", "loadout_" + name);
	if (!file && !name.empty())
		Complain("loadout_" + name + ".lod", "there is no such loadout");

	Loadout loadout;
	for (TextReader text(file); text.NextLine();)
	{
		if (text.Take("[weap"))
			ReadSection(WEAPON_KEYS, loadout, text);
		else if (text.Take("[misc]"))
			ReadSection(MISC_KEYS, loadout, text);
		else if (!text.Take("[accessories]")) // of which he has none
			text.Reject(text.PeekWord());
		else
			while (text.NextInSection())
				continue;
	}
	return loadout;
}

void Loadout::RegisterWeapons() const
{
	for (const uint32_t type : {nPrimary, nSecondary, WeaponManager::WeaponTypeIDFromTypeString(FRAG_GRENADE_TYPE),
	                            WeaponManager::WeaponTypeIDFromTypeString(SMOKE_GRENADE_TYPE)})
		gWeaponManager->RegisterWeapon(type);
}
