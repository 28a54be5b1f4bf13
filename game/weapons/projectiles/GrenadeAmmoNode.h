#pragma once

#include "engine/audio/BorrowedSound.h"
#include "game/weapons/projectiles/AmmunitionNode.h"

class GroundVehicleNode;

// A projectile that flies as a rigid body and goes off when its lifetime, the fuse, is over. One of a type that is
// removed on impact, and has no effect for bouncing, goes off at its first contact.
class GrenadeAmmoNode : public AmmunitionNode
{
public:
	void Startup(KRVECTOR3 velocity, KRVECTOR3 spin, int32_t ignoreSlot, KRAbsoluteTime now) override;
	CollisionResponse HandleCollision(Node *other, const TRIANGLE_COLLISION_DATA &contact, float *impulse) override;
	void AddGeometryDecal(Mesh *, int32_t, GEOMETRYDECAL_MODE, const KRMATRIX &) override {}

protected:
	GrenadeAmmoNode();
	void Expire() override;
};

// Hurts whom a straight line from it reaches ("grenade_m67_ammo", "m203grenade").
class FragGrenadeAmmoNode : public GrenadeAmmoNode
{
public:
	FragGrenadeAmmoNode();
	void Detonate(KRVECTOR3 point, KRVECTOR3 normal) override;

protected:
	static constexpr float OFF_THE_SURFACE = 1.1f; // where lines of fire start

	static float GetPlainBlastRadius(); // with the damage of the constants
	// Those of these classes, as handles: hurting one may be the end of another.
	std::vector<Handle<Node>> GatherNodes(KRVECTOR3 center, float radius, NodeClassMask classes, NodeClassMask but = 0,
	                                      bool destructibleOnly = false) const;
	void Burst(const KRMATRIX &place); // the explosion that is seen and heard
	bool Spares(const SkinnedCharacterNode &victim) const;
	void Wound(SkinnedCharacterNode &victim, float damage, uint32_t cause, KRVECTOR3 point, const KRVECTOR3 *force);
	void Damage(GroundVehicleNode &vehicle, float damage, uint32_t cause, KRVECTOR3 point); // and scores a wreck

private:
	struct Blast;
	struct Line;

	float GetBaseDamage() const;
	Line Aim(const Blast &blast, KRVECTOR3 target) const;
	float SweepTerrain(const Sweep &line) const;
	std::optional<ShockWaveInfo> GetShockWave(KRVECTOR3 origin, const Line &line) const;
	void HitCharacter(const Blast &blast, SkinnedCharacterNode &victim);
	void HitVehicle(const Blast &blast, GroundVehicleNode &vehicle);
	void HitMesh(const Blast &blast, BoneNode &mesh);
};

// Lies and smokes for a while ("grenade_m8hc_ammo"). Its effect is what blocks the sight.
class SmokeGrenadeAmmoNode : public GrenadeAmmoNode
{
public:
	SmokeGrenadeAmmoNode();
	void Detonate(KRVECTOR3 point, KRVECTOR3 normal) override;
	bool NeedRefresh() const override { return m_tBurntOut || GrenadeAmmoNode::NeedRefresh(); }
	int32_t Refresh(KRAbsoluteTime now) override;
	void ShutDown() override;

private:
	std::optional<KRAbsoluteTime> m_tBurntOut; // while it smokes
	BorrowedSound m_pHiss;
};
