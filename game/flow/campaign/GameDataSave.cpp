#include "game/flow/campaign/GameData.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/audio/SoundSystem.h"
#include "engine/files/KRFile.h"
#include "engine/files/SnapshotStream.h"
#include "engine/foundation/KRScan.h"
#include "engine/scene/cameras/CameraManager.h"
#include "engine/script/Commander.h"
#include "engine/script/TimeManager.h"
#include "engine/settings/KRLanguageStrings.h"
#include "engine/ui/FieldList.h"
#include "game/ai/AIManager.h"
#include "game/flow/HalvecsApp.h"
#include "game/flow/campaign/CheckpointNode.h"
#include "game/flow/campaign/Dossier.h"
#include "game/flow/campaign/ProfileFiles.h"
#include "platform/wii/SaveLoadSystem.h"

#include <algorithm>
#include <utility>

namespace
{
// The snapshot of the map's start waits here, to be copied into each save of that map.
constexpr const char *SCENE_SNAPSHOT = "/tmp/snap_scene";
constexpr int32_t THE_SLOT = 0;                 // a profile has one saved game
constexpr int32_t VISIT_SLOT = 1;               // beside it, and only for this run
constexpr uint32_t SETTLING_MILLISECONDS = 500; // after a restart, for the spawners to bring everybody back

std::string GetGameFile(int32_t slot)
{
	return StrFormat("Game%d.txt", slot);
}

void RestoreObject(const MapSnapshot::Object &object)
{
	CommandHandler *handler = gCommander->FindCommandHandler(object.name.c_str());
	if (!handler)
		return;
	KRFile file;
	file.Open(object.bytes.data(), static_cast<uint32_t>(object.bytes.size()), "rb", object.name.c_str());
	gSnapshot.pReading = &file;
	handler->SnapshotRestart();
	gSnapshot.pReading = nullptr;
}

// The application comes first: it clears away what the others then bring back.
void RestoreObjects(const MapSnapshot &snapshot)
{
	for (const bool application : {true, false})
		for (const MapSnapshot::Object &object : snapshot.objects)
			if ((object.name == gHalvecsApp->GetName()) == application)
				RestoreObject(object);
}

bool KeepSceneSnapshot(const MapSnapshot &snapshot)
{
	KRFile file(SCENE_SNAPSHOT, "w");
	file.Write(snapshot.bytes.data(), static_cast<uint32_t>(snapshot.bytes.size()), 1);
	return file.Close();
}
} // namespace

// ---- Saving

bool GameData::CanBeSaved() const
{
	CampaignPosition position = GetPosition();
	if (m_bAfterActionSave)
		position.map = 0;
	return !m_bSingleScene && GetTable().HasMap(position) && (!m_bHardDead || m_nSaveSlot >= 0);
}

int32_t GameData::GetFileSlot() const
{
	return m_bVisit ? VISIT_SLOT : THE_SLOT;
}

void GameData::PerformAARSnapshot()
{
	m_bAfterActionSave = true;
	gDossier->SaveGame();
	m_bAfterActionSave = false;
}

bool GameData::SaveGame(const char *profile, int32_t slot)
{
	if (!CanBeSaved())
		return false;
	m_bRestoring = false;

	std::string sceneSnapshot;
	if (!m_bAfterActionSave)
	{
		for (int32_t player = 0; player < PLAYERS; ++player)
			GatherRespawnData(player);
		StoreLevelStats();
		const bool atStart = GetCheckpoint() <= FIRST_CHECKPOINT;
		if (atStart && !m_bSceneSnapshot)
			m_bSceneSnapshot = WriteSceneDataToFile();
		if (m_bSceneSnapshot)
		{
			KRFile file(SCENE_SNAPSHOT, "r");
			sceneSnapshot = ReadRestOfFile(file);
		}
		if (atStart && sceneSnapshot.empty())
			return false; // nobody could load it; later ones have a checkpoint to go back to
	}

	const KRAbsoluteTime now = gTimeManager->GetGameTime();
	if (!WriteProfileFile(gSaveLoadSystem->IndexFromProfileName(profile), GetGameFile(GetFileSlot()),
	                      [&](KRFile &file) { Snapshot(file, sceneSnapshot); }))
		return false;
	m_tCheckpointSnapshot = now;
	m_nSaveSlot = slot;
	m_bMapSaved = !m_bAfterActionSave;
	return true;
}

