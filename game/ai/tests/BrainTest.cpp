/*
 * Runs small scripted battles and checks what the soldiers' brains do in them: whose turn it is to
 * think, who has a brain at all, and how orders, scripts and hits change tactic, target and
 * nerves. Most tests build a BattleScene, change it through gAIManager, a brain or a console
 * command, step the scene, and then read the brain back. The nerve tests rest on a pair of
 * helpers: Calm puts a man's morale and discipline in the middle, and ExpectAffected reckons from
 * that middle what the named affecters should have left. A man must therefore be calmed before his
 * nerves are compared.
 */
#include "engine/foundation/Random.h"
#include "engine/script/TimeManager.h"
#include "game/ai/AIManager.h"
#include "game/ai/squads/LookedAt.h"
#include "game/weapons/WeaponNode.h"
#include "tests/BattleScene.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <sstream>
#include <tuple>

namespace
{
using Soldiers = std::vector<Handle<SkinnedCharacterNode>>;

// Each is 20 thick, 400 long and 44 high; the two stand 600 apart, with the open ground between
// them.
const std::vector<BattleScene::Box> PARAPETS = {{{-320, -200, 0}, {-300, 200, 44}}, {{300, -200, 0}, {320, 200, 44}}};

// Three against three, behind the parapets
Soldiers StartFight(BattleScene &scene)
{
	Soldiers soldiers;
	for (int i = 0; i < 6; ++i)
	{
		// Odd numbers stand on the +X side and look back along -X, and pairs share a y. For i = 3,
		// side is 1, y is 150 * (1 - 1) = 0 and heading is 180.
		const float side = i % 2 ? 1 : -1, y = 150.0f * static_cast<float>(i / 2 - 1), heading = i % 2 ? 180 : 0;
		// The cover lies 25 behind the outer face of the parapet (345 against 320), and the man
		// starts 155 farther back, so he has to run to it.
		scene.AddCover({side * 345, y, 0}, heading, COVER_POP_UP);
		soldiers.push_back(&scene.AddFighter(("man" + std::to_string(i)).c_str(), {side * 500, y, 0}, heading,
		                                     i < 2 ? TACTIC_AGGRESSIVE : TACTIC_CAUTIOUS,
		                                     i % 2 ? SoldierScene::ENEMY_TEAM : 1));
	}
	return soldiers;
}

// Morale and discipline after these affecters, for one who began in the middle
std::pair<float, float> GetNervesAfter(const char *affecters)
{
	// With an empty string the loop below does not run, and the untouched middle comes back:
	// nobody's nerves should have moved.
	std::pair nerves = {0.5f, 0.5f};
	std::istringstream names(affecters);
	for (std::string name; names >> name;)
	{
		// The result is dereferenced unchecked, so a name given here must be one that the manager
		// has loaded.
		const Affecter &affecter = *gAIManager->FindAffecter(name.c_str());
		// The floor of zero is applied after each affecter and not to the sum, so the order of
		// names can matter: 0.5 - 0.6 + 0.2 gives 0.2 here, not 0.1. There is no upper limit.
		nerves.first = std::max(0.0f, nerves.first + affecter.morale.fPermanent + affecter.morale.fTemporary);
		nerves.second =
		    std::max(0.0f, nerves.second + affecter.discipline.fPermanent + affecter.discipline.fTemporary);
	}
	return nerves;
}

// Wipes both traits before setting them, so nothing temporary is left over from an earlier case.
// The man must have a brain.
void Calm(const SkinnedCharacterNode &soldier)
{
	for (PsycheModelTrait *trait : {&soldier.GetAI()->GetMoraleTrait(), &soldier.GetAI()->GetDisciplineTrait()})
	{
		*trait = {};
		trait->m_fPermanentModifier = 0.5f;
		trait->Update(0);
	}
}

void ExpectAffected(const SkinnedCharacterNode &soldier, const char *affecters)
{
	const auto [morale, discipline] = GetNervesAfter(affecters);
	EXPECT_NEAR(soldier.GetAI()->GetMorale(), morale, 1e-4f) << soldier.GetName() << ": " << affecters;
	EXPECT_NEAR(soldier.GetAI()->GetDiscipline(), discipline, 1e-4f) << soldier.GetName() << ": " << affecters;
}
} // namespace

