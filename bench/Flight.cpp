// The whole game, frame by frame, while the animated camera makes its round through a map without its soldiers: first
// in long strides, drawn; then in the game's own steps with OpenGL's calls made empty, which leaves our own share. The
// processor's times still tell something on a busy machine. To meet every shader for the first time, add
// MESA_SHADER_CACHE_DISABLE=true.
// Before that, the map is loaded with its soldiers, paths are searched across it, and play is begun.
//
//     SDL_VIDEODRIVER=offscreen SDL_AUDIODRIVER=dummy bench_Flight [map]

#include "bench/EmptyOpenGL.h"
#include "bench/WholeGame.h"
#include "engine/scene/cameras/AnimatedCameraNode.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/navigation/ObstacleSpace.h"
#include "game/ai/navigation/tests/FloorPlans.h"
#include "platform/console/os.h"

#include <chrono>
#include <tuple>

namespace
{
constexpr int64_t STRIDE = 150; // milliseconds that are skipped before each drawn frame

// Milliseconds: by the clock on the wall, of all cores together, and of the game's own thread, which compiles shaders
struct Times
{
	Series wall, cores, thread;
};

struct Round : Times
{
	Series scenes, nodes, triangles;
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

void MeasureFrame(HalvecsApp &app, Times &times)
{
	const double wall = ReadMilliseconds(CLOCK_MONOTONIC), cores = ReadMilliseconds(CLOCK_PROCESS_CPUTIME_ID),
	             thread = ReadMilliseconds(CLOCK_THREAD_CPUTIME_ID);
	app.MainLoop();
	times.wall.push_back(ReadMilliseconds(CLOCK_MONOTONIC) - wall);
	times.cores.push_back(ReadMilliseconds(CLOCK_PROCESS_CPUTIME_ID) - cores);
	times.thread.push_back(ReadMilliseconds(CLOCK_THREAD_CPUTIME_ID) - thread);
}

// Of the one frame in which it loads
Times Load(HalvecsApp &app, const std::string &map)
{
	gCommander->ParseCommandLine(("app.loadscene(" + map + ")").c_str());
	Times times;
	MeasureFrame(app, times);
	return times;
}

// Here the player's arms, the HUD and the soldiers are drawn for the first time.
void MeasureStartOfPlay(HalvecsApp &app)
{
	constexpr int FRAMES = 30;
	Times times;
	for (int frame = 0; frame < FRAMES; ++frame)
		MeasureFrame(app, times);
	std::printf("the longest frame at the start of play took %.1f ms (%.1f of the game's thread)\n",
	            times.wall.GetMost(), times.thread.GetMost());
}

// Without scenes when the map has no round.
Round Fly(HalvecsApp &app, int64_t stride)
{
	Round round;
	app.MainLoop();
	gCommander->ParseCommandLine("mainview.acam()");
	MeasureFrame(app, round);
	gCommander->ParseCommandLine("gcamera.benchmark(flight)");
	const Handle<AnimatedCameraNode> camera = dynamic_cast<AnimatedCameraNode *>(gCamera);
	while (camera && camera.Get()->IsPlaying() && !OSIsEnding())
	{
		gTriangles = 0;
		ConsoleClock::Advance(stride);
		MeasureFrame(app, round);
		const auto &seen = gEnvironment->GetLevel().GetVisibilityList().GetScenes();
		round.scenes.push_back(double(seen.size()));
		round.nodes.push_back(0);
		for (const KRVisibilityList::Entry &entry : seen)
			round.nodes.back() += double(entry.scene->GetVisibleNodes().size());
		round.triangles.push_back(double(gTriangles));
	}
	return round;
}

// Between random places, in obstacles too; every other one flanks. A search counts with the best of its runs, which
// leaves out what other programs did to it.
void MeasurePaths()
{
	constexpr int JOURNEYS = 4000, RUNS = 5;
	const auto &scenes = gEnvironment->GetLevel().GetScenes();
	Dice dice(1);
	const auto pick = [&](KRVECTOR3 &place)
	{
		const KRSceneContainer &scene =
		    *scenes[dice.Between(0, 1) < 0.7f ? 0 : size_t(dice.Between(0, scenes.size())) % scenes.size()];
		const auto &spaces = scene.GetObstacleSpaces();
		const ObstacleSpace &space =
		    *gObstacleManager->GetSpace(spaces[size_t(dice.Between(0, spaces.size())) % spaces.size()]->GetID());
		do
			place = dice.Within(scene.GetBounds().min, scene.GetBounds().max);
		while (!space.PointInsideSpace(place));
		return space.GetID();
	};

	Series microseconds;
	for (int journey = 0; journey < JOURNEYS; ++journey)
	{
		KRVECTOR3 from, to;
		const int32_t fromSpace = pick(from), toSpace = pick(to);
		gObstacleManager->SetFlankPoint(from);
		double best = 1e9;
		for (int run = 0; run < RUNS; ++run)
		{
			AStarPathPoint next;
			KRVECTOR3 destination = to;
			const auto start = std::chrono::steady_clock::now();
			std::ignore = gObstacleManager->GetPathAroundObstacles(next, from, destination, fromSpace, toSpace,
			                                                       journey % 2 ? uint32_t(PATH_FLANK) : 0);
			best = std::min(
			    best, std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count());
		}
		microseconds.push_back(best);
	}
	std::printf("a path is found in %.0f microseconds, at most in %.0f\n", microseconds.GetMean(),
	            microseconds.GetMost());
}

bool Measure(HalvecsApp &app, const std::string &map)
{
	CountTriangles();

	const Times loading = Load(app, map);
	if (!gEnvironment->IsLevelActive())
		return false;
	MeasurePaths();
	MeasureStartOfPlay(app);
	LoadWithoutPeople(app, map);
	const Round round = Fly(app, STRIDE);
	if (round.scenes.empty())
		return false;
	std::printf("%s has %zu scenes and is loaded in %.0f ms (%.0f of the game's thread)\n", map.c_str(),
	            gEnvironment->GetLevel().GetScenes().size(), loading.wall[0], loading.thread[0]);
	std::printf("%.1f frames a second (a frame takes %.1f ms of the game's thread, %.1f of all cores)\n",
	            1000 / round.wall.GetMean(), round.thread.GetMean(), round.cores.GetMean());
	std::printf("the longest frame took %.1f ms (%.1f of the game's thread)\n", round.wall.GetMost(),
	            round.thread.GetMost());
	std::printf("drawn on average (at most): %.1f (%.0f) scenes, %.1f (%.0f) nodes, %.0f (%.0f) triangles\n",
	            round.scenes.GetMean(), round.scenes.GetMost(), round.nodes.GetMean(), round.nodes.GetMost(),
	            round.triangles.GetMean(), round.triangles.GetMost());

	EmptyOpenGL();
	std::printf("%.2f ms of a frame are ours\n", Fly(app, 0).thread.GetMean());
	return true;
}
} // namespace

int main(int count, char **arguments)
{
	return MeasureWholeGame(Measure, count > 1 ? arguments[1] : "village",
	                        "There is no such map, or it has no round for the camera.");
}
