/*
 * Moves ammunition between a character's spare rounds, counted by type, and the clips of his
 * weapons. A reload goes from InputReload, at once or through a flag that RunReloadRequest looks
 * at later, to StartReload, which asks for the animation. The spare rounds are taken in a separate
 * step, by FinishReload for a whole clip or PartialReload for one round. The same stock is filled
 * by the starting load and by refills, and is written out with the gear he carries on.
 */
#include "game/characters/Arms.h"

#include "engine/foundation/Random.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/campaign/GameData.h"
#include "game/weapons/AmmoManager.h"
#include "game/weapons/WeaponManager.h"
#include "game/weapons/WeaponNode.h"

#include <algorithm>

namespace
{
constexpr float KNOWN_TARGET_SURITY = 0.5f, RELOAD_CALL_CHANCE = 0.25f;
constexpr int32_t REFILL_CLIPS = 4, REFILL_BELTS = 2, MOST_REFILLED_GRENADES = 10;

int32_t GetClipSize(int32_t type)
{
	return gAmmoManager->GetAmmoTypeData(type).nClipSize;
}

// An overfull clip has no room, so Take is not asked for a negative number: 30 - 12 gives 18, 30 -
// 31 gives 0.
int32_t GetRoomInClip(const WeaponNode &weapon)
{
	return std::max(GetClipSize(weapon.GetAmmoType()) - weapon.GetRoundsInClip(), 0);
}
} // namespace

void SpareAmmunition::Set(int32_t type, int64_t rounds)
{
	// The cast turns a negative type into a huge number, so one comparison refuses both ends.
	// Rounds are clamped in 64 bits before they are narrowed.
	if (static_cast<size_t>(type) < AMMO_TYPES)
		m_anAmmo[type] = static_cast<int32_t>(std::clamp<int64_t>(rounds, 0, INT32_MAX));
}

void SpareAmmunition::Add(int32_t type, int64_t rounds, int64_t most)
{
	// Without this test the min would cut down a stock above the limit. With a limit of 10, 9 and
	// 2 more make 10, while 12 stay 12.
	if (Get(type) < most)
		Set(type, std::min(Get(type) + rounds, most));
}

int32_t SpareAmmunition::Take(int32_t type, int32_t wanted)
{
	// Unlimited ammunition gives all that is wanted and takes nothing off, but a type with no
	// rounds still gives none.
	if (m_bUnlimitedAmmo)
		return Get(type) > 0 ? wanted : 0;
	const int32_t taken = std::min(wanted, Get(type));
	Set(type, Get(type) - taken);
	return taken;
}

// ---- Reloading

bool Arms::HasSpareRoundsFor(const WeaponNode *weapon) const
{
	return weapon && m_Ammunition.Get(weapon->GetAmmoType()) > 0;
}

bool Arms::HasRoundsFor(const WeaponNode *weapon) const
{
	return (weapon && weapon->HasAmmo()) || HasSpareRoundsFor(weapon);
}

bool Arms::NeedsReload() const
{
	return HasSpareRounds() && GetEquippedWeapon()->GetRoundsInClip() == 0;
}

// The animation that has brought the weapon up is still running, so the frame starts the reload when it can.
void Arms::ReloadIfEmpty()
{
	if (gGameData->GetDifficulty() != DIFFICULTY_SIMULATION && NeedsReload())
		m_Attack.m_bReloadRequested = true;
}

// When the state does not allow a reload, the wish is remembered only during a transition; |=
// keeps a request made before.
void Arms::InputReload()
{
	const WeaponNode *weapon = GetEquippedWeapon();
	const bool isFull =
	    weapon && weapon->GetRoundsInClip() >= gAmmoManager->GetAmmoTypeData(weapon->GetAmmoType()).nClipSize;
	if (isFull || m_Man.GetAnimState().IsReloading())
		return;
	if (m_Man.GetAnimState().CanReload())
		StartReload();
	else
		m_Attack.m_bReloadRequested |= m_Man.GetAnimState().IsTransitioning(); // as by the shot that is still kicking
}

void Arms::RunReloadRequest()
{
	if (!m_Attack.m_bReloadRequested || !m_Man.GetAnimState().CanReload())
		return;
	// Cleared first, so a request that InputReload refuses, as for a full clip, is dropped and not
	// tried again.
	m_Attack.m_bReloadRequested = false;
	InputReload();
}

