#include "game/flow/campaign/GameData.h"

#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/squads/Spawner.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/campaign/Shot.h"
#include "game/tactics/Tactic.h"
#include "game/vehicles/GroundVehicleNode.h"

#include <algorithm>

namespace
{
float GetSecondsSurrendered(const SkinnedCharacterNode &character)
{
	const HalvecsAI *brain = character.GetAI();
	if (!brain || brain->GetTacticType() != TACTIC_SURRENDER)
		return 0;
	return brain->GetTactic()->GetTimeInTactic() / KRAbsoluteTime::FromSeconds(1);
}

Combatant AsCombatant(const SkinnedCharacterNode &man)
{
	const Team *team = man.GetTeam();
	const Combatant::Side side = man.IsInPlayerTeam()                ? Combatant::SQUAD
	                             : team && team->IsOn(SIDE_CIVILIAN) ? Combatant::CIVILIAN
	                             : man.IsOnPlayerSide()              ? Combatant::FRIEND
	                                                                 : Combatant::ENEMY;
	return {man.GetName(), side, man.GetTeamMember(), man.IsHumanPlayer()};
}

bool IsBooty(const GroundVehicleNode &vehicle)
{
	static constexpr int32_t KINDS[] = {SPAWN_M2_NEST, SPAWN_TECHNICAL, SPAWN_BMP, SPAWN_AAV, SPAWN_BRDM};
	return vehicle.IsOpforVehicle() && !vehicle.IsDestroyed() && std::ranges::count(KINDS, vehicle.GetSpawnType());
}
} // namespace

void GameData::ScoreShot(const SkinnedCharacterNode &shooter, const SkinnedCharacterNode &victim, int32_t healthBefore,
                         int32_t healthAfter, bool armed)
{
	const CharacterIdentity &identity = victim.GetIdentity();
	ScoreShot(Shot{.shooter = AsCombatant(shooter),
	               .victim = AsCombatant(victim),
	               .healthBefore = healthBefore,
	               .healthAfter = healthAfter,
	               .hostile = shooter.IsHostileTo(victim),
	               .points = identity.m_nSurrenderPoints,
	               .hvt = victim.HasBeenRestrained() ? NO_HVT : identity.m_nHVT,
	               .imam = identity.m_bHvtType5,
	               .armed = armed,
	               .secondsSurrendered = GetSecondsSurrendered(victim)});
}

void GameData::IncrementDeathCount(const SkinnedCharacterNode &dead)
{
	if (dead.IsHumanPlayer())
		++GetPlayerStats(HUMAN_PLAYER).deaths;
}

void GameData::RateCapturedVehicles()
{
	for (const auto &scene : gEnvironment->GetLevel().GetScenes())
		scene->ForEachNode(
		    [this](Node &node)
		    {
			    if (const GroundVehicleNode *vehicle = GroundVehicleNode::From(&node); vehicle && IsBooty(*vehicle))
				    AdjustRating(HUMAN_PLAYER, RATING_VEHICLE_CAPTURED);
		    });
}
