/*
 * Keeps track of which weapons a man carries, and moves them between the ground, his spine and his
 * hand. A found weapon comes in through PickUpWeapon, which either melts it into spare rounds or
 * puts it into a slot; DropArbitraryWeapon leads it out again as a rigid body. One weapon can be
 * named by several handles at once, as slot, equipped, in hand and last, so whatever gives it up
 * must clear them all through ListReferences. Slots are filled before a change of weapon is
 * started, since that asks for a slot and not for a weapon.
 */
#include "game/characters/Arms.h"

#include "engine/foundation/KRMath.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/settings/KRLanguageStrings.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/campaign/GameData.h"
#include "game/weapons/AmmoManager.h"
#include "game/weapons/WeaponManager.h"
#include "game/weapons/WeaponNode.h"

#include <algorithm>

// What he carries hangs hidden on his spine, and what he holds on his right hand.

namespace
{
constexpr KRVECTOR3 GRENADE_IN_HAND = {2, 0, 0};
constexpr float DEATH_DROP_SPEED = 30, DEATH_DROP_SPIN = 5;
constexpr float DROPPED_HINT_SECONDS = 3;

// The rifle with the launcher fires the plain one's rounds.
bool TakesRoundsOf(const WeaponNode *own, const WeaponNode &found)
{
	// This works one way only. A man with the plain rifle who finds the one with the launcher
	// takes it as a gun, since its launcher is more than rounds.
	return own && (own->GetWeaponCode() == found.GetWeaponCode() ||
	               (own->GetWeaponCode() == WEAPON_M203 && found.GetWeaponCode() == WEAPON_M16));
}
} // namespace

void Arms::CopySettings(const Arms &other)
{
	m_Ammunition = other.m_Ammunition;
	m_Accuracy = other.m_Accuracy;
	m_nMedKits = other.m_nMedKits;
}

// ---- Slots

std::array<Handle<WeaponNode> *, 8> WeaponSlots::ListReferences()
{
	// Every handle of the struct has to stand here. One left out would still name a weapon after
	// he has dropped it.
	return {&m_pEquippedWeapon, &m_pLastWeapon,   &m_pPrimaryWeapon, &m_pSecondaryWeapon,
	        &m_pFragGrenade,    &m_pSmokeGrenade, &m_pWeaponInHand,  &m_pWeaponToReequip};
}

WeaponNode *Arms::GetWeapon(WeaponSlot slot) const
{
	switch (slot)
	{
	case SLOT_PRIMARY:
		return GetPrimaryWeapon();
	case SLOT_SECONDARY:
		return GetSecondaryWeapon();
	case SLOT_FRAG:
		return GetFragGrenade();
	case SLOT_SMOKE:
		return GetSmokeGrenade();
	default:
		return nullptr;
	}
}

WeaponSlot Arms::FindSlot(const WeaponNode *weapon) const
{
	for (const WeaponSlot slot : {SLOT_PRIMARY, SLOT_SECONDARY, SLOT_FRAG, SLOT_SMOKE})
		if (weapon && GetWeapon(slot) == weapon)
			return slot;
	return SLOT_NONE;
}

WeaponNode *Arms::GetPistol() const
{
	WeaponNode *secondary = GetSecondaryWeapon();
	return secondary && secondary->IsNodeOfType(NODECLASS_PISTOL) ? secondary : nullptr;
}

void Arms::SetPrimaryWeapon(WeaponNode *weapon)
{
	WeaponNode *old = GetPrimaryWeapon();
	// Without this the same gun would move on into the secondary slot and fill both.
	if (weapon == old)
		return;
	if (old)
	{
		UnEquipItem();
		// With both slots full the old gun only loses its tie to him; it is not dropped here.
		// PickUpGun therefore drops the spare beforehand, which leaves room for the old one to
		// move to.
		if (GetSecondaryWeapon())
			old->SetOriginatingNode(nullptr);
		else
			SetSecondaryWeapon(old);
	}
	m_Weapons.m_pPrimaryWeapon = weapon;
	Stow(weapon);
	if (old)
		StartEquipRifle(SLOT_PRIMARY, 0, true);
}

void Arms::SetSecondaryWeapon(WeaponNode *weapon)
{
	if (WeaponNode *old = GetSecondaryWeapon())
		old->SetOriginatingNode(nullptr);
	m_Weapons.m_pSecondaryWeapon = weapon;
	Stow(weapon);
}

void Arms::SetFragGrenade(WeaponNode *grenade)
{
	m_Weapons.m_pFragGrenade = grenade;
	Stow(grenade);
}

void Arms::SetSmokeGrenade(WeaponNode *grenade)
{
	m_Weapons.m_pSmokeGrenade = grenade;
	Stow(grenade);
}

