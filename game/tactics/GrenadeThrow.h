#pragma once

#include "engine/foundation/KRTypes.h"

#include <optional>

class SkinnedCharacterNode;
class WeaponNode;

// How a grenade leaves the hand
struct GrenadeThrow
{
	KRVECTOR3 direction;
	int32_t mode = 0; // the grenade's fire mode: overarm or underarm
};

// Of the throws that touch nothing on their way the one after which the grenade lies nearest to the target. Nothing
// when none ends near it: it is too far away, or there is something in between.
std::optional<GrenadeThrow> PlanThrow(const SkinnedCharacterNode &thrower, const WeaponNode &grenade, KRVECTOR3 from,
                                      KRVECTOR3 target);
