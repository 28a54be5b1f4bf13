#pragma once

#include "engine/files/Chunks.h"
#include "engine/files/SnapshotStream.h"

#include <optional>

// An object's block of a snapshot. Both take a function that lists its fields to a Record, and do nothing while no
// snapshot is open.

// The header is a chunk with the object's name, by which the block finds its way back. An empty list leaves none.
template <class List>
void SaveSnapshot(std::string name, bool withHeader, List list)
{
	static constexpr uint32_t NAME_SIZE = 64;
	if (!gSnapshot.pWriting)
		return;
	KRFile &file = *gSnapshot.pWriting;
	std::optional<ChunkWriter> chunk;
	const auto writeHeader = [&]
	{
		chunk.emplace(file, gSnapshot.nObjectChunk);
		Record::Saving(file)(FixedText(name, NAME_SIZE));
	};
	Record record = withHeader ? Record::Saving(file, writeHeader) : Record::Saving(file);
	list(record);
}

// The header has been read by then.
template <class List>
void LoadSnapshot(List list)
{
	if (!gSnapshot.pReading)
		return;
	Record record = Record::Loading(*gSnapshot.pReading);
	list(record);
}
