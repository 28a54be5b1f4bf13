#include "game/flow/campaign/SavedGame.h"

#include "engine/files/Chunks.h"
#include "engine/foundation/Complaint.h"
#include "game/flow/campaign/ProfileFiles.h"

#include <algorithm>

// Each layout is listed once, for saving and for loading. Blocks that the console copied from its memory are
// big-endian, single values little-endian. Whatever is used as an index, a count or a limit of a loop is checked.
namespace
{
constexpr uint32_t CHUNK_VERSION = 0x230001;
constexpr uint32_t CHUNK_HEADER = 0x230002;
constexpr uint32_t CHUNK_MAP_START = 0x230004;
constexpr uint32_t CHUNK_CHECKPOINT = 0x230005;
constexpr uint32_t CHUNK_STATS = 0x230006;
constexpr uint32_t CHUNK_HEAD_SIZE = 8;

constexpr uint32_t VERSION_ALIVE = 0xBEEF0025, VERSION_HARD_DEAD = 0xDEAD0001;
constexpr uint32_t NAME_SIZE = 32, LONG_NAME_SIZE = 64;
constexpr int64_t LARGEST_COUNT = 1000000;          // of kills, vehicles, promotions
constexpr int64_t LONGEST_LEVEL = int64_t(1) << 48; // milliseconds

// Only loading asks: what the game holds is saved as it is.
void Demand(Record &record, bool condition)
{
	if (record.IsLoading() && !condition)
		record.Fail();
}

void DemandWithin(Record &record, int64_t value, int64_t least, int64_t most)
{
	Demand(record, value >= least && value <= most);
}

// A table with room for so many records, whose count is stored somewhere behind it.
template <class Element>
class Table
{
public:
	Table(Record &record, std::vector<Element> &elements, size_t room, void (*list)(Record &, Element &))
	    : count(static_cast<uint32_t>(elements.size())), m_Record(record), m_Elements(elements)
	{
		elements.resize(room);
		for (Element &element : elements)
			list(record, element);
	}
	~Table()
	{
		Demand(m_Record, count <= m_Elements.size());
		m_Elements.resize(std::min<size_t>(count, m_Elements.size()));
	}

