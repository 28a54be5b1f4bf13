#pragma once

#include "engine/foundation/KRTime.h"

#include <cstdint>

class KRFile;

// Where objects write their state when a checkpoint is taken and read it from afterwards. The campaign opens and
// closes the files; while there is none, nothing is written or read.
struct SnapshotStream
{
	KRFile *pWriting = nullptr;
	KRFile *pReading = nullptr;
	uint32_t nObjectChunk = 0x230008; // 0x230009 inside a saved game
	KRAbsoluteTime tTaken;            // of the snapshot that was read last: what began later is taken back
	uint32_t nCheckpoint = 0;         // the one that the player is on his way to
};

inline SnapshotStream gSnapshot;