void Arms::StartReload()
{
	if (!HasSpareRounds() || GetEquippedWeapon()->IsGrenade())
		return;
	for (int32_t levels = 0; levels < 2 && m_Man.GetOptics().IsZoomed(); ++levels)
		m_Man.GetOptics().ChangeZoomLevel(-1);
	// FinishReload resumes the suspended zoom, while PartialReload forgets it.
	m_Man.GetOptics().SuspendZoom();
	if (!m_Man.GetAnimState().CanReload())
		return;

	m_Man.GetUpperBody().NoteAction();
	m_Man.DoInputAnimStateDesired(REQUEST_RELOAD);
	GetEquippedWeapon()->Reload();
	AnnounceReload();
}

// Men led by the player report the reload. An enemy calls only with a target above the surity
// limit, another active member in his team and a draw under RELOAD_CALL_CHANCE.
void Arms::AnnounceReload()
{
	const Team *team = m_Man.GetTeam();
	if (!m_Man.GetAI() || !team)
		return;
	if (m_Man.IsLedByPlayer())
		m_Man.Speak("reload_red");
	else if (team->IsOn(SIDE_ENEMY) && m_Man.GetAI()->HasTargetsAboveSurity(KNOWN_TARGET_SURITY) &&
	         team->GetNumMembersActive() > 1 && RandomShare() < RELOAD_CALL_CHANCE)
		m_Man.Speak("intense_engagethem");
}

// The least of most, the room in the clip and the stock decides. For a clip of 30 holding 12,
// FinishReload's INT32_MAX comes down to 18, and with 10 spare rounds to 10. With m_bPlayerSpawn
// set, nothing moves.
void Arms::LoadRounds(WeaponNode &weapon, int32_t most)
{
	if (!m_Man.GetIdentity().m_bPlayerSpawn)
		weapon.AddRoundsToCurrentClip(m_Ammunition.Take(weapon.GetAmmoType(), std::min(most, GetRoomInClip(weapon))));
}

void Arms::AnnounceLoaded()
{
	if (m_Man.GetAI() && m_Man.IsLedByPlayer() && !GetEquippedWeapon()->IsGrenade())
		m_Man.Speak("reload_green");
}

void Arms::FinishReload()
{
	WeaponNode *weapon = GetEquippedWeapon();
	if (!weapon)
		return;
	LoadRounds(*weapon, INT32_MAX);
	m_Man.GetOptics().ResumeZoom();
	AnnounceLoaded();
}

// Loads one round a call until the clip is full or the spare rounds are out. A clip of 6 that
// holds 4, with 5 to spare, takes two calls, and the second ends the animation.
void Arms::PartialReload()
{
	WeaponNode *weapon = GetEquippedWeapon();
	if (!weapon)
		return;
	m_Man.GetOptics().ForgetSuspendedZoom();
	LoadRounds(*weapon, 1);
	if (HasSpareRounds() && GetRoomInClip(*weapon) > 0)
		return;
	AnnounceLoaded();
	m_Man.DoInputAnimStateDesired(REQUEST_END_RELOAD);
}

// Takes a grenade from the stock only when none is loaded, which is why CountGrenades adds the
// loaded one to the spare ones.
void Arms::LoadGrenade(WeaponNode &grenade)
{
	if (grenade.GetRoundsInClip() == 0)
		grenade.AddRoundsToCurrentClip(m_Ammunition.Take(grenade.GetAmmoType(), 1));
}

// ---- What he has

bool Arms::HasAmmo() const
{
	return std::ranges::any_of(m_Ammunition.m_anAmmo, [](int32_t rounds) { return rounds > 0; });
}

int32_t Arms::CountGrenades(WeaponSlot slot) const
{
	const WeaponNode *grenade = GetWeapon(slot);
	return grenade ? m_Ammunition.Get(grenade->GetAmmoType()) + grenade->GetRoundsInClip() : 0;
}

void Arms::LoadStartingAmmoClips(int32_t secondary, int32_t primary, int32_t primaryAlt, int32_t frag, int32_t smoke,
                                 bool onlyRaise)
{
	// Skips slots without a weapon and modes the weapon lacks. Six clips of 30 make 180; with
	// onlyRaise a stock of 200 stays. Without it, when two calls meet the same type the later one
	// replaces the earlier, so the order below counts.
	const auto load = [&](WeaponSlot slot, int32_t mode, std::optional<int32_t> clips)
	{
		const WeaponNode *weapon = GetWeapon(slot);
		if (!weapon || mode >= weapon->GetNumFireModes())
			return;
		const int32_t type = weapon->GetMode(mode).nAmmoType;
		const AmmoTypeData &data = gAmmoManager->GetAmmoTypeData(type);
		const int64_t rounds = int64_t{clips.value_or(data.nInitialClips)} * data.nClipSize;
		if (!onlyRaise || rounds > m_Ammunition.Get(type))
			m_Ammunition.Set(type, rounds);
	};
	load(SLOT_PRIMARY, 0, primary);
	load(SLOT_PRIMARY, 1, primaryAlt);
	load(SLOT_SECONDARY, 0, secondary);
	// No parameter covers this mode, so it takes the type's own nInitialClips.
	load(SLOT_SECONDARY, 1, std::nullopt);
	load(SLOT_FRAG, 0, frag);
	load(SLOT_SMOKE, 0, smoke);
}

