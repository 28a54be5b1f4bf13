/*
 * Keeps a position within the string, so that a write overwrites what stands there and extends the
 * string past its end.
 */
#include "engine/files/KRStringFile.h"

#include <algorithm>
#include <cstdio>

bool KRStringFile::Seek(int32_t offset, int32_t origin)
{
	const int64_t base = origin == SEEK_CUR ? m_nPosition : origin == SEEK_END ? Size() : 0;
	const int64_t target = base + offset;
	if (target < 0 || target > Size())
		return Fail();
	m_nPosition = static_cast<uint32_t>(target);
	return true;
}

uint32_t KRStringFile::Write(const void *source, uint32_t size)
{
	// With 10 bytes and position 8, writing 5 replaces 2 and leaves 13.
	m_Bytes.replace(m_nPosition, std::min(size, Size() - m_nPosition), static_cast<const char *>(source), size);
	m_nPosition += size;
	return size;
}
