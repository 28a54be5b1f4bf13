#pragma once

#include "engine/script/Manager.h"
#include "game/weapons/WeaponTypes.h"

#include <array>
#include <memory>
#include <string>

class WeaponNode;

// The types of weapons that characters carry ("wmgr"). Each is loaded once, at its first use, and then copied.
class WeaponManager : public Manager
{
public:
	WeaponManager();
	~WeaponManager() override;
	void Cleanup() override;

	// A new weapon in the camera's scene, for its holder to delete; null for an unknown type.
	WeaponNode *AcquireWeapon(const char *typeName, const char *nodeName, bool withFirstPerson,
	                          WeaponType kind = WEAPONTYPE_ANY);
	WeaponNode *AcquireWeapon(uint32_t index, const char *nodeName, bool withFirstPerson);
	void RegisterWeapon(uint32_t index); // loads it ahead of its use
	void AcquireFPMeshesForExistingWeapon(WeaponNode *weapon);

	static uint32_t WeaponTypeIDFromTypeString(const char *name); // ignoring case; NO_WEAPON_TYPE for an unknown one
	static const char *GetTypeName(uint32_t index);               // empty for none
	// For the player to read. The rifle with the launcher goes by the rifle's name unless the alternative is asked for.
	static std::string GetWeaponName(const WeaponNode *weapon, bool alternative);

	uint32_t GetCommandHandlerType() const override { return FourCC("wpnM"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	std::array<std::unique_ptr<WeaponNode>, WEAPON_TYPES> m_aPrototypes;
};

extern WeaponManager *gWeaponManager;