bool GameData::SaveLastCheckpoint(const char *profile, int32_t slot)
{
	const std::unique_ptr<SavedGame> game = ReadGame(profile, GetFileSlot());
	if (!m_bMapSaved || game->status != SaveStatus::Good)
		return false;
	if (GetCheckpoint() <= FIRST_CHECKPOINT && game->mapStart)
	{
		game->header.campaign = game->mapStart->campaign; // he has restarted the map since
		game->checkpoint.reset();
	}
	if (game->header.campaign.state.progress.checkpoint != GetCheckpoint())
		return false; // the disk was full when he reached it

	const auto write = [&](KRFile &file)
	{
		WriteSaveHeader(file, false, game->header);
		WriteStatsToFile(file, game->store);
		for (const std::optional<MapSnapshot> &snapshot : {game->mapStart, game->checkpoint})
			if (snapshot)
				file.Write(snapshot->bytes.data(), 1, static_cast<uint32_t>(snapshot->bytes.size()));
		FillSavedGame(file);
	};
	if (!WriteProfileFile(gSaveLoadSystem->IndexFromProfileName(profile), GetGameFile(THE_SLOT), write))
		return false;
	EndVisit();
	m_nSaveSlot = slot;
	return true;
}

void GameData::Snapshot(KRFile &file, const std::string &sceneSnapshot)
{
	SaveHeader header = {gTimeManager->GetDateTimeString(), m_bAfterActionSave, {m_State, m_Platoon.GetPlatoonData()}};
	CampaignProgress &progress = header.campaign.state.progress;
	if (m_bAfterActionSave)
	{
		progress.position.map = 0;
		progress.checkpoint = FIRST_CHECKPOINT;
	}
	WriteSaveHeader(file, m_bHardDead, header);
	WriteStatsToFile(file, m_Store);
	file.Write(sceneSnapshot.data(), 1, static_cast<uint32_t>(sceneSnapshot.size()));
	if (progress.checkpoint > FIRST_CHECKPOINT)
		WriteSnapshot(file, false);
	FillSavedGame(file);
}

bool GameData::WriteSceneDataToFile()
{
	KRFile file(SCENE_SNAPSHOT, "w");
	WriteSnapshot(file, true);
	m_tSceneSnapshot = gTimeManager->GetGameTime();
	return file.Close();
}

// Whoever keeps state across a restart answers "ssav" with a chunk of his own.
void GameData::WriteSnapshot(KRFile &file, bool ofMapStart)
{
	WriteSnapshotHead(file, ofMapStart, gTimeManager->GetGameTime(), {m_State, m_Platoon.GetPlatoonData()});
	gSnapshot.pWriting = &file;
	gSnapshot.nObjectChunk = ofMapStart ? CHUNK_SCENE_OBJECT : CHUNK_CHECKPOINT_OBJECT;
	gCommander->BroadcastCommand(0, "ssav", nullptr, 0);
	gSnapshot.pWriting = nullptr;
}

void GameData::DeleteSceneSnapshot()
{
	if (std::exchange(m_bSceneSnapshot, false))
		gSaveLoadSystem->DeleteSaveFile(SCENE_SNAPSHOT);
}

bool GameData::DeleteGame(const char *profile, int32_t slot)
{
	return DeleteProfileFile(gSaveLoadSystem->IndexFromProfileName(profile), GetGameFile(slot));
}

// ---- Loading

std::unique_ptr<SavedGame> GameData::ReadGame(const char *profile, int32_t slot) const
{
	const int32_t profileSlot = gSaveLoadSystem->IndexFromProfileName(profile);
	const std::string file = GetGameFile(slot);
	return std::make_unique<SavedGame>(GetProfileFolder(profileSlot) + "/" + file, ReadProfileFile(profileSlot, file),
	                                   m_Platoon.GetPlatoonData());
}

bool GameData::SetScenario(const char *profile, int32_t slot)
{
	const std::unique_ptr<SavedGame> game = ReadGame(profile, slot);
	if (game->status != SaveStatus::Good)
		return false;
	const CampaignState &saved = game->header.campaign.state;
	SetDifficulty(saved.variables[0]);
	m_bAfterActionSave = game->header.afterAction;
	if (m_bAfterActionSave)
		return true;
	m_State.table = saved.table;
	m_State.progress.position = saved.progress.position;
	gHalvecsApp->SetScenario(GetCurrentMap().name.c_str());
	return true;
}

bool GameData::LoadGame(const char *profile, int32_t slot)
{
	const std::unique_ptr<SavedGame> game = ReadGame(profile, slot);
	if (game->status != SaveStatus::Good)
		return false;
	m_bSingleScene = m_bVisit = m_bGameCompleted = m_bHardDead = false;
	m_nSaveSlot = slot;
	m_bMapSaved = !game->header.afterAction;
	// The times in the file are of another run's clock. All that is there now is older than both snapshots.
	m_tSceneSnapshot = m_tCheckpointSnapshot = gTimeManager->GetGameTime();
	DeleteSceneSnapshot();
	m_bSceneSnapshot = game->mapStart && KeepSceneSnapshot(*game->mapStart);
	m_MapStart = game->mapStart ? game->mapStart->campaign : game->header.campaign;
	Restore(*game, !game->checkpoint);
	return true;
}

