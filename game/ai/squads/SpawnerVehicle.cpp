#include "game/ai/squads/Spawner.h"

#include "engine/foundation/Complaint.h"
#include "engine/foundation/KRScan.h"
#include "engine/script/Commander.h"
#include "game/flow/HalvecsApp.h"
#include "game/flow/campaign/GameData.h"
#include "game/vehicles/GroundVehicleNode.h"

// A convoy is one vehicle after another under the same name. Each leaves the level at its path's end and says "warp" to
// the spawner, which then sends off the next.

namespace
{
constexpr std::string_view NO_VEHICLE = "NONE";
} // namespace

const char *Spawner::GetStrSpawnType(uint32_t kind)
{
	static constexpr const char *SCRIPTS[] = {nullptr, "m2_nest", "technical", "lav",   "humvee", "bmp",
	                                          "m1",    nullptr,   nullptr,     nullptr, "aav",    "brdm"};
	return kind < std::size(SCRIPTS) && SCRIPTS[kind] ? SCRIPTS[kind] : NO_VEHICLE.data();
}

bool Spawner::IsOfVehicle() const
{
	return GetStrSpawnType(m_Spawn.nKind) != NO_VEHICLE;
}

bool Spawner::IsOfAircraft() const
{
	return m_Spawn.nKind == SPAWN_AIR_STRIKE || m_Spawn.nKind == SPAWN_OTHER_AIR_STRIKE;
}

void Spawner::CreateSpawnVehicle(const char *kindName, bool now)
{
	if (m_pVehicle || m_Spawn.sName.empty())
		return;
	// A restart also brings those that came only after the save, which has not counted them.
	const bool restoring = gGameData->IsRestoring();
	gGameData->SetRestoring(m_nSavedState == SAVED_IN_PLAY);
	GroundVehicleNode *vehicle = GroundVehicleNode::From(gCommander->LoadNode(kindName, m_Spawn.sName.c_str()));
	gGameData->SetRestoring(restoring);
	if (!vehicle)
	{
		Complain(GetName(), "cannot make its vehicle");
		return;
	}

	m_pVehicle = vehicle;
	m_bAlive = true;
	vehicle->SetMaterialColor(GetMaterialColor());
	vehicle->SetTransform(GetTransform());
	vehicle->SetScene(GetScene());
	vehicle->SetSpawner(*this, m_Spawn.nKind, m_nPathPoint);
	if (!m_Spawn.sStrikeScript.empty())
		vehicle->SetAirScript(m_Spawn.sStrikeScript.c_str());
	vehicle->FinishCreate();
	if (now)
		ShowVehicle(*vehicle);
	else
		vehicle->SetVisible(false, true);
}

void Spawner::ShowVehicle(GroundVehicleNode &vehicle)
{
	Disable();
	vehicle.SetVisible(true, true);
}

void Spawner::SendOffInConvoy()
{
	if (m_nWarpSpawns <= 0)
		return;
	--m_nWarpSpawns;
	if (GroundVehicleNode *vehicle = GetVehicle())
		vehicle->SetUnmannedHalvecVehicle();
}

void Spawner::Warp()
{
	if (m_nWarpSpawns <= 0)
	{
		gCommander->AddEvent(StrFormat("runs(%s_convoy_done)", gHalvecsApp->GetSceneName().c_str()));
		return;
	}
	m_bSpawned = false;
	m_pVehicle = nullptr;
	Enable();
	CheckSpawn();
}
