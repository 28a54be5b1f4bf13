#include "engine/app/KRPreferences.h"

#include "engine/audio/KRAudioManager.h"
#include "platform/wii/SaveLoadSystem.h"
#include "platform/wii/VeltraneEngine.h"

#include <endian.h>

KRPreferences gPreferences;

namespace
{
constexpr const char *FILE_NAME = "Options.txt";
constexpr uint32_t END_KEY = 0xFEDC1234;

// A key is the group in the high half and the index in the low one.
constexpr uint32_t VIDEO_KEY = 0;
constexpr uint32_t SOUND_KEY = 0x10000000;
constexpr uint32_t FURTHER_KEY = 0x20000000;

// As it lies in the file: most significant byte first, unlike everything else that is stored.
struct Record
{
	uint32_t key, value;
};
} // namespace
