#include "game/flow/campaign/GameData.h"

#include "engine/foundation/Numbers.h"

#include <cassert>
#include <numeric>

namespace
{
constexpr float FIRST_BUCKET_MINUTES = 0.25f;
constexpr float PLAYER_START_RATING = 75, MATE_START_RATING = 85;
constexpr float GOOD_MATE_RATING = 90, POOR_MATE_RATING = 60; // they reflect on the player
constexpr float LEADERS_SHARE = 0.7f;                         // of his mates' points

// Points at the end of a level
constexpr int32_t PLAYER_UNHURT = 100;
constexpr int32_t MATES_UNHURT = 200;
constexpr int32_t CIVILIAN_SPARED = 5; // for each, when all were

float Mean(const std::array<float, PLAYERS> &ratings)
{
	return std::accumulate(ratings.begin(), ratings.end(), 0.0f) / PLAYERS;
}
} // namespace

PlayerStats &GameData::GetPlayerStats(int32_t player)
{
	assert(IsPlayer(player));
	return m_State.stats.players[player];
}

const TimeTagEvent &GameData::GetTimeTagEvent(size_t index) const
{
	assert(index < m_State.stats.events.size());
	return m_State.stats.events[index];
}

uint32_t GameData::GetFriendlyRoundsFired(int32_t bucket) const
{
	uint32_t rounds = 0;
	if (bucket >= 0 && bucket < TIME_BUCKETS)
		for (const PlayerStats &player : m_State.stats.players)
			rounds += player.rounds[bucket];
	return rounds;
}

uint32_t GameData::GetEnemyRoundsFired(int32_t bucket) const
{
	return bucket >= 0 && bucket < TIME_BUCKETS ? m_State.counts.enemyRounds[bucket] : 0;
}

uint32_t GameData::GetTotalTeamRounds() const
{
	uint32_t rounds = 0;
	for (const PlayerStats &player : m_State.stats.players)
		rounds += CountRounds(player.rounds);
	return rounds;
}

bool GameData::IsDead(int32_t player) const
{
	const PlatoonMember *member = m_Platoon.GetHalvecByPosition(player);
	return member && member->dead;
}

int32_t GameData::GetTeamFatalities() const
{
	return IsDead(1) + IsDead(2) + IsDead(3);
}

// ---- A level begins

void GameData::ClearStats()
{
	m_State.counts = {};
	m_State.progress.mapTransition = false;
	m_State.stats = {};
	m_State.stats.bucketMinutes = FIRST_BUCKET_MINUTES;
	for (int32_t player = 0; player < PLAYERS; ++player)
		ClearStats(player);
}

void GameData::ClearStats(int32_t player)
{
	PlayerStats &stats = GetPlayerStats(player) = {};
	stats.carriedHealth = FULL_HEALTH;
	stats.canGetPurpleHeart = true;
	stats.rating = player == HUMAN_PLAYER ? PLAYER_START_RATING : MATE_START_RATING;
	if (player == HUMAN_PLAYER)
	{
		stats.rank = m_State.career.rank;
		stats.carriedPsyche = {1, 1};
	}
	else if (const PlatoonMember *member = m_Platoon.GetHalvecByPosition(player))
	{
		stats.rank = member->rank;
		stats.rosterIndex = member->rosterIndex;
	}
}

// ---- A map ends

void GameData::CalculatePostMapRatings()
{
	RateCapturedVehicles();
	for (int32_t player = 0; player < PLAYERS; ++player)
	{
		const uint32_t ratedBefore = m_MapStart.state.stats.players[player].oneShotKills; // in the level's earlier maps
		for (uint32_t kill = ratedBefore; kill < GetPlayerStats(player).oneShotKills; ++kill)
			AdjustRating(player, RATING_ONE_SHOT_KILL);
	}
	if (IsLastMapOfLevel())
		AdjustRating(HUMAN_PLAYER, RATING_DIFFICULTY + GetDifficulty());
}

// ---- A level ends

