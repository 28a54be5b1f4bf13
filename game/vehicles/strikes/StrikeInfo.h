#pragma once

#include "engine/audio/BorrowedSound.h"
#include "engine/audio/KRAudioManager.h"
#include "engine/foundation/Handle.h"

#include <string>

class Node;
class TextReader;

// What air and mortar strikes share: the call on the radio. The player asks, an observer acknowledges, those who will
// strike confirm, and the player says that they are on station. Then the attack begins, which is the subclass's.
// A line that cannot be heard takes no time.
class StrikeInfo
{
public:
	virtual ~StrikeInfo();

	virtual void LoadScript(const char *name) = 0; // an asset of kind "txt"; docs/strikes.md lists the keys
	virtual void Request(KRAbsoluteTime now);
	virtual bool Refresh(KRAbsoluteTime now); // true when it is over, and the next strike may be called
	bool CallerDied();                        // true when that calls it off: he had not finished asking

protected:
	static constexpr int32_t NO_SOUND = -1;

	enum State
	{
		REQUEST,
		ACKNOWLEDGEMENT,
		CONFIRMATION,
		ATTACK, // from the on-station line on
		AFTER_ATTACK,
		CLOSING, // the last line
		CALLED_OFF
	};
	struct Voices
	{
		CHARACTER_VOICE_ID nPlayer, nObserver, nStriker;
	};

	StrikeInfo(Node *target, Voices voices, const char *attackMusic);

	// The script
	static bool ScriptExists(const char *name); // else it complains
	bool ReadLine(TextReader &text);            // false unless the key is that of a spoken line
	static void ReadVoice(TextReader &text, CHARACTER_VOICE_ID &voice);

	// The call
	virtual bool RefreshAttack() = 0; // whenever no line is heard; true when it is over
	void Enter(State state);
	float GetSecondsInState() const;
	static BorrowedSound PlayAloud(int32_t sound); // null when it cannot be heard
	void QueueOnRadio(int32_t line);
	void StartMusic(int32_t track);
	void FadeMusic(); // unless another has taken its place
	void AlarmTheAI(bool fromTheAir, bool friendly) const;

	Handle<Node> m_pTarget; // none in a spawner's strike
	Voices m_Voices;
	State m_nState = REQUEST;
	int32_t m_nHitTargetLine = NO_SOUND;
	KRAbsoluteTime m_tNow; // of the present step

private:
	bool IsLineHeard() const;
	bool Step();

	const char *m_pAttackMusic;
	int32_t m_nRequestLine = NO_SOUND, m_nAcknowledgeLine = NO_SOUND;
	int32_t m_nConfirmLine = NO_SOUND, m_nOnStationLine = NO_SOUND;

	KRAbsoluteTime m_tEntered;
	BorrowedSound m_pLine;
	int32_t m_nMusic = NO_SOUND; // that this strike has started
	bool m_bCallerDied = false;
};
