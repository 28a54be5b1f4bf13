#include "game/flow/campaign/GameData.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/foundation/Numbers.h"
#include "engine/foundation/Random.h"
#include "engine/script/TimeManager.h"
#include "game/flow/campaign/Shot.h"

#include <algorithm>

namespace
{
constexpr int32_t BADLY_WOUNDED = 20;        // health
constexpr uint32_t CIVILIANS_TOO_MANY = 3;   // killed by the player
constexpr float SURRENDER_GRACE_SECONDS = 3; // a shot may have been on its way

// Milliseconds until the map is lost, in which the player sees what he has done
constexpr uint32_t SHORT_LOOK = 2000, LONG_LOOK = 4000;

// Points
constexpr int32_t MATE_WOUNDED_BY_PLAYER = -150;
constexpr int32_t FRIEND_WOUNDED_BY_PLAYER = -100;
constexpr int32_t CIVILIAN_KILLED_BY_PLAYER = -100;
constexpr int32_t CIVILIAN_KILLED_BY_MATE = -50;
constexpr float HVT_CAPTURE_FACTOR = 2, CAPTURE_FACTOR = 1.5f; // of what his death would bring

bool IsHVT(int32_t number)
{
	return number >= 0 && number < MOST_HVTS;
}

void PlayTriumph()
{
	static constexpr uint32_t PRIORITY = 9;
	gAudioManager->PlayMusic(KRRand() % 46 >= 23 ? "mus_extraction1" : "mus_extraction3", 0, PRIORITY, 0.8f, 0);
}
} // namespace

int32_t GameData::ConvertPoints(int32_t points) const
{
	return ToSInt32(static_cast<float>(points) * GetProgress().mapScoreFactor * GetDifficultyModifiers().score);
}

int64_t GameData::GetLevelTime() const
{
	return m_State.stats.timeBase + std::max<int64_t>(gTimeManager->GetMapTime().GetValue(), 0);
}

void GameData::PostTimeTagEvent(uint32_t kind, const char *name, int32_t player, int32_t points)
{
	std::vector<TimeTagEvent> &events = m_State.stats.events;
	if (events.size() < LevelStats::MOST_EVENTS)
		events.push_back({GetLevelTime(), kind, std::string(name).substr(0, TimeTagEvent::LONGEST_NAME)});
	if (IsPlayer(player))
		GetPlayerStats(player).AddScore(ConvertPoints(points));
}

void GameData::AdjustRating(int32_t player, int32_t rule)
{
	if (!IsPlayer(player) || rule < 0 || rule >= RATING_START)
		return;
	const float amount = player == HUMAN_PLAYER ? m_Rules.playerRating[rule] : m_Rules.teamRating[rule];
	float &rating = GetPlayerStats(player).rating;
	rating = std::clamp(rating + amount, 0.0f, BEST_RATING);
}

// ---- Hits

void GameData::ScoreShot(const VehicleKill &kill)
{
	if (kill.carriedHalvecs)
		FailMap(FAIL_KILLED_HALVEC, SHORT_LOOK);
	else if (kill.friendly && kill.byHuman)
		FailMap(FAIL_FRIENDLY_VEHICLE, SHORT_LOOK);
}

void GameData::ScoreShot(const Shot &shot)
{
	if (shot.GetDamage() == 0)
		return;
	if (shot.victim.human)
		ScoreHitOnPlayer(shot);
	else if (shot.victim.side == Combatant::SQUAD)
		ScoreHitOnMate(shot);
	else if (shot.victim.side == Combatant::CIVILIAN)
		ScoreHitOnCivilian(shot);
	else if (shot.victim.side == Combatant::FRIEND)
		ScoreHitOnFriend(shot);
	else if (shot.IsKill())
		ScoreEnemyKilled(shot);

	if (shot.victim.side == Combatant::SQUAD)
		NoteSquadCasualty(shot);
}

void GameData::ScoreHitOnPlayer(const Shot &shot)
{
	m_State.counts.playerHit = true;
	if (shot.IsKill())
		PostTimeTagEvent(EVENT_PLAYER_KILLED, shot.shooter.name, NO_PLAYER, 0);
	else
		PostTimeTagEvent(EVENT_PLAYER_WOUNDED, shot.shooter.name, shot.victim.GetPlayer(), -shot.GetDamage());
	CheckPurpleHeart(shot);
}

