#include "engine/foundation/Random.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/scene/nodes/LadderNode.h"
#include "game/ai/AIManager.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/places/DoorwayNode.h"
#include "game/characters/RoadFollowing.h"
#include "game/characters/player/PlayerOrders.h"
#include "platform/console/tests/TestInput.h"
#include "tests/Damage.h"
#include "tests/SoldierScene.h"

#include <algorithm>

namespace
{
KRVECTOR3 Metres(float x, float y, float z)
{
	return KRVECTOR3{x, y, z} * UNITS_PER_METRE;
}

struct Walking : testing::Test, SoldierScene
{
	using SoldierScene::Run;

	static KRVECTOR3 FeetOf(const SkinnedCharacterNode &walker) { return walker.GetFloatBoneWorldPos(); }

	static void TurnTo(SkinnedCharacterNode &walker, KRVECTOR3 point)
	{
		walker.ExecuteCommand(COMMAND_YAW,
		                      Wrap180(GetYaw(walker.GetLookDirection()) - GetYaw(point - walker.GetPos())));
	}

	bool WalkTo(SkinnedCharacterNode &walker, KRVECTOR3 point)
	{
		TurnTo(walker, point);
		walker.ExecuteCommand(COMMAND_MOVE_FORWARD);
		const bool arrived = RunUntil(
		    [&]
		    {
			    Step();
			    TurnTo(walker, point);
			    return Length(Flat(point - walker.GetPos())) < 6;
		    },
		    6);
		Hold(walker, COMMAND_MOVE_FORWARD, 0);
		Run(0.5f);
		return arrived;
	}

	bool Climb(SkinnedCharacterNode &climber, const char *ladder, BodyCommand way)
	{
		climber.ExecuteCommand(COMMAND_GET_ON_LADDER, ladder);
		if (!RunUntil([&] { return climber.GetAnimState().IsClimbing(); }, 2))
			return false;
		climber.ExecuteCommand(way);
		const bool arrived = RunUntil([&] { return !climber.m_pLadder; }, 6);
		climber.ExecuteCommand(way, RELEASED);
		Run(2);
		return arrived;
	}

	SkinnedCharacterNode &Enter(const char *map, KRVECTOR3 feet)
	{
		EXPECT_EQ(gEnvironment->LoadScenario(map), 0);
		for (SkinnedCharacterNode *member : gSides->GetLocalTeam().GetMembers())
			delete member; // the map's own
		gSides->InitTeams();
		SkinnedCharacterNode &player = AddPlayer(feet, 0, GetLevel().GetScene(map));
		Arm(player, "rifle_m16");
		Run(1);
		return player;
	}
};
} // namespace

TEST_F(Walking, EachGaitHasItsSpeedAndItsEyeHeight)
{
	constexpr auto NO_STANCE = COMMAND_STOP_MOVING;
	const struct
	{
		BodyCommand stance, way, otherWay;
		float speed, heading, eye;
	} gaits[] = {{NO_STANCE, COMMAND_MOVE_FORWARD, NO_STANCE, 150, 0, 62},
	             {NO_STANCE, COMMAND_MOVE_BACKWARD, NO_STANCE, 120, 180, 62},
	             {NO_STANCE, COMMAND_MOVE_LEFT, NO_STANCE, 120, 90, 62},
	             {NO_STANCE, COMMAND_MOVE_FORWARD, COMMAND_MOVE_RIGHT, 150, -45, 62},
	             {COMMAND_SPRINT, COMMAND_MOVE_FORWARD, NO_STANCE, 220, 0, 62},
	             {COMMAND_TOGGLE_SNEAK, COMMAND_MOVE_FORWARD, NO_STANCE, 60, 0, 62},
	             {COMMAND_CROUCH, COMMAND_MOVE_FORWARD, NO_STANCE, 50, 0, 43},
	             {COMMAND_PRONE, COMMAND_MOVE_FORWARD, COMMAND_MOVE_LEFT, 10, 45, 12}};
	for (const auto &gait : gaits)
	{
		SCOPED_TRACE(&gait - gaits);
		SkinnedCharacterNode &walker = AddCharacter("player", "walker", NO_TEAM);
		Arm(walker, "rifle_m16");
		Run(1);
		for (BodyCommand command : {gait.stance, gait.way, gait.otherWay})
			walker.ExecuteCommand(command);
		Run(2.5f);

		const KRVECTOR3 start = walker.GetPos();
		for (int frame = 0; frame < 120; ++frame)
		{
			Step();
			ASSERT_NEAR(FeetOf(walker).z, 0, 0.01f); // however his hips bob
			ASSERT_NEAR(walker.GetFirstPersonCameraPos().z, gait.eye, 3);
		}
		EXPECT_NEAR(Length(Flat(walker.GetPos() - start)) / 2, gait.speed, 1);
		EXPECT_NEAR(Wrap180(GetYaw(walker.GetPos() - start) - gait.heading), 0, 0.5f);
		EXPECT_NEAR(walker.GetLookDirection().x, 1, 0.001f);
		delete &walker;
	}
}

