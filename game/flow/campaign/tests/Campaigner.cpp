/*
 * Drives a small made-up campaign through the application, so that tests can play, save and resume
 * it and compare the outcome as text. Construction writes the mission text, one shared scene and
 * its scenario as assets, and makes sure a dossier exists for the profile. The play steps then
 * issue script commands and pump frames until the application mode rests, so each step starts from
 * where the last one left the global game data. Describe flattens that state into a string.
 */
#include "game/flow/campaign/tests/Campaigner.h"

#include "engine/files/Chunks.h"
#include "engine/files/KRResourceFile.h"
#include "engine/files/KRURL.h"
#include "engine/scene/NodeFactory.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/script/Commander.h"
#include "engine/ui/PopupMessageField.h"
#include "engine/ui/TextField.h"
#include "game/flow/campaign/CheckpointNode.h"
#include "game/flow/campaign/ProfileFiles.h"
#include "platform/console/console.h"
#include "tests/TestFolders.h"

#include <fstream>
#include <sstream>

namespace
{
// Mission One_and_all has level a with one map and level b with two, so it covers a change of map
// inside a level as well as a change of level. Mission Two covers the change of mission.
constexpr const char *MISSION_FILE = R"([mission]
name One_and_all
airstrikes 3
level a
map alpha 1
level b
map bravo 2
map charlie 1
[mission]
name Two
snipers 1
level c
map delta 1
[playerrating]
roeviolate -5
civkill -10
surrenderkill -25
enemysecured 3
hvtkill 4
hvtsecured 10
teammaterateabove90 2
teammateratebelow60 -7
mp_headshotmade 0.5
mp_halvecdifficulty 1
mp_simulationdifficulty 9
[teamrating]
roeviolate -6
civkill -20
hvtkill 8
enemysecured 50
[diffmods]
scoreadjust 0 0.5
scoreadjust 1 1
scoreadjust 2 1
scoreadjust 3 2
[scoring]
navycross 20000
silverstar 14000
bronzestar 10000
silvereagle 6000
bronzeeagle 3000
harddemos 2 2 2 2
hardcaps 0 3 3 3
marksman 20 4
sharpshooter 50 6
sniper 80 8
exucit 60000
ccucom 30000
ccmeritucom 10300
ccachieve 5000
cccommend 10000
ccservice 20000
legionofmerit 40000
medalofvalor 80000
)";

void Set(Node &node, const char *key, const char *value)
{
	Chunks chunks = Chunks::Setting(key, value);
	node.ListChunks(chunks);
}

// Hands the callback an open file and returns what it wrote. Calls share one path and "wb"
// truncates it, so the bytes must be read back before the next call.
template <class Write>
std::string WriteToBytes(Write write)
{
	static constexpr const char *PATH = "/tmp/made";
	const KRURL locator(PATH);
	KRResourceFile output(&locator, "wb");
	write(output);
	// Closing first gets the buffered output into the file before it is read.
	output.Close();
	KRFile input(PATH, "r");
	return ReadRestOfFile(input);
}

template <class Values>
void Print(std::ostream &text, const char *name, const Values &values)
{
	text << ' ' << name;
	for (const auto &value : values)
		text << ' ' << value;
}

void Print(std::ostream &text, const LevelStats &stats)
{
	for (const PlayerStats &player : stats.players)
	{
		// No space parts rank and promoted: rank 3 with promoted 1 prints as 31.
		text << "\nscore " << player.score << " rating " << player.rating << " rank " << player.rank << player.promoted
		     << " kills " << player.enemiesKilled << '/' << player.oneShotKills << " rounds "
		     << CountRounds(player.rounds) << " man " << player.rosterIndex << " health " << player.carriedHealth;
		Print(text, "medals", player.medals);
	}
	text << "\nteam " << stats.teamRating << " events";
	for (const TimeTagEvent &event : stats.events)
		text << ' ' << event.kind << event.name;
}
} // namespace

Campaigner::Campaigner(const char *missionFile)
{
	// Has to come first, as it fills m_sScene and m_sScenario, which are stored as assets below.
	MakeMap();
	PutAsset("gam", CAMPAIGN_NAME, missionFile ? missionFile : MISSION_FILE);
	PutAsset("scc", "plain", m_sScene);
	for (const char *map : {"alpha", "bravo", "charlie", "delta", "lonely"})
		PutAsset("scn", map, m_sScenario);
	// An existing dossier is kept, so a second Campaigner can carry on from the saves of the
	// first.
	if (Dossier::DossierExists(PROFILE))
		return;
	gDossier->InitDossier();
	gDossier->SetProfileName(PROFILE);
	EXPECT_TRUE(gDossier->SaveDossier());
}

