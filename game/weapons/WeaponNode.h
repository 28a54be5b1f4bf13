#pragma once

#include "engine/audio/BorrowedSound.h"
#include "engine/mesh/MeshNode.h"
#include "game/weapons/FireData.h"
#include "game/weapons/WeaponFile.h"

#include <optional>

class AmmunitionNode;
class SkinnedMultiMesh;

constexpr NodeClassMask NODECLASS_FRAG_GRENADE = 0x2000000ull << 32; // as weapons, before they are thrown
constexpr NodeClassMask NODECLASS_SMOKE_GRENADE = 0x4000000ull << 32;

// A weapon ("weapon"): in somebody's hands, on a vehicle, or lying on the ground. Its holder is its originating node.
// He pulls the trigger, which makes a shot pending; whoever calls Fire then launches it: a character by himself, and
// for the further shots of a burst when the weapon's refresh asks him to. WeaponManager hands out the carried ones.
class WeaponNode : public MeshNode
{
public:
	// ---- Making, copying, ending (WeaponNode.cpp)
	WeaponNode();
	~WeaponNode() override;
	static WeaponNode *From(Node *node); // null for any other node, and for none
	void Init(const char *name, bool registerName) override;
	Node *Duplicate(const char *name, const KRVECTOR3 *offset, Node *target) override; // without first-person meshes
	void LoadWeaponData(const char *name);

	// ---- What it is
	WeaponCode GetWeaponCode() const { return m_File.nCode; }
	bool IsFor(WeaponRole role) const;
	int32_t GetWeaponType() const { return m_nType; } // its index in the weapon manager, or NO_WEAPON_TYPE
	float GetDamageRate() const { return m_File.fDamageRate; }
	float GetWaitIdlePitchOffset() const { return m_File.fWaitIdlePitchOffset; }
	float GetOptimumAccuracyRange() const;
	float GetShortRange() const;
	bool IsGrenade() const { return IsNodeOfType(NODECLASS_GRENADE); }
	bool AttacksOnce() const { return IsGrenade(); } // it is thrown: an event of the animation fires it

	// ---- Its holder
	void TakePossession(Node *holder); // a character, or a node that is a GunPlatform
	Node *GetOwner() const { return GetOriginatingNode(); }
	void SetAIHeld(bool held) { m_bAIHeld = held; }        // it is heard from where it is, and does not rumble
	void Equip(bool on);                                   // the sound
	void ResetImpacts() { m_nImpactsLeft = MOST_IMPACTS; } // when it is dropped: it may clatter again

	// ---- Modes, rates and clips (WeaponNode.cpp). A mode that does not exist stands for the first.
	int32_t GetNumFireModes() const { return m_File.nModes; }
	int32_t GetFireMode() const { return m_nMode; }
	const FireModeData &GetMode() const { return m_File.aModes[m_nMode]; }
	const FireModeData &GetMode(int32_t mode) const { return m_File.aModes[ValidMode(mode)]; }
	int32_t SetFireMode(int32_t mode); // the one that was set
	int32_t CycleFireMode();           // the new one, or -1 when there is no other
	uint32_t GetRateOfFire() const { return GetMode().dwRate; }
	bool IsValidROF(uint32_t rate) const { return rate & GetMode().dwAllowedRates; }
	void SetRateOfFire(uint32_t rate); // not while it fires, and only an allowed one
	void SetRateOfFireNow(uint32_t rate) { EditMode().dwRate = rate; }
	void CycleRateOfFire();
	void SetToDefaultRateOfFire();
	int32_t GetAmmoType() const { return GetMode().nAmmoType; } // may be AMMO_NONE
	int32_t GetRoundsInClip() const { return GetMode().nRounds; }
	void SetRoundsInClip(int32_t mode, int32_t rounds);
	void AddRoundsToCurrentClip(int32_t rounds) { SetRoundsInClip(m_nMode, GetRoundsInClip() + rounds); }
	bool HasAmmo() const { return m_bUnlimitedAmmo || GetRoundsInClip() > 0; }
	bool HasUnlimitedAmmo() const { return m_bUnlimitedAmmo; }
	void SetUnlimitedAmmo(bool on) { m_bUnlimitedAmmo = on; }

	// ---- Firing (WeaponNodeFiring.cpp)
	bool CanFire() const;
	bool IsFiring() const { return m_Trigger.bFiring; } // the trigger is down
	// True when a shot is pending, or a blow begins. The slot is the shooter's in the physics, -1 for none.
	bool PullTrigger(int32_t ignoreSlot, KRAbsoluteTime now);
	bool ReleaseTrigger(KRAbsoluteTime now);                  // true when it is still to be readied
	virtual AmmunitionNode *Fire(const char *name = nullptr); // the last projectile, or null
	void CeaseFire();
	virtual void Reload();                                       // stops, and is heard; the holder adds the rounds
	bool NeedsReadying() const { return m_File.bNeedsReadying; } // a grenade's pin
	bool IsReadied() const { return m_bReadied; }
	void SetReadied(bool readied) { m_bReadied = readied; }
	void Ready();                            // the sound, once between two shots
	void RollNextShot() { m_bRolls = true; } // a grenade goes along the ground
	int32_t Refresh(KRAbsoluteTime now) override;
	bool NeedRefresh() const override;

	// ---- Muzzle flashes (WeaponNodeView.cpp)
	void SetMuzzleFlashVisible(bool on);                     // in third person
	void SetFlashToggles(bool on) { m_Flash.bToggles = on; } // with every shot, as on a mounted gun
	void ForceFPMuzzleFlash(bool on);
	void FPMtlVisi(int32_t material, bool on);

