#pragma once

#include "engine/foundation/KRTypes.h"

#include <cstdint>
#include <memory>

class AXVoiceInfo;
class DSPMem;
class SoundInfo;

// Where a sound comes out. The remotes' speakers are used only while the player's preferences allow them.
enum SOUND_REMOTE_TYPE : uint32_t
{
	SOUND_REMOTE_NONE,
	SOUND_REMOTE_FIRST,
	SOUND_REMOTE_SECOND
};

// One playing instance of a sound. The sound system owns 48 of them; KRAudioManager lends them out with
// GetSoundPlayer and takes them back with ReleaseSoundPlayer. A player started with automatic release goes back by
// itself when it ends: its borrower must forget it at once.
class SoundPlayer
{
public:
	SoundPlayer();
	~SoundPlayer();
	SoundPlayer(const SoundPlayer &) = delete;
	SoundPlayer &operator=(const SoundPlayer &) = delete;

	// For whoever borrowed it
	// 1 when a voice was started; 0 when the sound has no samples, is paused or plays already.
	uint32_t Play(bool autoRelease, bool loop);
	uint32_t Pause(bool pause); // always 1
	void Stop();
	bool IsPlaying() const; // also while paused
	bool IsPaused() const { return m_bPaused; }
	void SetVolumeFloat(float volume); // 0..1, before the user's volumes
	void SetPosition(float x, float y, float z);
	void SetReverb(float level);                      // above 0 a second copy plays along; set before Play
	void SetEffect(uint32_t type, float level);       // 0 none, 2 radio line, 5 squelch or static
	void SetProtected(bool on) { m_bProtected = on; } // never cut short for another sound when all players are lent out

	int32_t GetSoundID() const { return m_nSoundID; }
	float GetVolume() const { return m_fVolume; }
	float GetMinDistance() const { return m_fMinDistance; }
	float GetMaxDistance() const { return m_fMaxDistance; }

private:
	friend class SoundSystem;

	int32_t m_nSoundID = -1; // the sound asked for
	float m_fVolume = 1;
	float m_fMinDistance = 0; // full loudness up to here
	float m_fMaxDistance = 0; // silence from here on
	bool m_bPaused = false;
	bool m_bProtected = false;
};
