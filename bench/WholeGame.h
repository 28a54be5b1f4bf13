#pragma once

#include "engine/audio/KRAudioManager.h"
#include "engine/scene/BoneNode.h"
#include "engine/scene/NodeFactory.h"
#include "engine/script/Commander.h"
#include "game/flow/HalvecsApp.h"
#include "platform/console/console.h"
#include "platform/console/os.h"
#include "platform/wii/ErrorScreens.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <numeric>
#include <vector>

// For those that measure the whole game in a map.

// One value for each frame
struct Series : std::vector<double>
{
	double GetMean() const { return std::accumulate(begin(), end(), 0.0) / double(size()); }
	double GetMost() const { return *std::ranges::max_element(*this); }
};

inline double ReadMilliseconds(clockid_t clock)
{
	timespec time;
	clock_gettime(clock, &time);
	return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

// And so are all later maps.
inline void LoadWithoutPeople(HalvecsApp &app, const std::string &map)
{
	RegisterNodeClass<BoneNode>("spawner"); // which brings nobody
	gCommander->ParseCommandLine(("app.loadscene(" + map + ")").c_str());
	app.MainLoop();
}

// The program's exit status. The measurement begins past the start screen; when it answers false, the excuse is
// printed.
inline int MeasureWholeGame(bool (*measure)(HalvecsApp &, const std::string &), const char *map, const char *excuse)
{
	ConsoleTuneMemory();
	std::string save = std::filesystem::temp_directory_path() / "halvecs-bench-XXXXXX"; // not the player's own
	if (!mkdtemp(save.data()))
		return 1;
	setenv("HALVECS_SAVE", save.c_str(), 1);
	setenv("HALVECS_FIXED_STEP", "1", 1); // else the frames wait for 60 Hz
	setenv("HALVECS_WINDOW", "1280x720", 0);

	std::string failure = WiiInit();
	if (failure.empty())
	{
		HalvecsApp app;
		const bool started = app.InitApp("") == 0;
		if (started)
		{
			app.RequestMode(eHALVECS_STARTING_UP);
			gAudioManager->MainStartup();
			app.InitGameManagers();
		}
		if ((!started || !measure(app, map)) && !OSIsEnding()) // by a signal, which needs no excuse
			failure = started ? excuse : "The game does not start.";
	}
	std::filesystem::remove_all(save);
	if (!failure.empty())
		std::fprintf(stderr, "%s\n", failure.c_str());
	return !failure.empty();
}
