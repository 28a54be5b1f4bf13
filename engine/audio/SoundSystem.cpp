#include "engine/audio/SoundSystem.h"

#include "engine/audio/SoundInfo.h"
#include "engine/script/TimeManager.h"
#include "platform/console/ai.h"
#include "platform/console/sc.h"

#include <algorithm>

SoundSystem *gSoundSystem = nullptr;

SoundSystem::SoundSystem()
{
	gSoundSystem = this;
	AIInit(SCGetSoundMode() == 0);
	SoundInfo::Init("sounddata");
	m_Cache.emplace();
}

SoundSystem::~SoundSystem()
{
	AIQuit();
	SoundInfo::Shutdown();
	gSoundSystem = nullptr;
}

SoundPlayer *SoundSystem::GetFreeSoundPlayer(int32_t id, bool is3D, bool noLoad, SOUND_REMOTE_TYPE remote)
{
	const auto end = m_aPlayers.end();
	auto player = std::find_if(m_aPlayers.begin(), end, [](const SoundPlayer &p) { return !p.m_bReserved; });
	if (player == end)
		player = std::find_if(m_aPlayers.begin(), end,
		                      [](const SoundPlayer &p) { return p.m_bAutoRelease && !p.m_bProtected; });
	if (player == end)
		return nullptr;
	player->Reserve(id, is3D, noLoad, remote);
	return &*player;
}

uint32_t SoundSystem::CountFreeSoundPlayers() const
{
	return static_cast<uint32_t>(std::count_if(m_aPlayers.begin(), m_aPlayers.end(),
	                                           [](const SoundPlayer &player) { return !player.m_bReserved; }));
}

void SoundSystem::Update()
{
	const int64_t now = gTimeManager->GetSystemTime().GetValue();
	const int64_t elapsed = m_tUpdated < 0 ? 20 : std::max<int64_t>(now - m_tUpdated, 1);
	const float seconds = static_cast<float>(elapsed) / 1000;
	m_tUpdated = now;

	AIKeepTime();
	for (SoundPlayer &player : m_aPlayers)
		if (player.m_bAutoRelease && player.HasEnded())
			player.Release();
		else
			player.UpdateVelocity(seconds);
	for (Music &music : m_aMusic)
		UpdateMusic(music, seconds);
}

void SoundSystem::UpdateVolumes()
{
	for (SoundPlayer &player : m_aPlayers)
		player.SetVolumeFloat(player.m_fVolume);
	SetMusicVolume();
}

void SoundSystem::PauseSound(bool pause)
{
	if (pause == m_bPaused)
		return;
	m_bPaused = pause;
	for (SoundPlayer &player : m_aPlayers)
		player.Hold(pause);
}

void SoundSystem::StopAllSounds(bool stopMusic)
{
	for (SoundPlayer &player : m_aPlayers)
		player.Stop();
	if (stopMusic)
		for (Music &music : m_aMusic)
			music.Release();
}

void SoundSystem::UpdateListener()
{
	for (SoundPlayer &player : m_aPlayers)
		player.UpdateAXART3D();
}

uint32_t SoundSystem::PlayMusic(int32_t id, float fade, float volume, uint32_t channel)
{
	if (id == -1 || channel >= m_aMusic.size() || (channel == 0 && id == GetCurrentMusicID()))
		return 0;
	if (channel == 0)
		StopMusic(fade);
	else if (std::any_of(m_aMusic.begin(), m_aMusic.end(),
	                     [&](const Music &m) { return m.state == Music::PLAYING && m.channel == channel; }))
		return 0;

	const auto music =
	    std::find_if(m_aMusic.begin(), m_aMusic.end(), [](const Music &m) { return m.state == Music::FREE; });
	if (music == m_aMusic.end())
		return 0;
	music->channel = channel;
	music->id = id;
	music->volume = volume;
	music->level = fade > 0 ? 0.0f : 1.0f;
	music->rate = fade > 0 ? 1 / fade : 0.0f;
	const std::string &name = gSoundInfo[static_cast<size_t>(id)].GetOriginal().m_sName;
	if (!music->stream.Start(name.c_str(), music->level * volume))
		return 0;
	music->state = Music::PLAYING;
	return 1;
}

void SoundSystem::Music::Release()
{
	stream.Release();
	state = FREE;
}

void SoundSystem::UpdateMusic(Music &music, float seconds)
{
	music.stream.Refill();
	if (music.state != Music::PLAYING && music.state != Music::ENDING)
		return;

	const float way = music.state == Music::PLAYING ? 1.0f : -1.0f;
	const float level = std::min(music.level + way * music.rate * seconds, 1.0f);
	if (level <= 0 || !music.stream.IsPlaying())
		music.Release();
	else if (level != music.level)
	{
		music.level = level;
		music.SetVolume();
	}
}

void SoundSystem::StopMusic(float fade)
{
	if (std::none_of(m_aMusic.begin(), m_aMusic.end(), [](const Music &m) { return m.state == Music::PLAYING; }))
		return;
	for (Music &music : m_aMusic)
		if (music.state == Music::PLAYING && fade > 0)
		{
			music.state = Music::ENDING;
			music.rate = 1 / fade;
		}
		else if (music.state != Music::ASIDE)
			music.Release();
}

void SoundSystem::PauseMusic(bool pause)
{
	if (!pause)
		StopMusic(0.5f);
	for (Music &music : m_aMusic)
		if (music.state == (pause ? Music::PLAYING : Music::ASIDE))
		{
			music.state = pause ? Music::ASIDE : Music::PLAYING;
			music.stream.Pause(pause);
		}
}

void SoundSystem::StopPausedMusic()
{
	for (Music &music : m_aMusic)
		if (music.state == Music::ASIDE)
			music.Release();
}

void SoundSystem::SetMusicVolume()
{
	for (Music &music : m_aMusic)
		music.SetVolume();
}

int32_t SoundSystem::GetCurrentMusicID() const
{
	for (const Music &music : m_aMusic)
		if (music.state == Music::PLAYING && music.channel == 0)
			return music.id;
	return -1;
}
