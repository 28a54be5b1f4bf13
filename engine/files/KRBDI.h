#pragma once

#include "engine/files/KRTOC.h"

#include <functional>

class KRFile;
class KRURLIndex;

// Many small assets of one level packed into one file ("bdi"). Registered, they are found through the asset manager and
// load from memory; the level can keep its meshes and materials loaded for as long as it lasts.
//
// In the file: a name (KRString), the contents, the size of all data, its size packed with zlib (0 when it is not), the
// data.
class KRBDI
{
public:
	explicit KRBDI(KRFile *file);
	KRBDI(const KRBDI &) = delete;
	KRBDI &operator=(const KRBDI &) = delete;
	~KRBDI(); // its assets are no longer found; those already acquired stay valid

	[[nodiscard]] bool Read(KRFile *file); // a damaged index is empty
	bool Register(int32_t priority);       // false when there is nothing to register
	uint32_t GetNumRecords() const { return static_cast<uint32_t>(m_Contents.m_Records.size()); }

	// Loads the mesh or material of a record and keeps it; false past the last record.
	bool BinaryDataShareRecord(uint32_t record);
	static void BinaryDataReleaseAllShares();

	// Loads a resource by its name, counts one use, and returns what gives it back; nothing when it cannot be loaded.
	// The managers of meshes and materials put theirs in at program start, for "msb" and "mtb".
	using Keeper = std::function<void()> (*)(const char *name);
	static bool AddKeeper(const char *kind, Keeper keeper);

private:
	void Unregister();

	std::string m_sName;
	KRTOC m_Contents;
	std::vector<char> m_Data;
	KRURLIndex *m_pLibrary = nullptr; // while registered
};
