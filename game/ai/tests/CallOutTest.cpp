/*
 * Checks which spoken line an event brings out of a soldier, and when a team counts as being in
 * combat. Encounter sets up the player, his mate and two enemies with thinking switched off, and
 * its helpers report sights, hits and pinning straight to the brains and the manager. The tables
 * pair a line with such an event, and the loops play each pair in a new Encounter and wait for the
 * right man to say it.
 */
#include "engine/script/TimeManager.h"
#include "game/ai/AIManager.h"
#include "game/characters/CharacterVoice.h"
#include "game/flow/campaign/GameData.h"
#include "tests/BattleScene.h"

#include <gtest/gtest.h>

namespace
{
// The player looks along +X. Nobody thinks, so nothing is said but what a case brings about.
struct Encounter : BattleScene
{
	// The four characters below are member initialisers, so they are already in the scene when
	// this body runs and the wait applies to them too.
	Encounter()
	{
		// The line for the player's injury goes by his rank, see "injury_corporal" below.
		gGameData->GetPlayerStats(HUMAN_PLAYER).rank = RANK_CORPORAL;
		gAIManager->SetActive(false);
		Run(2.1f); // until the teams may speak
	}

	bool Hears(const SkinnedCharacterNode &speaker, const char *line)
	{
		return RunUntil([&] { return speaker.GetVoice().IsSaying(line); }, 2.5f);
	}

	Encounter &MakeSniper()
	{
		Arm(enemy, "rifle_svd");
		return *this;
	}
	Encounter &MakeBesk(SkinnedCharacterNode &man)
	{
		man.GetIdentity().m_nHVT = 2;
		return *this;
	}

	void SeeEnemy() { mate.GetAI()->SenseTarget(enemy, {}, 1, {}, false, true); }
	// Both sides must know of each other first: the enemy has to be aiming at the mate, and the
	// mate has to have the enemy as a target, before he is told that he is pinned.
	void PinMate()
	{
		enemy.GetAI()->SetAimTarget(enemy.GetAI()->AddTarget(mate, 1));
		mate.GetAI()->AddTarget(enemy, 1);
		mate.GetAI()->ReactToBeingPinned();
	}
	// Reports a hit without a bullet. The health before it is always full, so healthLeft alone
	// says how bad it was.
	static void Hit(SkinnedCharacterNode &shooter, SkinnedCharacterNode &victim, int32_t healthLeft)
	{
		gAIManager->ReactToShot(&shooter, &victim, FULL_HEALTH, healthLeft);
	}
	void HitMateFrom(float x, float y)
	{
		enemy.SetPos({x, y, 0});
		Hit(enemy, mate, 90);
	}

	SkinnedCharacterNode &player = AddPlayer();
	SkinnedCharacterNode &mate = AddMate("mate", {-100, 0, 0});
	SkinnedCharacterNode &enemy = AddFighter("enemy", {500, 0, 0}, 0, TACTIC_NONE);
	SkinnedCharacterNode &comrade = AddFighter("comrade", {500, 100, 0}, 0, TACTIC_NONE);
};

struct CallOut
{
	const char *line;
	// A plain function pointer, so the lambdas in the tables can capture nothing and get all they
	// need from the Encounter.
	void (*happen)(Encounter &);
};
} // namespace

TEST(CallOuts, AMateTellsWhatHeSeesAndSuffersSlow)
{
	using E = Encounter;
	// For the clock lines, +X is twelve and -Y is to the right: a shot from (0, -500) is "fire3"
	// and one from (0, 500) is "fire9".
	const CallOut CASES[] = {
	    {"surprise_enemy", [](E &e) { e.SeeEnemy(); }},
	    {"warning_sniper", [](E &e) { e.MakeSniper().SeeEnemy(); }},
	    {"besksighted", [](E &e) { e.MakeBesk(e.enemy).SeeEnemy(); }},
	    {"beskeliminated", [](E &e) { e.MakeBesk(e.enemy).Hit(e.mate, e.enemy, 0); }},
	    {"fire12", [](E &e) { e.HitMateFrom(500, 100); }},
	    {"fire3", [](E &e) { e.HitMateFrom(0, -500); }},
	    {"fire6", [](E &e) { e.HitMateFrom(-500, 100); }},
	    {"fire9", [](E &e) { e.HitMateFrom(0, 500); }},
	    {"wound_major_random", [](E &e) { e.Hit(e.enemy, e.mate, 15); }},
	    {"ambient_doing", [](E &e) { e.Hit(e.player, e.mate, 100); }},
	    {"injury_corporal", [](E &e) { e.Hit(e.enemy, e.player, 0); }},
	    {"opforpinned", [](E &e) { e.PinMate(); }},
	    {"sniperpinned", [](E &e) { e.MakeSniper().PinMate(); }},
	    {"warning_incoming", [](E &) { gAIManager->ReactToArtillery({}, 100, false, false); }},
	};
	for (const auto &[line, happen] : CASES)
	{
		// Made anew for each case, so that a line spoken in one cannot delay or silence the next.
		Encounter scene;
		happen(scene);
		EXPECT_TRUE(scene.Hears(scene.mate, line)) << line;
	}
}

TEST(CallOuts, AnEnemyWarnsHisBand)
{
	using E = Encounter;
	const CallOut CASES[] = {
	    {"intense_that_random", [](E &e) { e.enemy.GetAI()->SenseTarget(e.mate, {}, 1); }},
	    {"signal_whistle", [](E &e) { e.enemy.GetTeam()->NotifyTeamOfTarget(e.player, *e.enemy.GetAI(), true); }},
	    {"intense_alarm_random", [](E &e) { gAIManager->ReactToLightsOut(&e.GetScene()); }},
	    {"intense_shot",
	     [](E &e)
	     {
		     e.Hit(e.comrade, e.mate, 0);
		     e.Run(1); // the comrade speaks first
	     }},
	    {"intense_strike", [](E &e) { gAIManager->ReactToArtillery(e.enemy.GetPos(), 200, true, true); }},
	    {"warning_besk",
	     [](E &e)
	     {
		     e.enemy.GetAI()->AddTarget(e.player, 1); // or he would first ask who is there
		     // It is the comrade who is marked and falls; the enemy whose voice is awaited stays
		     // unhurt.
		     e.MakeBesk(e.comrade).Hit(e.player, e.comrade, 0);
	     }},
	};
	for (const auto &[line, happen] : CASES)
	{
		Encounter scene;
		happen(scene);
		EXPECT_TRUE(scene.Hears(scene.enemy, line)) << line;
	}
}

TEST(Team, IsInCombatWhileAMateIsSureOfAnEnemyAndAMomentLonger)
{
	Encounter scene;
	scene.Run(1);
	const auto isInCombatAfter = [&](float seconds)
	{
		scene.Run(seconds);
		return scene.player.GetTeam()->IsInCombat(gTimeManager->GetGameTime());
	};
	HalvecsAI &brain = *scene.mate.GetAI();
	// Aiming at someone is not enough while the surity is 0.5; raised to 1 below, it is.
	brain.SetAimTarget(brain.SenseTarget(scene.enemy, {}, 0.5f));
	EXPECT_FALSE(isInCombatAfter(0.1f));
	brain.SenseTarget(scene.enemy, {}, 1);
	EXPECT_TRUE(isInCombatAfter(0.1f));
	brain.RemoveTargetNode(&scene.enemy);
	// With the target gone, combat lasts beyond 1.5 seconds but is over by 2.5, as the lambda's
	// waits add up.
	EXPECT_TRUE(isInCombatAfter(1.5f));
	EXPECT_FALSE(isInCombatAfter(1));
}