TEST(AIManager, ThePlayersTeamThinksInEachFrameAndTheOthersInTurn)
{
	BattleScene scene;
	scene.AddPlayer({-1500, 0, 0});
	// The mate has index 0 and man i has index i + 1, so brains[3] below is man2.
	std::vector<HalvecsAI *> brains = {scene.AddMate("mate", {-1500, 100, 0}).GetAI()};
	for (int i = 0; i < 6; ++i)
		brains.push_back(
		    scene.AddFighter(("man" + std::to_string(i)).c_str(), {1500, 100.0f * i, 0}, 0, TACTIC_NONE).GetAI());
	// A hidden man must not use up a turn either. The 100 thinks in 300 frames are shared by five,
	// 20 for each; with six it would be under 17.
	brains[3]->GetCharacter().SetVisible(false);
	scene.Command("aim.refr(40)");

	std::vector<int> thinks(brains.size());
	for (int frame = 0; frame < 300; ++frame)
	{
		scene.Step();
		// A brain's clock equals the game time just in those frames in which it has thought, so
		// the comparison counts thinks without a hook in the brain.
		for (size_t i = 0; i < brains.size(); ++i)
			thinks[i] += brains[i]->GetNow() == gTimeManager->GetGameTime();
	}
	EXPECT_EQ(thinks[0], 300);
	EXPECT_EQ(thinks[3], 0);
	for (const int i : {1, 2, 4, 5, 6})
		EXPECT_NEAR(thinks[i], 20, 1) << "a think in every third frame, among five";

	// Switched off, even the mate's clock stays behind, though he thought in each frame before.
	scene.Command("aim.active(0)");
	scene.Step();
	EXPECT_LT(brains[0]->GetNow(), gTimeManager->GetGameTime());
}

TEST(AIManager, NobodyHasTwoBrainsAndNoneOutlivesHisMan)
{
	BattleScene scene;
	std::vector<SkinnedCharacterNode *> men;
	// Runs one past the limit on purpose: the last man must be refused a brain.
	for (int i = 0; i <= AIManager::MAX_BRAINS; ++i)
	{
		men.push_back(
		    &scene.AddCharacter("farmer", ("man" + std::to_string(i)).c_str(), NO_TEAM, {0, 35.0f * i - 3500, 0}));
		EXPECT_EQ(gAIManager->CreateAIForCharacter(*men[i]) != nullptr, i < AIManager::MAX_BRAINS);
	}
	// One brain goes with its man. Deleting the player must not lower the count again, and asking
	// for a second brain for man6 must not raise it.
	delete men[5];
	delete &scene.AddPlayer(); // who has none
	scene.Command("aim.addai(man6)");
	EXPECT_EQ(gAIManager->GetNumBrains(), AIManager::MAX_BRAINS - 1);
	// The literal 200 is tied to MAX_BRAINS: it is the index of the man refused above, who now
	// gets the place that was freed. If the limit changes, this name and index must change too.
	scene.Command("aim.addai(man200)");
	EXPECT_NE(men[200]->GetAI(), nullptr);

	// Death takes the brain at the next step while the body stays, so the pointer in men[9] may
	// still be used.
	men[9]->GetWounds().SetHealthLevel(DEAD_HEALTH);
	scene.Step();
	EXPECT_EQ(men[9]->GetAI(), nullptr);
	EXPECT_EQ(gAIManager->GetNumBrains(), AIManager::MAX_BRAINS - 1);
}

TEST(AIManager, AWantedManHoldsEveryCheckpointUntilHeIsDown)
{
	BattleScene scene;
	SkinnedCharacterNode &man = scene.AddFighter("man", {}, 0, TACTIC_NONE);
	EXPECT_TRUE(gAIManager->GetAllCheckpointAICleared(1)) << "no spawner of that checkpoint has made him";
	// Zero is a real value here and not "none": the checkpoint counted as cleared before this line
	// and does not after it.
	man.GetIdentity().m_nHVT = 0;
	EXPECT_FALSE(gAIManager->GetAllCheckpointAICleared(1));
	man.GetWounds().SetHealthLevel(0);
	EXPECT_TRUE(gAIManager->GetAllCheckpointAICleared(1));
}

TEST(AIManager, TheSameFightTwiceIsTheSameToTheLastBit)
{
	// The scene is local to the lambda, so the first battle is torn down before the second is
	// built from the same seed.
	const auto fight = []
	{
		BattleScene scene(PARAPETS, 7);
		const Soldiers soldiers = StartFight(scene);
		scene.Run(12);
		// One more random number is drawn at the end. It would differ if the two fights had drawn
		// a different number of times, even with all the men in the same places.
		std::vector<float> state = {RandomShare()};
		int32_t health = 0;
		// A man who is gone adds nothing, so a different number of survivors also shows, as a
		// different length.
		for (const auto &handle : soldiers)
			if (const SkinnedCharacterNode *man = handle.Get())
			{
				state.insert(state.end(),
				             {man->GetPos().x, man->GetPos().y, man->GetYaw(), man->GetWounds().GetShotStress()});
				health += man->GetWounds().GetHealth();
			}
		EXPECT_LT(health, 6 * FULL_HEALTH) << "else it was no fight";
		return state;
	};
	EXPECT_EQ(fight(), fight());
}

