#include "game/ai/squads/Team.h"
#include "game/ai/squads/LookedAt.h"

#include "engine/script/TimeManager.h"
#include "game/ai/AIManager.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/squads/Psyche.h"
#include "game/flow/campaign/GameData.h"
#include "game/weapons/WeaponManager.h"
#include "game/weapons/WeaponNode.h"
#include "platform/wii/WiimoteDevice.h"
#include "tests/SoldierScene.h"

#include <functional>

namespace
{
using Lines = std::vector<std::string>;

// The player and three mates, "gunner" with the machine gun, "second" and "third".
struct FourMen : SoldierScene
{
	FourMen()
	{
		gGameData->GetPlayerStats(HUMAN_PLAYER).rank = RANK_LANCE_CORPORAL;
		gAIManager->SetActive(false);   // they only do as they are told
		player.GetControls().Pitch(10); // at the ground
		Run(2);
	}

	SkinnedCharacterNode &AddMate(const char *name, const char *weapon, float side)
	{
		SkinnedCharacterNode &mate = AddCharacter("holt_0", name, PLAYER_TEAM, {-100, side, 0});
		Arm(mate, weapon);
		gAIManager->CreateAIForCharacter(mate);
		return mate;
	}

	// What is queued to be said, with its delay. It is then not said.
	static Lines Listen()
	{
		Lines lines;
		std::string line;
		const KRAbsoluteTime start = gTimeManager->GetGameTime();
		for (int delay = 0; delay <= 3000; delay += 100)
		{
			gTimeManager->SetTime(start + KRAbsoluteTime(delay));
			while (gCommander->GetNextEvent(start, line))
				if (const size_t word = line.find(".speak(\""); word != std::string::npos)
					lines.push_back(std::to_string(delay) + " " + line.substr(0, word) + " " +
					                line.substr(word + 8, line.size() - word - 10));
		}
		gTimeManager->SetTime(start);
		return lines;
	}

	void Choose(std::initializer_list<int32_t> slots)
	{
		for (const int32_t slot : slots)
			team.SelectMember(slot, 0, false);
		Listen();
	}

	std::string WhoHas(uint32_t order) const
	{
		std::string slots;
		for (const SkinnedCharacterNode *mate : {&gunner, &second, &third})
			if (mate->GetAI()->HasOrder(order))
				slots += std::to_string(mate->GetTeamMember());
		return slots;
	}

	SkinnedCharacterNode &player = AddPlayer();
	SkinnedCharacterNode &gunner = AddMate("gunner", "rifle_m249", -60);
	SkinnedCharacterNode &second = AddMate("second", "rifle_m16", 0);
	SkinnedCharacterNode &third = AddMate("third", "rifle_m16", 60);
	Team &team = gSides->GetLocalTeam();
};

void GiveGrenade(SkinnedCharacterNode &mate)
{
	mate.GetArms().SetFragGrenade(gWeaponManager->AcquireWeapon("grenade_m67", "grenade", false));
}

void Disarm(SkinnedCharacterNode &mate)
{
	mate.GetArms().GetAmmunition() = {};
	mate.GetArms().GetEquippedWeapon()->SetRoundsInClip(0, 0);
}
} // namespace

TEST(Psyche, RecoversAtOnceFromWhatWouldCarryItBeyondItsBounds)
{
	TestScene scene;
	const float rate = scene.app.GetConstantFloat("psyche_recovery_rate");
	ASSERT_GT(rate, 0);
	PsycheModelTrait trait;
	trait.AddTemporaryModifier(-2);
	EXPECT_EQ(trait.GetValue(), 0);
	EXPECT_FLOAT_EQ(trait.Update(0.1f / rate), 0.1f);

	trait.m_fMinimum = 0.2f; // between that and 0 the surplus is kept
	EXPECT_FLOAT_EQ(trait.Update(0.05f / rate), 0.2f);
	EXPECT_FLOAT_EQ(trait.Update(0.15f / rate), 0.3f);
	EXPECT_FLOAT_EQ(trait.Update(1 / rate), 0.75f);

	trait.m_fStrength = 1;
	trait.AddMissionModifier(-0.5f);
	EXPECT_FLOAT_EQ(trait.GetValue(), 0.75f);
}

