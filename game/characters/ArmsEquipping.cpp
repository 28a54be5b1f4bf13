#include "game/characters/Arms.h"

#include "engine/script/TimeManager.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/vehicles/GroundVehicleNode.h"
#include "game/weapons/WeaponFamily.h"
#include "game/weapons/WeaponNode.h"

#include <algorithm>

// A change of weapons takes three steps. He chooses the new one at once, and may not fire from then on; his posture
// puts the old one away ("uneq"); and it takes the new one up ("equi").

namespace
{
constexpr int32_t LAUNCHER_MODE = 1, UNDERHAND_MODE = 1;
constexpr uint32_t OUT_OF_GRENADES_PRIORITY = 5;

struct Choice
{
	bool operator==(const Choice &) const = default;

	WeaponSlot slot;
	int32_t fireMode = 0;
};
constexpr Choice QUICK_SWITCH_ORDER[] = {
    {SLOT_PRIMARY}, {SLOT_PRIMARY, LAUNCHER_MODE}, {SLOT_SECONDARY}, {SLOT_FRAG}, {SLOT_SMOKE}};

ANIMATION_STATE GetPostureFor(const WeaponNode &weapon)
{
	if (weapon.GetWeaponCode() == WEAPON_M203 && weapon.GetFireMode() == LAUNCHER_MODE)
		return STATE_M203_IDLE;
	return GetWeaponFamily(weapon.GetWeaponCode()).posture;
}

// He may have chosen one and still be putting his gun away.
bool IsHoldingGrenade(const AnimStateCharacter &posture)
{
	return posture.GetState() == STATE_GRENADE_IDLE || posture.GetState() == STATE_GRENADE_ALT_IDLE;
}

bool IsUsableLying(const WeaponNode &weapon)
{
	return !weapon.IsGrenade() && !weapon.IsFor(WeaponRole::ROCKETEER);
}

// Each fire mode has a clip of its own, but it is the same grenade however he throws it.
void SelectFireMode(WeaponNode &weapon, int32_t mode)
{
	const int32_t rounds = weapon.GetRoundsInClip();
	weapon.SetFireMode(mode);
	if (weapon.IsGrenade())
		weapon.SetRoundsInClip(weapon.GetFireMode(), rounds);
}
} // namespace

// ---- Choosing

bool Arms::CanEquip() const
{
	return m_Man.GetAnimState().CanEquip() && !m_Man.GetAnimState().IsReloading() &&
	       !m_Man.GetAnimState().IsClimbing() && !m_Man.GetAnimState().IsGoingProne() &&
	       !m_Man.GetAnimState().IsSprinting();
}

bool Arms::StartEquipRifle(WeaponSlot slot, int32_t fireMode, bool cycle)
{
	if (GroundVehicleNode *vehicle = m_Man.GetSeat().GetMyVehicle())
		vehicle->MountPosition(m_Man, fireMode);
	if (m_Man.GetCarrier())
		return false;
	WeaponNode *gun = GetWeapon(slot);
	if (!CanEquip() || m_Man.m_pLadderPending || !gun || fireMode < 0 || fireMode >= gun->GetNumFireModes())
		return false;
	if (m_Man.GetAnimState().IsProne() && !IsUsableLying(*gun))
	{
		m_Man.ShowGameMessage("you_cant_do_that");
		return false;
	}

	if (WeaponNode *equipped = GetEquippedWeapon())
		equipped->CeaseFire();
	if (IsWeaponReady() && gun == GetEquippedWeapon() && gun->GetFireMode() == fireMode)
	{
		if (cycle)
			CycleRateOfFire();
		return false;
	}
	BeginEquip(*gun, fireMode);
	m_Man.DoInputAnimStateDesired(GetPostureFor(*gun));
	return true;
}

bool Arms::StartEquipGrenade(WeaponSlot slot)
{
	WeaponNode *grenade = GetWeapon(slot), *before = GetEquippedWeapon();
	if (m_Man.GetCarrier() || !CanEquip() || m_Man.m_pLadderPending || m_Man.GetAnimState().IsProne() ||
	    CountGrenades(slot) == 0)
	{
		ExplainRefusedGrenade(slot);
		return false;
	}

	LoadGrenade(*grenade);
	if (before)
		before->CeaseFire();
	if (IsWeaponReady() && grenade == before)
	{
		CycleRateOfFire();
		return true;
	}
	if (!before || !before->IsGrenade())
		m_Weapons.m_pWeaponToReequip = before ? before : GetPrimaryWeapon();
	BeginEquip(*grenade, 0);
	m_Man.DoInputAnimStateDesired(IsHoldingGrenade(m_Man.GetAnimState()) ? REQUEST_FRESH_WEAPON : STATE_GRENADE_IDLE);
	return true;
}

