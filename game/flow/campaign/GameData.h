#pragma once

#include "engine/foundation/Handle.h"
#include "engine/foundation/KRTime.h"
#include "engine/script/CommandHandler.h"
#include "game/flow/campaign/CampaignState.h"
#include "game/flow/campaign/Platoon.h"
#include "game/flow/campaign/SavedGame.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

class CheckpointNode;
class FieldList;
class KRFile;
class SkinnedCharacterNode;
struct Combatant;
struct Shot;
struct VehicleKill;

constexpr const char *CAMPAIGN_NAME = "veltrane"; // the game's mission file
constexpr int32_t COMMANDING_OFFICER_VOICE = 73;

// Why a map is lost; scripts give the number.
enum FailReason : int32_t
{
	FAIL_PLAYER_DEAD,
	FAIL_KILLED_HALVEC,
	FAIL_LEFT_AREA,
	FAIL_CIVILIAN_DEATHS,
	FAIL_TEAM_DEAD,
	FAIL_FRIENDLY_VEHICLE,
	FAIL_PRESS,
	FAIL_DEAD_IMAM,
	FAIL_KILLED_SURRENDERED
};

// What is being played. It decides whether a checkpoint goes into the profile's file, and what leaving costs.
enum class Playing
{
	Campaign, // the profile's own
	Visit,    // a map of it and what follows, beside the profile's own, which waits to be resumed
	Outside   // a map that the campaign does not have, and that no save can name
};

enum RestartMode : int32_t
{
	RESTART_SAVED_GAME,
	RESTART_MAP,
	RESTART_CHECKPOINT
};

// The campaign ("game"): missions of levels of maps, and where in them the player is. It moves him from checkpoint to
// checkpoint and saves the game at each, counts what he and his squad do, and rewards it when a level ends.
// A "player" is a number of LevelStats.h; what is credited to any other number is dropped.
class GameData : public CommandHandler
{
public:
	GameData();
	~GameData() override;

	// Beginning (GameData.cpp)
	void LoadGameDataMissionFile(const char *name);
	void InitNewGame(const char *missionFile);
	// The scene at its place in the campaign; one that has none becomes a campaign of its own.
	void SetSingleSceneMission(const char *scene);
	bool FindSceneInGameData(const char *upperCaseScene); // and goes there
	void LoadMission(uint32_t mission, uint32_t level);   // nothing for a level that does not exist
	void BeginMap();                                      // from the application, before it loads the map

	// Where the game is
	const CampaignTable &GetTable() const { return m_State.table; }
	const CampaignProgress &GetProgress() const { return m_State.progress; }
	const CampaignPosition &GetPosition() const { return m_State.progress.position; }
	const CampaignMission &GetCurrentMission() const { return GetTable().GetMission(GetPosition().mission); }
	const CampaignLevel &GetCurrentLevel() const { return GetTable().GetLevel(GetPosition()); }
	const CampaignMap &GetCurrentMap() const { return GetTable().GetMap(GetPosition()); }
	std::string GetCurrentMissionName(bool blanks) const; // in place of underscores
	uint32_t GetCheckpoint() const { return m_State.progress.checkpoint; }
	bool IsEndOfMission() const; // in its last level
	bool IsEndOfGame() const;    // in its last mission
	bool IsGameCompleted() const { return m_bGameCompleted; }
	Playing GetPlaying() const { return m_Playing; }
	void ClearSquadChange() { m_State.progress.squadChanged = false; }

	// How it is played
	int32_t GetDifficulty() const { return m_State.variables[0]; }
	void SetDifficulty(int32_t difficulty); // nothing for a number that is none
	const DifficultyModifiers &GetDifficultyModifiers() const { return m_Rules.modifiers[GetDifficulty()]; }
	bool IsHardcore() const { return m_State.hardcore; }
	void SetHardcore(bool hardcore) { m_State.hardcore = hardcore; }
	bool IsFriendlyFireOn() const { return m_State.friendlyFire; }

