#pragma once

#include <array>
#include <cstdint>

// The numbers are places in saved games, and the order in which screens show the medals.
enum MedalKind : int32_t
{
	MEDAL_NONE = -1,
	// For a level
	MEDAL_NAVY_CROSS,
	MEDAL_SILVER_STAR,
	MEDAL_BRONZE_STAR,
	MEDAL_PURPLE_HEART,
	MEDAL_BRONZE_EAGLE,
	MEDAL_SILVER_EAGLE,
	MEDAL_DEMOLITIONS,
	MEDAL_SALVAGE,
	// For a mission
	MEDAL_MARKSMAN,
	MEDAL_SHARPSHOOTER,
	MEDAL_SNIPER,
	MEDAL_UNIT_CITATION,
	MEDAL_UNIT_COMMENDATION,
	MEDAL_UNIT_MERIT,
	// Each cross has three grades, by the difficulty
	MEDAL_BRONZE_CROSS = 14, // nobody lost in a mission
	MEDAL_SILVER_CROSS = 17, // nobody badly wounded in a mission
	MEDAL_GOLD_CROSS = 20,   // nobody lost in the game
	// For the game
	MEDAL_ACHIEVEMENT = 23,
	MEDAL_COMMENDATION,
	MEDAL_SERVICE,
	MEDAL_LEGION_OF_MERIT,
	MEDAL_OF_VALOR,
	MEDAL_COMBAT_ACTION, // for taking part
	MEDAL_KINDS
};

using MedalCounts = std::array<uint32_t, MEDAL_KINDS>; // how often each kind was won

int32_t CountMedalKinds(const MedalCounts &counts);
int32_t GetWonMedalKind(const MedalCounts &counts, int32_t n); // the n-th that was won, from 0; else MEDAL_NONE

// How a medal is shown
struct MedalLook
{
	struct Size
	{
		float width, height; // pixels of a 1024 x 768 screen
	};

	const char *nameKey;
	const char *reasonKey; // its text has a "%d" for each number that must be reached
	const char *picture;   // behind "medal_lg_" or "medal_sm_"
	Size large, small;
};

const MedalLook *GetMedalLook(int32_t kind); // null for no kind
