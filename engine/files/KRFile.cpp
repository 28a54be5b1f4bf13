/*
 * Passes its calls on to one KRBaseFile, which Open picks: a stream for a path, otherwise a block
 * of memory, a string or a window of another file. Take drops one that is not valid, so a handle
 * that failed to open is simply one without m_pFile, which the methods here test for. Text and
 * character calls are built on Read and Write, which count whole items; Read also remembers a
 * shortfall for WasCut.
 */
#include "engine/files/KRFile.h"

#include "engine/files/KRRangeFile.h"
#include "engine/files/KRStreamFile.h"
#include "engine/files/KRStringFile.h"
#include "engine/files/KRURL.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

KRFile::KRFile() = default;

KRFile::KRFile(const char *path, const char *mode)
{
	Open(path, mode);
}

KRFile::KRFile(const KRURL *locator, const char *mode)
{
	Open(locator, mode);
}

KRFile::~KRFile() = default;

// A block or window of 0 bytes is not valid from the start, so opening one fails.
bool KRFile::Take(std::unique_ptr<KRBaseFile> file)
{
	m_bCut = false;
	m_pFile = std::move(file);
	if (m_pFile && !m_pFile->IsValid())
		m_pFile.reset();
	return m_pFile != nullptr;
}

bool KRFile::Open(const char *path, const char *mode)
{
	m_pFile.reset(); // it may be the same file, still waiting to be put in its place
	return path && mode && Take(std::make_unique<KRStreamFile>(path, mode));
}

bool KRFile::Open(const void *data, uint32_t size, const char *, const char *name)
{
	return Take(std::make_unique<KRMemoryFile>(data, size, name, nullptr));
}

bool KRFile::Open(std::string &bytes, const char *name)
{
	return Take(std::make_unique<KRStringFile>(bytes, name));
}

bool KRFile::Open(KRFile *parent, uint32_t offset, uint32_t size, const char *, const char *name)
{
	return Take(std::make_unique<KRSubFile>(parent, offset, size, name));
}

bool KRFile::Open(const KRURL *locator, const char *mode)
{
	m_pFile.reset();
	if (!locator)
		return false;

	const char *name = locator->name.c_str();
	switch (locator->type)
	{
	case KRFILE_STREAM:
		return Open(name, mode);
	case KRFILE_MEMORY:
		return Take(std::make_unique<KRMemoryFile>(locator->data, locator->size, name, locator->record));
	case KRFILE_RANGE:
		return Open(locator->file, locator->offset, locator->size, mode, name);
	default:
		return false;
	}
}

bool KRFile::Close()
{
	return m_pFile && m_pFile->Close();
}

uint32_t KRFile::Read(void *destination, uint32_t itemSize, uint32_t count)
{
	if (itemSize == 0)
		return 0;

	// More than 4 GiB are never there: the size only has to stay too large.
	const uint64_t size = std::min<uint64_t>(uint64_t(itemSize) * count, UINT32_MAX);
	// Only whole items count. With 10 bytes left in a block of memory, 3 items of 4 bytes ask for
	// 12, get 10 and return 2; the position still moves by 10, and the read counts as cut.
	const uint32_t items = m_pFile ? m_pFile->Read(destination, static_cast<uint32_t>(size)) / itemSize : 0;
	m_bCut = m_bCut || items < count;
	return items;
}

uint32_t KRFile::Write(const void *source, uint32_t itemSize, uint32_t count)
{
	const uint64_t size = uint64_t(itemSize) * count;
	if (!m_pFile || size > UINT32_MAX)
		return 0;
	return m_pFile->Write(source, static_cast<uint32_t>(size)) == size ? count : 0;
}

uint32_t KRFile::WriteString(const char *text)
{
	return Write(text, 1, static_cast<uint32_t>(std::strlen(text)));
}

uint32_t KRFile::Format(const char *format, ...)
{
	va_list arguments;
	va_start(arguments, format);
	const uint32_t written = FormatVA(arguments, format);
	va_end(arguments);
	return written;
}

uint32_t KRFile::FormatVA(va_list arguments, const char *format)
{
	if (!format)
		return 0;
	// Measuring uses up the arguments, so the second pass needs a copy. A format that cannot be
	// measured gives an empty text.
	va_list again;
	va_copy(again, arguments);
	std::string text(static_cast<size_t>(std::max(0, std::vsnprintf(nullptr, 0, format, arguments))), 0);
	std::vsnprintf(text.data(), text.size() + 1, format, again);
	va_end(again);
	return Write(text.data(), 1, static_cast<uint32_t>(text.size()));
}

bool KRFile::Flush()
{
	return m_pFile && m_pFile->Flush();
}

int32_t KRFile::GetChar()
{
	unsigned char character;
	// Unsigned, so that the byte 255 does not look like the end.
	return Read(&character, 1, 1) == 1 ? character : -1;
}

char *KRFile::GetString(char *buffer, uint32_t maximum)
{
	if (RemainingSize() == 0)
		return nullptr;
	uint32_t length = 0;
	// Asking for the remaining size first keeps the end from counting as a cut read. Two lines
	// "ab" and "cd" come back as "ab" with its line feed, then "cd".
	while (length < maximum && RemainingSize() > 0)
	{
		const int32_t character = GetChar();
		if (character <= 0)
		{
			// The zero byte is left unread, so the next call stops at it again and returns an
			// empty text.
			Seek(-1, SEEK_CUR);
			break;
		}
		buffer[length++] = static_cast<char>(character);
		if (character == '\n')
			break;
	}
	buffer[length] = 0;
	return buffer;
}

bool KRFile::Seek(int32_t offset, int32_t origin)
{
	return m_pFile && m_pFile->Seek(offset, origin);
}

bool KRFile::SetPosition(uint32_t position)
{
	return Seek(static_cast<int32_t>(position), SEEK_SET);
}

uint32_t KRFile::Tell() const
{
	return m_pFile ? m_pFile->Tell() : UINT32_MAX;
}

uint32_t KRFile::Size()
{
	return m_pFile ? m_pFile->Size() : 0;
}

uint32_t KRFile::RemainingSize()
{
	const uint32_t size = Size();
	const uint32_t position = Tell();
	// At the end of a block of memory Size() is 0 and Tell() is UINT32_MAX; the comparison turns
	// that into 0 instead of a wrapped difference.
	return position < size ? size - position : 0;
}

bool KRFile::EndOfFile()
{
	if (!m_pFile || RemainingSize() > 0)
		return false;
	m_pFile->m_nError = 1;
	return true;
}

int32_t KRFile::Error() const
{
	return m_pFile ? m_pFile->m_nError : 0;
}

bool KRFile::IsValid() const
{
	return m_pFile && m_pFile->IsValid();
}

KRFileType KRFile::GetType() const
{
	return m_pFile ? m_pFile->GetType() : KRFILE_ANY;
}

const char *KRFile::GetFileName() const
{
	return m_pFile ? m_pFile->m_sName.c_str() : nullptr;
}

void KRFile::SetFileName(const char *name)
{
	if (m_pFile)
		m_pFile->m_sName = name ? name : "";
}
