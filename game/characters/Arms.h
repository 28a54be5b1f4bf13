#pragma once

#include "engine/foundation/Handle.h"
#include "engine/foundation/KRTime.h"
#include "engine/foundation/KRTypes.h"
#include "game/weapons/WeaponTypes.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

class GroundVehicleNode;
class Node;
class SkinnedCharacterNode;
class WeaponNode;
struct CarriedGear;
struct CharacterTuning;
struct FireData;

enum WeaponSlot : int32_t
{
	SLOT_NONE = -1,
	SLOT_PRIMARY,
	SLOT_SECONDARY,
	SLOT_FRAG,
	SLOT_SMOKE
};

// How ForceEquippedWeaponSlotNumber and scripts count them
enum ForcedSlot : int32_t
{
	FORCE_PRIMARY = 1,
	FORCE_SECONDARY,
	FORCE_FRAG,
	FORCE_SMOKE,
	FORCE_LAUNCHER // the primary weapon in its second fire mode
};

struct WeaponSlots
{
	std::array<Handle<WeaponNode> *, 8> ListReferences();

	Handle<WeaponNode> m_pPrimaryWeapon;
	Handle<WeaponNode> m_pSecondaryWeapon;
	Handle<WeaponNode> m_pFragGrenade;
	Handle<WeaponNode> m_pSmokeGrenade;
	Handle<WeaponNode> m_pEquippedWeapon;  // the chosen one
	Handle<WeaponNode> m_pWeaponInHand;    // lags behind that until he has taken it up
	Handle<WeaponNode> m_pLastWeapon;      // to take up again after a ladder, a mounted gun or a pick-up
	Handle<WeaponNode> m_pWeaponToReequip; // after a grenade
	std::string m_strDroppedWeaponNode;
	bool m_bWeaponReady = false;
};

struct SpareAmmunition
{
	// A type that does not exist has no rounds, and keeps none.
	int32_t Get(int32_t type) const { return static_cast<size_t>(type) < AMMO_TYPES ? m_anAmmo[type] : 0; }
	void Set(int32_t type, int64_t rounds);
	void Add(int32_t type, int64_t rounds, int64_t most = INT32_MAX); // whoever has more than that keeps it
	int32_t Take(int32_t type, int32_t wanted);                       // how many he gets

	std::array<int32_t, AMMO_TYPES> m_anAmmo = {};
	bool m_bUnlimitedAmmo = false;
	bool m_bAutoReload = false; // a player's trigger on an empty magazine reloads; by the difficulty
};

struct AttackState
{
	void ForgetPlans() { m_bReloadRequested = m_bGrenadeThrown = m_bGrenadeRolled = false; } // for another weapon

	KRAbsoluteTime m_tLastShot;
	int32_t m_nMuzzleFlashFrames = 0;
	bool m_bAttackStarted = false; // he attacks again when the weapon is ready
	bool m_bGrenadeThrown = false; // the next attack rolls the grenade
	bool m_bGrenadeRolled = false; // and no other is taken up after it
	bool m_bReloadRequested = false;
};

struct ShootingAccuracy
{
	float RateShot(bool applyRecoil, const CharacterTuning &tuning); // a brain's, 0..1; its recoil spoils the next
	void NoteView(float yaw, float pitch, float costPerDegree);

	float m_fAccuracy = 0; // 0..1
	float m_fInjuryAccuracy = 1;
	float m_fRecoilAccuracy = 1;
	float m_fMaxWeaponAccuracy = 1; // the cap for a brain, and without a weapon
	float m_fAccuracyLastYaw = 0;
	float m_fAccuracyLastPitch = 0;
	// From his profile: a factor for each of these weapons
	std::vector<uint32_t> m_anAccuracyWeaponCode;
	std::vector<float> m_afAccuracyMod;
};

struct KillStreak
{
	int32_t m_nKillCount = 0;
	KRAbsoluteTime m_tKillStreakStart;
};

// All that a man does with his weapons: what he carries in four slots, what he holds, his shots, how well he aims, and
// his reloads. A change of weapons or a reload is begun here, but only his animation's events finish it.
class Arms
{
public:
	explicit Arms(SkinnedCharacterNode &man) : m_Man(man) {}
	void CopySettings(const Arms &other); // his rounds and his aim, without the weapons

