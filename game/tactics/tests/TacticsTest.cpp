/*
 * Sets up small fights in a simulated scene and checks which tactic a fighter takes up, keeps or
 * drops. A test usually lays out blocks, cover and info points first and adds the fighters
 * afterwards, since the tactic they start with can depend on what is already there. It then steps
 * time on and polls a condition under a limit in seconds. Some conditions also act on the fighters
 * whenever they are polled, to keep up fire or a sighting. Tests that loop over cases mostly build
 * a new scene for each round, so that nothing carries over.
 */
#include "tests/BattleScene.h"

#include "engine/foundation/Random.h"
#include "game/ai/AIManager.h"
#include "game/ai/places/PathManager.h"
#include "game/characters/player/PlayerOrders.h"
#include "game/tactics/TacticSurrender.h"
#include "game/weapons/WeaponNode.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>
#include <tuple>

namespace
{
constexpr int32_t CIVILIANS = 30;
// Cover points in these tests lie 22 behind the far face of their block as seen from the origin:
// the wall ends at y 420 and its cover is at 442, the hut ends at 500 and its cover is at 522.
const BattleScene::Box LOW_WALL{{-60, 400, 0}, {60, 420, 44}}, HUT{{-200, 400, 0}, {0, 500, 120}};

// The player stands at the origin and looks north. Nothing hurts him.
class Duel : public BattleScene
{
public:
	explicit Duel(const std::vector<Box> &blocks = {}) : BattleScene(blocks)
	{
		player.GetWounds().BeAGod(true);
		Arm(player, "rifle_m16");
	}

	// Turns him towards the origin, where the player stands, and gives him a steady nerve. A test
	// that wants another nerve has to set it after this call, or it is overwritten.
	SkinnedCharacterNode &AddFoe(KRVECTOR3 feet, uint32_t tactic, const char *name = "foe")
	{
		SkinnedCharacterNode &foe = AddFighter(name, feet, GetYaw(-feet), tactic);
		SetNerve(foe, 0.7f, 0.7f);
		return foe;
	}
	// Hands him a sighting of the player at his own present time, so that a test need not wait
	// until he notices him.
	void Reveal(SkinnedCharacterNode &to) { to.GetAI()->SenseTarget(player, to.GetAI()->GetNow(), 1); }

