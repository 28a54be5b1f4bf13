/*
 * Steps through a file's chunks, brackets new ones, and matches one loaded chunk or text key
 * against a class's list. ChunkReader copies the contents of each chunk into memory and opens
 * m_Chunk on that copy, so the next call to Next() replaces what GetFile() reads. Chunks passes
 * the fields to its Record, and Meet() and Check() stand before and after that when it isn't
 * saving.
 */
#include "engine/files/Chunks.h"

#include "engine/files/KRTypedIO.h"
#include "engine/foundation/Complaint.h"

#include <algorithm>
#include <cassert>
#include <cstdio>

namespace
{
constexpr uint32_t HEAD_SIZE = 8;

std::string GetName(const KRFile &file)
{
	return file.GetFileName() ? file.GetFileName() : "a closed file";
}

void ComplainOfChunk(const std::string &file, uint32_t number, const char *fault)
{
	char reason[64];
	std::snprintf(reason, sizeof(reason), "chunk 0x%X %s", number, fault);
	Complain(file, reason);
}
} // namespace

ChunkWriter::ChunkWriter(KRFile &file, uint32_t number) : m_File(file), m_nStart(BeginBinaryChunk(&file, number)) {}

ChunkWriter::~ChunkWriter()
{
	EndBinaryChunk(&m_File, m_nStart);
}

ChunkReader::ChunkReader(KRFile &file, uint32_t size)
    : m_File(file), m_sFileName(GetName(file)), m_nLeft(std::min(size, file.RemainingSize()))
{
}

bool ChunkReader::Next()
{
	if (m_nLeft == 0)
		return false;
	uint32_t head[2] = {};
	if (m_nLeft < HEAD_SIZE || ReadUInt32(&m_File, head, 2) != HEAD_SIZE)
	{
		m_nLeft = 0;
		m_bWhole = Complain(m_sFileName, "ends within the head of a chunk");
		return false;
	}
	m_nLeft -= HEAD_SIZE;
	m_nNumber = head[0];

	// A head that claims 100 bytes with 40 left gets 40, and fewer if the read falls short.
	// m_nLeft then becomes 0, so the following call ends the loop with m_bWhole still false.
	m_Contents.resize(std::min(head[1], m_nLeft));
	m_Contents.resize(m_File.Read(m_Contents.data(), 1, GetSize()));
	m_bWhole = GetSize() == head[1];
	m_nLeft = m_bWhole ? m_nLeft - GetSize() : 0;
	if (!m_bWhole)
		ComplainOfChunk(m_sFileName, m_nNumber, "is cut off");
	m_Chunk.Open(m_Contents.empty() ? "" : m_Contents.data(), GetSize(), "rb", m_sFileName.c_str());
	return true;
}

Chunks Chunks::Saving(KRFile &file)
{
	return Chunks(Record::Saving(file));
}

Chunks Chunks::Loading(KRFile &file, uint32_t number)
{
	Chunks chunks(Record::Loading(file));
	chunks.m_nNumber = number;
	return chunks;
}

Chunks Chunks::Setting(std::string_view key, std::string_view values)
{
	Chunks chunks(Record::FromText(values));
	chunks.m_Key = key;
	return chunks;
}

bool Chunks::Meet(ChunkName name)
{
	// A record with a file goes by number, one made from text by key; NO_CHUNK and an empty key
	// match nothing.
	const bool isMeant =
	    m_Record.GetFile() ? name.number != NO_CHUNK && name.number == m_nNumber : !m_Key.empty() && m_Key == name.key;
	assert(!isMeant || !m_bListed); // two chunks of a class, or of it and its base, share a number or a key
	m_bListed |= isMeant;
	return isMeant;
}

bool Chunks::Check()
{
	// More values than the list has fields count as a failure.
	if (m_Record.HasTextLeft())
		m_Record.Fail();
	if (m_Record.HasFailed() && m_Record.GetFile())
		ComplainOfChunk(GetName(*m_Record.GetFile()), m_nNumber, "is damaged");
	return !m_Record.HasFailed();
}
