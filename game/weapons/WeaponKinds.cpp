#include "game/weapons/WeaponKinds.h"

#include "engine/scene/NodeFactory.h"
#include "game/weapons/projectiles/GrenadeAmmoNode.h"
#include "game/weapons/projectiles/RocketNode.h"

PistolNode::PistolNode()
{
	m_nClassMask |= NODECLASS_PISTOL;
	SetDropSound("w_rifle_2drop");
}

RifleNode::RifleNode()
{
	m_nClassMask |= NODECLASS_RIFLE;
	SetDropSound("w_rifle_1drop");
}

GrenadeNode::GrenadeNode(NodeClassMask kind)
{
	m_nClassMask |= NODECLASS_GRENADE | kind;
	SetDropSound("w_grenade_drop");
}

void RegisterWeaponNodeClasses()
{
	RegisterNodeClass<WeaponNode>("weapon");
	RegisterNodeClass<PistolNode>("pistol");
	for (const char *name : {"rifle", "mountedm2", "minigun", "brdm_cannon"})
		RegisterNodeClass<RifleNode>(name);
	RegisterNodeClass<SAWRifleNode>("m249rifle");
	RegisterNodeClass<GrenadeNode>("grenade");
	RegisterNodeClass("grenade_m67", []() -> Node * { return new GrenadeNode(NODECLASS_FRAG_GRENADE); });
	RegisterNodeClass("grenade_m8hc", []() -> Node * { return new GrenadeNode(NODECLASS_SMOKE_GRENADE); });
	RegisterNodeClass<MeleeWeaponNode>("meleeweapon");

	RegisterNodeClass<AmmunitionNode>("ammunition");
	RegisterNodeClass<FragGrenadeAmmoNode>("grenade_m67_ammo");
	RegisterNodeClass<FragGrenadeAmmoNode>("m203grenade");
	RegisterNodeClass<SmokeGrenadeAmmoNode>("grenade_m8hc_ammo");
	RegisterNodeClass<RocketNode>("rpg7rocket");
	RegisterNodeClass<HellfireNode>("hellfire");
	RegisterNodeClass<HellfireNode>("mortar");
}
