#pragma once

#include "engine/foundation/KRTypes.h"

#include <cstdint>

class KRSceneContainer;
class SkinnedCharacterNode;
class WeaponNode;

// Where one shot starts and goes. The weapon's holder fills it anew for each.
struct FireData
{
	KRVECTOR3 vTarget; // handed to the projectile, which takes it for its spin
	KRVECTOR3 vLaunchPos;
	KRVECTOR3 vVelocity;
	KRMATRIX muzzleMatrix;              // for the emitters and the empty effect
	KRSceneContainer *pScene = nullptr; // of the projectiles; null for the weapon's
	SkinnedCharacterNode *pShooter = nullptr;
	bool bOnCall = false;    // he only answers for it, and the round is none of his
	uint32_t dwSideMask = 0; // of his team
};

// What holds a weapon and is no character: a ground vehicle or an aircraft. Its guns fire on by themselves.
class GunPlatform
{
public:
	virtual void GetFiringData(FireData &shot, WeaponNode &gun) = 0;
	virtual void AddRecoil(const SkinnedCharacterNode &, float, float) {} // to the gun of this gunner

protected:
	~GunPlatform() = default;
};
