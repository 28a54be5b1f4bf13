#include "game/characters/SkinnedCharacterNode.h"

#include "engine/script/TimeManager.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/squads/Spawner.h"
#include "game/ai/squads/Team.h"
#include "game/characters/player/PlayerOrders.h"
#include "game/flow/campaign/GameData.h"
#include "game/screens/hud/GPSField.h"

#include <utility>

namespace
{
void TellOfCapturedHVT(SkinnedCharacterNode &officer)
{
	static constexpr const char *WARNINGS[] = {"warning_tarvo", "warning_orlis", "warning_besk", "warning_drenn",
	                                           "warning_yurko"};
	if (Team *team = officer.GetTeam())
		team->HandleAffecter("hvtc");
	if (const int32_t hvt = officer.GetIdentity().m_nHVT; static_cast<size_t>(hvt) < std::size(WARNINGS))
		officer.LetNearestMateSay(WARNINGS[hvt]);
}
} // namespace

void SkinnedCharacterNode::DoRestrained(SkinnedCharacterNode *restrainer)
{
	const bool wasFree = !m_AnimState.IsRestrained();
	if (wasFree)
		DoInputAnimStateDesired(REQUEST_BE_SECURED);
	if (HalvecsAI *brain = GetAI())
		brain->Restrain();
	LeaveTheFight();
	AddToRadars(*this, TRACK_NEUTRAL);

	const int32_t captor = restrainer ? restrainer->GetTeamMember() : NO_PLAYER, points = m_Identity.m_nSurrenderPoints;
	if (m_Identity.HasHvtNumber())
	{
		if (captor != NO_PLAYER && !std::exchange(m_bRestrained, true))
			gGameData->CaptureHVT(m_Identity.m_nHVT, captor, GetName(), points);
		TellOfCapturedHVT(*this);
	}
	else if (captor != NO_PLAYER && wasFree && !m_Wounds.IsDead())
		gGameData->CaptureOpfor(captor, GetName(), points);
}

void SkinnedCharacterNode::LeaveTheFight()
{
	if (m_pPlayerOrders)
		m_pPlayerOrders->CancelStrike();
	m_tRestrained = gTimeManager->GetGameTime();
	if (Spawner *spawner = GetSpawner())
		spawner->SpawnDied(this);
}