TEST(Team, TheFactionsKnowTheirEnemies)
{
	TestScene scene;
	const struct
	{
		uint32_t index;
		const char *name;
		uint32_t hostility;
	} teams[] = {{0, "halvec platoon", 0x3FFFFFC0},
	             {5, "halvec5", 0x3FFFFFC0},
	             {6, "northern0", 0x3F03F03F},
	             {17, "eastern5", 0xFC0FFF},
	             {18, "radical0", 0x3F03F03F},
	             {29, "militia5", 0xFC0FFF},
	             {31, "civilian1", 0}};
	for (const auto &[index, name, hostility] : teams)
	{
		EXPECT_EQ(gSides->GetTeamByID(index)->GetName(), name);
		EXPECT_EQ(gSides->GetTeamByID(index)->GetHostility(), hostility) << name;
		EXPECT_EQ(gSides->GetTeamByID(index)->GetSide(), 1u << index) << name;
	}
	EXPECT_EQ(gSides->GetTeamByID(TEAMS), nullptr);
}

TEST(Team, WhoFindsItFullStaysOutsideAndWhoEndsLeavesIt)
{
	SoldierScene scene;
	Team &team = *gSides->GetTeamByID(SoldierScene::ENEMY_TEAM);
	for (int32_t slot = 0; slot < Team::SLOTS; ++slot)
		EXPECT_EQ(scene.AddEnemy("bandit", {50.0f * slot, 0, 0}).GetTeamMember(), slot);
	SkinnedCharacterNode &late = scene.AddEnemy("late", {0, 100, 0});
	EXPECT_EQ(late.GetTeam(), nullptr);

	delete team.GetLeader();
	EXPECT_EQ(team.GetNumMembersAlive(), Team::SLOTS - 1);
	late.SetTeam(SoldierScene::ENEMY_TEAM, Team::SLOTS - 1); // the search goes round
	EXPECT_EQ(team.GetLeader(), &late);
	EXPECT_EQ(team.GetSelectedNearestToLeader(), team.GetMember(1));

	const KRAbsoluteTime now(100000);
	team.LeaderDies(now);
	EXPECT_EQ(team.AppointNewLeader(now + KRAbsoluteTime(4999), 2), 1);
	EXPECT_EQ(team.GetLeader(), nullptr);
	EXPECT_EQ(team.AppointNewLeader(now + KRAbsoluteTime(15001), 2), 0);
	EXPECT_EQ(team.GetLeader(), team.GetMember(2));
}

TEST(Team, ThePlayerCallsThoseWhomHeChoosesOneAfterTheOther)
{
	FourMen squad;
	const auto selected = [&] {
		return std::vector{squad.team.IsSelected(1), squad.team.IsSelected(2), squad.team.IsSelected(3)};
	};
	for (const BodyCommand key : {COMMAND_SELECT_MATE_1, COMMAND_SELECT_MATE_2, COMMAND_SELECT_MATE_3})
		squad.player.ExecuteCommand(key);
	EXPECT_EQ(FourMen::Listen(),
	          (Lines{"0 player order_gunner", "500 player order_second", "900 gunner response_lancecor"}));
	EXPECT_EQ(selected(), (std::vector{true, true, true}));

	squad.Run(1.1f); // a new choice
	squad.player.ExecuteCommand(COMMAND_SELECT_MATE_2);
	EXPECT_EQ(selected(), (std::vector{false, true, false}));
	squad.third.GetWounds().SetCarriedHealth(0);
	squad.player.ExecuteCommand(COMMAND_SELECT_MATE_3);
	EXPECT_EQ(selected(), (std::vector{false, true, false}));
	squad.player.ExecuteCommand(COMMAND_SELECT_TEAM);
	EXPECT_EQ(selected(), (std::vector{true, true, true}));
}

