#pragma once

#include "engine/scene/nodes/TriggerNode.h"

class SkinnedCharacterNode;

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

// A trigger that brings a character, a vehicle or an air strike into play ("spawner").
class Spawner : public TriggerNode
{
public:
	void CheckSpawn();         // fires, if it may
	void SpawnDied(Node *who); // from what it has made: he has died, was taken prisoner or has fled
	bool HasSpawned() const { return m_bSpawned; }
	uint32_t GetCheckpoint() const { return m_Settings.dwCheckpoint; } // 0 for any

private:
	bool m_bSpawned = false;
};