	uint32_t count;

private:
	Record &m_Record;
	std::vector<Element> &m_Elements;
};

// ---- The campaign's table

void ListMap(Record &record, CampaignMap &map)
{
	record.BigEndian(FixedText(map.name, NAME_SIZE), map.scoreFactor);
}

void ListLevel(Record &record, CampaignLevel &level)
{
	record(FixedText(level.name, NAME_SIZE));
	Table maps(record, level.maps, MOST_MAPS, ListMap);
	record.BigEndian(maps.count);
}

void ListMission(Record &record, CampaignMission &mission)
{
	record(FixedText(mission.name, NAME_SIZE));
	Table levels(record, mission.levels, MOST_LEVELS, ListLevel);
	record.BigEndian(levels.count, mission.airStrikes, mission.snipers);
}

void ListTable(Record &record, CampaignTable &table)
{
	Table missions(record, table.missions, MOST_MISSIONS, ListMission);
	record(missions.count);
}

// ---- Statistics

void ListGear(Record &record, CarriedGear &gear)
{
	auto &[primary, secondary] = gear.guns;
	record.BigEndian(primary.code, secondary.code, primary.rounds, secondary.rounds, gear.grenades, gear.reserve,
	                 gear.ammoHashes, gear.medKits, gear.gunRates, gear.nightVision, Padding(1), gear.lastGun,
	                 gear.slotInHand, gear.fireMode, gear.rateOfFire, FixedText(primary.name, LONG_NAME_SIZE),
	                 FixedText(secondary.name, LONG_NAME_SIZE));
	for (const CarriedGear::Gun &gun : gear.guns)
		DemandWithin(record, gun.code, 0, WEAPON_TYPES - 1);
	DemandWithin(record, gear.lastGun, CarriedGear::PRIMARY, CarriedGear::SECONDARY);
	DemandWithin(record, gear.slotInHand, CarriedGear::NOTHING, CarriedGear::SMOKE);
	DemandWithin(record, gear.fireMode, 0, std::ssize(primary.rounds) - 1);
}

void ListPlayer(Record &record, PlayerStats &player)
{
	record.BigEndian(player.carriedPsyche, player.rating, player.civiliansWounded, player.civiliansKilled,
	                 player.enemiesCaptured, player.enemiesKilled, player.hvtCaptured, player.hvtKilled,
	                 player.carriedHealth, player.medals, player.oneShotKills, player.hvtsCaptured, player.hvtsKilled,
	                 player.rounds, player.deaths, player.rank, player.rosterIndex, player.score,
	                 player.canGetPurpleHeart, player.wasHit, player.promoted, Padding(1));
	AddTarget(player.hvtsCaptured, player.hvtCaptured); // older games know no others
	AddTarget(player.hvtsKilled, player.hvtKilled);
	ListGear(record, player.gear);
	Demand(record, player.rating >= 0 && player.rating <= BEST_RATING);
	DemandWithin(record, player.hvtCaptured, NO_HVT, MOST_HVTS - 1);
	DemandWithin(record, player.hvtKilled, NO_HVT, MOST_HVTS - 1);
	DemandWithin(record, player.oneShotKills, 0, LARGEST_COUNT);
	DemandWithin(record, player.rank, RANK_PRIVATE, RANK_SERGEANT);
	DemandWithin(record, player.rosterIndex, 0, Platoon::MOST_MEMBERS - 1);
}

void ListEvent(Record &record, TimeTagEvent &event)
{
	record.BigEndian(event.time, event.kind, FixedText(event.name, TimeTagEvent::LONGEST_NAME + 1));
	DemandWithin(record, event.time, 0, LONGEST_LEVEL);
}

void ListLevelStats(Record &record, LevelStats &stats)
{
	for (PlayerStats &player : stats.players)
		ListPlayer(record, player);
	Table events(record, stats.events, LevelStats::MOST_EVENTS, ListEvent);
	record.BigEndian(stats.bucketMinutes, events.count, stats.timeBase, stats.teamRating, Padding(4));
	Demand(record, stats.bucketMinutes >= 0);
	DemandWithin(record, stats.timeBase, 0, LONGEST_LEVEL);
}

void ListStore(Record &record, StatsStore &store)
{
	for (MissionStats &mission : store)
		for (LevelStats &level : mission)
			ListLevelStats(record, level);
}

// ---- The campaign

void ListRoster(Record &record, PlatoonSaveData &roster)
{
	auto count = static_cast<uint32_t>(roster.members.size());
	record(count, roster.liveCount);
	Demand(record, count == roster.members.size()); // of another roster, nobody would have his name
	for (PlatoonMember &member : roster.members)
	{
		record(member.missionMark, member.rank, member.missionScore, member.gameScore);
		record.BigEndian(member.medals, member.dead, member.critical);
		DemandWithin(record, member.missionMark, 0, MOST_MISSIONS - 1);
		DemandWithin(record, member.rank, RANK_PRIVATE, RANK_SERGEANT);
	}
	record(roster.squad);
	DemandWithin(record, roster.liveCount, 0, count);
	for (const int32_t index : roster.squad)
		DemandWithin(record, index, PlatoonSaveData::NOBODY, int64_t(count) - 1);
}

// How the header and the snapshots both begin
void ListAchievements(Record &record, CampaignState &state)
{
	ListLevelStats(record, state.stats);
	for (MissionResult &result : state.career.missions)
		record.BigEndian(result.ratings, result.teamRating, result.memberLost, result.memberImpaired, Padding(2));
	record.BigEndian(state.career.medals);
	for (size_t index = 1; index < GAME_VARIABLES; ++index)
		record.BigEndian(state.variables[index]);
}

// And how they both end
void ListCallsAndRoster(Record &record, CampaignMoment &campaign)
{
	CampaignState &state = campaign.state;
	record(state.support.airStrikeInProgress, state.support.sniperInProgress, state.career.memberLost, Padding(1));
	ListRoster(record, campaign.roster);

	DemandWithin(record, state.progress.checkpoint, 0, MOST_CHECKPOINTS);
	DemandWithin(record, state.career.rank, RANK_PRIVATE, RANK_SERGEANT);
	for (const int32_t count : {state.counts.enemyVehicles, state.counts.enemyVehiclesDestroyed,
	                            state.career.lanceCorporalsMade, state.career.corporalsMade})
		DemandWithin(record, count, 0, LARGEST_COUNT);
}

void ListHeader(Record &record, SaveHeader &header)
{
	auto &[table, progress, stats, counts, career, support, variables, hardcore, friendlyFire] = header.campaign.state;
	CampaignPosition &position = progress.position;
	record(FixedText(header.date, NAME_SIZE), variables[0], position.mission, position.level, position.map,
	       header.afterAction, progress.checkpoint);
	ListAchievements(record, header.campaign.state);
	record(career.missionScore, career.gameScore, career.rank);
	record.BigEndian(career.lanceCorporalsMade, career.corporalsMade, career.ratings);
	record(career.teamRating, progress.mapScoreFactor);
	ListTable(record, table);
	record.BigEndian(counts.enemyRounds);
	record(support.airStrikesLeft, support.snipersLeft, career.hvtsEliminated);
	record(hardcore, Padding(1), progress.mapTransition, friendlyFire, progress.squadChanged, progress.levelFinished);
	record(progress.lastFinishedLevel, progress.furthestMission);
	record(career.demolitions, career.salvage, counts.enemyVehicles, counts.enemyVehiclesDestroyed);
	ListCallsAndRoster(record, header.campaign);

	Demand(record, IsDifficulty(variables[0]) && table.HasMap(position));
	DemandWithin(record, progress.lastFinishedLevel, -1, MOST_LEVELS - 1);
	DemandWithin(record, progress.furthestMission, 0, MOST_MISSIONS);
}

// What can change within a map; the rest of the campaign is the header's.
void ListSnapshotHead(Record &record, KRAbsoluteTime taken, CampaignMoment &campaign)
{
	CampaignState &state = campaign.state;
	LevelCounts &counts = state.counts;
	Career &career = state.career;
	SupportCalls &support = state.support;
	record.BigEndian(taken);
	ListAchievements(record, state);
	record.BigEndian(counts.enemyRounds);
	record(support.airStrikesLeft, Padding(4), state.progress.checkpoint, counts.civiliansSpawned,
	       state.progress.mapScoreFactor, counts.civiliansKilledByPlayer, support.medKitsLeft);
	record(career.missionScore, career.gameScore, career.rank);
	record(career.demolitions, career.salvage, counts.enemyVehicles, counts.enemyVehiclesDestroyed);
	record(support.snipersLeft, career.hvtsEliminated, counts.civilianKilled, counts.playerHit, Padding(1));
	ListCallsAndRoster(record, campaign);
}

// ---- Reading

// Goes through the chunks in the order in which they must stand.
class SaveReader
{
public:
	SaveReader(const std::string &fileName, const std::string &bytes)
	    : m_Bytes(bytes), m_nFilling(bytes.find_last_not_of('\0') + 1), m_Chunks(Open(fileName))
	{
		Next();
	}

