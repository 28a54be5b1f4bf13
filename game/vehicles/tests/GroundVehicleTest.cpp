#include "game/vehicles/GroundVehicleNode.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/audio/SoundSystem.h"
#include "engine/collision/Collision.h"
#include "engine/files/Asset.h"
#include "engine/files/TextReader.h"
#include "engine/foundation/Complaint.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/physics/ProximityManager.h"
#include "engine/scene/nodes/TriggerNode.h"
#include "engine/scene/tests/Witness.h"
#include "game/ai/places/PathManager.h"
#include "game/ai/squads/Spawner.h"
#include "game/flow/campaign/GameData.h"
#include "game/weapons/tests/FiringRange.h"
#include "platform/console/ai.h"
#include "platform/console/console.h"
#include "platform/console/gx.h"
#include "tests/BattleScene.h"
#include "tests/Damage.h"

#include <algorithm>
#include <bit>

namespace
{
constexpr const char *VEHICLE_CLASSES[] = {"aav", "bmp", "brdm", "humvee", "lav", "m1", "m2_nest", "technical"};

struct WayPoint
{
	KRVECTOR3 position;
	uint32_t action = PathBranch::NO_ACTION;
	float wait = 0;
	uint32_t mode = 0;
};

class MotorPool : public BattleScene
{
public:
	using BattleScene::BattleScene;

	GroundVehicleNode &Park(const char *kind, KRVECTOR3 position = {}, const char *name = "car")
	{
		GroundVehicleNode &vehicle = *GroundVehicleNode::From(&AddFromScript(kind, name, position));
		vehicle.FinishCreate();
		return vehicle;
	}

	// At the first point, facing +X
	GroundVehicleNode &ParkOnPath(const char *kind, const std::vector<WayPoint> &points)
	{
		std::vector<int32_t> indices;
		for (const WayPoint &point : points)
		{
			indices.push_back(gPathManager->AddPoint(point.position, &GetScene(), false, false));
			if (indices.size() > 1)
				gPathManager->LinkPathPoints(indices[indices.size() - 2], indices.back());
		}
		for (size_t i = 0; i < points.size(); ++i)
			for (uint32_t branch = 0; PathBranch *link = gPathManager->GetPathBranch(indices[i], branch); ++branch)
				if (link->target != NO_POINT)
					*link = {link->target, link->flags, points[i].wait, points[i].action, points[i].mode};

		GroundVehicleNode &vehicle = Park(kind, points[0].position);
		vehicle.SetSpawner(Add<Spawner>("spawncar"), SPAWN_HUMVEE, indices[0]);
		return vehicle;
	}

	bool IsAnythingHeardAfter(float seconds)
	{
		Run(seconds);
		std::array<int16_t, 2 * AI_FRAME> pairs;
		AIMix(pairs.data(), AI_FRAME);
		return std::ranges::any_of(pairs, [](int16_t sample) { return sample != 0; });
	}

	// The middle of the picture, twenty pixels each way
	std::vector<uint32_t> Photograph(KRVECTOR3 from, KRVECTOR3 at)
	{
		Look(from, at);
		Draw();
		std::vector<uint32_t> pixels;
		for (int y = -20; y <= 20; y += 4)
			for (int x = -20; x <= 20; ++x)
				pixels.push_back(std::bit_cast<uint32_t>(GXPeekPixel(320 + x, 228 + y)));
		return pixels;
	}
};

void Hit(GroundVehicleNode &vehicle, float amount, uint32_t kind = DAMAGE_GRENADE)
{
	vehicle.TakeDamage(amount, kind, vehicle.GetPos(), nullptr, -1, false);
}

template <class Work>
int64_t CountLogLines(Work work)
{
	ForgetComplaints();
	testing::internal::CaptureStderr();
	work();
	const std::string log = testing::internal::GetCapturedStderr();
	return std::ranges::count(log, '\n');
}

float GetSpeed(const GroundVehicleNode &vehicle)
{
	return Length(Flat(vehicle.GetVehicleWorldVelocity()));
}

// Of the lowest point of a wheel, above whatever lies below it
float GetClearance(GroundVehicleNode &vehicle, const char *wheel, float radius)
{
	const KRVECTOR3 hub = vehicle.GetBoneWorldMat(vehicle.FindBoneIDByName(wheel)).GetPos();
	const auto ground =
	    gEnvironment->SphereIntersectsTerrain(vehicle.GetScene(), {hub, {0, 0, -200}, 1, SWEEP_COLLIDEABLE});
	return hub.z - radius - ground.value().point.z;
}
} // namespace

