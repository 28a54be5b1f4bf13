#pragma once

#include "engine/foundation/Random.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/TacticCode.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"

#include <algorithm>

// What is asked of one member of a team, and how he is made to speak.

// The second player's man keeps his brain, but it does not think.
inline bool CanTakeOrders(const SkinnedCharacterNode &member)
{
	return member.GetAI() && !member.IsPlayer() && member.IsConscious();
}

inline uint32_t GetTacticOf(const SkinnedCharacterNode &member)
{
	return member.GetAI() ? member.GetAI()->GetTacticType() : NO_TACTIC;
}

template <class Test>
int32_t CountMembers(const Team &team, Test test)
{
	return static_cast<int32_t>(std::ranges::count_if(team.GetMembers(), [&](auto *member) { return test(*member); }));
}

// Any of those who pass the test, by chance. Null when nobody does.
template <class Test>
SkinnedCharacterNode *DrawMember(const Team &team, Test test)
{
	const int32_t count = CountMembers(team, test);
	if (count == 0)
		return nullptr;
	int32_t skipped = std::min(static_cast<int32_t>(RandomShare() * static_cast<float>(count)), count - 1);
	for (SkinnedCharacterNode *member : team.GetMembers())
		if (test(*member) && skipped-- == 0)
			return member;
	return nullptr;
}

constexpr uint32_t UNTIL_NEXT_LINE = 2050; // milliseconds: a team says one line in two seconds, and drops the others

// Nothing for a null speaker or line. It goes by his name, so that one who is gone by then is silent.
void SayLater(const SkinnedCharacterNode *speaker, const char *line, uint32_t milliseconds);

// One of five lines, from private to sergeant, by the rank of the squad's member in the slot. Null when he has none.
using RankLines = std::array<const char *, 5>;
const char *ChooseByRank(const RankLines &lines, int32_t slot);
