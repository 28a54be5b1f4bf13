#include "game/ai/squads/Spawner.h"

#include "engine/files/KRAssetManager.h"
#include "engine/foundation/Complaint.h"
#include "engine/foundation/KRMath.h"
#include "engine/foundation/KRText.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/script/Commander.h"
#include "engine/script/TimeManager.h"
#include "game/ai/AIManager.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/squads/Team.h"
#include "game/characters/CharacterManager.h"
#include "game/characters/CharacterVoice.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/HalvecsApp.h"
#include "game/flow/campaign/GameData.h"
#include "game/weapons/AmmoManager.h"
#include "game/weapons/WeaponManager.h"
#include "game/weapons/WeaponNode.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr float HIP_HEIGHT = 30; // a spawner stands on the ground
constexpr float SECONDS_TO_FIND_FLOOR = 20;
constexpr int32_t HEALTH_TO_GO_ON = FULL_HEALTH / 2;
constexpr CHARACTER_VOICE_ID VOICE_PLAYER_B = 1, VOICE_PLAYER_W = 4, VOICE_TEAM_B1 = 6, VOICE_TEAM_B2 = 7;

// Null for a type that is none.
WeaponNode *MakeWeapon(SkinnedCharacterNode &holder, uint32_t type, const std::string &name)
{
	WeaponNode *weapon = gWeaponManager->AcquireWeapon(type, name.c_str(), holder.IsPlayer());
	if (!weapon)
		return nullptr;
	weapon->SetScene(holder.GetScene());
	weapon->SetAIHeld(holder.IsNotPlayer());
	return weapon;
}

void HandOutWeapons(SkinnedCharacterNode &character, const Loadout &loadout)
{
	const std::string name = character.GetName();
	const auto makeGrenade = [&](const char *type)
	{ return MakeWeapon(character, WeaponManager::WeaponTypeIDFromTypeString(type), type + name); };
	character.GetArms().SetPrimaryWeapon(MakeWeapon(character, loadout.nPrimary, "primary" + name + "0"));
	character.GetArms().SetSecondaryWeapon(MakeWeapon(character, loadout.nSecondary, "secondary" + name + "0"));
	if (loadout.nFragGrenades > 0)
		character.GetArms().SetFragGrenade(makeGrenade(FRAG_GRENADE_TYPE));
	if (loadout.nSmokeGrenades > 0)
		character.GetArms().SetSmokeGrenade(makeGrenade(SMOKE_GRENADE_TYPE));
}

void TakeUpGun(SkinnedCharacterNode &character, bool secondary)
{
	WeaponNode *wanted = character.GetArms().GetWeapon(secondary ? SLOT_SECONDARY : SLOT_PRIMARY);
	if (WeaponNode *gun = wanted ? wanted : character.GetArms().GetWeapon(secondary ? SLOT_PRIMARY : SLOT_SECONDARY))
		character.GetArms().EquipAribitaryWeapon(gun);
}

void LoadCarriedRounds(SkinnedCharacterNode &character, const CarriedGear &gear)
{
	for (const WeaponSlot slot : {SLOT_PRIMARY, SLOT_SECONDARY})
		if (WeaponNode *gun = character.GetArms().GetWeapon(slot))
		{
			for (int32_t mode = 0; mode < std::min<int32_t>(gun->GetNumFireModes(), 2); ++mode)
				gun->SetRoundsInClip(mode, gear.guns[slot].rounds[mode]);
			gun->SetRateOfFire(gear.gunRates[slot]);
		}

	// Some types share their four letters, so the place in the list counts first.
	for (int32_t index = 0; index < std::ssize(gear.reserve); ++index)
	{
		const uint32_t code = gear.ammoHashes[index];
		character.GetArms().GetAmmunition().Set(
		    code == AmmoManager::GetNameCode(index) ? index : gAmmoManager->GetAmmoTypeIndexByHash(code),
		    gear.reserve[index]);
	}
	for (const WeaponSlot slot : {SLOT_FRAG, SLOT_SMOKE}) // the one that is ready is no spare one
		if (WeaponNode *grenade = character.GetArms().GetWeapon(slot))
			grenade->SetRoundsInClip(0, gear.grenades[slot - SLOT_FRAG] -
			                                character.GetArms().GetAmmunition().Get(grenade->GetAmmoType()));
}

