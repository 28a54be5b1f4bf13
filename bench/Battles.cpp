// The scripted player plays each map three times alike: unseen, to find the ten seconds in which most rounds are fired;
// with these seconds drawn, which should run at 30 frames a second, none longer than 100 ms; and with OpenGL's calls
// made empty, which leaves our own share of under 4 ms. Before that he fires, throws and looks through his goggles for
// the first time, none of which may make a frame stall. To meet every shader anew, add MESA_SHADER_CACHE_DISABLE=true.
//
//     SDL_VIDEODRIVER=offscreen SDL_AUDIODRIVER=dummy bench_Battles

#include "bench/EmptyOpenGL.h"
#include "bench/WholeGame.h"
#include "game/flow/campaign/GameData.h"
#include "tests/Afresh.h"
#include "tests/TestFolders.h"
#include "tests/playthrough/Route.h"

#include <tuple>

namespace
{
constexpr size_t FIGHT_FRAMES = 600;

// A player in a map that was loaded in sight, as the game loads it
struct Outing : NewPlayer
{
	explicit Outing(const char *map)
	{
		ConsoleDropDrawing(false);
		if (!he.Enter(map, 1, DIFFICULTY_HALVEC))
			std::exit(1);
	}

	// From now on. The player's own thinking is in it, too.
	void TimeFrames(Series &milliseconds, clockid_t clock)
	{
		he.m_AfterFrame.push_back(
		    [&milliseconds, clock, last = ReadMilliseconds(clock)]() mutable
		    {
			    const double now = ReadMilliseconds(clock);
			    milliseconds.push_back(now - std::exchange(last, now));
		    });
	}

	ScriptedPlayer he;
};

void MeasureFirstTimes(const char *map)
{
	StartAfresh();
	Outing outing(map);
	ScriptedPlayer &he = outing.he;
	Series frames;
	outing.TimeFrames(frames, CLOCK_MONOTONIC);
	const auto longestOf = [&](const auto &deed)
	{
		frames.clear();
		deed();
		return frames.GetMost();
	};
	const double standing = longestOf([&] { he.Pause(1); });
	const double shot = longestOf([&] { he.Tap(Control::Fire, 1); });
	he.Take(SLOT_FRAG);
	const double blast = longestOf([&] { he.Tap(Control::Fire, 6); });
	const double goggles = longestOf([&] { he.Tap(Control::NightVision, 2); });
	std::printf("%s: the longest frame takes %.0f ms standing, %.0f at the first shot, %.0f at the first blast, %.0f "
	            "with night vision\n",
	            map, standing, shot, blast, goggles);
}

// The number of its first frame
size_t FindHardestFight(const Route &route)
{
	StartAfresh();
	Outing outing(route.map);
	ConsoleDropDrawing(true);
	std::vector<int64_t> rounds;
	outing.he.m_AfterFrame.push_back(
	    [&] { rounds.push_back(gGameData->GetTotalTeamRounds() + gGameData->GetTotalEnemyRounds()); });
	std::ignore = Follow(outing.he, route);

	size_t hardest = 0;
	const auto firedFrom = [&](size_t frame) { return rounds[frame + FIGHT_FRAMES] - rounds[frame]; };
	for (size_t frame = 0; frame + FIGHT_FRAMES < rounds.size(); ++frame)
		if (firedFrom(frame) > firedFrom(hardest))
			hardest = frame;
	return hardest;
}

Series TimeFight(const Route &route, size_t first, clockid_t clock)
{
	StartAfresh();
	Outing outing(route.map);
	Series frames;
	outing.TimeFrames(frames, clock);
	outing.he.m_AfterFrame.push_back(
	    [&] { ConsoleDropDrawing(frames.size() < first || frames.size() >= first + FIGHT_FRAMES); });
	std::ignore = Follow(outing.he, route);
	frames.resize(first + FIGHT_FRAMES);
	frames.erase(frames.begin(), frames.end() - FIGHT_FRAMES);
	return frames;
}

void Measure()
{
	std::vector<size_t> fights;
	for (const Route *route : CAMPAIGN_ROUTES)
		MeasureFirstTimes(route->map);
	for (const Route *route : CAMPAIGN_ROUTES)
	{
		fights.push_back(FindHardestFight(*route));
		const Series frames = TimeFight(*route, fights.back(), CLOCK_MONOTONIC);
		std::printf("%s: the fight from second %zu on has %.1f frames a second, the longest of %.0f ms\n", route->map,
		            fights.back() / 60, 1000 / frames.GetMean(), frames.GetMost());
	}
	EmptyOpenGL();
	for (size_t map = 0; map < fights.size(); ++map)
		std::printf("%s: %.2f ms of its frames are ours\n", CAMPAIGN_ROUTES[map]->map,
		            TimeFight(*CAMPAIGN_ROUTES[map], fights[map], CLOCK_THREAD_CPUTIME_ID).GetMean());
}
} // namespace

int main()
{
	ConsoleTuneMemory();
	setenv("HALVECS_FIXED_STEP", "1", 1);
	setenv("HALVECS_WINDOW", "1280x720", 0);
	const std::filesystem::path save = MakeTemporaryFolder();
	UseFolders(GetBuildFolder() / "disc", save);
	Measure();
	std::filesystem::remove_all(save);
}
