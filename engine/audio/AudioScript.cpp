#include "engine/audio/AudioScript.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/files/Asset.h"
#include "engine/script/Commander.h"
#include "engine/script/TimeManager.h"

#include <algorithm>
#include <utility>

void AudioScript::Start(const char *name)
{
	Stop();
	m_sText = Asset("txt", name).GetBytes();
	m_nNext = std::min(m_sText.find_first_not_of("\r\n"), m_sText.size());
	m_tUpdated = gTimeManager->GetSystemTime().GetValue();
}

void AudioScript::Stop()
{
	if (m_pSound)
		gAudioManager->ReleaseSoundPlayer(std::exchange(m_pSound, nullptr));
	m_sText.clear();
	m_nNext = 0;
	m_nWait = 0;
}

void AudioScript::Update()
{
	const int64_t now = gTimeManager->GetSystemTime().GetValue();
	const int64_t elapsed = now - std::exchange(m_tUpdated, now);
	if (m_pSound)
	{
		if (m_pSound->IsPlaying())
			return;
		gAudioManager->ReleaseSoundPlayer(std::exchange(m_pSound, nullptr));
	}
	m_nWait = std::max<int64_t>(m_nWait - elapsed, 0);
	if (m_nWait > 0)
		return;

	while (IsRunning())
	{
		const std::string line = TakeLine();
		if (line[0] == ' ' || line[0] == '#')
			continue;
		gCommander->AddEvent(line.c_str());
		return;
	}
}

std::string AudioScript::TakeLine()
{
	constexpr size_t LONGEST = 255;
	const size_t end = std::min(m_sText.find_first_of("\r\n", m_nNext), m_sText.size());
	const std::string line = m_sText.substr(m_nNext, std::min(end - m_nNext, LONGEST));
	m_nNext = std::min(m_sText.find_first_not_of("\r\n", end), m_sText.size());
	return line;
}
