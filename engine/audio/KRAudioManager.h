#pragma once

#include "engine/audio/AmbientSound.h"
#include "engine/audio/AudioScript.h"
#include "engine/audio/Radio.h"
#include "engine/audio/SoundPlayer.h"
#include "engine/foundation/KRTime.h"
#include "engine/foundation/KRTypes.h"
#include "engine/script/Manager.h"

#include <array>
#include <cstdint>
#include <memory>

class SoundSystem;

// A row of the table of 78 voice sets; 0 is the empty set, 1 to 5 belong to the player's own character.
using CHARACTER_VOICE_ID = int32_t;

// The one object through which the rest of the program makes sound; scripts reach it as "audio".
// Sounds are known by their id, the index in the sound table; -1 is none.
class KRAudioManager : public Manager
{
public:
	KRAudioManager();
	~KRAudioManager() override;

	// The application
	uint32_t Initialize(); // always 1: without a device or a sound table the game is silent
	void MainStartup();    // once, when the start screen is ready for sound
	void Update();         // once a frame, before input is read
	void Cleanup() override {}
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

	// Sound ids; the further arguments change nothing
	int32_t GetSoundID(const char *name, int32_t = 0, bool = false) const;
	CHARACTER_VOICE_ID GetCharacterVoiceID(const char *name) const; // 0 when there is no such voice set
	CHARACTER_VOICE_ID AvoidPlayerVoiceID(CHARACTER_VOICE_ID id) const;
	uint32_t GetVoiceFileName(CHARACTER_VOICE_ID id, const char *line, uint32_t size, char *out) const; // 0: too long
	KRMilliTime GetSoundLength(int32_t) const { return {}; } // always none: whoever waits for a sound asks its player
	int32_t GetVoiceID(const char *line, CHARACTER_VOICE_ID id, bool = false) const;

	// Sounds. A borrowed player belongs to the caller until he hands it back; null when none can be had.
	SoundPlayer *GetSoundPlayer(int32_t id, bool is3D, bool noLoad, SOUND_REMOTE_TYPE remote);
	void ReleaseSoundPlayer(SoundPlayer *player);
	int32_t PlaySound(const char *name); // the sound's id or -1
	void PlaySound(int32_t id);
	int32_t Play3DSound(const char *name, float x, float y, float z);
	// Whether a sound that nobody would miss may take one of the players that are left.
	bool ShouldPlayLowPrioritySound(float x, float y, float z, float loudness) const;
	void StopAllSounds(bool stopMusic);              // and empties the ambient table
	uint32_t CountStops() const { return m_nStops; } // of all sounds, for those who go on afterwards
	// Silence at once, and the stop at the next update: for error screens, which may come from inside a sound's own
	// read.
	void StopAllSoundsSoon();
	void Pause(bool pause);

	// Ambient sounds: only the five loudest are heard. An index that is not in use is ignored.
	[[nodiscard]] int32_t PlayAmbientSound(const char *name, bool loop); // its index; -1 when the table is full
	void StopAmbientSound(int32_t index);
	bool IsAmbientSoundPlaying(int32_t index);
	void SetAmbientSoundPosition(int32_t index, KRVECTOR3 position);
	void SetAmbientSoundRange(int32_t index, float inner, float outer);
	void SetAmbientSoundVolume(int32_t index, float volume);

	// Music: a track starts only when its priority is at least that of the one playing. Fades are in seconds.
	uint32_t PlayMusic(const char *name, float fade, uint32_t priority, float volume, uint32_t channel); // 1: accepted
	uint32_t PlayMusic(uint32_t id, float fade, uint32_t priority, float volume, uint32_t channel);
	void StopMusic(float fade);
	bool IsMusicPlaying(int32_t id) const;
	void MenuEnableMusic(bool enable);
	bool IsMenuMusicEnabled() const { return m_bMenuMusic; }

	// Radio: one line after the other, each behind a squelch and over static
	// The line's player; it is the caller's to hand back unless releaseWhenDone is set.
	SoundPlayer *QueueRadioSound(uint32_t id, bool releaseWhenDone, float volume);
	void PlayRadioSound(SoundPlayer *player, bool releaseWhenDone, float volume);
	void PlayCORadioSound(uint32_t id, float volume, float scalar); // lowers everything else to the scalar meanwhile

	// The camera is the listener
	void SetListenerPosition(float x, float y, float z);
	void SetListenerOrientation(KRVECTOR3 front, KRVECTOR3 top);
	KRVECTOR3 GetListenerPosition() const { return m_vListener; }
	KRVECTOR3 GetListenerFront() const { return m_vListenerFront; }
	void SetEnvironment(uint32_t kind)
	{
		m_dwEnvironment = kind;
	} // all kinds of places sound alike, but for the reverb
	uint32_t GetEnvironment() const { return m_dwEnvironment; }
	void SetReverb(float level) { m_fReverb = level; }
	float GetReverb() const { return m_fReverb; } // what weapons and voices hand to SoundPlayer::SetReverb

	// The user's volumes, 0 to 1, also of what is sounding already
	void SetGlobalMusicVolume(float volume);
	void SetGlobalMusicVolumeFading(float volume); // over two seconds
	void SetGlobalSoundVolume(float volume);
	void SetGlobalVoiceVolume(float volume);
	void SetGlobalCOVoiceVolume(float volume);
	float GetMusicVolume() const { return m_MusicVolume.value; }
	float GetSoundVolume() const { return m_fSoundVolume; }
	float GetVoiceVolume() const { return m_fVoiceVolume; }
	float GetCOVoiceVolume() const { return m_fCOVoiceVolume; }
	float GetVolumeScalar() const { return m_VolumeScalar.value; } // below 1 while the commanding officer speaks
	void ResetVolumeScalar();

private:
	// Every fade takes two seconds of map time, whatever its size.
	struct Fade
	{
		float value = 1;
		float target = 1;
		float start = 1;

		void Set(float to) { value = target = start = to; }
		void Begin(float to);
		bool Update(float seconds); // false when there was nothing to do
	};

	void UpdateMenuMusic();
	int32_t ChooseMenuTrack();
	void SayLine(int32_t id);
	void QueueRadioLine(int32_t id);

	std::unique_ptr<SoundSystem> m_pSoundSystem;
	Radio m_Radio;
	AmbientTable m_Ambient;
	uint32_t m_nStops = 0;
	AudioScript m_Script;

	KRVECTOR3 m_vListener;
	KRVECTOR3 m_vListenerFront; // without a direction until there is a camera
	uint32_t m_dwEnvironment = 0;
	float m_fReverb = 0;

	Fade m_MusicVolume;
	Fade m_VolumeScalar;
	float m_fSoundVolume = 1;
	float m_fVoiceVolume = 1;
	float m_fCOVoiceVolume = 1;
	int64_t m_tMap = 0; // map time of the last update, milliseconds

	uint32_t m_nMusicPriority = 0;
	std::array<int32_t, 19> m_aMenuTracks; // sound ids; the first is the theme
	int32_t m_nMenuTrack = -1;             // the one chosen last
	uint32_t m_nMenuTrackCounter = 0;
	bool m_bMenuMusic = false;
	bool m_bStarted = false;
	bool m_bPaused = false;
	bool m_bStopsAll = false; // at the next update
};

extern KRAudioManager *gAudioManager;     // null when there is none
extern CHARACTER_VOICE_ID gPlayerVoiceID; // the voice set of the player's own character; his voice sets it
