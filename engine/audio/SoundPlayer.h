#pragma once

#include "engine/foundation/KRTypes.h"
#include "platform/console/ax.h"

#include <cstdint>
#include <memory>

struct DSPMem;

// Where a sound comes out. The remotes' speakers are used only while the player's preferences allow them.
enum SOUND_REMOTE_TYPE : uint32_t
{
	SOUND_REMOTE_NONE,
	SOUND_REMOTE_FIRST,
	SOUND_REMOTE_SECOND
};

// One playing instance of a sound. The sound system owns 48 of them; KRAudioManager lends them out with
// GetSoundPlayer and takes them back with ReleaseSoundPlayer. A player started with automatic release goes back by
// itself when its sound ends: whoever started it must forget it at once.
class SoundPlayer
{
public:
	SoundPlayer() = default;
	SoundPlayer(const SoundPlayer &) = delete;
	SoundPlayer &operator=(const SoundPlayer &) = delete;

	// For whoever borrowed it
	// Starts from the beginning. 1 when it is heard; 0 when there are no samples, or while it is paused or playing.
	// Whether it goes on for ever is up to its samples.
	uint32_t Play(bool autoRelease, bool = false);
	uint32_t Pause(bool pause); // always 1. Ending the pause starts a sound that had not been played yet.
	void Stop();
	// Each frame, for a loop that is to last: one that a stop of all sounds has ended, as the HOME menu does, starts
	// again.
	void KeepLooping();
	bool IsPlaying() const;            // also while paused
	void SetVolumeFloat(float volume); // 0 to 1, on top of the user's volumes; 3D sounds begin with 1, others with 0.5
	void SetPosition(float x, float y, float z);
	void SetReverb(float level); // above 0 an echo follows; set it before playing
	// A protected sound is never cut short for another one when all players are lent out.
	void SetProtected(bool on) { m_bProtected = on; }

	int32_t GetSoundID() const { return m_nSoundID; }
	float GetMinDistance() const { return m_fMinDistance; } // full loudness up to here
	float GetMaxDistance() const { return m_fMaxDistance; } // silence from here on

private:
	friend class SoundSystem;

	void Reserve(int32_t id, bool is3D, bool noLoad, SOUND_REMOTE_TYPE remote);
	void Release();
	void TakeVariation();
	void PlayEcho();
	void ReleaseEcho();
	bool HasEnded() const;              // its echo, too
	void UpdateVelocity(float seconds); // once a frame
	void UpdateAXART3D();
	void Hold(bool hold); // a pause of everything, beside the borrower's own

	bool m_bReserved = false;
	bool m_bAutoRelease = false;
	bool m_bProtected = false;
	bool m_b3D = false;
	bool m_bNoLoad = false; // be silent rather than wait for the disc
	bool m_bPaused = false;
	bool m_bHeld = false;
	bool m_bSpent = false; // this variation has been heard, a random sound plays another one next
	SOUND_REMOTE_TYPE m_nRemote = SOUND_REMOTE_NONE;
	int32_t m_nSoundID = -1;   // the one asked for
	int32_t m_nVariation = -1; // the one played: a random choice, or what the one asked for stands for
	float m_fVolume = 1;
	float m_fReverb = 0;
	float m_fMinDistance = 0;
	float m_fMaxDistance = 0;
	KRVECTOR3 m_vPosition;
	float m_fDistance = -1;         // from the listener at the last frame, -1 before the first
	float m_fClosing = 0;           // units a second
	SoundPlayer *m_pEcho = nullptr; // borrowed
	std::shared_ptr<const DSPMem> m_pSamples;
	AXVoice m_pVoice; // plays the samples, so it ends before them
};
