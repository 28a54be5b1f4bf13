#pragma once

#include "game/characters/SkinnedCharacterNode.h"
#include "game/characters/player/PlayerOrders.h"

#include <type_traits>

// The part of a man whose member it is, for the tables that turn a command or a word into a call.
template <class Part, class Function>
auto &PartOf(SkinnedCharacterNode &man, Function Part::*)
{
	if constexpr (std::is_same_v<Part, PlayerOrders>)
		return man.GetPlayerOrders();
	else if constexpr (std::is_same_v<Part, Optics>)
		return man.GetOptics();
	else if constexpr (std::is_same_v<Part, Arms>)
		return man.GetArms();
	else if constexpr (std::is_same_v<Part, Controls>)
		return man.GetControls();
	else if constexpr (std::is_same_v<Part, WaitIdle>)
		return man.GetWaitIdle();
	else
		return man;
}
