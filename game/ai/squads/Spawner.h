#pragma once

#include "engine/scene/nodes/TriggerNode.h"
#include "game/ai/TacticCode.h"
#include "game/ai/squads/Loadout.h"

class AirstrikeInfo;
class GroundVehicleNode;
class SkinnedCharacterNode;
struct PlayerStats;

enum SpawnKind : uint32_t
{
	SPAWN_CHARACTER,
	SPAWN_M2_NEST,
	SPAWN_TECHNICAL,
	SPAWN_LAV,
	SPAWN_HUMVEE,
	SPAWN_BMP,
	SPAWN_M1,
	SPAWN_AIR_STRIKE,
	SPAWN_OTHER_AIR_STRIKE,
	SPAWN_NOTHING,
	SPAWN_AAV,
	SPAWN_BRDM
};

// What a level says of a spawner.
struct SpawnSettings
{
	SpawnKind nKind = SPAWN_CHARACTER;
	std::string sName;        // of the node that it makes
	std::string sDeathScript; // run when that is gone
	int32_t nVariable = 0;    // of the game, which counts its losses; 0 for none
	bool bCastsShadows = false;
	bool bInactive = false;

	// Of a character
	std::string sProfile, sLoadout;
	int32_t nTeam = -1, nSlot = -1;
	uint32_t dwTactic = TACTIC_GUARD;
	bool bDeaf = false; // until the player aims at him

	std::string sStrikeScript; // of all other kinds
};

// A trigger that brings a character, a vehicle or an air strike into play ("spawner"). It fires once: when its
// checkpoint begins, when somebody enters its volume, or at a script's word. With a trigger count it replaces the dead.
// Nobody else keeps a character or a vehicle across a restart: it notes where that stood, deletes it, and makes it
// anew.
class Spawner : public TriggerNode
{
public:
	// ---- Firing (Spawner.cpp)
	Spawner();
	~Spawner() override; // takes its path point along
	Node *Duplicate(const char *name, const KRVECTOR3 *offset, Node *target) override;
	void SetTransform(const KRMATRIX &world, bool movePhysics = true) override;
	void SetTriggerCount(int32_t count) override; // above 0 it may fire again

	void CheckSpawn();          // fires, if it may
	void CreateSpawn(bool now); // otherwise hidden, until it fires
	void SpawnDied(Node *who);  // from what it has made: he has died, was taken prisoner or has fled
	void CheckpointAdjust();    // a checkpoint begins

	bool IsOfVehicle() const;
	bool IsOfAircraft() const;
	bool HasSpawned() const { return m_bSpawned; }
	uint32_t GetCheckpoint() const { return m_Settings.dwCheckpoint; } // 0 for any
	SkinnedCharacterNode *GetCharacter() const { return m_pCharacter.Get(); }
	GroundVehicleNode *GetVehicle() const { return m_pVehicle.Get(); }

	void ListChunks(Chunks &chunks) override;
	void FinishLoading() override;
	uint32_t GetCommandHandlerType() const override { return FourCC("Spaw"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

	// ---- Characters (SpawnerCharacter.cpp)
	void LoadProfile();
	void LoadWeaponLoadout();
	SkinnedCharacterNode *CreateSpawnCharacter(bool now); // null when he cannot come

	// ---- Vehicles (SpawnerVehicle.cpp)
	void CreateSpawnVehicle(const char *kindName, bool now); // not while its last one, or the wreck of it, is there
	static const char *GetStrSpawnType(uint32_t kind);       // a vehicle's node script, or "NONE"

	// ---- Restarts (SpawnerSnapshot.cpp)
	void ListSnapshot(Record &record) override;

	SpawnSettings m_Spawn;

private:
	enum SavedState : int32_t
	{
		SAVED_NOTHING,
		SAVED_GONE, // for good
		SAVED_IN_PLAY
	};
	struct SavedCharacter
	{
		void ListFields(Record &record);

		int32_t nSpace = -1; // of the ways, as his brain knew it
		uint32_t dwTactic = TACTIC_NONE;
		bool bInVehicle = false;
		std::string sVehicle;
		KRVECTOR3 vSeatOffset; // where he gets off again
		KRMATRIX place;
		float fVisibleDistance = 0;
		std::string sScene;
		bool bHasLeftIntersection = false; // of the squad's leader: the way that he took decides how it marches
		int32_t nIntersection = 0, nIntersectionPoint = 0;
	};
	struct SavedVehicle
	{
		void ListFields(Record &record);

		KRMATRIX place;
		int32_t nHealth = 0;
		std::string sScene;
		bool bPathEnded = false;
		int32_t nNextPoint = -1, nPointAfterNext = -1;
		KRVECTOR3 vTarget;
		bool bHasStrike = false, bStrikeInProgress = false;
		bool bHasGunner = false;
		std::string sGunner;
		KRVECTOR3 vSeatOffset;
		bool bStopsOnSighting = true, bInvulnerable = false; // these two behind the trigger
	};

	// Spawner.cpp
	bool IsHeld() const override { return false; } // or that would be saved without the squad
	bool MayFire() const;
	bool IsScripted() const { return m_Settings.dwFilter == TRIGGER_BY_NOTHING; }
	void Trip();
	void PostSpawn(float seconds) const;
	void AddPathPoint();
	void CreateAirStrike(bool now);
	void LaunchAirStrike();

	// SpawnerCharacter.cpp
	bool IsOfSquad() const;
	bool IsOfPlayer() const { return IsOfSquad() && m_Spawn.nSlot == 0; }
	const PlayerStats *GetCarriedState() const;
	bool HasFallen() const;
	void ReplaceCharacter();
	void Enlist(SkinnedCharacterNode &character);
	void PutInPlace(SkinnedCharacterNode &character) const;
	void Outfit(SkinnedCharacterNode &character) const;
	void Instruct(SkinnedCharacterNode &character) const;
	void ShowCharacter(SkinnedCharacterNode &character);

	// SpawnerVehicle.cpp
	void ShowVehicle(GroundVehicleNode &vehicle);
	void SendOffInConvoy();
	void Warp();

	// SpawnerSnapshot.cpp
	void Restore(); // what it has just brought back
	void ListCharacter(Record &record);
	SavedState NoteCharacter();
	void RestoreCharacter(SkinnedCharacterNode &character) const;
	void ListVehicle(Record &record);
	SavedState NoteVehicle();
	void RestoreVehicle(GroundVehicleNode &vehicle);

	bool m_bSpawned = false;
	bool m_bAlive = false;        // what it has made is in play
	bool m_bReplacesDead = false; // from its checkpoint on
	bool m_bCounted = false;      // who comes next had come before the save that he comes back from
	int32_t m_nPathPoint = -1;
	int32_t m_nWarpSpawns = 0; // vehicles of a convoy that are still to come

	Handle<SkinnedCharacterNode> m_pCharacter;
	std::vector<Handle<SkinnedCharacterNode>> m_Replaced; // prisoners, for whom others have come
	int32_t m_nProfile = -1;                              // the character manager's slot
	Loadout m_Loadout;

	std::unique_ptr<AirstrikeInfo> m_pAirStrike; // while it waits to be launched
	Handle<GroundVehicleNode> m_pVehicle;

	SavedState m_nSavedState = SAVED_NOTHING; // by the last restart
	SavedCharacter m_SavedCharacter;
	SavedVehicle m_SavedVehicle;
};
