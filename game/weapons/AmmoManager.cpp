/*
 * Turns ammunition names into indices, loads each type's data and prototype, and recycles its
 * projectiles. The index from TYPE_NAMES also picks the entry in m_aTypes, where data, prototype
 * and spares lie. RegisterAmmo has to come first: without a prototype GetAmmoNode gives null. A
 * projectile then goes out from the spares, or as a copy of the prototype when there are none, and
 * CacheAmmunitionNode puts it back. Cleanup empties all this, so types have to be registered again
 * after it.
 */
#include "game/weapons/AmmoManager.h"

#include "engine/files/Asset.h"
#include "engine/files/FileKeys.h"
#include "engine/foundation/Complaint.h"
#include "game/weapons/Prototype.h"
#include "game/weapons/projectiles/AmmunitionNode.h"

#include <algorithm>

AmmoManager *gAmmoManager = nullptr;

namespace
{
// A type's place here is its index throughout this class. The names are literals, so data() can
// serve as a C string in GetTypeName.
constexpr std::array<std::string_view, AMMO_TYPES> TYPE_NAMES = {
    "ak47rounds",         "ak74rounds", "m8hcrounds",        "m16rounds",
    "m40rounds",          "m67rounds",  "m203grenade",       "m203rounds",
    "m249rounds",         "m590rounds", "m1911rounds",       "rpg7rounds",
    "rpkrounds",          "svdrounds",  "aav_cannon_rounds", "bmp_cannon_rounds",
    "brdm_cannon_rounds", "hellfire",   "lav_cannon_rounds", "m1_cannon_rounds",
    "minigunrounds",      "mortar"};
// With fewer names than AMMO_TYPES the last view would be empty, and the build stops.
static_assert(!TYPE_NAMES.back().empty());

constexpr uint32_t EFFECT_COPIES = 3;

bool IsType(int32_t index)
{
	return index >= 0 && index < AMMO_TYPES;
}

int32_t FindType(std::string_view name)
{
	const auto found = std::ranges::find(TYPE_NAMES, name);
	return found == TYPE_NAMES.end() ? AMMO_NONE : static_cast<int32_t>(found - TYPE_NAMES.begin());
}

template <EffectRef AmmoTypeData::*EFFECT>
void ReadEffect(AmmoTypeData &type, TextReader &text)
{
	if (const std::string name = text.FindName(); !name.empty())
		type.*EFFECT = EffectRef(name.c_str(), EFFECT_COPIES);
}

void ReadDestructibleEffect(AmmoTypeData &type, TextReader &text)
{
	if (const std::string name = FindPlainName(text); !name.empty())
		type.pDestructibleEffect = EffectRef(name.c_str());
}

void ReadDamage(AmmoTypeData &type, TextReader &text)
{
	type.fDamage = text.FindNumber();
	// The two keys may come in either order: damage 40 with fpdamage 60 gives 40 and 60 both ways.
	// Without fpdamage both are 40.
	if (type.fPlayerDamage == 0)
		type.fPlayerDamage = type.fDamage;
}

void ReadTimer(AmmoTypeData &type, TextReader &text)
{
	text.FindNumber(); // of its three numbers only the second means anything
	type.fLifetime = text.FindNumber(type.fLifetime);
}

constexpr FileKey<AmmoTypeData> KEYS[] = {
    {"timer", ReadTimer},
    {"clipammo", [](auto &type, auto &text) { type.nClipSize = FindCount(text); }},
    {"initclips", [](auto &type, auto &text) { type.nInitialClips = FindCount(text); }},
    {"damage", ReadDamage},
    {"fpdamage", [](auto &type, auto &text) { type.fPlayerDamage = text.FindNumber(); }},
    {"mpdamage", UNUSED_KEY},
    {"focus", UNUSED_KEY},
    {"keeponimpact", [](auto &type, auto &) { type.bRemoveOnImpact = false; }},
    {"visible", [](auto &type, auto &) { type.bVisible = true; }},
    {"flightsound", [](auto &type, auto &text) { type.sFlightSound = text.FindName(); }},
    {"sfxname", ReadEffect<&AmmoTypeData::pImpactEffect>},
    {"terrainsfxname", ReadEffect<&AmmoTypeData::pTerrainEffect>},
    {"playersfxname", ReadEffect<&AmmoTypeData::pCharacterEffect>},
    {"flightsfxname", ReadEffect<&AmmoTypeData::pFlightEffect>},
    {"destructiblesfxname", ReadDestructibleEffect},
};

std::shared_ptr<MultiMesh> LoadTracer(const char *material)
{
	auto mesh = std::make_shared<MultiMesh>();
	mesh->LoadMesh("tracer");
	mesh->LoadMaterial(0, material);
	return mesh;
}
} // namespace

AmmoManager::AmmoManager()
{
	gAmmoManager = this;
}