// ---- Data

TEST(GroundVehicle, EveryKindLoadsAimsFiresAndBurnsWithoutAComplaintSlow)
{
	for (const char *kind : VEHICLE_CLASSES)
	{
		SCOPED_TRACE(kind);
		MotorPool scene;
		SkinnedCharacterNode &player = scene.AddPlayer({-300, 0, 0});
		const int64_t lines = CountLogLines(
		    [&]
		    {
			    GroundVehicleNode &vehicle = scene.Park(kind, {0, 0, 10});
			    EXPECT_EQ(vehicle.GetClassName(), kind);
			    EXPECT_NEAR(vehicle.GetPos().z, 0, 0.1f);
			    ASSERT_TRUE(vehicle.IsUsable());
			    player.GetSeat().TakeControlOfGroundVehicle("car", -1);
			    vehicle.InputYaw(0, 20);
			    vehicle.InputPitch(0, -10);
			    scene.Run(0.7f);
			    EXPECT_NEAR(GetYaw(vehicle.GetAimVector(0)), 20, 0.5f);
			    EXPECT_NEAR(vehicle.GetGunYaw(0), 20, 0.5f);
			    EXPECT_NEAR(vehicle.GetGunPitch(0), -10, 0.5f);

			    const int32_t health = vehicle.GetHealth();
			    vehicle.PullTrigger(0);
			    EXPECT_TRUE(vehicle.IsFiring(0));
			    scene.Run(0.2f);
			    EXPECT_EQ(vehicle.GetHealth(), health);
			    EXPECT_EQ(player.GetWounds().GetHealth(), FULL_HEALTH);

			    player.DetachFrom();
			    EXPECT_FALSE(vehicle.IsFiring(0));
			    player.GetWounds().BeAGod(true);
			    const OBBTree *whole = vehicle.GetOBBTree();
			    scene.Command("car.die()");
			    scene.Run(0.1f);
			    EXPECT_NE(vehicle.GetOBBTree(), whole);
			    EXPECT_FALSE(vehicle.IsUsable());
		    });
		EXPECT_EQ(lines, 0);
	}
}

TEST(GroundVehicle, BadDataCostsOneLine)
{
	const std::string gun = "[mount]\ngunmounttype turret\nweaponnode mountedm2\n";
	const struct
	{
		const char *what;
		std::string file;
		int32_t seat;
		bool isSeated;
	} CASES[] = {
	    {"a surplus mount", gun + gun + gun + gun, 2, true},
	    {"an unknown seat", gun, 7, false},
	    {"a missing weapon", gun + "[mount]\ngunmounttype turret\nweaponnode nothing\n", 0, true},
	    {"a weapon that is none", gun + "[mount]\ngunmounttype turret\nweaponnode crate\n", 0, true},
	    {"a missing stand", "[mount]\ngunmountnode nothing\nweaponnode mountedm2\ncharbone 1 seat\n", 0, true},
	    {"a cut file", gun + "[specs]\nturretminpitch -9 -9", 0, true},
	};
	for (const auto &bad : CASES)
	{
		SCOPED_TRACE(bad.what);
		MotorPool scene;
		scene.PutAsset("gnd", "Humvee", bad.file);
		SkinnedCharacterNode &player = scene.AddPlayer({-300, 0, 0});
		const auto drive = [&]
		{
			GroundVehicleNode &vehicle = scene.Park("humvee");
			EXPECT_EQ(vehicle.TakeControl(&player, bad.seat), bad.isSeated ? bad.seat : GroundVehicleNode::NO_SEAT);
			for (const int32_t seat : {-1, 0, 1, 3})
				vehicle.PullTrigger(seat);
			scene.Run(0.2f);
			EXPECT_EQ(vehicle.GetCamAttachPoint(3), vehicle.GetPos());
		};
		EXPECT_EQ(CountLogLines(drive), 1);
	}
}

