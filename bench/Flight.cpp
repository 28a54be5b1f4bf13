// The whole game, frame by frame, while the animated camera makes its round through a map without its soldiers. The
// round is then flown again with OpenGL's calls made empty, which leaves our own share. To meet every shader for the
// first time, add MESA_SHADER_CACHE_DISABLE=true.
//
//     SDL_VIDEODRIVER=offscreen SDL_AUDIODRIVER=dummy bench_Flight [map]

#include "bench/EmptyOpenGL.h"
#include "engine/audio/KRAudioManager.h"
#include "engine/scene/cameras/AnimatedCameraNode.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/flow/HalvecsApp.h"
#include "platform/console/console.h"
#include "platform/wii/ErrorScreens.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <numeric>

namespace
{
// One value for each frame
struct Series : std::vector<double>
{
	double GetMean() const { return std::accumulate(begin(), end(), 0.0) / double(size()); }
	double GetMost() const { return *std::ranges::max_element(*this); }
};

struct Round
{
	Series milliseconds, scenes, nodes, triangles;
};

size_t gTriangles = 0;
PFNGLDRAWELEMENTSPROC gDrawElements = nullptr;

void CountTriangles()
{
	gDrawElements = gl.DrawElements;
	gl.DrawElements = [](GLenum mode, GLsizei count, GLenum type, const void *indices)
	{
		gTriangles += mode == GL_TRIANGLES ? count / 3 : count - 2;
		gDrawElements(mode, count, type, indices);
	};
}

double MeasureFrame(HalvecsApp &app)
{
	const auto start = std::chrono::steady_clock::now();
	app.MainLoop();
	return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

// Milliseconds
double Load(HalvecsApp &app, const std::string &map)
{
	gCommander->ParseCommandLine(("app.loadscene(" + map + ")").c_str());
	double taken = 0;
	for (int frame = 0; frame < 10 && app.GetAppMode() != eHALVECS_LOADING; ++frame)
		taken += MeasureFrame(app);
	gCommander->BroadcastCommand(FourCC("Spaw"), "delete", nullptr, 0);
	return taken;
}

// Empty when the map has no round.
Round Fly(HalvecsApp &app)
{
	Round round;
	app.MainLoop();
	gCommander->ParseCommandLine("mainview.acam()");
	const double first = MeasureFrame(app);
	gCommander->ParseCommandLine("gcamera.benchmark(flight)");
	const Handle<AnimatedCameraNode> camera = dynamic_cast<AnimatedCameraNode *>(gCamera);
	while (camera && camera.Get()->IsPlaying())
	{
		gTriangles = 0;
		round.milliseconds.push_back(std::max(MeasureFrame(app), round.milliseconds.empty() ? first : 0));
		const auto &seen = gEnvironment->GetLevel().GetVisibilityList().GetScenes();
		round.scenes.push_back(double(seen.size()));
		round.nodes.push_back(0);
		for (const KRVisibilityList::Entry &entry : seen)
			round.nodes.back() += double(entry.scene->GetVisibleNodes().size());
		round.triangles.push_back(double(gTriangles));
	}
	return round;
}

bool Measure(const std::string &map)
{
	HalvecsApp app;
	if (app.InitApp(""))
		return false;
	app.RequestMode(eHALVECS_STARTING_UP); // past the start screen
	gAudioManager->MainStartup();
	app.InitGameManagers();
	CountTriangles();

	const double loading = Load(app, map);
	const Round round = Fly(app);
	if (round.milliseconds.empty())
		return false;
	std::printf("%s is loaded in %.0f ms and has %zu scenes\n", map.c_str(), loading,
	            gEnvironment->GetLevel().GetScenes().size());
	std::printf("%.1f frames a second; the longest of %zu took %.1f ms\n", 1000 / round.milliseconds.GetMean(),
	            round.milliseconds.size(), round.milliseconds.GetMost());
	std::printf("drawn on average (at most): %.1f (%.0f) scenes, %.1f (%.0f) nodes, %.0f (%.0f) triangles\n",
	            round.scenes.GetMean(), round.scenes.GetMost(), round.nodes.GetMean(), round.nodes.GetMost(),
	            round.triangles.GetMean(), round.triangles.GetMost());

	EmptyOpenGL();
	std::printf("%.2f ms of a frame are ours\n", Fly(app).milliseconds.GetMean());
	return true;
}
} // namespace

int main(int count, char **arguments)
{
	ConsoleTuneMemory();
	std::string save = std::filesystem::temp_directory_path() / "halvecs-flight-XXXXXX"; // not the player's own
	if (!mkdtemp(save.data()))
		return 1;
	setenv("HALVECS_SAVE", save.c_str(), 1);
	setenv("HALVECS_FIXED_STEP", "1", 1); // else the frames wait for 60 Hz
	setenv("HALVECS_WINDOW", "1280x720", 0);

	std::string failure = WiiInit();
	if (failure.empty() && !Measure(count > 1 ? arguments[1] : "village"))
		failure = "There is no such map, or it has no round for the camera.";
	std::filesystem::remove_all(save);
	if (!failure.empty())
		std::fprintf(stderr, "%s\n", failure.c_str());
	return !failure.empty();
}