TEST(AIManager, AnybodyMayBeDeletedInTheMiddleOfAFight)
{
	for (uint32_t seed = 1; seed <= 4; ++seed)
	{
		BattleScene scene(PARAPETS, seed);
		Soldiers soldiers = StartFight(scene);
		// Each seed begins the deletions with another man: seed 1 deletes man1 first and man0
		// last, seed 4 begins with man4.
		std::rotate(soldiers.begin(), soldiers.begin() + seed, soldiers.end());
		for (const auto &soldier : soldiers)
		{
			scene.Run(RandomBetween(0.1f, 2.5f));
			// The handle may already be empty by now, and deleting null does nothing.
			delete soldier.Get();
		}
		scene.Run(1);
		EXPECT_EQ(gAIManager->GetNumBrains(), 0);
	}
}

TEST(Brain, AScriptForcesATacticOnceOrLocksIt)
{
	BattleScene scene;
	SkinnedCharacterNode &man = scene.AddEnemy("man");
	scene.Arm(man, "rifle_ak74");
	// The brain is made by hand, without a starting tactic, so that the first check can find
	// NO_TACTIC.
	HalvecsAI &brain = *gAIManager->CreateAIForCharacter(man);
	// Gives the brain 0.2 seconds to act on the line before its tactic is read; an empty line just
	// lets the time pass.
	const auto run = [&](const char *line)
	{
		scene.Command(line);
		scene.Run(0.2f);
		return brain.GetTacticType();
	};
	EXPECT_EQ(run(""), NO_TACTIC);
	EXPECT_EQ(run("man.settactic(\"none\")"), TACTIC_NONE);
	EXPECT_EQ(run("man.settactic(\"none\", 1)"), TACTIC_NONE);
	brain.WarnOfGrenade({50, 0, 0});
	EXPECT_EQ(run(""), TACTIC_NONE) << "locked, he does not run";
	// The same tactic without the second argument lifts the lock, which is why the next grenade
	// makes him run.
	EXPECT_EQ(run("man.settactic(\"none\")"), TACTIC_NONE);
	brain.WarnOfGrenade({50, 0, 0});
	EXPECT_TRUE(scene.RunUntilTactic(man, TACTIC_TAKE_COVER, 0.2f));

	EXPECT_EQ(run("man.settactic(\"foll\", 1)"), TACTIC_GUARD);
	EXPECT_EQ(brain.GetPrevTactic(), TACTIC_NONE) << "running from a grenade is nothing to return to";
	EXPECT_GT(brain.GetTactic()->GetTimeInTactic(), KRAbsoluteTime(100)) << "it is not made anew at each think";
	// An unknown name leaves him with no tactic, even though the last one was locked.
	EXPECT_EQ(run("man.settactic(\"????\")"), NO_TACTIC);
}

TEST(Brain, AScriptTellsHimWhereToLookAndAtWhomToAim)
{
	BattleScene scene;
	scene.AddPlayer({-900, 0, 0});
	SkinnedCharacterNode &man = scene.AddFighter("man", {}, 0, TACTIC_NONE);
	const SkinnedCharacterNode &mate = scene.AddEnemy("mate", {0, 300, 0});
	scene.Add<Node>("stone").SetPos({0, -300, 40});
	HalvecsAI &brain = *man.GetAI();
	// Without a look the origin stands in, and that is 300 from the mate, so "no look" counts as
	// not looking at him.
	const auto looksAtMate = [&] { return GetGroundDistance(mate, brain.GetLook().m_vLook.value_or(KRVECTOR3())) < 1; };

	// The 2 is how long he looks, in seconds: he still does after 1 and no longer after 2.5.
	scene.Command("man.faceteammember(" + std::to_string(mate.GetTeamMember()) + ", 2)");
	scene.Run(1);
	EXPECT_TRUE(looksAtMate());
	scene.Run(1.5f);
	EXPECT_FALSE(looksAtMate());

	scene.Command("aim.maxr(0); man.lookat(stone, \"lowerbody\")");
	scene.Run(2);
	// The stone lies straight along -Y, so this allows him to be about 8 degrees off.
	EXPECT_LT(man.GetFacingVector().y, -0.99f);
	scene.Command("man.lookat(\"nothing\")");
	EXPECT_FALSE(brain.GetLook().m_vLook);

	scene.Command("man.setaimtarget(mate)");
	EXPECT_EQ(brain.GetAimTarget(), nullptr) << "not at one of his own";
	scene.Command("man.setaimtarget(player, 0, 0.5)");
	ASSERT_NE(brain.GetAimTarget(), nullptr);
	EXPECT_EQ(brain.GetAimTarget()->m_fSurity, 0.5f);

	Calm(man);
	scene.Command("man.psycheaff(\"lout\")");
	ExpectAffected(man, "lout");
}

