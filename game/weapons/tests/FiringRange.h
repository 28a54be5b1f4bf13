#pragma once

#include "engine/script/TimeManager.h"
#include "game/weapons/WeaponManager.h"
#include "game/weapons/WeaponNode.h"
#include "game/weapons/projectiles/AmmunitionNode.h"
#include "tests/SoldierScene.h"

#include <gtest/gtest.h>

#include <stdexcept>

// Holds a gun still, and counts its shots.
class Tripod : public BoneNode, public GunPlatform
{
public:
	void GetFiringData(FireData &shot, WeaponNode &gun) override
	{
		shot.vLaunchPos = GetPos();
		shot.vVelocity = Normalized(m_vAim) * Length(gun.GetMode().vVelocity);
		++m_nShots;
	}

	KRVECTOR3 m_vAim{1, 0, 0};
	int m_nShots = 0;
};

// A field with a tripod at the height of a chest, which aims along +X.
class FiringRange : public SoldierScene
{
public:
	FiringRange() { gAmmoManager->InitScenario(); }

	WeaponNode &Mount(const char *type)
	{
		WeaponNode *gun = gWeaponManager->AcquireWeapon(type, "gun", true);
		if (!gun)
			throw std::runtime_error(std::string(type) + " is no weapon");
		gun->Attach(&tripod);
		gun->TakePossession(&tripod);
		return *gun;
	}
	static bool Pull(WeaponNode &gun) { return gun.PullTrigger(BoneNode::NO_SLOT, gTimeManager->GetGameTime()); }
	static void Release(WeaponNode &gun) { gun.ReleaseTrigger(gTimeManager->GetGameTime()); }
	void FireFor(WeaponNode &gun, float seconds)
	{
		Pull(gun);
		Run(seconds);
		Release(gun);
	}

	// Without a weapon, and with its type's lifetime
	static AmmunitionNode &Launch(const char *type, KRVECTOR3 from, KRVECTOR3 velocity)
	{
		AmmunitionNode *projectile = gAmmoManager->GetAmmoNode(gAmmoManager->RegisterAmmo(type), "shot");
		if (!projectile)
			throw std::runtime_error(std::string(type) + " is no ammunition");
		projectile->SetLifetime(projectile->GetTypeData().fLifetime);
		projectile->PlaceForLaunch(from, velocity, &GetScene());
		projectile->Startup(velocity, {}, BoneNode::NO_SLOT, gTimeManager->GetGameTime());
		return *projectile;
	}
	static std::vector<AmmunitionNode *> FindProjectiles()
	{
		std::vector<AmmunitionNode *> found;
		for (const auto &scene : GetLevel().GetScenes())
			scene->ForEachNode(
			    [&](Node &node)
			    {
				    if (AmmunitionNode *projectile = AmmunitionNode::From(&node))
					    found.push_back(projectile);
			    });
		return found;
	}
	MeshNode &AddCrate(const char *name, KRVECTOR3 position)
	{
		auto &crate = static_cast<MeshNode &>(AddFromScript("crate", name, position));
		crate.SetHitPoints(CRATE_POINTS);
		return crate;
	}

	static constexpr int32_t CRATE_POINTS = 1000;
	Tripod &tripod = Add<Tripod>("tripod", {0, 0, 50});
};
