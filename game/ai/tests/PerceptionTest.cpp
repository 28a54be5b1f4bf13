/*
 * Checks what a guard at the origin notices and how he shoots at it. Watch gives him a brain and
 * reads his surity of another person, from 0 for unknown to 1 for seen. WatchedDuel adds an armed
 * player who cannot be hurt, and drives the guard's look, decision and attack itself, frame by
 * frame, to count his shots. The Perception tests cover sight, hearing and the list of targets;
 * the Gunnery tests cover the choice of target, bursts, change of weapon and the reasons to hold
 * fire.
 */
#include "engine/effects/KRSFX.h"
#include "engine/physics/ProximityManager.h"
#include "engine/script/TimeManager.h"
#include "game/ai/AIManager.h"
#include "game/weapons/WeaponNode.h"
#include "tests/BattleScene.h"

#include <gtest/gtest.h>

#include <tuple>

namespace
{
// A guard who holds his fire stands at the origin and looks along +X.
struct Watch : BattleScene
{
	// Somebody who is not on the list gives a null target, which counts as a surity of 0.
	float GetSurity(const Node &other)
	{
		const AITarget *target = brain.GetTargetByID(brain.GetTarget(&other));
		return target ? target->m_fSurity : 0;
	}
	bool Sees(const Node &other)
	{
		// Asks for full surity, which a sound alone does not give (0.6 at most in the hearing test
		// below).
		return RunUntil([&] { return GetSurity(other) == 1; }, 0.9f);
	}
	void Fire(SkinnedCharacterNode &shooter)
	{
		Arm(shooter, "rifle_m16");
		// Lets a second pass between getting the rifle and pulling the trigger.
		Run(1);
		Hold(shooter, COMMAND_ATTACK, 0.1f);
	}

	// Must be declared before brain, which is taken from him.
	SkinnedCharacterNode &guard = AddFighter("guard", {}, 0, TACTIC_NONE);
	HalvecsAI &brain = *guard.GetAI();
};

// The same with a rifleman of the player's side before him, at whom he fires by hand.
struct WatchedDuel : Watch
{
	explicit WatchedDuel(KRVECTOR3 place = {600, 0, 0}) : player(AddPlayer(place, 90))
	{
		Arm(player, "rifle_m16");
		// Keeps the player alive through long counts; a test that wants to see him hurt must undo
		// it.
		player.GetWounds().BeAGod(true);
	}
	int32_t CountShots(float seconds)
	{
		int32_t shots = 0;
		// Counted in frames of a sixtieth of a second, so 0.2 seconds are 12 frames.
		for (int frame = 0; frame < seconds * 60; ++frame)
		{
			// Read before the attack and compared after the step. More than one shot in a frame
			// would count as one.
			const KRAbsoluteTime last = guard.GetLastShotTime();
			brain.LookAtAimTarget();
			if (brain.DecideAttackAimTarget())
				brain.AttackAimTarget(gTimeManager->GetGameTime());
			Step();
			shots += guard.GetLastShotTime() != last;
		}
		return shots;
	}

	SkinnedCharacterNode &player;
};
} // namespace

TEST(Perception, SeesWhatIsBeforeHimAndNotHidden)
{
	struct Case
	{
		const char *what;
		KRVECTOR3 place;
		float wallHeight;
		const char *script;
		bool seen;
	};
	// A wall height of 0 means no wall. The same 500 and the same wall place are used with 120 and
	// 50, so the height alone decides; likewise "visd(400)" hides a man at 500 but not at 300.
	for (const Case &row : {
	         Case{"in the open", {800, 300, 0}, 0, "", true},
	         Case{"behind his back", {-300, 0, 0}, 0, "", false},
	         Case{"too far", {2600, 0, 0}, 0, "", false},
	         Case{"behind a wall", {500, 0, 0}, 120, "", false},
	         Case{"over a low wall", {500, 0, 0}, 50, "", true},
	         Case{"invisible", {500, 0, 0}, 0, "player.invisible()", false},
	         Case{"in the dark", {500, 0, 0}, 0, "player.visd(400)", false},
	         Case{"near in the dark", {300, 0, 0}, 0, "player.visd(400)", true},
	     })
	{
		Watch scene;
		const SkinnedCharacterNode &player = scene.AddPlayer(row.place);
		if (row.wallHeight > 0)
			scene.AddWall({460, -200, 0}, {470, 200, row.wallHeight});
		scene.Command(row.script);
		EXPECT_EQ(scene.Sees(player), row.seen) << row.what;
	}
}