	// ---- Slots (Arms.cpp)
	WeaponNode *GetEquippedWeapon() const { return m_Weapons.m_pEquippedWeapon.Get(); }
	WeaponNode *GetWeaponInHand() const { return m_Weapons.m_pWeaponInHand.Get(); }
	WeaponNode *GetPrimaryWeapon() const { return m_Weapons.m_pPrimaryWeapon.Get(); }
	WeaponNode *GetSecondaryWeapon() const { return m_Weapons.m_pSecondaryWeapon.Get(); }
	WeaponNode *GetFragGrenade() const { return m_Weapons.m_pFragGrenade.Get(); }
	WeaponNode *GetSmokeGrenade() const { return m_Weapons.m_pSmokeGrenade.Get(); }
	WeaponNode *GetWeapon(WeaponSlot slot) const;
	WeaponNode *GetPistol() const; // his secondary weapon, if it is one
	WeaponSlot GetEquippedWeaponType() const { return FindSlot(GetEquippedWeapon()); }
	bool IsWeaponReady() const { return m_Weapons.m_bWeaponReady; }

	void SetPrimaryWeapon(WeaponNode *weapon); // the old one moves to an empty secondary slot. Null empties a slot.
	void SetSecondaryWeapon(WeaponNode *weapon);
	void SetFragGrenade(WeaponNode *grenade);
	void SetSmokeGrenade(WeaponNode *grenade);
	void InputPickUpWeapon(const char *name);
	void PickUpWeapon(WeaponNode &weapon); // deletes one of which he only takes the rounds
	void DropArbitraryWeapon(WeaponNode *weapon, KRVECTOR3 velocity = {}, KRVECTOR3 spin = {});
	void DropWeaponOnDeath();
	bool HasDroppedWeaponOnDeath() const { return m_bWeaponDroppedOnDeath; }
	Node *GetDroppedWeaponNode() const;          // the last, or null
	void ClearWeaponPointer(WeaponNode *weapon); // he forgets it
	void DeleteWeapons();
	void SaveWeaponStates();    // at his death
	void RestoreWeaponStates(); // for whoever arms him anew
	void BeginNewLife();        // with empty hands, and nothing in mind

	// ---- Changing weapons (ArmsEquipping.cpp). The starts say whether he has begun.
	bool CanEquip() const;
	// With `cycle`, asking for what he holds steps its rate of fire. In a vehicle the fire mode is a seat.
	bool StartEquipRifle(WeaponSlot slot, int32_t fireMode, bool cycle);
	bool StartEquipFragGrenade() { return StartEquipGrenade(SLOT_FRAG); } // again: the other way to throw it
	bool StartEquipSmokeGrenade() { return StartEquipGrenade(SLOT_SMOKE); }
	bool StartQuickWeaponSwitch();
	void CycleRateOfFire(); // of a grenade: the way to throw it
	void InputSetROF(uint32_t rate);
	void FinishEquip();                               // the animation's "equi": the weapon is in his hand and ready
	void FinishUnequip();                             // its "uneq": the hand is empty, and free for a ladder
	void FinishFireModeSwitch();                      // its "swit"
	void ForceEquippedWeaponSlotNumber(int32_t slot); // a ForcedSlot, without an animation
	void EquipAribitaryWeapon(WeaponNode *weapon);    // the same for one that he carries
	void Choose(WeaponNode &weapon);                  // and no more
	void UnEquipItem();                               // only the sound of it

	// What he puts away he takes up again when he can: after a ladder, a mounted gun or a pick-up.
	void InstantUnequip();
	void PutAway();            // for a ladder
	void LeaveForMountedGun(); // keeps it in his hand until he sits
	void TakeMountedGun();
	void SetLastWeapon(WeaponNode *weapon);
	void SetWeaponToReequip(WeaponNode *gun); // after the grenade in his hand
	void TakeUpLastWeapon();                  // these two once a frame
	void KeepPlayerArmed();

	// ---- Firing and accuracy (ArmsFiring.cpp)
	bool CanFireWeapon() const;
	void StartAttackPrimary(float pressed); // the trigger
	void InputMeleeAttack(float pressed);
	void InputRollFragGrenade();
	void DoMeleeStrike(); // the animation's "mele"
	bool IsInMeleeRange(const SkinnedCharacterNode &other) const;
	void ScoredAKill(KRAbsoluteTime when); // a mate praises a streak
	bool HasTriggerDown() const;
	void AttackPrimary();   // one shot or throw
	void FinishReadying();  // the animation's "read": the pin is out
	void ShowMuzzleFlash(); // once for each frame that is drawn
	bool ShowsMuzzleFlash() const { return m_Attack.m_nMuzzleFlashFrames > 0; }
	KRAbsoluteTime GetLastShotTime() const { return m_Attack.m_tLastShot; }

