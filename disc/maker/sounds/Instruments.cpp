#include "disc/maker/sounds/Instruments.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

namespace
{
float Pitch(int key)
{
	return 440 * std::exp2(static_cast<float>(key - 69) / 12);
}

Curve Vibrato(float pitch, float depth)
{
	return [=](float t) { return pitch * (1 + depth * std::min(1.0f, t) * std::sin(33 * t)); };
}
} // namespace

const Wave &Strings(int key, float seconds)
{
	static std::map<std::pair<int, float>, Wave> notes;
	Wave &section = notes[{key, seconds}];
	if (!section.empty())
		return section;
	const float pitch = Pitch(key);
	for (float player : {0.9965f, 1.0f, 1.0042f})
		Add(section, Saw(seconds + 0.9f, Vibrato(pitch * player, 0.003f)), 0, 0.3f);
	return section = Fade(LowPass(section, 2000 + 4 * pitch), 0.35f, 1.1f);
}

Wave Horn(int key, float seconds)
{
	const float pitch = Pitch(key);
	Wave horn = LowPass(Saw(seconds + 0.12f, Vibrato(pitch, 0.004f)), 600 + 4 * pitch);
	return WithLoudness(Fade(horn, 0.05f, 0.16f), [](float t) { return 0.75f + 0.25f * Fall(t, 1.5f); });
}

const Wave &Harp(int key)
{
	static std::map<int, Wave> notes;
	Wave &string = notes[key];
	if (!string.empty())
		return string;
	const float pitch = Pitch(key);
	for (int i = 1; i <= 5; ++i)
	{
		const float seconds = 1.8f / static_cast<float>(i);
		Add(string,
		    WithLoudness(Tone(seconds, [=](float) { return pitch * static_cast<float>(i); }),
		                 [=](float t) { return Fall(t, seconds); }),
		    0, 0.5f / static_cast<float>(i * i));
	}
	return string = Fade(string, 0.002f, 0.02f);
}

Wave Bass(int key, float seconds)
{
	const float pitch = Pitch(key);
	Wave bass = LowPass(Saw(seconds, [=](float) { return pitch; }), 250 + 4 * pitch);
	return Fade(WithLoudness(bass, [](float t) { return 0.4f + 0.6f * Fall(t, 1.2f); }), 0.012f, 0.08f);
}

Wave Drum()
{
	Wave drum = WithLoudness(Tone(0.7f, [](float t) { return 72 + 50 * Fall(t, 0.15f); }),
	                         [](float t) { return Fall(t, 0.7f); });
	Add(drum, WithLoudness(LowPass(Noise(0.1f), 900), [](float t) { return Fall(t, 0.08f); }), 0, 0.5f);
	return Fade(drum, 0, 0.05f);
}

Wave Snare()
{
	Wave snare = WithLoudness(HighPass(LowPass(Noise(0.2f), 6500), 1300), [](float t) { return Fall(t, 0.19f); });
	Add(snare, WithLoudness(Tone(0.1f, [](float) { return 196; }), [](float t) { return Fall(t, 0.1f); }), 0, 0.5f);
	return Fade(snare, 0, 0.01f);
}

Wave Shaker()
{
	return Fade(WithLoudness(HighPass(Noise(0.09f), 5000), [](float t) { return Fall(t, 0.12f); }), 0.012f, 0.01f);
}

Stage::Stage(float seconds) : m_Left(Samples(seconds)), m_Right(m_Left), m_Hall(m_Left) {}

void Stage::Play(const Wave &wave, float at, float gain, float place, float hall)
{
	const float angle = (place + 1) * 0.7854f;
	AddAround(m_Left, wave, at, gain * std::cos(angle));
	AddAround(m_Right, wave, at, gain * std::sin(angle));
	AddAround(m_Hall, wave, at, gain * hall);
}

void Stage::Finish()
{
	const Wave hall = HighPass(m_Hall, 180);
	AddAround(m_Left, Echo(hall, 2.2f, 1.0f), 0, 0.25f);
	AddAround(m_Right, Echo(hall, 2.2f, 1.13f), 0, 0.25f);
}
