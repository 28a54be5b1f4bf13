#pragma once

#include "game/flow/campaign/Medals.h"

#include <array>
#include <cstdint>
#include <string>
#include <vector>

// What a mission file (kind "gam") says: the missions with their levels and maps, and what deeds are worth.

constexpr int32_t MOST_MISSIONS = 6;
constexpr int32_t MOST_LEVELS = 4; // of a mission
constexpr int32_t MOST_MAPS = 3;   // of a level
constexpr size_t LONGEST_CAMPAIGN_NAME = 31;
constexpr uint32_t SUPPORT_ALLOWANCE = 100; // calls, in a mission that allows them at all

enum Difficulty : int32_t
{
	DIFFICULTY_RECRUIT,
	DIFFICULTY_HALVEC,
	DIFFICULTY_GUNNY,
	DIFFICULTY_SIMULATION,
	DIFFICULTIES
};

constexpr bool IsDifficulty(int32_t number)
{
	return number >= 0 && number < DIFFICULTIES;
}

struct CampaignMap
{
	std::string name;      // of its scene
	float scoreFactor = 0; // multiplies all points earned on it
};

struct CampaignLevel
{
	std::string name;
	std::vector<CampaignMap> maps;
};

struct CampaignMission
{
	std::string name; // underscores are shown as blanks
	std::vector<CampaignLevel> levels;
	uint32_t airStrikes = 0;
	uint32_t snipers = 0;
};

// After a level's last map the map is one too far, and so is the mission after the last one.
struct CampaignPosition
{
	int32_t mission = 0;
	int32_t level = 0;
	int32_t map = 0;

	bool operator==(const CampaignPosition &) const = default;
};

// For a place that the table does not have, the three getters answer with an empty record.
struct CampaignTable
{
	std::vector<CampaignMission> missions;

	const CampaignMission &GetMission(int32_t mission) const;
	const CampaignLevel &GetLevel(const CampaignPosition &position) const;
	const CampaignMap &GetMap(const CampaignPosition &position) const;
	bool HasMap(const CampaignPosition &position) const;
};

// What changes a rating. The mission file gives each an amount, also those that nothing applies.
enum RatingRule : int32_t
{
	RATING_ROE_VIOLATION = 1,
	RATING_CIVILIAN_KILLED = 2,
	RATING_SURRENDERED_KILLED = 3,
	RATING_ENEMY_SECURED = 4,
	RATING_HVT_KILLED = 5,
	RATING_HVT_SECURED = 6,
	RATING_TRUCK_DESTROYED = 7,
	RATING_VEHICLE_CAPTURED = 8,
	RATING_ARMOUR_DESTROYED = 9,
	RATING_STRUCTURE_DAMAGED = 11,
	RATING_MATE_EVACUATED = 12,
	RATING_STRIKE_CALLED = 13,
	RATING_SNIPER_CALLED = 14,
	RATING_MATE_ABOVE_90 = 15,
	RATING_MATE_BELOW_60 = 16,
	RATING_ONE_SHOT_KILL = 20,
	RATING_DIFFICULTY = 30, // and the next three, one for each
	RATING_START = 34,      // never applied
	RATING_RULES
};

struct MedalThresholds
{
	struct Marksmanship
	{
		int32_t percentage = 0; // of the kills that took one shot
		int32_t kills = 0;
	};

	std::array<int32_t, MEDAL_KINDS> points = {};       // of the medals that are given for a score
	std::array<int32_t, DIFFICULTIES> demolitions = {}; // a medal for every so many vehicles; 0 for never
	std::array<int32_t, DIFFICULTIES> salvage = {};
	std::array<Marksmanship, 3> marksmanship; // from MEDAL_MARKSMAN on
};

struct DifficultyModifiers
{
	float accuracy = 0;  // added to the enemy's
	float hitPoints = 0; // only read from the file
	float score = 0;     // multiplies all points
};

struct CampaignRules
{
	std::array<float, RATING_RULES> playerRating = {};
	std::array<float, RATING_RULES> teamRating = {}; // for the squad's members
	MedalThresholds medals;
	std::array<DifficultyModifiers, DIFFICULTIES> modifiers;
};

// Replaces the table and the rules, but for the difficulty modifiers that the file does not name. What the table has no
// room for is left out. Without the file the table is empty.
void ReadMissionFile(const char *name, CampaignTable &table, CampaignRules &rules);
