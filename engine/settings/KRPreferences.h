#pragma once

#include <cstdint>
#include <vector>

enum PREF_TYPE : uint32_t
{
	PREF_FURTHER, // 4 values, never saved
	PREF_SOUND,   // 4 values
	PREF_VIDEO    // 20 values
};

// The places of those that count here
enum PREF_SOUND_INDEX : uint32_t
{
	PREF_SOUND_MUSIC, // in percent, like the next two
	PREF_SOUND_EFFECTS,
	PREF_SOUND_VOICES,
	PREF_SOUND_REMOTE_SPEAKER // 1 when it is on
};
enum PREF_VIDEO_INDEX : uint32_t
{
	PREF_VIDEO_BRIGHTNESS = 0,
	PREF_VIDEO_PARTICLES = 13, // 0 none, 1 half as many
	PREF_VIDEO_DETAILS = 15,   // 0 leaves out what only decorates
	PREF_VIDEO_SENSITIVITY = 18,
	PREF_VIDEO_DEAD_ZONE = 19 // of the pointer, like its sensitivity
};

// The player's settings, saved in "Options.txt" beside the profiles. Negative values mean "not set".
class KRPreferences
{
public:
	void Init();                           // reads the saved settings over the defaults, as far as there are any
	[[nodiscard]] bool WritePrefs() const; // when false, the old file is still there

	int32_t GetPref(PREF_TYPE type, uint32_t index) const; // -1 where there is none
	void SetPref(PREF_TYPE type, uint32_t index, int32_t value);

	void ApplyVideoPrefs() const; // to the video device and the remote
	void ApplySoundPrefs() const; // to the audio manager

private:
	std::vector<int32_t> m_Values[3] = {
	    {3, 0, 0, 0},
	    {90, 100, 100, 1},
	    {10, 800, 600, 32, 0, 0, 0, 2, 1, -1, -1, 1, -1, -1, -1, -1, 2, 1, 10, 10},
	}; // by PREF_TYPE
};

extern KRPreferences gPreferences;
