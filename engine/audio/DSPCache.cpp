/*
 * Reads the tables of the wave banks once, then loads and decodes a sound when it is first
 * reserved. Players share the decoded samples through shared pointers, whose counts tell Flush
 * what is still in use. A fault makes a bank or a sound silent and is reported, but does not stop
 * the game.
 */
#include "engine/audio/DSPCache.h"

#include "engine/audio/DSPSound.h"
#include "engine/audio/SoundInfo.h"
#include "engine/files/KRAssetManager.h"
#include "engine/files/KRTypedIO.h"
#include "engine/files/KRURL.h"
#include "engine/foundation/Complaint.h"

DSPCache *gDSPCache = nullptr;

DSPCache::DSPCache()
{
	gDSPCache = this;
	// A bank that fails to open still takes its place, because sounds name their bank by its index
	// in this list.
	for (uint32_t i = 0; i < SoundInfo::GetNumWaveBanks(); ++i)
		m_Banks.push_back(OpenBank(SoundInfo::GetWaveBankName(i)));
}

DSPCache::~DSPCache()
{
	gDSPCache = nullptr;
}

DSPCache::Bank DSPCache::OpenBank(const char *name)
{
	Bank bank{name, std::make_unique<KRFile>(), {}};
	KRURL locator;
	if (!gAssetManager->ResolveAsset("wwb", name, &locator) || !bank.file->Open(&locator, "rb"))
	{
		Complain(std::string(name) + ".wwb", "the wave bank is missing, its sounds are silent");
		return bank;
	}

	uint32_t count = 0;
	if (ReadCount(bank.file.get(), &count, sizeof(Entry)))
		bank.entries.resize(count);
	else
		RefuseFile(bank.file.get(), "the wave bank is cut, its sounds are silent");
	for (Entry &entry : bank.entries)
	{
		ReadUInt32(bank.file.get(), &entry.offset);
		ReadUInt32(bank.file.get(), &entry.size);
	}
	return bank;
}

std::shared_ptr<const DSPMem> DSPCache::Reserve(int32_t id, bool load)
{
	const auto known = m_Sounds.find(id);
	if (known != m_Sounds.end())
		return known->second;
	// A null result is stored too, so a damaged sound is neither read nor complained about a
	// second time.
	return load ? m_Sounds[id] = Load(id) : nullptr;
}

void DSPCache::Flush()
{
	// A count of 1 means that the cache alone holds the samples. Null entries count 0 and
	// therefore stay.
	std::erase_if(m_Sounds, [](const auto &sound) { return sound.second.use_count() == 1; });
}

std::shared_ptr<const DSPMem> DSPCache::Load(int32_t id)
{
	const SoundInfo &sound = gSoundInfo[static_cast<size_t>(id)];
	// -1 marks a sound without samples, which is no fault.
	if (sound.m_nWaveBank == -1)
		return nullptr;
	const Bank &bank = m_Banks[static_cast<size_t>(sound.m_nWaveBank)];
	if (bank.entries.empty())
		return nullptr; // said when the bank was opened

	std::vector<uint8_t> bytes;
	DSPDecoder decoder;
	std::string fault = ReadEntry(bank, sound.m_nWaveIndex, bytes);
	// The header is looked at only after the bytes have been read in full.
	if (fault.empty())
		fault = decoder.Open(bytes.data(), bytes.size());
	if (!fault.empty())
	{
		Complain(bank.name + ".wwb: \"" + sound.m_sName + "\" is silent", fault);
		return nullptr;
	}

	const DSPHeader &header = decoder.GetHeader();
	// Must follow Open, whose sample count is already cut to the end of the loop; Decode writes no
	// more samples than that.
	auto memory = std::make_shared<DSPMem>(std::vector<int16_t>(header.sampleCount), header.sampleRate, header.loops,
	                                       header.loopStart);
	decoder.Decode(bytes.data() + DSP_HEADER_SIZE, bytes.size() - DSP_HEADER_SIZE, memory->samples.data());
	return memory;
}

std::string DSPCache::ReadEntry(const Bank &bank, int32_t index, std::vector<uint8_t> &bytes)
{
	if (index < 0 || static_cast<size_t>(index) >= bank.entries.size())
		return "the bank has no entry " + std::to_string(index);
	const Entry &entry = bank.entries[static_cast<size_t>(index)];
	// Added in 64 bits: an offset of 0xFFFFFFF0 and a size of 0x20 would wrap to 0x10 in 32 and
	// pass.
	if (uint64_t{entry.offset} + entry.size > bank.file->Size())
		return "it lies behind the end of the bank";
	bytes.resize(entry.size);
	bank.file->SetPosition(entry.offset);
	return bank.file->Read(bytes.data(), 1, entry.size) == entry.size ? "" : "it cannot be read";
}
