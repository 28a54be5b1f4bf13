/*
 * Lets code that writes to a KRBaseFile fill a string in memory; reading is refused.
 */
#pragma once

#include "engine/files/KRBaseFile.h"

// Writes into a string, which stays its owner's.
class KRStringFile : public KRBaseFile
{
public:
	// Only a reference is kept, so the string must outlive this object; what it held before is
	// lost at once.
	KRStringFile(std::string &bytes, const char *name) : KRBaseFile(name), m_Bytes(bytes) { bytes.clear(); }

	// There is nothing to release, so this only reports whether an error was noted.
	bool Close() override { return m_nError == 0; }
	bool IsValid() const override { return true; }
	KRFileType GetType() const override { return KRFILE_MEMORY; }
	uint32_t Tell() override { return m_nPosition; }
	uint32_t Size() override { return static_cast<uint32_t>(m_Bytes.size()); }
	bool Seek(int32_t offset, int32_t origin) override; // not behind the end
	uint32_t Read(void *, uint32_t) override { return Fail(); }
	uint32_t Write(const void *source, uint32_t size) override;
	bool Flush() override { return true; }

private:
	std::string &m_Bytes;
	uint32_t m_nPosition = 0;
};
