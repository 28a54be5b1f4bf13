#include "engine/audio/SoundInfo.h"

#include "engine/audio/SoundSystem.h"
#include "engine/files/Asset.h"
#include "engine/files/KRAssetManager.h"
#include "engine/files/KRFile.h"
#include "engine/files/KRTypedIO.h"
#include "engine/files/KRURL.h"
#include "engine/files/TextReader.h"
#include "engine/foundation/Complaint.h"
#include "engine/foundation/KRScan.h"
#include "engine/foundation/KRText.h"
#include "engine/foundation/Random.h"
#include "engine/script/Commander.h"

#include <algorithm>
#include <unordered_map>

std::vector<SoundInfo> gSoundInfo;

namespace
{
std::vector<std::string> gWaveBankNameList;
std::vector<int32_t> gRandomSoundList;              // cue numbers
int32_t gFirstCueIndex[2];                          // for each cue bank, the sound with cue 0; -1 for none
std::unordered_map<std::string, int32_t> gSoundIDs; // by name in lower case

// Both forms of the table hold the same values in the same order; only how one value is written differs.
class BinarySource
{
public:
	explicit BinarySource(KRFile &file) : m_File(file) {}

	bool IsGood() const { return !m_bBadText && !m_File.WasCut(); }
	void Get(std::string &value) { m_bBadText |= !ReadKRString(&m_File, &value); }
	void Get(uint32_t &value) { ReadUInt32(&m_File, &value); }
	void Get(int32_t &value) { ReadSInt32(&m_File, &value); }
	void Get(float &value) { ReadFloat(&m_File, &value); }
	void Get(bool &value) { ReadBoolean(&m_File, &value); }
	void EndRecord() {}

private:
	KRFile &m_File;
	bool m_bBadText = false;
};

// Values follow each other through the lines. Remarks between them, and further columns behind a sound, are passed
// over.
class TextSource
{
public:
	explicit TextSource(TextReader &text) : m_Text(text) {}

	bool IsGood() const { return m_bGood; }
	// Texts stand in quotes. Where none stands, the value stays empty and nothing is skipped: banks may be only
	// counted.
	void Get(std::string &value)
	{
		if (FindValue() && IsTextNext())
			value = m_Text.Word();
	}
	void Get(float &value)
	{
		const std::optional<float> number = FindValue() ? ParseNumber(m_Text.Word()) : std::nullopt;
		m_bGood &= number.has_value();
		value = number.value_or(0);
	}
	template <class Integer>
	void Get(Integer &value)
	{
		const std::optional<int64_t> number = FindValue() ? ParseInteger(m_Text.Word()) : std::nullopt;
		m_bGood &= number.has_value();
		value = static_cast<Integer>(number.value_or(0));
	}
	void EndRecord()
	{
		while (!m_Text.AtEnd() && !IsTextNext())
			m_Text.Word();
	}

private:
	bool IsTextNext() const { return m_Text.PeekWord().starts_with('"'); }
	bool IsSectionNext() const
	{
		const std::string_view word = m_Text.PeekWord();
		return word.starts_with("banks:") || word.starts_with("sounds:") || word.starts_with("random:");
	}
	bool FindValue() // false when the section has no more
	{
		while (!IsTextNext() && !m_Text.IsNumberNext())
			if (IsSectionNext() || !m_Text.NextLine())
				return false;
		return true;
	}

