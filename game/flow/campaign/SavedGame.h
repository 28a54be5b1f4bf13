#pragma once

#include "engine/foundation/KRTime.h"
#include "game/flow/campaign/CampaignState.h"
#include "game/flow/campaign/Platoon.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

class KRFile;

// A saved game is a row of chunks: its version, the campaign as it is, the statistics of all levels, a snapshot of the
// map's start and one of the last checkpoint. A snapshot is a chunk of the campaign's values at that moment and a chunk
// for each object that keeps state. A game that was saved at a level's report has no snapshots. Zeros fill the file.

constexpr uint32_t CHUNK_SCENE_OBJECT = 0x230008;
constexpr uint32_t CHUNK_CHECKPOINT_OBJECT = 0x230009;
constexpr uint32_t SAVED_GAME_SIZE = 330720; // at least

// What a profile's slot holds
enum class SaveStatus
{
	Empty,
	Good,
	HardDead, // a hardcore game whose player has died
	Damaged,
	Unreadable // now: the disk fails, and may read it at another try
};

// The campaign at one moment
struct CampaignMoment
{
	CampaignState state;
	PlatoonSaveData roster;
};

struct SaveHeader
{
	std::string date;
	bool afterAction = false;
	CampaignMoment campaign;
};

struct MapSnapshot
{
	struct Object
	{
		std::string name; // of its handler
		std::string bytes;
	};

	CampaignMoment campaign;
	std::vector<Object> objects;
	std::string bytes; // all of it, as it lies in the file
};

struct SavedGame
{
	// Reads and checks the whole file, so that nothing of a damaged one reaches the game. The roster gives the names.
	SavedGame(const std::string &fileName, const std::optional<std::string> &contents, const PlatoonSaveData &roster);

	SaveStatus status = SaveStatus::Damaged; // the rest counts only for a good one
	SaveHeader header;
	StatsStore store;
	std::optional<MapSnapshot> mapStart;
	std::optional<MapSnapshot> checkpoint;
	std::string bytes; // all of it, as it lies in the file
};

// Writing, in the order of the file
void WriteSaveHeader(KRFile &file, bool hardDead, SaveHeader header);
void WriteStatsToFile(KRFile &file, StatsStore &store);
void WriteSnapshotHead(KRFile &file, bool ofMapStart, KRAbsoluteTime now, CampaignMoment campaign);
void FillSavedGame(KRFile &file);