void Arms::Stow(WeaponNode *weapon)
{
	if (!weapon)
		return;
	weapon->UnregisterPhysics(); // it may have lain on the ground
	weapon->AttachToBone(&m_Man, m_Man.FindBoneIDByName("bip01_spine"));
	weapon->TakePossession(&m_Man);
	weapon->SetVisible(false);
}

void Arms::EmptyHand()
{
	Stow(GetWeaponInHand());
	m_Weapons.m_pWeaponInHand = nullptr;
}

void Arms::TakeInHand(WeaponNode &weapon)
{
	// Another weapon goes back to his spine first. The same one is left alone, since stowing would
	// hide it.
	if (GetWeaponInHand() != &weapon)
		EmptyHand();
	weapon.AttachToBone(&m_Man, m_Man.FindBoneIDByName("bip01_r_hand"),
	                    weapon.IsGrenade() ? GRENADE_IN_HAND : KRVECTOR3{});
	m_Weapons.m_pWeaponInHand = &weapon;
}

// ---- Picking up

void Arms::InputPickUpWeapon(const char *name)
{
	if (!CanEquip() || m_Man.GetAnimState().IsRisingFromProne() || m_Man.GetAnimState().HasAction(ACTION_LEANING_OUT))
		return;
	if (WeaponNode *weapon = FindHandler<WeaponNode>(name))
		PickUpWeapon(*weapon);
}

void Arms::PickUpWeapon(WeaponNode &weapon)
{
	// Leaves alone what belongs to someone or is about to vanish, such as an empty gun that was
	// just dropped.
	if (weapon.GetOwner() || weapon.GetCarrier() || weapon.IsDeletionPending())
		return;
	if (weapon.IsGrenade())
		PickUpGrenade(weapon);
	else if (TakesRoundsOf(GetPrimaryWeapon(), weapon))
		PickUpRounds(weapon, *GetPrimaryWeapon(), "w_ar15_1equip");
	else if (TakesRoundsOf(GetSecondaryWeapon(), weapon))
		PickUpRounds(weapon, *GetSecondaryWeapon(), "w_ar15_2equip");
	else
		PickUpGun(weapon);
}

void Arms::PickUpRounds(WeaponNode &found, const WeaponNode &own, const char *sound)
{
	m_Man.PlaySound(sound);
	// Modes are matched by number, so only those that both weapons have give rounds.
	for (int32_t mode = 0; mode < std::min(own.GetNumFireModes(), found.GetNumFireModes()); ++mode)
	{
		const FireModeData &loaded = found.GetMode(mode);
		const AmmoTypeData &type = gAmmoManager->GetAmmoTypeData(loaded.nAmmoType);
		// The find fills him up to his starting stock at most: a clip of 30 with 4 initial clips
		// makes 120. The product is taken in 64 bits so that it cannot overflow.
		m_Ammunition.Add(loaded.nAmmoType, loaded.nRounds, int64_t{type.nClipSize} * type.nInitialClips);
	}
	// The found weapon goes even if he had no room for its rounds. Callers must not touch it
	// afterwards.
	delete &found;
}

void Arms::PickUpGun(WeaponNode &gun)
{
	m_Man.PlaySound("w_ar15_4equip");
	// Only a man with both slots full has to give one up, and it is always the secondary. With A
	// and B he finds C: B falls, and C takes its place beside A. If C has the launcher, it becomes
	// primary and A moves over.
	if (WeaponNode *spare = GetPrimaryWeapon() ? GetSecondaryWeapon() : nullptr)
	{
		const std::string hint = TranslateWith("format_dropped", WeaponManager::GetWeaponName(spare, true));
		m_Man.SetMyGameHintText(hint.c_str(), DROPPED_HINT_SECONDS);
		DropArbitraryWeapon(spare);
	}

	// Only the primary slot reaches a launcher, so the rifle that has one takes it.
	const WeaponSlot slot = !GetPrimaryWeapon() || gun.GetWeaponCode() == WEAPON_M203 ? SLOT_PRIMARY : SLOT_SECONDARY;
	if (slot == SLOT_PRIMARY)
		SetPrimaryWeapon(&gun);
	else
		SetSecondaryWeapon(&gun);
	if (m_Man.IsPlayer())
		gWeaponManager->AcquireFPMeshesForExistingWeapon(&gun);
	if (!StartEquipRifle(slot, 0, false) && !GetEquippedWeapon()) // a launcher, for which he would have to stand up
		StartEquipRifle(SLOT_PRIMARY, 0, false);
	gun.SetToDefaultRateOfFire();
	m_Weapons.m_pLastWeapon = &gun;
	gGameData->PostTimeTagEvent(EVENT_WEAPON_PICKED_UP, "", HUMAN_PLAYER, 1);
}

