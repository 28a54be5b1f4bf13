/*
 * Plays a vehicle's engine loop and fades from one loop to the next over a second. Drive and Idle
 * swap loops through SetVehicleSound, and Refresh moves the fade on as time passes.
 */
#include "game/vehicles/EngineSound.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/audio/SoundPlayer.h"

#include <utility>

namespace
{
constexpr float FADE_SECONDS = 1;

SoundPlayer *BorrowPlayer(int32_t sound, KRVECTOR3 position)
{
	SoundPlayer *player =
	    sound == EngineSound::NONE ? nullptr : gAudioManager->GetSoundPlayer(sound, true, false, SOUND_REMOTE_NONE);
	if (player)
		player->SetPosition(position.x, position.y, position.z);
	return player;
}
} // namespace

void EngineSound::Drive(const Sounds &sounds)
{
	if (!SetVehicleSound(sounds.nDrive))
		return;
	if (SoundPlayer *rev = BorrowPlayer(sounds.nRev, m_vPosition))
		rev->Play(true);
}

void EngineSound::Idle(const Sounds &sounds)
{
	// With no loop set there is nothing to turn down to idling, so a silent engine stays silent.
	if (m_nLoop != NONE)
		SetVehicleSound(sounds.nIdle);
}

bool EngineSound::SetVehicleSound(int32_t loop)
{
	if (std::exchange(m_nLoop, loop) == loop)
		return false;
	// A loop that was still fading out is dropped here, so at most two sound together.
	m_pFading = std::move(m_pCurrent);
	m_fFaded = 0;
	m_pCurrent.reset(BorrowPlayer(loop, m_vPosition));
	Apply();
	if (m_pCurrent)
	{
		m_pCurrent->SetProtected(true);
		m_pCurrent->Play(false);
	}
	return true;
}

void EngineSound::Refresh(KRVECTOR3 position, float seconds)
{
	m_vPosition = position;
	if (m_pFading && (m_fFaded += seconds / FADE_SECONDS) > 1)
		m_pFading.reset();
	if (m_pCurrent)
		m_pCurrent->KeepLooping();
	Apply();
}

void EngineSound::Apply() const
{
	// Half a second into a fade both loops play at 0.5.
	const float share = m_pFading ? m_fFaded : 1;
	for (const auto &[player, volume] : {std::pair{m_pCurrent.get(), share}, {m_pFading.get(), 1 - share}})
		if (player)
		{
			player->SetPosition(m_vPosition.x, m_vPosition.y, m_vPosition.z);
			player->SetVolumeFloat(volume);
		}
}
