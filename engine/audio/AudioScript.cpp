/*
 * Hands the lines of a text to the commander, at most one per Update. A spoken line or a pause
 * holds the next one back, and an empty next line means that the script is over.
 */
#include "engine/audio/AudioScript.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/files/Asset.h"
#include "engine/files/TextReader.h"
#include "engine/script/Commander.h"
#include "engine/script/TimeManager.h"

#include <algorithm>
#include <utility>

AudioScript::AudioScript() = default;
AudioScript::~AudioScript() = default;

void AudioScript::Start(const char *name)
{
	Stop();
	const Asset script("txt", name);
	if (!script)
		gCommander->Report(name, "is no audio script");
	m_pText = std::make_unique<TextReader>(script);
	ReadNextLine();
	m_tUpdated = gTimeManager->GetSystemTime().GetValue();
}

void AudioScript::Stop()
{
	if (m_pSound)
		gAudioManager->ReleaseSoundPlayer(std::exchange(m_pSound, nullptr));
	m_sNextLine.clear();
	m_nWait = 0;
}

void AudioScript::Update()
{
	const int64_t now = gTimeManager->GetSystemTime().GetValue();
	// The clock moves on even while a sound plays, so a pause does not run down during speech.
	const int64_t elapsed = now - std::exchange(m_tUpdated, now);
	if (m_pSound)
	{
		if (m_pSound->IsPlaying())
			return;
		gAudioManager->ReleaseSoundPlayer(std::exchange(m_pSound, nullptr));
	}
	// With frames of 33 ms a pause of 100 goes 67, 34, 1, 0, and the fourth update sends the line.
	m_nWait = std::max<int64_t>(m_nWait - elapsed, 0);
	if (m_nWait > 0)
		return;

	if (IsRunning())
	{
		gCommander->AddEvent(m_sNextLine.c_str());
		ReadNextLine();
	}
}

void AudioScript::ReadNextLine()
{
	constexpr size_t LONGEST = 255;
	do
		m_sNextLine = m_pText->NextLine() ? m_pText->GetLine().substr(0, LONGEST) : "";
	while (m_sNextLine.starts_with(' '));
}