void Campaigner::MakeMap()
{
	KRSceneContainer scene("plain");
	for (const char *name : {"checkpoint1", "checkpoint2", "checkpoint3"})
	{
		Node *checkpoint = CreateRegisteredNode("checkpoint");
		checkpoint->Init(name, true);
		checkpoint->SetScene(&scene);
	}
	Node *opening = CreateRegisteredNode("trigger");
	opening->Init("opening", true);
	opening->SetScene(&scene);
	Set(*opening, "count", "1");
	Set(*opening, "enter", "game.incv(3)");
	// PassCheckpoint sets game variable 1 before it enters a checkpoint.
	Set(*FindHandler<Node>("checkpoint2"), "variable", "1");
	Set(*FindHandler<Node>("checkpoint3"), "final", "1");
	m_sScene = WriteToBytes([&](KRResourceFile &file) { scene.Write(&file); });
	m_sScenario = WriteToBytes([&](KRResourceFile &file) { scene.SaveScenario(file); });
}

void Campaigner::Settle()
{
	for (int frame = 0; frame < 20; ++frame)
	{
		// Waiting before the test means at least one frame runs, even if the modes already agree.
		Wait(0);
		if (app.GetAppMode() == app.GetPendingMode() && app.GetAppMode() != eHALVECS_LOADING)
			return;
	}
	ADD_FAILURE() << "the application does not come to rest in mode " << app.GetAppMode();
}

void Campaigner::Begin(uint32_t mission, uint32_t level)
{
	Run("app.loadmission(" + std::to_string(mission) + "," + std::to_string(level) + ")");
	Settle();
	ASSERT_EQ(app.GetAppMode(), eHALVECS_PLAY);
}

// As the game menu does it
void Campaigner::Resume()
{
	// The mission file is loaded before a scenario is selected from the profile.
	gGameData->LoadGameDataMissionFile(CAMPAIGN_NAME);
	ASSERT_TRUE(gGameData->SetScenario(PROFILE, 0));
	Run(gGameData->IsAfterActionSave() ? "app.loadaargame()" : "app.loadgame()");
	// A briefing would count as rest for Settle, so it has to be advanced past first.
	if (app.GetAppMode() == eHALVECS_LEVEL_BRIEFING)
		Run("app.advance()");
	Settle();
}

void Campaigner::EnterCheckpoint()
{
	// Builds the node name from the current number, so 2 gives checkpoint2.proximity(player); the
	// names given in MakeMap must match.
	Run("checkpoint" + std::to_string(gGameData->GetCheckpoint()) + ".proximity(player)");
}

void Campaigner::PassCheckpoint()
{
	Run("game.setv(1, 1)");
	EnterCheckpoint();
	const CheckpointNode *checkpoint = gGameData->GetCheckpointNode();
	// Settle waits by zero each frame, so the clock is moved on here when play continues with a
	// disabled checkpoint.
	if (app.GetAppMode() == eHALVECS_PLAY && checkpoint && !checkpoint->IsEnabled())
	{
		ConsoleClock::Advance(6000);
		Wait(0);
	}
	Settle();
}

void Campaigner::FinishMap()
{
	// Reads the start once and counts up to the final checkpoint: from 2 it passes two, from above
	// 3 none.
	for (uint32_t checkpoint = gGameData->GetCheckpoint(); checkpoint <= 3; ++checkpoint)
		PassCheckpoint();
}

void Campaigner::Kill(const Combatant &shooter, int32_t enemies, int32_t healthBefore)
{
	for (int32_t enemy = 0; enemy < enemies; ++enemy)
		gGameData->ScoreShot({.shooter = shooter, .victim = BANDIT, .healthBefore = healthBefore, .points = 1000});
}

std::string Campaigner::Describe()
{
	std::ostringstream text;
	const Career &career = gGameData->GetCareer();
	const CampaignProgress &progress = gGameData->GetProgress();
	text << "level " << progress.position.mission << '.' << progress.position.level << " checkpoint "
	     << progress.checkpoint << " finished " << progress.furthestMission << '.' << progress.lastFinishedLevel
	     << " difficulty " << gGameData->GetDifficulty() << " strikes " << gGameData->GetSupport().airStrikesLeft
	     << " variable " << gGameData->GetGameVariable(2) << " enemy rounds " << gGameData->GetTotalEnemyRounds();
	text << "\nrank " << career.rank << " scores " << career.missionScore << ' ' << career.gameScore << " targets "
	     << career.hvtsEliminated << " vehicles " << career.demolitions << ' ' << career.salvage;
	Print(text, "ratings", career.ratings);
	Print(text, "medals", career.medals);

	const PlatoonSaveData &roster = gGameData->GetPlatoon().GetPlatoonData();
	Print(text, "squad", roster.squad);
	for (const PlatoonMember &member : roster.members)
	{
		text << '\n' << member.name << ' ' << member.rank << ' ' << member.gameScore << ' ' << member.dead;
		Print(text, "medals", member.medals);
	}
	Print(text, gGameData->GetLevelStats());
	return text.str();
}

std::string Campaigner::GetMessage()
{
	// Without a popup the result is an empty string, the same as for a popup with no text.
	return app.GetPopupMessage() ? app.GetPopupMessage()->GetTextField()->GetText() : "";
}

std::string CampaignTest::ReadSave(const char *file) const
{
	return ReadWholeFile(GetSavePath(file));
}

void CampaignTest::WriteSave(const std::string &bytes, const char *file) const
{
	// The temporary stream closes at the end of the statement, so the file can be read on return.
	std::ofstream(GetSavePath(file), std::ios::binary) << bytes;
}