TEST(GroundVehicle, ItsFileSurvivesDamage)
{
	TestScene scene;
	ExpectSurvivesDamage("[specs]\nmaxspeed 10\nmass 9\nradius left_rear 9\nspringconst left_rear 60\nwheelbase 90\n"
	                     "rearlink left_rear left_front\n[mount]\ncharbone 1 seat\n[sound]\nidlesound v_car_idle\n",
	                     [&](const std::string &bytes)
	                     {
		                     TextReader text("damaged.gnd", bytes);
		                     VehicleFile file;
		                     file.Read(text);
		                     file.dynamics.SetGear(GEAR_FORWARD);
		                     file.dynamics.m_Controls = {0.8f, 0, 1};
		                     for (int step = 0; step < 5; ++step)
			                     file.dynamics.Process(&scene.GetScene(), VehicleDynamics::LONGEST_STEP);
		                     const KRVECTOR3 position = file.dynamics.GetPosition();
		                     EXPECT_FALSE(Vec3NAN(position));
	                     });
}

// ---- Harm

TEST(GroundVehicle, ArmourIsTakenOffEveryHit)
{
	MotorPool scene;
	scene.PutAsset("gnd", "Humvee", "[specs]\nhealth 100\narmor 50\n");
	GroundVehicleNode &vehicle = scene.Park("humvee");
	const struct
	{
		const char *script;
		float amount;
		int32_t health;
	} HITS[] = {{"", 50, 100},          {"", 50.5f, 100}, {"", 60, 90}, {"car.vgod(1)", 1000, 90},
	            {"car.vgod()", 140, 0}, {"", 140, 0}};
	for (const auto &hit : HITS)
	{
		scene.Command(hit.script);
		Hit(vehicle, hit.amount);
		EXPECT_EQ(vehicle.GetHealth(), hit.health) << hit.amount;
	}
}

TEST(GroundVehicle, ItsBlastFadesWithTheDistanceFromTheHull)
{
	constexpr float SIDE = 43.2f; // of its box
	for (const uint32_t kind : {DAMAGE_GRENADE, DAMAGE_ROCKET})
	{
		MotorPool scene;
		GroundVehicleNode &vehicle = scene.Park("humvee");
		const auto harm = [&](const char *name, float side, float distance, float expected)
		{
			SkinnedCharacterNode &man = scene.AddEnemy(name, {0, side * (SIDE + distance), 0});
			return std::pair{&man, kind == DAMAGE_ROCKET ? 0 : expected};
		};
		const auto men = {harm("near", 1, 90, 100), harm("middle", -1, 200, 50), harm("far", 1, 300, 0)};
		Hit(vehicle, 5000, kind);
		for (const auto &[man, expected] : men)
			EXPECT_NEAR(FULL_HEALTH - std::max(man->GetWounds().GetHealth(), 0), expected, expected / 10) // by chance
			    << man->GetName();
	}
}

TEST(GroundVehicle, AWreckKillsItsCrewAndIsCountedOnce)
{
	MotorPool scene;
	GroundVehicleNode &vehicle = scene.Park("technical");
	SkinnedCharacterNode &gunner = scene.AddFighter("gunner", {-200, 0, 0}, 0, TACTIC_GUARD);
	ASSERT_TRUE(scene.RunUntil([&] { return vehicle.IsManned(); }, 5));

	for (int hit = 0; hit < 2; ++hit)
	{
		Hit(vehicle, 5000, DAMAGE_ROCKET);
		scene.Run(0.1f);
	}
	EXPECT_TRUE(gunner.GetWounds().IsDead());
	EXPECT_FALSE(gunner.IsInVehicle());
	EXPECT_FALSE(vehicle.HasGunner());
	EXPECT_EQ(FindHandler<Node>("car_gunmount0"), nullptr);
	EXPECT_EQ(gGameData->GetLevelCounts().enemyVehicles, 1);
	EXPECT_EQ(gGameData->GetLevelCounts().enemyVehiclesDestroyed, 1);
}

