#pragma once

#include "engine/audio/SoundPlayer.h"
#include "engine/foundation/KRTypes.h"
#include "engine/script/Manager.h"

#include <cstdint>
#include <memory>

class KRMilliTime;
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
	uint32_t Initialize();
	void MainStartup(); // once, when the start screen is ready for sound
	void Update();      // once a frame, before input is read
	uint32_t GetCommandHandlerType() const override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

	// Sound ids; the further arguments change nothing
	int32_t GetSoundID(const char *name, int32_t = 0, bool = false) const;
	CHARACTER_VOICE_ID GetCharacterVoiceID(const char *name) const; // 0 when there is no such voice set
	CHARACTER_VOICE_ID AvoidPlayerVoiceID(CHARACTER_VOICE_ID id) const;
	uint32_t GetVoiceFileName(CHARACTER_VOICE_ID id, const char *line, uint32_t size, char *out) const; // 0: too long
	int32_t GetVoiceID(const char *line, CHARACTER_VOICE_ID id, bool = false) const;

	// Sounds. A borrowed player belongs to the caller until he hands it back; null when none can be had.
	SoundPlayer *GetSoundPlayer(int32_t id, bool is3D, bool noLoad, SOUND_REMOTE_TYPE remote);
	void ReleaseSoundPlayer(SoundPlayer *player);
	int32_t PlaySound(const char *name); // the sound's id or -1
	int32_t PlaySound(int32_t id);
	int32_t Play3DSound(const char *name, float x, float y, float z);
	// Whether a sound that nobody would miss may take one of the players that are left.
	bool ShouldPlayLowPrioritySound(float x, float y, float z, float loudness) const;
	void StopAllSounds(bool stopMusic);
	void Pause(bool pause);

	// Music: a track starts only when its priority is at least that of the one playing. Fades are in seconds.
	uint32_t PlayMusic(const char *name, float fade, uint32_t priority, float volume, uint32_t channel); // 1: accepted
	uint32_t PlayMusic(uint32_t id, float fade, uint32_t priority, float volume, uint32_t channel);
	void StopMusic(float fade);
	bool IsMusicPlaying(int32_t id) const;
	void MenuEnableMusic(bool enable);
	bool IsMenuMusicEnabled() const;

	// Radio: one line after the other, each behind a squelch and over static
	SoundPlayer *QueueRadioSound(uint32_t id, bool releaseWhenDone, float volume);
	void PlayRadioSound(SoundPlayer *player, bool releaseWhenDone, float volume);
	void PlayCORadioSound(uint32_t id, float volume, float scalar); // everything else is lowered to scalar meanwhile

	// Ambient sounds: up to 256 places, of which the five loudest are heard. -1 when the table is full.
	int32_t PlayAmbientSound(const char *name, bool loop);
	void StopAmbientSound(uint32_t index);
	bool IsAmbientSoundPlaying(uint32_t index) const;
	void SetAmbientSoundPosition(uint32_t index, float x, float y, float z);
	void SetAmbientSoundRange(uint32_t index, float inner, float outer);
	void SetAmbientSoundVolume(uint32_t index, float volume);

	// The camera is the listener
	void SetListenerPosition(float x, float y, float z);
	void SetListenerOrientation(const KRVECTOR3 *front, const KRVECTOR3 *top);
	const KRVECTOR3 &GetListenerPosition() const;
	void SetEnvironment(uint32_t environment);
	float GetReverb() const; // what weapons and voices hand to SoundPlayer::SetReverb

	// The user's volumes, 0..1
	void SetGlobalMusicVolume(float volume);
	void SetGlobalMusicVolumeFading(float volume);
	void SetGlobalSoundVolume(float volume);
	void SetGlobalVoiceVolume(float volume);
	void SetGlobalCOVoiceVolume(float volume);
	float GetMusicVolume() const;
	float GetSoundVolume() const;
	float GetVoiceVolume() const;
	float GetCOVoiceVolume() const;
	float GetVolumeScalar() const; // what effects and voices are lowered to while the commanding officer speaks
	void ResetVolumeScalar();

	SoundSystem *GetSoundSystem() const;

private:
	std::unique_ptr<SoundSystem> m_pSoundSystem;
};

extern KRAudioManager *gAudioManager;     // null when there is none
extern CHARACTER_VOICE_ID gPlayerVoiceID; // the voice set of the player's own character, set by his voice
