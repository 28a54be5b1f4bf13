/*
 * Builds a small disc with tones for sounds, starts the audio engine on it and runs mixer, clock
 * and scripts in steps of a hundredth of a second. Each Run keeps what the two ears got and
 * forgets the stretch before, so measurements speak of the latest Run alone. The audio goes before
 * the assets it reads from, both on a restart and at the end.
 */
#include "engine/audio/tests/Studio.h"

#include "engine/audio/DSPSound.h"
#include "engine/files/KRAssetManager.h"
#include "engine/files/KRURLIndex.h"
#include "platform/console/ai.h"
#include "platform/console/console.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numbers>

namespace
{
// An eighth of the range of a sample, so that eight tones in step fill it.
constexpr float LOUDNESS = 4096;

float Turn(float pitch)
{
	return 2 * std::numbers::pi_v<float> * pitch / AI_RATE;
}

std::string ToText(const std::vector<uint8_t> &bytes)
{
	return {bytes.begin(), bytes.end()};
}
} // namespace

std::vector<uint8_t> MakeTone(float seconds, float pitch, bool loops)
{
	std::vector<int16_t> samples(static_cast<size_t>(seconds * AI_RATE));
	for (size_t i = 0; i < samples.size(); ++i)
		samples[i] = static_cast<int16_t>(std::lround(LOUDNESS * std::sin(Turn(pitch) * static_cast<float>(i))));
	return MakeDSPSound(samples, {.sampleRate = AI_RATE, .loops = loops});
}

Studio::Studio(const std::vector<Sound> &sounds)
{
	std::string table = "banks: 1 \"tones\"\nsounds: " + std::to_string(sounds.size()) + "\n";
	std::string entries, data;
	const auto put = [&](size_t value)
	{
		for (int shift = 0; shift < 32; shift += 8)
			entries += static_cast<char>(value >> shift);
	};
	put(sounds.size());
	for (size_t i = 0; i < sounds.size(); ++i)
	{
		const Sound &sound = sounds[i];
		const std::string tone = ToText(MakeTone(sound.seconds, sound.pitch, sound.loops));
		// The bank begins with the count, followed by an offset and a size for each sound, four
		// bytes each with the lowest first. With two sounds the first tone lies at 4 + 8 * 2 = 20.
		put(4 + 8 * sounds.size() + data.size());
		put(tone.size());
		data += tone;
		char row[200];
		std::snprintf(row, sizeof(row), "\"%s\" 0 %zu 0 %zu %d %f %f %d %d -1 1 1\n", sound.name.c_str(), i, i,
		              sound.loops, sound.nearRange, sound.farRange, sound.type, sound.volumeOffset);
		table += row;
	}
	m_Folders.PutOnDisc("txt/sounddata.txt", table + "random: 0\n");
	m_Folders.PutOnDisc("wwb/tones.wwb", entries + data);
	m_Folders.PutOnDisc("libs.txt", ".");
	Restart();
}

Studio::~Studio()
{
	m_Audio.reset();
	m_pAssets->Release();
}

void Studio::Restart()
{
	m_Audio.reset();
	if (m_pAssets)
		m_pAssets->Release();
	m_pAssets = new KRAssetManager("AssetManager", "libs.txt");
	StartAudio();
}

void Studio::RestartWith(const char *kind, const char *name, const std::string &bytes)
{
	KRURLIndex *library = new KRURLIndex("replacement");
	KRURLVolume *volume = new KRURLVolume(kind, "");
	const KRURL locator(name, bytes.data(), static_cast<uint32_t>(bytes.size()), nullptr);
	volume->AddURL(&locator);
	library->AddVolume(volume);
	volume->Release();
	m_Audio.reset();
	// The old audio is gone by now, and the new one starts while these bytes take the place of the
	// disc's own file. They are withdrawn right after the start, so they serve this one load.
	m_pAssets->AddInputLibrary(library, -5);
	StartAudio();
	m_pAssets->RemoveInputLibrary(library);
	library->Release();
}

void Studio::StartAudio()
{
	m_Audio.emplace();
	m_Audio->Initialize();
}

void Studio::PutMusic(const char *name, float seconds, float pitch)
{
	for (const char *side : {"_L.dsp", "_R.dsp"})
		m_Folders.PutOnDisc(std::string("Music/") + name + side, ToText(MakeTone(seconds, pitch)));
}

void Studio::Run(float seconds)
{
	constexpr uint32_t FRAME = AI_RATE / 100;
	m_Left.clear();
	m_Right.clear();
	for (int frames = static_cast<int>(std::lround(seconds * 100)); frames > 0; --frames)
	{
		int16_t pairs[2 * FRAME];
		AIMix(pairs, FRAME);
		for (uint32_t i = 0; i < FRAME; ++i)
		{
			m_Left.push_back(pairs[2 * i]);
			m_Right.push_back(pairs[2 * i + 1]);
		}
		ConsoleClock::Advance(10);
		m_Clock.UpdateTime();
		m_Audio->Update();
		m_Commander.Refresh(m_Clock.GetGameTime());
	}
}

float Studio::Measure(const std::vector<float> &ear, float pitch)
{
	constexpr size_t STRETCH = AI_RATE / 50; // whole waves of every pitch that 50 divides
	float sine = 0, cosine = 0;
	for (size_t i = ear.size() - std::min(ear.size(), STRETCH); i < ear.size(); ++i)
	{
		// Sine and cosine together find the pitch whatever its phase, and other multiples of 50
		// cancel out over the stretch. A wave of height h adds up to h * STRETCH / 2, hence the
		// factor 2 below; a result of 1 is one tone of full LOUDNESS.
		sine += ear[i] * std::sin(Turn(pitch) * static_cast<float>(i));
		cosine += ear[i] * std::cos(Turn(pitch) * static_cast<float>(i));
	}
	return std::hypot(sine, cosine) * 2 / STRETCH / LOUDNESS;
}

// Each sample of a pure tone follows from the two before it; a click does not.
float Studio::GetWorstClick(float pitch) const
{
	// In a sine the samples before and after add up to 2 * cos(turn) times the one between. What
	// is left over is the click: a lone step of 410 out of silence counts as 0.1.
	float worst = 0;
	for (const std::vector<float> *ear : {&m_Left, &m_Right})
		for (size_t i = 2; i < ear->size(); ++i)
			worst = std::max(worst, std::fabs((*ear)[i] + (*ear)[i - 2] - 2 * std::cos(Turn(pitch)) * (*ear)[i - 1]));
	return worst / LOUDNESS;
}