TEST(GroundVehicle, ADeadGunnerDoesNotStayStandingInHisHatch)
{
	MotorPool scene;
	GroundVehicleNode &vehicle = scene.Park("lav");
	SkinnedCharacterNode &gunner = scene.AddEnemy("gunner", {-200, 0, 0});
	gunner.GetSeat().TakeControlOfGroundVehicle("car", 0);
	scene.Run(0.2f);
	const auto getRise = [&] {
		return Normalized(gunner.GetBoneWorldMat(BONE_SHOULDERS).GetPos() - gunner.GetBoneWorldMat(BONE_SPINE).GetPos())
		    .z;
	};
	ASSERT_GT(getRise(), 0.9f);
	scene.Command("car.die()");
	scene.Run(4);
	EXPECT_TRUE(getRise() < 0.7f || gunner.GetPos().z < vehicle.GetBoneWorldMat(0).GetPos().z);
}

TEST(GroundVehicle, WithoutFriendlyFireOurBulletsHurtOnlyTheEnemys)
{
	for (const auto &[kind, isHurt] : {std::pair{"brdm", true}, {"aav", false}})
	{
		MotorPool scene;
		scene.PutAsset("gnd", isHurt ? "BRDM" : "AAV", "[specs]\nhealth 5000\n");
		GroundVehicleNode &vehicle = scene.Park(kind, {250, 0, 0});
		SkinnedCharacterNode &player = scene.AddPlayer();
		scene.Command("game.friendlyfire(0)");
		scene.Arm(player, "rifle_m16");
		scene.Run(1.5f);
		scene.Hold(player, COMMAND_ATTACK, 0.3f);
		scene.Run(0.2f);
		EXPECT_EQ(vehicle.GetHealth() < 5000, isHurt) << kind;
	}
}

TEST(GroundVehicle, ABulletsMarkStaysOnTheHullThatItHit)
{
	constexpr KRVECTOR3 EYE = {-20, -90, 50}, SIDE = {-20, 0, 50}, AWAY = {500, 0, 0};
	const auto photograph = [&](bool isShot)
	{
		MotorPool scene;
		GroundVehicleNode &vehicle = scene.Park("aav");
		if (isShot)
			FiringRange::Launch("m16rounds", EYE, (SIDE - EYE) * 100);
		scene.Run(0.1f);
		vehicle.SetPos(AWAY);
		vehicle.UpdateVehicleData();
		scene.Run(0.1f);
		return scene.Photograph(EYE + AWAY, SIDE + AWAY);
	};
	EXPECT_NE(photograph(true), photograph(false));
}

// ---- Guns

TEST(GroundVehicle, EveryGunShootsPastItsOwnHull)
{
	for (const char *kind : VEHICLE_CLASSES)
	{
		SCOPED_TRACE(kind);
		MotorPool scene;
		GroundVehicleNode &vehicle = scene.Park(kind);
		scene.PutAsset("gnd", "AAV", "[specs]\nhealth 5000\n");
		scene.AddWall({800, -100, 0}, {1200, 100, 10});
		const GroundVehicleNode &target = scene.Park("aav", {1000, 0, 10}, "target");
		SkinnedCharacterNode &player = scene.AddPlayer({-300, 0, 0});
		player.GetSeat().TakeControlOfGroundVehicle("car", 0);
		player.GetSeat().AimGun(target.GetBoneWorldMat(0).GetPos());
		scene.Run(0.2f);
		vehicle.PullTrigger(0);
		EXPECT_TRUE(scene.RunUntil([&] { return target.GetHealth() < 5000; }, 1));
		EXPECT_EQ(player.GetWounds().GetHealth(), FULL_HEALTH);
	}
}

