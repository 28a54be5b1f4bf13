#pragma once

#include "engine/effects/EffectRef.h"
#include "engine/foundation/KRTypes.h"
#include "game/weapons/WeaponTypes.h"

#include <array>
#include <memory>
#include <vector>

class EmitterInfo;
class TextReader;

enum WeaponSound : uint32_t
{
	WEAPONSOUND_SINGLE_FIRE,
	WEAPONSOUND_BURST,
	WEAPONSOUND_AUTOMATIC_FIRE, // a loop
	WEAPONSOUND_END_OF_FIRE,
	WEAPONSOUND_RELOAD,
	WEAPONSOUND_FIRE_EMPTY,
	WEAPONSOUND_EQUIP,
	WEAPONSOUND_UNEQUIP, // no file can name one
	WEAPONSOUND_READY,
	WEAPONSOUNDS
};

enum RumbleKind : uint32_t
{
	RUMBLE_SINGLE_FIRE,
	RUMBLE_AUTOMATIC_FIRE,
	RUMBLE_EACH_SHOT,
	RUMBLE_KINDS
};

struct Rumble
{
	bool bOn = false;
	float fIntensity = 0, fDecay = 0;
};
using MotorRumbles = std::array<Rumble, 2>;

// One way in which a weapon fires, with a clip of its own: a rifle's barrel, or the launcher below it.
struct FireModeData
{
	static constexpr int32_t NONE = -1;
	static constexpr size_t MOST_EMITTERS = 6;

	struct Sound
	{
		int32_t nID = NONE;
	};

	uint32_t GetDefaultRate() const { return dwAllowedRates & -dwAllowedRates; } // the lowest

	// The shot
	KRVECTOR3 vLaunchPoint; // the muzzle, in the weapon's axes
	KRVECTOR3 vVelocity;    // only its length counts
	float fSecondsPerShot = 0;
	uint32_t dwAllowedRates = ROF_SINGLE;
	int32_t nBurstLength = 0;
	uint32_t nBulletsPerShot = 1;
	uint32_t nShotSpread = 0; // degrees
	int32_t nAmmoType = AMMO_NONE;
	uint32_t nTracerInterval = 0; // 0 leaves every projectile its own mesh
	bool bFriendlyTracer = false;

	// The shooter
	float fPlayerMaxAccuracy = 1, fPlayerMinAccuracy = 0;
	float fRecoilKick = 0, fRecoilLift = 0; // degrees
	int32_t nReloadAt = NONE;               // rounds at which the HUD asks for a reload
	int32_t nZoomType = NONE;

	// What is seen, heard and felt
	std::array<Sound, WEAPONSOUNDS> aSounds;
	std::array<MotorRumbles, RUMBLE_KINDS> aRumbles;
	EffectRef pLaunchEffect, pEmptyEffect;
	std::vector<std::shared_ptr<const EmitterInfo>> emitters;
	int32_t nThirdPersonFlash = NONE, nFirstPersonFlash = NONE; // mesh instances

	// What changes in play
	uint32_t dwRate = ROF_SINGLE;
	int32_t nRounds = 0;
};

// How the first-person model is held.
struct SightInfo
{
	struct Pose
	{
		KRVECTOR3 vOffset;
		KRVECTOR3 vRotation; // yaw, pitch and roll in radians
		float fFOV = 0;      // degrees
	};

	Pose hip{{}, {}, 45}, sighted{{}, {}, 40};
	bool bHasSights = false;
};

// What an asset of kind "wpn" says. docs/weapons.md lists its keys.
struct WeaponFile
{
	static constexpr int32_t MOST_MODES = 2;

	void Read(TextReader &text); // registers the ammunition and the zoom types that it names

	WeaponCode nCode = WEAPON_NONE;
	std::array<FireModeData, MOST_MODES> aModes;
	int32_t nModes = 0; // without any, the first is used as it is
	float fDamageRate = 0.5f;
	float fWaitIdlePitchOffset = 0;
	bool bNeedsReadying = false;
	SightInfo sights;
};