	// Although it is declared last, it is initialised before the constructor's body runs, so the
	// body can already arm him.
	SkinnedCharacterNode &player = AddPlayer({}, 90);
};

TEST(Tactic, EachCodeMakesItsTactic)
{
	Duel duel;
	// The guard tactics need a post to take up. This one is 100 from where he stands.
	duel.AddInfoPoint({0, 900, 0}, INFO_GUARD, 200);
	HalvecsAI &brain = *duel.AddFoe({0, 800, 0}, TACTIC_NONE).GetAI();
	// All rows go to the same brain in turn, so their order matters: the first "enga" reports
	// itself, but the second comes after "foll" and reports "guar".
	const std::tuple<const char *, const char *, const char *> CASES[] = {
	    {"enga", "enga", ""},
	    {"aggr", "aggr", "AGGRESIVE: "},
	    {"guar", "guar", "GUARD: "},
	    {"foll", "guar", "GUARD-FOLLOW: "},
	    {"stay", "stay", "Staying Put"},
	    {"enga", "guar", "GUARD-FOLLOW: "}, // his stance has outlived the other tactic
	    {"open", "open", "Open Formation: "},
	    {"clos", "clos", "Closed Formation: "},
	    {"pth3", "pth3", "FollowPath"},
	    {"grcv", "grcv", "GrenadingRiflePoppedOutStart"}};
	for (const auto &[asked, reported, text] : CASES)
	{
		brain.ForceTactic(FourCC(asked));
		EXPECT_EQ(brain.GetTacticType(), FourCC(reported)) << asked;
		EXPECT_EQ(brain.GetTactic()->GetString(), text);
	}
	// An unknown code leaves him with no tactic at all, so GetTactic can return null.
	brain.ForceTactic(FourCC("nosu"));
	EXPECT_EQ(brain.GetTactic(), nullptr);
}

TEST(TacticEngage, HeFightsFromCoverByTurns)
{
	const std::tuple<BattleScene::Box, KRVECTOR3, uint32_t> CASES[] = {
	    {LOW_WALL, {0, 442, 0}, COVER_POP_UP | COVER_CROUCH}, {HUT, {-2, 522, 0}, COVER_LEAN_LEFT}};
	for (const auto &[block, place, flags] : CASES)
	{
		Duel duel({block});
		CoverPoint &cover = duel.AddCover(place, -90, flags);
		SkinnedCharacterNode &foe = duel.AddFoe({250, 750, 0}, TACTIC_DEFENSIVE);
		// Asks for the tactic anew on each call, so that a change during the run cannot leave the
		// test holding an earlier one.
		const auto &tactic = [&]() -> const Tactic & { return *foe.GetAI()->GetTactic(); };
		ASSERT_TRUE(duel.RunUntil([&] { return tactic().IsInCover(); }, 15)) << flags;
		EXPECT_EQ(foe.GetCoverPoint(), &cover);

		for (int turn = 0; turn < 2; ++turn)
		{
			// Taken again in each turn, so that the wait below ends with a new shot and not with
			// the one from the turn before.
			const KRAbsoluteTime lastShot = foe.GetLastShotTime();
			ASSERT_TRUE(duel.RunUntil([&] { return foe.GetLastShotTime() != lastShot; }, 5)) << flags;
			EXPECT_TRUE(tactic().IsPoppedOut());
			ASSERT_TRUE(duel.RunUntil([&] { return !tactic().IsPoppedOut(); }, 4)) << flags;
			// Gives him time to finish the movement back before his pose is checked.
			duel.Run(1);
			// Behind the low wall he must crouch between shots. At the corner of the hut it is
			// enough that he no longer leans out.
			EXPECT_TRUE(flags & COVER_POP_UP ? foe.GetAnimState().IsCrouched() : !foe.GetAnimState().IsLeaned());
		}
	}
}

TEST(TacticEngage, HisNerveDecidesWhetherHeGoesOn)
{
	// Morale alone does not decide: at 0.25 he holds with a discipline of 0.7 but retreats with
	// 0.3.
	const std::tuple<float, float, uint32_t> CASES[] = {{0.7f, 0.7f, TACTIC_DEFENSIVE},
	                                                    {0.25f, 0.7f, TACTIC_DEFENSIVE},
	                                                    {0.25f, 0.3f, TACTIC_RETREAT},
	                                                    {0.15f, 0.2f, TACTIC_SURRENDER},
	                                                    {0.05f, 0.12f, TACTIC_FLEE}};
	for (const auto &[morale, discipline, tactic] : CASES)
	{
		Duel duel;
		// A way out has to exist, for without one a man whose nerve breaks gives up instead of
		// fleeing.
		duel.AddInfoPoint({0, 1900, 0}, INFO_RETREAT);
		SkinnedCharacterNode &foe = duel.AddFoe({0, 500, 0}, TACTIC_DEFENSIVE);
		duel.Reveal(foe);
		// He first fights with the steady nerve from AddFoe, so that what follows is a change of
		// mind and not his starting choice.
		duel.Run(0.5f);
		duel.SetNerve(foe, morale, discipline);
		duel.Run(1);
		EXPECT_EQ(foe.GetAI()->GetTacticType(), tactic) << morale << " " << discipline;
	}
}

TEST(TacticEngage, AGuardChangesHisWatchAndOneWithoutAPostDefends)
{
	BattleScene scene;
	// He is added before any guard point exists, which is why he falls back to defending.
	HalvecsAI &postless = *scene.AddFighter("postless", {900, 0, 0}, 0, TACTIC_GUARD).GetAI();
	EXPECT_EQ(postless.GetTacticType(), TACTIC_DEFENSIVE);

	scene.AddInfoPoint({}, INFO_GUARD, 200);
	// Two of the points lie 120 from the post, inside its 200. The third, at 600, is there to
	// tempt him out and must not be taken.
	for (const float x : {-120.0f, 120.0f, 600.0f})
		scene.AddCover({x, 0, 0}, -90, COVER_POP_UP);
	SkinnedCharacterNode &guard = scene.AddFighter("guard", {0, 100, 0}, 0, TACTIC_GUARD);
	const CoverPoint *last = nullptr;
	for (int watch = 0; watch < 3; ++watch)
	{
		// With no last point the first watch accepts any cover. Each later one needs a different
		// point from the watch before, so he has to go to and fro between the two near ones.
		ASSERT_TRUE(scene.RunUntil([&] { return guard.GetCoverPoint() && guard.GetCoverPoint() != last; }, 20));
		last = guard.GetCoverPoint();
		EXPECT_LT(last->position.x, 200) << "beyond his post";
	}
}

// Both followers have the same discipline, so only their morale, 0.35 against 0.7, tells them
// apart.
TEST(TacticEngage, OfThoseWhoGuardedAFallenLeaderOnlyASteadyOneTakesHisPlace)
{
	BattleScene scene;
	SkinnedCharacterNode &leader = scene.AddFighter("leader", {}, 0, TACTIC_STAY_PUT);
	SkinnedCharacterNode &shaken = scene.AddFighter("shaken", {-100, 80, 0}, 0, TACTIC_GUARD_LEADER);
	SkinnedCharacterNode &steady = scene.AddFighter("steady", {-100, -80, 0}, 0, TACTIC_GUARD_LEADER);
	scene.SetNerve(shaken, 0.35f, 0.7f);
	scene.SetNerve(steady, 0.7f, 0.7f);
	Team &band = *leader.GetTeam();
	scene.Run(1);
	ASSERT_EQ(band.GetLeader(), &leader);

	// Tells the team of the death directly, so no shot is needed and the followers' nerve stays as
	// it was set.
	band.LeaderDies(steady.GetAI()->GetNow());
	scene.Run(4.5f);
	EXPECT_EQ(band.GetLeader(), nullptr) << "he is missed for a while";
	// Added to the 4.5 seconds that have passed, this allows a successor up to 15.5 seconds after
	// the death.
	ASSERT_TRUE(scene.RunUntil([&] { return band.GetLeader() != nullptr; }, 11));
	EXPECT_EQ(band.GetLeader(), &steady);
	scene.Run(1);
	EXPECT_EQ(steady.GetAI()->GetTacticType(), TACTIC_DEFENSIVE);
	EXPECT_TRUE(shaken.GetAI()->HasOrder(ORDER_FOLLOW));
}

TEST(TacticEngage, TheAggressiveHuntWhomTheyHaveLost)
{
	Duel duel({BattleScene::Box{{-300, 200, 0}, {300, 220, 120}}});
	SkinnedCharacterNode &foe = duel.AddFoe({0, 700, 0}, TACTIC_AGGRESSIVE);
	duel.Reveal(foe);
	// The wall's far face is at y 220, so he must have come within 40 of it or gone past. A
	// default time means that he has not fired yet; he must have done so too.
	EXPECT_TRUE(duel.RunUntil([&] { return foe.GetPos().y < 260 && foe.GetLastShotTime() != KRAbsoluteTime(); }, 40));
}

TEST(TacticEngage, WhomTheyCannotGetAtTheyHuntAsFarAsTheGroundGoes)
{
	// The long wall, 4200 wide, keeps him from the player, and the short block stands in his
	// straight way to it. To get below y 300 he has to go round that block, whose near side is at
	// 400.
	Duel duel({BattleScene::Box{{-2100, 200, 0}, {2100, 220, 120}}, {{-100, 280, 0}, {100, 400, 120}}});
	SkinnedCharacterNode &foe = duel.AddFoe({0, 900, 0}, TACTIC_AGGRESSIVE);
	duel.Reveal(foe);
	EXPECT_TRUE(duel.RunUntil([&] { return foe.GetPos().y < 300; }, 40));
}

TEST(TacticEngage, UnderHeavyFireHeDoesNotGoBackToTheCoverThatHeHasLeft)
{
	for (const uint32_t stance : {TACTIC_DEFENSIVE, TACTIC_CAUTIOUS})
		for (const float surity : {1.0f, 0.6f}) // from behind it he hardly sees who shoots at him
		{
			Duel duel({LOW_WALL});
			duel.AddCover({0, 442, 0}, -90, COVER_POP_UP | COVER_CROUCH);
			SkinnedCharacterNode &foe = duel.AddFoe({50, 520, 0}, stance);
			HalvecsAI &brain = *foe.GetAI();
			duel.Reveal(foe);
			ASSERT_TRUE(duel.RunUntil([&] { return brain.GetTactic()->IsInCover(); }, 10));
			// Counts each switch into or out of cover. Leaving once gives 1; going back would make
			// it 2, and leaving again 3.
			int changes = 0;
			for (int frame = 0; frame < 3 * 60; ++frame)
			{
				const bool before = brain.GetTactic()->IsInCover();
				// Aim, stress and surety are renewed before each step, so the threat does not fade
				// during the three seconds and he has no calm moment in which returning would be
				// right.
				duel.player.GetPlayerOrders().InputReticleOverCharacter(foe.GetName());
				foe.AddShotStress(1);
				// This relies on the Reveal above, which made the player one of his targets.
				brain.GetTargetByID(brain.GetTarget(&duel.player))->m_fSurity = surity;
				duel.Step();
				changes += brain.GetTactic()->IsInCover() != before;
			}
			EXPECT_EQ(changes, 1) << stance << ' ' << surity;
		}
}

TEST(TacticEngage, TheCoverThatOneHasLeftUnderFireIsFreeForAnother)
{
	Duel duel({LOW_WALL});
	CoverPoint &cover = duel.AddCover({0, 442, 0}, -90, COVER_POP_UP | COVER_CROUCH);
	SkinnedCharacterNode &shaken = duel.AddFoe({-300, 520, 0}, TACTIC_STAY_PUT, "shaken");
	SkinnedCharacterNode &comrade = duel.AddFoe({50, 520, 0}, TACTIC_DEFENSIVE);
	// He is given the cover and made to abandon it without ever walking there, so the test starts
	// at the moment when the point should be free.
	shaken.SelectCoverPoint(&cover);
	shaken.GetAI()->AbandonCover();
	const auto takesIt = [&]
	{
		// Fresh stress at each poll keeps him a man under fire, while his comrade is kept aware of
		// the player and so has a reason to take cover.
		shaken.AddShotStress(1);
		duel.Reveal(comrade);
		return comrade.GetCoverPoint() == &cover;
	};
	EXPECT_TRUE(duel.RunUntil(takesIt, 3));
}

TEST(TacticEngage, HeGoesPastAComradeWhoStandsInHisLineOfFire)
{
	for (const bool hasCover : {false, true})
	{
		// The block stands there in both rounds. Only the cover point behind it differs, so he
		// must find a firing place with its help and without it.
		Duel duel({BattleScene::Box{{110, 500, 0}, {230, 520, 44}}});
		if (hasCover)
			duel.AddCover({170, 542, 0}, -90, COVER_POP_UP | COVER_CROUCH);
		// The comrade stands 60 in front of him, exactly on the line to the player, and does not
		// move away by himself.
		duel.AddFoe({0, 500, 0}, TACTIC_STAY_PUT, "comrade");
		SkinnedCharacterNode &foe = duel.AddFoe({0, 560, 0}, TACTIC_AGGRESSIVE);
		duel.SetNerve(foe, 0.7f, 0.4f);
		duel.Reveal(foe);
		EXPECT_TRUE(duel.RunUntil([&] { return foe.GetLastShotTime() != KRAbsoluteTime(); }, 8)) << hasCover;
	}
}

TEST(TacticEngage, ABurstEndsWithTheManWhomItWasFor)
{
	Duel duel;
	SkinnedCharacterNode &foe = duel.AddFoe({0, 300, 0}, TACTIC_AGGRESSIVE);
	ASSERT_TRUE(duel.RunUntil([&] { return foe.GetArms().HasTriggerDown(); }, 5));
	// The target is gone while the trigger is still held, and the burst has to stop within 0.3
	// seconds.
	duel.player.SetVisible(false);
	duel.Run(0.3f);
	EXPECT_FALSE(foe.GetArms().HasTriggerDown());
}

TEST(TacticGrenadeCover, HeThrowsAtOneWhoHidesAndTakesUpHisRifleAgain)
{
	// The second wall shelters the player: it begins 22 north of him, on the side from which the
	// grenade comes.
	Duel duel({LOW_WALL, {{-60, 22, 0}, {60, 42, 44}}});
	duel.AddCover({0, 442, 0}, -90, COVER_POP_UP | COVER_CROUCH);
	duel.player.SelectCoverPoint(&duel.AddCover({}, 90, COVER_POP_UP));
	SkinnedCharacterNode &foe = duel.AddFoe({0, 520, 0}, TACTIC_DEFENSIVE);
	duel.GiveGrenades(foe);
	// He gets a second to see the player standing before the player ducks out of sight.
	duel.Run(1);
	duel.player.ExecuteCommand(COMMAND_CROUCH);
	const int32_t grenades = foe.GetArms().CountGrenades(SLOT_FRAG);
	ASSERT_TRUE(duel.RunUntilTactic(foe, TACTIC_GRENADE_COVER, 20));
	ASSERT_TRUE(duel.RunUntilTactic(foe, TACTIC_DEFENSIVE, 10));
	// Exactly one grenade may be gone, his rifle must be back in hand, and his own throw must not
	// have hurt him.
	EXPECT_EQ(foe.GetArms().CountGrenades(SLOT_FRAG), grenades - 1);
	EXPECT_EQ(foe.GetArms().GetEquippedWeaponType(), SLOT_PRIMARY);
	EXPECT_EQ(foe.GetWounds().GetHealth(), FULL_HEALTH);

	// Keeps the hidden player known to him at each poll, so that a missing throw cannot be put
	// down to his having forgotten the target.
	const auto throwsAgain = [&]
	{
		foe.GetAI()->SenseTarget(duel.player, foe.GetAI()->GetNow(), 0.85f);
		return foe.RunsTactic(TACTIC_GRENADE_COVER);
	};
	// This run has to last its full 20 seconds without a throw and the next one has to see one, so
	// the pause between throws is between 20 and 40 seconds.
	EXPECT_FALSE(duel.RunUntil(throwsAgain, 20));
	EXPECT_TRUE(duel.RunUntil(throwsAgain, 20));
}

TEST(TacticTakeCover, HeRunsFromAGrenadeAndThenGoesOnAsBefore)
{
	for (const bool withCover : {false, true})
	{
		BattleScene scene({LOW_WALL});
		// Null stands for the round without cover, and the comparison below then checks that he
		// holds no point.
		CoverPoint *cover = withCover ? &scene.AddCover({0, 442, 0}, -90, COVER_POP_UP) : nullptr;
		SkinnedCharacterNode &man = scene.AddFighter("man", {100, 300, 0}, 0, TACTIC_CAUTIOUS);
		const KRVECTOR3 grenade{20, 150, 0};
		for (int frame = 0; frame < 5 * 60; ++frame)
		{
			// The warning is repeated before each step, for once it ends he goes back to his
			// former tactic within half a second, as the last check demands.
			man.WarnOfGrenade(grenade);
			scene.Step();
		}
		EXPECT_EQ(man.GetAI()->GetTacticType(), TACTIC_TAKE_COVER);
		EXPECT_EQ(man.GetCoverPoint(), cover);
		// He starts about 170 from the grenade, so in the open he must have run at least 430
		// further off.
		EXPECT_TRUE(cover ? man.GetAnimState().IsCrouched() : GetGroundDistance(man, grenade) > 600);
		EXPECT_TRUE(scene.RunUntilTactic(man, TACTIC_CAUTIOUS, 0.5f));
	}
}

TEST(TacticTakeCover, AMateDoesNotRunAfterTheGrenadeThatFliesOverHim)
{
	constexpr float SPEED = 10, LANDS_AT = 400;
	for (const uint32_t seed : {1, 2, 3, 4, 5})
	{
		BattleScene scene({}, seed);
		scene.AddPlayer({}, 90);
		SkinnedCharacterNode &mate = scene.AddMate("mate", {10, 100, 0}, 90);
		float nearest = LANDS_AT;
		// At 10 a step the grenade lands after 40 steps and then lies there for the rest of the
		// 200.
		for (float way = 0; way < 5 * LANDS_AT; way += SPEED) // from the player's hand, behind him
		{
			const KRVECTOR3 grenade{0, std::min(way, LANDS_AT), 0};
			mate.WarnOfGrenade(grenade);
			scene.Step();
			// In flight it passes within 10 of him, so only the distance after landing counts. He
			// starts about 300 from that spot and must not come nearer than 150.
			if (way > LANDS_AT)
				nearest = std::min(nearest, GetGroundDistance(mate, grenade));
		}
		EXPECT_GT(nearest, 150) << seed;
	}
}

TEST(TacticRetreat, HeFallsBackFromCoverToCoverAndIsGoneAtLast)
{
	Duel duel({BattleScene::Box{{-60, 860, 0}, {60, 880, 44}}});
	CoverPoint &cover = duel.AddCover({0, 902, 0}, -90, COVER_POP_UP | COVER_CROUCH);
	duel.AddInfoPoint({0, 1500, 0}, INFO_RETREAT);
	SkinnedCharacterNode &foe = duel.AddFoe({110, 560, 0}, TACTIC_RETREAT);
	duel.SetNerve(foe, 0.25f, 0.3f);
	duel.Reveal(foe);
	ASSERT_TRUE(duel.RunUntil([&] { return foe.GetAI()->GetTactic()->IsInCover(); }, 15));
	EXPECT_EQ(foe.GetCoverPoint(), &cover);
	ASSERT_TRUE(duel.RunUntilTactic(foe, TACTIC_FLEE, 40));
	// The handle turns false when he is removed from the scene. The plain reference must not be
	// used after that.
	const Handle<SkinnedCharacterNode> there(&foe);
	EXPECT_TRUE(duel.RunUntil([&] { return !there; }, 3));
}

TEST(TacticRetreat, AWantedManTurnsAndFightsAtItsEndOrWhenHeTakesHeartUntilHeLosesIt)
{
	for (const bool takesHeart : {false, true})
	{
		SCOPED_TRACE(takesHeart);
		Duel duel;
		// With 1900 he is far from the end when his nerve, left at 0.7, turns him round. With 700
		// he has only 200 to go and gets there still shaken.
		duel.AddInfoPoint({0, takesHeart ? 1900.0f : 700.0f, 0}, INFO_RETREAT);
		SkinnedCharacterNode &officer = duel.AddFoe({0, 500, 0}, TACTIC_RETREAT);
		// Being wanted makes the difference at the end of the way, where an ordinary man goes on
		// to flee, as in the test before.
		officer.GetIdentity().m_nHVT = 2;
		if (!takesHeart)
			duel.SetNerve(officer, 0.25f, 0.3f);
		duel.Reveal(officer);
		ASSERT_TRUE(duel.RunUntil([&] { return !officer.RunsTactic(TACTIC_RETREAT); }, takesHeart ? 1 : 15));
		// He must not slip straight back into retreat once he has turned to fight.
		EXPECT_FALSE(duel.RunUntilTactic(officer, TACTIC_RETREAT, takesHeart ? 1 : 5));
		duel.SetNerve(officer, 0.25f, 0.3f);
		// Only the man who took heart has a nerve to lose and a way left to go. The other is
		// already at the end and stays to fight.
		EXPECT_EQ(duel.RunUntilTactic(officer, TACTIC_RETREAT, 1), takesHeart);
	}
}

TEST(TacticRetreat, HeNeedsNoEnemyToGoAndWithoutAWayOutTakesTheCoverBehindHim)
{
	{
		BattleScene scene;
		scene.AddInfoPoint({0, 600, 0}, INFO_RETREAT);
		SkinnedCharacterNode &man = scene.AddFighter("man", {}, 0, TACTIC_RETREAT);
		scene.SetNerve(man, 0.25f, 0.3f);
		EXPECT_TRUE(scene.RunUntil([&] { return GetGroundDistance(man, {0, 600, 0}) < 60; }, 10));
	}
	// No way out is marked here. The cover at 442 is nearer, about 161 against 359, but lies
	// towards the player, so he must pass it over for the one at 902.
	Duel duel({LOW_WALL, {{-60, 860, 0}, {60, 880, 44}}});
	duel.AddCover({0, 442, 0}, -90, COVER_POP_UP | COVER_CROUCH);
	const CoverPoint &behind = duel.AddCover({0, 902, 0}, -90, COVER_POP_UP | COVER_CROUCH);
	SkinnedCharacterNode &foe = duel.AddFoe({110, 560, 0}, TACTIC_RETREAT);
	duel.SetNerve(foe, 0.25f, 0.3f);
	duel.Reveal(foe);
	ASSERT_TRUE(duel.RunUntil([&] { return foe.GetAI()->GetTactic()->IsInCover(); }, 25));
	EXPECT_EQ(foe.GetCoverPoint(), &behind);
}

TEST(TacticRetreat, WhenHisNerveBreaksHeRunsUnlessHeIsCorneredOrWantedAlive)
{
	const std::tuple<bool, bool, uint32_t> CASES[] = {
	    {true, false, TACTIC_FLEE}, {true, true, TACTIC_SURRENDER}, {false, false, TACTIC_SURRENDER}};
	for (const auto &[hasWayOut, wanted, tactic] : CASES)
	{
		Duel duel;
		if (hasWayOut)
			duel.AddInfoPoint({0, 1900, 0}, INFO_RETREAT);
		SkinnedCharacterNode &foe = duel.AddFoe({0, 400, 0}, TACTIC_RETREAT);
		foe.GetIdentity().m_nHVT = wanted ? 7 : -1;
		duel.SetNerve(foe, 0.25f, 0.3f);
		duel.Reveal(foe);
		duel.Run(0.5f);
		// He has to be retreating first, even where there is no way out, so that the result below
		// comes from the lower nerve alone.
		ASSERT_EQ(foe.GetAI()->GetTacticType(), TACTIC_RETREAT);
		duel.SetNerve(foe, 0.05f, 0.12f);
		duel.Run(1);
		EXPECT_EQ(foe.GetAI()->GetTacticType(), tactic) << hasWayOut << wanted;
	}
}

TEST(TacticFlee, OneWhoIsToldToFleeWaitsForSomewhereToRun)
{
	Duel duel;
	SkinnedCharacterNode &cornered = duel.AddFoe({0, 400, 0}, TACTIC_FLEE, "cornered");
	EXPECT_TRUE(duel.RunUntilTactic(cornered, TACTIC_SURRENDER, 1));

	SkinnedCharacterNode &foe = duel.AddFoe({900, 400, 0}, TACTIC_NONE);
	// Unlike the cornered man, who gave up, he has been told to flee and must hold on to that for
	// a second with nowhere to go.
	foe.GetAI()->DemandTactic(TACTIC_FLEE, true);
	duel.Run(1);
	duel.AddInfoPoint({1500, 900, 0}, INFO_RETREAT);
	const Handle<SkinnedCharacterNode> there(&foe);
	float distance = 0;
	// The check for his being there comes first, so he is not touched once he is gone. A distance
	// is never below zero, so only his vanishing ends the run, and the last distance measured is
	// kept.
	EXPECT_TRUE(duel.RunUntil([&] { return !there || (distance = GetGroundDistance(foe, {1500, 900, 0})) < 0; }, 20));
	EXPECT_LT(distance, 30) << "he vanishes where he ran to";
}

TEST(TacticSurrender, SomeOnlyFeignButNeitherTheWantedNorTheBound)
{
	enum Kind
	{
		PLAIN,
		WANTED,
		BOUND
	};
	std::set<Kind> charged;
	Duel duel;
	std::vector<std::pair<Kind, SkinnedCharacterNode *>> prisoners;
	// Fifteen men stand in a ring, 24 degrees apart and each in a team of his own. The remainder
	// by 3 makes five of each kind, so the feigning has five plain men to show itself in.
	for (int index = 0; index < 15; ++index)
	{
		SkinnedCharacterNode &foe =
		    duel.AddFighter(("foe" + std::to_string(index)).c_str(), YawDirection(24 * index) * 250, 0, TACTIC_NONE,
		                    BattleScene::ENEMY_TEAM + index);
		foe.GetArms().SetSecondaryWeapon(&duel.MakeWeapon(foe, "pistol_m1911"));
		duel.SetNerve(foe, 0.1f, 0.2f);
		prisoners.emplace_back(Kind(index % 3), &foe);
		foe.GetIdentity().m_nHVT = index % 3 == WANTED ? 7 : -1;
		// The brain comes last, when nerve, pistol and identity are in place.
		duel.AddBrain(foe, TACTIC_SURRENDER);
	}
	duel.Run(3);
	for (const auto &[kind, foe] : prisoners)
	{
		EXPECT_TRUE(foe->GetAnimState().IsSurrendering());
		EXPECT_EQ(foe->GetArms().GetEquippedWeapon(), nullptr);
		// Bound only after all have given up, so that the bound differ from the plain in nothing
		// else.
		if (kind == BOUND)
			foe->GetAI()->Restrain();
	}
	duel.Run(14);
	for (const auto &[kind, foe] : prisoners)
		if (foe->GetAI()->GetTacticType() == TACTIC_CHARGE)
			charged.insert(kind);
	// One plain man who charges is enough, but a single wanted or bound one fails the test.
	EXPECT_EQ(charged, std::set{PLAIN});
}

TEST(TacticSurrender, WhoHasGivenUpOrIsBoundStaysSoWhenHeIsWounded)
{
	for (const uint32_t tactic : {TACTIC_SURRENDER, TACTIC_CAUTIOUS})
	{
		Duel duel;
		SkinnedCharacterNode &foe = duel.AddFoe({0, 400, 0}, tactic);
		duel.Run(1);
		// The second man still has his steady nerve and has not given up by himself. Only being
		// bound holds him.
		if (tactic != TACTIC_SURRENDER) // his nerve has just come back
			duel.player.ExecuteCommand(COMMAND_RESTRAIN, foe.GetName());
		foe.GetWounds().SetHealthLevel(15);
		duel.Run(1);
		EXPECT_TRUE(foe.RunsTactic(TACTIC_SURRENDER));
		EXPECT_EQ(foe.GetArms().GetEquippedWeapon(), nullptr);
	}
}

TEST(TacticSurrender, CalledOnTheHaleFightOnAndTheHurtGiveUp)
{
	for (const bool isHurt : {false, true})
	{
		Duel duel;
		SkinnedCharacterNode &foe = duel.AddFighter("foe", {0, 190, 0}, -90, TACTIC_DEFENSIVE);
		duel.Run(0.5f);
		// The hale man skips this loop. The other is reported hit twice, each time for a loss of
		// 20.
		for (int hits = 0; isHurt && hits < 2; ++hits)
			gAIManager->ReactToShot(&duel.player, &foe, FULL_HEALTH, FULL_HEALTH - 20);
		// The hale man is called on five times and still has to fight, while two calls must be
		// enough for the hurt one.
		for (int calls = 0; calls < (isHurt ? 2 : 5); ++calls)
		{
			duel.Reveal(foe);
			// The call must reach exactly one man, unless he has already given up.
			ASSERT_TRUE(gAIManager->ComplyAIInRadius(duel.player, foe.GetPos(), 100) == 1 ||
			            foe.RunsTactic(TACTIC_SURRENDER));
			duel.Run(3.2f);
		}
		EXPECT_EQ(foe.RunsTactic(TACTIC_SURRENDER), isHurt);
	}
}

TEST(TacticSurrender, HeWhoCoweredGivesUpWhenHisComradeHasFallen)
{
	Duel duel;
	SkinnedCharacterNode &comrade = duel.AddFoe({600, 150, 0}, TACTIC_STAY_PUT, "comrade");
	SkinnedCharacterNode &foe = duel.AddFoe({600, 0, 0}, TACTIC_SURRENDER);
	duel.SetNerve(foe, 0.1f, 0.1f);
	duel.Run(5);
	// Surrender begins here as cowering with the weapon still in hand, which is what the comrade's
	// death then changes.
	ASSERT_TRUE(foe.GetAnimState().IsCowering() && foe.GetArms().GetEquippedWeapon());
	comrade.GetWounds().SetHealthLevel(DEAD_HEALTH);
	ASSERT_TRUE(duel.RunUntil([&] { return foe.GetAnimState().IsSurrendering(); }, 2));
	// He had spent five seconds in the tactic before, so so small a time shows that its clock
	// starts again when he gives up.
	EXPECT_LT(foe.GetAI()->GetTactic()->GetTimeInTactic(), KRAbsoluteTime(1000)) << "a burst at him is forgiven";
}

TEST(TacticCivilian, TheTimidRunAndVanishOutOfSightAndTheOthersCower)
{
	// The wall hides the refuge from the player: the line from the origin to it crosses y 500 at
	// about x -667, within the wall's -900 to -500.
	Duel duel({BattleScene::Box{{-900, 500, 0}, {-500, 520, 120}}});
	duel.AddInfoPoint({-800, 600, 0}, INFO_REFUGE);
	SkinnedCharacterNode &timid = duel.AddCharacter("farmer", "timid", CIVILIANS, {0, 200, 0}, -90);
	SkinnedCharacterNode &steady = duel.AddCharacter("farmer", "steady", CIVILIANS, {800, 800, 0}, 90);
	for (SkinnedCharacterNode *villager : {&timid, &steady})
	{
		duel.AddBrain(*villager, TACTIC_CIVILIAN);
		duel.SetNerve(*villager, villager == &timid ? 0.2f : 0.8f, 0.5f);
	}
	const Handle<SkinnedCharacterNode> there(&timid);
	ASSERT_TRUE(duel.RunUntil([&] { return !there; }, 15));
	EXPECT_TRUE(steady.GetAnimState().IsCowering()) << "he has seen nobody, but his neighbour run";

	// Cowering is not his last resort: once he is hit, even the steady one has to run.
	steady.GetAI()->NotifyWasHit();
	duel.Run(3);
	EXPECT_GT(GetGroundDistance(steady, {800, 800, 0}), 200);
}

TEST(TacticFollowPath, EachKindWalksItsOwnOrder)
{
	// The digits are the points he makes for, in order. The open path run once ends after "12",
	// while the same tactic on a closed path goes round again.
	const std::tuple<uint32_t, bool, std::string> CASES[] = {{TACTIC_PATH_ONCE, false, "12"},
	                                                         {TACTIC_PATH_ROUND, false, "12012"},
	                                                         {TACTIC_PATH_BACK_AND_FORTH, false, "12101"},
	                                                         {TACTIC_PATH_ONCE, true, "12012"}};
	for (const auto &[tactic, closed, expected] : CASES)
	{
		BattleScene scene;
		for (const KRVECTOR3 place : {KRVECTOR3{0, 0, 0}, {120, 0, 0}, {120, 120, 0}})
			gPathManager->AddPoint(place, &scene.GetScene(), false, false);
		// Links 0 to 1 and 1 to 2; a closed path also gets 2 to 0, through the remainder.
		for (int32_t point = 0; point < (closed ? 3 : 2); ++point)
			gPathManager->LinkPathPoints(point, (point + 1) % 3);
		SkinnedCharacterNode &man = scene.AddFighter("man", {}, 0, TACTIC_NONE);
		// His starting point is set before the brain is added, so that the path tactic has it from
		// the beginning.
		man.SetPathPoint(0);
		scene.AddBrain(man, tactic);
		std::string order;
		scene.RunUntil(
		    [&]
		    {
			    // Adds a digit only when the point has changed, since he is polled many times on
			    // the way to each. Five digits end the run; the open path never gets there and
			    // uses up the 12 seconds.
			    if (!order.ends_with(static_cast<char>('0' + man.GetPathPoint())))
				    order += static_cast<char>('0' + man.GetPathPoint());
			    return order.size() == 5;
		    },
		    12);
		EXPECT_EQ(order, expected);

		man.AddShotStress(0.6f);
		EXPECT_TRUE(scene.RunUntilTactic(man, TACTIC_DEFENSIVE, 0.5f));
	}
}

TEST(TacticFollowPath, HeWhoIsToRunThroughFireFightsWhereThePathEnds)
{
	Duel duel;
	for (const float y : {900.0f, 500.0f})
		gPathManager->AddPoint({0, y, 0}, &duel.GetScene(), false, false);
	gPathManager->LinkPathPoints(0, 1);
	gPathManager->GetPathBranch(0, 0)->action = TACTIC_PATH_ONCE; // whatever threatens him
	// No link leads on from point 1, yet its first branch still says what he does on arrival.
	PathBranch &arrival = *gPathManager->GetPathBranch(1, 0);
	arrival.action = TACTIC_AGGRESSIVE;
	arrival.wait = 1;
	SkinnedCharacterNode &foe = duel.AddFoe({0, 900, 0}, TACTIC_NONE);
	foe.SetPathPoint(0);
	duel.AddBrain(foe, TACTIC_PATH_ONCE);
	duel.Reveal(foe);
	ASSERT_TRUE(duel.RunUntilTactic(foe, TACTIC_AGGRESSIVE, 15));
	EXPECT_LT(GetGroundDistance(foe, {0, 500, 0}), 60);
}

TEST(TacticSniper, HeMovesWhenHeIsShotAt)
{
	Duel duel;
	const CoverPoint &first = duel.AddCover({0, 1500, 0}, -90, COVER_SNIPER | COVER_POP_UP);
	// This one is no sniper's place. It is as far from him as the first, about 112, so distance
	// cannot decide for him.
	duel.AddCover({100, 1500, 0}, -90, COVER_POP_UP);
	SkinnedCharacterNode &foe = duel.AddFoe({50, 1600, 0}, TACTIC_SNIPER);
	const auto isSettled = [&]
	{
		// Keeps him under light fire until he holds the first point, then lets him be.
		foe.AddShotStress(foe.GetCoverPoint() == &first ? 0 : 0.1f);
		return foe.GetAI()->GetTactic()->IsInCover();
	};
	ASSERT_TRUE(duel.RunUntil(isSettled, 10));
	EXPECT_EQ(foe.GetCoverPoint(), &first);

	const CoverPoint &second = duel.AddCover({400, 1500, 0}, -90, COVER_SNIPER | COVER_POP_UP);
	const auto hasMoved = [&]
	{
		const bool moves = foe.GetCoverPoint() == &second;
		foe.AddShotStress(moves ? 0 : 0.1f);
		return moves;
	};
	// He must bear the fire for 4.5 seconds and be off within one more, so neither a hasty move
	// nor a missing one passes.
	EXPECT_FALSE(duel.RunUntil(hasMoved, 4.5f));
	EXPECT_TRUE(duel.RunUntil(hasMoved, 1));
	EXPECT_LT(foe.GetWounds().GetShotStress(), 0.9f) << "he feels better at once";
}

TEST(SimpleTactics, OneChargesOneStaysOneStrollsOneSearches)
{
	// Screens the search area in the south from the player and the fight around him.
	Duel duel({BattleScene::Box{{-1000, -620, 0}, {1000, -600, 120}}});
	duel.AddInfoPoint({-300, -900, 0}, INFO_SEARCH);
	duel.AddInfoPoint({300, -900, 0}, INFO_SEARCH);
	SkinnedCharacterNode &charger = duel.AddFoe({0, 700, 0}, TACTIC_CHARGE, "charger");
	SkinnedCharacterNode &stayer = duel.AddFoe({700, 0, 0}, TACTIC_STAY_PUT, "stayer");
	SkinnedCharacterNode &stroller = duel.AddFighter("stroller", {-900, 900, 0}, 135, TACTIC_WANDER, 7);
	SkinnedCharacterNode &searcher = duel.AddFighter("searcher", {-400, -1000, 0}, 0, TACTIC_SEARCH, 8);
	// Otherwise the shots of the others could draw him away from his search.
	searcher.GetAI()->SetDeaf(true);
	// Even a grenade 50 away must not move the man who stays put.
	stayer.WarnOfGrenade({700, 50, 0});
	EXPECT_TRUE(duel.RunUntil([&] { return GetGroundDistance(charger, {}) < 100; }, 12));
	EXPECT_GT(GetGroundDistance(stroller, {-900, 900, 0}), 200);
	// He starts nearer to the first point, so reaching the second, 600 further east, shows that he
	// moves on.
	EXPECT_TRUE(duel.RunUntil([&] { return GetGroundDistance(searcher, {300, -900, 0}) < 20; }, 25));
	EXPECT_LT(GetGroundDistance(stayer, {700, 0, 0}), 10);
	EXPECT_NE(stayer.GetLastShotTime(), KRAbsoluteTime());
}
} // namespace
