#include "platform/console/ai.h"
#include "platform/console/ax.h"

#include <benchmark/benchmark.h>
#include <vector>

// All that the game can ask for at once: 48 sounds that move through space, and four pieces of music. One round mixes
// 100 ms of it, so a round of 1000 microseconds keeps one percent of a processor core busy.

namespace
{
void Mixer(benchmark::State &state)
{
	constexpr int SOUNDS = 48, MUSIC = 8;
	constexpr uint32_t PAIRS = AI_RATE / 10;
	std::vector<int16_t> samples(100000);
	for (size_t i = 0; i < samples.size(); ++i)
		samples[i] = static_cast<int16_t>(i * 31 % 4001 - 2000);

	std::vector<AXVoice> voices;
	for (int i = 0; i < SOUNDS + MUSIC; ++i)
	{
		voices.emplace_back(AXAcquireVoice({samples.data(), static_cast<uint32_t>(samples.size()), 32000, true, 0}));
		if (i < SOUNDS)
			AXSetVoiceMix(voices.back().get(), MIXListen({.distance = 500,
			                                              .nearRange = 400,
			                                              .farRange = 8000,
			                                              .horizontal = 0.13f * static_cast<float>(i),
			                                              .closing = 50.0f * static_cast<float>(i)}));
		AXSetVoiceState(voices.back().get(), true);
	}

	std::vector<int16_t> out(2 * PAIRS);
	for (auto _ : state)
		AIMix(out.data(), PAIRS);
}
BENCHMARK(Mixer)->Unit(benchmark::kMicrosecond);
} // namespace

BENCHMARK_MAIN();
