#include "engine/audio/KRAudioManager.h"
#include "engine/files/Asset.h"
#include "engine/files/TextReader.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "game/weapons/ZoomManager.h"
#include "game/weapons/tests/FiringRange.h"
#include "platform/console/console.h"

#include <algorithm>
#include <iostream>

namespace
{
template <class Work>
long CountComplaints(Work work)
{
	testing::internal::CaptureStderr();
	work();
	const std::string log = testing::internal::GetCapturedStderr();
	std::cerr << log;
	return std::ranges::count(log, '\n');
}

bool ShowsMaterial(const WeaponNode &weapon, size_t material)
{
	return weapon.GetFPMesh()->GetMeshInstance(0)->materials.at(material).bVisible;
}

// A wrong name costs no line, since sounds are optional.
void ExpectToFindItsSounds(const char *kind, const char *name)
{
	for (TextReader text(Asset(kind, name)); text.NextLine();)
	{
		const std::string key(text.Word()), value(text.Word());
		if (key.starts_with("snd") || key == "flightsound")
		{
			EXPECT_NE(gAudioManager->GetSoundID(value.c_str()), -1) << value;
		}
	}
}
} // namespace

TEST(Weapons, AllOfTheDiscLoadWithoutALineInTheLog)
{
	FiringRange range;
	const auto loadAll = []
	{
		for (uint32_t type = 0; type < WEAPON_TYPES; ++type)
		{
			if (type == NO_WEAPON_TYPE)
				continue;
			SCOPED_TRACE(WeaponManager::GetTypeName(type));
			const WeaponNode *weapon = gWeaponManager->AcquireWeapon(type, "gun", true);
			ASSERT_TRUE(weapon && weapon->GetMultiMesh() && weapon->HasFPMeshes());
			EXPECT_GT(weapon->GetRoundsInClip(), 0);
			EXPECT_GT(weapon->GetOptimumAccuracyRange(), weapon->GetShortRange());
			EXPECT_FALSE(WeaponManager::GetWeaponName(weapon, true).starts_with("weapon_"));
			ExpectToFindItsSounds("wpn", WeaponManager::GetTypeName(type));
		}
		for (int32_t type = 0; type < AMMO_TYPES; ++type)
		{
			SCOPED_TRACE(AmmoManager::GetTypeName(type));
			EXPECT_GT(FiringRange::Launch(AmmoManager::GetTypeName(type), {}, {}).GetTypeData().fLifetime, 0);
			ExpectToFindItsSounds("amm", AmmoManager::GetTypeName(type));
		}
	};
	EXPECT_EQ(CountComplaints(loadAll), 0);
}

TEST(Weapons, AnUnknownWeaponAmmunitionOrEffectCostsOneLine)
{
	FiringRange range;
	const auto askTwice = []
	{
		EXPECT_FALSE(gWeaponManager->AcquireWeapon("rifle_cork", "gun", false));
		EXPECT_FALSE(gWeaponManager->AcquireWeapon("rifle_cork", "gun", false));
	};
	EXPECT_EQ(CountComplaints(askTwice), 1);

	range.PutAsset("wpn", "rifle_m16", "[mode]\nammotype corks\nlauncheffect pop_\n");
	const auto fire = [&]
	{
		WeaponNode &gun = range.Mount("RIFLE_M16");
		EXPECT_FALSE(FiringRange::Pull(gun));
		gun.SetUnlimitedAmmo(true);
		EXPECT_FALSE(gun.Fire());
	};
	EXPECT_EQ(CountComplaints(fire), 2);
}

