#include "game/screens/Photos.h"

#include "game/flow/campaign/Dossier.h"
#include "game/flow/campaign/GameData.h"

std::string GetPhoto(const char *sort, uint32_t rosterIndex)
{
	const PlatoonMember *member = gGameData->GetPlatoon().GetMember(rosterIndex);
	return member ? sort + member->name : "";
}

std::string GetSquadPhoto(const char *sort, int32_t player)
{
	if (player == HUMAN_PLAYER)
		return GetPhoto(sort, gDossier->GetFaceID());
	const PlatoonMember *member = gGameData->GetHalvecFromPlatoon(player);
	return member ? sort + member->name : "";
}

const char *GetRankBadge(uint32_t rank)
{
	static constexpr const char *BADGES[] = {"ranks_pvt", "ranks_pfc", "ranks_lcpl", "ranks_cpl", "ranks_sgt"};
	return BADGES[rank < std::size(BADGES) ? rank : 0];
}
