#pragma once

#include <cstdint>
#include <memory>
#include <string>

class SoundPlayer;
class TextReader;

// A text of command lines that plays like a scene: one line each frame, held back by pauses and by spoken lines. One
// that begins with a blank is passed over.
class AudioScript
{
public:
	AudioScript();
	~AudioScript();

	void Start(const char *name);
	void Stop();
	void Update(); // once a frame

	// Whether a line that is spoken now belongs to the script.
	bool WantsSound() const { return IsRunning() && !m_pSound; }
	void WaitFor(SoundPlayer *player) { m_pSound = player; } // ours from now on
	void Wait(uint32_t milliseconds) { m_nWait = milliseconds; }

private:
	bool IsRunning() const { return !m_sNextLine.empty(); }
	void ReadNextLine();

	std::unique_ptr<TextReader> m_pText;
	std::string m_sNextLine;         // empty at the end
	SoundPlayer *m_pSound = nullptr; // borrowed
	int64_t m_nWait = 0;             // milliseconds
	int64_t m_tUpdated = 0;          // milliseconds of the system clock
};