	// The squad, and the help that it can call for
	Platoon &GetPlatoon() { return m_Platoon; }
	PlatoonMember *GetHalvecFromPlatoon(int32_t position) { return m_Platoon.GetHalvecByPosition(position); }
	SupportCalls &GetSupport() { return m_State.support; }
	bool IsSniperAvailable() const { return m_bSniperAvailable; } // at this checkpoint
	void SetAirstrikeCallInProgress(bool on) { m_State.support.airStrikeInProgress = on; }
	void SetSniperCallInProgress(bool on) { m_State.support.sniperInProgress = on; }

	// Calls for help (GameDataSupport.cpp). True when it comes, or would.
	bool CanCallCorpsman() const;
	bool CallCorpsman();
	bool IsCorpsmanThere() const; // or on his way
	bool CallHalvecSniper();

	// Moving on (GameDataProgress.cpp)
	void CheckpointConditions(bool entered); // by the player; otherwise something has changed
	void AdvanceCheckpoint();
	void GoToCheckpoint(uint32_t number); // saves the game
	void AdvanceMap();
	void AdvanceLevel();
	void AdvanceMission();
	void FailMap(int32_t reason, uint32_t delayMilliseconds); // once
	bool HasMapFailed() const { return m_bMapFailed; }
	void SetMapFailed() { m_bMapFailed = true; }
	bool IsMapOver() const; // won or lost, while its last pictures are still shown
	void PostAndPlayCheckpointDescription() const;
	static void PlayOfficerLine(const char *line, int32_t voiceSet = COMMANDING_OFFICER_VOICE);
	CheckpointNode *GetCheckpointNode() const; // of the current number, or null
	// Whether spawners bring the squad as its PlayerStats carry it, and not as the map describes it
	bool IsSquadCarried() const { return m_State.progress.mapTransition || m_bRestoring; }
	bool IsRestoring() const { return m_bRestoring; } // what is spawned now has been counted before
	void SetRestoring(bool restoring) { m_bRestoring = restoring; }

