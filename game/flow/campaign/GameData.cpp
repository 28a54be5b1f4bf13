#include "game/flow/campaign/GameData.h"

#include "engine/foundation/KRText.h"
#include "engine/foundation/Random.h"
#include "game/flow/HalvecsApp.h"
#include "game/flow/campaign/Dossier.h"
#include "platform/console/os.h"
#include "platform/wii/SaveLoadSystem.h"

#include <algorithm>

GameData *gGameData = nullptr;

GameData::GameData() : m_Platoon("platoon")
{
	gGameData = this;
	RegisterAs("game");
}

GameData::~GameData()
{
	gGameData = nullptr;
}

void GameData::LoadGameDataMissionFile(const char *name)
{
	ReadMissionFile(name, m_State.table, m_Rules);
	m_Playing = Playing::Campaign;
}

void GameData::InitNewGame(const char *missionFile)
{
	KRSeedRand(static_cast<uint32_t>(OSGetTime()));
	m_State = {};
	LoadGameDataMissionFile(missionFile);
	m_bHardDead = false;
	m_nSaveSlot = -1;
	StartGameAt({});
	gHalvecsApp->RequestMode(gHalvecsApp->IsQuoteFirst() ? eHALVECS_LEVEL_QUOTE : eHALVECS_TUTORIAL_INTRO);
}

void GameData::SetSingleSceneMission(const char *scene)
{
	if (FindSceneInGameData(scene))
		m_Playing =
		    gSaveLoadSystem->HasStartedGameForProfile(gDossier->GetProfileName()) ? Playing::Visit : Playing::Campaign;
	else
	{
		m_Playing = Playing::Outside;
		const CampaignLevel level = {scene, {{scene, 1}}};
		m_State.table.missions = {{scene, {level}, SUPPORT_ALLOWANCE, SUPPORT_ALLOWANCE}};
		m_State.progress.position = {};
	}
	StartGameAt(GetPosition());
	gHalvecsApp->SetScenario(scene);
	gHalvecsApp->RequestMode(eHALVECS_LOADING);
}

bool GameData::FindSceneInGameData(const char *upperCaseScene)
{
	for (int32_t mission = 0; mission < MOST_MISSIONS; ++mission)
		for (int32_t level = 0; level < MOST_LEVELS; ++level)
			for (CampaignPosition place = {mission, level}; GetTable().HasMap(place); ++place.map)
				if (UpperCase(GetTable().GetMap(place).name) == upperCaseScene)
				{
					m_State.progress.position = place;
					return true;
				}
	return false;
}

void GameData::LoadMission(uint32_t mission, uint32_t level)
{
	const CampaignPosition place = {static_cast<int32_t>(mission), static_cast<int32_t>(level)};
	if (!GetTable().HasMap(place))
		return;
	m_State.progress.position = place;
	GrantSupport();
	SelectMap();
}

// Nothing is left of an earlier game but the table and how the game is played.
void GameData::StartGameAt(CampaignPosition position)
{
	m_State.progress = {.position = position};
	m_State.career = {};
	m_State.support = {};
	m_Store = {};
	m_bGameCompleted = m_bAfterActionSave = m_bKept = false;

	m_Platoon.ResetPlatoon();
	m_Platoon.ChooseTeam();
	GrantSupport();
	BeginLevel();
}

void GameData::GrantSupport()
{
	m_State.support.airStrikesLeft = GetCurrentMission().airStrikes;
	m_State.support.snipersLeft = GetCurrentMission().snipers;
}

void GameData::BeginLevel()
{
	ClearStats();
	AwardMedal(ALL_PLAYERS, MEDAL_COMBAT_ACTION, true); // for whoever is new
	SelectMap();
}

// The map at the current position is the next to be loaded.
void GameData::SelectMap()
{
	LeaveMap();
	m_State.progress.mapScoreFactor = GetCurrentMap().scoreFactor;
	gHalvecsApp->SetScenario(GetCurrentMap().name.c_str());
}

void GameData::BeginMap()
{
	LeaveMap();
	m_bMapSaved = false;
	m_sLastSave.clear();
	std::fill(m_State.variables.begin() + 1, m_State.variables.end(), 0); // each map gives them another meaning
	m_MapStart = {m_State, m_Platoon.GetPlatoonData()};
}

void GameData::LeaveMap()
{
	m_pCheckpoint = nullptr;
	SetCheckpoint(FIRST_CHECKPOINT);
	m_State.support.airStrikeInProgress = m_State.support.sniperInProgress = false;
	m_bSniperAvailable = m_bMapFailed = m_bRestoring = false;
	DeleteSceneSnapshot();
}

std::string GameData::GetCurrentMissionName(bool blanks) const
{
	std::string name = GetCurrentMission().name;
	if (blanks)
		std::ranges::replace(name, '_', ' ');
	return name;
}

bool GameData::IsEndOfMission() const
{
	return m_bGameCompleted || GetPosition().level + 1 >= std::ssize(GetCurrentMission().levels);
}

bool GameData::IsEndOfGame() const
{
	return m_bGameCompleted || GetPosition().mission + 1 >= std::ssize(GetTable().missions);
}

void GameData::SetDifficulty(int32_t difficulty)
{
	if (IsDifficulty(difficulty))
		m_State.variables[0] = difficulty;
}