TEST(Weapons, AFileFillsTwoModesAndLeavesOutWhatHasNoRoom)
{
	FiringRange range;
	range.PutAsset("wpn", "rifle_m203",
	               "[mode]\nvelocityvector 3, 0, -4\nvelocityvectorvariance 1 1 1\nrofnosingle\nrecoil 1 2\n"
	               "zoomtype scoperpg\nlauncheffect shot_ends_here\nzoomlevels 12 1 2 3 4 5 6 7 8 9 10 11 12\n"
	               "{emitter}\nrateoffire 9\n{end}\nreloadat 4\n"
	               "[damagerate]\n0.75\n[sightinfo]\nsightedfovx 30\n"
	               "[mode]\nammotype m16rounds\nrofnosingle\nrofauto\nrofburst 2\n[mode]\nrateoffire 5\n");
	const WeaponNode &gun = range.Mount("rifle_m203");
	ASSERT_EQ(gun.GetNumFireModes(), 2);
	const FireModeData &first = gun.GetMode(0), &second = gun.GetMode(1);

	EXPECT_EQ(Length(first.vVelocity), 5);
	EXPECT_EQ(first.dwRate, ROF_SPECIAL);
	EXPECT_EQ(first.fRecoilLift, 2);
	EXPECT_TRUE(first.pLaunchEffect);
	EXPECT_EQ(first.emitters.size(), 1u);
	EXPECT_EQ(first.fSecondsPerShot, 0); // that line was the emitter's
	EXPECT_EQ(first.nReloadAt, 4);
	EXPECT_EQ(gZoomManager->GetZoomData(first.nZoomType)->levels.size(), ZoomManager::MOST_LEVELS);

	EXPECT_EQ(second.dwRate, ROF_BURST);
	EXPECT_EQ(second.nRounds, 30);
	EXPECT_EQ(second.fSecondsPerShot, 0);
	EXPECT_EQ(second.nZoomType, FireModeData::NONE);
	EXPECT_EQ(gun.GetDamageRate(), 0.75f);
	EXPECT_TRUE(gun.HasSights());
}

TEST(Weapons, APlayersDamageIsTheSameInEveryLevel)
{
	FiringRange range;
	range.PutAsset("amm", "m16rounds", "damage 30\n");
	for (int level = 0; level < 2; ++level)
	{
		EXPECT_EQ(gAmmoManager->GetAmmoTypeData(gAmmoManager->RegisterAmmo("m16rounds")).fPlayerDamage, 30);
		gAmmoManager->Cleanup();
	}
}

TEST(Weapons, OnePullFiresAsTheRateAndTheClipSay)
{
	const struct
	{
		uint32_t rate;
		int32_t rounds;
		float held; // seconds
		int shots;
	} CASES[] = {{ROF_SINGLE, 30, 1, 1},   {ROF_BURST, 30, 1, 3},        {ROF_BURST, 30, 0.02f, 3},
	             {ROF_BURST, 2, 1, 2},     {ROF_AUTOMATIC, 30, 0.3f, 4}, {ROF_AUTOMATIC, 5, 1, 5},
	             {ROF_AUTOMATIC, 0, 1, 0}, {ROF_SPECIAL, 30, 1, 0}};
	FiringRange range;
	WeaponNode &gun = range.Mount("rifle_m16");
	for (const auto &[rate, rounds, held, shots] : CASES)
	{
		SCOPED_TRACE(testing::Message() << "rate " << rate << " with " << rounds << " for " << held);
		gun.SetRateOfFire(rate);
		gun.SetRoundsInClip(0, rounds);
		range.tripod.m_nShots = 0;
		range.FireFor(gun, held);
		range.Run(0.5f);
		EXPECT_EQ(range.tripod.m_nShots, shots);
		EXPECT_EQ(gun.GetRoundsInClip(), rounds - shots);
		EXPECT_TRUE(gun.CanFire());
	}
}

TEST(Weapons, NeitherAPullNorAnotherRateCountsInABurst)
{
	FiringRange range;
	WeaponNode &gun = range.Mount("rifle_m16");
	gun.CycleRateOfFire();
	range.FireFor(gun, 0.02f);
	gun.CycleRateOfFire();
	EXPECT_EQ(gun.GetRateOfFire(), ROF_BURST);
	EXPECT_FALSE(FiringRange::Pull(gun));

	range.Run(0.5f);
	gun.CycleRateOfFire();
	EXPECT_EQ(gun.GetRateOfFire(), ROF_AUTOMATIC);
	gun.CycleRateOfFire();
	EXPECT_EQ(gun.GetRateOfFire(), ROF_SINGLE);
}

TEST(Weapons, ASoldierFiresAsFastAtThirtyFramesAsAtSixty)
{
	for (const int framesPerSecond : {30, 60})
	{
		FiringRange range;
		SkinnedCharacterNode &player = range.AddPlayer();
		const WeaponNode &gun = SoldierScene::Arm(player, "rifle_m249");
		range.Run(2);
		const int32_t before = gun.GetRoundsInClip();

		player.ExecuteCommand(COMMAND_ATTACK, PRESSED);
		const KRAbsoluteTime end = gTimeManager->GetGameTime() + KRAbsoluteTime(3520);
		while (gTimeManager->GetGameTime() < end)
		{
			ConsoleClock::Advance(framesPerSecond == 30 ? 17 : 0);
			range.Step();
		}
		EXPECT_EQ(before - gun.GetRoundsInClip(), 1 + 3520 / 70) << framesPerSecond;
	}
}

