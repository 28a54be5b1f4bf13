#include "game/flow/campaign/GameData.h"

#include "game/ai/HalvecsAI.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/campaign/Shot.h"
#include "game/tactics/Tactic.h"

namespace
{
float GetSecondsSurrendered(const SkinnedCharacterNode &character)
{
	const HalvecsAI *brain = character.GetAI();
	if (!brain || brain->GetTacticType() != TACTIC_SURRENDER)
		return 0;
	return brain->GetTactic()->GetTimeInTactic() / KRAbsoluteTime::FromSeconds(1);
}
} // namespace

void GameData::ScoreShot(const SkinnedCharacterNode &shooter, const SkinnedCharacterNode &victim, int32_t healthBefore,
                         int32_t healthAfter, bool armed)
{
	const CharacterIdentity &identity = victim.GetIdentity();
	ScoreShot(Shot{.shooter = shooter.AsCombatant(),
	               .victim = victim.AsCombatant(),
	               .healthBefore = healthBefore,
	               .healthAfter = healthAfter,
	               .hostile = shooter.IsHostileTo(victim),
	               .points = identity.m_nSurrenderPoints,
	               .hvt = victim.HasBeenRestrained() ? NO_HVT : identity.m_nHVT,
	               .imam = identity.m_bHvtType5,
	               .armed = armed,
	               .secondsSurrendered = GetSecondsSurrendered(victim)});
}
