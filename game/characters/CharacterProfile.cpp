/*
 * Turns the text of a profile into ProfileData. Read looks for section headers and hands each
 * section to its own reader, which takes lines until the section ends; what nobody recognises is
 * rejected and reading goes on. The character information has to come before the accuracy section,
 * because the enemy flag found there decides whether the difficulty's adjustment is applied.
 * ReadBodyParts can run afterwards on another text to replace only the looks.
 */
#include "game/characters/CharacterProfile.h"

#include "engine/files/TextReader.h"
#include "engine/foundation/KRText.h"
#include "engine/foundation/Numbers.h"
#include "game/weapons/WeaponFamily.h"

#include <algorithm>

namespace
{
// In the order of CharacterType, as the index is cast to it; the names also serve as node scripts.
constexpr const char *TYPE_NAMES[] = {"player", "halvec", "opfor", "civilian", "cameraguy", "microphonelady"};

constexpr float MOUNTED_GUN_ACCURACY = 0.6f; // anybody may come to man one

CharacterType FindType(const std::string &name, TextReader &text)
{
	const auto found = std::ranges::find(TYPE_NAMES, LowerCase(name));
	if (found != std::end(TYPE_NAMES))
		return CharacterType(found - TYPE_NAMES);
	text.Reject(name);
	return CHARACTER_TYPE_HALVEC;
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
		else
			text.Reject(text.PeekWord());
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

bool ProfileData::ReadBodyPart(TextReader &line)
{
	std::string *part = line.TakeKey("legs")    ? &m_sLegs
	                    : line.TakeKey("head")  ? &m_sHead
	                    : line.TakeKey("torso") ? &m_sTorso
	                                            : nullptr;
	if (part)
		*part = line.FindValue();
	return part;
}

void ProfileData::ReadCharInfo(TextReader &text, bool &enemy)
{
	while (text.NextInSection())
		if (text.TakeKey("chartype"))
		{
			const std::string type = text.FindValue();
			m_nCharacterType = FindType(type, text);
			enemy |= type.starts_with(TYPE_NAMES[CHARACTER_TYPE_OPFOR]);
		}
		else if (text.TakeKey("voice"))
		{
			m_sVoice = text.FindValue();
			// The pitch is optional: a line that ends after the voice keeps the old one.
			m_fVoicePitch = text.AtEnd() ? m_fVoicePitch : text.FindNumber();
		}
		else if (text.TakeKey("points"))
			m_nPoints = ToSInt32(text.FindNumber());
		else if (text.TakeKey("hvt"))
			m_nHvt = ToSInt32(text.FindNumber(-1));
		else if (!ReadBodyPart(text))
			text.Reject(text.PeekWord());
}

// A header begins the next set, and so does a "max". The last set takes whatever comes after it.
void ProfileData::ReadPsychStats(TextReader &text, size_t &setsBegun)
{
	// The header makes the count 1, so lines go to index 0; the first max makes it 2, index 1, and
	// the min holds it there. So max must come last in its set.
	const auto beginSet = [&] { setsBegun = std::min(setsBegun + 1, m_aPsychStats.size()); };
	for (beginSet(); text.NextInSection();)
	{
		PsychStats &set = m_aPsychStats[setsBegun - 1];
		if (text.TakeKey("base"))
			set.base = text.FindNumber();
		else if (text.TakeKey("strength"))
			set.strength = text.FindNumber();
		else if (text.TakeKey("min"))
			set.min = text.FindNumber();
		else if (text.TakeKey("max"))
		{
			set.max = text.FindNumber();
			beginSet();
		}
		else
			text.Reject(text.PeekWord());
	}
}

void ProfileData::ReadAccuracy(TextReader &text, float adjustment)
{
	const std::span families = GetWeaponFamilies();
	m_anWeaponCode.resize(families.size());
	m_afAccuracyMod.resize(families.size());
	while (text.NextInSection())
	{
		const auto named =
		    std::ranges::find_if(families, [&](const auto &family) { return text.TakeKey(family.name); });
		if (named != families.end())
		{
			m_anWeaponCode[named - families.begin()] = named->code;
			m_afAccuracyMod[named - families.begin()] = text.FindNumber();
		}
		else
			text.Reject(text.PeekWord());
	}

	// Comes before the adjustment, so an enemy with 0.1 added gets 0.7 here. A 0 written in the
	// profile is replaced too.
	const auto mounted = std::ranges::find(families, WEAPON_MOUNTED, &WeaponFamily::code) - families.begin();
	if (m_afAccuracyMod[mounted] == 0)
	{
		m_anWeaponCode[mounted] = WEAPON_MOUNTED;
		m_afAccuracyMod[mounted] = MOUNTED_GUN_ACCURACY;
	}
	// The adjustment also reaches families that the section left out: 0 plus 0.1 gives 0.1. A sum
	// below 0 becomes 0.
	for (float &modifier : m_afAccuracyMod)
		modifier = std::max(modifier + adjustment, 0.0f);
}
