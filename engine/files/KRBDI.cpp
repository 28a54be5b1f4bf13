/*
 * Reads a named block of records, packed or plain, into memory and offers it to the asset manager
 * as a library. Read must succeed before Register, and the library's locators are given addresses
 * inside m_Data, so Unregister comes before that data changes or goes. Apart from this, keepers
 * chosen by kind can hold on to single records until all shares are released together.
 */
#include "engine/files/KRBDI.h"

#include "engine/files/KRAssetManager.h"
#include "engine/files/KRFile.h"
#include "engine/files/KRTypedIO.h"
#include "engine/files/KRURLIndex.h"
#include "engine/foundation/KRText.h"

#include <map>
#include <utility>

namespace
{
std::map<std::string, KRBDI::Keeper> &GetKeepers()
{
	// Made on first use, so AddKeeper works even while other globals are still being set up.
	static std::map<std::string, KRBDI::Keeper> keepers;
	return keepers;
}

std::vector<std::function<void()>> s_Shares; // each gives one use back
} // namespace

KRBDI::KRBDI(KRFile *file)
{
	if (!Read(file))
		RefuseFile(file, "a damaged data index");
}

KRBDI::~KRBDI()
{
	Unregister();
}

void KRBDI::Unregister()
{
	if (!m_pLibrary)
		return;
	// The manager may be gone already; its destructor then gave back its own reference.
	if (gAssetManager)
		gAssetManager->RemoveInputLibrary(m_pLibrary);
	m_pLibrary->Release();
	m_pLibrary = nullptr;
}

bool KRBDI::Read(KRFile *file)
{
	Unregister();
	m_Contents.m_Records.clear();
	m_Data.clear();

	KRTOC contents;
	uint32_t size, packedSize;
	if (!ReadKRString(file, &m_sName) || !contents.Read(file) || ReadUInt32(file, &size) == 0 ||
	    ReadUInt32(file, &packedSize) == 0)
		return false;
	for (const KRTOCRecord &record : contents.m_Records)
	{
		// Added in 64 bits: offset 0xFFFFFFF0 with size 0x20 would otherwise wrap to 0x10 and
		// pass.
		if (uint64_t(record.offset) + record.size > size)
			return false;
	}

	// A packed size of 0 means plain data. Either size is held against the rest of the file before
	// memory is taken for it.
	const uint32_t storedSize = packedSize ? packedSize : size;
	if (storedSize > file->RemainingSize())
		return false;
	std::vector<char> stored(storedSize);
	ReadBuffer(file, stored.data(), storedSize);
	if (packedSize && !Unpack(stored.data(), packedSize, size, &m_Data))
		return false;
	if (!packedSize)
		m_Data.swap(stored);
	m_Contents.m_Records.swap(contents.m_Records);
	return true;
}

bool KRBDI::Register(int32_t priority)
{
	if (m_Data.empty() || m_pLibrary)
		return false;
	m_pLibrary = new KRURLIndex(m_sName.c_str());
	for (const KRTOCRecord &record : m_Contents.m_Records)
	{
		// "models/rock.wtx" gives the kind "wtx" and the name "rock".
		const std::string kind = ExtractFileExtension(record.name.c_str());
		const std::string name = RemoveFileExtension(RemoveFilePath(record.name.c_str()).c_str());
		const KRURL locator(name.c_str(), m_Data.data() + record.offset, record.size, &record);
		m_pLibrary->ProvideVolume(kind.c_str(), nullptr)->AddURL(&locator);
	}
	return gAssetManager->AddInputLibrary(m_pLibrary, priority);
}

bool KRBDI::BinaryDataShareRecord(uint32_t index)
{
	if (index >= GetNumRecords())
		return false;
	const std::string &file = m_Contents.m_Records[index].name;
	const std::string name = RemoveFileExtension(file.c_str());
	const std::string shortName = RemoveFilePath(name.c_str());
	if (shortName.size() > 3 && StringCompare(shortName.c_str() + shortName.size() - 3, "_FF", true) == 0)
		return true; // for another renderer

	// Only the first three letters of the extension count, so a keeper's kind must not be longer.
	// Without a keeper nothing is kept, and that is no failure.
	const auto keeper = GetKeepers().find(ExtractFileExtension(file.c_str()).substr(0, 3));
	std::function<void()> share = keeper != GetKeepers().end() ? keeper->second(name.c_str()) : nullptr;
	if (share)
		s_Shares.push_back(std::move(share));
	return true;
}

void KRBDI::BinaryDataReleaseAllShares()
{
	for (const std::function<void()> &giveBack : s_Shares)
		giveBack();
	s_Shares.clear();
}

bool KRBDI::AddKeeper(const char *kind, Keeper keeper)
{
	GetKeepers()[kind] = keeper;
	return true;
}