TEST(Perception, TheDarkHidesNobodyFromGogglesNorOneWhoFires)
{
	for (const bool goggles : {false, true})
	{
		Watch scene;
		SkinnedCharacterNode &player = scene.AddPlayer({800, 0, 0}, 90);
		player.SetVisibleDistance(400);
		// Shows first that the dark does hide him at 800, or the check at the end would prove
		// nothing.
		ASSERT_FALSE(scene.Sees(player));
		if (goggles)
		{
			scene.guard.GetOptics().SetNightVision(true);
			scene.guard.GetOptics().InputToggleNightVision();
		}
		else
			scene.Fire(player);
		EXPECT_TRUE(scene.Sees(player)) << goggles;
	}
}

TEST(Perception, LosesAManBehindAWallAndInSmoke)
{
	for (const bool smoke : {false, true})
	{
		Watch scene;
		SkinnedCharacterNode &player = scene.AddPlayer({800, 0, 0}, 90);
		ASSERT_TRUE(scene.Sees(player));
		const EffectRef cloud("smoke_grenade");
		if (smoke)
			cloud->Start(Translation({500, 0, 5}), &scene.GetScene());
		else
			scene.AddWall({500, -900, 0}, {510, 900, 200});

		// The surity fades rather than drops, and smoke also needs time to spread, hence up to 12
		// seconds.
		ASSERT_TRUE(scene.RunUntil([&] { return scene.GetSurity(player) < 0.7f; }, 12)) << smoke;
		const AITarget &target = *scene.brain.GetAimTarget();
		const KRVECTOR3 lastKnown = target.m_vLastKnownPos;
		// The player walks while out of sight, and the guard must go on believing in the old
		// place.
		scene.Hold(player, COMMAND_MOVE_FORWARD, 0.3f);
		EXPECT_EQ(target.m_vLastKnownPos, lastKnown);
		// His line of sight must now end at the obstacle, whose far side is at 510, and not at the
		// man at 800.
		EXPECT_LE(target.m_fSightLength, 510);
	}
}

TEST(Perception, AFriendRightBeforeHimLeavesNoRoomForHisWeapon)
{
	// The second friend is as far ahead as the first but 120 to the side, and the third is in line
	// but 400 away.
	for (const auto &[place, room] : {std::pair(KRVECTOR3{120, 10, 0}, false), std::pair(KRVECTOR3{120, 120, 0}, true),
	                                  std::pair(KRVECTOR3{400, 0, 0}, true)})
	{
		Watch scene;
		scene.AddFighter("friend", place, 180, TACTIC_NONE);
		scene.Run(1);
		EXPECT_EQ(scene.guard.GetSightClearance() > 0, room) << place.x << " " << place.y;
	}
}

TEST(Perception, HearsShotsByTheirDistanceAndTheDeafOnlyNearBy)
{
	for (const auto &[distance, deaf, surity] :
	     {std::tuple{600.f, false, 0.6f}, {1800, false, 0.4f}, {2600, false, 0}, {600, true, 0}, {300, true, 0.6f}})
	{
		Watch scene;
		// The shooter is behind the guard's back, so all that the guard learns comes from hearing.
		SkinnedCharacterNode &player = scene.AddPlayer({-distance, 0, 0}, 180);
		scene.brain.SetDeaf(deaf);
		scene.Fire(player);
		EXPECT_NEAR(scene.GetSurity(player), surity, 0.02f) << distance << " " << deaf;
	}
}

