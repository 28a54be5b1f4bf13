#pragma once

#include "engine/settings/KeyedText.h"

#include <cstdint>

// The game's tuning values (speeds, ranges, delays) by name, from a text asset.
class KRConstants
{
public:
	// Both replace the table and return the number of values; a missing asset leaves it empty.
	uint32_t LoadRSRCFile(const char *name, const char *kind);
	uint32_t LoadBuffer(const char *text);

	float GetFloat(const char *name) const; // 0 for a missing name
	int32_t GetSInt32(const char *name) const;

private:
	uint32_t Take(const KeyedTable<std::string> &texts);

	KeyedTable<float> m_Values;
};