	bool IsAt(uint32_t number) const { return m_bAtChunk && m_Chunks.GetNumber() == number; }
	bool IsAtEnd() const { return m_nPlace >= m_nFilling; }

	// False unless the chunk is there and holds exactly what is listed.
	template <class List>
	bool Read(uint32_t number, List list)
	{
		if (!IsAt(number))
			return false;
		Record record = Record::Loading(m_Chunks.GetFile());
		list(record);
		const bool fits = !record.HasFailed() && m_Chunks.GetFile().RemainingSize() == 0;
		m_nPlace += CHUNK_HEAD_SIZE + m_Chunks.GetSize();
		Next();
		return fits;
	}

	// True also when there is none.
	bool ReadSnapshot(uint32_t head, uint32_t objects, const CampaignMoment &header, std::optional<MapSnapshot> &read)
	{
		if (!IsAt(head))
			return true;
		const size_t start = m_nPlace;
		MapSnapshot &snapshot = read.emplace();
		snapshot.campaign = header;
		const auto listObject = [&](Record &record)
		{
			MapSnapshot::Object &object = snapshot.objects.emplace_back();
			record(FixedText(object.name, LONG_NAME_SIZE));
			object.bytes = ReadRestOfFile(*record.GetFile());
		};
		bool good = Read(head, [&](Record &record) { ListSnapshotHead(record, {}, snapshot.campaign); });
		while (good && IsAt(objects))
			good = Read(objects, listObject);
		snapshot.bytes = m_Bytes.substr(start, m_nPlace - start);
		return good;
	}

private:
	KRFile &Open(const std::string &fileName)
	{
		m_File.Open(m_Bytes.data(), static_cast<uint32_t>(m_Bytes.size()), "rb", fileName.c_str());
		return m_File;
	}
	void Next() { m_bAtChunk = !IsAtEnd() && m_Chunks.Next() && m_Chunks.IsWhole(); }

