#pragma once

#include "game/characters/Arms.h"

#include <cstdint>
#include <string>
#include <vector>

class TextReader;

// Each but the player has a node script of its name.
enum CharacterType : int32_t
{
	CHARACTER_TYPE_PLAYER,
	CHARACTER_TYPE_HALVEC,
	CHARACTER_TYPE_OPFOR,
	CHARACTER_TYPE_CIVILIAN,
	CHARACTER_TYPE_CAMERA_GUY,
	CHARACTER_TYPE_MICROPHONE_LADY
};

// What a kind of person looks and sounds like, how brave he is and how well he shoots: an asset of kind "prf".
struct ProfileData
{
	struct PsychStats
	{
		float base = 0, strength = 0, min = 0, max = 0;
	};

	void Read(TextReader &text, float enemyAccuracy); // which the difficulty adds to an enemy's modifiers
	void ReadBodyParts(TextReader &text);             // only those, from whichever section
	const char *GetNodeScript() const;

	std::string m_sName;
	std::string m_sHead, m_sLegs, m_sTorso; // empty: as the node script has it
	std::string m_sVoice;
	float m_fVoicePitch = 0;
	CharacterType m_nCharacterType = CHARACTER_TYPE_PLAYER;
	int32_t m_nPoints = 100; // for his surrender
	int32_t m_nHvt = -1;
	std::vector<uint32_t> m_anWeaponCode; // as WeaponFamily.cpp lists them; 0 for a weapon that it does not name
	std::vector<float> m_afAccuracyMod;
	std::array<PsychStats, 2> m_aPsychStats;

private:
	bool ReadBodyPart(TextReader &line); // false when it names none
	void ReadCharInfo(TextReader &text, bool &enemy);
	void ReadPsychStats(TextReader &text, size_t &setsBegun);
	void ReadAccuracy(TextReader &text, float adjustment);
};
