#pragma once

#include "engine/audio/DSPCache.h"
#include "engine/audio/SoundPlayer.h"
#include "engine/audio/StreamBuffer.h"

#include <array>
#include <cstdint>
#include <optional>

// What stands behind the audio manager: 48 players for sounds, four streams for music, and the samples.
class SoundSystem
{
public:
	SoundSystem();
	~SoundSystem();
	SoundSystem(const SoundSystem &) = delete;
	SoundSystem &operator=(const SoundSystem &) = delete;

	// Players. When all are lent out, the first that would go back by itself gives up its sound for the new one, unless
	// it is protected; null when there is none.
	SoundPlayer *GetFreeSoundPlayer(int32_t id, bool is3D, bool noLoad, SOUND_REMOTE_TYPE remote);
	void ReleaseSoundPlayer(SoundPlayer *player) { player->Release(); }
	uint32_t CountFreeSoundPlayers() const;
	uint32_t CountTotalSoundPlayers() const { return static_cast<uint32_t>(m_aPlayers.size()); }

	void Update();        // once a frame
	void UpdateVolumes(); // after the user's volumes have changed
	// Halts what plays now; sounds started meanwhile are heard. Music goes on: PauseMusic is what sets it aside.
	void PauseSound(bool pause);
	bool IsPaused() const { return m_bPaused; }
	void StopAllSounds(bool stopMusic);

	void UpdateListener(); // after the audio manager's listener has moved or turned

	// Music on four channels; the first is the music of the moment. Fades are in seconds.
	uint32_t PlayMusic(int32_t id, float fade, float volume, uint32_t channel); // 1 when it plays
	void StopMusic(float fade);
	void PauseMusic(bool pause); // sets it aside, or brings it back in place of what plays meanwhile
	void StopPausedMusic();
	void SetMusicVolume();             // after the user's volume has changed
	int32_t GetCurrentMusicID() const; // -1 for none

private:
	struct Music
	{
		enum State
		{
			FREE,
			PLAYING,
			ENDING, // fading out
			ASIDE
		};
		State state = FREE;
		uint32_t channel = 0;
		int32_t id = -1;
		float volume = 1;
		float level = 1; // of the fade, 0 to 1
		float rate = 0;  // of the level, a second
		StreamBuffer stream;

		void SetVolume() { stream.SetVolumeFloat(level * volume); }
		void Release();
	};

	void UpdateMusic(Music &music, float seconds);

	std::array<SoundPlayer, 48> m_aPlayers;
	std::array<Music, 4> m_aMusic;
	std::optional<DSPCache> m_Cache;
	int64_t m_tUpdated = -1; // milliseconds of the system clock, -1 before the first update
	bool m_bPaused = false;
};

extern SoundSystem *gSoundSystem; // the audio manager's; null without one
