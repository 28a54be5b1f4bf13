#pragma once

#include "engine/files/KRBaseFile.h"
#include "platform/console/dvd.h"
#include "platform/console/nand.h"

// A file with a path: read from the disc or from the save folder, or written to the save folder.
class KRStreamFile : public KRBaseFile
{
public:
	KRStreamFile(const char *path, const char *mode);
	~KRStreamFile() override;

	bool Close() override;
	bool IsValid() const override { return m_nMedium != CLOSED; }
	KRFileType GetType() const override { return KRFILE_STREAM; }
	uint32_t Tell() override { return IsValid() ? m_nPosition : UINT32_MAX; }
	uint32_t Size() override { return m_nSize; }
	bool Seek(int32_t offset, int32_t origin) override;
	uint32_t Read(void *destination, uint32_t size) override;
	uint32_t Write(const void *source, uint32_t size) override;
	bool Flush() override; // nothing is safe before Close

private:
	enum
	{
		CLOSED,
		DISC,
		FLASH_READ,
		FLASH_WRITE
	} m_nMedium = CLOSED;
	DVDFileInfo m_Disc;
	NANDFileInfo m_Flash;
	uint32_t m_nPosition = 0;
	uint32_t m_nSize = 0;
};