TEST_F(Walking, TheViewTurnsInTheFrameOfTheInput)
{
	SkinnedCharacterNode &player = AddPlayer();
	Run(0.1f);
	Command("focus.imya(90)");
	Command("focus.impi(-30)");
	Step();
	EXPECT_LT(Distance(gCamera->GetTransform().GetRow(1), {0, -std::cos(Radians(30)), 0.5f}), 0.001f);
	EXPECT_EQ(gCamera->GetPos(), player.GetFirstPersonCameraPos());

	Command("focus.impi(-200)");
	Step();
	EXPECT_EQ(player.GetPitch(), 89);
}

TEST_F(Walking, AllocatesNothing)
{
	SkinnedCharacterNode &player = AddPlayer();
	Arm(player, "rifle_m16");
	player.ExecuteCommand(COMMAND_MOVE_FORWARD);
	Run(4);
	EXPECT_EQ(CountAllocations([this] { Run(2); }), 0u);
}

TEST_F(Walking, HeClimbsAStepAndSlidesAlongAWall)
{
	AddWall({50, -500, 0}, {500, 500, 15});
	AddWall({150, -500, 0}, {160, 500, 200});
	SkinnedCharacterNode &player = AddPlayer({}, 30);
	Arm(player, "rifle_m16");
	Hold(player, COMMAND_MOVE_FORWARD, 3);
	EXPECT_NEAR(FeetOf(player).z, 15, 0.01f);
	EXPECT_NEAR(FeetOf(player).x, 135, 1);
	EXPECT_GT(FeetOf(player).y, 190);
	EXPECT_TRUE(player.IsMoveBlocked());
}

TEST_F(Walking, APlayersEyeStaysOutOfWhatHisBodyPassesUnder)
{
	AddWall({100, -100, 45}, {300, 100, 100});
	SkinnedCharacterNode &player = AddPlayer();
	Arm(player, "rifle_m16");
	Hold(player, COMMAND_MOVE_FORWARD, 1.5f);
	EXPECT_NEAR(player.GetFirstPersonCameraPos().x, 98, 1);
	player.ExecuteCommand(COMMAND_CROUCH);
	Run(1);
	Hold(player, COMMAND_MOVE_FORWARD, 1.5f);
	EXPECT_GT(player.GetFirstPersonCameraPos().x, 130);
}

TEST_F(Walking, AFallKeepsHisSpeedAndHurtsFromThreeMetresOn)
{
	for (const float height : {40.0f, 100.0f, 204.0f})
	{
		SCOPED_TRACE(height);
		const float y = height * 10;
		AddWall({-200, y - 50, 0}, {0, y + 50, height});
		SkinnedCharacterNode &jumper = AddCharacter("farmer", "jumper", NO_TEAM, {-150, y, height});
		Arm(jumper, "rifle_ak74");
		jumper.ExecuteCommand(COMMAND_MOVE_FORWARD);
		ASSERT_TRUE(RunUntil([&] { return FeetOf(jumper).x > 0; }, 2));
		EXPECT_FALSE(jumper.GetFooting().m_bInAir);
		Run(0.2f);
		EXPECT_EQ(jumper.GetFooting().m_bInAir, height > 50);
		ASSERT_TRUE(RunUntil([&] { return FeetOf(jumper).z < 0.01f; }, 2));

		const float speed = std::sqrt(2 * GRAVITY * height);
		EXPECT_NEAR(FeetOf(jumper).x, 150 * speed / GRAVITY, 8);
		EXPECT_NEAR(FULL_HEALTH - jumper.GetWounds().GetHealth(), std::max(speed - 300, 0.0f) / 5, 2);
		delete &jumper;
	}
}