void Arms::ExplainRefusedGrenade(WeaponSlot slot) const
{
	const bool isFrag = slot == SLOT_FRAG;
	if (isFrag && GetEquippedWeaponType() == SLOT_FRAG)
		return;
	if (m_Man.GetAnimState().IsProne())
		m_Man.ShowGameMessage("you_cant_do_that");
	else if (CountGrenades(slot) == 0 && (isFrag || GetSmokeGrenade()))
		m_Man.ShowGameMessage(isFrag ? "gamemsg_out_of_frag" : "gamemsg_out_of_smoke", OUT_OF_GRENADES_PRIORITY);
}

void Arms::BeginEquip(WeaponNode &weapon, int32_t fireMode)
{
	if (GetWeaponInHand())
	{
		UnEquipItem();
		m_Man.GetOptics().SuspendZoom();
	}
	Choose(weapon);
	m_Weapons.m_bWeaponReady = false;
	m_Attack.ForgetPlans();
	SelectFireMode(weapon, fireMode);
}

// What he cannot take up just now is passed over, or the round would end there.
bool Arms::StartQuickWeaponSwitch()
{
	const WeaponSlot held = GetEquippedWeaponType();
	if (held == SLOT_NONE)
		return false;
	const Choice present = {held, held == SLOT_PRIMARY ? GetEquippedWeapon()->GetFireMode() : 0};
	const size_t first = std::ranges::find(QUICK_SWITCH_ORDER, present) - QUICK_SWITCH_ORDER;
	for (size_t step = 1; step < std::size(QUICK_SWITCH_ORDER); ++step)
	{
		const auto [slot, fireMode] = QUICK_SWITCH_ORDER[(first + step) % std::size(QUICK_SWITCH_ORDER)];
		const WeaponNode *weapon = GetWeapon(slot);
		if (!weapon || fireMode >= weapon->GetNumFireModes() ||
		    (m_Man.GetAnimState().IsProne() && !IsUsableLying(*weapon)))
			continue;
		if (slot < SLOT_FRAG)
			return StartEquipRifle(slot, fireMode, true);
		if (CountGrenades(slot) > 0)
			return StartEquipGrenade(slot);
	}
	return false;
}

void Arms::CycleRateOfFire()
{
	WeaponNode *weapon = GetEquippedWeapon();
	if (!weapon || m_Man.GetAnimState().IsSprinting())
		return;
	if (!weapon->IsGrenade())
		return weapon->CycleRateOfFire();
	if (!IsHoldingGrenade(m_Man.GetAnimState()) || m_Man.GetAnimState().IsTransitioning()) // his grip could not follow
		return;
	SelectFireMode(*weapon, weapon->GetFireMode() + 1);
	m_Man.DoInputAnimStateDesired(weapon->GetFireMode() == UNDERHAND_MODE ? REQUEST_UNDERHAND : REQUEST_OVERHAND);
}

void Arms::InputSetROF(uint32_t rate)
{
	WeaponNode *weapon = GetEquippedWeapon();
	if (!weapon || !weapon->IsValidROF(rate))
		return;
	weapon->ReleaseTrigger(gTimeManager->GetGameTime());
	weapon->SetRateOfFire(rate);
}

// ---- The animations' events

void Arms::FinishUnequip()
{
	EmptyHand();
	if (LadderNode *ladder = m_Man.m_pLadderPending.Get())
		m_Man.FinishGetOnLadder(*ladder);
}

void Arms::FinishEquip()
{
	m_Weapons.m_bWeaponReady = true;
	WeaponNode *weapon = GetEquippedWeapon();
	const bool hadIt = weapon == GetWeaponInHand(); // as whoever comes into the map with it
	FinishUnequip();
	if (!weapon)
		return;

	TakeInHand(*weapon);
	if (!hadIt)
		weapon->Equip(true);
	weapon->SetReadied(false);
	weapon->SetVisible(true);
	if (m_Man.GetAI())
		SetMaxWeaponAccuracy();
	m_Man.GetOptics().ResumeZoom();
	ReloadIfEmpty();
}

void Arms::FinishFireModeSwitch()
{
	m_Weapons.m_bWeaponReady = true;
	ReloadIfEmpty();
}

// ---- Without an animation