TEST(Brain, AnOrderReplacesTheLastButNotStanceOrLeaveToFire)
{
	BattleScene scene;
	scene.AddPlayer();
	HalvecsAI &brain = *scene.AddMate("mate", {100, 0, 0}).GetAI();
	SkinnedCharacterNode &enemy = scene.AddEnemy("enemy", {900, 0, 0});
	brain.ChangeOrders(ORDER_FIRE, ORDER_CAUTIOUS);
	// The XOR takes the stance out of the word. Had an order dropped the stance, the bit would
	// turn up here instead and the comparisons would fail.
	const auto task = [&] { return brain.GetOrderWord() ^ ORDER_CAUTIOUS; };

	brain.OrderGrenade({{300, 0, 0}, &scene.GetScene()}, true);
	// The second throw replaces the first, and restoring must lead back to what came before both
	// of them, not to the first throw.
	brain.OrderGrenade({{300, 0, 0}, &scene.GetScene()}, false);
	EXPECT_EQ(task(), ORDER_FRAG);
	brain.RestorePrevOrders();
	EXPECT_EQ(task(), ORDER_FOLLOW) << "after the throw he follows again";

	brain.OrderRestrain(enemy);
	EXPECT_EQ(task(), ORDER_RESTRAIN | ORDER_GO_TO);
	EXPECT_EQ(brain.GetOrderPos(), enemy.GetPos());
	// A refused order must leave the old one whole, so the enemy is still the target.
	EXPECT_EQ(brain.OrderTarget(&scene.Add<Node>("stone")), ORDER_REFUSED);
	EXPECT_EQ(brain.GetOrderTarget(), &enemy);
	brain.OrderTakeDown();
	// ORDER_FIRE was in none of the words so far; it comes with this order and is still there
	// after following has been switched on and off.
	EXPECT_EQ(task(), ORDER_TAKE_DOWN | ORDER_FIRE);
	EXPECT_EQ(brain.GetOrderTarget(), nullptr);

	brain.ForceTactic(TACTIC_HOLD);
	brain.OrderToggleFollowing();
	EXPECT_EQ(brain.GetHUDMovementState(), HUD_STATE_CLOSED_FORMATION);
	brain.OrderToggleFollowing();
	EXPECT_EQ(task(), ORDER_FIRE);
}

TEST(Brain, AMateWearsHisGogglesInTheDarkAndWhenHisLeaderDoes)
{
	BattleScene scene;
	SkinnedCharacterNode &player = scene.AddPlayer(), &mate = scene.AddMate("mate", {-100, 0, 0});
	player.GetOptics().SetNightVision(true);
	mate.GetOptics().SetNightVision(true);
	// Gives him up to 3 seconds, since he acts when he thinks and not at once.
	const auto soonWears = [&](bool on)
	{ return scene.RunUntil([&] { return mate.GetOptics().IsNightVisionOn() == on; }, 3); };

	mate.SetVisibleDistance(400);
	EXPECT_TRUE(soonWears(true));
	mate.SetVisibleDistance(900);
	EXPECT_TRUE(soonWears(false));
	// The mate can still see 900 far, so it is the leader's goggles alone that make him put his
	// on.
	player.GetOptics().InputToggleNightVision();
	EXPECT_TRUE(soonWears(true));
}

TEST(Brain, AffectersAreReadLeniently)
{
	TestScene scene;
	// Four lines give two entries: the one with # and the one with too few fields are passed over.
	// Commas and tabs both separate, and the last line needs no line end.
	scene.PutAsset("txt", "affecters", "# 1 1 1 1 none\r\n0.1, -0.05\t0 0.2 motivated by him\r\n1 2\n3 0 0 0 last");
	AITuning tuning;
	tuning.LoadAffecters();
	ASSERT_EQ(tuning.m_aAffecters.size(), 2u);
	const Affecter &first = tuning.m_aAffecters[0];
	// Four letters of the first word make the code, and the words after it are ignored.
	EXPECT_EQ(first.dwCode, FourCC("moti"));
	EXPECT_EQ(std::tuple(first.morale.fPermanent, first.morale.fTemporary, first.discipline.fPermanent,
	                     first.discipline.fTemporary),
	          std::tuple(0.1f, -0.05f, 0.0f, 0.2f));
}

