#include "tests/playthrough/Route.h"

#include "platform/console/console.h"
#include "platform/console/os.h"
#include "platform/console/tests/TestInput.h"
#include "tests/Afresh.h"
#include "tests/playthrough/Logbook.h"
#include "tests/playthrough/Onlooker.h"

#include <algorithm>
#include <random>

namespace
{
// Presses whatever there is, in whatever order, and throws the mouse about.
class Monkey
{
public:
	explicit Monkey(uint32_t seed) : m_Luck(seed) {}

	void Twitch(ScriptedPlayer &hands)
	{
		if (OneIn(5))
			PressOrRelease(hands);
		if (OneIn(40)) // he gets about
			hands.Hold(Control::Forward, !OneIn(4));
		if (OneIn(60))
		{
			const SDL_Scancode key = OTHER_KEYS[Below(std::size(OTHER_KEYS))];
			PushKey(key, true);
			PushKey(key, false);
		}
		if (OneIn(4))
			PushMouse(Below(640), Below(456), Below(161) - 80, Below(41) - 20);
		if (OneIn(200))
			PushText("ab");
	}

private:
	static constexpr SDL_Scancode OTHER_KEYS[] = {SDL_SCANCODE_1, SDL_SCANCODE_2, SDL_SCANCODE_3,
	                                              SDL_SCANCODE_4, SDL_SCANCODE_5, SDL_SCANCODE_Q,
	                                              SDL_SCANCODE_E, SDL_SCANCODE_Z, SDL_SCANCODE_X};

	int Below(size_t limit) { return int(m_Luck() % limit); }
	bool OneIn(size_t cases) { return Below(cases) == 0; }

	void PressOrRelease(ScriptedPlayer &hands)
	{
		hands.Hold(m_aDown[m_nNext], false);
		const auto control = Control(Below(size_t(Control::COUNT)));
		const bool leavesPlay = control == Control::Pause || control == Control::Home || control == Control::Back;
		if (leavesPlay && hands.IsPlaying() && !OneIn(8))
			return;
		hands.Hold(m_aDown[m_nNext] = control, true);
		m_nNext = Below(m_aDown.size());
	}

	std::mt19937 m_Luck;
	std::array<Control, 3> m_aDown = {};
	int m_nNext = 0;
};

struct Anything : GameTest, testing::WithParamInterface<const Route *>, Logbook
{
};

// Until he has done so for that long, or has left for where the condition is false
void LetLoose(ScriptedPlayer &he, Monkey &monkey, int64_t milliseconds, const ScriptedPlayer::Condition &stays)
{
	for (const int64_t end = ConsoleClock::Now() + milliseconds; ConsoleClock::Now() < end && stays(); he.Step())
		monkey.Twitch(he);
	he.LetGo();
}
} // namespace

// Nothing is expected but that the sanitizers stay quiet and the frames keep coming. ROUTE_SECONDS asks for more.
TEST_P(Anything, MayBePressedSlowly)
{
	const int64_t milliseconds = 1000 * GetSetting("ROUTE_SECONDS", 40);
	uint32_t seed = GetSetting("ROUTE_SEED", 1);
	for (int64_t played = 0; played < milliseconds; ++seed)
	{
		StartAfresh();
		ScriptedPlayer he;
		Monkey monkey(seed);
		if (const Route *route = GetParam())
		{
			ASSERT_TRUE(he.Enter(route->map, seed));
			ASSERT_TRUE(Follow(he, *route, 1 + seed % uint32_t(route->legs.size())));
		}
		const int64_t begun = ConsoleClock::Now();
		const auto stays = [&]
		{ return !bResetSystem && !bShutdownSystem && (!GetParam() || he.app.GetAppMode() != eHALVECS_MAIN_MENU); };
		LetLoose(he, monkey, std::min<int64_t>(milliseconds - played, 60'000), stays);
		played += std::max<int64_t>(ConsoleClock::Now() - begun, 1000);
	}
}

INSTANTIATE_TEST_SUITE_P(Playthrough, Anything,
                         testing::Values(nullptr, &RANGE_ROUTE, &VILLAGE_ROUTE, &MILL_ROUTE, &PASS_ROUTE),
                         [](const auto &route) { return std::string(route.param ? route.param->map : "menus"); });