TEST(Weapons, EverySecondRoundIsATracerAndAShellIsEightPellets)
{
	FiringRange range;
	WeaponNode &rifle = range.Mount("rifle_ak74");
	for (const bool traces : {false, true, false, true})
		EXPECT_EQ(rifle.Fire()->GetMultiMesh() != nullptr, traces);
	range.Run(1.1f);

	WeaponNode &shotgun = range.Mount("rifle_m590");
	shotgun.Fire();
	EXPECT_EQ(FiringRange::FindProjectiles().size(), 8u);
	EXPECT_EQ(shotgun.GetRoundsInClip(), 7);
}

TEST(Weapons, ATracerIsThinWhereItPassesTheEye)
{
	FiringRange range;
	WeaponNode &rifle = range.Mount("rifle_ak74");
	rifle.Fire();
	AmmunitionNode &tracer = *rifle.Fire();
	const auto getWidthBeside = [&](float aside)
	{
		const KRVECTOR3 eye = gCamera->GetEyePosition();
		tracer.SetPos(eye + KRVECTOR3{aside, -100, 0}, true);
		tracer.SetPos(eye + KRVECTOR3{aside, 100, 0}, false);
		return Length(tracer.GetTransform().GetRow(1));
	};
	EXPECT_NEAR(getWidthBeside(40), 0.1f, 0.001f);
	EXPECT_NEAR(getWidthBeside(500), 1, 0.001f);
}

TEST(Weapons, TheRocketAndTheEndOfTheBeltAreSeenToGo)
{
	FiringRange range;
	WeaponNode &launcher = range.Mount("rifle_rpg7");
	EXPECT_TRUE(ShowsMaterial(launcher, 1));
	launcher.Fire();
	EXPECT_FALSE(ShowsMaterial(launcher, 1));
	launcher.Reload();
	EXPECT_TRUE(ShowsMaterial(launcher, 1));

	WeaponNode &gun = range.Mount("rifle_m249");
	gun.SetRoundsInClip(0, 12);
	EXPECT_TRUE(ShowsMaterial(gun, 14));
	gun.Fire();
	EXPECT_FALSE(ShowsMaterial(gun, 14));
	EXPECT_TRUE(ShowsMaterial(gun, 13));
	EXPECT_TRUE(ShowsMaterial(range.Mount("rifle_m249"), 14)); // another has its own
}

TEST(Weapons, TheSightsComeUpOverTheBlend)
{
	FiringRange range;
	WeaponNode &gun = range.Mount("rifle_m16");
	range.Run(1);
	gun.Sight(true);
	for (const float share : {0.5f, 1.0f, 1.0f})
	{
		range.Run(0.1f);
		gun.UpdateFPOffset(0.2f);
		EXPECT_NEAR(gun.GetFirstPersonMatrix().GetPos().x, 13 * share, 0.1f);
	}

	WeaponNode &scoped = range.Mount("rifle_m40");
	scoped.Sight(true);
	EXPECT_FALSE(scoped.IsSighted());
}

TEST(Weapons, ADroppedOneLiesDownFlatAndIsFoundByTheReticleAlone)
{
	FiringRange range;
	SkinnedCharacterNode &enemy = range.AddEnemy("enemy", {200, 0, 0});
	const Handle<WeaponNode> held = &SoldierScene::Arm(enemy, "rifle_ak74");
	WeaponNode &gun = *held.Get();
	range.Run(1);
	enemy.GetArms().DropWeaponOnDeath();
	delete &enemy;
	range.Run(4);
	EXPECT_LT(gun.GetPos().z, 6);
	EXPECT_NEAR(gun.GetTransform().GetRow(0).z, 0, 0.1f);

	const KRVECTOR3 above = gun.GetPos() + KRVECTOR3{0, 0, 40};
	EXPECT_TRUE(gun.SphereIntersectsNode({above, {0, 0, -40}, 0, SWEEP_LADDERS}));
	EXPECT_FALSE(gun.SphereIntersectsNode({above, {0, 0, -40}, 0, SWEEP_SHOT}));

	TestScene::Command(std::string(gun.GetName()) + ".sdel()");
	range.Step();
	EXPECT_FALSE(held);
}