	// The level scripts' variables, and their words (GameDataScript.cpp). A wrong index reads as 0.
	int32_t GetGameVariable(int32_t index) const;
	void SetGameVariable(int32_t index, int32_t value);
	void IncrementGameVariable(int32_t index);
	uint32_t GetCommandHandlerType() const override { return FourCC("Game"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

	// Counting (GameDataScoring.cpp; GameDataCharacters.cpp makes plain values of soldiers)
	// Blasts and blows count the victim as armed, for they cannot choose.
	void ScoreShot(const SkinnedCharacterNode &shooter, const SkinnedCharacterNode &victim, int32_t healthBefore,
	               int32_t healthAfter, bool armed = true);
	void ScoreShot(const Shot &shot);
	void ScoreShot(const VehicleKill &kill);
	void CaptureHVT(int32_t hvt, int32_t player, const char *name, int32_t points);
	void CaptureOpfor(int32_t player, const char *name, int32_t points);
	void AddRoundFired(int32_t player); // NO_PLAYER for the enemy
	void IncrementDeathCount(const SkinnedCharacterNode &dead);
	void NoteSquadLoss(); // whoever or whatever has felled him
	void PostTimeTagEvent(uint32_t kind, const char *name, int32_t player, int32_t points);
	void AdjustRating(int32_t player, int32_t rule);
	void AddROEViolation(int32_t player) { AdjustRating(player, RATING_ROE_VIOLATION); }
	void SetHVTEliminated(int32_t hvt);
	bool IsHVTEliminated(int32_t hvt) const;
	bool CanGetPurpleHeart(int32_t player) const;
	void SetCanPurpleHeart(int32_t player, bool can);
	LevelCounts &GetLevelCounts() { return m_State.counts; }

	// The statistics of the current level, or of the one that the portfolio has asked for (GameDataStatistics.cpp)
	const LevelStats &GetLevelStats() const { return m_State.stats; }
	PlayerStats &GetPlayerStats(int32_t player);
	const Career &GetCareer() const { return m_State.career; }
	const TimeTagEvent &GetTimeTagEvent(size_t index) const;
	uint32_t GetFriendlyRoundsFired(int32_t bucket) const; // 0 for a bucket that does not exist
	uint32_t GetEnemyRoundsFired(int32_t bucket) const;
	uint32_t GetTotalTeamRounds() const;
	uint32_t GetTotalEnemyRounds() const { return CountRounds(m_State.counts.enemyRounds); }
	int32_t GetTeamFatalities() const;
	bool DeathsOnLevel() const { return GetTeamFatalities() != 0; }
	void LoadStats(int32_t mission, int32_t level);
	void SetCurrentLevelStats(int32_t mission, int32_t level);

	// Medals (GameDataMedals.cpp)
	static constexpr int32_t ALL_PLAYERS = -1;
	void AwardMedal(int32_t player, int32_t kind, bool onceOnly);
	std::string GetMedalName(int32_t kind) const; // all three texts are empty for no kind
	std::string GetMedalHowEarned(int32_t kind) const;
	static std::string GetMedalImageName(int32_t kind, bool large);
	static float GetMedalImageWidth(int32_t kind, bool large);
	static float GetMedalImageHeight(int32_t kind, bool large);
	uint32_t GetMedalCount(int32_t player, int32_t kind) const; // these three in the whole game
	int32_t GetNumMedalsWon(int32_t player) const;
	int32_t GetMedal(int32_t player, int32_t n) const; // the n-th kind that he has won, or MEDAL_NONE
	int32_t CountLevelMedals(int32_t player) const;
	int32_t GetLevelMedal(int32_t player, int32_t n) const;

	// Saved games (GameDataSave.cpp). The last save stays in memory, where restarts find it; that of the campaign goes
	// into the profile's file too. What fails leaves the file and the running game as they were.
	bool CanBeSaved() const;
	[[nodiscard]] bool SaveGame(const char *profile, int32_t slot);
	// Puts the last save into the file, also when the disk was full then. A visit replaces the profile's own game by it
	// and is the campaign from now on. The map as it is now cannot be saved: enemies would come back whose deaths its
	// variables have counted.
	[[nodiscard]] bool KeepLastSave(const char *profile, int32_t slot);
	bool IsKept() const { return m_bKept; }       // the last save is in the profile's file
	void PerformAARSnapshot();                    // a save that is resumed at the report, not in a map
	const char *GetQuestionBeforeLeaving() const; // says what would be lost; a key of the language
	[[nodiscard]] bool SetScenario(const char *profile, int32_t slot); // goes to the save's map, for loading it
	bool LoadGame(const char *profile, int32_t slot);
	// False when no save is of this map. The campaign is then as it was before the map, which must be loaded anew.
	[[nodiscard]] bool SnapRestart(RestartMode mode);
	bool HasCheckpointToGoBackTo() const; // else every restart begins the map anew
	bool DeleteGame(const char *profile, int32_t slot);
	void DeleteSceneSnapshot() { m_sSceneSnapshot.clear(); }
	int32_t GetSaveSlot() const { return m_nSaveSlot; } // last saved or loaded; -1 for none
	bool IsAfterActionSave() const { return m_bAfterActionSave; }
	void ClearAfterActionSave() { m_bAfterActionSave = false; }
	void SetHardDead() { m_bHardDead = true; }
	bool IsHardDead() const { return m_bHardDead; }

	// The same for lists of them
	SaveStatus GetSaveStatus(const char *profile, int32_t slot) const;
	std::optional<CampaignPosition> FindSavedPosition(const char *profile, int32_t slot) const; // only of a good one
	bool GameIsHardDead(const char *profile, int32_t slot) const;
	std::string GetDisplayName(const char *profile, int32_t slot) const; // empty for an empty slot
	void AddGamesToList(FieldList &list) const;

private:
	// GameData.cpp
	void StartGameAt(CampaignPosition position);
	void GrantSupport();
	void BeginLevel();
	void SelectMap();
	void LeaveMap();

	// GameDataProgress.cpp
	bool IsLastMapOfLevel() const;
	bool IsLost() const;
	bool CanSquadGoOn() const;
	void AnnounceEndOfLevel();
	void CompleteMap();
	void SetCheckpoint(uint32_t number);
	void ActivateCheckpoint();
	void GatherRespawnData(int32_t player);
	void EndLevel();
	void BeginMission();
	void EndGame();

	// GameDataScoring.cpp
	int32_t ConvertPoints(int32_t points) const;
	int64_t GetLevelTime() const; // milliseconds
	void ScoreHitOnPlayer(const Shot &shot);
	void ScoreHitOnMate(const Shot &shot);
	void ScoreHitOnCivilian(const Shot &shot);
	void ScoreHitOnFriend(const Shot &shot);
	void ScoreEnemyKilled(const Shot &shot);
	void ScoreHVTKilled(const Shot &shot);
	void CheckPurpleHeart(const Shot &shot);
	void NoteSquadCasualty(const Shot &shot);
	void ScaleTimeBuckets();

	// GameDataCharacters.cpp
	void RateCapturedVehicles(); // those of the enemy that are still whole

	// GameDataStatistics.cpp
	bool IsDead(int32_t player) const;
	void ClearStats();
	void ClearStats(int32_t player);
	void CalculatePostMapRatings();
	void SaveStats();
	void StoreLevelStats();
	void EndLevelUpdate();
	void CalcPlayerLevelBonusPoints();
	void UpdateRatings();
	void RateLevel();

	// GameDataMedals.cpp
	const MedalCounts &GetCareerMedals(int32_t player) const;
	void AwardFirstReached(int32_t player, int32_t score, std::initializer_list<MedalKind> kinds);
	void AwardLevelEndMedals(int32_t player);
	void AwardVehicleMedal(MedalKind kind, int32_t &total, int32_t vehicles, int32_t step);
	void EndMissionUpdate();
	void ComputeMissionKills(int32_t player);
	void AwardMissionTeamMedals();
	void AwardMissionPlayerMedals();
	void AwardCross(MedalKind lowestGrade);
	void EndGameUpdate();
	void AwardGameEndMedals(int32_t player);
	void CheckPromotions();
	bool HasMateEarnedPromotion(int32_t mate) const;
	bool HasLeaderEarnedPromotion() const;
	void Promote(int32_t player);

	// GameDataSave.cpp
	void Snapshot();
	void ForgetCheckpoint(SavedGame &game);
	void WriteSceneDataToFile();
	void WriteSnapshot(KRFile &file, bool ofMapStart);
	std::unique_ptr<SavedGame> ReadGame(const char *profile, int32_t slot) const;
	void Restore(const SavedGame &game, bool fromMapStart);
	void ReturnTo(const CampaignMoment &moment);

	CampaignRules m_Rules;
	CampaignState m_State;
	Platoon m_Platoon;
	StatsStore m_Store; // of all levels so far
	CampaignMoment m_MapStart;

	Handle<CheckpointNode> m_pCheckpoint; // the one that is enabled
	bool m_bSniperAvailable = false;
	bool m_bMapFailed = false;
	bool m_bGameCompleted = false;
	bool m_bHardDead = false;

	Playing m_Playing = Playing::Campaign;
	std::string m_sLastSave;      // as its file holds it; empty before the first one
	bool m_bMapSaved = false;     // it is of this very map
	bool m_bKept = false;         // and in the profile's file
	std::string m_sSceneSnapshot; // of the map's start, for all its saves; empty when there is none
	int32_t m_nSaveSlot = -1;
	bool m_bAfterActionSave = false;
	bool m_bRestoring = false;
	// When the two snapshots were taken, on the clock of this run
	KRAbsoluteTime m_tSceneSnapshot;
	KRAbsoluteTime m_tCheckpointSnapshot;
};

extern GameData *gGameData; // the dossier's
