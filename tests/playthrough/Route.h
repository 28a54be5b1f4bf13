#pragma once

#include "tests/playthrough/ScriptedPlayer.h"

// The careful player's way through a map: a leg for each checkpoint. A leg may find him wherever its checkpoint began
// or was saved. It answers true when he has done his part; the checkpoint may take a moment more to pass.
struct Route
{
	using Leg = bool (*)(ScriptedPlayer &he);

	const char *map;
	std::vector<Leg> legs;
};

extern const Route RANGE_ROUTE, VILLAGE_ROUTE, MILL_ROUTE, PASS_ROUTE;
inline const Route *const CAMPAIGN_ROUTES[] = {&RANGE_ROUTE, &VILLAGE_ROUTE, &MILL_ROUTE, &PASS_ROUTE};

// From the checkpoint where the game is until that one begins, or the map is left. He takes up a lost map again, as a
// person would, three times at most for a checkpoint. A failure tells the step, and leaves a picture by the Logbook.
constexpr uint32_t END_OF_MAP = UINT32_MAX;
[[nodiscard]] testing::AssertionResult Follow(ScriptedPlayer &he, const Route &route, uint32_t until = END_OF_MAP);

// ---- For legs

ScriptedPlayer::Condition HasPassed(uint32_t checkpoint); // of the map that he is in now
ScriptedPlayer::Condition IsTold(const char *hint);       // by its key

// A step without which the leg cannot go on
#define MUST(...)                                                                                                      \
	if (!(__VA_ARGS__))                                                                                                \
	return Stumble(#__VA_ARGS__, __FILE__, __LINE__)
bool Stumble(const char *step, const char *file, int line);
