/*
 * Reads spans of known length, from memory or through a parent file. The base class keeps size and
 * position and clips each read; Fetch of the derived class brings the bytes. Reaching the end
 * makes a file invalid, but Seek does not ask for validity and can bring it back.
 */
#include "engine/files/KRRangeFile.h"

#include "engine/files/KRFile.h"
#include "engine/files/KRTOC.h"

#include <algorithm>
#include <cstdio>

bool KRRangeFile::Close()
{
	m_nSize = m_nPosition = 0;
	return m_nError == 0;
}

uint32_t KRRangeFile::Tell()
{
	if (IsValid())
		return m_nPosition;
	Fail(1);
	return UINT32_MAX;
}

uint32_t KRRangeFile::Size()
{
	return IsValid() ? m_nSize : Fail(1);
}

bool KRRangeFile::Seek(int32_t offset, int32_t origin)
{
	// Reckoned in 64 bits so that nothing wraps. At position 4 of 10, an offset of -6 gives -2:
	// the position becomes 0 and the call fails. A target of exactly 10 fails too, with the
	// position left at the end.
	const int64_t base = origin == SEEK_CUR ? m_nPosition : origin == SEEK_END ? m_nSize : 0;
	const int64_t target = base + offset;
	m_nPosition = static_cast<uint32_t>(std::clamp<int64_t>(target, 0, m_nSize));
	const bool inside = target >= 0 && target < m_nSize;
	m_nError = inside ? 0 : -1;
	return inside;
}

uint32_t KRRangeFile::Read(void *destination, uint32_t size)
{
	if (!IsValid())
		return Fail(1);
	const uint32_t got = Fetch(destination, std::min(size, m_nSize - m_nPosition));
	m_nPosition += got;
	return got;
}

KRMemoryFile::KRMemoryFile(const void *data, uint32_t size, const char *name, const KRTOCRecord *record)
    : KRRangeFile(name), m_pData(static_cast<const char *>(data))
{
	if (!data)
		return;
	m_nSize = size;
	if (record && record->packing & KRTOCRecord::PACKED)
	{
		const bool unpacked = Unpack(data, size, record->packing & KRTOCRecord::SIZE, &m_Unpacked);
		m_pData = m_Unpacked.data();
		m_nSize = unpacked ? static_cast<uint32_t>(m_Unpacked.size()) : 0;
	}
}

uint32_t KRMemoryFile::Fetch(void *destination, uint32_t size)
{
	std::copy_n(m_pData + m_nPosition, size, static_cast<char *>(destination));
	return size;
}

KRSubFile::KRSubFile(KRFile *parent, uint32_t start, uint32_t size, const char *name)
    : KRRangeFile(name), m_pParent(parent), m_nStart(start)
{
	// A window that reaches past the parent's end comes from a damaged library.
	if (parent && uint64_t(start) + size <= parent->Size())
		m_nSize = size;
}

bool KRSubFile::IsValid() const
{
	// The size is tested first: with a null parent it is 0, and m_pParent is not touched.
	return KRRangeFile::IsValid() && m_pParent->IsValid();
}

uint32_t KRSubFile::Fetch(void *destination, uint32_t size)
{
	const uint32_t place = m_nStart + m_nPosition;
	// Another window may have moved the parent since the last read; when it already stands right,
	// no seek is needed.
	if (m_pParent->Tell() != place && !m_pParent->SetPosition(place))
		return Fail(1);
	const uint32_t got = m_pParent->Read(destination, 1, size);
	m_nError = got < size;
	return got;
}