TEST(GroundVehicle, ATurretTakesOverWhereTheGunOnItStops)
{
	MotorPool scene;
	scene.PutAsset("gnd", "M1",
	               "[specs]\nturretminpitch -9 -9 -9 -9 -9 -9 -9 -4 -2 -2 -2 -4 -9 -9 -9 -9 -9 -9\n"
	               "[mount]\ngunmounttype tank\ngunmountnode gunmount_ring\nweaponnode mountedm2\nturretbone turret\n"
	               "[mount]\ngunmounttype turret\nweaponnode m1_cannon\n");
	GroundVehicleNode &tank = scene.Park("m1");
	SkinnedCharacterNode &player = scene.AddPlayer({-300, 0, 0});
	player.GetSeat().TakeControlOfGroundVehicle("car", 0);
	tank.InputYaw(0, 55);
	scene.Run(1);
	EXPECT_FLOAT_EQ(tank.GetMount(0)->yaw.fAngle, 40);
	EXPECT_NEAR(tank.GetGunYaw(0), 55, 0.01f);

	tank.MountPosition(player, 1);
	ASSERT_EQ(tank.FindSeatOf(player), 1);
	EXPECT_EQ(player.GetSeat().GetMyMount(), tank.GetMount(1));
	tank.InputPitch(1, 30);
	scene.Run(0.5f);
	EXPECT_NEAR(tank.GetMount(1)->pitch.fAngle, 9, 0.01f);
	scene.Command("car.turo(-180)"); // over the engine deck
	scene.Run(5);
	EXPECT_NEAR(tank.GetMount(1)->pitch.fAngle, 2, 0.01f);
}

// ---- Driving

TEST(GroundVehicle, DrivesRoundABendOverAKerbAndWaitsAlikeAtAnyFrameRate)
{
	constexpr float RADIUS = 18.4f, KERB = 5;
	std::vector<KRVECTOR3> traces[2];
	for (const bool slow : {false, true})
	{
		MotorPool scene;
		scene.AddWall({300, -200, -10}, {420, 200, KERB});
		GroundVehicleNode &car = scene.ParkOnPath(
		    "humvee", {{{}}, {{800, 0, 0}}, {.position = {800, 700, 0}, .wait = 2, .mode = 5}, {{800, 1100, 0}}});
		car.SetUnmannedHalvecVehicle();
		EXPECT_FALSE(car.IsUsable());

		float standing = 0, lowest = 0, highest = 0, fastestAfterWait = 0;
		for (int tenth = 0; tenth < 150; ++tenth)
		{
			for (int frame = 0; frame < (slow ? 3 : 6); ++frame)
			{
				ConsoleClock::Advance(!slow ? 0 : frame == 0 ? 16 : 17);
				scene.Step();
			}
			traces[slow].push_back(car.GetPos());
			for (const char *wheel : {"l_front", "r_rear"})
				lowest = std::min(lowest, GetClearance(car, wheel, RADIUS));
			highest = std::max(highest, car.GetPos().z);
			standing += tenth > 0 && GetSpeed(car) == 0 && !car.GetPathState().bEnded ? 0.1f : 0;
			fastestAfterWait = standing > 0 ? std::max(fastestAfterWait, GetSpeed(car)) : 0;
		}
		EXPECT_GT(lowest, -1);
		EXPECT_NEAR(highest, KERB / 2 + 1, 2.5f);
		EXPECT_NEAR(standing, 1.5f, 0.2f); // the rest of the wait is braking
		EXPECT_NEAR(fastestAfterWait, 16 * 17.886f / 2, 0.1f);
		EXPECT_LT(Distance(car.GetPos(), {800, 1100, 0}), 50);
		EXPECT_EQ(GetSpeed(car), 0);
	}
	for (size_t tenth = 0; tenth < traces[0].size(); ++tenth)
		ASSERT_LT(Distance(traces[0][tenth], traces[1][tenth]), 8) << tenth;
}

TEST(GroundVehicle, ItsWheelsRollWithoutSlipAndTheFrontOnesSteer)
{
	constexpr float RADIUS = 18.4f;
	MotorPool scene;
	GroundVehicleNode &car = scene.Park("humvee");
	const auto getWheel = [&](const char *name)
	{ return car.GetBoneWorldMat(car.FindBoneIDByName(name)) * Inverse(car.GetTransform()); };
	scene.Command("car.immf(1)");
	ASSERT_TRUE(scene.RunUntil([&] { return car.GetPos().x > RADIUS; }, 2));
	EXPECT_NEAR(getWheel("l_rear").GetRow(2).x, std::sin(car.GetPos().x / RADIUS), 0.05f); // its top has gone ahead

	scene.Command("car.ivwl(0.5)");
	scene.Run(0.5f);
	EXPECT_NEAR(GetYaw(getWheel("r_front").GetRow(1)), 90 + 20, 0.1f);
	EXPECT_NEAR(GetYaw(getWheel("r_rear").GetRow(1)), 90, 0.1f);
	EXPECT_GT(car.GetPos().y, 0);
}