void GameData::ScoreHitOnMate(const Shot &shot)
{
	const int32_t mate = shot.victim.GetPlayer();
	const char *name = shot.victim.name;
	if (IsPlayer(mate))
		GetPlayerStats(mate).wasHit = true;

	if (shot.shooter.side != Combatant::SQUAD)
	{
		if (!shot.hostile)
			return;
		const TimeTagKind kind = shot.IsKill() ? EVENT_MATE_DOWNED_BY_ENEMY : EVENT_MATE_WOUNDED_BY_ENEMY;
		PostTimeTagEvent(kind, name, mate, -shot.GetDamage());
	}
	else if (!shot.shooter.human)
		PostTimeTagEvent(EVENT_MATE_HIT_BY_MATE, name, mate, -shot.GetDamage());
	else if (!shot.IsKill())
		PostTimeTagEvent(EVENT_MATE_WOUNDED_BY_PLAYER, name, shot.shooter.GetPlayer(), MATE_WOUNDED_BY_PLAYER);
	else
	{
		PostTimeTagEvent(EVENT_MATE_DOWNED_BY_PLAYER, name, NO_PLAYER, 0);
		FailMap(FAIL_KILLED_HALVEC, LONG_LOOK);
	}
	CheckPurpleHeart(shot);
}

void GameData::ScoreHitOnCivilian(const Shot &shot)
{
	const int32_t player = shot.shooter.GetPlayer();
	if (!shot.IsKill())
	{
		if (shot.healthBefore == FULL_HEALTH && IsPlayer(player))
			++GetPlayerStats(player).civiliansWounded;
		return;
	}

	m_State.counts.civilianKilled = true;
	if (shot.shooter.side != Combatant::SQUAD)
	{
		const bool byFriend = shot.shooter.side == Combatant::FRIEND;
		PostTimeTagEvent(byFriend ? EVENT_CIVILIAN_KILLED_BY_FRIEND : EVENT_CIVILIAN_KILLED_BY_ENEMY, shot.shooter.name,
		                 NO_PLAYER, 0);
		return;
	}

	if (shot.imam)
		FailMap(FAIL_DEAD_IMAM, SHORT_LOOK);
	if (IsPlayer(player))
		++GetPlayerStats(player).civiliansKilled;
	uint32_t &byPlayer = m_State.counts.civiliansKilledByPlayer;
	if (shot.shooter.human)
	{
		PostTimeTagEvent(EVENT_CIVILIAN_KILLED_BY_PLAYER, "", HUMAN_PLAYER, CIVILIAN_KILLED_BY_PLAYER);
		++byPlayer;
	}
	else
		PostTimeTagEvent(EVENT_CIVILIAN_KILLED_BY_MATE, shot.shooter.name, player, CIVILIAN_KILLED_BY_MATE);

	if (!shot.shooter.human || byPlayer < CIVILIANS_TOO_MANY)
	{
		AdjustRating(player, RATING_CIVILIAN_KILLED);
		AddROEViolation(player);
	}
	else if (byPlayer == CIVILIANS_TOO_MANY)
	{
		FailMap(FAIL_CIVILIAN_DEATHS, LONG_LOOK);
		PlayOfficerLine("gpf_civilian");
	}
}

void GameData::ScoreHitOnFriend(const Shot &shot)
{
	if (!shot.shooter.human)
	{
		if (shot.hostile && shot.IsKill())
			PostTimeTagEvent(EVENT_FRIEND_KILLED_BY_ENEMY, shot.shooter.name, NO_PLAYER, 0);
	}
	else if (!shot.IsKill())
		PostTimeTagEvent(EVENT_FRIEND_WOUNDED_BY_PLAYER, "", shot.shooter.GetPlayer(), FRIEND_WOUNDED_BY_PLAYER);
	else
	{
		PostTimeTagEvent(EVENT_FRIEND_KILLED_BY_PLAYER, "", NO_PLAYER, 0);
		FailMap(FAIL_KILLED_HALVEC, LONG_LOOK);
	}
}

void GameData::ScoreEnemyKilled(const Shot &shot)
{
	const int32_t player = shot.shooter.GetPlayer();
	if (shot.shooter.human && !shot.armed && shot.secondsSurrendered > SURRENDER_GRACE_SECONDS)
	{
		AdjustRating(player, RATING_SURRENDERED_KILLED);
		FailMap(FAIL_KILLED_SURRENDERED, 0);
	}

	if (IsHVT(shot.hvt))
		ScoreHVTKilled(shot);
	else if (shot.shooter.side == Combatant::SQUAD)
		PostTimeTagEvent(EVENT_ENEMY_KILLED, shot.shooter.name, player, shot.points);

	if (!IsPlayer(player))
		return;
	++GetPlayerStats(player).enemiesKilled;
	if (shot.healthBefore == FULL_HEALTH)
		++GetPlayerStats(player).oneShotKills;
}

