/*
 * Times one command, given as text in each round, on its way through Commander and through Lua.
 * Both handlers do the same sum, 0.5 * 2 added to a running height, so the difference lies in
 * getting from the text to the handler. Command runs alone and beside 5000 doors that are not
 * called.
 */
#include "engine/foundation/KRScan.h"
#include "engine/script/Commander.h"
#include "engine/script/Variable.h"

#include <benchmark/benchmark.h>
#include <lua.hpp>

#include <memory>
#include <vector>

// What a command costs that arrives as text, here and in Lua, and whether the number of handlers matters.

namespace
{
constexpr const char *COMMAND = "door.raise(0.5, 2)";

class Door : public CommandHandler
{
public:
	explicit Door(const char *name) { RegisterAs(name); }

	uint32_t GetCommandHandlerType() const override { return FourCC("Door"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override
	{
		if (FourCC(word) != FourCC("rais") || count != 2)
			return 1;
		m_fHeight += arguments[0]->GetNumber() * static_cast<float>(arguments[1]->GetSInt32());
		result->SetNumber(m_fHeight);
		return 0;
	}

private:
	float m_fHeight = 0;
};

double g_fLuaHeight = 0;

int RaiseDoorInLua(lua_State *lua)
{
	g_fLuaHeight += luaL_checknumber(lua, 1) * static_cast<double>(luaL_checkinteger(lua, 2));
	lua_pushnumber(lua, g_fLuaHeight);
	return 1;
}

void CommandInLua(benchmark::State &state)
{
	lua_State *lua = luaL_newstate();
	lua_newtable(lua);
	lua_pushcfunction(lua, RaiseDoorInLua);
	lua_setfield(lua, -2, "raise");
	lua_setglobal(lua, "door");
	// Each round compiles the text again and asks for 0 results, so the stack does not grow. A
	// failure, even one raised by the checks in RaiseDoorInLua, leaves its message on top.
	for (auto _ : state)
		if (luaL_loadstring(lua, COMMAND) || lua_pcall(lua, 0, 0, 0))
			state.SkipWithError(lua_tostring(lua, -1));
	lua_close(lua);
}

void Command(benchmark::State &state)
{
	Commander commander;
	Door door("door");
	std::vector<std::unique_ptr<Door>> others;
	// The names run from door2 to door5001, so none is the one in the command.
	while (static_cast<int64_t>(others.size()) < state.range(0))
		others.push_back(std::make_unique<Door>(StrFormat("door%zu", others.size() + 2)));
	for (auto _ : state)
		commander.ParseCommandLine(COMMAND);
}
} // namespace

BENCHMARK(CommandInLua);
BENCHMARK(Command)->ArgName("other handlers")->Arg(0)->Arg(5000);

BENCHMARK_MAIN();