TEST(Team, OrdersReachTheChosenMatesAndAreAnswered)
{
	using Step = std::function<void(FourMen &)>;
	const Step asTheyAre = [](FourMen &) {};
	const Step onlySecond = [](FourMen &squad) { squad.Choose({2}); };
	const struct
	{
		const char *name;
		Step prepare;
		BodyCommand order;
		uint32_t bit;
		const char *whoHasIt;
		Lines answers;
	} cases[] = {
	    {"all suppress", asTheyAre, COMMAND_ORDER_SUPPRESS, ORDER_SUPPRESS, "123", {"1100 gunner order_good"}},
	    {"one of two has no rounds",
	     [](FourMen &squad)
	     {
		     squad.Choose({2, 3});
		     Disarm(squad.second);
	     },
	     COMMAND_ORDER_SUPPRESS,
	     ORDER_SUPPRESS,
	     "3",
	     {"1200 second order_cantammo", "2400 third order_confirm"}},
	    {"the gunner is down",
	     [](FourMen &squad) { squad.gunner.GetWounds().SetCarriedHealth(0); },
	     COMMAND_ORDER_FLANK,
	     ORDER_FLANK,
	     "23",
	     {}},
	    {"go there", onlySecond, COMMAND_ORDER_GO_TO, ORDER_GO_TO, "2", {}},
	    {"one throws",
	     [](FourMen &squad) { GiveGrenade(squad.third); },
	     COMMAND_ORDER_FRAG,
	     ORDER_FRAG,
	     "3",
	     {"1200 third order_confirm"}},
	    {"his last is in the pouch",
	     [](FourMen &squad)
	     {
		     GiveGrenade(squad.third);
		     WeaponNode &grenade = *squad.third.GetArms().GetWeapon(SLOT_FRAG);
		     grenade.SetRoundsInClip(0, 0);
		     squad.third.GetArms().GetAmmunition().Add(grenade.GetAmmoType(), 1);
	     },
	     COMMAND_ORDER_FRAG,
	     ORDER_FRAG,
	     "3",
	     {"1200 third order_confirm"}},
	    {"nobody has smoke", asTheyAre, COMMAND_ORDER_SMOKE, ORDER_SMOKE, "", {"1200 second order_cantgrenade"}},
	    {"one holds his fire", onlySecond, COMMAND_ORDER_HOLD_FIRE, ORDER_FIRE, "13", {"1200 second order_confirm"}},
	    {"all join the first",
	     [](FourMen &squad) { squad.second.GetAI()->SetFiring(false); },
	     COMMAND_ORDER_TOGGLE_FIRING,
	     ORDER_FIRE,
	     "",
	     {"1100 gunner order_holdingfire"}},
	    {"one stays", onlySecond, COMMAND_ORDER_TOGGLE_FOLLOWING, ORDER_FOLLOW, "13", {"1000 second stayput"}},
	    {"he is called back",
	     [](FourMen &squad) { squad.third.GetAI()->SetFollowing(false); },
	     COMMAND_ORDER_TOGGLE_FOLLOWING,
	     ORDER_FOLLOW,
	     "123",
	     {"1100 third formationlc"}},
	    {"all stay", asTheyAre, COMMAND_ORDER_HOLD_POSITION, ORDER_FOLLOW, "", {"1100 gunner order_reluctant"}},
	    {"a man is no door",
	     [](FourMen &squad) { squad.GetView().SetCursorOverNode(&squad.third, 100); },
	     COMMAND_ORDER_TAKE_DOWN,
	     ORDER_TAKE_DOWN,
	     "",
	     {}},
	};
	for (const auto &test : cases)
	{
		SCOPED_TRACE(test.name);
		FourMen squad;
		test.prepare(squad);
		squad.player.ExecuteCommand(test.order);
		EXPECT_EQ(squad.WhoHas(test.bit), test.whoHasIt);
		EXPECT_EQ(FourMen::Listen(), test.answers);
	}
}

TEST(Team, ThoseWhoAreSentTogetherTakeTurnsAtMoving)
{
	FourMen squad;
	squad.team.OrderGoTo({{400, 0, 0}, &squad.GetScene()});
	EXPECT_TRUE(squad.team.IsBounder(1));
	EXPECT_EQ(squad.team.GetGoToPlace(3), 3);
	const struct
	{
		int32_t stops;
		bool hasArrived;
		int32_t next;
	} turns[] = {{1, false, 3}, {3, true, 2}, {2, false, 1}, {1, false, 2}};
	for (const auto &[stops, hasArrived, next] : turns)
	{
		squad.Step();
		squad.team.IncrementBounder(stops, hasArrived);
		EXPECT_TRUE(squad.team.IsBounder(next)) << stops;
		EXPECT_EQ(squad.team.IsBounder(stops), hasArrived) << stops; // whoever goes on alone waits for nobody
	}
}

