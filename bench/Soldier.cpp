/*
 * Measures three costs of a soldier's animation: posing his skeleton, bending the vertices of
 * three meshes to one pose, and loading the skeleton. main first opens the disc and makes the
 * asset, mesh and animation managers, and the benchmarks run while these live, for they load
 * things by name.
 */
#include "engine/files/KRAssetManager.h"
#include "engine/mesh/Mesh.h"
#include "engine/mesh/MeshManager.h"
#include "engine/mesh/Skin.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/mesh/animation/AnimationManager.h"
#include "platform/console/dvd.h"

#include <benchmark/benchmark.h>
#include <cstdio>

// The soldier of the disc. Posing, which every soldier of a level needs in every frame, may take 2 microseconds: he
// runs on his legs, reloads with his arms, aims and looks aside. Skinning is paid only by those who are seen.

namespace
{
constexpr int32_t RUN = 37, RELOAD = 52;
// So long that no fade ends during a run, and every round still has to blend.
constexpr float FOR_EVER = 1e9f; // seconds

void Posing(benchmark::State &state, float blend)
{
	SkinnedMultiMesh soldier;
	if (!soldier.LoadSkinnedMesh("soldier"))
		return state.SkipWithError("the disc has no soldier");
	// Both halves of the body begin in slot 0, from which the two clips then fade.
	for (bool upper : {false, true})
		soldier.SetAnimationSlot(0, {}, 0, upper);
	soldier.Refresh({});
	soldier.SetAnimationSlot(RUN, {}, blend, false);
	soldier.SetAnimationSlot(RELOAD, {}, blend, true);

	int frame = 0;
	for (auto _ : state)
	{
		// Time and twist change in each round and start again after 100, so no round repeats the
		// one before.
		frame = (frame + 1) % 100;
		soldier.SetUpperBodyTwistAndPitch(float(frame) / 3, -12, 1);
		soldier.SetHeadYawPitchRoll(20, 5, 1);
		benchmark::DoNotOptimize(soldier.Refresh(KRScaledTime(17 * frame)));
	}
}
BENCHMARK_CAPTURE(Posing, FromTwoClips, 0.0f)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Posing, WhileBothFade, FOR_EVER)->Unit(benchmark::kMicrosecond);

void Skinning(benchmark::State &state)
{
	const Pose pose(gAnimationManager->AcquireSkeleton("soldier"));
	const MeshRef parts[] = {MeshRef("halvec_torso"), MeshRef("halvec_head1"), MeshRef("halvec_legs")};
	std::vector<std::unique_ptr<Skin>> skins;
	for (const MeshRef &part : parts)
	{
		skins.push_back(std::make_unique<Skin>(*part.Get(), pose.GetSkeleton()));
		state.counters["vertices"] += double(part->GetPositions().size());
	}

	// The bones stay as they are; only this number tells one Bend from the next.
	uint32_t poseNumber = 0;
	for (auto _ : state)
		for (const auto &skin : skins)
			skin->Bend(pose.GetBones(), ++poseNumber);
}
BENCHMARK(Skinning)->Unit(benchmark::kMicrosecond);

void Loading(benchmark::State &state)
{
	for (auto _ : state)
	{
		// Otherwise later rounds would find the skeleton already loaded. The cleanup is part of
		// the time.
		gAnimationManager->Cleanup();
		gAnimationManager->AcquireSkeleton("soldier");
	}
}
BENCHMARK(Loading)->Unit(benchmark::kMillisecond);
} // namespace

int main(int count, char **arguments)
{
	if (const std::string failure = DVDInit(); !failure.empty())
		return std::puts(failure.c_str()), 1;
	// Released only after the block below has ended the other managers.
	KRAssetManager *assets = new KRAssetManager("AssetManager", "libs.txt");
	{
		MeshManager meshes(500);
		AnimationManager animations;
		benchmark::Initialize(&count, arguments);
		benchmark::RunSpecifiedBenchmarks();
	}
	assets->Release();
}