void Arms::RefillHalvecAmmo()
{
	const int32_t type = GetPrimaryWeapon() ? GetPrimaryWeapon()->GetMode(0).nAmmoType : AMMO_NONE;
	const bool isGunner = !m_Man.IsPlayer() && type == AMMO_M249; // belts are all that he can carry
	const int32_t grenades = m_Man.IsPlayer() ? 2 : isGunner ? 0 : 1;
	m_Ammunition.Add(type, int64_t{isGunner ? REFILL_BELTS : REFILL_CLIPS} * GetClipSize(type));
	m_Ammunition.Add(AMMO_FRAG_GRENADE, grenades, MOST_REFILLED_GRENADES);
	m_Ammunition.Add(AMMO_SMOKE_GRENADE, grenades, MOST_REFILLED_GRENADES);
	m_Ammunition.Add(AMMO_M203, m_Man.IsPlayer() ? 1 : 0, MOST_REFILLED_GRENADES);

	// Only a character without a brain passes the refill on, and only to living mates with one.
	// They fail this test in turn, so the calls go one level deep.
	if (m_Man.GetTeam() && !m_Man.GetAI())
		for (SkinnedCharacterNode *mate : m_Man.GetTeam()->GetMembers())
			if (mate->GetAI() && mate->GetWounds().GetHealth() > 0)
				mate->GetArms().RefillHalvecAmmo();
}

void Arms::HandleRefillAmmo()
{
	RefillHalvecAmmo();
	m_Man.PlaySound("ch_ac_2health");
}

// ---- What he takes into the next map

namespace
{
CarriedGear::Gun DescribeGun(const WeaponNode *weapon)
{
	CarriedGear::Gun gun;
	if (!weapon || weapon->GetWeaponType() == NO_WEAPON_TYPE)
		return gun;
	gun.code = weapon->GetWeaponType();
	gun.name = WeaponManager::GetTypeName(gun.code);
	for (int32_t mode = 0; mode < weapon->GetNumFireModes(); ++mode)
		gun.rounds[mode] = weapon->GetMode(mode).nRounds;
	return gun;
}
} // namespace

CarriedGear Arms::GetCarriedGear() const
{
	CarriedGear gear;
	gear.guns = {DescribeGun(GetPrimaryWeapon()), DescribeGun(GetSecondaryWeapon())};
	gear.grenades = {CountGrenades(SLOT_FRAG), CountGrenades(SLOT_SMOKE)};
	for (int32_t type = 0; type < CarriedGear::AMMO_KINDS; ++type)
	{
		gear.reserve[type] = m_Ammunition.Get(type);
		gear.ammoHashes[type] = AmmoManager::GetNameCode(type);
	}
	gear.medKits = m_nMedKits;
	for (const WeaponSlot slot : {SLOT_PRIMARY, SLOT_SECONDARY})
		if (const WeaponNode *gun = GetWeapon(slot))
			gear.gunRates[slot] = static_cast<uint8_t>(gun->GetMode(0).dwRate);
	gear.nightVision = m_Man.GetOptics().IsNightVisionOn();

	// On a ladder and at a mounted gun his hands are empty.
	const WeaponNode *last = m_Weapons.m_pLastWeapon ? m_Weapons.m_pLastWeapon.Get() : GetPrimaryWeapon();
	// Falls back to the last weapon and then the primary one, so held can still be null; holdsGun
	// covers that for the mode and the rate.
	const WeaponNode *held = GetEquippedWeapon() ? GetEquippedWeapon() : last;
	const bool holdsGun = held && !held->IsGrenade();
	gear.slotInHand = FindSlot(held);
	gear.fireMode = holdsGun ? held->GetFireMode() : 0;
	gear.rateOfFire = holdsGun ? held->GetRateOfFire() : ROF_SINGLE;
	if (!holdsGun && FindSlot(m_Weapons.m_pWeaponToReequip.Get()) == SLOT_SECONDARY)
		gear.lastGun = CarriedGear::SECONDARY;
	return gear;
}

void Arms::InputUseMedKit(SkinnedCharacterNode &patient)
{
	if (m_nMedKits != 0)
		patient.GetWounds().UseMedKit(m_Man.GetLastUpdateTime());
}
