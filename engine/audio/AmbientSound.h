#pragma once

#include "engine/foundation/KRTypes.h"

#include <array>
#include <cstdint>

class SoundPlayer;

// A long sound that belongs to a place, such as wind or a generator. It comes from all around, and grows fainter
// between its inner and its outer range.
class AmbientSound
{
public:
	void Initialize(int32_t id, bool loop);
	void Release(); // the entry is free again
	bool IsInUse() const { return m_bInUse; }
	bool IsPlaying() const { return m_pPlayer != nullptr; }

	void SetPosition(KRVECTOR3 position) { m_vPosition = position; }
	void SetRange(float inner, float outer);
	void SetVolume(float volume) { m_fVolume = volume; }
	float GetCurrentVolume() const { return m_fCurrentVolume; } // at the listener's place

	void SetListenerPosition(KRVECTOR3 listener);
	void UpdateSound(bool audible);

private:
	void StopSound();

	int32_t m_nSoundID = -1;
	KRVECTOR3 m_vPosition;
	float m_fInnerSquared = 500 * 500, m_fOuterSquared = 1500 * 1500;
	float m_fVolume = 1, m_fCurrentVolume = 1;
	SoundPlayer *m_pPlayer = nullptr; // borrowed while it is heard
	bool m_bInUse = false, m_bLoops = false, m_bFinished = false;
};

// All ambient sounds of a level. Only the five loudest take a player.
class AmbientTable
{
public:
	[[nodiscard]] int32_t Add(int32_t id, bool loop); // the entry's index, -1 when all are in use
	AmbientSound *Find(int32_t index);                // null for one that is not in use
	void Update(KRVECTOR3 listener);
	void Clear();

private:
	std::array<AmbientSound, 256> m_aSounds;
};
