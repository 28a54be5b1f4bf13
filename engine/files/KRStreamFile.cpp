/*
 * Serves one path from the disc or from flash memory, and keeps the position and size itself. The
 * constructor settles the medium, and the other methods choose their calls by it; after a failed
 * opening it stays CLOSED, and Read and Write then move nothing.
 */
#include "engine/files/KRStreamFile.h"

#include "platform/wii/ErrorScreens.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

namespace
{
constexpr int32_t SEEK_FAILED = 0x9A2112;
}

KRStreamFile::KRStreamFile(const char *path, const char *mode) : KRBaseFile(path)
{
	const bool appends = std::strchr(mode, 'a') != nullptr;
	const bool writes = appends || std::strchr(mode, 'w');
	// For reading, the disc comes first: a file there hides one of the same path in the save
	// folder.
	if (!writes && DVDOpen(path, &m_Disc))
	{
		m_nMedium = DISC;
		m_nSize = m_Disc.length;
		return;
	}

	const int32_t result = writes ? NANDOpenForReplacement(path, &m_Flash, appends) : NANDOpen(path, &m_Flash);
	if (NANDCheckResult(result) != 0)
		return;
	if (NANDCheckResult(NANDGetLength(&m_Flash, &m_nSize)) != 0)
	{
		NANDClose(&m_Flash); // it would pass for an empty file
		return;
	}
	m_nMedium = writes ? FLASH_WRITE : FLASH_READ;
	m_nPosition = appends ? m_nSize : 0;
}

KRStreamFile::~KRStreamFile()
{
	// After an explicit Close the medium is already CLOSED, so the file is not closed twice.
	Close();
}

bool KRStreamFile::Close()
{
	if (m_nMedium == CLOSED)
		return Fail();

	if (m_nMedium == DISC)
		m_nError = DVDClose(&m_Disc) ? 0 : -1;
	else
		m_nError = NANDCheckResult(NANDClose(&m_Flash));
	m_nMedium = CLOSED;
	m_nPosition = m_nSize = 0;
	return m_nError == 0;
}

bool KRStreamFile::Seek(int32_t offset, int32_t origin)
{
	// In 64 bits a step before the start shows as a negative number instead of wrapping: position
	// 10 and offset -20 give -10, which is refused.
	const int64_t base = origin == SEEK_CUR ? m_nPosition : origin == SEEK_END ? m_nSize : 0;
	const int64_t target = base + offset;
	if (m_nMedium == CLOSED || target < 0 || target > UINT32_MAX)
		return Fail(SEEK_FAILED);
	// The disc needs no seek, since Read hands it the position each time.
	if (m_nMedium != DISC && NANDCheckResult(NANDSeek(&m_Flash, static_cast<int32_t>(target), SEEK_SET)) < 0)
		return Fail(SEEK_FAILED);
	m_nPosition = static_cast<uint32_t>(target);
	m_nError = 0;
	return true;
}

uint32_t KRStreamFile::Read(void *destination, uint32_t size)
{
	if (m_nMedium != DISC && m_nMedium != FLASH_READ)
		return 0;
	// With 100 bytes and position 90, a request for 32 becomes 10. Seek may go behind the end,
	// where the subtraction would wrap, so that case gives 0.
	size = std::min(size, m_nPosition < m_nSize ? m_nSize - m_nPosition : 0);
	const int32_t got = m_nMedium == DISC ? DVDReadOrWait(&m_Disc, destination, size, m_nPosition)
	                                      : NANDCheckResult(NANDRead(&m_Flash, destination, size), m_sName.c_str());
	if (got < 0)
		return Fail();
	m_nPosition += static_cast<uint32_t>(got);
	return static_cast<uint32_t>(got);
}

uint32_t KRStreamFile::Write(const void *source, uint32_t size)
{
	if (m_nMedium != FLASH_WRITE)
		return 0;
	if (NANDCheckResult(NANDWrite(&m_Flash, source, size), m_sName.c_str()) < 0)
		return Fail();
	m_nPosition += size;
	// Overwriting earlier bytes must not shrink the file.
	m_nSize = std::max(m_nSize, m_nPosition);
	return size;
}

bool KRStreamFile::Flush()
{
	m_nError = 0;
	return m_nMedium != CLOSED;
}