	const std::string &m_Bytes;
	const size_t m_nFilling; // from here on there are only zeros
	KRFile m_File;
	ChunkReader m_Chunks;
	size_t m_nPlace = 0; // of the chunk at hand
	bool m_bAtChunk = false;
};

bool ReadCampaign(SaveReader &reader, SavedGame &game)
{
	const CampaignMoment &campaign = game.header.campaign;
	if (!reader.Read(CHUNK_HEADER, [&](Record &record) { ListHeader(record, game.header); }) ||
	    !reader.Read(CHUNK_STATS, [&](Record &record) { ListStore(record, game.store); }) ||
	    !reader.ReadSnapshot(CHUNK_MAP_START, CHUNK_SCENE_OBJECT, campaign, game.mapStart) ||
	    !reader.ReadSnapshot(CHUNK_CHECKPOINT, CHUNK_CHECKPOINT_OBJECT, campaign, game.checkpoint) || !reader.IsAtEnd())
		return false;

	if (game.header.afterAction)
		return !game.mapStart && !game.checkpoint;
	const uint32_t checkpoint = campaign.state.progress.checkpoint;
	const std::optional<MapSnapshot> &latest = checkpoint > FIRST_CHECKPOINT ? game.checkpoint : game.mapStart;
	return latest && std::max(latest->campaign.state.progress.checkpoint, FIRST_CHECKPOINT) ==
	                     std::max(checkpoint, FIRST_CHECKPOINT);
}

template <class List>
void WriteChunk(KRFile &file, uint32_t number, List list)
{
	const ChunkWriter chunk(file, number);
	Record record = Record::Saving(file);
	list(record);
}
} // namespace

SavedGame::SavedGame(const std::string &fileName, const std::optional<std::string> &contents,
                     const PlatoonSaveData &roster)
{
	if (!contents)
	{
		status = SaveStatus::Unreadable;
		return;
	}
	bytes = *contents;
	header.campaign.roster = roster;
	SaveReader reader(fileName, bytes);
	if (reader.IsAtEnd())
	{
		status = SaveStatus::Empty; // a new profile's file holds nothing but zeros
		return;
	}

	uint32_t version = 0;
	const bool hasVersion = reader.Read(CHUNK_VERSION, [&](Record &record) { record(version); });
	if (hasVersion && version == VERSION_HARD_DEAD)
		status = SaveStatus::HardDead;
	else if (hasVersion && version == VERSION_ALIVE && bytes.size() >= SAVED_GAME_SIZE && ReadCampaign(reader, *this))
		status = SaveStatus::Good;
	else
		Complain(fileName, "is damaged, or was saved by another version of the game");
}

void WriteSaveHeader(KRFile &file, bool hardDead, SaveHeader header)
{
	uint32_t version = hardDead ? VERSION_HARD_DEAD : VERSION_ALIVE;
	WriteChunk(file, CHUNK_VERSION, [&](Record &record) { record(version); });
	WriteChunk(file, CHUNK_HEADER, [&](Record &record) { ListHeader(record, header); });
}

void WriteStatsToFile(KRFile &file, StatsStore &store)
{
	WriteChunk(file, CHUNK_STATS, [&](Record &record) { ListStore(record, store); });
}

void WriteSnapshotHead(KRFile &file, bool ofMapStart, KRAbsoluteTime now, CampaignMoment campaign)
{
	WriteChunk(file, ofMapStart ? CHUNK_MAP_START : CHUNK_CHECKPOINT,
	           [&](Record &record) { ListSnapshotHead(record, now, campaign); });
}

void FillSavedGame(KRFile &file)
{
	Record::Saving(file)(Padding(SAVED_GAME_SIZE - std::min(file.Tell(), SAVED_GAME_SIZE)));
}
