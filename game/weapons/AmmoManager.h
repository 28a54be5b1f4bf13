#pragma once

#include "engine/effects/EffectRef.h"
#include "engine/script/Manager.h"
#include "game/weapons/WeaponTypes.h"

#include <array>
#include <memory>
#include <string>
#include <vector>

class AmmunitionNode;
class MultiMesh;

// What an asset of kind "amm" says. docs/weapons.md lists its keys.
struct AmmoTypeData
{
	float fDamage = 1;
	float fPlayerDamage = 0; // of a player's shot; the damage unless the file gives its own
	float fLifetime = -1;    // seconds, -1 when not given
	int32_t nClipSize = 1;
	int32_t nInitialClips = 0; // also the most that pick-ups fill a soldier's pouches to
	bool bRemoveOnImpact = true;
	bool bVisible = false; // before its launch

	std::string sFlightSound;
	EffectRef pImpactEffect; // of every hit on a node, or of the explosion
	EffectRef pTerrainEffect, pDestructibleEffect, pCharacterEffect, pFlightEffect;
};

// The kinds of ammunition. Each is loaded at its first use in a level. Spent projectiles come back here and are handed
// out again, so that steady fire makes no new nodes.
class AmmoManager : public Manager
{
public:
	AmmoManager();
	~AmmoManager() override;
	void InitScenario(); // the tracers' meshes
	void Cleanup() override;

	// Types
	int32_t RegisterAmmo(const char *name);                   // its index, or AMMO_NONE
	const AmmoTypeData &GetAmmoTypeData(int32_t index) const; // for AMMO_NONE, one with an empty clip
	float GetDrag(int32_t index) const;                       // the share of its speed that one loses in a second
	static const char *GetTypeName(int32_t index);            // empty for none
	static uint32_t GetNameCode(int32_t index);               // the first four letters, as saved games know it
	int32_t GetAmmoTypeIndexByHash(uint32_t nameCode) const;  // the first that was ever loaded, or AMMO_NONE
	const std::shared_ptr<MultiMesh> &GetTracerMesh(bool friendly) const { return m_aTracers[friendly ? 0 : 1]; }

	// Projectiles. One that is handed out is bound to its type, and is to be put into a scene, which then owns it.
	AmmunitionNode *GetAmmoNode(const char *typeName, const char *nodeName); // null unless the type is registered
	AmmunitionNode *GetAmmoNode(int32_t index, const char *nodeName);
	void CacheAmmunitionNode(AmmunitionNode *spent);

private:
	struct Type
	{
		AmmoTypeData data;
		std::unique_ptr<AmmunitionNode> pPrototype;
		std::vector<std::unique_ptr<AmmunitionNode>> spares;
		bool bRegistered = false;
		bool bEverLoaded = false;
	};

	void LoadAmmoTypeData(int32_t index);

	std::array<Type, AMMO_TYPES> m_aTypes;
	std::array<std::shared_ptr<MultiMesh>, 2> m_aTracers;
};

extern AmmoManager *gAmmoManager;
