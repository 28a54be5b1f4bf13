#include "game/ai/squads/Spawner.h"

#include "engine/files/Record.h"
#include "engine/foundation/KRMath.h"
#include "engine/scene/cameras/CameraManager.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/script/TimeManager.h"
#include "game/ai/HalvecsAI.h"
#include "game/characters/RoadFollowing.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/campaign/GameData.h"
#include "game/tactics/Tactic.h"
#include "game/vehicles/GroundVehicleNode.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr uint32_t SHORT_NAME_SIZE = 32;
constexpr float CROUCH_DEPTH = 20, PRONE_DEPTH = 32; // of the hip: he comes back standing

bool IsHalvecSniper(const Node &node)
{
	return std::string_view(node.GetName()).find("msniper") != std::string_view::npos;
}

void MoveToScene(Node &node, const std::string &name)
{
	if (KRSceneContainer *scene = gEnvironment->GetLevel().GetScene(name.c_str()))
		node.SetScene(scene);
}

// A vehicle and its gunner come back in any order, so each looks for the other.
void Reseat(SkinnedCharacterNode *gunner, GroundVehicleNode *vehicle, KRVECTOR3 seatOffset)
{
	if (!gunner || !vehicle)
		return;
	gunner->GetSeat().TakeControlOfGroundVehicle(vehicle->GetName(), GroundVehicleNode::NO_SEAT);
	vehicle->SetSeatOffset(seatOffset);
}
} // namespace

void Spawner::ListSnapshot(Record &record)
{
	record(m_bSpawned);
	if (m_Spawn.nKind == SPAWN_CHARACTER)
		ListCharacter(record);
	else if (m_Spawn.nKind == SPAWN_AIR_STRIKE || m_Spawn.nKind == SPAWN_NOTHING)
		record(m_Settings.dwCheckpoint);
	else
		ListVehicle(record);
	TriggerNode::ListSnapshot(record);
	// Older saves end here.
	if (IsOfVehicle() && record.HasRoomFor(2, sizeof(bool)))
		record(m_SavedVehicle.bStopsOnSighting, m_SavedVehicle.bInvulnerable);
}

void Spawner::Restore()
{
	if (m_pCharacter)
		RestoreCharacter(*GetCharacter());
	else if (m_pVehicle)
		RestoreVehicle(*GetVehicle());
}

// ---- Characters

void Spawner::SavedCharacter::ListFields(Record &record)
{
	record(nSpace, dwTactic, bInVehicle);
	if (bInVehicle)
		record(FixedText(sVehicle, SHORT_NAME_SIZE), vSeatOffset);
	else
		record(place);
	record(fVisibleDistance, FixedText(sScene, STORED_NAME_SIZE), bHasLeftIntersection);
	if (bHasLeftIntersection)
		record(nIntersection, nIntersectionPoint);
}

void Spawner::ListCharacter(Record &record)
{
	SavedState state = record.IsLoading() ? SAVED_NOTHING : NoteCharacter();
	record(m_Settings.dwCheckpoint, state);
	if (state == SAVED_IN_PLAY)
		record(m_SavedCharacter);
	if (!record.IsLoading())
		return;

	delete GetCharacter();
	for (const Handle<SkinnedCharacterNode> &replaced : std::exchange(m_Replaced, {}))
		delete replaced.Get();
	m_bCounted = m_bSpawned || state == SAVED_IN_PLAY;
	m_bSpawned = m_bAlive = false;
	m_nSavedState = record.HasFailed() ? SAVED_NOTHING : state;
	if (m_nSavedState == SAVED_IN_PLAY && (IsScripted() || m_Settings.nShape != SHAPE_NONE))
		PostSpawn(0); // all others come with the checkpoint
}

// Those who belong to one checkpoint begin it anew at their spawners. The squad and its sniper belong to all.
Spawner::SavedState Spawner::NoteCharacter()
{
	SkinnedCharacterNode *character = GetCharacter();
	const bool inPlay = character && m_bAlive && m_bSpawned && character->GetWounds().GetHealth() > 0;
	if (inPlay && (character->IsInPlayerTeam() || IsHalvecSniper(*this)))
		m_Settings.dwCheckpoint = 0;
	if (GetCheckpoint() != 0)
		return SAVED_NOTHING;
	if (!inPlay)
		return m_bSpawned ? SAVED_GONE : m_nSavedState;

	SavedCharacter &saved = m_SavedCharacter = {};
	if (const HalvecsAI *brain = character->GetAI())
	{
		saved.nSpace = brain->GetSpaceID();
		// One who only cowers has not given up, and comes back with his gun.
		const bool onlyCowers = character->GetAnimState().IsCowering();
		saved.dwTactic = brain->GetTactic() && !onlyCowers ? brain->GetTacticType() : TACTIC_NONE;
	}
	if (const GroundVehicleNode *vehicle = character->GetSeat().GetMyVehicle())
	{
		saved.bInVehicle = true;
		saved.sVehicle = vehicle->GetName();
		saved.vSeatOffset = vehicle->GetSeatOffset();
	}
	const Stance stance = character->GetStance();
	const float depth = stance == STANCE_PRONE ? PRONE_DEPTH : stance == STANCE_CROUCHED ? CROUCH_DEPTH : 0;
	saved.place = character->GetTransform() * Translation(WORLD_UP * depth);
	saved.fVisibleDistance = character->GetVisibleDistance(false);
	saved.sScene = character->GetScene()->GetResourceName();

	const RoadFollowing &road = character->GetRoadFollowing();
	saved.bHasLeftIntersection =
	    character->IsInPlayerTeam() && !road.m_bInIntersection && road.m_nRoadIntersection != NO_POINT;
	saved.nIntersection = road.m_nRoadIntersection;
	saved.nIntersectionPoint = road.m_nRoadIntersectionPoint;
	return SAVED_IN_PLAY;
}