	// From the weapon. Null means the equipped one; a mounted gun names itself.
	bool FireAgain();
	void GetFiringData(FireData &data, bool applyRecoil = true, WeaponNode *weapon = nullptr);

	void AdjustShootingAccuracy(); // once a frame
	const ShootingAccuracy &GetAccuracy() const { return m_Accuracy; }
	ShootingAccuracy &GetAccuracy() { return m_Accuracy; }
	void SetupWeaponAccuracy(std::span<const float> modifiers, std::span<const uint32_t> weaponCodes);
	void SetMaxWeaponAccuracy();

	// ---- Reloading and ammunition (ArmsReloading.cpp)
	void InputReload();
	void StartReload();
	void FinishReload();     // the animation's "relo"
	void PartialReload();    // its "partialreload": one shell
	void RunReloadRequest(); // once a frame: that he could not follow before
	const SpareAmmunition &GetAmmunition() const { return m_Ammunition; }
	SpareAmmunition &GetAmmunition() { return m_Ammunition; }
	bool HasSpareRounds() const { return HasSpareRoundsFor(GetEquippedWeapon()); }
	bool HasSpareRoundsFor(const WeaponNode *weapon) const; // in its present mode; false for null
	bool HasRoundsFor(const WeaponNode *weapon) const;      // in it, or spare
	bool HasAmmo() const;                                   // any spare round
	bool HasFragGrenades() const { return CountGrenades(SLOT_FRAG) > 0; }
	bool HasSmokeGrenades() const { return CountGrenades(SLOT_SMOKE) > 0; }
	int32_t CountGrenades(WeaponSlot slot) const; // with the one that is ready to be taken up
	// In magazines, for the weapons that he has
	void LoadStartingAmmoClips(int32_t secondary, int32_t primary, int32_t primaryAlt, int32_t frag, int32_t smoke,
	                           bool onlyRaise);
	void RefillHalvecAmmo(); // a player's also refills his squad
	void HandleRefillAmmo(); // with its sound
	CarriedGear GetCarriedGear() const;
	void SetMedKits(int32_t count) { m_nMedKits = count; }
	void InputUseMedKit(SkinnedCharacterNode &patient);

private:
	// Arms.cpp
	WeaponSlot FindSlot(const WeaponNode *weapon) const;
	void Stow(WeaponNode *weapon);
	void EmptyHand();
	void TakeInHand(WeaponNode &weapon);
	void PickUpRounds(WeaponNode &found, const WeaponNode &own, const char *sound);
	void PickUpGun(WeaponNode &gun);
	void PickUpGrenade(WeaponNode &grenade);

	// ArmsEquipping.cpp
	bool StartEquipGrenade(WeaponSlot slot);
	void ExplainRefusedGrenade(WeaponSlot slot) const;
	void BeginEquip(WeaponNode &weapon, int32_t fireMode);

	// ArmsFiring.cpp
	SkinnedCharacterNode *GetFirstPlayer() const;
	void SetMountedTrigger(GroundVehicleNode &vehicle, bool down);
	void PullTrigger(WeaponNode &weapon);
	void ReleaseTrigger(WeaponNode &weapon);
	void Attack(const WeaponNode &weapon);
	void ThrowGrenade(WeaponNode &grenade);
	KRVECTOR3 ChooseShotDirection(const WeaponNode &weapon, bool applyRecoil);
	std::optional<KRVECTOR3> GetReticleDirection() const;
	float RecoverAccuracy(float seconds) const;

	// ArmsReloading.cpp
	bool NeedsReload() const; // the equipped weapon
	void ReloadIfEmpty();
	void LoadRounds(WeaponNode &weapon, int32_t most);
	void LoadGrenade(WeaponNode &grenade);
	void AnnounceReload();
	void AnnounceLoaded();

	SkinnedCharacterNode &m_Man;
	WeaponSlots m_Weapons;
	SpareAmmunition m_Ammunition;
	AttackState m_Attack;
	ShootingAccuracy m_Accuracy;

	KillStreak m_Streak;

	int32_t m_nMedKits = 0;
	bool m_bWeaponDroppedOnDeath = false;
	// Put back when he is resurrected
	bool m_bSavedNightVision = false;
	std::array<int32_t, 2> m_anSavedRateOfFire = {1, 1}; // of the primary and the secondary weapon
};
