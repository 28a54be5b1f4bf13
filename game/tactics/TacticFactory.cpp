#include "engine/foundation/Complaint.h"
#include "game/ai/HalvecsAI.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/tactics/SimpleTactics.h"
#include "game/tactics/TacticCivilian.h"
#include "game/tactics/TacticEngage.h"
#include "game/tactics/TacticFlee.h"
#include "game/tactics/TacticFollowPath.h"
#include "game/tactics/TacticGrenadeCover.h"
#include "game/tactics/TacticMountedGun.h"
#include "game/tactics/TacticRetreat.h"
#include "game/tactics/TacticSniper.h"
#include "game/tactics/TacticSurrender.h"
#include "game/tactics/TacticTakeCover.h"
#include "game/tactics/squad/TacticColumn.h"
#include "game/tactics/squad/TacticCorpsman.h"
#include "game/tactics/squad/TacticFlank.h"
#include "game/tactics/squad/TacticFormationClosed.h"
#include "game/tactics/squad/TacticGrenade.h"
#include "game/tactics/squad/TacticHalvecsGoTo.h"
#include "game/tactics/squad/TacticHalvecsHold.h"
#include "game/tactics/squad/TacticSuppress.h"
#include "game/tactics/squad/TacticTakeDown.h"

#include <algorithm>
#include <cassert>

namespace
{
template <class Class, auto... ARGUMENTS>
std::unique_ptr<Tactic> Make(HalvecsAI &ai)
{
	return std::make_unique<Class>(ai, ARGUMENTS...);
}

std::unique_ptr<Tactic> MakeOpenFormation(HalvecsAI &ai)
{
	auto formation = std::make_unique<TacticFormationClosed>(ai);
	formation->SetOpen(true);
	return formation;
}

struct Kind
{
	TacticCode nCode;
	std::unique_ptr<Tactic> (*make)(HalvecsAI &ai);
	uint32_t dwTraits = TRAIT_NONE;
	uint32_t dwOrders = 0; // that it gives him
};

constexpr Kind KINDS[] = {
    {TACTIC_NONE, Make<Tactic>},
    {TACTIC_AGGRESSIVE, Make<TacticEngage>, TRAIT_NONE, ORDER_AGGRESSIVE},
    {TACTIC_CAUTIOUS, Make<TacticEngage>, TRAIT_NONE, ORDER_CAUTIOUS},
    {TACTIC_DEFENSIVE, Make<TacticEngage>, TRAIT_NONE, ORDER_DEFENSIVE},
    {TACTIC_GUARD, Make<TacticEngage>, TRAIT_NONE, ORDER_GUARD},
    {TACTIC_GUARD_LEADER, Make<TacticEngage>, TRAIT_NONE, ORDER_GUARD | ORDER_FOLLOW},
    {TACTIC_ENGAGE, Make<TacticEngage>},
    {TACTIC_PATH_ONCE, Make<TacticFollowPath, TACTIC_PATH_ONCE>},
    {TACTIC_PATH_ROUND, Make<TacticFollowPath, TACTIC_PATH_ROUND>},
    {TACTIC_PATH_BACK_AND_FORTH, Make<TacticFollowPath, TACTIC_PATH_BACK_AND_FORTH>},
    {TACTIC_PATH_RANDOM, Make<TacticFollowPath, TACTIC_PATH_RANDOM>},
    {TACTIC_CHARGE, Make<TacticCharge>, TRAIT_FIGHTS_ON},
    {TACTIC_CIVILIAN, Make<TacticCivilian>},
    {TACTIC_ENGAGE_FIXED, Make<TacticEngageFixed>, TRAIT_FIGHTS_ON},
    {TACTIC_FIND, Make<TacticFind>, TRAIT_INTERLUDE | TRAIT_TOO_BUSY_FOR_GUN},
    {TACTIC_FLEE, Make<TacticFlee>, TRAIT_TOO_BUSY_FOR_GUN | TRAIT_DEFEATED},
    {TACTIC_GRENADE_COVER, Make<TacticGrenadeCover>, TRAIT_INTERLUDE | TRAIT_TOO_BUSY_FOR_GUN},
    {TACTIC_RETREAT, Make<TacticRetreat>},
    {TACTIC_SEARCH, Make<TacticSearch>},
    {TACTIC_SNIPER, Make<TacticSniper>, TRAIT_TOO_BUSY_FOR_GUN | TRAIT_FIGHTS_ON},
    {TACTIC_STAY_PUT, Make<TacticStayPut>, TRAIT_FIGHTS_ON},
    {TACTIC_SURRENDER, Make<TacticSurrender>, TRAIT_TOO_BUSY_FOR_GUN | TRAIT_DEFEATED},
    {TACTIC_TAKE_COVER, Make<TacticTakeCover>, TRAIT_INTERLUDE},
    {TACTIC_WANDER, Make<TacticWander>},
    {TACTIC_CLOSED_FORMATION, Make<TacticFormationClosed>, TRAIT_FORMATION},
    {TACTIC_OPEN_FORMATION, MakeOpenFormation, TRAIT_FORMATION, ORDER_FOLLOW},
    {TACTIC_COLUMN, Make<TacticColumn>, TRAIT_FORMATION},
    {TACTIC_GO_TO, Make<TacticHalvecsGoTo>},
    {TACTIC_HOLD, Make<TacticHalvecsHold>, TRAIT_POSTED},
    {TACTIC_SUPPRESS, Make<TacticSuppress>, TRAIT_POSTED},
    {TACTIC_FLANK, Make<TacticFlank>},
    {TACTIC_GRENADE, Make<TacticGrenade>},
    {TACTIC_TAKE_DOWN, Make<TacticTakeDown>},
    {TACTIC_CORPSMAN, Make<TacticCorpsman>, TRAIT_TOO_BUSY_FOR_GUN},
    {TACTIC_HALVEC_SNIPER, Make<TacticHalvecSniper>, TRAIT_TOO_BUSY_FOR_GUN},
};

constexpr bool IsEachTaskCarriedOut()
{
	for (uint32_t flag = 1; flag != 0; flag <<= 1)
		if ((ORDER_TASKS & flag) &&
		    std::ranges::count(KINDS, GetTacticForOrder(static_cast<OrderFlag>(flag)), &Kind::nCode) == 0)
			return false;
	return true;
}
static_assert(IsEachTaskCarriedOut(), "the tactic of an order has no row");
} // namespace