TEST_F(Walking, TheEdgeOfTheWorldHoldsTheSquadBackAndKillsOthers)
{
	SkinnedCharacterNode &player = AddPlayer({HALF_WIDTH - 50, 0, 0});
	SkinnedCharacterNode &enemy = AddEnemy("enemy", {HALF_WIDTH - 50, 200, 0});
	enemy.ExecuteCommand(COMMAND_MOVE_FORWARD);
	Hold(player, COMMAND_MOVE_FORWARD, 1.5f);
	EXPECT_LT(Distance(FeetOf(player), {HALF_WIDTH, 0, 0}), 5);
	EXPECT_EQ(player.GetWounds().GetHealth(), FULL_HEALTH);
	EXPECT_TRUE(enemy.GetWounds().IsDead());
}

TEST_F(Walking, LyingHeIsDrawnClearOfTheWall)
{
	AddWall({17, -100, 0}, {30, 100, 100});
	SkinnedCharacterNode &player = AddPlayer();
	Arm(player, "rifle_m16");
	Run(1);
	player.ExecuteCommand(COMMAND_PRONE);
	Run(2.5f);
	ASSERT_EQ(player.GetStance(), STANCE_PRONE);
	EXPECT_LT(player.GetRenderOffset().x, 0);
	EXPECT_LT(player.GetHeadPos().x + player.GetRenderOffset().x, 17);
}

TEST_F(Walking, ThroughTheYardUpTheStepsIntoTheHouseAndDownToTheCellarAndBack)
{
	SkinnedCharacterNode &player = Enter("yard", Metres(17.5f, 6, 0));
	const WeaponNode *rifle = player.GetArms().GetPrimaryWeapon();
	const auto expectIn = [&](const char *scene, float height)
	{
		EXPECT_EQ(player.GetScene()->GetResourceName(), scene);
		EXPECT_EQ(gCamera->GetScene(), player.GetScene());
		EXPECT_NEAR(FeetOf(player).z, height * UNITS_PER_METRE, 1);
	};
	ASSERT_TRUE(WalkTo(player, Metres(17.5f, 12, 0)));
	expectIn("yard", 1.08f);
	ASSERT_TRUE(WalkTo(player, Metres(9, 15.5f, 0)));
	Hold(player, COMMAND_MOVE_FORWARD, 1.5f);
	expectIn("yard", 0); // the door is shut

	ASSERT_TRUE(WalkTo(player, Metres(8, 15.5f, 0)));
	FindHandler<DoorwayNode>("housedoor")->OpenOrCloseDoor(true);
	ASSERT_TRUE(WalkTo(player, Metres(4, 15.5f, 0)));
	ASSERT_TRUE(WalkTo(player, Metres(2.2f, 17, 0)));
	expectIn("yard_house", 0.1f);

	ASSERT_TRUE(Climb(player, "cellarladder", COMMAND_MOVE_BACKWARD));
	expectIn("yard_cellar", -2.9f);
	ASSERT_TRUE(Climb(player, "cellarladder", COMMAND_MOVE_FORWARD));
	expectIn("yard_house", 0.1f);
	EXPECT_EQ(player.GetArms().GetWeaponInHand(), rifle);
	EXPECT_EQ(player.GetWounds().GetHealth(), FULL_HEALTH);

	WalkTo(player, Metres(2.2f, 18.3f, 0)); // and down again without it
	Run(0.5f);
	expectIn("yard_cellar", -2.9f);
}

