#include "game/vehicles/strikes/StrikeInfo.h"

#include "engine/app/BaseApp.h"
#include "engine/files/KRAssetManager.h"
#include "engine/files/TextReader.h"
#include "engine/foundation/Complaint.h"
#include "engine/scene/Node.h"
#include "engine/scene/level/Environment.h"
#include "game/ai/AIManager.h"
#include "game/flow/campaign/GameData.h"

namespace
{
constexpr float CALL_VOLUME = 0.5f;
constexpr float LONGEST_LINE_SECONDS = 20; // a script may name a sound that never ends

constexpr uint32_t MUSIC_PRIORITY = 8;
constexpr float MUSIC_VOLUME = 0.8f, MUSIC_FADE_SECONDS = 5;

constexpr CHARACTER_VOICE_ID FIRST_PLAYER_VOICE = 1, LAST_PLAYER_VOICE = 5;
} // namespace

StrikeInfo::StrikeInfo(Node *target, Voices voices, const char *attackMusic)
    : m_pTarget(target), m_Voices(voices), m_pAttackMusic(attackMusic)
{
}

StrikeInfo::~StrikeInfo()
{
	FadeMusic();
}

// ---- The script

bool StrikeInfo::ScriptExists(const char *name)
{
	return gAssetManager->AssetExists("txt", name) || Complain(std::string(name) + ".txt", "there is no such strike");
}

bool StrikeInfo::ReadLine(TextReader &text)
{
	const auto read = [&](const char *key, int32_t &line, CHARACTER_VOICE_ID voice)
	{
		if (!text.Take(key))
			return false;
		line = gAudioManager->GetVoiceID(text.FindName().c_str(), voice);
		return true;
	};
	return read("sndrequest", m_nRequestLine, m_Voices.nPlayer) ||
	       read("sndack", m_nAcknowledgeLine, m_Voices.nObserver) ||
	       read("sndconfirm", m_nConfirmLine, m_Voices.nStriker) ||
	       read("sndonstation", m_nOnStationLine, m_Voices.nPlayer) ||
	       read("sndhittarget", m_nHitTargetLine, m_Voices.nObserver);
}

// The line names a voice for each of the player's five. Those from the second on sound alike, so the fourth serves all.
void StrikeInfo::ReadVoice(TextReader &text, CHARACTER_VOICE_ID &voice)
{
	if (gPlayerVoiceID < FIRST_PLAYER_VOICE || gPlayerVoiceID > LAST_PLAYER_VOICE)
		return;
	for (int skipped = gPlayerVoiceID == FIRST_PLAYER_VOICE ? 0 : 3; skipped > 0; --skipped)
		text.FindName();
	voice = gAudioManager->GetCharacterVoiceID(text.FindName().c_str());
}

// ---- The call

void StrikeInfo::Request(KRAbsoluteTime now)
{
	m_tNow = now;
	m_bCallerDied = false;
	Enter(REQUEST);
	m_pLine = PlayAloud(m_nRequestLine);
}

bool StrikeInfo::Refresh(KRAbsoluteTime now)
{
	m_tNow = now;
	if (IsLineHeard())
		return false;
	m_pLine.reset();
	if (!Step())
		return false;
	gGameData->SetAirstrikeCallInProgress(false);
	return true;
}

bool StrikeInfo::Step()
{
	switch (m_nState)
	{
	case REQUEST:
		Enter(ACKNOWLEDGEMENT);
		QueueOnRadio(m_nAcknowledgeLine);
		return false;
	case ACKNOWLEDGEMENT:
		Enter(CONFIRMATION);
		QueueOnRadio(m_nConfirmLine);
		return false;
	case CONFIRMATION:
		Enter(ATTACK);
		StartMusic(gAudioManager->GetSoundID(m_pAttackMusic));
		if (!m_bCallerDied)
			m_pLine = PlayAloud(m_nOnStationLine);
		return false;
	case CALLED_OFF:
		return true;
	default:
		return RefreshAttack();
	}
}

bool StrikeInfo::CallerDied()
{
	m_bCallerDied = true;
	if (m_nState == ATTACK)
		m_pLine.reset(); // his own
	if (m_nState != REQUEST)
		return false;
	Enter(CALLED_OFF);
	FadeMusic();
	return true;
}

void StrikeInfo::Enter(State state)
{
	m_nState = state;
	m_tEntered = m_tNow;
	m_pLine.reset();
}

float StrikeInfo::GetSecondsInState() const
{
	return (m_tNow - m_tEntered) / KRAbsoluteTime::FromSeconds(1);
}

void StrikeInfo::AlarmTheAI(bool fromTheAir, bool friendly) const
{
	const float radius = gBaseApp->GetConstantFloat("HalvecMortarEnemyReactionRadius");
	if (const Node *target = m_pTarget.Get())
		gAIManager->ReactToArtillery(target->GetPos(), radius, fromTheAir, friendly);
}

// ---- What is heard

bool StrikeInfo::IsLineHeard() const
{
	return m_pLine && m_pLine->IsPlaying() && GetSecondsInState() < LONGEST_LINE_SECONDS;
}

BorrowedSound StrikeInfo::PlayAloud(int32_t sound)
{
	BorrowedSound player(gNoGui ? nullptr : gAudioManager->GetSoundPlayer(sound, false, false, SOUND_REMOTE_NONE));
	if (player)
	{
		player->SetVolumeFloat(1);
		player->Play(false);
	}
	return player;
}

void StrikeInfo::QueueOnRadio(int32_t line)
{
	if (!gNoGui)
		m_pLine.reset(gAudioManager->QueueRadioSound(static_cast<uint32_t>(line), false, CALL_VOLUME));
}

void StrikeInfo::StartMusic(int32_t track)
{
	if (!gNoGui && track != NO_SOUND &&
	    gAudioManager->PlayMusic(static_cast<uint32_t>(track), 0, MUSIC_PRIORITY, MUSIC_VOLUME, 0))
		m_nMusic = track;
}

void StrikeInfo::FadeMusic()
{
	if (m_nMusic != NO_SOUND && gAudioManager->IsMusicPlaying(m_nMusic))
		gAudioManager->StopMusic(MUSIC_FADE_SECONDS);
	m_nMusic = NO_SOUND;
}
