#pragma once

#include "engine/files/KRBaseFile.h"

#include <vector>

class KRFile;
struct KRTOCRecord;

// Bytes that are only read and whose number is known. At its end such a file is no longer valid: it then answers every
// question with 0 or -1 and the error 1.
class KRRangeFile : public KRBaseFile
{
public:
	using KRBaseFile::KRBaseFile;

	bool Close() override;
	bool IsValid() const override { return m_nPosition < m_nSize; }
	uint32_t Tell() override;
	uint32_t Size() override;
	bool Seek(int32_t offset, int32_t origin) override;
	uint32_t Read(void *destination, uint32_t size) override;

protected:
	virtual uint32_t Fetch(void *destination, uint32_t size) = 0; // from the position, never past the end

	uint32_t m_nSize = 0;
	uint32_t m_nPosition = 0;
};

// A block of memory. It stays its owner's; a packed one is unpacked into a block of the file's own.
class KRMemoryFile : public KRRangeFile
{
public:
	KRMemoryFile(const void *data, uint32_t size, const char *name, const KRTOCRecord *record);

	KRFileType GetType() const override { return KRFILE_MEMORY; }

private:
	uint32_t Fetch(void *destination, uint32_t size) override;

	const char *m_pData;
	std::vector<char> m_Unpacked;
};

// A window of another file. All windows of a file share its position, so each takes it along before it reads.
class KRSubFile : public KRRangeFile
{
public:
	KRSubFile(KRFile *parent, uint32_t start, uint32_t size, const char *name);

	bool IsValid() const override;
	KRFileType GetType() const override { return KRFILE_RANGE; }

private:
	uint32_t Fetch(void *destination, uint32_t size) override;

	KRFile *m_pParent;
	uint32_t m_nStart;
};
