#include "tests/playthrough/Route.h"

#include "engine/script/Commander.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/squads/Spawner.h"
#include "game/flow/campaign/GameData.h"
#include "game/vehicles/GroundVehicleNode.h"
#include "game/weapons/WeaponNode.h"
#include "tests/playthrough/Logbook.h"
#include "tests/playthrough/Onlooker.h"

#include <tuple>

namespace
{
struct Village : GameTest, Logbook, ScriptedPlayer
{
};

float GetGroundDistance(KRVECTOR3 a, KRVECTOR3 b)
{
	return Length(Flat(a - b));
}
} // namespace

TEST_F(Village, WhoStandsInTheSquareFallsAndBeginsItAgainSlowly)
{
	ASSERT_TRUE(Enter("village", GetSetting("ROUTE_SEED", 2), DIFFICULTY_HALVEC));
	ASSERT_TRUE(Follow(*this, VILLAGE_ROUTE, 2));
	std::vector<std::pair<std::string, KRVECTOR3>> squad;
	for (const SkinnedCharacterNode *member : gSides->GetLocalTeam().GetMembers())
		squad.emplace_back(member->GetName(), Feet(*member));
	const int32_t rounds = Self().GetArms().GetPrimaryWeapon()->GetRoundsInClip();

	for (SkinnedCharacterNode *mate : gSides->GetLocalTeam().GetMembers())
		mate->GetWounds().BeAGod(mate != &Self()); // the nest's gun reaches them in the street
	Tap(Control::FollowOrHold);                    // the squad stays behind, and holds its fire
	Tap(Control::OpenOrHoldFire);
	Hold(Control::Sprint, true);
	ASSERT_TRUE(WalkTo(28, 17.5f));
	ASSERT_TRUE(WalkTo(39, 17.3f)) << "he has time to think again";
	Hold(Control::Sprint, false);
	WalkTo(54, 17.3f);
	Tap(Control::Fire);
	ASSERT_TRUE(Until([] { return gGameData->HasMapFailed(); }, 60));
	EXPECT_EQ(Self().GetCameraType(), CAMERA_DEATH);

	ASSERT_TRUE(Restart());
	EXPECT_EQ(gGameData->GetCheckpoint(), 2u);
	EXPECT_EQ(Self().GetCameraType(), CAMERA_FIRST_PERSON);
	EXPECT_EQ(Self().GetArms().GetPrimaryWeapon()->GetRoundsInClip(), rounds);
	for (const auto &[name, place] : squad)
	{
		ASSERT_TRUE(Find(name.c_str())) << name;
		EXPECT_LT(GetGroundDistance(Feet(*Find(name.c_str())), place), 2.5f) << name;
	}
	std::set<std::string> enemies;
	const auto watchThemCome = [&]
	{
		for (const SkinnedCharacterNode *enemy : GetPeople(SIDE_ENEMY))
			if (enemies.insert(enemy->GetName()).second)
			{
				EXPECT_NE(enemy->GetSpawner()->GetCheckpoint(), 1u) << enemy->GetName();
				EXPECT_LT(GetGroundDistance(enemy->GetPos(), enemy->GetSpawner()->GetPos()), 2 * UNITS_PER_METRE);
			}
		return false;
	};
	Until(watchThemCome, 7);
	EXPECT_EQ(enemies.size(), 10u) << "six in the square, and four in the inn";
	const GroundVehicleNode *nest = FindHandler<GroundVehicleNode>("nest");
	EXPECT_FALSE(nest->IsManned()) << "he has time to get off the street";
	EXPECT_TRUE(Until([&] { return nest->IsManned(); }, 4));
}

TEST_F(Village, WhoRunsAheadFindsTheSquaresMenAndIsToldWhatIsLeftSlowly)
{
	ASSERT_TRUE(Enter("village"));
	for (SkinnedCharacterNode *member : gSides->GetLocalTeam().GetMembers())
		member->GetWounds().BeAGod(true);
	Tap(Control::FollowOrHold); // the others stay, and hold their fire
	Tap(Control::OpenOrHoldFire);
	ASSERT_TRUE(WalkTo(30, 17.5f) && WalkTo(41, 17.5f));
	for (const char *name : {"gunner", "guard1", "corporal", "marksman", "doorman", "drinker", "tarvo", "bodyguard"})
		EXPECT_TRUE(Find(name)) << name;
	gCommander->ParseCommandLine("gunner.die(); tarvo.die(); patrol1.die(); patrol2.die(); patrol3.die()");
	EXPECT_TRUE(Until(IsTold("village_won"), 8)) << "nobody is left on his way to the marker";
	ASSERT_TRUE(WalkTo(30, 17.5f) && Until(HasPassed(1), 10));
	EXPECT_TRUE(Until(IsTold("village_silent"), 1)) << "he has done that already";
	Pause(5);

	gCommander->ParseCommandLine("app.failrestckpt()");
	Pause(1);
	ASSERT_TRUE(IsPlaying());
	for (const char *name : {"gunner", "tarvo"})
		EXPECT_FALSE(Find(name)) << name;
	for (const char *name : {"guard1", "doorman"})
		EXPECT_TRUE(Find(name)) << name;
	EXPECT_TRUE(IsTold("village_silent")());
}