bool GameData::SnapRestart(RestartMode mode)
{
	if (mode == RESTART_SAVED_GAME)
		return gDossier->LoadGame();
	if (m_bHardDead)
		return false;

	std::unique_ptr<SavedGame> game = ReadGame(gDossier->GetProfileName(), GetFileSlot());
	if (game->status == SaveStatus::Unreadable) // one failure of the disk would cost the checkpoint
		game = ReadGame(gDossier->GetProfileName(), GetFileSlot());
	const bool fromMapStart = mode == RESTART_MAP || !game->checkpoint;
	if (!m_bMapSaved || game->status != SaveStatus::Good || (fromMapStart && !game->mapStart))
	{
		ReturnTo(m_MapStart);
		return false;
	}
	Restore(*game, fromMapStart);
	return true;
}

bool GameData::HasCheckpointToGoBackTo() const
{
	return m_bMapSaved && GetCheckpoint() > FIRST_CHECKPOINT;
}

bool GameData::IsMapSaveUnreadable() const
{
	return m_bMapSaved && GetSaveStatus(gDossier->GetProfileName(), GetFileSlot()) == SaveStatus::Unreadable;
}

void GameData::ReturnTo(const CampaignMoment &moment)
{
	m_State = moment.state;
	SetCheckpoint(moment.state.progress.checkpoint);
	m_Platoon.SetPlatoonData(moment.roster);
}

void GameData::Restore(const SavedGame &game, bool fromMapStart)
{
	gAudioManager->StopAllSounds(false);
	gSoundSystem->StopPausedMusic();
	gAudioManager->ResetVolumeScalar();
	gCommander->ClearEventQueue();
	gAIManager->SetActive(false);
	gHalvecsApp->RestoreAllViewports();

	const std::optional<MapSnapshot> &snapshot = fromMapStart ? game.mapStart : game.checkpoint;
	ReturnTo(snapshot ? snapshot->campaign : game.header.campaign);
	if (fromMapStart && snapshot)
		ForgetMapFacts(); // an older save holds what the map before has left
	m_Store = game.store;
	m_bAfterActionSave = game.header.afterAction;
	m_bRestoring = !m_bAfterActionSave;
	m_bMapFailed = false;
	SetAirstrikeCallInProgress(false); // a strike that comes back says so by itself
	gSnapshot.tTaken = fromMapStart ? m_tSceneSnapshot : m_tCheckpointSnapshot;
	if (snapshot)
		RestoreObjects(*snapshot);
	gHalvecsApp->RestoreAllViewports();

	if (CheckpointNode *checkpoint = m_pCheckpoint.Get())
		checkpoint->Disable(); // it begins anew also when it stays the current one
	ActivateCheckpoint();
	gCameraManager->SwitchAllAtNextRefresh();
	gCommander->AddEvent("game.rclear()", SETTLING_MILLISECONDS);
	gCommander->AddEvent("aim.active(1)", SETTLING_MILLISECONDS);
}

// ---- Lists of saved games

SaveStatus GameData::GetSaveStatus(const char *profile, int32_t slot) const
{
	return ReadGame(profile, slot)->status;
}

std::optional<CampaignPosition> GameData::FindSavedPosition(const char *profile, int32_t slot) const
{
	const std::unique_ptr<SavedGame> game = ReadGame(profile, slot);
	if (game->status != SaveStatus::Good)
		return std::nullopt;
	return game->header.campaign.state.progress.position;
}

bool GameData::GameIsHardDead(const char *profile, int32_t slot) const
{
	return GetSaveStatus(profile, slot) == SaveStatus::HardDead;
}

std::string GameData::GetDisplayName(const char *profile, int32_t slot) const
{
	static constexpr const char *DIFFICULTY_NAMES[DIFFICULTIES] = {"REC", "HAL", "GUN", "SIM"};
	const std::unique_ptr<SavedGame> game = ReadGame(profile, slot);
	if (game->status == SaveStatus::Empty)
		return "";
	if (game->status == SaveStatus::Damaged || game->status == SaveStatus::Unreadable)
		return Translate("damaged_slot");
	if (game->status == SaveStatus::HardDead)
	{
		const char *epitaph = gHalvecsApp->GetLanguageString("died_hardcore");
		return epitaph ? epitaph : "R.I.P.";
	}

	const CampaignState &saved = game->header.campaign.state;
	const std::string mission = Translate(StrFormat("port_mission%d", saved.progress.position.mission + 1));
	const std::string date = game->header.date.substr(0, game->header.date.find('\n'));
	return StrFormat("%s, %s, %s", DIFFICULTY_NAMES[saved.variables[0]], mission.c_str(), date.c_str());
}

void GameData::AddGamesToList(FieldList &list) const
{
	static constexpr int32_t LONGEST_SHOWN = 1024;
	const std::string name = GetDisplayName(gDossier->GetProfileName(), THE_SLOT);
	list.AddItem((name.empty() ? Translate("generic_empty_slot") : name).c_str(), 0, LONGEST_SHOWN);
}
