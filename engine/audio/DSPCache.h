#pragma once

#include "engine/files/KRFile.h"
#include "platform/console/ax.h"

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

// The samples of one sound, shared by every player that plays it.
struct DSPMem
{
	AXSamples GetSamples() const
	{
		return {samples.data(), static_cast<uint32_t>(samples.size()), rate, loops, loopStart};
	}

	std::vector<int16_t> samples;
	uint32_t rate = 0;
	bool loops = false;
	uint32_t loopStart = 0;
};

// Fetches sounds from the disc's wave banks, and keeps them until the level ends.
// A wave bank ("wwb") is a little-endian table, a count and as many pairs of offset and size, before the sounds.
class DSPCache
{
public:
	DSPCache(); // opens the banks that the sound table names
	~DSPCache();

	// Null for a sound that has no samples, or whose samples are damaged. Without loading, also for one that is not in
	// memory.
	std::shared_ptr<const DSPMem> Reserve(int32_t id, bool load);
	// Forgets what nobody plays; between two levels.
	void Flush();

private:
	struct Entry
	{
		uint32_t offset = 0;
		uint32_t size = 0;
	};
	struct Bank
	{
		std::string name;
		std::unique_ptr<KRFile> file;
		std::vector<Entry> entries; // none for a bank that is missing or damaged
	};

	static Bank OpenBank(const char *name);
	static std::string ReadEntry(const Bank &bank, int32_t index, std::vector<uint8_t> &bytes); // empty, or the fault
	std::shared_ptr<const DSPMem> Load(int32_t id);

	std::vector<Bank> m_Banks;
	std::unordered_map<int32_t, std::shared_ptr<const DSPMem>> m_Sounds; // null for those that could not be had
};

extern DSPCache *gDSPCache; // the sound system's; null without one