AmmoManager::~AmmoManager()
{
	AmmoManager::Cleanup();
	gAmmoManager = nullptr;
}

void AmmoManager::InitScenario()
{
	// In the order GetTracerMesh reads them: 0 for friendly, 1 for the rest.
	m_aTracers = {LoadTracer("tracer_m16"), LoadTracer("tracer_ak")};
}

void AmmoManager::Cleanup()
{
	for (Type &type : m_aTypes)
	{
		type.spares.clear();
		type.pPrototype.reset();
		type.data = {};
		// bEverLoaded stays set, so GetAmmoTypeIndexByHash still finds the type after a cleanup.
		type.bRegistered = false;
	}
	m_aTracers = {};
}

// ---- Types

int32_t AmmoManager::RegisterAmmo(const char *name)
{
	const int32_t index = FindType(name);
	if (index == AMMO_NONE)
	{
		Complain(std::string("Unknown Ammo type: ") + name, "nothing is fired");
		return AMMO_NONE;
	}
	Type &type = m_aTypes[index];
	if (type.bRegistered)
		return index;

	// A nested call then returns the index at once instead of loading without end. The flag also
	// stays when the prototype fails to load: the caller gets the index, but GetAmmoNode gives
	// null.
	type.bRegistered = type.bEverLoaded = true; // first, for the node script may name its own type
	LoadAmmoTypeData(index);
	type.pPrototype = LoadPrototype<AmmunitionNode>(name, name);
	return index;
}

void AmmoManager::LoadAmmoTypeData(int32_t index)
{
	for (TextReader text(Asset("amm", GetTypeName(index))); text.NextLine();)
		ReadKey(KEYS, m_aTypes[index].data, text);
}

const AmmoTypeData &AmmoManager::GetAmmoTypeData(int32_t index) const
{
	// A clip is 1 by default, so a bad index needs its own object with 0. A valid index that isn't
	// registered gives the plain defaults, clip of 1 included.
	static const AmmoTypeData NONE = []
	{
		AmmoTypeData none;
		none.nClipSize = 0;
		return none;
	}();
	return IsType(index) ? m_aTypes[index].data : NONE;
}

float AmmoManager::GetDrag(int32_t index) const
{
	const AmmunitionNode *prototype = IsType(index) ? m_aTypes[index].pPrototype.get() : nullptr;
	const PhysicsProperties *body = prototype ? prototype->GetPhysicsProperties() : nullptr;
	return body ? body->fDamping : 0;
}

const char *AmmoManager::GetTypeName(int32_t index)
{
	return IsType(index) ? TYPE_NAMES[index].data() : "";
}

uint32_t AmmoManager::GetNameCode(int32_t index)
{
	return FourCC(GetTypeName(index));
}

int32_t AmmoManager::GetAmmoTypeIndexByHash(uint32_t nameCode) const
{
	// m203grenade and m203rounds share their first four letters. With both loaded the grenade at 6
	// wins over the rounds at 7; if only the rounds were ever loaded, the answer is 7.
	for (int32_t index = 0; index < AMMO_TYPES; ++index)
		if (m_aTypes[index].bEverLoaded && GetNameCode(index) == nameCode)
			return index;
	return AMMO_NONE;
}

// ---- Projectiles

AmmunitionNode *AmmoManager::GetAmmoNode(const char *typeName, const char *nodeName)
{
	return GetAmmoNode(FindType(typeName), nodeName);
}

AmmunitionNode *AmmoManager::GetAmmoNode(int32_t index, const char *nodeName)
{
	if (!IsType(index) || !m_aTypes[index].pPrototype)
		return nullptr;
	Type &type = m_aTypes[index];
	AmmunitionNode *projectile = nullptr;
	if (type.spares.empty())
		projectile = AmmunitionNode::From(type.pPrototype->Duplicate(nodeName, nullptr, nullptr));
	else
	{
		projectile = type.spares.back().release();
		type.spares.pop_back();
	}
	if (!projectile)
		return nullptr;

	// Cleared for a new copy and a spare alike: with the flag still set, CacheAmmunitionNode would
	// take the projectile for one already returned and leave it.
	projectile->SetFlag(NODE_OWNED_BY_OTHER, false);
	projectile->Init(nodeName, false);
	projectile->LoadAmmoData(index);
	return projectile;
}

void AmmoManager::CacheAmmunitionNode(AmmunitionNode *spent)
{
	// A second entry in spares would give one node two owners and hand it out twice.
	if (spent->OwnedByOtherNode()) // it is here already
		return;
	if (!IsType(spent->GetAmmoType()))
		return spent->MarkForDeletion();
	spent->RemoveAllAttachments();
	spent->SetScene(nullptr);
	spent->SetFlag(NODE_OWNED_BY_OTHER, true);
	m_aTypes[spent->GetAmmoType()].spares.emplace_back(spent);
}
