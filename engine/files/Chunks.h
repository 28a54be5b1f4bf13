#pragma once

#include "engine/files/KRFile.h"
#include "engine/files/Record.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Levels and saves are nested chunks: a 32-bit number, the size of what follows, the contents.

// Writes the head of a chunk, and its size when it goes out of scope.
class ChunkWriter
{
public:
	ChunkWriter(KRFile &file, uint32_t number);
	ChunkWriter(const ChunkWriter &) = delete;
	ChunkWriter &operator=(const ChunkWriter &) = delete;
	~ChunkWriter();

private:
	KRFile &m_File;
	uint32_t m_nStart;
};

// The one loop over chunks. Each is handed out as a file of its own, so that nobody reads past its end and the next
// is found whatever was read:
//
//     for (ChunkReader chunk(file); chunk.Next();)
//         LoadScenarioChunk(&chunk.GetFile(), chunk.GetNumber(), chunk.GetSize());
//
// A chunk that claims more than there is costs a complaint and is handed out as far as it goes, for the chunks inside
// it may be whole.
class ChunkReader
{
public:
	explicit ChunkReader(KRFile &file, uint32_t size = UINT32_MAX); // so many bytes from the position on, or the rest

	bool Next();
	uint32_t GetNumber() const { return m_nNumber; }
	uint32_t GetSize() const { return static_cast<uint32_t>(m_Contents.size()); }
	KRFile &GetFile() { return m_Chunk; }
	bool IsWhole() const { return m_bWhole; } // this chunk; behind the last one, all of them

private:
	KRFile &m_File;
	std::string m_sFileName;
	uint32_t m_nLeft;
	uint32_t m_nNumber = 0;
	std::vector<char> m_Contents;
	KRFile m_Chunk; // reads the contents
	bool m_bWhole = true;
};

constexpr uint32_t NO_CHUNK = 0; // for a key that only level descriptions have

// A chunk's number, and the key by which a level description sets it.
//
// The upper half of a number belongs to one class (0x3 to Node, 0x7 to TriggerNode), and the lower half counts its
// chunks from 1. A new class takes the next upper half after those in use, which this lists:
//
//     git grep -hoE '0x[0-9A-F]+0001\b' engine game | sort -u
//
// Levels are stored with these numbers, so a number never changes, and that of a chunk that is gone stays free.
struct ChunkName
{
	constexpr ChunkName(uint32_t chunk, const char *name = "") : number(chunk), key(name) {}

	uint32_t number;
	const char *key;
};

// A class lists its chunks once, behind those of its base class:
//
//     void SearchlightNode::ListChunks(Chunks &chunks)
//     {
//         BoneNode::ListChunks(chunks);
//         chunks({CHUNK_SWEEP, "sweep"}, m_fArc, m_fSpeed);
//         if (chunks({CHUNK_CONE, "cone"}, FixedText(m_sCone, 64)))
//             LoadCone();
//     }
//
// Given to that list, this object saves all chunks, loads one, or sets one from a text. Each call answers true when it
// has just filled its fields.
class Chunks
{
public:
	static Chunks Saving(KRFile &file);
	static Chunks Loading(KRFile &file, uint32_t number); // the file stands at the contents of that chunk
	static Chunks Setting(std::string_view key, std::string_view values);

	template <class... Fields>
	bool operator()(ChunkName name, Fields &&...fields)
	{
		return Custom(name, [&](Record &record) { record(fields...); });
	}

	// A chunk that is left out of the file unless the condition holds
	template <class... Fields>
	bool SavedIf(bool condition, ChunkName name, Fields &&...fields)
	{
		return (condition || !IsSaving()) && (*this)(name, fields...);
	}

	// A chunk whose contents take more than a list of fields
	template <class List>
	bool Custom(ChunkName name, List list)
	{
		if (IsSaving())
		{
			if (name.number == NO_CHUNK)
				return false;
			const ChunkWriter chunk(*m_Record.GetFile(), name.number);
			list(m_Record);
			return false;
		}
		if (!Meet(name))
			return false;
		list(m_Record);
		return Check();
	}

	bool IsSaving() const { return !m_Record.IsLoading(); }
	bool WasListed() const { return m_bListed; }            // the chunk to load, or the key to set
	bool HasFailed() const { return m_Record.HasFailed(); } // a damaged chunk has cost its complaint by then

private:
	explicit Chunks(Record record) : m_Record(record) {}
	bool Meet(ChunkName name);
	bool Check();

	Record m_Record;
	uint32_t m_nNumber = 0;
	std::string_view m_Key;
	bool m_bListed = false;
};