void TakeUpAsCarried(SkinnedCharacterNode &character, const CarriedGear &gear)
{
	const bool grenade = gear.slotInHand == CarriedGear::FRAG || gear.slotInHand == CarriedGear::SMOKE;
	if (gear.slotInHand == CarriedGear::PRIMARY && gear.fireMode == 1)
		character.GetArms().ForceEquippedWeaponSlotNumber(FORCE_LAUNCHER);
	else
		TakeUpGun(character, (grenade ? gear.lastGun : gear.slotInHand) == CarriedGear::SECONDARY);
	if (grenade)
	{
		character.GetArms().SetWeaponToReequip(character.GetArms().GetEquippedWeapon());
		character.GetArms().ForceEquippedWeaponSlotNumber(gear.slotInHand == CarriedGear::FRAG ? FORCE_FRAG
		                                                                                       : FORCE_SMOKE);
		return;
	}
	if (WeaponNode *gun = character.GetArms().GetEquippedWeapon())
		gun->SetRateOfFire(gear.rateOfFire);
}

void HandToPlayer(SkinnedCharacterNode &character)
{
	gHalvecsApp->SetViewPortFocusNode(character);
	character.EnterFirstPersonMode();
	const CHARACTER_VOICE_ID voice = character.GetVoice().GetVoiceID();
	const bool setB = voice == VOICE_TEAM_B1 || voice == VOICE_TEAM_B2 || voice == VOICE_PLAYER_B;
	character.GetVoice().SetVoiceID(setB ? VOICE_PLAYER_B : VOICE_PLAYER_W);
	gHalvecsApp->SetInputFocus(&character);
}
} // namespace

void Spawner::LoadWeaponLoadout()
{
	m_Loadout = Loadout::Read(m_Spawn.sLoadout);
	m_Loadout.RegisterWeapons();
}

// The player's mates are those whom the campaign has drawn from the roster, whatever the map says.
void Spawner::LoadProfile()
{
	if (m_nProfile != CharacterManager::NO_PROFILE)
		return;
	std::string profile = m_Spawn.sProfile;
	if (m_Spawn.nTeam == PLAYER_TEAM && m_Spawn.nSlot > 0)
	{
		const PlatoonMember *mate = gGameData->GetHalvecFromPlatoon(m_Spawn.nSlot);
		if (!mate)
			return;
		m_Spawn.sProfile = mate->name;
		m_Spawn.sName = LowerCase(mate->name);
		profile = mate->name + "_" + std::to_string(mate->missionMark);
	}
	if (profile.empty())
		return;

	// The manager would answer with the player's profile, and a second player would take the view.
	const std::string asset = "profile_" + profile;
	if (gAssetManager->AssetExists("prf", asset.c_str()) || IsOfPlayer())
		m_nProfile = gCharacterManager->RegisterProfile(asset.c_str());
	else
		Complain(asset, "is no profile");
}

bool Spawner::IsOfSquad() const
{
	return m_Spawn.nTeam == PLAYER_TEAM && IsPlayer(m_Spawn.nSlot);
}

// Null when he comes as the map describes him.
const PlayerStats *Spawner::GetCarriedState() const
{
	return IsOfSquad() && gGameData->IsSquadCarried() ? &gGameData->GetPlayerStats(m_Spawn.nSlot) : nullptr;
}

bool Spawner::HasFallen() const
{
	if (const PlayerStats *carried = GetCarriedState())
		return carried->carriedHealth <= 0;
	const PlatoonMember *mate = IsOfSquad() ? gGameData->GetHalvecFromPlatoon(m_Spawn.nSlot) : nullptr;
	return mate && !mate->IsFit(); // and nobody has taken his place
}

SkinnedCharacterNode *Spawner::CreateSpawnCharacter(bool now)
{
	if (m_nProfile == CharacterManager::NO_PROFILE || m_Spawn.bInactive || HasFallen())
		return nullptr;
	const bool resurrected = m_pCharacter && (m_bAlive || GetCharacter()->GetWounds().IsDead());
	if (resurrected)
		GetCharacter()->GetWounds().Resurrect();
	else
		ReplaceCharacter();
	SkinnedCharacterNode *character = GetCharacter();
	if (!character)
		return nullptr;

	m_bAlive = true;
	m_Spawn.sName = character->GetName();
	character->SetSpawner(this);
	Enlist(*character);
	PutInPlace(*character);
	if (character->IsPlayer())
		character->GetFirstPerson().SetFirstPersonMesh(gCharacterManager->AcquireFirstPersonMesh());
	else
		gAIManager->CreateAIForCharacter(*character);
	character->DoInitialBind();
	Outfit(*character);
	if (resurrected)
		character->GetArms().RestoreWeaponStates();
	Instruct(*character);

	const bool shown = now && IsCheckpointCurrent();
	if (shown)
		ShowCharacter(*character);
	if (character->IsPlayer())
		HandToPlayer(*character);
	if (const PlayerStats *carried = GetCarriedState();
	    carried && carried->gear.nightVision && !character->GetOptics().IsNightVisionOn())
		character->GetOptics().InputToggleNightVision(); // which needs his view
	character->UpdateNodeTime(gTimeManager->GetGameTime());
	character->Refresh(gTimeManager->GetGameTime());
	if (!shown)
		character->SetVisible(false);
	return character;
}