TEST_F(Walking, UpTheWatchtowerAndDown)
{
	SkinnedCharacterNode &player = Enter("range", Metres(11, 23.2f, 0));
	WeaponNode &pistol = MakeWeapon(player, "pistol_m1911");
	player.GetArms().SetSecondaryWeapon(&pistol);
	player.ExecuteCommand(COMMAND_EQUIP_ALT_RIFLE);
	Run(2);
	ASSERT_TRUE(Climb(player, "towerladder", COMMAND_MOVE_FORWARD));
	EXPECT_EQ(player.GetArms().GetWeaponInHand(), &pistol);
	ASSERT_TRUE(WalkTo(player, Metres(7.5f, 23.2f, 0)));
	EXPECT_NEAR(FeetOf(player).z, 5 * UNITS_PER_METRE, 0.1f);
	ASSERT_TRUE(Climb(player, "towerladder", COMMAND_MOVE_BACKWARD));
	EXPECT_NEAR(FeetOf(player).z, 0, 0.1f);
	EXPECT_EQ(player.GetArms().GetWeaponInHand(), &pistol);
	EXPECT_EQ(player.GetWounds().GetHealth(), FULL_HEALTH);
}

TEST_F(Walking, WhoHoldsTheKeyWhileHeGetsOnALadderStandsThereUntilHePressesItAnew)
{
	SkinnedCharacterNode &player = Enter("range", Metres(10.4f, 23.2f, 0));
	player.ExecuteCommand(COMMAND_MOVE_FORWARD);
	ASSERT_TRUE(player.StartGetOnLadder("towerladder"));
	ASSERT_TRUE(RunUntil([&] { return player.GetAnimState().IsClimbing(); }, 5));
	const auto isUp = [&] { return FeetOf(player).z > 4.9f * UNITS_PER_METRE; };
	const float foot = FeetOf(player).z;
	Run(1);
	EXPECT_EQ(FeetOf(player).z, foot);
	player.ExecuteCommand(COMMAND_MOVE_FORWARD);
	EXPECT_TRUE(RunUntil(isUp, 15));
}

TEST_F(Walking, AFullLadderAndANameThatIsNoLadderLeaveHimHisWeapon)
{
	auto &ladder = Add<LadderNode>("ladder");
	ladder.SetHeight(200);
	for (size_t climber = 0; climber < LadderNode::MAX_CLIMBERS; ++climber)
		ASSERT_TRUE(AddEnemy("climber").StartGetOnLadder("ladder"));
	SkinnedCharacterNode &player = AddPlayer({50, 0, 0});
	const WeaponNode &rifle = Arm(player, "rifle_m16");
	Run(1);
	for (const char *name : {"ladder", "nothing", "player"})
		EXPECT_FALSE(player.StartGetOnLadder(name)) << name;
	player.FinishGetOnLadder(ladder);
	EXPECT_FALSE(player.m_pLadder);
	EXPECT_EQ(player.GetArms().GetEquippedWeapon(), &rifle);
}

TEST_F(Walking, RunningAboutTheMapsHeNeitherSticksNorFallsThroughSlow)
{
	for (const auto &[map, start] :
	     {std::pair("yard", Metres(10, 5, 0)), {"range", Metres(3, 3.5f, 0)}, {"village", Metres(3, 17.5f, 0)}})
	{
		SkinnedCharacterNode &player = Enter(map, start);
		player.GetWounds().BeAGod(true);
		player.ExecuteCommand(COMMAND_MOVE_FORWARD);
		for (int turn = 0, blocked = 0; turn < 120; ++turn)
		{
			const KRVECTOR3 from = player.GetPos();
			player.ExecuteCommand(COMMAND_YAW, blocked ? 100 : RandomBetween(-60, 60));
			player.ExecuteCommand(COMMAND_SPRINT, static_cast<float>(turn % 2));
			Run(0.75f);
			blocked = Distance(from, player.GetPos()) < 20 ? blocked + 1 : 0;
			ASSERT_LT(blocked, 5) << map << " " << from.x << " " << from.y;

			float floor = 0;
			ASSERT_TRUE(player.GetScene()->GetTerrainHeight(FeetOf(player), &floor))
			    << map << " " << from.x << " " << from.y;
			ASSERT_GT(FeetOf(player).z, -1) << map << " " << from.x << " " << from.y;
		}
	}
}

