/*
 * Speaks one line at a time for a character, over the radio or aloud. PlayVoice ends the line
 * before, looks up the new one and picks the way: a mate far from the listener goes to the radio,
 * and the player's voice is heard without a position. UpdatePosition has to be called as he moves,
 * since it carries the sound along and releases it once it has ended.
 */
#include "game/characters/CharacterVoice.h"

#include "engine/app/BaseApp.h"
#include "engine/audio/KRAudioManager.h"
#include "engine/foundation/KRMath.h"

#include <string_view>

namespace
{
// The table of voice sets begins with the player's, then come his mates'.
constexpr CHARACTER_VOICE_ID FIRST_PLAYER_VOICE = 1, FIRST_TEAM_VOICE = 6, LAST_TEAM_VOICE = 11;
constexpr float RADIO_VOLUME = 0.5f;
} // namespace

void CharacterVoice::SetVoiceID(CHARACTER_VOICE_ID id)
{
	if (id < 0 || id >= VOICE_SETS)
		return;
	m_nVoiceID = id;
	// Ids 1 to 5 also become the shared gPlayerVoiceID, by which PlayVoice tells the voice that
	// needs no position.
	if (id >= FIRST_PLAYER_VOICE && id < FIRST_TEAM_VOICE)
		gPlayerVoiceID = id;
}

void CharacterVoice::SetVoiceID(const char *name)
{
	if (const CHARACTER_VOICE_ID id = name ? gAudioManager->GetCharacterVoiceID(name) : 0)
		SetVoiceID(id);
}

void CharacterVoice::PlayVoice(const char *line, bool radio, bool paused)
{
	if (IsSaying(line))
		return;
	// Comes before the lookup, so a line that is not found still cuts off the one before.
	StopVoice();
	const int32_t sound = FindLine(line);
	if (sound < 0)
		return;
	m_sLine = line;

	m_bOnRadio = radio || IsFarMate();
	m_bPositional = !m_bOnRadio && m_nVoiceID != gPlayerVoiceID;
	if (m_bOnRadio)
		m_pVoicePlayer.reset(gAudioManager->QueueRadioSound(sound, false, RADIO_VOLUME));
	else
		PlayAloud(sound, paused);
}

int32_t CharacterVoice::FindLine(const char *line) const
{
	const std::string_view name = line;
	return name.starts_with("ch_") || name.starts_with("fa_") ? gAudioManager->GetSoundID(line)
	                                                          : gAudioManager->GetVoiceID(line, m_nVoiceID);
}

bool CharacterVoice::IsTeamVoice() const
{
	return m_nVoiceID >= FIRST_TEAM_VOICE && m_nVoiceID <= LAST_TEAM_VOICE;
}

bool CharacterVoice::IsFarMate() const
{
	return IsTeamVoice() && Distance(m_vPosition, gAudioManager->GetListenerPosition()) >=
	                            UNITS_PER_METRE * gBaseApp->GetConstantFloat("TeamVoiceRadioDistance");
}

void CharacterVoice::PlayAloud(int32_t sound, bool paused)
{
	m_pVoicePlayer.reset(gAudioManager->GetSoundPlayer(sound, m_bPositional, false, SOUND_REMOTE_NONE));
	if (!m_pVoicePlayer)
		return;
	m_pVoicePlayer->SetProtected(!m_bPositional || IsTeamVoice());
	m_pVoicePlayer->SetVolumeFloat(1);
	if (m_bPositional)
	{
		m_pVoicePlayer->SetPosition(m_vPosition.x, m_vPosition.y, m_vPosition.z);
		m_pVoicePlayer->SetReverb(gAudioManager->GetReverb());
	}
	// Started first and paused after, so that UnpauseVoice has a sound to continue.
	m_pVoicePlayer->Play(false);
	m_bPaused = paused;
	if (paused)
		m_pVoicePlayer->Pause(true);
}

void CharacterVoice::UnpauseVoice()
{
	if (m_pVoicePlayer && m_bPaused)
		m_pVoicePlayer->Pause(false);
	m_bPaused = false;
}

void CharacterVoice::StopVoice()
{
	m_pVoicePlayer.reset();
	m_bPaused = false;
}

void CharacterVoice::UpdatePosition(KRVECTOR3 position)
{
	// Kept even in silence, as IsFarMate and the next PlayAloud read it.
	m_vPosition = position;
	// A finished sound gives -1, and its player is released. In the other branch GetSoundID has
	// proved that m_pVoicePlayer is not null.
	if (GetSoundID() < 0)
		StopVoice();
	else if (m_bPositional)
		m_pVoicePlayer->SetPosition(position.x, position.y, position.z);
}

bool CharacterVoice::IsSaying(const char *line) const
{
	return GetSoundID() >= 0 && m_sLine == line;
}

int32_t CharacterVoice::GetSoundID() const
{
	return m_pVoicePlayer && m_pVoicePlayer->IsPlaying() ? m_pVoicePlayer->GetSoundID() : -1;
}
