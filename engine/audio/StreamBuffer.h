#pragma once

#include "engine/audio/DSPSound.h"
#include "engine/files/KRFile.h"
#include "platform/console/ax.h"

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <string>

// One piece of music on its way from the disc: a file for each ear, read piece by piece far ahead of what is heard, so
// that no loading level can starve it.
class StreamBuffer
{
public:
	~StreamBuffer() { Release(); }

	// Plays once. False when a file is missing or damaged.
	[[nodiscard]] bool Start(const char *name, float volume);
	void Release();
	void Refill(); // once a frame

	void Pause(bool pause);
	bool IsPaused() const { return m_bPaused; }
	bool IsPlaying() const;
	void SetVolumeFloat(float volume); // 0 to 1, on top of the user's music volume

private:
	struct FreeSamples
	{
		void operator()(int16_t *samples) const { std::free(samples); }
	};
	struct Channel
	{
		bool Open(const std::string &path);
		void ReadPiece();

		KRFile file;
		DSPDecoder decoder;
		uint32_t decoded = 0;
		std::unique_ptr<int16_t, FreeSamples> samples; // room for the whole piece
		AXVoice voice;
	};

	void Run(bool running);

	Channel m_aChannels[2]; // left and right
	bool m_bPaused = false;
};