TEST_F(Walking, ALadderThatVanishesLetsHimFall)
{
	auto &ladder = Add<LadderNode>("ladder");
	ladder.SetHeight(400);
	SkinnedCharacterNode &player = AddPlayer();
	ASSERT_TRUE(player.StartGetOnLadder("ladder"));
	Hold(player, COMMAND_MOVE_FORWARD, 2);
	ASSERT_GT(FeetOf(player).z, 60);
	delete &ladder;
	Run(1);
	EXPECT_NEAR(FeetOf(player).z, 0, 0.01f);
	EXPECT_FALSE(player.GetAnimState().IsClimbing());
}

TEST_F(Walking, LeavingAnIntersectionByARoadTheSquadFormsAColumnOnTheLeadersSide)
{
	SkinnedCharacterNode &player = Enter("yard", Metres(10, 3, 0));
	const RoadFollowing &road = player.GetRoadFollowing();
	ASSERT_TRUE(road.m_bInIntersection);
	for (const float x : {9.2f, 10.8f})
	{
		ASSERT_TRUE(WalkTo(player, Metres(x, x, 0)));
		EXPECT_EQ(player.GetTeam()->GetFormationTactic(), TACTIC_COLUMN);
		EXPECT_LT(Distance(road.m_roadPosition.position, FeetOf(player)), 20);
		EXPECT_GT(Distance(road.m_roadPositionAhead.position, FeetOf(player)), 60);
	}
	ASSERT_TRUE(WalkTo(player, Metres(3, 10.8f, 0))); // between two intersections
	EXPECT_EQ(player.GetTeam()->GetFormationTactic(), TACTIC_CLOSED_FORMATION);
	ASSERT_TRUE(WalkTo(player, Metres(9.2f, 9, 0)));
	EXPECT_EQ(player.GetTeam()->GetFormationTactic(), TACTIC_COLUMN);
	ASSERT_TRUE(WalkTo(player, Metres(10, 3, 0)));
	ASSERT_TRUE(WalkTo(player, Metres(15, 3, 0))); // by a side without a road
	EXPECT_NE(player.GetTeam()->GetFormationTactic(), TACTIC_COLUMN);
}

TEST_F(Walking, AnOrderToADoorSendsTheSquadThroughIt)
{
	SkinnedCharacterNode &player = Enter("yard", Metres(9, 15.5f, 0));
	HalvecsAI &mate = *gAIManager->CreateAIForCharacter(AddCharacter("holt_0", "holt", PLAYER_TEAM, Metres(9, 10, 0)));
	gAIManager->SetActive(false);
	mate.ForceTactic(TACTIC_CLOSED_FORMATION);
	TurnTo(player, Metres(6, 15.5f, 0));
	Step();
	player.GetPlayerOrders().GiveOrderGoTo();
	EXPECT_EQ(mate.GetOrderScene(), GetLevel().GetScene("yard_house"));
}

TEST(WalkingByHand, KeysMoveThePlayerAndTheMouseTurnsHisViewAtOnce)
{
	Game game;
	const auto frames = [&](int count)
	{
		while (count--)
			game.app.MainLoop();
	};
	gCommander->ParseCommandLine("app.loadscene(yard)");
	frames(90);
	const SkinnedCharacterNode *player = gSides->GetLocalPlayer();
	ASSERT_NE(player, nullptr);
	const float heading = GetYaw(gCamera->GetTransform().GetRow(1));

	for (const auto &[key, way] :
	     {std::pair(SDL_SCANCODE_W, 0), {SDL_SCANCODE_A, 90}, {SDL_SCANCODE_D, -90}, {SDL_SCANCODE_S, 180}})
	{
		const KRVECTOR3 start = gCamera->GetPos();
		PushKey(key, true);
		frames(20);
		PushKey(key, false);
		frames(20);
		EXPECT_GT(Distance(start, gCamera->GetPos()), 25) << way;
		EXPECT_NEAR(Wrap180(GetYaw(gCamera->GetPos() - start) - heading - static_cast<float>(way)), 0, 5) << way;
	}

	PushMouse(0, 0, 500, 0);
	frames(1);
	EXPECT_NEAR(Wrap180(GetYaw(gCamera->GetTransform().GetRow(1)) - heading), -30, 0.5f);
}