TEST(Perception, SightingsAddUpAndOtherNewsDoesNot)
{
	Watch scene;
	SkinnedCharacterNode &player = scene.AddPlayer({-500, 0, 0});
	EXPECT_EQ(scene.brain.SenseTarget(scene.AddEnemy("friend", {0, 300, 0}), {}, 1), TargetList::NONE);
	// With the fifth argument set, news of a stranger is dropped; it can only concern someone
	// already on the list.
	EXPECT_EQ(scene.brain.SenseTarget(player, {}, 1, {}, true), TargetList::NONE) << "he knows nobody yet";

	const AITarget &target = *scene.brain.GetTargetByID(scene.brain.SenseTarget(player, {}, 0.5f));
	// A report without the last flag does not add: 0.5 stays 0.5 after a 0.3. With the flag, as
	// below, it becomes 0.5 + 0.3 = 0.8.
	scene.brain.SenseTarget(player, {}, 0.3f);
	EXPECT_FLOAT_EQ(target.m_fSurity, 0.5f);
	scene.brain.SenseTarget(player, {}, 0.3f, {}, false, true);
	EXPECT_FLOAT_EQ(target.m_fSurity, 0.8f);
	EXPECT_TRUE(target.m_bNewlyConfirmed);
	scene.Run(2);
	EXPECT_FALSE(target.m_bNewlyConfirmed);
	// Two seconds without news take 0.8 down to 0.6, a tenth a second. The player is behind him,
	// so no sighting interferes.
	EXPECT_NEAR(target.m_fSurity, 0.6f, 0.01f);
}

TEST(Perception, TheListHoldsSixtyFourAndForgetsWhoIsDeleted)
{
	Watch scene;
	std::vector<SkinnedCharacterNode *> crowd;
	// One more than the list holds. Slots are given out in order, man i getting slot i, and the
	// last man gets none.
	for (int i = 0; i <= TargetList::CAPACITY; ++i)
	{
		crowd.push_back(&scene.AddCharacter("farmer", ("man" + std::to_string(i)).c_str(), NO_TEAM));
		EXPECT_EQ(scene.brain.SenseTarget(*crowd[i], {}, 0.5f), i < TargetList::CAPACITY ? i : TargetList::NONE);
	}
	ASSERT_EQ(scene.brain.OrderTarget(crowd[7]), ORDER_ACCEPTED);
	// The aim is set by slot number, so unless deletion clears it, the newcomer who takes slot 7
	// would be aimed at.
	scene.brain.SetAimTarget(7);
	delete crowd[7];
	EXPECT_EQ(scene.brain.GetOrderTarget(), nullptr);
	EXPECT_EQ(scene.brain.SenseTarget(*crowd.back(), {}, 0.5f), 7);
	EXPECT_EQ(scene.brain.GetAimTarget(), nullptr) << "the aim does not pass to whoever takes the slot";
}

TEST(Gunnery, AimsAtTheGreatestDangerAndDoesNotWaver)
{
	Watch scene;
	const auto add = [&](const char *name, float distance) -> SkinnedCharacterNode &
	{
		SkinnedCharacterNode &enemy = scene.AddCharacter("player", name, 1, {distance, 0, 0});
		scene.Arm(enemy, "rifle_m16");
		scene.brain.SenseTarget(enemy, {}, 1);
		scene.brain.ChooseAimTarget();
		return enemy;
	};
	const SkinnedCharacterNode &first = add("first", 900);
	// At 700 against 900 the second is nearer, but not by enough to draw the aim away. The third,
	// at 400, is.
	add("second", 700);
	EXPECT_EQ(scene.brain.GetAimCharacter(), &first);
	SkinnedCharacterNode &third = add("third", -400);
	EXPECT_EQ(scene.brain.GetAimCharacter(), &third);
	// Limited to 45 degrees about +X, the choice falls on the nearer of the two in front.
	scene.brain.ChooseAimTarget(KRVECTOR3{1, 0, 0}, 45);
	EXPECT_STREQ(scene.brain.GetAimCharacter()->GetName(), "second") << "the third is outside his arc";
}

TEST(Gunnery, TurnsAndFiresBurstsWithPausesThenReloads)
{
	WatchedDuel scene({500, 500, 0});
	scene.Arm(scene.guard, "rifle_rpk");
	ASSERT_TRUE(scene.Sees(scene.player));
	EXPECT_EQ(scene.CountShots(0.2f), 0) << "he needs a moment";

	// Silence starts high so that the very first shot opens a burst.
	int bursts = 0, silence = 99, shots = 0;
	const int32_t magazine = scene.guard.GetArms().GetEquippedWeapon()->GetRoundsInClip();
	for (int tenth = 0; tenth < 400 && shots <= magazine; ++tenth)
	{
		const int32_t fired = scene.CountShots(0.1f);
		// A new burst needs more than five silent tenths before it; shorter gaps belong to the
		// same burst.
		bursts += fired > 0 && silence > 5;
		silence = fired > 0 ? 0 : silence + 1;
		shots += fired;
	}
	// More shots than one magazine holds can only come after a reload.
	EXPECT_GT(shots, magazine);
	EXPECT_GE(bursts, 3);
	EXPECT_GE(shots / bursts, 3);
}

