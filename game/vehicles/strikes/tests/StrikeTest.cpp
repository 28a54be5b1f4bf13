#include "engine/app/BaseApp.h"
#include "engine/collision/Collision.h"
#include "engine/collision/OBBTree.h"
#include "game/ai/AIManager.h"
#include "game/ai/squads/Spawner.h"
#include "game/flow/campaign/tests/Campaigner.h"
#include "game/screens/hud/RadialMenu.h"
#include "game/vehicles/GroundVehicleNode.h"
#include "game/vehicles/strikes/HeloNode.h"
#include "game/vehicles/strikes/TargetNode.h"
#include "game/weapons/tests/FiringRange.h"

#include <algorithm>
#include <stdexcept>

namespace
{
struct Offer
{
	int32_t kinds;
	const char *script, *menu;
	size_t aircraft;
};
constexpr Offer HELICOPTER = {STRIKE_BY_HELICOPTER, "strike_cobra", "targetcobramenu0", 1};
constexpr Offer JETS = {STRIKE_BY_AIRCRAFT, "strike_jets", "targetharriermenu0", 2};
constexpr Offer MORTARS = {STRIKE_BY_MORTAR, "strike_mortar", "targetmortarmenu0", 0};

constexpr KRVECTOR3 MARK = {1600, 0, 20};
constexpr float LONGEST_STRIKE_SECONDS = 60;

std::vector<AircraftNode *> FindAircraft()
{
	std::vector<AircraftNode *> found;
	for (const auto &scene : TestScene::GetLevel().GetScenes())
		scene->ForEachNode(
		    [&](Node &node)
		    {
			    if (auto *aircraft = dynamic_cast<AircraftNode *>(&node))
				    found.push_back(aircraft);
		    });
	return found;
}

bool IsCallInProgress()
{
	return gGameData->GetSupport().airStrikeInProgress;
}

uint32_t &StrikesLeft()
{
	return gGameData->GetSupport().airStrikesLeft;
}

// The player stands at the origin and looks along +X, at the mark. He has three strikes.
struct Strike : testing::Test, FiringRange
{
	using TestScene::Run;

	Strike() { StrikesLeft() = 3; }
	~Strike() override { gNoGui = false; }

	TargetNode &AddTarget(int32_t kinds, const char *script)
	{
		auto &target = Add<TargetNode>("mark", MARK);
		target.SetStrike(kinds, script);
		return target;
	}
	// Of a script that is written here
	TargetNode &AddTargetWith(int32_t kinds, std::string text)
	{
		const std::string name = "trial" + std::to_string(++m_nScripts);
		PutAsset("txt", name.c_str(), std::move(text));
		return AddTarget(kinds, name.c_str());
	}
	void Call(const TargetNode &target)
	{
		const bool byMortar = target.GetStrikeKinds() == STRIKE_BY_MORTAR;
		player.ExecuteCommand(byMortar ? COMMAND_MORTAR_STRIKE : COMMAND_AIR_STRIKE, target.GetName());
	}
	AircraftNode &Launch(const std::string &asset)
	{
		Call(AddTargetWith(STRIKE_BY_AIRCRAFT, "{asset}\n" + asset));
		if (!RunUntil([] { return !FindAircraft().empty(); }, 1))
			throw std::runtime_error("nothing flies");
		return *FindAircraft().front();
	}
	bool RunUntilQuiet()
	{
		return RunUntil([] { return !IsCallInProgress() && FindAircraft().empty() && FindProjectiles().empty(); },
		                LONGEST_STRIKE_SECONDS);
	}
	void LookAbout() // the view picks and chooses while it is drawn
	{
		for (int frame = 0; frame < 20; ++frame)
		{
			Step();
			GetView().FieldRedraw();
		}
	}

	SkinnedCharacterNode &player = AddPlayer();
	int m_nScripts = 0;
};

struct StrikeOfTheDisc : Strike, testing::WithParamInterface<Offer>
{
};

struct StrikeInTheYard : CampaignTest
{
};
} // namespace

