#pragma once

#include "game/flow/campaign/Dossier.h"
#include "game/flow/campaign/GameData.h"
#include "game/flow/campaign/Shot.h"
#include "tests/GameFixture.h"

#include <string>

constexpr Combatant LEADER = {"leader", Combatant::SQUAD, HUMAN_PLAYER, true};
constexpr Combatant BANDIT = {"bandit", Combatant::ENEMY, 2};
constexpr Combatant Mate(int32_t member)
{
	return {"mate", Combatant::SQUAD, member};
}

struct CampaignFiles // outlive the application
{
	std::string m_sScene, m_sScenario;
};

// The whole program with a campaign of two short missions, and a player whose profile is "Miller". Every map is an
// empty scene "plain" with three checkpoints; the second wants game variable 1 above 0. Variable 3 counts its openings.
//
//     mission One_and_all:  level a (map alpha), level b (map bravo, with double points, and map charlie)
//     mission Two:          level c (map delta)
class Campaigner : CampaignFiles, public Game
{
public:
	static constexpr const char *PROFILE = "Miller";

	explicit Campaigner(const char *missionFile = nullptr); // the text of another campaign

	void Begin(uint32_t mission = 0, uint32_t level = 0); // a new game, up to play
	void Resume();                                        // the saved one, up to play or its report
	void Settle();                                        // until no other mode is asked for
	void EnterCheckpoint();                               // the current one
	void PassCheckpoint();                                // whatever it asks for, and through what follows at once
	void FinishMap();

	static void Kill(const Combatant &shooter, int32_t enemies, int32_t healthBefore = 50); // worth 1000 each
	static std::string Describe(); // all that the player could notice of the campaign, but for times
	std::string GetMessage();      // the text of the message box; empty without one

private:
	void MakeMap();
};

struct CampaignTest : GameTest
{
	std::filesystem::path GetSavePath(const char *file = "Game0.txt") const { return m_Save / "data/Halvec0" / file; }
	std::string ReadSave(const char *file = "Game0.txt") const;
	void WriteSave(const std::string &bytes, const char *file = "Game0.txt") const;
};
