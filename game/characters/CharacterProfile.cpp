#include "game/characters/CharacterProfile.h"

#include "engine/files/TextReader.h"
#include "engine/foundation/KRScan.h"
#include "engine/foundation/KRText.h"
#include "engine/script/CommandHandler.h"

#include <algorithm>

namespace
{
constexpr const char *TYPE_NAMES[] = {"player", "halvec", "opfor", "civilian", "cameraguy", "microphonelady"};

// A weapon's code is the first four letters of its key.
constexpr const char *WEAPON_KEYS[ShootingAccuracy::MODIFIERS] = {"m16", "m203", "m249", "ak74",      "m1911",
                                                                  "rpg", "rpk",  "svd",  "mountedm2", "m40"};
constexpr size_t MOUNTED_GUN = 8;
constexpr float MOUNTED_GUN_ACCURACY = 0.6f; // anybody may come to man one

// The number that follows the name is written where there is one.
std::string ReadName(TextReader &line, float *number = nullptr)
{
	const std::string rest(line.Rest());
	std::string name;
	const char *behind = ScanValue(rest.c_str(), name);
	if (behind && number)
		ScanFloat(behind, number);
	return name;
}

CharacterType FindType(const std::string &name)
{
	const auto found = std::ranges::find(TYPE_NAMES, LowerCase(name));
	return found == std::end(TYPE_NAMES) ? CHARACTER_TYPE_HALVEC : CharacterType(found - TYPE_NAMES);
}
} // namespace

void ProfileData::Read(TextReader &text, float enemyAccuracy)
{
	bool enemy = false;
	size_t setsBegun = 0;
	while (text.NextLine())
		if (text.Take("[charinfo]"))
			ReadCharInfo(text, enemy);
		else if (text.Take("[psychstats]"))
			ReadPsychStats(text, setsBegun);
		else if (text.Take("[accmods]"))
			ReadAccuracy(text, enemy ? enemyAccuracy : 0);
}

void ProfileData::ReadBodyParts(TextReader &text)
{
	while (text.NextLine())
		ReadBodyPart(text);
}

const char *ProfileData::GetNodeScript() const
{
	return TYPE_NAMES[m_nCharacterType == CHARACTER_TYPE_PLAYER ? CHARACTER_TYPE_HALVEC : m_nCharacterType];
}

void ProfileData::ReadBodyPart(TextReader &line)
{
	if (line.Take("legs"))
		m_sLegs = ReadName(line);
	else if (line.Take("head"))
		m_sHead = ReadName(line);
	else if (line.Take("torso"))
		m_sTorso = ReadName(line);
}

void ProfileData::ReadCharInfo(TextReader &text, bool &enemy)
{
	while (text.NextInSection())
		if (text.Take("chartype"))
		{
			const std::string type = ReadName(text);
			m_nCharacterType = FindType(type);
			enemy |= type.starts_with(TYPE_NAMES[CHARACTER_TYPE_OPFOR]);
		}
		else if (text.Take("voice"))
			m_sVoice = ReadName(text, &m_fVoicePitch);
		else if (text.Take("points"))
			m_nPoints = ToSInt32(text.FindNumber());
		else if (text.Take("hvt"))
			m_nHvt = ToSInt32(text.FindNumber(-1));
		else
			ReadBodyPart(text);
}

// A header begins the next set, and so does a "max". The last set takes whatever comes after it.
void ProfileData::ReadPsychStats(TextReader &text, size_t &setsBegun)
{
	const auto beginSet = [&] { setsBegun = std::min(setsBegun + 1, m_aPsychStats.size()); };
	for (beginSet(); text.NextInSection();)
	{
		PsychStats &set = m_aPsychStats[setsBegun - 1];
		if (text.Take("base"))
			set.base = text.FindNumber();
		else if (text.Take("strength"))
			set.strength = text.FindNumber();
		else if (text.Take("min"))
			set.min = text.FindNumber();
		else if (text.Take("max"))
		{
			set.max = text.FindNumber();
			beginSet();
		}
	}
}

void ProfileData::ReadAccuracy(TextReader &text, float adjustment)
{
	const auto set = [this](size_t weapon, float modifier)
	{
		m_afAccuracyMod[weapon] = modifier;
		m_anWeaponCode[weapon] = FourCC(WEAPON_KEYS[weapon]);
	};
	while (text.NextInSection())
		for (size_t weapon = 0; weapon < std::size(WEAPON_KEYS); ++weapon)
			if (text.Take(WEAPON_KEYS[weapon]))
				set(weapon, text.FindNumber());

	if (m_afAccuracyMod[MOUNTED_GUN] == 0)
		set(MOUNTED_GUN, MOUNTED_GUN_ACCURACY);
	for (float &modifier : m_afAccuracyMod)
		modifier = std::max(modifier + adjustment, 0.0f);
}