INSTANTIATE_TEST_SUITE_P(Each, StrikeOfTheDisc, testing::Values(HELICOPTER, JETS, MORTARS),
                         [](const auto &row) { return std::string(row.param.script); });

TEST_P(StrikeOfTheDisc, IsOfferedKillsAtTheMarkAndLeaves)
{
	TargetNode &target = AddTarget(GetParam().kinds, GetParam().script);
	target.Stretch({100, 0, 0});
	const SkinnedCharacterNode &enemy = AddEnemy("enemy", {MARK.x + 60, 70, 0});
	const SkinnedCharacterNode &other = AddEnemy("other", {MARK.x, 900, 0});
	LookAbout();
	Command("focus.ctxt(1)");
	ASSERT_TRUE(GetView().GetRadialMenu());
	EXPECT_STREQ(GetView().GetRadialMenu()->GetFieldName(), GetParam().menu);
	player.ExecuteCommand(COMMAND_YAW, 90); // as one who is walking may
	LookAbout();

	testing::internal::CaptureStderr();
	Command("focus.ctxt(0)");
	Run(4);
	EXPECT_TRUE(IsCallInProgress() && FindAircraft().empty() && FindProjectiles().empty()) << "they still talk";
	EXPECT_TRUE(RunUntil([&] { return enemy.GetWounds().IsDead(); }, LONGEST_STRIKE_SECONDS));
	EXPECT_EQ(FindAircraft().size(), GetParam().aircraft);
	EXPECT_TRUE(RunUntilQuiet());
	EXPECT_EQ(testing::internal::GetCapturedStderr(), "");

	EXPECT_EQ(other.GetWounds().GetHealth(), FULL_HEALTH);
	EXPECT_EQ(player.GetWounds().GetHealth(), FULL_HEALTH);
	EXPECT_EQ(StrikesLeft(), 2u);
	EXPECT_EQ(gGameData->GetTotalTeamRounds(), 0u) << "he has called, and not fired";
	LookAbout();
	EXPECT_EQ(GetView().GetReticleContext(), CONTEXT_NONE) << "it is spent";
}

TEST_P(StrikeOfTheDisc, EndsWithoutSoundAndCanBeCalledAgain)
{
	gNoGui = true;
	const TargetNode &target = AddTarget(GetParam().kinds, GetParam().script);
	for (int call = 0; call < 2; ++call)
	{
		Command("mark.active(1)");
		Call(target);
		EXPECT_TRUE(RunUntil([] { return !FindProjectiles().empty(); }, 10)) << call;
		ASSERT_TRUE(RunUntilQuiet()) << call;
	}
	EXPECT_EQ(StrikesLeft(), 1u);
}

TEST_P(StrikeOfTheDisc, OutlivesItsTarget)
{
	for (const bool hasFired : {false, true})
	{
		TargetNode &target = AddTarget(GetParam().kinds, GetParam().script);
		Call(target);
		ASSERT_TRUE(RunUntil([&] { return hasFired ? !FindProjectiles().empty() : IsCallInProgress(); }, 30));
		Run(0.2f);
		delete &target;
		EXPECT_TRUE(RunUntilQuiet()) << hasFired;
	}
}

TEST_P(StrikeOfTheDisc, IsGivenBackOnlyWhenTheCallerDiesWhileHeAsks)
{
	for (const bool hasAsked : {false, true})
	{
		TargetNode &target = AddTarget(GetParam().kinds, GetParam().script);
		SkinnedCharacterNode &caller = AddEnemy("caller", {0, 500, 0});
		caller.ExecuteCommand(GetParam().aircraft ? COMMAND_AIR_STRIKE : COMMAND_MORTAR_STRIKE, "mark");
		Run(hasAsked ? 5 : 0.5f);
		Command("caller.die()");
		EXPECT_EQ(StrikesLeft(), hasAsked ? 2u : 3u);
		EXPECT_EQ(target.IsAvailable(), !hasAsked);
		EXPECT_EQ(IsCallInProgress(), hasAsked);
		EXPECT_EQ(RunUntil([] { return !FindProjectiles().empty(); }, 20), hasAsked);
		delete &caller;
		delete &target;
	}
}