TEST(Brain, AHitMovesTheNervesOfAllConcerned)
{
	BattleScene scene;
	SkinnedCharacterNode *men[] = {&scene.AddFighter("leader", {}, 0, TACTIC_NONE),
	                               &scene.AddFighter("enemy", {0, 99, 0}, 0, TACTIC_NONE),
	                               &scene.AddFighter("mate", {99, 0, 0}, 0, TACTIC_NONE, 1),
	                               &scene.AddFighter("buddy", {99, 99, 0}, 0, TACTIC_NONE, 1)};
	// Follows the order of men, which is also the order of the four affecter strings in a row.
	enum
	{
		LEADER,
		ENEMY,
		MATE,
		BUDDY
	};
	struct Case
	{
		int shooter, victim, before, after;
		std::array<const char *, 4> affecters;
	};
	// Rows differ from a neighbour in one respect. Going from 100 to 90 and from 25 to 15 both
	// cost 10, but the second adds "immo" and "imoo", so what is left counts too. The last two
	// rows have the same numbers, and only the leader's fall adds "ldko" and "ledk". A man already
	// at 0 moves nobody.
	for (const Case &row : {
	         Case{ENEMY, MATE, 0, -20, {"", "", "", ""}},
	         Case{ENEMY, MATE, 100, 90, {"hmoo", "hmoo", "hohm", "hhmo"}},
	         Case{ENEMY, MATE, 25, 15, {"hmoo", "hmoo", "hohm immo", "hhmo imoo"}},
	         Case{ENEMY, MATE, 70, 0, {"hmoo hkmo", "hmoo hkmo", "hohm hkmm", "hhmo hkmm"}},
	         Case{BUDDY, MATE, 85, 35, {"", "", "frih inju impa", "frim injo impo"}},
	         Case{MATE, ENEMY, 100, 50, {"", "opho", "opmh", ""}},
	         Case{MATE, ENEMY, 50, 0, {"nrko", "opho nrko", "opmh nrtk", "nrkm"}},
	         Case{MATE, LEADER, 50, 0, {"opho nrko ldko", "nrko ldko", "opmh nrtk ledk", "nrkm ledk"}},
	     })
	{
		// Calmed again for each row, and the scene is not stepped in between, so neither earlier
		// rows nor passing time can shift the result.
		for (const SkinnedCharacterNode *man : men)
			Calm(*man);
		gAIManager->ReactToShot(men[row.shooter], men[row.victim], row.before, row.after);
		for (int i = 0; i < 4; ++i)
			ExpectAffected(*men[i], row.affecters[i]);
	}
	EXPECT_TRUE(men[ENEMY]->GetAI()->HasTargetsAboveSurity(0.7f)) << "he knows who has shot him";
}

TEST(Brain, ShoutsAndShellsReachThoseWhoAreNear)
{
	BattleScene scene;
	SkinnedCharacterNode &player = scene.AddPlayer({-1500, 0, 0});
	SkinnedCharacterNode *men[3];
	for (int i = 0; i < 3; ++i)
		Calm(*(men[i] = &scene.AddFighter(("man" + std::to_string(i)).c_str(), {150.0f * i, 0, 0}, 0, TACTIC_NONE)));

	// The men stand at x 0, 150 and 300. The first is moved by both calls, the second by one, and
	// the third is beyond the 200.
	gAIManager->ReactToArtillery({}, 200, true, true);
	gAIManager->ReactToArtillery({}, 200, false, false);
	// Just the man at 300 is within 100; the next is 150 away.
	EXPECT_EQ(gAIManager->ComplyAIInRadius(player, {300, 0, 0}, 100), 1);
	EXPECT_EQ(gAIManager->ComplyAIInRadius(player, {300, 0, 0}, 100), 0) << "too soon";
	ExpectAffected(*men[0], "aaro aoao");
	ExpectAffected(*men[1], "aoao");
	ExpectAffected(*men[2], "comp");

	Calm(*men[2]);
	men[2]->GetAI()->Comply();
	// Half the effect means the midpoint: if "comp" took morale from 0.5 to 0.3, this would ask
	// for 0.4.
	EXPECT_FLOAT_EQ(men[2]->GetAI()->GetMorale(), (0.5f + GetNervesAfter("comp").first) / 2) << "half as much";
}