TEST(GroundVehicle, ALinkedPieceOfTrackLiesBetweenItsNeighbours)
{
	constexpr float KERB = 3;
	MotorPool scene;
	scene.PutAsset("gnd", "M1",
	               std::string(Asset("gnd", "M1").GetBytes()) +
	                   "\n[specs]\nfrontlink left_mid_rear left_mid_front\nrearlink left_mid_rear left_rear\n");
	scene.AddWall({20, 0, -10}, {45, 100, KERB}); // under the second wheel on the left
	GroundVehicleNode &tank = scene.Park("m1");
	scene.Run(2);
	const auto getWheel = [&](const char *name)
	{ return tank.GetBoneWorldMat(tank.FindBoneIDByName(name)) * Inverse(tank.GetTransform()); };
	const KRVECTOR3 track = Normalized(getWheel("l_mid_front").GetPos() - getWheel("l_rear").GetPos());
	ASSERT_GT(track.z, 0.01f);
	EXPECT_NEAR(getWheel("l_mid_rear").GetRow(0).z, track.z, 0.003f);
	EXPECT_NEAR(getWheel("l_mid_front").GetRow(0).z, 0, 0.001f);
}

TEST(GroundVehicle, ItsEngineIsHeardFromSettingOffUntilItHasStopped)
{
	MotorPool scene;
	scene.Look({300, 200, 60}, {300, 0, 60});
	GroundVehicleNode &car =
	    scene.ParkOnPath("humvee", {{{}}, {.position = {400, 0, 0}, .wait = 6}, {{600, 0, 0}}, {{1000, 0, 0}}});
	const uint32_t free = gSoundSystem->CountFreeSoundPlayers();
	const auto countSounds = [&] { return free - gSoundSystem->CountFreeSoundPlayers(); };
	EXPECT_FALSE(scene.IsAnythingHeardAfter(0.2f));

	car.SetUnmannedHalvecVehicle();
	EXPECT_TRUE(scene.IsAnythingHeardAfter(0.2f));
	EXPECT_EQ(countSounds(), 2u) << "it revs, too";
	EXPECT_TRUE(scene.IsAnythingHeardAfter(6));
	ASSERT_EQ(GetSpeed(car), 0);
	EXPECT_EQ(countSounds(), 1u) << "it idles";
	gAudioManager->StopAllSounds(false); // as the HOME menu does
	EXPECT_TRUE(scene.IsAnythingHeardAfter(0.5f));

	ASSERT_TRUE(scene.RunUntil([&] { return GetSpeed(car) > 0; }, 6));
	EXPECT_EQ(countSounds(), 3u) << "the idling fades";
	EXPECT_FALSE(scene.IsAnythingHeardAfter(9));
	EXPECT_TRUE(car.GetPathState().bEnded);
	EXPECT_EQ(countSounds(), 0u);
}

TEST(GroundVehicle, AManInItsWayDoesNotEndUpInItsHullWhenItBrakes)
{
	for (const auto &[kind, nose] : {std::pair{"aav", 154.0f}, {"bmp", 135.0f}, {"m1", 152.0f}})
	{
		MotorPool scene;
		const SkinnedCharacterNode &player = scene.AddPlayer({620, 10, 0});
		GroundVehicleNode &vehicle = scene.ParkOnPath(kind, {{{}}, {{500, 0, 0}}});
		vehicle.SetUnmannedHalvecVehicle();
		scene.Run(5.5f);
		ASSERT_TRUE(vehicle.GetPathState().bEnded);
		EXPECT_NEAR(player.GetPos().x - vehicle.GetPos().x, nose + 15, 10) << kind;
	}
}

TEST(GroundVehicle, AManInItsWayIsNotDrivenAlongAllTheRoad)
{
	MotorPool scene;
	const SkinnedCharacterNode &player = scene.AddPlayer({400, 10, 0});
	GroundVehicleNode &vehicle = scene.ParkOnPath("aav", {{{}}, {{1500, 0, 0}}});
	vehicle.SetUnmannedHalvecVehicle();
	ASSERT_TRUE(scene.RunUntil([&] { return vehicle.GetPathState().bEnded; }, 15));
	EXPECT_LT(player.GetPos().x, 600);
}