TEST_F(Strike, AVehicleIsItsOwnTargetOnceAndIsWreckedByIt)
{
	for (const char *script : {"strike_cobra", "strike_mortar"})
	{
		SCOPED_TRACE(script);
		StrikesLeft() = 3;
		GroundVehicleNode &carrier = *GroundVehicleNode::From(&AddFromScript("bmp", "carrier", Flat(MARK)));
		carrier.FinishCreate();
		carrier.SetAirScript(script);

		AddEnemy("caller", {0, 500, 0}).ExecuteCommand(COMMAND_AIR_STRIKE, "carrier");
		Run(0.5f);
		ASSERT_TRUE(carrier.AirStrikeInProgress());
		Command("caller.die()");
		EXPECT_TRUE(carrier.IsStrikeAvailable() && !IsCallInProgress());
		delete FindHandler<Node>("caller");

		Command("mainview.airstrike(\"carrier\"); mainview.airstrike(\"carrier\")");
		EXPECT_EQ(StrikesLeft(), 2u);
		EXPECT_TRUE(RunUntilQuiet());
		EXPECT_LE(carrier.GetHealth(), 0);
		delete &carrier;
	}
}

TEST_F(Strike, ABrokenScriptCostsOneLineAndStillEnds)
{
	const std::string run = "{asset}\nassettype a10\n[attackrun]\n";
	const std::string fires = "stage inbound\nvelocity 500\nfire\nendstage\n";
	const std::pair<int32_t, std::string> CASES[] = {
	    {STRIKE_BY_AIRCRAFT, ""}, // there is none
	    {STRIKE_BY_MORTAR, "ordinance turnip 3\n"},
	    {STRIKE_BY_AIRCRAFT, "{asset}\nassettype zeppelin\n[attackrun]\n" + fires},
	    {STRIKE_BY_AIRCRAFT, "{asset}\nassettype crate\n[attackrun]\n" + fires},
	    {STRIKE_BY_AIRCRAFT, "{asset}\nassettype a10\n"},
	    {STRIKE_BY_AIRCRAFT, run + "ordinance turnip 2\n" + fires},
	    {STRIKE_BY_AIRCRAFT, run + "weapon sling 1\n" + fires},
	    {STRIKE_BY_AIRCRAFT, run + "stage inbound\nloop\nroll\nendstage\n"},
	    {STRIKE_BY_AIRCRAFT, run + "stage inbound\nvelocity 500\nfire"},
	    {STRIKE_BY_AIRCRAFT, run + "stage inbound\nvelocity 500\nwaitdistance 0\nendstage\n"}, // it would wait for ever
	};
	for (const auto &[kinds, text] : CASES)
	{
		SCOPED_TRACE(text);
		StrikesLeft() = 1;
		testing::internal::CaptureStderr();
		TargetNode &target = text.empty() ? AddTarget(kinds, "nothing") : AddTargetWith(kinds, text);
		Call(target);
		EXPECT_TRUE(IsCallInProgress());
		EXPECT_TRUE(RunUntilQuiet());
		const std::string log = testing::internal::GetCapturedStderr();
		EXPECT_EQ(std::ranges::count(log, '\n'), 1) << log;
		delete &target;
	}
}

TEST_F(Strike, MissilesFlyOnWhenTheirAircraftHasLeftAndPassTheLevelsUnseenWall)
{
	const float x = MARK.x + 700;
	const CollisionTriangle wall[] = {{{x, -2000, 0}, {x, 2000, 0}, {x, 0, 2000}, -1, SWEEP_COLLIDEABLE}};
	GetScene().AddTerrain(std::make_unique<OBBTree>(wall));
	const SkinnedCharacterNode &enemy = AddEnemy("enemy", Flat(MARK));
	Launch("assettype harrier\nstartdist 2000\n[attackrun]\nordinance hellfire 6\nstage inbound\nfire\nendstage\n");
	ASSERT_TRUE(RunUntil([] { return FindAircraft().empty(); }, 0.2f));
	EXPECT_EQ(FindProjectiles().size(), 4u);
	EXPECT_TRUE(RunUntilQuiet());
	EXPECT_TRUE(enemy.GetWounds().IsDead());
}

