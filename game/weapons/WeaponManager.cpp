#include "game/weapons/WeaponManager.h"

#include "engine/foundation/Complaint.h"
#include "engine/foundation/KRText.h"
#include "engine/scene/level/Environment.h"
#include "engine/script/Words.h"
#include "engine/settings/KRLanguageStrings.h"
#include "game/weapons/Prototype.h"
#include "game/weapons/WeaponFamily.h"
#include "game/weapons/WeaponNode.h"

#include <algorithm>
#include <cassert>

WeaponManager *gWeaponManager = nullptr;

namespace
{
struct WeaponData
{
	const char *name;
	WeaponType kind;
};

// Saved games know a weapon by its place here, so a new one comes last.
constexpr WeaponData TYPES[] = {
    {"pistol_m1911", WEAPONTYPE_PISTOL},   {"rifle_ak74", WEAPONTYPE_RIFLE},     {"rifle_m16", WEAPONTYPE_RIFLE},
    {"rifle_m16_scope", WEAPONTYPE_RIFLE}, {"rifle_m203", WEAPONTYPE_RIFLE},     {"rifle_m203_iron", WEAPONTYPE_RIFLE},
    {"rifle_m249", WEAPONTYPE_RIFLE},      {"rifle_m40", WEAPONTYPE_RIFLE},      {"rifle_m590", WEAPONTYPE_RIFLE},
    {"rifle_rpg7", WEAPONTYPE_RIFLE},      {"rifle_rpk", WEAPONTYPE_RIFLE},      {"rifle_svd", WEAPONTYPE_RIFLE},
    {"grenade_m67", WEAPONTYPE_GRENADE},   {"grenade_m8hc", WEAPONTYPE_GRENADE}, {"", WEAPONTYPE_ANY}}; // none
static_assert(std::size(TYPES) == WEAPON_TYPES && TYPES[NO_WEAPON_TYPE].kind == WEAPONTYPE_ANY);

bool IsType(uint32_t index)
{
	return index < WEAPON_TYPES && index != NO_WEAPON_TYPE;
}

void BuildFirstPersonModel(WeaponNode &prototype, const std::string &typeName)
{
	const Handle<Node> current = gEnvironment->GetCurrentNode();
	gEnvironment->SetCurrentNode(&prototype);
	gCommander->RunRSRCFile("txt", (typeName + "_fp").c_str());
	gEnvironment->SetCurrentNode(current.Get());
}
} // namespace

WeaponManager::WeaponManager()
{
	RegisterAs("wmgr");
	gWeaponManager = this;
}

WeaponManager::~WeaponManager()
{
	gWeaponManager = nullptr;
}

void WeaponManager::Cleanup()
{
	m_aPrototypes = {};
}

WeaponNode *WeaponManager::AcquireWeapon(const char *typeName, const char *nodeName, bool withFirstPerson,
                                         WeaponType kind)
{
	const uint32_t index = WeaponTypeIDFromTypeString(typeName);
	if (IsType(index) && (kind == WEAPONTYPE_ANY || kind == TYPES[index].kind))
		return AcquireWeapon(index, nodeName, withFirstPerson);
	Complain(std::string("weapon \"") + typeName + '"', IsType(index) ? "is of another kind" : "is unknown");
	return nullptr;
}

WeaponNode *WeaponManager::AcquireWeapon(uint32_t index, const char *nodeName, bool withFirstPerson)
{
	RegisterWeapon(index);
	if (!IsType(index) || !m_aPrototypes[index])
		return nullptr;
	WeaponNode *weapon = WeaponNode::From(m_aPrototypes[index]->Duplicate(nodeName, nullptr, nullptr));
	if (withFirstPerson)
		AcquireFPMeshesForExistingWeapon(weapon);
	return weapon;
}

void WeaponManager::RegisterWeapon(uint32_t index)
{
	if (!IsType(index) || m_aPrototypes[index])
		return;
	auto prototype = LoadPrototype<WeaponNode>(TYPES[index].name, ("wpn" + std::to_string(index)).c_str());
	if (!prototype)
		return;
	prototype->m_nType = static_cast<int32_t>(index);
	prototype->LoadWeaponData(TYPES[index].name);
	assert(FindWeaponCode(TYPES[index].name) != WEAPON_NONE); // WeaponFamily.cpp has a row for each
	BuildFirstPersonModel(*prototype, TYPES[index].name);
	m_aPrototypes[index] = std::move(prototype);
}

void WeaponManager::AcquireFPMeshesForExistingWeapon(WeaponNode *weapon)
{
	if (!weapon || weapon->HasFPMeshes() || weapon->GetWeaponType() == NO_WEAPON_TYPE)
		return;
	if (const WeaponNode *prototype = m_aPrototypes[weapon->GetWeaponType()].get())
		weapon->TakeFPMesh(*prototype);
}

uint32_t WeaponManager::WeaponTypeIDFromTypeString(const char *name)
{
	const auto isNamed = [name](const WeaponData &type) { return StringCompare(type.name, name, true) == 0; };
	const auto found = std::ranges::find_if(TYPES, isNamed);
	return found == std::end(TYPES) ? NO_WEAPON_TYPE : static_cast<uint32_t>(found - TYPES);
}

const char *WeaponManager::GetTypeName(uint32_t index)
{
	return index < WEAPON_TYPES ? TYPES[index].name : "";
}

std::string WeaponManager::GetWeaponName(const WeaponNode *weapon, bool alternative)
{
	const WeaponCode code = weapon ? weapon->GetWeaponCode() : WEAPON_NONE;
	const char *key = GetWeaponFamily(code == WEAPON_M203 && !alternative ? WEAPON_M16 : code).shownName;
	return key ? Translate(key) : "";
}

int32_t WeaponManager::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<WeaponManager> WORDS[] = {{"dump", ANY, NO_EFFECT}};
	return RunWord(WORDS, *this, word, {arguments, count, result}).value_or(NOT_HANDLED);
}