// Once for each level: its points go into the careers, and all that was earned is handed out.
void GameData::SaveStats()
{
	EndLevelUpdate();
	StoreLevelStats();
	if (IsEndOfMission())
		EndMissionUpdate();
	if (IsEndOfMission() && IsEndOfGame())
		EndGameUpdate();
	UpdateRatings();
	CheckPromotions();
	StoreLevelStats();
}

void GameData::StoreLevelStats()
{
	const CampaignPosition &position = GetPosition();
	assert(GetTable().HasMap({position.mission, position.level}));
	m_Store[position.mission][position.level] = m_State.stats;
}

void GameData::EndLevelUpdate()
{
	PlayerStats &leader = GetPlayerStats(HUMAN_PLAYER);
	for (int32_t mate = 1; mate < PLAYERS; ++mate)
	{
		const int32_t score = GetPlayerStats(mate).score;
		if (PlatoonMember *member = m_Platoon.GetHalvecByPosition(mate))
		{
			member->missionScore = AddPoints(member->missionScore, score);
			member->gameScore = AddPoints(member->gameScore, score);
		}
		leader.AddScore(ConvertPoints(ToSInt32(LEADERS_SHARE * static_cast<float>(score))));
	}
	CalcPlayerLevelBonusPoints();

	Career &career = m_State.career;
	career.missionScore = AddPoints(career.missionScore, leader.score);
	career.gameScore = AddPoints(career.gameScore, leader.score);
	for (int32_t player = 0; player < PLAYERS; ++player)
		AwardLevelEndMedals(player);
}

void GameData::CalcPlayerLevelBonusPoints()
{
	const LevelCounts &counts = m_State.counts;
	auto &players = m_State.stats.players;
	PlayerStats &leader = players[HUMAN_PLAYER];
	if (!counts.playerHit)
		leader.AddScore(ConvertPoints(PLAYER_UNHURT));
	if (!players[1].wasHit && !players[2].wasHit && !players[3].wasHit)
		leader.AddScore(ConvertPoints(MATES_UNHURT));
	if (!counts.civilianKilled)
		leader.AddScore(ConvertPoints(ToSInt32(CIVILIAN_SPARED * static_cast<float>(counts.civiliansSpawned))));
}

void GameData::UpdateRatings()
{
	RateLevel();
	StoreLevelStats();

	// Levels and missions that are still to come count as 0.
	Career &career = m_State.career;
	const size_t levels = GetCurrentMission().levels.size(), missions = GetTable().missions.size();
	MissionResult &result = career.missions[GetPosition().mission];
	for (int32_t player = 0; player < PLAYERS; ++player)
	{
		float ofLevels = 0, ofMissions = 0;
		for (size_t level = 0; level < levels; ++level)
			ofLevels += m_Store[GetPosition().mission][level].players[player].rating;
		result.ratings[player] = ofLevels / static_cast<float>(levels);
		for (size_t mission = 0; mission < missions; ++mission)
			ofMissions += career.missions[mission].ratings[player];
		career.ratings[player] = ofMissions / static_cast<float>(missions);
	}
	result.teamRating = Mean(result.ratings);
	career.teamRating = Mean(career.ratings);
}

void GameData::RateLevel()
{
	std::array<float, PLAYERS> ratings = {};
	for (int32_t mate = 1; mate < PLAYERS; ++mate)
	{
		float &rating = GetPlayerStats(mate).rating;
		if (IsDead(mate))
			rating = 0;
		if (rating > GOOD_MATE_RATING)
			AdjustRating(HUMAN_PLAYER, RATING_MATE_ABOVE_90);
		else if (rating < POOR_MATE_RATING)
			AdjustRating(HUMAN_PLAYER, RATING_MATE_BELOW_60);
		ratings[mate] = rating;
	}
	ratings[HUMAN_PLAYER] = GetPlayerStats(HUMAN_PLAYER).rating;
	m_State.stats.teamRating = Mean(ratings);
}

// ---- Looking back

void GameData::LoadStats(int32_t mission, int32_t level)
{
	if (GetTable().HasMap({mission, level}))
		m_State.stats = m_Store[mission][level];
}

void GameData::SetCurrentLevelStats(int32_t mission, int32_t level)
{
	if (GetTable().HasMap({mission, level}))
		m_State.progress.position = {mission, level};
}
