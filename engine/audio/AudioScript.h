#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

class SoundPlayer;

// A text of command lines that plays like a scene: one line each frame, held back by pauses and by spoken lines.
class AudioScript
{
public:
	void Start(const char *name);
	void Stop();
	void Update(); // once a frame

	// Whether a line that is spoken now belongs to the script.
	bool WantsSound() const { return IsRunning() && !m_pSound; }
	void WaitFor(SoundPlayer *player) { m_pSound = player; } // ours from now on
	void Wait(uint32_t milliseconds) { m_nWait = milliseconds; }

private:
	bool IsRunning() const { return m_nNext < m_sText.size(); }
	std::string TakeLine();

	std::string m_sText;
	size_t m_nNext = 0;              // where the next line begins
	SoundPlayer *m_pSound = nullptr; // borrowed
	int64_t m_nWait = 0;             // milliseconds
	int64_t m_tUpdated = 0;          // milliseconds of the system clock
};
