#include "game/flow/campaign/GameData.h"

#include "engine/settings/KRLanguageStrings.h"
#include "game/flow/HalvecsApp.h"

#include <algorithm>

namespace
{
// The game score that a mate needs for each rank
constexpr int32_t LANCE_CORPORAL_POINTS = 5000, CORPORAL_POINTS = 10000;
constexpr uint32_t LESSER_MEDALS = 3;          // so many of a kind count as one of the next better
constexpr int32_t PROMOTIONS_FOR_SERGEANT = 3; // among his men

constexpr MedalCounts NO_MEDALS = {};

// Each number takes the place of the next "%d". The text comes from a file, and is never given to printf.
std::string FillNumbers(std::string text, std::initializer_list<int32_t> numbers)
{
	for (const int32_t number : numbers)
		if (const size_t place = text.find("%d"); place != text.npos)
			text.replace(place, 2, std::to_string(number));
	for (size_t place = text.find("%%"); place != text.npos; place = text.find("%%", place + 1))
		text.erase(place, 1);
	return text;
}
} // namespace

void GameData::AwardMedal(int32_t player, int32_t kind, bool onceOnly)
{
	if (player == ALL_PLAYERS)
	{
		for (int32_t each = 0; each < PLAYERS; ++each)
			AwardMedal(each, kind, onceOnly);
		return;
	}

	PlatoonMember *member = m_Platoon.GetHalvecByPosition(player);
	if (!GetMedalLook(kind) || (player != HUMAN_PLAYER && !member))
		return;
	uint32_t &won = member ? member->medals[kind] : m_State.career.medals[kind];
	if (onceOnly && won)
		return;
	++won;
	++GetPlayerStats(player).medals[kind];
}

// The kinds stand with the best first.
void GameData::AwardFirstReached(int32_t player, int32_t score, std::initializer_list<MedalKind> kinds)
{
	const auto kind = std::ranges::find_if(kinds, [&](MedalKind each) { return score >= m_Rules.medals.points[each]; });
	if (kind != kinds.end())
		AwardMedal(player, *kind, false);
}

// ---- For a level

void GameData::AwardLevelEndMedals(int32_t player)
{
	AwardFirstReached(player, GetPlayerStats(player).score,
	                  {MEDAL_NAVY_CROSS, MEDAL_SILVER_STAR, MEDAL_BRONZE_STAR, MEDAL_SILVER_EAGLE, MEDAL_BRONZE_EAGLE});
	if (player != HUMAN_PLAYER)
		return;

	const LevelCounts &counts = m_State.counts;
	AwardVehicleMedal(MEDAL_DEMOLITIONS, m_State.career.demolitions, counts.enemyVehiclesDestroyed,
	                  m_Rules.medals.demolitions[GetDifficulty()]);
	AwardVehicleMedal(MEDAL_SALVAGE, m_State.career.salvage, counts.enemyVehicles - counts.enemyVehiclesDestroyed,
	                  m_Rules.medals.salvage[GetDifficulty()]);
}

// Given whenever the career's total passes another multiple of the step.
void GameData::AwardVehicleMedal(MedalKind kind, int32_t &total, int32_t vehicles, int32_t step)
{
	if (step <= 0)
		return;
	const int32_t before = total;
	total = AddPoints(total, vehicles);
	if (total / step > before / step)
		AwardMedal(HUMAN_PLAYER, kind, false);
}

// ---- For a mission

void GameData::EndMissionUpdate()
{
	for (int32_t player = 0; player < PLAYERS; ++player)
		ComputeMissionKills(player);
	AwardMissionTeamMedals();
	AwardMissionPlayerMedals();
}

void GameData::ComputeMissionKills(int32_t player)
{
	int64_t kills = 0, oneShotKills = 0;
	for (const LevelStats &level : m_Store[GetPosition().mission])
	{
		const PlayerStats &stats = level.players[player];
		kills += int64_t(stats.enemiesKilled) + (stats.hvtKilled != NO_HVT);
		oneShotKills += stats.oneShotKills;
	}

	for (const MedalKind kind : {MEDAL_SNIPER, MEDAL_SHARPSHOOTER, MEDAL_MARKSMAN})
	{
		const auto &needed = m_Rules.medals.marksmanship[kind - MEDAL_MARKSMAN];
		if (kills > 0 && kills >= needed.kills && 100 * oneShotKills / kills >= needed.percentage)
			return AwardMedal(player, kind, false);
	}
}

void GameData::AwardMissionTeamMedals()
{
	int32_t score = m_State.career.missionScore;
	for (int32_t mate = 1; mate < PLAYERS; ++mate)
		if (const PlatoonMember *member = m_Platoon.GetHalvecByPosition(mate))
			score = AddPoints(score, member->missionScore);
	// These thresholds must be passed, not only reached.
	AwardFirstReached(ALL_PLAYERS, AddPoints(score, -1),
	                  {MEDAL_UNIT_CITATION, MEDAL_UNIT_COMMENDATION, MEDAL_UNIT_MERIT});
}

void GameData::AwardMissionPlayerMedals()
{
	const MissionResult &result = m_State.career.missions[GetPosition().mission];
	if (!result.memberLost)
		AwardCross(MEDAL_BRONZE_CROSS);
	if (!result.memberImpaired)
		AwardCross(MEDAL_SILVER_CROSS);
}

// The two easy difficulties share the lowest grade.
void GameData::AwardCross(MedalKind lowestGrade)
{
	AwardMedal(HUMAN_PLAYER, lowestGrade + std::max(0, GetDifficulty() - DIFFICULTY_HALVEC), false);
}