TEST(Team, FollowersAreSpreadAlongTheLeadersTrail)
{
	FourMen squad;
	squad.Hold(squad.player, COMMAND_MOVE_FORWARD, 1);
	EXPECT_FALSE(squad.team.GetFollowPosition(1));

	squad.Hold(squad.player, COMMAND_MOVE_FORWARD, 4);
	float ahead = squad.player.GetPos().x;
	for (int32_t follower = 1; follower <= 3; ++follower)
	{
		const Breadcrumb *place = squad.team.GetFollowPosition(follower);
		ASSERT_TRUE(place);
		EXPECT_NEAR(ahead - place->vPosition.x, 80, 40) << follower;
		ahead = place->vPosition.x;
	}
	EXPECT_TRUE(squad.team.GetFollowPosition(16)); // of somebody who is not in the file
}

TEST(Team, WhatOneHasSeenThoseInEarshotKnow)
{
	FourMen squad;
	SkinnedCharacterNode &enemy = squad.AddEnemy("bandit", {2000, 0, 0});
	squad.third.SetPos(squad.gunner.GetPos() + KRVECTOR3{0, 601, 0});
	squad.team.NotifyTeamOfTarget(enemy, *squad.gunner.GetAI(), true);
	EXPECT_NE(squad.second.GetAI()->GetTarget(&enemy), TargetList::NONE);
	EXPECT_EQ(squad.third.GetAI()->GetTarget(&enemy), TargetList::NONE);
	EXPECT_TRUE(squad.team.AnyOtherMemberAwareOfThreats(&squad.third));
	EXPECT_FALSE(squad.team.AnyOtherMemberAwareOfThreats(&squad.second));
}

TEST(Team, WhenNobodyWhomThePlayerHasChosenCanObeyAllOthersDo)
{
	for (const char *loss : {"app.sjoi(1)", "third.die()"})
	{
		FourMen squad;
		gEnvironment->SetLevelActive(true);
		squad.Choose({3});
		FourMen::Command(loss);
		squad.team.OrderGoTo({{500, 0, 0}, &squad.GetScene()});
		EXPECT_EQ(squad.WhoHas(ORDER_GO_TO), "12") << loss;
		squad.player.ExecuteCommand(COMMAND_SELECT_MATE_3);
		squad.team.OrderFlank({{500, 0, 0}, &squad.GetScene()});
		EXPECT_EQ(squad.WhoHas(ORDER_FLANK), "12") << loss;
	}
}

TEST(Team, TheSecondPlayersManIsInTheFieldAgainWhenHisGamepadGoesOrHeDies)
{
	for (const char *end : {"app.spow(0)", "third.die()"})
	{
		FourMen squad;
		gEnvironment->SetLevelActive(true);
		FourMen::Command("app.sjoi(1)");
		gWiimoteDevice->m_bSecondJoined = true;
		squad.Hold(squad.player, COMMAND_MOVE_FORWARD, 2);
		ASSERT_TRUE(squad.third.IsNotRendered());
		squad.third.ExecuteCommand(COMMAND_ATTACK);

		FourMen::Command(end);
		squad.Run(1);
		EXPECT_FALSE(squad.third.IsPlayer() || squad.third.IsNotRendered() || squad.third.IsFloating()) << end;
		EXPECT_FALSE(squad.third.GetArms().HasTriggerDown());
		EXPECT_LT(Distance(squad.third.GetPos(), squad.player.GetPos()), 80) << end;
		EXPECT_TRUE(squad.third.HasPhysics() && squad.third.GetAI()->IsActive()) << end;
	}
}

TEST(Team, ASecondRemoteTakesOverTheLastMate)
{
	FourMen squad;
	gEnvironment->SetLevelActive(true);
	ASSERT_TRUE(gWiimoteDevice->m_bSecondMayJoin);
	FourMen::Command("app.sjoi(1)");
	EXPECT_TRUE(gSides->IsActiveSquadmate(&squad.third));
	EXPECT_TRUE(squad.third.IsPlayer());
	EXPECT_FALSE(squad.third.GetAI()->IsActive());
	squad.team.OrderGoTo({{500, 0, 0}, &squad.GetScene()});
	EXPECT_EQ(squad.WhoHas(ORDER_GO_TO), "12") << "or they would wait for him to take his turn";

	gEnvironment->DumpEnvironment();
	EXPECT_EQ(gSides->GetActiveSquadmate(), nullptr);
	EXPECT_EQ(gSides->GetLocalPlayer(), nullptr);
}
