#pragma once

#include "game/weapons/WeaponNode.h"

// The kinds of weapons. Their class bits decide which slot takes them and how they are used.

class GunNode : public WeaponNode
{
protected:
	GunNode() { m_nClassMask |= NODECLASS_GUN; }
};

class PistolNode : public GunNode
{
public:
	PistolNode();
};

// Every long gun, and those on vehicles.
class RifleNode : public GunNode
{
public:
	RifleNode();
};

// The machine gun whose belt is seen to run out.
class SAWRifleNode : public RifleNode
{
public:
	SAWRifleNode() { m_nClassMask |= NODECLASS_SAW_RIFLE; }
};

// A grenade in the hand. What flies is its ammunition.
class GrenadeNode : public WeaponNode
{
public:
	explicit GrenadeNode(NodeClassMask kind = 0);
	AmmunitionNode *Fire(const char *) override { return WeaponNode::Fire(nullptr); }
};

class MeleeWeaponNode : public WeaponNode
{
public:
	MeleeWeaponNode() { m_nClassMask |= NODECLASS_MELEE_WEAPON; }
};

void RegisterWeaponNodeClasses(); // these and the projectiles