	TextReader &m_Text;
	bool m_bGood = true;
};

template <class Source>
void GetRecord(Source &source, SoundInfo &sound)
{
	bool flag = false; // stands in every table, and nothing asks for it
	source.Get(sound.m_sName);
	source.Get(sound.m_nCueBank);
	source.Get(sound.m_nCue);
	source.Get(sound.m_nWaveBank);
	source.Get(sound.m_nWaveIndex);
	source.Get(sound.m_nLoop);
	source.Get(sound.m_fMinDistance);
	source.Get(sound.m_fMaxDistance);
	source.Get(sound.m_nType);
	source.Get(sound.m_nVolumeOffset);
	source.Get(sound.m_nRandomStart);
	source.Get(sound.m_nRandomCount);
	source.Get(flag);
	source.EndRecord();
}

template <class Source, class Value>
void GetRecord(Source &source, Value &value)
{
	source.Get(value);
}

// A count and as many records, as far as they are whole. Room is made one by one: the count may be damaged.
template <class Source, class Record>
bool GetList(Source &source, std::vector<Record> &list)
{
	constexpr uint32_t MOST_RECORDS = 1 << 16; // those without a name might take nothing from the text
	uint32_t count = 0;
	source.Get(count);
	if (!source.IsGood() || count > MOST_RECORDS)
		return false;
	for (; count > 0 && source.IsGood(); --count)
		GetRecord(source, list.emplace_back());
	if (source.IsGood())
		return true;
	if (!list.empty())
		list.pop_back();
	return false;
}

bool ReadBinary(KRFile &file)
{
	BinarySource source(file);
	return GetList(source, gWaveBankNameList) && GetList(source, gSoundInfo) && GetList(source, gRandomSoundList);
}

// Sections in any order; every other line is a remark.
bool ReadText(TextReader &text)
{
	TextSource source(text);
	bool good = true;
	while (good && (!text.AtEnd() || text.NextLine()))
	{
		if (text.Take("banks:"))
			good = GetList(source, gWaveBankNameList);
		else if (text.Take("sounds:"))
			good = GetList(source, gSoundInfo);
		else if (text.Take("random:"))
			good = GetList(source, gRandomSoundList);
		else
			text.Rest();
	}
	return good;
}

void ReadTable(const char *name)
{
	KRURL locator;
	KRFile file;
	if (gAssetManager->ResolveAsset("bin", name, &locator) && file.Open(&locator, "rb"))
	{
		if (!ReadBinary(file))
		{
			RefuseFile(&file, "the sound table is damaged, there will be no sounds");
			SoundInfo::Shutdown();
		}
	}
	else if (const Asset asset("txt", name); asset)
	{
		if (TextReader text(asset); !ReadText(text))
			text.Complain("the sound table breaks off behind \"" +
			              (gSoundInfo.empty() ? "" : gSoundInfo.back().m_sName) + "\"");
	}
	else
		Complain(name, "there is no sound table, and so no sound");
}

template <class List>
bool IsIndex(int64_t index, const List &list)
{
	return index >= 0 && index < static_cast<int64_t>(list.size());
}

bool HasValidChoices(const SoundInfo &sound)
{
	if (sound.m_nCueBank < 0 || sound.m_nCueBank > 1 || !IsIndex(sound.m_nRandomStart, gRandomSoundList) ||
	    !IsIndex(int64_t{sound.m_nRandomStart} + sound.m_nRandomCount - 1, gRandomSoundList))
		return false;
	const auto first = gRandomSoundList.begin() + sound.m_nRandomStart;
	return std::all_of(first, first + sound.m_nRandomCount,
	                   [&](int32_t cue)
	                   { return IsIndex(int64_t{gFirstCueIndex[sound.m_nCueBank]} + cue, gSoundInfo); });
}

// From here on, every index in the table can be used as it stands.
void CheckRecord(SoundInfo &sound)
{
	const bool hasBank = sound.m_nWaveBank != -1;
	if (hasBank ? !IsIndex(sound.m_nWaveBank, gWaveBankNameList)
	            : sound.m_nWaveIndex != -1 && !IsIndex(sound.m_nWaveIndex, gSoundInfo))
	{
		Complain("Sound table, \"" + sound.m_sName + "\"",
		         StrFormat("is silent, there is no %s %d", hasBank ? "wave bank" : "sound",
		                   hasBank ? sound.m_nWaveBank : sound.m_nWaveIndex));
		sound.m_nWaveBank = sound.m_nWaveIndex = -1;
	}
	if (sound.IsRandom() && !HasValidChoices(sound))
	{
		Complain("Sound table, \"" + sound.m_sName + "\"",
		         StrFormat("has no choice, its list of %d from %d on is damaged", sound.m_nRandomCount,
		                   sound.m_nRandomStart));
		sound.m_nRandomCount = 1;
	}
}
} // namespace

void SoundInfo::Init(const char *name)
{
	Shutdown();
	ReadTable(name);
	for (size_t i = 0; i < gSoundInfo.size(); ++i)
	{
		SoundInfo &sound = gSoundInfo[i];
		sound.m_nIndex = static_cast<int32_t>(i);
		gSoundIDs.emplace(LowerCase(sound.m_sName), sound.m_nIndex);
		if (sound.m_nCue == 0 && (sound.m_nCueBank == 0 || sound.m_nCueBank == 1))
			gFirstCueIndex[sound.m_nCueBank] = sound.m_nIndex;
	}
	for (SoundInfo &sound : gSoundInfo)
		CheckRecord(sound);
}

void SoundInfo::Shutdown()
{
	gSoundInfo.clear();
	gSoundIDs.clear();
	gRandomSoundList.clear();
	gWaveBankNameList.clear();
	std::fill(std::begin(gFirstCueIndex), std::end(gFirstCueIndex), -1);
}

int32_t SoundInfo::GetSoundID(const char *name)
{
	const auto found = name ? gSoundIDs.find(LowerCase(name)) : gSoundIDs.end();
	return found == gSoundIDs.end() ? -1 : found->second;
}

bool SoundInfo::IsMissing(const std::string &name)
{
	return !name.empty() && !gSoundInfo.empty() && GetSoundID(name.c_str()) < 0;
}

int32_t SoundInfo::FindForScript(const std::string &name)
{
	if (IsMissing(name))
		gCommander->Report(name, "is no sound");
	return GetSoundID(name.c_str());
}

std::string SoundInfo::ReadName(TextReader &text)
{
	std::string name = text.FindName();
	if (IsMissing(name))
		text.Complain("there is no sound \"" + name + '"');
	return name;
}

const char *SoundInfo::GetWaveBankName(uint32_t bank)
{
	return IsIndex(bank, gWaveBankNameList) ? gWaveBankNameList[bank].c_str() : "";
}

uint32_t SoundInfo::GetNumWaveBanks()
{
	return static_cast<uint32_t>(gWaveBankNameList.size());
}

int32_t SoundInfo::GetRandomVariation() const
{
	if (!IsRandom())
		return m_nIndex;
	const int32_t choice = m_nRandomStart + KRRand() % m_nRandomCount;
	return gFirstCueIndex[m_nCueBank] + gRandomSoundList[static_cast<size_t>(choice)];
}

const SoundInfo &SoundInfo::GetOriginal() const
{
	return m_nWaveBank == -1 && m_nWaveIndex != -1 ? gSoundInfo[static_cast<size_t>(m_nWaveIndex)] : *this;
}

SoundPlayer *SoundInfo::ReserveSoundPlayer(bool is3D, bool noLoad, SOUND_REMOTE_TYPE remote) const
{
	return gSoundSystem->GetFreeSoundPlayer(m_nIndex, is3D, noLoad, remote);
}