	// ---- The first-person model (WeaponNodeView.cpp). The animations answer 0 for success, and 1 without a model.
	bool CreateFirstPersonSKMesh(); // false when it has one
	bool HasFPMeshes() const { return m_pFPMesh != nullptr; }
	void ReleaseFPMeshes() { m_pFPMesh.reset(); }
	MultiMesh *GetFPMesh() const { return m_pFPMesh.get(); } // null without one
	int32_t SetFirstPersonAnimationSlot(int32_t slot, KRScaledTime time, float blend);
	int32_t RestartFirstPersonAnimationSlot(int32_t slot, KRScaledTime time, float start);
	int32_t SetFirstPersonFFAnimationSlot(int32_t slot, KRScaledTime time, float blend, float start);

	// ---- Sights (WeaponNodeView.cpp)
	bool HasSights() const { return m_File.sights.bHasSights; } // then the arms are drawn while he aims
	void Sight(bool on);
	bool IsSighted() const { return HasSights() && m_bSighted; }
	KRAbsoluteTime GetSightChangeTime() const { return m_tSightChange; }
	float GetSightedFPFOV() const { return m_File.sights.sighted.fFOV; }
	void UpdateFPOffset(float blendSeconds);
	const KRMATRIX &GetFirstPersonMatrix() const { return m_FPMatrix; } // moves the arms, before their root
	void SetFirstPersonRotation(float yaw, float pitch, float roll);

	// ---- Drawing (WeaponNodeView.cpp)
	void SetVisible(bool visible, bool withCarried = true) override;
	void Render(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time) override;
	void RenderThirdPersonGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time);
	// At the hand's matrix. False without a model.
	bool RenderFirstPersonGeometry(const KRMATRIX &hand, BaseCameraNode *camera, uint32_t pass, bool zoomed,
	                               KRAbsoluteTime time);

	// ---- On the ground (WeaponNode.cpp)
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsNode(const Sweep &sweep) override;
	CollisionResponse HandleCollision(Node *other, const TRIANGLE_COLLISION_DATA &contact, float *impulse) override;

	// ---- Scripts (WeaponNodeScript.cpp)
	uint32_t GetCommandHandlerType() const override { return FourCC("Weap"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

protected:
	void SetDropSound(const char *name);

private:
	friend class WeaponManager; // gives it its type and its first-person model

	static constexpr int32_t MOST_IMPACTS = 5;

	struct Trigger
	{
		bool bFiring = false;
		bool bShotPending = false;
		bool bRefireWait = false; // until the next shot is due
		KRAbsoluteTime tNextShot;
		std::optional<KRAbsoluteTime> tDue; // while a shot that has waited for its turn is fired
		int32_t nShotsLeft = 0;
		int32_t nIgnoreSlot = NO_SLOT;
	};
	struct Flash
	{
		bool bVisible = false;
		bool bToggles = false;
		float fSeconds = 0;
		std::optional<KRAbsoluteTime> tHide; // set by the first refresh after the shot
	};

	// WeaponNode.cpp
	int32_t ValidMode(int32_t mode) const { return mode >= 0 && mode < m_File.nModes ? mode : 0; }
	FireModeData &EditMode() { return m_File.aModes[m_nMode]; }
	SkinnedCharacterNode *GetCharacter() const; // who holds it; null for any other holder
	void FitInertiaToBox();
	void PlayWeaponSound(WeaponSound sound, bool loop = false);
	void PlayVibration(RumbleKind kind, bool sustained);
	void StopVibration();

	// WeaponNodeFiring.cpp
	bool IsInBurst() const { return GetRateOfFire() == ROF_BURST && m_Trigger.nShotsLeft > 0; }
	bool IsHolderReloading() const;
	void BeginBurst();
	void ClickEmpty();
	void RefreshTrigger(KRAbsoluteTime now);
	FireData AskHolderForShot();
	void ShowShot(const FireData &shot);
	AmmunitionNode *LaunchProjectile(const FireData &shot, const char *name);
	void DressAsTracer(AmmunitionNode &projectile);
	void SpendRound(const FireData &shot);
	void AddRecoil(const FireData &shot);
	void DecideNextShot();

	// WeaponNodeView.cpp
	SkinnedMultiMesh *GetFPSkinnedMesh() const; // null for a rigid model too
	void TakeFPMesh(const WeaponNode &prototype);
	void ShowFPMaterial(int32_t material, bool on);
	KRScaledTime GetAnimationTime() const;
	void ShowLoad(int32_t rounds);
	void ShowFlash();
	void HideFlashInstances();
	void HideFlash();
	void RefreshFlash(KRAbsoluteTime now);

	// WeaponNodeScript.cpp
	void AttachLaunchMesh(Arguments in);
	void AttachLaunchMeshFP(Arguments in);
	void ResetForRestart();

	WeaponFile m_File;
	int32_t m_nType = NO_WEAPON_TYPE;
	int32_t m_nMode = 0;
	bool m_bUnlimitedAmmo = false;
	bool m_bAIHeld = false;
	bool m_bReadied = true;
	bool m_bReadySoundPlayed = false;
	bool m_bRolls = false;

	Trigger m_Trigger;
	Flash m_Flash;
	int32_t m_nShots = 0; // ever; names the projectiles
	int32_t m_nTracerCountdown = 0;
	BorrowedSound m_pFireSound;
	std::array<int32_t, 2> m_anRumbleSlots{NO_SLOT, NO_SLOT}; // by motor

	std::unique_ptr<MultiMesh> m_pFPMesh; // rigid or skinned
	KRMATRIX m_FPMatrix;
	bool m_bSighted = false;
	KRAbsoluteTime m_tSightChange;

	int32_t m_nDropSound = -1;
	int32_t m_nImpactsLeft = MOST_IMPACTS;
	BorrowedSound m_pImpactSound;
};