TEST(GroundVehicle, ThePathsLastPointSaysWhatBecomesOfIt)
{
	{
		MotorPool scene;
		GroundVehicleNode &car = scene.ParkOnPath("bmp", {{{}, FourCC("vbac")}, {{500, 60, 0}, FourCC("vbac")}});
		car.SetUnmannedHalvecVehicle();
		for (const float end : {500, 0, 500}) // to and fro, without turning round
		{
			ASSERT_TRUE(scene.RunUntil([&] { return std::abs(car.GetPos().x - end) < 50; }, 8)) << end;
			EXPECT_GT(car.GetTransform().GetRow(0).x, 0.9f);
		}
	}
	{
		MotorPool scene; // too close beside it to be reached
		GroundVehicleNode &car = scene.ParkOnPath("m1", {{{}}, {{60, 130, 0}, FourCC("vwar")}});
		car.SetUnmannedHalvecVehicle();
		const Handle<Node> parts[] = {&car, car.GetDriver(), car.GetGunWeapon(1)};
		EXPECT_TRUE(scene.RunUntil([&] { return !parts[0] && !parts[1] && !parts[2]; }, 8));
	}
}

TEST(GroundVehicle, DoesNotDriveOffWithWhoHasTakenItsGunWhileItWaited)
{
	MotorPool scene;
	GroundVehicleNode &truck =
	    scene.ParkOnPath("technical", {{{}}, {.position = {400, 0, 0}, .wait = 5}, {{1500, 0, 0}}});
	SkinnedCharacterNode &gunner = scene.AddEnemy("gunner", {-200, 0, 0});
	SkinnedCharacterNode &player = scene.AddPlayer({-400, 0, 0});
	gunner.GetSeat().TakeControlOfGroundVehicle("car", 0);
	ASSERT_TRUE(scene.RunUntil([&] { return truck.GetPos().x > 100 && GetSpeed(truck) == 0; }, 10));
	const KRVECTOR3 stand = truck.GetPos();
	gunner.GetWounds().SetHealthLevel(DEAD_HEALTH);
	scene.Run(0.1f);
	player.GetSeat().TakeControlOfGroundVehicle("car", 0);
	scene.Run(8);
	ASSERT_TRUE(player.RidesOn(truck));
	EXPECT_LT(Distance(truck.GetPos(), stand), 10);
}

TEST(GroundVehicle, GoesOnFromWhereACheckpointFoundIt)
{
	MotorPool scene;
	GroundVehicleNode &first = scene.ParkOnPath("lav", {{{}}, {{300, 0, 0}}, {{600, 0, 0}, FourCC("vbac")}});
	first.SetUnmannedHalvecVehicle();
	ASSERT_TRUE(scene.RunUntil([&] { return first.GetVehicleWorldVelocity().x < -20; }, 10));
	const GroundVehicleNode::PathState state = first.GetPathState();
	const KRMATRIX place = first.GetTransform();
	delete &first;

	GroundVehicleNode &second = scene.Park("lav");
	second.SetUnmannedHalvecVehicle();
	second.SetTransform(place);
	second.SetPathState(state);
	second.UpdateVehicleData();
	ASSERT_TRUE(scene.RunUntil([&] { return second.GetPathState().bEnded; }, 10));
	EXPECT_LT(Length(second.GetPos()), 50);
	EXPECT_GT(second.GetTransform().GetRow(0).x, 0.9f);
}

