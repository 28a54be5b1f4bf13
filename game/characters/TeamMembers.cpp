#include "game/characters/TeamMembers.h"

#include "engine/foundation/KRScan.h"
#include "engine/script/Commander.h"
#include "game/flow/campaign/GameData.h"

void SayLater(const SkinnedCharacterNode *speaker, const char *line, uint32_t milliseconds)
{
	if (speaker && line)
		gCommander->AddEvent(StrFormat("%s.speak(\"%s\")", speaker->GetName(), line), milliseconds);
}

const char *ChooseByRank(const RankLines &lines, int32_t slot)
{
	if (!IsPlayer(slot))
		return nullptr;
	const size_t rank = static_cast<size_t>(gGameData->GetPlayerStats(slot).rank);
	return rank < lines.size() ? lines[rank] : nullptr;
}
