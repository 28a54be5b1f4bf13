#include "engine/audio/SoundPlayer.h"

#include "engine/audio/DSPCache.h"
#include "engine/audio/KRAudioManager.h"
#include "engine/audio/SoundInfo.h"
#include "engine/audio/SoundSystem.h"
#include "engine/foundation/KRMath.h"
#include "engine/settings/KRPreferences.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{
constexpr int32_t TYPE_VOICE = 1;
constexpr int32_t TYPE_OFFICER = 4;
constexpr int32_t REMOTE_ATTENUATION = -1200; // hundredths of a decibel
constexpr float ECHO_DELAY = 0.09f;           // seconds

// The user's volumes, by the kind of sound.
float GetLevel(int32_t type, float volume)
{
	if (type == TYPE_OFFICER)
	{
		const float level = volume * gAudioManager->GetCOVoiceVolume();
		return level <= 0.5f ? level + 0.25f : level; // his orders must not be missed
	}
	const float user = type == TYPE_VOICE ? gAudioManager->GetVoiceVolume() : gAudioManager->GetSoundVolume();
	return volume * user * gAudioManager->GetVolumeScalar();
}

float GetPitch(KRVECTOR3 direction)
{
	Vec3Normalize(&direction);
	return std::asin(std::clamp(direction.z, -1.0f, 1.0f));
}
} // namespace

uint32_t SoundPlayer::Play(bool autoRelease, bool)
{
	if (m_bSpent && gSoundInfo[static_cast<size_t>(m_nSoundID)].IsRandom())
		TakeVariation();
	const bool starts = m_pVoice && !IsPlaying();
	if (starts)
	{
		m_bSpent = true;
		m_fDistance = -1;
		UpdateAXART3D();
		AXSetVoiceAddr(m_pVoice.get(), 0);
		AXSetVoiceState(m_pVoice.get(), true);
		if (m_fReverb > 0)
			PlayEcho();
	}
	m_bAutoRelease = autoRelease; // not before the echo has its player: it might take this one
	return starts;
}

void SoundPlayer::PlayEcho()
{
	if (!m_pEcho)
		m_pEcho = gSoundSystem->GetFreeSoundPlayer(m_nVariation, m_b3D, false, SOUND_REMOTE_NONE);
	if (!m_pEcho || !m_pEcho->m_pVoice)
		return;
	m_pEcho->SetVolumeFloat(m_fVolume * m_fReverb);
	m_pEcho->SetPosition(m_vPosition.x, m_vPosition.y, m_vPosition.z);
	AXSetVoiceDelay(m_pEcho->m_pVoice.get(), ECHO_DELAY);
	m_pEcho->Play(false);
}

void SoundPlayer::ReleaseEcho()
{
	if (SoundPlayer *echo = std::exchange(m_pEcho, nullptr))
		echo->Release();
}

uint32_t SoundPlayer::Pause(bool pause)
{
	if (pause == m_bPaused)
		return 1;
	m_bPaused = pause;
	if (m_pEcho)
		m_pEcho->Pause(pause);
	if (m_pVoice && !m_bHeld)
		AXSetVoiceState(m_pVoice.get(), !pause);
	return 1;
}

void SoundPlayer::Hold(bool hold)
{
	if (hold && m_pVoice && AXIsVoiceRunning(m_pVoice.get()))
	{
		m_bHeld = true;
		AXSetVoiceState(m_pVoice.get(), false);
	}
	else if (!hold && m_bHeld)
	{
		m_bHeld = false;
		AXSetVoiceState(m_pVoice.get(), !m_bPaused);
	}
}

void SoundPlayer::Stop()
{
	m_bPaused = m_bHeld = false;
	if (m_pEcho)
		m_pEcho->Stop();
	if (m_pVoice)
		AXSetVoiceState(m_pVoice.get(), false);
}

void SoundPlayer::KeepLooping()
{
	if (m_bSpent && !IsPlaying() && gSoundInfo[static_cast<size_t>(m_nVariation)].Loops())
		Play(false);
}

bool SoundPlayer::IsPlaying() const
{
	return m_bPaused || m_bHeld || (m_pVoice && AXIsVoiceRunning(m_pVoice.get()));
}

bool SoundPlayer::HasEnded() const
{
	return !IsPlaying() && !(m_pEcho && m_pEcho->IsPlaying());
}

// From full volume at 0 decibels down to 40 below it, by the square of what is missing.
void SoundPlayer::SetVolumeFloat(float volume)
{
	m_fVolume = volume;
	if (m_pEcho)
		m_pEcho->SetVolumeFloat(volume * m_fReverb);
	if (!m_pVoice)
		return;

	// The small speaker in the player's hand is quiet, and as loud whatever the game asks for.
	const bool remote = m_nRemote != SOUND_REMOTE_NONE;
	const SoundInfo &sound = gSoundInfo[static_cast<size_t>(m_nVariation)];
	const float level = remote ? gAudioManager->GetSoundVolume() : GetLevel(sound.m_nType, volume);
	const float missing = std::clamp(1 - level, 0.0f, 1.0f);
	int32_t attenuation = static_cast<int32_t>(-4000 * missing * missing); // hundredths of a decibel
	if (remote)
		attenuation += REMOTE_ATTENUATION;
	else if (sound.m_nVolumeOffset < 0)
		attenuation += static_cast<int32_t>(int64_t{3} * sound.m_nVolumeOffset / 4);
	AXSetVoiceVolume(m_pVoice.get(), attenuation / 10);
}

