#pragma once

#include "game/flow/campaign/Campaign.h"
#include "game/flow/campaign/LevelStats.h"

#include <array>
#include <cstdint>

constexpr int32_t GAME_VARIABLES = 33; // 0 is the difficulty, the others are the level scripts'
constexpr uint32_t FIRST_CHECKPOINT = 1;
constexpr uint32_t MOST_CHECKPOINTS = 999; // of a map

// Where the game is.
struct CampaignProgress
{
	CampaignPosition position;
	uint32_t checkpoint = FIRST_CHECKPOINT; // the one that the player is on his way to
	float mapScoreFactor = 0;
	bool mapTransition = false; // this map was reached from another of its level: the squad comes as it left
	bool squadChanged = true;   // since the player was last shown it

	// How far the portfolio may look
	bool levelFinished = false;     // any at all
	int32_t lastFinishedLevel = -1; // of the furthest mission; -1 for none
	int32_t furthestMission = 0;
};

// What is counted in a level beside its LevelStats.
struct LevelCounts
{
	RoundBuckets enemyRounds = {};
	uint32_t civiliansSpawned = 0;
	uint32_t civiliansKilledByPlayer = 0;
	int32_t enemyVehicles = 0; // that came into play
	int32_t enemyVehiclesDestroyed = 0;
	bool civilianKilled = false; // by anybody
	bool playerHit = false;
};

// What the human player has achieved in this game. The squad's members keep theirs in the roster.
struct Career
{
	int32_t rank = RANK_LANCE_CORPORAL;
	int32_t missionScore = 0;
	int32_t gameScore = 0;
	MedalCounts medals = {};
	int32_t demolitions = 0;     // enemy vehicles destroyed
	int32_t salvage = 0;         // and those left whole
	uint32_t hvtsEliminated = 0; // a bit for each

	// The squad under him
	std::array<MissionResult, MOST_MISSIONS> missions;
	std::array<float, PLAYERS> ratings = {}; // over the whole game
	float teamRating = 0;
	int32_t lanceCorporalsMade = 0;
	int32_t corporalsMade = 0;
	bool memberLost = false;
};

// The help that the player can call for.
struct SupportCalls
{
	uint32_t airStrikesLeft = 0;
	uint32_t snipersLeft = 0;
	uint32_t medKitsLeft = 0;
	bool airStrikeInProgress = false;
	bool sniperInProgress = false;
};

// All that a saved game holds of the campaign, but for the roster and the statistics of other levels.
struct CampaignState
{
	CampaignTable table;
	CampaignProgress progress;
	LevelStats stats;
	LevelCounts counts;
	Career career;
	SupportCalls support;
	std::array<int32_t, GAME_VARIABLES> variables = {DIFFICULTY_HALVEC};
	bool hardcore = false; // the player's death ends the game for good
	bool friendlyFire = true;
};