bool Tactic::Exists(uint32_t code)
{
	return std::ranges::count(KINDS, code, &Kind::nCode) > 0;
}

bool Tactic::Has(uint32_t code, TacticTrait trait)
{
	const Kind *kind = std::ranges::find(KINDS, code, &Kind::nCode);
	return kind != std::end(KINDS) && kind->dwTraits & trait;
}

std::unique_ptr<Tactic> Tactic::Create(uint32_t code, HalvecsAI &ai, KRAbsoluteTime now)
{
	const Kind *kind = std::ranges::find(KINDS, code, &Kind::nCode);
	if (kind == std::end(KINDS))
	{
		if (code != NO_TACTIC)
			Complain(ai.GetCharacter().GetName(), "is to follow a tactic that has no row in TacticFactory.cpp");
		return nullptr;
	}
	// Whoever comes back to a formation may have a task by now. Told to follow as well, he would go to and fro.
	const uint32_t orders = ai.HasOrder(ORDER_TASKS) ? kind->dwOrders & ~ORDER_TASKS : kind->dwOrders;
	ai.ChangeOrders(orders & ORDER_STANCES ? ORDER_STANCES : 0u, orders);
	ai.AllowReplan(); // the last tactic's plan must not cost this one its first
	std::unique_ptr<Tactic> tactic = kind->make(ai);
	tactic->Init(now);
	assert(code == TACTIC_NONE || tactic->GetType() != TACTIC_NONE); // each class names itself
	return tactic;
}
