#include "game/flow/campaign/GameData.h"

#include "engine/script/Commander.h"
#include "engine/script/Words.h"

#include <string>

namespace
{
bool IsVariable(int32_t index)
{
	return index >= 0 && index < GAME_VARIABLES;
}

void AddToVariable(GameData &game, int32_t index, int32_t amount)
{
	game.SetGameVariable(index, AddPoints(game.GetGameVariable(index), amount));
}

void RunScriptIfEqual(GameData &game, Arguments in)
{
	if (IsVariable(in.Integer(0)) && game.GetGameVariable(in.Integer(0)) == in.Integer(1))
		gCommander->RunRSRCFile("spt", in.Text(2).c_str());
}
} // namespace

int32_t GameData::GetGameVariable(int32_t index) const
{
	return IsVariable(index) ? m_State.variables[index] : 0;
}

void GameData::SetGameVariable(int32_t index, int32_t value)
{
	if (!IsVariable(index))
	{
		gCommander->Report(std::to_string(index), "is no game variable");
		return;
	}
	if (index == 0)
		SetDifficulty(value);
	else
		m_State.variables[index] = value;
	CheckpointConditions(false);
}

void GameData::IncrementGameVariable(int32_t index)
{
	AddToVariable(*this, index, 1);
}

int32_t GameData::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<GameData> WORDS[] = {
	    {"advc", ANY, [](auto &game, Arguments) { game.AdvanceCheckpoint(); }},
	    {"advm", ANY, [](auto &game, Arguments) { game.AdvanceMap(); }},
	    {"advl", ANY, [](auto &game, Arguments) { game.AdvanceLevel(); }},
	    {"advg", ANY, [](auto &game, Arguments) { game.AdvanceMission(); }},
	    {"check", Exactly(0, PASS_ON), [](auto &game, Arguments) { game.AdvanceCheckpoint(); }},
	    {"check", ANY,
	     [](auto &game, Arguments in)
	     {
		     if (!game.IsLost())
			     game.GoToCheckpoint(in.Unsigned(0));
	     }},
	    {"post", ANY, [](auto &game, Arguments) { game.PostAndPlayCheckpointDescription(); }},

	    {"getv", AtLeast(1), [](auto &game, Arguments in) { in.Answer(float(game.GetGameVariable(in.Integer(0)))); }},
	    {"setv", AtLeast(2), [](auto &game, Arguments in) { game.SetGameVariable(in.Integer(0), in.Integer(1)); }},
	    {"incv", AtLeast(1), [](auto &game, Arguments in) { AddToVariable(game, in.Integer(0), 1); }},
	    {"decv", AtLeast(1), [](auto &game, Arguments in) { AddToVariable(game, in.Integer(0), -1); }},
	    {"vars", AtLeast(3), [](auto &game, Arguments in) { RunScriptIfEqual(game, in); }},

	    {"friendlyfire", AtLeast(1), [](auto &game, Arguments in) { game.m_State.friendlyFire = in.Boolean(0); }},
	    {"rclear", ANY, [](auto &game, Arguments) { game.m_bRestoring = false; }},
	    {"snip", ANY, [](auto &game, Arguments) { game.SetSniperCallInProgress(false); }},
	};
	return RunWord(WORDS, *this, word, {arguments, count, result}).value_or(NOT_HANDLED);
}