void Arms::PickUpGrenade(WeaponNode &grenade)
{
	m_Man.PlaySound("w_ar15_3equip");
	// The first of each kind becomes the weapon in the slot; any further one is only counted as a
	// round, and its node is deleted.
	if (grenade.IsNodeOfType(NODECLASS_FRAG_GRENADE) && !GetFragGrenade())
		SetFragGrenade(&grenade);
	else if (grenade.IsNodeOfType(NODECLASS_SMOKE_GRENADE) && !GetSmokeGrenade())
		SetSmokeGrenade(&grenade);
	else
	{
		m_Ammunition.Add(grenade.GetMode(0).nAmmoType, 1);
		delete &grenade;
		return;
	}
	if (m_Man.IsPlayer())
		gWeaponManager->AcquireFPMeshesForExistingWeapon(&grenade);
}

// ---- Giving up

void Arms::DropArbitraryWeapon(WeaponNode *weapon, KRVECTOR3 velocity, KRVECTOR3 spin)
{
	if (!weapon)
		return;
	// Has to come before the pointers are cleared, since after that it would no longer be the
	// equipped weapon and he would stay zoomed in.
	if (weapon == GetEquippedWeapon() && m_Man.GetOptics().IsZoomed())
		m_Man.GetOptics().Zoom(false);
	m_Weapons.m_strDroppedWeaponNode = weapon->GetName();
	ClearWeaponPointer(weapon);
	weapon->CeaseFire();
	weapon->ReleaseFPMeshes();
	weapon->DetachFrom();
	weapon->SetVisible(true);
	weapon->ResetImpacts();

	weapon->RegisterPhysics(OBJECT_RIGID_BODY);
	// Needs the physics slot, so registering comes first. The weapon starts out within his own
	// body, and without this the two would collide.
	gPhysicsManager->SetIgnoreAABB(OBJECT_RIGID_BODY, weapon->GetPhysicsSlot(), OBJECT_CHARACTER,
	                               m_Man.GetPhysicsSlot());
	weapon->SetLinearVelocity(velocity);
	weapon->SetAngularVelocity(spin);
	if (weapon->GetRoundsInClip() == 0)
		weapon->MarkForDeletion();
}

void Arms::DropWeaponOnDeath()
{
	WeaponNode *weapon = GetEquippedWeapon();
	if (!weapon)
		return;
	m_bWeaponDroppedOnDeath = true;
	const KRVECTOR3 spin = m_Man.HasPhysics() ? weapon->GetTransform().GetRow(0) * DEATH_DROP_SPIN : KRVECTOR3{};
	DropArbitraryWeapon(weapon, m_Man.GetFacingVector() * DEATH_DROP_SPEED, spin);
}

Node *Arms::GetDroppedWeaponNode() const
{
	const std::string &name = m_Weapons.m_strDroppedWeaponNode;
	// Looked up by name each time and not kept as a pointer, since the weapon may be gone by then.
	return name.empty() ? nullptr : gEnvironment->GetLevel().GetNode(name.c_str());
}

void Arms::ClearWeaponPointer(WeaponNode *weapon)
{
	if (!weapon)
		return;
	for (Handle<WeaponNode> *reference : m_Weapons.ListReferences())
		if (reference->Get() == weapon)
			*reference = nullptr;
	weapon->SetOriginatingNode(nullptr);
}

void Arms::DeleteWeapons()
{
	// The same gun can stand in several handles, so this relies on a handle giving null once its
	// weapon is deleted.
	for (const Handle<WeaponNode> *reference : m_Weapons.ListReferences())
		delete reference->Get();
	m_Weapons = {};
}

void Arms::SaveWeaponStates()
{
	// The two slots are 0 and 1 and serve as indices into the saved rates. An empty one is stored
	// as single fire.
	for (const WeaponSlot slot : {SLOT_PRIMARY, SLOT_SECONDARY})
		m_anSavedRateOfFire[slot] = GetWeapon(slot) ? GetWeapon(slot)->GetRateOfFire() : ROF_SINGLE;
	m_bSavedNightVision = m_Man.GetOptics().IsNightVisionOn();
}

void Arms::RestoreWeaponStates()
{
	for (const WeaponSlot slot : {SLOT_PRIMARY, SLOT_SECONDARY})
		if (WeaponNode *gun = GetWeapon(slot))
		{
			gun->SetToDefaultRateOfFire();
			gun->SetRateOfFire(m_anSavedRateOfFire[slot]);
		}
	// There is only a toggle, so it is used just when the present state differs from the saved
	// one.
	if (m_bSavedNightVision != m_Man.GetOptics().IsNightVisionOn())
		m_Man.GetOptics().InputToggleNightVision();
}

void Arms::BeginNewLife()
{
	m_bWeaponDroppedOnDeath = false;
	// Also drops a reload or grenade roll that he had still in mind when he died.
	m_Attack = {};
	InstantUnequip();
}