void GameData::ScoreHVTKilled(const Shot &shot)
{
	const int32_t player = shot.shooter.GetPlayer();
	PostTimeTagEvent(EVENT_HVT_KILLED, shot.shooter.name, player, shot.points);
	AdjustRating(player, RATING_HVT_KILLED);
	if (IsPlayer(player))
	{
		PlayerStats &stats = GetPlayerStats(player);
		stats.hvtKilled = shot.hvt;
		AddTarget(stats.hvtsKilled, shot.hvt);
		if (IsHVTEliminated(shot.hvt))
			stats.hvtCaptured = NO_HVT;
	}
	SetHVTEliminated(shot.hvt);
	PlayTriumph();
}

void GameData::CheckPurpleHeart(const Shot &shot)
{
	const int32_t player = shot.victim.GetPlayer();
	if (shot.healthAfter > BADLY_WOUNDED || !CanGetPurpleHeart(player))
		return;
	AwardMedal(player, MEDAL_PURPLE_HEART, false);
	SetCanPurpleHeart(player, false);
}

void GameData::NoteSquadCasualty(const Shot &shot)
{
	if (shot.IsKill())
		NoteSquadLoss();
	else if (shot.healthAfter <= BADLY_WOUNDED && GetPosition().mission < MOST_MISSIONS)
		m_State.career.missions[GetPosition().mission].memberImpaired = true;
}

void GameData::NoteSquadLoss()
{
	if (GetPosition().mission < MOST_MISSIONS) // else the game is over
		m_State.career.missions[GetPosition().mission].memberLost = m_State.career.memberLost = true;
}

bool GameData::CanGetPurpleHeart(int32_t player) const
{
	return IsPlayer(player) && m_State.stats.players[player].canGetPurpleHeart;
}

void GameData::SetCanPurpleHeart(int32_t player, bool can)
{
	if (IsPlayer(player))
		GetPlayerStats(player).canGetPurpleHeart = can;
}

// ---- Prisoners. Whoever takes one, the points are the player's, who gave the order.

void GameData::CaptureHVT(int32_t hvt, int32_t player, const char *name, int32_t points)
{
	SetHVTEliminated(hvt);
	if (IsPlayer(player) && IsHVT(hvt))
	{
		GetPlayerStats(player).hvtCaptured = hvt;
		AddTarget(GetPlayerStats(player).hvtsCaptured, hvt);
	}
	PostTimeTagEvent(EVENT_HVT_CAPTURED, name, HUMAN_PLAYER, ToSInt32(HVT_CAPTURE_FACTOR * static_cast<float>(points)));
	AdjustRating(HUMAN_PLAYER, RATING_HVT_SECURED);
}

void GameData::CaptureOpfor(int32_t player, const char *name, int32_t points)
{
	if (IsPlayer(player))
		++GetPlayerStats(player).enemiesCaptured;
	PostTimeTagEvent(EVENT_ENEMY_CAPTURED, name, HUMAN_PLAYER, ToSInt32(CAPTURE_FACTOR * static_cast<float>(points)));
	AdjustRating(HUMAN_PLAYER, RATING_ENEMY_SECURED);
}

void GameData::SetHVTEliminated(int32_t hvt)
{
	if (IsHVT(hvt))
		m_State.career.hvtsEliminated |= 1u << hvt;
}

bool GameData::IsHVTEliminated(int32_t hvt) const
{
	return IsHVT(hvt) && m_State.career.hvtsEliminated & 1u << hvt;
}

// ---- Rounds

void GameData::AddRoundFired(int32_t player)
{
	static constexpr float MINUTE = 60000;
	if ((player != NO_PLAYER && !IsPlayer(player)) || m_State.stats.bucketMinutes <= 0)
		return;
	const auto findBucket = [&]
	{ return ToUInt32(static_cast<float>(GetLevelTime()) / (m_State.stats.bucketMinutes * MINUTE)); };
	while (findBucket() >= TIME_BUCKETS)
		ScaleTimeBuckets();
	RoundBuckets &rounds = player == NO_PLAYER ? m_State.counts.enemyRounds : GetPlayerStats(player).rounds;
	++rounds[findBucket()];
}

void GameData::ScaleTimeBuckets()
{
	HalveBuckets(m_State.counts.enemyRounds);
	for (PlayerStats &player : m_State.stats.players)
		HalveBuckets(player.rounds);
	m_State.stats.bucketMinutes *= 2;
}