void SoundPlayer::SetPosition(float x, float y, float z)
{
	if (m_pEcho)
		m_pEcho->SetPosition(x, y, z);
	m_vPosition = {x, y, z};
	UpdateAXART3D();
}

void SoundPlayer::SetReverb(float level)
{
	if (gPreferences.GetPref(PREF_VIDEO, PREF_VIDEO_DETAILS) != 0)
		m_fReverb = level;
}

void SoundPlayer::Reserve(int32_t id, bool is3D, bool noLoad, SOUND_REMOTE_TYPE remote)
{
	Release();
	m_bReserved = true;
	m_nSoundID = id;
	m_b3D = is3D;
	m_bNoLoad = noLoad;
	m_nRemote = gPreferences.GetPref(PREF_SOUND, PREF_SOUND_REMOTE_SPEAKER) == 1 ? remote : SOUND_REMOTE_NONE;
	m_fVolume = is3D ? 1.0f : 0.5f;
	m_fReverb = 0;
	m_vPosition = {};
	m_fDistance = -1;
	m_fClosing = 0;
	TakeVariation();
}

// Hands everything back but the player itself.
void SoundPlayer::Release()
{
	ReleaseEcho();
	m_pVoice.reset();
	m_pSamples.reset();
	m_bReserved = m_bAutoRelease = m_bProtected = m_bPaused = m_bHeld = false;
}

void SoundPlayer::TakeVariation()
{
	const SoundInfo &sound = gSoundInfo[static_cast<size_t>(m_nSoundID)];
	const int32_t last = m_nVariation;
	int draws = 20; // never the same twice in a row, unless all choices are one sound
	do
		m_nVariation = gSoundInfo[static_cast<size_t>(sound.GetRandomVariation())].GetOriginal().m_nIndex;
	while (m_nVariation == last && sound.IsRandom() && --draws > 0);

	const SoundInfo &variation = gSoundInfo[static_cast<size_t>(m_nVariation)];
	m_fMinDistance = variation.m_fMinDistance;
	m_fMaxDistance = std::max(variation.m_fMaxDistance, m_fMinDistance + 0.1f);

	m_bHeld = m_bSpent = false;
	ReleaseEcho();
	m_pVoice.reset();
	m_pSamples = gDSPCache->Reserve(m_nVariation, !m_bNoLoad);
	if (!m_pSamples)
		return;
	m_pVoice.reset(AXAcquireVoice(m_pSamples->GetSamples()));
	if (m_pVoice && m_nRemote != SOUND_REMOTE_NONE)
		AXSetVoiceMix(m_pVoice.get(), {.clarity = 0.4f}); // a small speaker is dull
	SetVolumeFloat(m_fVolume);
	UpdateAXART3D();
}

void SoundPlayer::UpdateVelocity(float seconds)
{
	constexpr float FASTEST = 6000; // units a second; anything above was no flight but a jump, as when cameras change
	constexpr float SMOOTHING = 0.2f;
	if (!m_b3D || !m_pVoice || seconds <= 0)
		return;
	const float distance = Distance(m_vPosition, gAudioManager->GetListenerPosition());
	const float closing = m_fDistance < 0 ? 0 : (m_fDistance - distance) / seconds;
	m_fClosing += SMOOTHING * ((std::fabs(closing) < FASTEST ? closing : 0) - m_fClosing);
	m_fDistance = distance;
	UpdateAXART3D();
}

void SoundPlayer::UpdateAXART3D()
{
	if (!m_b3D || !m_pVoice || m_nRemote != SOUND_REMOTE_NONE)
		return;
	const KRVECTOR3 &listener = gAudioManager->GetListenerPosition();
	const KRVECTOR3 &front = gAudioManager->GetListenerFront();
	const KRVECTOR3 way = m_vPosition - listener;
	const KRVECTOR2 ahead = {front.y, front.x}; // x and y change places: to the right is positive
	const KRVECTOR2 there = {way.y, way.x};
	AXSetVoiceMix(m_pVoice.get(), MIXListen({.distance = Distance(m_vPosition, listener),
	                                         .nearRange = m_fMinDistance,
	                                         .farRange = m_fMaxDistance,
	                                         .horizontal = Vec2AngleClamp(ahead, there),
	                                         .vertical = GetPitch(way) - GetPitch(front),
	                                         .closing = m_fClosing}));
}
