#pragma once

#include "engine/audio/BorrowedSound.h"
#include "engine/foundation/KRTypes.h"

#include <cstdint>
#include <string>

using CHARACTER_VOICE_ID = int32_t;

// What a character speaks with: one line at a time, out of his voice set. The player hears his own voice in his head,
// a far mate over the radio, and everybody else from where he stands.
class CharacterVoice
{
public:
	static constexpr CHARACTER_VOICE_ID VOICE_SETS = 78;

	// A number or name that is no voice set changes nothing. One of the player's sets becomes gPlayerVoiceID.
	void SetVoiceID(CHARACTER_VOICE_ID id);
	void SetVoiceID(const char *name);
	CHARACTER_VOICE_ID GetVoiceID() const { return m_nVoiceID; }

	// Cuts off another line, but does not start this one over. A line that begins with "ch_" or "fa_" is a sound's
	// full name.
	void PlayVoice(const char *line, bool radio = false, bool paused = false);
	void UnpauseVoice();
	void StopVoice();
	void UpdatePosition(KRVECTOR3 position); // once a frame

	bool IsSaying(const char *line) const;
	int32_t GetSoundID() const; // of the take that he is saying, or -1
	bool IsPositional() const { return m_bPositional; }
	bool IsOnRadio() const { return m_bOnRadio; }

private:
	int32_t FindLine(const char *line) const;
	bool IsTeamVoice() const;
	bool IsFarMate() const;
	void PlayAloud(int32_t sound, bool paused);

	CHARACTER_VOICE_ID m_nVoiceID = 0;
	KRVECTOR3 m_vPosition;
	std::string m_sLine; // the last
	BorrowedSound m_pVoicePlayer;
	bool m_bPositional = false;
	bool m_bOnRadio = false;
	bool m_bPaused = false;
};
