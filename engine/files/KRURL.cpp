/*
 * Keeps ordered lists of locators and turns a found one into something that can be opened. A loose
 * file is listed by its bare name, and Define adds folder and extension at look-up; memory blocks
 * and ranges are copied as they stand. A range comes out of Read without its file, so MapToFile
 * has to follow before its bytes can be reached. Append, Clear, Remove and the destructor raise
 * one counter that all lists share.
 */
#include "engine/files/KRURL.h"

#include "engine/files/KRFile.h"
#include "engine/files/KRTypedIO.h"
#include "engine/foundation/KRText.h"

#include <cstring>
#include <utility>

uint32_t KRURLList::s_nChanges = 1; // 0 means that nothing was seen yet

namespace
{
// False when it is cut, or of no known type.
bool ReadElement(KRFile *file, KRURL *element)
{
	ReadKRFileType(file, &element->type);
	if (!ReadKRString(file, &element->name) || ReadUInt32(file, &element->size) == 0)
		return false;
	switch (element->type)
	{
	case KRFILE_STREAM:
		return true;
	case KRFILE_MEMORY:
		// The size comes from the file, so it is held against the bytes that are left before
		// memory is claimed for it.
		if (element->size > file->RemainingSize())
			return false;
		element->block = std::make_shared<char[]>(element->size);
		// Points into the shared block, so a copy of the element keeps these bytes alive as well.
		element->data = element->block.get();
		return ReadBuffer(file, element->block.get(), element->size) == element->size;
	case KRFILE_RANGE:
		return ReadUInt32(file, &element->offset) != 0;
	default:
		return false;
	}
}
} // namespace

KRURL::KRURL(const char *path) : type(KRFILE_STREAM), name(path ? path : "") {}

KRURL::KRURL(const char *elementName, const void *bytes, uint32_t count, const KRTOCRecord *contents)
    : type(KRFILE_MEMORY), name(elementName ? elementName : ""), data(bytes), size(count), record(contents)
{
}

bool KRURL::Define(const KRURL &source, const char *prefix, const char *extension)
{
	if (source.type == KRFILE_STREAM)
	{
		if (!prefix || !extension)
			return false;
		std::string path; // put together in one piece: every look-up of an asset comes through here
		path.reserve(std::strlen(prefix) + source.name.size() + std::strlen(extension) + 1);
		// Built before this object is reset, so a source that is this very object still has its
		// name. "tex/", "wall" and "wtx" give "tex/wall.wtx".
		path.append(prefix).append(source.name).append(1, '.').append(extension);
		*this = {};
		type = KRFILE_STREAM;
		name = std::move(path);
		return true;
	}
	if (source.type != KRFILE_MEMORY && source.type != KRFILE_RANGE)
		return false;
	*this = source;
	return true;
}

bool KRURL::MapToFile(KRFile *open)
{
	if (type != KRFILE_RANGE)
		return false;
	file = open;
	return true;
}

void KRURLList::Append(const KRURL &locator)
{
	m_Elements.push_back(locator);
	NoteChange();
}

bool KRURLList::AppendStreamUnique(const char *name, bool ignoreCase)
{
	if (Find(name, KRFILE_STREAM, ignoreCase) >= 0)
		return false;
	Append(KRURL(name));
	return true;
}

void KRURLList::Clear()
{
	m_Elements.clear();
	NoteChange();
}

void KRURLList::Remove(int32_t index)
{
	// The index must be that of an element: the -1 of a Find without a result must not get here.
	m_Elements.erase(m_Elements.begin() + index);
	NoteChange();
}

int32_t KRURLList::Find(const char *name, KRFileType type, bool ignoreCase) const
{
	for (size_t i = 0; i < m_Elements.size(); ++i)
	{
		if ((type == KRFILE_ANY || m_Elements[i].type == type) &&
		    StringCompare(m_Elements[i].name.c_str(), name, ignoreCase) == 0)
			return static_cast<int32_t>(i);
	}
	return -1;
}

const KRURL *KRURLList::Search(const char *name, KRFileType type, bool ignoreCase) const
{
	// The pointer leads into the vector, so a later Append, Remove, Clear or Read can leave it
	// dangling.
	const int32_t index = Find(name, type, ignoreCase);
	return index >= 0 ? &m_Elements[index] : nullptr;
}

void KRURLList::MapToFile(KRFile *file)
{
	for (KRURL &element : m_Elements)
		element.MapToFile(file);
}

bool KRURLList::Read(KRFile *file)
{
	Clear();
	uint32_t count;
	if (!ReadCount(file, &count, 12))
		return false;
	for (uint32_t i = 0; i < count; ++i)
	{
		KRURL element;
		if (!ReadElement(file, &element))
		{
			Clear();
			return false;
		}
		// Clear has counted the change already, so this goes past Append.
		m_Elements.push_back(element);
	}
	return true;
}

bool KRURLList::Write(KRFile *file) const
{
	const uint32_t count = static_cast<uint32_t>(m_Elements.size());
	// After the first failure the && keeps the later writes from running. The order of the fields
	// must stay that of ReadElement.
	bool written = WriteUInt32(file, &count) != 0;
	for (const KRURL &element : m_Elements)
	{
		written = written && WriteKRFileType(file, &element.type) != 0 && WriteKRString(file, element.name) &&
		          WriteUInt32(file, &element.size) != 0;
		if (element.type == KRFILE_MEMORY)
			written = written && WriteBuffer(file, element.data, element.size) == element.size;
		else if (element.type == KRFILE_RANGE)
			written = written && WriteUInt32(file, &element.offset) != 0;
	}
	return written;
}