TEST(Gunnery, DrawsHisPistolWhenTheLastMagazineIsEmpty)
{
	WatchedDuel scene;
	WeaponNode &pistol = scene.MakeWeapon(scene.guard, "pistol_m1911");
	scene.guard.GetArms().SetSecondaryWeapon(&pistol);
	WeaponNode &rifle = *scene.guard.GetArms().GetEquippedWeapon();
	// With no spare rounds he cannot reload the rifle, which leaves the pistol as his way to go
	// on.
	scene.guard.GetArms().GetAmmunition().Set(rifle.GetAmmoType(), 0);
	rifle.SetRoundsInClip(0, 1);

	EXPECT_GT(scene.CountShots(8), 1);
	EXPECT_EQ(scene.guard.GetArms().GetEquippedWeapon(), &pistol);
}

TEST(Gunnery, StrikesOneWhoIsAtArmsLength)
{
	WatchedDuel scene({40, 0, 0});
	// Undoes the protection from the fixture, or the blow could not show in his health.
	scene.player.GetWounds().BeAGod(false);
	// No shot may fall, so the lost health below must come from the blow.
	EXPECT_EQ(scene.CountShots(2), 0);
	EXPECT_LT(scene.player.GetWounds().GetHealth(), FULL_HEALTH);
}

TEST(Gunnery, FiresNoRocketIntoAWallThatIsNearHim)
{
	for (const auto &[wall, fires] : {std::pair{-200.0f, true}, {200, false}, {1400, true}})
	{
		WatchedDuel scene({1500, 0, 0});
		// He must see the player before the wall goes up, since two of the three walls would hide
		// him.
		ASSERT_TRUE(scene.Sees(scene.player));
		scene.brain.ChooseAimTarget();
		// At -200 the wall is behind him, at 200 close before him, and at 1400 far off and near
		// the player.
		scene.AddWall({wall, -200, 0}, {wall + 10, 200, 200});
		EXPECT_EQ(scene.brain.CanFireRPG(), fires) << wall;
	}
}

TEST(Gunnery, HoldsHisFire)
{
	const std::pair<const char *, void (*)(WatchedDuel &)> cases[] = {
	    {"past a friend",
	     [](WatchedDuel &scene) {
		     scene.AddEnemy("friend", {300, 10, 0});
	     }},
	    {"into a wall",
	     [](WatchedDuel &scene) {
		     scene.AddWall({100, -200, 0}, {110, 200, 200});
	     }},
	    {"against orders", [](WatchedDuel &scene) { scene.brain.OrderToggleFiring(); }},
	    {"at the unarmed", [](WatchedDuel &scene) { scene.player.GetArms().DeleteWeapons(); }},
	};
	for (const auto &[what, arrange] : cases)
	{
		WatchedDuel scene;
		// Proves that he does fire in this scene, so the silence later is due to what the case
		// arranged.
		ASSERT_GT(scene.CountShots(3), 0);
		arrange(scene);
		// Ends a burst that is already under way and lets it die out before the count begins.
		scene.brain.ReleaseTrigger();
		scene.Run(0.7f);
		EXPECT_EQ(scene.CountShots(4), 0) << what;
	}
}

TEST(Gunnery, StopsABurstForAFriendWithoutWaitingForHisTurnToThink)
{
	WatchedDuel scene;
	scene.CountShots(2);
	// Keeps him from getting another turn to think, so that the trigger must be let go outside of
	// thinking.
	scene.Command("aim.maxr(0)");
	scene.guard.ExecuteCommand(COMMAND_ROF_AUTO);
	scene.guard.ExecuteCommand(COMMAND_ATTACK);
	scene.Step();
	ASSERT_TRUE(scene.guard.GetArms().HasTriggerDown());
	// Stands 25 beside the line to the player, halfway along it; a single step must be enough to
	// stop the burst.
	scene.AddEnemy("friend", {300, 25, 0});
	scene.Step();
	EXPECT_FALSE(scene.guard.GetArms().HasTriggerDown());
}