// ---- For the game

void GameData::EndGameUpdate()
{
	for (int32_t player = 0; player < PLAYERS; ++player)
		AwardGameEndMedals(player);
	if (!m_State.career.memberLost)
		AwardCross(MEDAL_GOLD_CROSS);
}

void GameData::AwardGameEndMedals(int32_t player)
{
	const PlatoonMember *member = m_Platoon.GetHalvecByPosition(player);
	AwardFirstReached(player, member ? member->gameScore : m_State.career.gameScore,
	                  {MEDAL_OF_VALOR, MEDAL_LEGION_OF_MERIT, MEDAL_SERVICE, MEDAL_COMMENDATION, MEDAL_ACHIEVEMENT});
}

// ---- Promotions

// The mates first: the player rises with his men.
void GameData::CheckPromotions()
{
	for (const int32_t player : {1, 2, 3, HUMAN_PLAYER})
		if (player == HUMAN_PLAYER ? HasLeaderEarnedPromotion() : HasMateEarnedPromotion(player))
			Promote(player);
}

bool GameData::HasMateEarnedPromotion(int32_t mate) const
{
	const PlatoonMember *member = m_Platoon.GetHalvecByPosition(mate);
	if (!member || member->dead)
		return false;
	if (member->rank < RANK_LANCE_CORPORAL)
		return member->gameScore >= LANCE_CORPORAL_POINTS;
	return member->rank == RANK_LANCE_CORPORAL && m_State.career.rank >= RANK_CORPORAL &&
	       member->gameScore >= CORPORAL_POINTS;
}

bool GameData::HasLeaderEarnedPromotion() const
{
	const Career &career = m_State.career;
	const MedalCounts &medals = career.medals;
	if (career.rank < RANK_CORPORAL)
		return career.lanceCorporalsMade > 0 &&
		       (medals[MEDAL_NAVY_CROSS] || medals[MEDAL_SILVER_STAR] || medals[MEDAL_BRONZE_STAR] >= LESSER_MEDALS);
	return career.rank == RANK_CORPORAL && GetDifficulty() == DIFFICULTY_SIMULATION &&
	       career.lanceCorporalsMade + career.corporalsMade >= PROMOTIONS_FOR_SERGEANT &&
	       (medals[MEDAL_NAVY_CROSS] || medals[MEDAL_SILVER_STAR] >= LESSER_MEDALS);
}

void GameData::Promote(int32_t player)
{
	Career &career = m_State.career;
	PlatoonMember *member = m_Platoon.GetHalvecByPosition(player);
	PlayerStats &stats = GetPlayerStats(player);
	stats.rank = member ? ++member->rank : ++career.rank;
	stats.promoted = true;
	if (member)
		++(member->rank == RANK_CORPORAL ? career.corporalsMade : career.lanceCorporalsMade);
}

// ---- For the screens

std::string GameData::GetMedalName(int32_t kind) const
{
	const MedalLook *look = GetMedalLook(kind);
	return look ? Translate(look->nameKey) : "";
}

std::string GameData::GetMedalHowEarned(int32_t kind) const
{
	const MedalLook *look = GetMedalLook(kind);
	if (!look)
		return "";
	const MedalThresholds &needed = m_Rules.medals;
	const std::string text = Translate(look->reasonKey);
	if (kind == MEDAL_DEMOLITIONS || kind == MEDAL_SALVAGE)
		return FillNumbers(text, {(kind == MEDAL_SALVAGE ? needed.salvage : needed.demolitions)[GetDifficulty()]});
	if (kind < MEDAL_MARKSMAN || kind > MEDAL_SNIPER)
		return FillNumbers(text, {needed.points[kind]});
	const auto &[percentage, kills] = needed.marksmanship[kind - MEDAL_MARKSMAN];
	return FillNumbers(text, {percentage, kills});
}

std::string GameData::GetMedalImageName(int32_t kind, bool large)
{
	const MedalLook *look = GetMedalLook(kind);
	return look ? std::string(large ? "medal_lg_" : "medal_sm_") + look->picture : "";
}

float GameData::GetMedalImageWidth(int32_t kind, bool large)
{
	const MedalLook *look = GetMedalLook(kind);
	return look ? (large ? look->large : look->small).width : 0;
}

float GameData::GetMedalImageHeight(int32_t kind, bool large)
{
	const MedalLook *look = GetMedalLook(kind);
	return look ? (large ? look->large : look->small).height : 0;
}

const MedalCounts &GameData::GetCareerMedals(int32_t player) const
{
	if (const PlatoonMember *member = m_Platoon.GetHalvecByPosition(player))
		return member->medals;
	return player == HUMAN_PLAYER ? m_State.career.medals : NO_MEDALS;
}

uint32_t GameData::GetMedalCount(int32_t player, int32_t kind) const
{
	return GetMedalLook(kind) ? GetCareerMedals(player)[kind] : 0;
}

int32_t GameData::GetNumMedalsWon(int32_t player) const
{
	return CountMedalKinds(GetCareerMedals(player));
}

int32_t GameData::GetMedal(int32_t player, int32_t n) const
{
	return GetWonMedalKind(GetCareerMedals(player), n);
}

int32_t GameData::CountLevelMedals(int32_t player) const
{
	return IsPlayer(player) ? CountMedalKinds(m_State.stats.players[player].medals) : 0;
}

int32_t GameData::GetLevelMedal(int32_t player, int32_t n) const
{
	return IsPlayer(player) ? GetWonMedalKind(m_State.stats.players[player].medals, n) : MEDAL_NONE;
}
