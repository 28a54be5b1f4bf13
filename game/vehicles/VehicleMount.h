#pragma once

#include "engine/foundation/Handle.h"
#include "engine/foundation/KRTypes.h"

#include <array>
#include <string>

class SkinnedCharacterNode;
class SkinnedMeshNode;
class WeaponNode;

enum MountType : int32_t
{
	MOUNT_NONE,
	MOUNT_GENERIC,
	MOUNT_MG_NEST,
	MOUNT_TANK,
	MOUNT_TECHNICAL,
	MOUNT_TURRET // the gunner sits inside, and the gun turns with the turret alone
};

enum GunnerLimb : int32_t
{
	LIMB_LEFT_FOOT,
	LIMB_LEFT_HAND,
	LIMB_RIGHT_FOOT,
	LIMB_RIGHT_HAND,
	GUNNER_LIMBS
};

struct MountBone
{
	bool IsFound() const { return nBone >= 0; }

	std::string sName;
	bool bOnGunMount = false; // otherwise it is the vehicle's
	int32_t nBone = -1;
};

// One axis about which a gun turns, in degrees.
struct GunAxis
{
	float fLimit = 0;  // to either side
	float fRate = 180; // in a second
	float fAngle = 0;
	float fTarget = 0;   // what the gunner asks for
	float fSmoothed = 0; // lags behind the angle: the gunner's body follows it
};

// A gunner's seat, with the stand and the gun that he works.
struct VehicleMount
{
	static constexpr float UNLIMITED_YAW = 360;

	// From the vehicle's file
	MountType nType = MOUNT_NONE;
	std::string sGunMountScript, sWeaponScript;
	MountBone mountBone, seatBone, gunAttachBone, gunPitchBone, gunYawBone;
	std::array<MountBone, GUNNER_LIMBS> aLimbBones;
	KRVECTOR3 vCameraOffset; // in the gun's axes
	float fTurretToGunOffset = 0;

	GunAxis yaw{40};   // relative to the stand; above 0 to the left
	GunAxis pitch{15}; // above 0 downwards

	bool bMayFire = false;

	Handle<SkinnedCharacterNode> pGunner; // also one who is still on his way here
	Handle<SkinnedMeshNode> pGunMount;    // none in a turret
	Handle<WeaponNode> pGunWeapon;
};
