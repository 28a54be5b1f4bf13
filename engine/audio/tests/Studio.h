#pragma once

#include "engine/audio/KRAudioManager.h"
#include "engine/script/Commander.h"
#include "engine/script/TimeManager.h"
#include "tests/TestFolders.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

class KRAssetManager;

// A disc of plain tones, an audio manager that plays them, a clock wound by hand, and two ears.
class Studio
{
public:
	struct Sound
	{
		std::string name;
		float seconds = 1;
		float pitch = 500; // Hz
		bool loops = false;
		float nearRange = 400;
		float farRange = 16000;
		int type = 0;
		int volumeOffset = 0;
	};

	explicit Studio(const std::vector<Sound> &sounds);
	~Studio();

	void Restart(); // with the disc as it is now
	// The same with one asset replaced: much faster than writing it to the disc.
	void RestartWith(const char *kind, const char *name, const std::string &bytes);
	void Run(float seconds);                                     // frames of 10 ms; the ears keep what they heard
	void PutMusic(const char *name, float seconds, float pitch); // on both sides
	void Command(const char *line) { m_Commander.ParseCommandLine(line); }

	// How loud a tone is at the end of the last run, 1 being its full loudness.
	float Left(float pitch = 500) const { return Measure(m_Left, pitch); }
	float Right(float pitch = 500) const { return Measure(m_Right, pitch); }
	// The worst break in a tone that should have been smooth throughout the last run, in parts of its loudness.
	float GetWorstClick(float pitch = 500) const;

	TestFolders m_Folders;
	std::vector<float> m_Left, m_Right;

private:
	void StartAudio();
	static float Measure(const std::vector<float> &ear, float pitch);

	KRAssetManager *m_pAssets = nullptr;
	TimeManager m_Clock;
	Commander m_Commander;
	std::optional<KRAudioManager> m_Audio;
};

// The bytes of a tone as the disc holds it, an eighth of the loudest possible.
std::vector<uint8_t> MakeTone(float seconds, float pitch, bool loops = false);
