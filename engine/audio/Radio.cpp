#include "engine/audio/Radio.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/audio/SoundInfo.h"
#include "engine/audio/SoundSystem.h"

#include <utility>

namespace
{
SoundPlayer *Borrow(int32_t id)
{
	return gAudioManager->GetSoundPlayer(id, false, false, SOUND_REMOTE_NONE);
}

void HandBack(SoundPlayer *&player)
{
	if (player)
		gSoundSystem->ReleaseSoundPlayer(std::exchange(player, nullptr));
}

// Null when it cannot be heard.
SoundPlayer *Start(int32_t id, float volume)
{
	SoundPlayer *player = Borrow(id);
	if (!player)
		return nullptr;
	player->SetVolumeFloat(volume);
	if (!player->Play(false))
		HandBack(player);
	return player;
}
} // namespace

void Radio::FindSounds()
{
	m_nSquelch = SoundInfo::GetSoundID("fx_RadioSquelch1");
	m_nStatic = SoundInfo::GetSoundID("am_radio_static");
}

SoundPlayer *Radio::Queue(int32_t id, bool releaseWhenDone, float volume)
{
	SoundPlayer *player = Borrow(id);
	if (!player)
		return nullptr;
	player->Pause(true);
	if (m_OnAir.player || !m_Waiting.empty())
		m_Waiting.push_back({player, releaseWhenDone, volume});
	else
		Play(player, releaseWhenDone, volume);
	return player;
}

void Radio::Play(SoundPlayer *player, bool releaseWhenDone, float volume)
{
	EndLine();
	m_OnAir = {player, releaseWhenDone, volume};
	player->SetProtected(true);
	player->SetVolumeFloat(volume);
	player->Pause(true);
	m_pSquelch = Start(m_nSquelch, 0.5f);
	if (!m_pSquelch)
		StartLine();
}

void Radio::StartLine()
{
	m_pStatic = Start(m_nStatic, 0.5f);
	m_OnAir.player->Pause(false);
}

void Radio::EndLine()
{
	HandBack(m_pSquelch);
	HandBack(m_pStatic);
	if (m_OnAir.player && m_OnAir.releaseWhenDone)
		HandBack(m_OnAir.player);
	m_OnAir = {};
}

void Radio::Update()
{
	if (m_pSquelch && !m_pSquelch->IsPlaying())
	{
		HandBack(m_pSquelch);
		StartLine();
	}
	else if (m_OnAir.player && !m_OnAir.player->IsPlaying())
		EndLine();

	if (!m_OnAir.player && !m_Waiting.empty())
	{
		const Line next = m_Waiting.front();
		m_Waiting.pop_front();
		Play(next.player, next.releaseWhenDone, next.volume);
	}
}

void Radio::Forget(const SoundPlayer *player)
{
	if (player == m_OnAir.player)
	{
		m_OnAir.releaseWhenDone = false;
		EndLine();
	}
	std::erase_if(m_Waiting, [&](const Line &line) { return line.player == player; });
}

bool Radio::PlayOfficer(int32_t id, float volume)
{
	EndOfficer();
	m_pOfficer = Borrow(id);
	if (!m_pOfficer)
		return false;
	m_pOfficer->SetProtected(true);
	m_pOfficer->SetVolumeFloat(volume);
	m_pOfficer->Pause(true);
	m_pOfficerSquelch = Start(m_nSquelch, 1);
	if (!m_pStatic)
		m_pOfficerStatic = Start(m_nStatic, 1);
	if (!m_pOfficerSquelch)
		m_pOfficer->Pause(false);
	return true;
}

bool Radio::UpdateOfficer()
{
	if (m_pOfficerSquelch && !m_pOfficerSquelch->IsPlaying())
	{
		HandBack(m_pOfficerSquelch);
		m_pOfficer->Pause(false);
	}
	else if (m_pOfficer && !m_pOfficer->IsPlaying())
	{
		EndOfficer();
		return true;
	}
	return false;
}

void Radio::EndOfficer()
{
	HandBack(m_pOfficer);
	HandBack(m_pOfficerSquelch);
	HandBack(m_pOfficerStatic);
}

bool Radio::Stop()
{
	const bool officer = m_pOfficer != nullptr;
	EndOfficer();

	// Whoever owns a line still has its player and will hand it back: until then it is only silent.
	if (m_OnAir.player)
		m_OnAir.player->Stop();
	EndLine();
	for (Line &line : m_Waiting)
	{
		line.player->Stop();
		if (line.releaseWhenDone)
			HandBack(line.player);
	}
	m_Waiting.clear();
	return officer;
}