void Arms::ForceEquippedWeaponSlotNumber(int32_t slot)
{
	if (slot < FORCE_PRIMARY || slot > FORCE_LAUNCHER)
		return;
	WeaponNode *weapon = GetWeapon(slot == FORCE_LAUNCHER ? SLOT_PRIMARY : WeaponSlot(slot - FORCE_PRIMARY));
	if (!weapon)
		return;

	TakeInHand(*weapon);
	if (weapon == GetEquippedWeapon())
		return;
	m_Weapons.m_pEquippedWeapon = weapon;
	m_Attack.ForgetPlans();
	if (weapon->GetWeaponCode() == WEAPON_M203)
		weapon->SetFireMode(slot == FORCE_LAUNCHER ? LAUNCHER_MODE : 0);
	m_Man.DoInputAnimStateDesired(GetPostureFor(*weapon));
}

void Arms::EquipAribitaryWeapon(WeaponNode *weapon)
{
	if (weapon && weapon->GetCarrier() == &m_Man)
		ForceEquippedWeaponSlotNumber(FORCE_PRIMARY + int32_t{FindSlot(weapon)});
}

void Arms::Choose(WeaponNode &weapon)
{
	m_Weapons.m_pEquippedWeapon = &weapon;
	weapon.ForceFPMuzzleFlash(false);
}

void Arms::UnEquipItem()
{
	if (WeaponNode *weapon = GetEquippedWeapon())
		weapon->Equip(false);
}

// ---- What he puts away, and takes up again

void Arms::InstantUnequip()
{
	if (GetWeaponInHand())
		m_Weapons.m_pLastWeapon = m_Weapons.m_pWeaponToReequip = m_Weapons.m_pEquippedWeapon;
	EmptyHand();
	m_Weapons.m_pEquippedWeapon = nullptr;
}

void Arms::SetLastWeapon(WeaponNode *weapon)
{
	m_Weapons.m_pLastWeapon = weapon;
}

void Arms::SetWeaponToReequip(WeaponNode *gun)
{
	m_Weapons.m_pWeaponToReequip = gun;
}

void Arms::PutAway()
{
	WeaponNode *weapon = GetEquippedWeapon();
	if (!weapon)
		return;
	weapon->CeaseFire();
	m_Weapons.m_pLastWeapon = weapon;
	m_Weapons.m_pEquippedWeapon = nullptr;
	m_Weapons.m_bWeaponReady = false;
}

void Arms::LeaveForMountedGun()
{
	if (WeaponNode *weapon = GetEquippedWeapon())
	{
		weapon->CeaseFire();
		m_Weapons.m_pLastWeapon = weapon;
	}
	else if (!m_Weapons.m_pLastWeapon)
		m_Weapons.m_pLastWeapon = GetPrimaryWeapon();
	m_Attack.ForgetPlans();
}

void Arms::TakeMountedGun()
{
	m_Weapons.m_bWeaponReady = true;
	SetMaxWeaponAccuracy();
}

void Arms::TakeUpLastWeapon()
{
	WeaponNode *last = m_Weapons.m_pLastWeapon.Get();
	if (!last || last == GetEquippedWeapon() || m_Man.m_pLadderPending || !CanEquip() ||
	    m_Man.GetAnimState().IsEquipped() || m_Man.GetAnimState().IsEquipping())
		return;

	m_Weapons.m_pLastWeapon = nullptr;
	if (m_Attack.m_bGrenadeThrown)
	{
		Choose(*last);
		m_Man.DoInputAnimStateDesired(REQUEST_ROLL_GRENADE);
	}
	else if (last->IsGrenade())
		m_Man.ExecuteCommand(last == GetSmokeGrenade() ? COMMAND_EQUIP_SMOKE : COMMAND_EQUIP_FRAG);
	else if (last->IsNodeOfType(NODECLASS_RIFLE) && last != GetSecondaryWeapon())
		m_Man.ExecuteCommand(COMMAND_EQUIP_RIFLE_ONLY);
	else
		m_Man.ExecuteCommand(COMMAND_EQUIP_ALT_RIFLE_ONLY);
}

// A player has no way to ask for empty hands, so he is never left with them.
void Arms::KeepPlayerArmed()
{
	const WeaponNode *primary = GetPrimaryWeapon();
	const bool rolling =
	    m_Attack.m_bGrenadeRolled && m_Man.GetAnimState().IsTransitioning(); // for which he puts his gun away
	if (!m_Man.IsPlayer() || m_Man.GetAnimState().IsValidForHalvecs() || rolling || !primary)
		return;
	const WeaponNode *held = std::exchange(m_Weapons.m_pEquippedWeapon, nullptr).Get();
	if (held == primary && primary->GetWeaponCode() == WEAPON_M203 && primary->GetFireMode() == 1)
		ForceEquippedWeaponSlotNumber(FORCE_LAUNCHER);
	else
		ForceEquippedWeaponSlotNumber(held && held == GetSecondaryWeapon() ? FORCE_SECONDARY : FORCE_PRIMARY);
}