TEST_F(Strike, AJetBanksThroughItsTurnAndComesAroundWhileItHasRounds)
{
	const AircraftNode &jet = Launch("assettype a10\nstartrot 90\nstartdist 3000\naltitude 600\n"
	                                 "[attackrun]\nweapon minigun 1\nattackduration rounds 500\n"
	                                 "stage inbound\nvelocity 400\nendstage\n"
	                                 "stage attack\nwaitdistance 2900\nendstage\n"
	                                 "stage fire\nfire\nendstage\n"
	                                 "stage comearound\nwaitdistance 2000 GT\nvectortotarget 1\nendstage\n");
	EXPECT_STREQ(jet.GetName(), "a10_0");
	EXPECT_LT(Distance(jet.GetPos(), MARK + KRVECTOR3{0, 3000, 600}), 20);
	const Handle<WeaponNode> gun = FindHandler<WeaponNode>("a10_0_minigun");
	ASSERT_TRUE(gun);

	ASSERT_TRUE(RunUntil([&] { return jet.GetPos().y < -2000; }, 20));
	EXPECT_NEAR(gun.Get()->GetRoundsInClip(), 500, 2);
	Run(2.5f);
	EXPECT_GT(jet.GetTransform().GetRow(0).x, 0.9f) << "to the left";
	EXPECT_NEAR(jet.GetTransform().GetRow(1).z, -std::sin(Radians(60)), 0.01f) << "with that wing down";
	ASSERT_TRUE(RunUntil([&] { return gun.Get()->IsFiring(); }, 20));
	EXPECT_GT(Dot(jet.GetTransform().GetRow(0), Normalized(Flat(MARK - jet.GetPos()))), 0.99f);
	EXPECT_TRUE(RunUntilQuiet());
	EXPECT_FALSE(gun);
}

TEST_F(Strike, AHelicopterLowersItsNoseToGainSpeedWithoutSinking)
{
	const AircraftNode &helicopter =
	    Launch("assettype cobra\n[attackrun]\nstage inbound\ndesiredvelocity 800\nwaitspeed\nwaittime 5\nendstage\n");
	Run(1.6f);
	EXPECT_NEAR(helicopter.GetTransform().GetRow(0).z, -0.5f, 0.01f);
	Run(5.5f);
	EXPECT_NEAR(helicopter.GetTransform().GetRow(0).z, -std::sin(Radians(1)), 0.01f);
	const KRVECTOR3 before = helicopter.GetPos();
	Run(1);
	EXPECT_NEAR(before.x - helicopter.GetPos().x, 800, 5);
	EXPECT_NEAR(helicopter.GetPos().z, MARK.z + 2000, 5);
}

TEST_F(Strike, AnEnemysMortarsFireAtOnceAndRunTheirPostscript)
{
	PutAsset("spt", "after", "mark.move(0, 100, 0)\n");
	TargetNode &target = AddTargetWith(
	    STRIKE_BY_MORTAR, "enemy w_mortar_incoming\nordinance mortar 20\nrounddelay 0.1\npostscript after\n");
	target.RequestMortarstrike();
	ASSERT_TRUE(RunUntil([] { return !FindProjectiles().empty(); }, 0.2f));
	const KRVECTOR3 first = MARK + TransformDirection({200, 0, 2000}, RotationZ(Radians(16 * 7)));
	EXPECT_LT(Distance(FindProjectiles().front()->GetPos(), first), 25);
	Run(2.5f);
	EXPECT_EQ(FindProjectiles().size(), 16u);
	EXPECT_TRUE(RunUntilQuiet());
	Run(1);
	EXPECT_EQ(target.GetPos().y, 100);
}