TEST(GroundVehicle, DrivesIntoTheNextSceneAndTripsItsTrigger)
{
	MotorPool scene;
	KRSceneContainer &beyond = scene.AddScene("beyond", {4000, -500, 0}, {6000, 500, 500});
	scene.AddDoorway(scene.GetScene(), beyond, {4000, -200, 20}, {4000, 200, 300}); // its origin passes below
	GroundVehicleNode &car = scene.ParkOnPath("humvee", {{{3600, 0, 0}}, {{4500, 0, 0}}});
	car.SetUnmannedHalvecVehicle();
	Witness &log = scene.Add<Witness>("log");
	Describe(scene.Add<TriggerNode>("gate", {4300, 0, -10}, &beyond), "by=16 radius=50 top=80 enter=log.in()");
	gProximityManager->SetActive(true);
	ASSERT_TRUE(scene.RunUntil([&] { return car.GetPathState().bEnded; }, 10));
	EXPECT_EQ(car.GetScene(), &beyond);
	EXPECT_EQ(car.GetDriver()->GetScene(), &beyond);
	EXPECT_NEAR(car.GetPos().z, 0, 1);
	EXPECT_NE(log.Take(), "");
}

TEST(GroundVehicle, TellsWalkersTheWayRoundIt)
{
	MotorPool scene;
	const GroundVehicleNode &car = scene.Park("humvee"); // with the margin 112 by 55.2 to each side
	KRVECTOR3 point = {90, 10, 30}, corner;
	ASSERT_TRUE(car.PushPointOutsidePathingBox(&point));
	EXPECT_LT(Distance(point, {114, 10, 30}), 0.01f);
	EXPECT_FALSE(car.PushPointOutsidePathingBox(&point));

	EXPECT_FALSE(car.SegmentIntersectsPathingBox({-300, 60, 0}, {300, 60, 0}, nullptr));
	ASSERT_TRUE(car.SegmentIntersectsPathingBox({-300, 0, 0}, {300, 30, 0}, &corner));
	EXPECT_NEAR(Distance(corner, {-112, 55.2f, 0}), 5, 0.01f);
}

TEST(GroundVehicle, AWreckIsPassedOnTheSideWhereThereIsRoomAndBarsAGateThatItFills)
{
	constexpr float FAR = BattleScene::EDGE;
	const auto walksThrough = [](float halfGate, float besideItsMiddle)
	{
		MotorPool scene({{{-150, halfGate, 0}, {150, FAR, 120}}, {{-150, -FAR, 0}, {150, -halfGate, 120}}});
		SkinnedCharacterNode &walker = scene.AddFighter("walker", {-500, 0, 0}, 0, TACTIC_NONE);
		walker.GetAI()->SetDestination({500, 0, 0}, nullptr);
		scene.Run(0.5f); // he is on his way when it comes to stand there
		scene.Park("technical", {0, besideItsMiddle, 0}).SetHealth(0);
		EXPECT_TRUE(scene.RunUntil([&] { return !walker.GetAI()->IsMovingToDestination(); }, 20));
		return GetGroundDistance(walker, {500, 0, 0}) < 2;
	};
	EXPECT_TRUE(walksThrough(90, 40));
	EXPECT_TRUE(walksThrough(90, -40));
	EXPECT_FALSE(walksThrough(60, 0));
}

// ---- Tuning

TEST(GroundVehicle, AScriptMovesItsEyeAndItsModelDropsItAndShowsItsSprings)
{
	MotorPool scene;
	GroundVehicleNode &car = scene.Park("humvee");
	scene.Command("car.camo(0, 0, 0, 7); car.camo(0, 1, 1)");
	EXPECT_LT(Distance(car.GetCamAttachPoint(0), car.GetGunPosition(0) + WORLD_UP * 7), 0.01f);

	scene.Command("car.vehi()");
	scene.Step();
	EXPECT_NEAR(car.GetPos().z, 20, 1);
	scene.Run(3);
	EXPECT_NEAR(car.GetPos().z, 0, 0.1f);

	const auto getHeightWith = [&](const char *line)
	{
		scene.Command(line);
		scene.Step();
		return car.GetPos().z;
	};
	const float high = getHeightWith("car.renz(10)");
	EXPECT_NEAR(high - getHeightWith("car.renz(15)"), 5, 0.01f);

	const KRVECTOR3 hub = car.GetBoneWorldMat(car.FindBoneIDByName("r_front")).GetPos();
	const std::vector<uint32_t> plain = scene.Photograph(hub - KRVECTOR3{0, 200, 0}, hub);
	scene.Command("car.rend()");
	EXPECT_NE(scene.Photograph(hub - KRVECTOR3{0, 200, 0}, hub), plain);
}
