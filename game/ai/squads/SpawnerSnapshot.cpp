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

namespace
{
constexpr uint32_t VEHICLE_NAME_SIZE = 32;
constexpr float CROUCH_DEPTH = 20, PRONE_DEPTH = 32; // of the hip: he comes back standing

bool IsHalvecSniper(const Node &node)
{
	return std::string_view(node.GetName()).find("msniper") != std::string_view::npos;
}
} // namespace

void Spawner::SavedCharacter::ListFields(Record &record)
{
	record(nSpace, dwTactic, bInVehicle);
	if (bInVehicle)
		record(FixedText(sVehicle, VEHICLE_NAME_SIZE), nSeat, afSeatAim);
	else
		record(place);
	record(fVisibleDistance, FixedText(sScene, STORED_NAME_SIZE), bHasLeftIntersection);
	if (bHasLeftIntersection)
		record(nIntersection, nIntersectionPoint);
}

void Spawner::ListSnapshot(Record &record)
{
	record(m_bSpawned);
	if (m_Spawn.nKind == SPAWN_CHARACTER)
		ListCharacter(record);
	else
		record(m_Settings.dwCheckpoint);
	TriggerNode::ListSnapshot(record);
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
	m_bSpawned = m_bAlive = false;
	m_nSavedState = record.HasFailed() ? SAVED_NOTHING : state;
	if (m_nSavedState == SAVED_IN_PLAY && (IsScripted() || m_Settings.nShape != SHAPE_NONE))
		PostSpawn(0); // all others come with the checkpoint
}

// Those who belong to one checkpoint begin it anew at their spawners. The squad and its sniper belong to all.
Spawner::SavedState Spawner::NoteCharacter()
{
	SkinnedCharacterNode *character = GetCharacter();
	const bool inPlay = character && m_bAlive && m_bSpawned && character->GetHealth() > 0;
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
		saved.dwTactic = brain->GetTactic() ? brain->GetTacticType() : TACTIC_NONE;
	}
	saved.bInVehicle = character->IsInVehicle();
	if (saved.bInVehicle)
	{
		saved.sVehicle = character->GetCarrier()->GetName();
		saved.nSeat = character->GetMounting().m_nVehicleSeat;
		saved.afSeatAim = character->GetMounting().m_afVehicleSeatAim;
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
	if (KRSceneContainer *scene = gEnvironment->GetLevel().GetScene(saved.sScene.c_str()))
		character.SetScene(scene);
	gCameraManager->UpdateCameraScene(character);
	if (saved.bInVehicle)
		character.GetMounting().m_afVehicleSeatAim = saved.afSeatAim;
	else
		character.Place(saved.place);
	character.SetVisibleDistance(saved.fVisibleDistance);
	if (saved.bHasLeftIntersection)
		character.GetRoadFollowing().LeaveBy(saved.nIntersection, saved.nIntersectionPoint);
	character.UpdateNodeTime(gTimeManager->GetGameTime());
	character.Refresh(gTimeManager->GetGameTime());

	if (HalvecsAI *brain = character.GetAI())
	{
		const bool wasPosted = saved.dwTactic == TACTIC_HOLD || saved.dwTactic == TACTIC_SUPPRESS;
		if (wasPosted && character.IsInPlayerTeam() && !saved.bInVehicle &&
		    gGameData->GetCheckpoint() > FIRST_CHECKPOINT)
			brain->OrderHold();
	}
	if (IsHalvecSniper(character))
	{
		character.BeAGod(true);
		gGameData->SetSniperCallInProgress(false);
	}
}
