#include "engine/settings/KRPreferences.h"

#include "engine/audio/KRAudioManager.h"
#include "platform/wii/SaveLoadSystem.h"
#include "platform/wii/VeltraneEngine.h"
#include "platform/wii/WiimoteDevice.h"

#include <endian.h>
#include <iterator>

KRPreferences gPreferences;

namespace
{
constexpr const char *FILE_NAME = "Options.txt";

// A record's key is its group, by PREF_TYPE, with the index in the low half.
constexpr uint32_t GROUP_KEYS[] = {0x20000000, 0x10000000, 0};
constexpr uint32_t END_KEY = 0xFEDC1234;

// Unlike everything else that is stored, these have their most significant byte first.
bool ReadRecord(SaveFileHandle file, uint32_t *key, int32_t *value)
{
	uint32_t record[2];
	if (!gSaveLoadSystem->ReadSaveFileData(file, record, sizeof(record)))
		return false;
	*key = be32toh(record[0]);
	*value = static_cast<int32_t>(be32toh(record[1]));
	return true;
}

bool WriteRecord(SaveFileHandle file, uint32_t key, uint32_t value)
{
	const uint32_t record[2] = {htobe32(key), htobe32(value)};
	return gSaveLoadSystem->WriteSaveFileData(file, record, sizeof(record));
}
} // namespace

void KRPreferences::Init()
{
	SaveFileHandle file;
	if (!gSaveLoadSystem->OpenRootFile(FILE_NAME, &file, false))
		return;
	uint32_t key;
	int32_t value;
	while (ReadRecord(file, &key, &value) && key != END_KEY)
		for (uint32_t type = 0; type < std::size(GROUP_KEYS); ++type)
			if ((key & 0xFFFF0000) == GROUP_KEYS[type])
				SetPref(static_cast<PREF_TYPE>(type), key & 0xFFFF, value);
	(void)gSaveLoadSystem->CloseSaveFile(file); // a cut file ends with an error; what it held counts
}

bool KRPreferences::WritePrefs() const
{
	SaveFileHandle file;
	if (!gSaveLoadSystem->OpenRootFile(FILE_NAME, &file, true))
		return false;
	bool written = true;
	for (const PREF_TYPE type : {PREF_SOUND, PREF_VIDEO})
		for (uint32_t i = 0; i < m_Values[type].size(); ++i)
			if (m_Values[type][i] >= 0)
				written &= WriteRecord(file, GROUP_KEYS[type] + i, m_Values[type][i]);
	written &= WriteRecord(file, END_KEY, END_KEY);
	return gSaveLoadSystem->CloseSaveFile(file) && written;
}

int32_t KRPreferences::GetPref(PREF_TYPE type, uint32_t index) const
{
	return type < std::size(m_Values) && index < m_Values[type].size() ? m_Values[type][index] : -1;
}

void KRPreferences::SetPref(PREF_TYPE type, uint32_t index, int32_t value)
{
	if (type < std::size(m_Values) && index < m_Values[type].size())
		m_Values[type][index] = value;
}

void KRPreferences::ApplyVideoPrefs() const
{
	gVeltraneEngine->SetBrightnessFromPref(GetPref(PREF_VIDEO, PREF_VIDEO_BRIGHTNESS));
	if (!gWiimoteDevice)
		return;
	gWiimoteDevice->SetSensitivity(GetPref(PREF_VIDEO, PREF_VIDEO_SENSITIVITY));
	gWiimoteDevice->SetDeadZoneScale(GetPref(PREF_VIDEO, PREF_VIDEO_DEAD_ZONE));
}

void KRPreferences::ApplySoundPrefs() const
{
	const auto volume = [this](PREF_SOUND_INDEX index) { return static_cast<float>(GetPref(PREF_SOUND, index)) / 100; };
	gAudioManager->SetGlobalMusicVolume(volume(PREF_SOUND_MUSIC));
	gAudioManager->SetGlobalSoundVolume(volume(PREF_SOUND_EFFECTS));
	gAudioManager->SetGlobalVoiceVolume(volume(PREF_SOUND_VOICES));
	gAudioManager->SetGlobalCOVoiceVolume(volume(PREF_SOUND_VOICES));
}
