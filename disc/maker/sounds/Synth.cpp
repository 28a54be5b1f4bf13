/*
 * Makes and shapes sounds as rows of floats at SYNTH_RATE: generators fill a wave, filters and
 * loudness curves change it, and Add, AddAround, Echo and Loop combine waves in time. Curves are
 * asked once for each sample, with the time in seconds. Samples may exceed 1 on the way, since
 * only Master turns them into 16 bits. All randomness comes from one running state, so the result
 * of Noise depends on every draw since the last RestartNoise.
 */
#include "disc/maker/sounds/Synth.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <numbers>

namespace
{
uint32_t noiseState = 1;

constexpr float TURN = 2 * std::numbers::pi_v<float>;

float TimeOf(size_t sample)
{
	return static_cast<float>(sample) / SYNTH_RATE;
}

enum Band
{
	LOW,
	HIGH,
	MIDDLE
};

// The usual filter of second order.
Wave Filter(Wave wave, Band band, float pitch, float resonance)
{
	// The pitch is held to 14400 Hz, below the 16000 that this rate can carry, where the filter
	// would break down. Resonance is a divisor and must be above 0.
	const float turn = TURN * std::min(pitch, 0.45f * SYNTH_RATE) / SYNTH_RATE;
	const float c = std::cos(turn);
	const float alpha = std::sin(turn) / (2 * resonance);
	const float scale = 1 / (1 + alpha);
	// These weights let a low pass leave 0 Hz, a high pass the very top and a band pass its middle
	// pitch at their old loudness.
	const float first = (band == LOW ? (1 - c) / 2 : band == HIGH ? (1 + c) / 2 : alpha) * scale;
	const float second = (band == LOW ? 2.0f : band == HIGH ? -2.0f : 0.0f) * first;
	const float third = band == MIDDLE ? -first : first;
	const float back1 = 2 * c * scale;
	const float back2 = (alpha - 1) * scale;

	float in1 = 0, in2 = 0, out1 = 0, out2 = 0;
	for (float &sample : wave)
	{
		const float out = first * sample + second * in1 + third * in2 + back1 * out1 + back2 * out2;
		// The wave is filtered in place, so the input has to be remembered before the output
		// overwrites it.
		in2 = in1;
		in1 = sample;
		out2 = out1;
		out1 = sample = out;
	}
	return wave;
}
} // namespace

size_t Samples(float seconds)
{
	// Rounds to the nearest sample. A negative time would become an enormous size.
	return static_cast<size_t>(std::lround(seconds * SYNTH_RATE));
}

void RestartNoise()
{
	noiseState = 1;
}

Wave Noise(float seconds)
{
	Wave wave(Samples(seconds));
	for (float &sample : wave)
	{
		// The product is meant to wrap at 32 bits. Read as signed and divided by two to the 31st,
		// it lies between -1 and 1.
		noiseState = noiseState * 1664525 + 1013904223;
		sample = static_cast<float>(static_cast<int32_t>(noiseState)) * 0x1p-31f;
	}
	return wave;
}

Wave Tone(float seconds, const Curve &pitch)
{
	Wave wave(Samples(seconds));
	float phase = 0;
	for (size_t i = 0; i < wave.size(); ++i)
	{
		wave[i] = std::sin(TURN * phase);
		// Phase counts turns and is carried along, so a changing pitch bends the wave without a
		// jump. Dropping whole turns keeps the float precise in long sounds.
		phase += pitch(TimeOf(i)) / SYNTH_RATE;
		phase -= std::floor(phase);
	}
	return wave;
}

Wave Saw(float seconds, const Curve &pitch)
{
	Wave wave(Samples(seconds));
	float phase = 0;
	for (size_t i = 0; i < wave.size(); ++i)
	{
		// The share of a wave that one sample covers; it is divided by below, so the pitch must
		// stay above 0. At 320 Hz it is 0.01: a phase of 0.995 gives 0.74 instead of 0.99, and
		// 0.005 gives -0.74.
		const float step = pitch(TimeOf(i)) / SYNTH_RATE;
		// Its jump is rounded: a hard one would ring at false pitches.
		const float before = std::max(0.0f, (phase + step - 1) / step);
		const float after = std::max(0.0f, 1 - phase / step);
		wave[i] = 2 * phase - 1 - before * before + after * after;
		phase += step;
		phase -= std::floor(phase);
	}
	return wave;
}

float Fall(float time, float seconds)
{
	// The exponential of -6.9 is about 0.001. Halfway there, 0.03 is left.
	return std::exp(-6.9f * time / seconds);
}

Wave WithLoudness(Wave wave, const Curve &loudness)
{
	for (size_t i = 0; i < wave.size(); ++i)
		wave[i] *= loudness(TimeOf(i));
	return wave;
}

Wave Fade(Wave wave, float in, float out)
{
	const float length = TimeOf(wave.size());
	return WithLoudness(std::move(wave),
	                    [=](float time) {
		                    // The smallest of the three wins, so fades that overlap don't
		                    // multiply. A fade of 0 is left out rather than divided by.
		                    return std::min({1.0f, in > 0 ? time / in : 1, out > 0 ? (length - time) / out : 1});
	                    });
}

