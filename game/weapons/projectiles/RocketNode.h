#pragma once

#include "game/weapons/projectiles/GrenadeAmmoNode.h"

class SoundNode;

// Flies straight, damages what it hits, and then goes off like a grenade ("rpg7rocket"). While it burns, its first
// refresh pushes it on: a body of m kilograms gains 250 / m times the speed that it was launched with.
class RocketNode : public FragGrenadeAmmoNode
{
public:
	RocketNode();
	~RocketNode() override;
	Node *Duplicate(const char *name, const KRVECTOR3 *offset, Node *target) override;

	void SetBurning(bool burning) { m_bBurning = burning; }
	void Startup(KRVECTOR3 velocity, KRVECTOR3 spin, int32_t ignoreSlot, KRAbsoluteTime now) override;
	int32_t Refresh(KRAbsoluteTime now) override;
	CollisionResponse HandleCollision(Node *other, const TRIANGLE_COLLISION_DATA &contact, float *impulse) override;
	void ShutDown() override;

	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

protected:
	void Expire() override { ShutDown(); } // a miss does not go off

private:
	static constexpr float FIRST_THRUST = 3000;

	void StartFlightSound();
	void EndFlightSound();
	void Strike(Node &other, KRVECTOR3 point);

	bool m_bBurning = true;
	bool m_bBurnDone = false;
	float m_fThrust = FIRST_THRUST;
	float m_fThrustMultiplier = 1; // from one push to the next; with 1 there is only one
	Handle<SoundNode> m_pFlightSound;
};

// An aircraft's missile or a mortar's shell ("hellfire", "mortar"). Its blast knows no cover but the squad's.
class HellfireNode : public RocketNode
{
public:
	HellfireNode();
	void Detonate(KRVECTOR3 point, KRVECTOR3 normal) override;

private:
	bool IsSheltered(const SkinnedCharacterNode &victim, KRVECTOR3 origin) const;
	void HitCharacter(SkinnedCharacterNode &victim, KRVECTOR3 origin);
	void ReportHit(SkinnedCharacterNode &victim, int32_t healthBefore);
	void HitVehicle(GroundVehicleNode &vehicle, KRVECTOR3 origin);
	void BlowOut(KRVECTOR3 origin);

	EffectRef m_pBlowOut;
};