void Spawner::RestoreCharacter(SkinnedCharacterNode &character) const
{
	const SavedCharacter &saved = m_SavedCharacter;
	MoveToScene(character, saved.sScene);
	gCameraManager->UpdateCameraScene(character);
	if (saved.bInVehicle)
		Reseat(&character, FindHandler<GroundVehicleNode>(saved.sVehicle.c_str()), saved.vSeatOffset);
	else
		character.Place(saved.place);
	character.SetVisibleDistance(saved.fVisibleDistance);
	if (saved.bHasLeftIntersection)
		character.GetRoadFollowing().LeaveBy(saved.nIntersection, saved.nIntersectionPoint);
	character.UpdateNodeTime(gTimeManager->GetGameTime());
	character.Refresh(gTimeManager->GetGameTime());

	if (HalvecsAI *brain = character.GetAI())
	{
		if (Tactic::Has(saved.dwTactic, TRAIT_POSTED) && character.IsInPlayerTeam() && !saved.bInVehicle &&
		    gGameData->GetCheckpoint() > FIRST_CHECKPOINT)
			brain->OrderHold();
		if (saved.dwTactic == TACTIC_SURRENDER)
		{
			// He kneels already: to give up once more would be rewarded once more.
			character.ExecuteCommand(COMMAND_DROP_WEAPON, RELEASED);
			character.SetNewAnimState(STATE_SURRENDER, 0);
			brain->ForceTactic(TACTIC_SURRENDER);
		}
	}
	if (IsHalvecSniper(character))
	{
		character.GetWounds().BeAGod(true);
		gGameData->SetSniperCallInProgress(false);
	}
}

// ---- Vehicles

void Spawner::SavedVehicle::ListFields(Record &record)
{
	record(place, nHealth, FixedText(sScene, STORED_NAME_SIZE), bPathEnded);
	if (!bPathEnded)
		record(nNextPoint, nPointAfterNext, vTarget);
	record(bHasStrike);
	if (bHasStrike)
		record(bStrikeInProgress);
	record(bHasGunner);
	if (bHasGunner)
		record(FixedText(sGunner, SHORT_NAME_SIZE), vSeatOffset);
}

void Spawner::ListVehicle(Record &record)
{
	if (record.IsLoading())
		m_SavedVehicle = {};
	SavedState state = record.IsLoading() ? SAVED_NOTHING : NoteVehicle();
	// The one of a convoy that is on its way has to be sent off again.
	int32_t toSendOff = m_nWarpSpawns + (m_pVehicle && GetVehicle()->HalvecKilledOnVehicleDeath());
	record(m_Settings.dwCheckpoint, toSendOff, state);
	if (state == SAVED_IN_PLAY)
		record(m_SavedVehicle);
	if (!record.IsLoading())
		return;

	delete GetVehicle();
	m_nWarpSpawns = std::clamp(toSendOff, 0, INT32_MAX - 1);
	m_bSpawned = m_bAlive = false;
	m_nSavedState = record.HasFailed() ? SAVED_NOTHING : state;
	if (m_nSavedState == SAVED_IN_PLAY)
		PostSpawn(0); // without the delay of its first coming
}

// Once it has come, a vehicle belongs to all checkpoints, and so does its wreck.
Spawner::SavedState Spawner::NoteVehicle()
{
	const GroundVehicleNode *vehicle = GetVehicle();
	if (!vehicle || !m_bSpawned)
		return m_bSpawned && m_nWarpSpawns == 0 ? SAVED_GONE : m_nSavedState;
	m_Settings.dwCheckpoint = 0;

	const GroundVehicleNode::PathState path = vehicle->GetPathState();
	const SkinnedCharacterNode *gunner = vehicle->IsManned() ? vehicle->GetFirstGunner() : nullptr;
	m_SavedVehicle = {.place = vehicle->GetTransform(),
	                  .nHealth = vehicle->GetHealth(),
	                  .sScene = vehicle->GetScene()->GetResourceName(),
	                  .bPathEnded = path.bEnded,
	                  .nNextPoint = path.nNext,
	                  .nPointAfterNext = path.nAfterNext,
	                  .vTarget = path.vTarget,
	                  .bHasStrike = !m_Spawn.sStrikeScript.empty(),
	                  .bStrikeInProgress = vehicle->AirStrikeInProgress(),
	                  .bHasGunner = gunner != nullptr,
	                  .sGunner = gunner ? gunner->GetName() : "",
	                  .vSeatOffset = vehicle->GetSeatOffset(),
	                  .bStopsOnSighting = vehicle->GetOrders().bStopsOnSighting,
	                  .bInvulnerable = vehicle->GetOrders().bInvulnerable};
	return SAVED_IN_PLAY;
}

void Spawner::RestoreVehicle(GroundVehicleNode &vehicle)
{
	const SavedVehicle &saved = m_SavedVehicle;
	MoveToScene(vehicle, saved.sScene);
	vehicle.SetTransform(saved.place);
	m_bAlive = saved.nHealth > 0;
	vehicle.SetPathState({saved.bPathEnded, saved.nNextPoint, saved.nPointAfterNext, saved.vTarget});
	vehicle.SetOrders({saved.bStopsOnSighting, saved.bInvulnerable});
	vehicle.SetHealth(saved.nHealth);
	vehicle.UpdateVehicleData();
	if (saved.bStrikeInProgress)
		vehicle.RequestAirstrike();
	if (saved.bHasGunner)
		Reseat(FindHandler<SkinnedCharacterNode>(saved.sGunner.c_str()), &vehicle, saved.vSeatOffset);
}