// The last one is bound, or has fled and is about to be deleted: he cannot come back. Scripts know whoever is at the
// spawner by the name, so he gives it up.
void Spawner::ReplaceCharacter()
{
	SkinnedCharacterNode *former = GetCharacter();
	if (former)
	{
		gCommander->UnregisterCommandHandler(former);
		former->SetSpawner(nullptr);
		m_Replaced.emplace_back(former);
	}
	m_pCharacter = gCharacterManager->AcquireCharacter(m_nProfile, m_Spawn.sName.c_str());
	if (former)
		gCommander->RegisterCommandHandler(former);
}

void Spawner::ShowCharacter(SkinnedCharacterNode &character)
{
	Disable();
	character.RegisterPhysics(OBJECT_CHARACTER);
	character.SetVisible(true);
}

void Spawner::Enlist(SkinnedCharacterNode &character)
{
	if (m_Spawn.nTeam == NO_TEAM && gCharacterManager->GetCharacterType(m_nProfile) == CHARACTER_TYPE_HALVEC)
		m_Spawn.nTeam = PLAYER_TEAM;
	character.SetTeam(m_Spawn.nTeam, m_Spawn.nSlot);
	if (!std::exchange(m_bCounted, false) && character.GetTeam() && character.GetTeam()->IsOn(SIDE_CIVILIAN))
		++gGameData->GetLevelCounts().civiliansSpawned;
	// A checkpoint that was reached under fire with the last breath would otherwise be lost at every restart.
	if (const PlayerStats *carried = GetCarriedState())
		character.GetWounds().SetCarriedHealth(
		    std::max(carried->carriedHealth, gGameData->IsRestoring() ? HEALTH_TO_GO_ON : 0));
}

void Spawner::PutInPlace(SkinnedCharacterNode &character) const
{
	character.SetMaterialColor(GetMaterialColor());
	character.SetCastShadow(m_Spawn.bCastsShadows);
	character.Place(GetTransform() * Translation(WORLD_UP * HIP_HEIGHT));
	character.SetScene(GetScene());
	character.SetFloorTrackTime(SECONDS_TO_FIND_FLOOR);
	character.SetPathPoint(m_nPathPoint);
}

void Spawner::Outfit(SkinnedCharacterNode &character) const
{
	Loadout loadout = m_Loadout;
	const PlayerStats *carried = GetCarriedState();
	if (carried)
	{
		const CarriedGear &gear = carried->gear;
		loadout.nPrimary = gear.guns[CarriedGear::PRIMARY].code;
		loadout.nSecondary = gear.guns[CarriedGear::SECONDARY].code;
		loadout.nFragGrenades = std::max(loadout.nFragGrenades, gear.grenades[0]); // he may find new ones
		loadout.nSmokeGrenades = std::max(loadout.nSmokeGrenades, gear.grenades[1]);
		HandOutWeapons(character, loadout);
		LoadCarriedRounds(character, gear);
		TakeUpAsCarried(character, gear);
	}
	else
	{
		HandOutWeapons(character, loadout);
		character.GetArms().LoadStartingAmmoClips(loadout.nPistolClips, loadout.nRifleClips, loadout.nRifleAltClips,
		                                          loadout.nFragGrenades, loadout.nSmokeGrenades, false);
		TakeUpGun(character, false);
	}

	if (IsOfPlayer())
	{
		uint32_t &kept = gGameData->GetSupport().medKitsLeft;
		loadout.nMedKits = kept = carried ? kept : loadout.nMedKits;
	}
	character.GetArms().SetMedKits(loadout.nMedKits);
	character.GetIdentity().m_nArmor = loadout.dwArmor;
	character.GetOptics().SetNightVision(loadout.bNightVision || m_Spawn.nTeam == PLAYER_TEAM);
}

void Spawner::Instruct(SkinnedCharacterNode &character) const
{
	HalvecsAI *brain = character.GetAI();
	if (!brain)
		return;
	gCharacterManager->ApplyPsychProfile(character, m_nProfile);
	if (const PlayerStats *carried = GetCarriedState())
	{
		brain->GetMoraleTrait().CarryOver(carried->carriedPsyche[0]);
		brain->GetDisciplineTrait().CarryOver(carried->carriedPsyche[1]);
	}
	brain->SetDeaf(m_Spawn.bDeaf);
	brain->ForceTactic(m_Spawn.dwTactic == TACTIC_HOLD ? TACTIC_NONE : m_Spawn.dwTactic);
}