Wave Trim(Wave wave)
{
	// Silence is measured against the wave's own peak. A wave of zeros is emptied, and a quiet
	// start stays, so timing is kept.
	const float silence = GetPeak(wave) / 1000;
	while (!wave.empty() && std::fabs(wave.back()) <= silence)
		wave.pop_back();
	return wave;
}

Wave LowPass(const Wave &wave, float pitch, float resonance)
{
	return Filter(wave, LOW, pitch, resonance);
}

Wave HighPass(const Wave &wave, float pitch, float resonance)
{
	return Filter(wave, HIGH, pitch, resonance);
}

Wave BandPass(const Wave &wave, float pitch, float resonance)
{
	return Filter(wave, MIDDLE, pitch, resonance);
}

Wave Drive(Wave wave, float gain)
{
	// Keeps the result within 1 at any gain: with 3, a sample of 0.1 becomes 0.29 and one of 1
	// becomes 0.995.
	for (float &sample : wave)
		sample = std::tanh(sample * gain);
	return wave;
}

void Add(Wave &to, const Wave &wave, float at, float gain)
{
	const size_t start = Samples(at);
	to.resize(std::max(to.size(), start + wave.size()));
	for (size_t i = 0; i < wave.size(); ++i)
		to[start + i] += gain * wave[i];
}

void AddAround(Wave &loop, const Wave &wave, float at, float gain)
{
	const size_t start = Samples(at);
	// The loop must not be empty, and its length stays as it is.
	for (size_t i = 0; i < wave.size(); ++i)
		loop[(start + i) % loop.size()] += gain * wave[i];
}

// Eight echoes that feed each other, each a little duller every time round.
Wave Echo(const Wave &wave, float seconds, float size)
{
	constexpr float LENGTHS[8] = {0.0297f, 0.0371f, 0.0411f, 0.0437f, 0.0533f, 0.0611f, 0.0677f, 0.0739f};
	struct Line
	{
		Wave samples;
		size_t at = 0;
		float keep = 0;
		float dull = 0;
	};
	std::vector<Line> lines;
	// What a line keeps depends on its length, so long and short ones all fall to a thousandth in
	// the same time: for 1 second at size 1, the shortest keeps 0.81 a round and the longest 0.6.
	for (float length : LENGTHS)
		lines.push_back({Wave(Samples(length * size)), 0, Fall(length * size, seconds), 0});

	Wave room(wave.size() + Samples(seconds));
	for (size_t i = 0; i < room.size(); ++i)
	{
		float heard[8];
		float sum = 0;
		for (size_t n = 0; n < 8; ++n)
		{
			Line &line = lines[n];
			line.dull += 0.6f * (line.samples[line.at] - line.dull);
			sum += heard[n] = line.dull * line.keep;
		}
		// Needs the finished sum, hence a second pass. Taking a quarter of it from each of eight
		// lines mixes them without adding energy, so the echo can only die away.
		for (size_t n = 0; n < 8; ++n)
		{
			Line &line = lines[n];
			line.samples[line.at] = heard[n] - sum / 4 + (i < wave.size() ? wave[i] : 0);
			line.at = (line.at + 1) % line.samples.size();
		}
		room[i] = (heard[0] - heard[1] + heard[2] - heard[3] + heard[4] - heard[5] + heard[6] - heard[7]) / 3;
	}
	return room;
}

Wave Loop(const Wave &wave, float overlap)
{
	const size_t shared = Samples(overlap);
	// The wave must be at least twice as long as the overlap. Its cut tail fades out over the
	// start, so the loop's first sample is the one that followed its last. Sine and cosine keep
	// the loudness of noise even meanwhile.
	Wave loop(wave.begin(), wave.end() - static_cast<std::ptrdiff_t>(shared));
	for (size_t i = 0; i < shared; ++i)
	{
		const float angle = TURN / 4 * static_cast<float>(i) / static_cast<float>(shared);
		loop[i] = loop[i] * std::sin(angle) + wave[loop.size() + i] * std::cos(angle);
	}
	return loop;
}

float GetPeak(const Wave &wave)
{
	float peak = 0;
	for (float sample : wave)
		peak = std::max(peak, std::fabs(sample));
	return peak;
}

std::vector<int16_t> Master(const Wave &wave, float gain)
{
	std::vector<int16_t> samples;
	// The peak times the gain must not exceed 1, or the number won't fit into 16 bits.
	for (float sample : wave)
		samples.push_back(static_cast<int16_t>(std::lround(sample * gain * 32767)));
	return samples;
}

Curve Falling(float seconds)
{
	return [=](float time) { return Fall(time, seconds); };
}

Curve Steady(float value)
{
	return [=](float) { return value; };
}

Wave Ping(float pitch, float seconds)
{
	return Fade(WithLoudness(Tone(seconds, Steady(pitch)), Falling(seconds)), 0.001f, 0.005f);
}

Wave Puff(float seconds, float low, float high)
{
	// It has no fade at the front, which keeps the attack hard.
	return Fade(WithLoudness(LowPass(HighPass(Noise(seconds), low), high), Falling(seconds)), 0, 0.005f);
}