TEST_F(Village, WhoWaitsBesideTheArchKeepsHisSquadSlowly)
{
	ASSERT_TRUE(Enter("village", GetSetting("ROUTE_SEED", 2), GetSetting("ROUTE_DIFFICULTY", DIFFICULTY_HALVEC)));
	ASSERT_TRUE(Follow(*this, VILLAGE_ROUTE, 2));
	for (const KRVECTOR3 behindTheWall : {KRVECTOR3{36.3f, 21.2f, 0}, KRVECTOR3{36.2f, 13.4f, 0}})
	{
		Self().GetWounds().BeAGod(true); // he may have to cross the gun's lane
		ASSERT_TRUE(Advance(behindTheWall));
		Pause(60);
		EXPECT_FALSE(gGameData->HasMapFailed()) << "at " << behindTheWall.y;
		gCommander->ParseCommandLine("app.failrestckpt()");
		Pause(1);
	}
}

TEST_F(Village, WhoSuppressesTheGunFromBehindTheSandbagsLivesSlowly)
{
	ASSERT_TRUE(Enter("village", GetSetting("ROUTE_SEED", 2), GetSetting("ROUTE_DIFFICULTY", DIFFICULTY_HALVEC)));
	ASSERT_TRUE(Follow(*this, VILLAGE_ROUTE, 2));
	const auto spare = [](bool on) // on the way there a burst may hit anybody
	{
		for (SkinnedCharacterNode *man : gSides->GetLocalTeam().GetMembers())
			man->GetWounds().BeAGod(on);
	};
	spare(true);
	ASSERT_TRUE(Until([] { return Find("gunner"); }, 5));
	Find("gunner")->GetWounds().BeAGod(true);
	Gather();
	ASSERT_TRUE(Advance({28.4f, 15.5f, 0}) && LookAt({30.6f, 15.7f, 0}));
	Pause(0.3f);
	Tap(Control::GoThere);
	ASSERT_TRUE(Until(IsTold("village_suppress"), 20));
	spare(false);
	ASSERT_TRUE(LookAt({60.7f, 17.5f, 0.9f}));
	Pause(0.3f);
	Order(RadialMenu::LEFT);
	ASSERT_TRUE(WalkTo(25.2f, 21.5f));
	Pause(30);
	for (const SkinnedCharacterNode *mate : gSides->GetLocalTeam().GetMembers())
		EXPECT_TRUE(mate->IsConscious()) << mate->GetName();
}

TEST_F(Village, TheMarkerShowsWhereToPointAlsoBehindTheSandbagsSlowly)
{
	ASSERT_TRUE(Enter("village"));
	ASSERT_TRUE(Follow(*this, VILLAGE_ROUTE, 2));
	for (SkinnedCharacterNode *man : gSides->GetLocalTeam().GetMembers())
		man->GetWounds().BeAGod(true);
	ASSERT_TRUE(Advance({29.7f, 15.4f, 0}));
	Pause(1.5f);
	const KRVECTOR3 ground = Flat(Middle(*FindHandler<Node>("marker")));
	EXPECT_GT(GetDistanceTo(ground), 0.6f) << "not at his own feet";
	ASSERT_TRUE(LookAt(ground));
	Pause(0.3f);
	Tap(Control::GoThere);
	ASSERT_TRUE(Until(IsTold("village_suppress"), 20));
	ASSERT_TRUE(LookAt(Middle(*FindHandler<Node>("marker"))));
	Pause(0.3f);
	Order(RadialMenu::LEFT);
	ASSERT_TRUE(Until(IsTold("village_round"), 8));
	const KRVECTOR3 gun = FindHandler<Node>("nest")->GetPos();
	for (const SkinnedCharacterNode *mate : gSides->GetLocalTeam().GetMembers())
		if (mate->RunsTactic(TACTIC_SUPPRESS))
		{
			EXPECT_LT(GetGroundDistance(mate->GetAI()->GetOrderPos(), gun), 2 * UNITS_PER_METRE) << mate->GetName();
		}
}

TEST_F(Village, TheFightForTheSquareShowsItsPartsAndARestartKeepsWhatIsLeftOfItSlowly)
{
	const Onlooker onlooker(*this);
	ASSERT_TRUE(Enter("village"));
	ASSERT_TRUE(Follow(*this, VILLAGE_ROUTE, 4));
	for (const char *part : {"pth1", "pth2", "pth3", "pth4", "civi", "wand", "guar", "defe", "find", "engf", "aggr",
	                         "supp", "flan", "open", "m2_nest", "technical", "rifle_m203", "rifle_rpk"})
		EXPECT_TRUE(onlooker.seen.contains(part)) << part;

	const auto describe = []
	{
		const GroundVehicleNode *nest = FindHandler<GroundVehicleNode>("nest");
		const GroundVehicleNode *truck = FindHandler<GroundVehicleNode>("truck");
		const auto &counts = gGameData->GetLevelCounts();
		return std::tuple(std::string(nest && nest->IsManned() ? nest->GetFirstGunner()->GetName() : ""),
		                  truck && truck->IsDestroyed(), counts.enemyVehicles, counts.enemyVehiclesDestroyed);
	};
	const auto saved = describe();
	EXPECT_TRUE(FindHandler<GroundVehicleNode>("truck")->IsDestroyed());
	const KRVECTOR3 wreck = FindHandler<Node>("truck")->GetPos();
	gCommander->ParseCommandLine("nest.die(); player.die()");
	ASSERT_TRUE(Restart());
	EXPECT_EQ(describe(), saved);
	EXPECT_LT(Distance(FindHandler<Node>("truck")->GetPos(), wreck), 10);
}
