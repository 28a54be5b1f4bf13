#pragma once

#include "game/characters/Health.h"
#include "game/flow/campaign/Campaign.h"
#include "game/flow/campaign/Medals.h"
#include "game/weapons/WeaponTypes.h"

#include <array>
#include <cstdint>
#include <string>
#include <vector>

// The statistics count four players: the human one and the squad's members at positions 1 to 3.
constexpr int32_t HUMAN_PLAYER = 0;
constexpr int32_t PLAYERS = 4;
constexpr int32_t NO_PLAYER = -1;

constexpr bool IsPlayer(int32_t number)
{
	return number >= 0 && number < PLAYERS;
}

enum Rank : int32_t
{
	RANK_PRIVATE,
	RANK_PRIVATE_FIRST_CLASS, // the squad's members begin here
	RANK_LANCE_CORPORAL,      // and the player here
	RANK_CORPORAL,
	RANK_SERGEANT
};

constexpr int32_t NO_HVT = -1;    // high-value targets have numbers
constexpr int32_t MOST_HVTS = 32; // the screens know five
using HvtSet = uint16_t;          // a bit for each of the first ones
void AddTarget(HvtSet &targets, int32_t hvt);
constexpr float BEST_RATING = 250;

// Rounds fired, by the time at which they were
constexpr int32_t TIME_BUCKETS = 60;
using RoundBuckets = std::array<uint32_t, TIME_BUCKETS>;
uint32_t CountRounds(const RoundBuckets &buckets);
void HalveBuckets(RoundBuckets &buckets); // each pair becomes one, and the second half is free again

// What a soldier takes along into the next map, or has again after a restart.
struct CarriedGear
{
	static constexpr int32_t AMMO_KINDS = 22; // the first ones: a saved game has no room for more
	static_assert(AMMO_KINDS >= AMMO_AAV_CANNON, "soldiers would lose what they carry");
	enum Slot : int32_t
	{
		NOTHING = -1,
		PRIMARY,
		SECONDARY,
		FRAG,
		SMOKE
	};
	struct Gun
	{
		int32_t code = NO_WEAPON_TYPE;
		std::array<int32_t, 2> rounds = {}; // loaded in each fire mode
		std::string name;
	};

	std::array<Gun, 2> guns;              // by slot
	std::array<int32_t, 2> grenades = {}; // frag, smoke
	std::array<int32_t, AMMO_KINDS> reserve = {};
	std::array<uint32_t, AMMO_KINDS> ammoHashes = {}; // which type each reserve is of
	int32_t medKits = 0;
	int32_t lastGun = PRIMARY; // to return to from a grenade
	int32_t slotInHand = PRIMARY;
	int32_t fireMode = 0; // of the weapon in hand
	int32_t rateOfFire = 0;
	// Older games have neither.
	std::array<uint8_t, 2> gunRates = {}; // of fire, by slot; 0 for the usual one
	bool nightVision = false;             // is on
};

// One player's part of a level.
struct PlayerStats
{
	static constexpr int32_t CARRIED_DEAD = -1, CARRIED_CRITICAL = 0;

	float rating = 0; // 0 to BEST_RATING
	int32_t score = 0;
	int32_t rank = RANK_PRIVATE;
	int32_t rosterIndex = 0;
	MedalCounts medals = {};
	bool promoted = false;

	uint32_t enemiesKilled = 0;
	uint32_t oneShotKills = 0; // those of them who were at full health
	uint32_t enemiesCaptured = 0;
	int32_t hvtKilled = NO_HVT; // the last one
	int32_t hvtCaptured = NO_HVT;
	HvtSet hvtsKilled = 0; // all of them
	HvtSet hvtsCaptured = 0;
	uint32_t civiliansWounded = 0;
	uint32_t civiliansKilled = 0;
	RoundBuckets rounds = {};

	uint32_t deaths = 0; // of the human player only
	bool wasHit = false;
	bool canGetPurpleHeart = false;

	int32_t carriedHealth = 0;
	std::array<float, 2> carriedPsyche = {}; // the two traits of a squad member's brain
	CarriedGear gear;

	void AddScore(int32_t points);
};

int32_t AddPoints(int32_t score, int32_t points); // stops at the ends of the range

enum TimeTagKind : uint32_t
{
	EVENT_MAP_COMPLETED = 1,
	EVENT_LEVEL_COMPLETED = 2,
	EVENT_MISSION_COMPLETED = 3,
	EVENT_GAME_COMPLETED = 4,
	EVENT_HVT_KILLED = 6,
	EVENT_HVT_CAPTURED = 8,
	EVENT_MATE_DOWNED_BY_ENEMY = 9,
	EVENT_MATE_DOWNED_BY_PLAYER = 10,
	EVENT_MATE_KILLED = 11,
	EVENT_MATE_WOUNDED_BY_ENEMY = 12,
	EVENT_MATE_WOUNDED_BY_PLAYER = 13,
	EVENT_MATE_HIT_BY_MATE = 14,
	EVENT_FRIEND_KILLED_BY_PLAYER = 15,
	EVENT_FRIEND_WOUNDED_BY_PLAYER = 16,
	EVENT_FRIEND_KILLED_BY_ENEMY = 17,
	EVENT_PLAYER_WOUNDED = 18,
	EVENT_PLAYER_KILLED = 19,
	EVENT_CIVILIAN_KILLED_BY_PLAYER = 20,
	EVENT_CIVILIAN_KILLED_BY_MATE = 21,
	EVENT_CIVILIAN_KILLED_BY_FRIEND = 22,
	EVENT_CIVILIAN_KILLED_BY_ENEMY = 23,
	EVENT_ENEMY_KILLED = 24,
	EVENT_ENEMY_SURRENDERED = 26,
	EVENT_ENEMY_CAPTURED = 27,
	EVENT_VEHICLE_ENTERED = 28,
	EVENT_VEHICLE_DESTROYED = 29,
	EVENT_VEHICLE_CAPTURED = 30,
	EVENT_VEHICLE_LEFT = 31,
	EVENT_NEST_DESTROYED = 32,
	EVENT_NEST_CAPTURED = 33,
	EVENT_HELICOPTER_STRIKE = 37,
	EVENT_STRIKE_REQUESTED = 39,
	EVENT_MORTAR_STRIKE = 40,
	EVENT_WEAPON_PICKED_UP = 43
};

// One entry of a level's time line.
struct TimeTagEvent
{
	static constexpr size_t LONGEST_NAME = 35;

	int64_t time = 0;  // milliseconds since the level began
	uint32_t kind = 0; // a TimeTagKind
	std::string name;
};

struct LevelStats
{
	static constexpr size_t MOST_EVENTS = 128;

	std::array<PlayerStats, PLAYERS> players;
	std::vector<TimeTagEvent> events; // as they happened
	float bucketMinutes = 0;          // how long one bucket of rounds is; 0 in a level that was never begun
	int64_t timeBase = 0;             // milliseconds played in the level's finished maps
	float teamRating = 0;
};

using MissionStats = std::array<LevelStats, MOST_LEVELS>;
using StatsStore = std::array<MissionStats, MOST_MISSIONS>;

struct MissionResult
{
	std::array<float, PLAYERS> ratings = {};
	float teamRating = 0;
	bool memberLost = false;
	bool memberImpaired = false;
};