TEST_F(Strike, ATargetIsOfferedFromAfarUntilAScriptStopsIt)
{
	TargetNode &target = AddTarget(STRIKE_BY_MORTAR, "strike_mortar");
	const auto isFound = [&](float from) {
		return target.SphereIntersectsNode({MARK - KRVECTOR3{from, 0, 0}, {1000, 0, 0}, 1, SWEEP_PICKABLE});
	};
	EXPECT_FALSE(isFound(299));
	const std::pair<const char *, bool> STEPS[] = {
	    {"stopmoving()", true}, {"stop()", false}, {"active()", false}, {"setactive(1)", true}, {"seta(0)", false}};
	for (const auto &[word, offered] : STEPS)
	{
		Command(std::string("mark.") + word);
		EXPECT_EQ(isFound(301).has_value(), offered) << word;
	}

	player.ExecuteCommand(COMMAND_AIR_STRIKE, "mark");
	player.ExecuteCommand(COMMAND_MORTAR_STRIKE, "player");
	EXPECT_EQ(StrikesLeft(), 3u) << "neither offers that";
	StrikesLeft() = 0;
	Call(target);
	EXPECT_FALSE(IsCallInProgress());
}

TEST_F(Strike, ASpawnerSendsTheTransportOverItselfWithoutACall)
{
	auto &spawner = Add<Spawner>("lift", MARK);
	spawner.m_Spawn.nKind = SPAWN_AIR_STRIKE;
	spawner.m_Spawn.sStrikeScript = "flight_transport";
	spawner.CheckSpawn();
	ASSERT_EQ(FindAircraft().size(), 1u);
	const Handle<AircraftNode> transport = FindAircraft().front();
	EXPECT_FALSE(IsCallInProgress());
	ASSERT_TRUE(RunUntil([&] { return Length(Flat(transport.Get()->GetPos() - MARK)) < 100; }, 30));
	EXPECT_GT(transport.Get()->GetPos().z, 400);
	EXPECT_TRUE(RunUntilQuiet());
}

TEST_F(Strike, EveryAircraftIsOfItsClass)
{
	const std::pair<const char *, bool> NAMES[] = {
	    {"a10", false}, {"harrier", false}, {"cobra", true}, {"ch_46", true}};
	for (const auto &[name, isHelicopter] : NAMES)
	{
		const Node &node = AddFromScript(name, name);
		EXPECT_TRUE(node.IsNodeOfType(NODECLASS_AIRCRAFT)) << name;
		EXPECT_EQ(node.IsNodeOfType(NODECLASS_HELO), isHelicopter) << name;
	}
}

TEST_F(StrikeInTheYard, ARestartBringsStrikesBackAsTheyWereStored)
{
	Campaigner game("[mission]\nname Drill\nairstrikes 1\nlevel a\nmap yard 1\n");
	game.Begin();
	gAIManager->SetActive(false);
	game.Run("env.addnode(target, early)");
	game.Run("env.addnode(target, late)");
	TargetNode *early = FindHandler<TargetNode>("early"), *late = FindHandler<TargetNode>("late");
	ASSERT_TRUE(early && late);
	for (TargetNode *target : {early, late})
	{
		target->SetStrike(STRIKE_BY_HELICOPTER, "strike_cobra");
		target->Place(Translation({4000, 0, 0}));
	}
	const auto waitForAircraft = [&]
	{
		for (int tenth = 0; tenth < 300 && IsCallInProgress(); ++tenth)
			game.Wait(100);
	};

	game.Run("mainview.airstrike(\"early\")");
	game.EnterCheckpoint();
	const uint32_t left = StrikesLeft();
	waitForAircraft();
	game.Run("mainview.airstrike(\"late\")");
	ASSERT_TRUE(late->IsStrikePending() && !early->IsStrikePending());
	ASSERT_EQ(FindAircraft().size(), 1u);

	ASSERT_TRUE(gGameData->SnapRestart(RESTART_CHECKPOINT));
	game.Wait(200);
	EXPECT_TRUE(FindAircraft().empty());
	EXPECT_TRUE(late->IsAvailable() && !late->IsStrikePending());
	EXPECT_TRUE(!early->IsAvailable() && IsCallInProgress()) << "it begins again";
	EXPECT_EQ(StrikesLeft(), left);
	waitForAircraft();
	EXPECT_EQ(FindAircraft().size(), 1u);
}
