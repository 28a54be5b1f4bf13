#include "engine/foundation/Random.h"
#include "engine/scene/level/Environment.h"
#include "game/characters/tests/CombatScene.h"
#include "game/weapons/projectiles/AmmunitionNode.h"
#include "platform/wii/WiimoteDevice.h"

#include <algorithm>
#include <tuple>

namespace
{
struct ArmedMan : CombatScene
{
	static void ExpectToHold(const Man &man, const WeaponNode *weapon)
	{
		EXPECT_EQ(man.GetArms().GetEquippedWeapon(), weapon);
		EXPECT_EQ(man.GetArms().GetWeaponInHand(), weapon);
		EXPECT_TRUE(man.GetArms().CanFireWeapon());
		for (const WeaponSlot slot : {SLOT_PRIMARY, SLOT_SECONDARY, SLOT_FRAG, SLOT_SMOKE})
			if (const WeaponNode *carried = man.GetArms().GetWeapon(slot))
			{
				EXPECT_EQ(carried->IsVisible(), carried == weapon) << carried->GetName();
				EXPECT_EQ(carried->GetOwner(), &man);
			}
	}

	static AmmunitionNode *FindProjectile()
	{
		const std::vector<AmmunitionNode *> flying = FindAll<AmmunitionNode>();
		return flying.empty() ? nullptr : flying.front();
	}
};

// A pane across the X axis that notes where it is hit
struct Target : Node
{
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsNode(const Sweep &sweep) override
	{
		const float fraction = (GetPos().x - sweep.start.x) / sweep.move.x;
		if (fraction >= 0 && fraction <= 1)
			hit = sweep.start + sweep.move * fraction;
		return {};
	}

	std::optional<KRVECTOR3> hit;
};
} // namespace

// ---- Changing weapons

TEST_F(ArmedMan, FromEveryWeaponHeReachesEveryOtherSlow)
{
	Man &player = AddArmedPlayer("rifle_m203");
	const auto takeUp = [&](BodyCommand command, WeaponSlot slot, int32_t mode = 0)
	{
		Do(player, command);
		ExpectToHold(player, player.GetArms().GetWeapon(slot));
		EXPECT_EQ(player.GetArms().GetEquippedWeapon()->GetFireMode(), mode);
	};
	const std::tuple<BodyCommand, WeaponSlot, int32_t> CHOICES[] = {{COMMAND_EQUIP_RIFLE, SLOT_PRIMARY, 0},
	                                                                {COMMAND_EQUIP_LAUNCHER, SLOT_PRIMARY, 1},
	                                                                {COMMAND_EQUIP_ALT_RIFLE, SLOT_SECONDARY, 0},
	                                                                {COMMAND_EQUIP_FRAG, SLOT_FRAG, 0},
	                                                                {COMMAND_EQUIP_SMOKE, SLOT_SMOKE, 0}};
	for (const auto &from : CHOICES)
		for (const auto &to : CHOICES)
		{
			SCOPED_TRACE(testing::Message() << &from - CHOICES << " to " << &to - CHOICES);
			if (&from == &to)
				continue;
			player.ExecuteCommand(std::get<0>(from));
			Settle(player);
			std::apply(takeUp, to);
		}

	for (uint32_t first = 0; first < WEAPON_TYPES; ++first)
		for (uint32_t second = 0; second < WEAPON_TYPES; ++second)
		{
			const std::string one = WeaponManager::GetTypeName(first), other = WeaponManager::GetTypeName(second);
			if (one.empty() || other.empty() || one.starts_with("grenade") || other.starts_with("grenade") ||
			    second < first)
				continue;
			SCOPED_TRACE(one + " and " + other);
			Man &man = AddEnemy("man", {0, 500, 0});
			Arm(man, one.c_str());
			man.GetArms().SetSecondaryWeapon(Make(other.c_str(), false));
			Settle(man);
			Do(man, COMMAND_EQUIP_ALT_RIFLE);
			ExpectToHold(man, man.GetArms().GetSecondaryWeapon());
			Do(man, COMMAND_EQUIP_RIFLE);
			ExpectToHold(man, man.GetArms().GetPrimaryWeapon());
			delete &man;
		}
}

TEST_F(ArmedMan, AWeaponWhoseFileIsEmptyCanBeHeldAndFiresNothing)
{
	PutAsset("wpn", "rifle_m16", "");
	Man &man = AddEnemy("man");
	Arm(man, "rifle_m16");
	for (const BodyCommand command :
	     {COMMAND_ATTACK, COMMAND_RELOAD, COMMAND_PRONE, COMMAND_STAND, COMMAND_QUICK_SWITCH, COMMAND_DROP_WEAPON})
		Hold(man, command, 1);
	EXPECT_EQ(man.GetLastShotTime(), KRAbsoluteTime());
}

TEST_F(ArmedMan, HoweverHeFumblesHisPostureEndsUpWithTheWeaponThatHeChoseSlow)
{
	constexpr BodyCommand COMMANDS[] = {COMMAND_EQUIP_RIFLE, COMMAND_EQUIP_ALT_RIFLE, COMMAND_EQUIP_LAUNCHER,
	                                    COMMAND_EQUIP_FRAG,  COMMAND_EQUIP_SMOKE,     COMMAND_QUICK_SWITCH,
	                                    COMMAND_RELOAD,      COMMAND_ATTACK,          COMMAND_ATTACK,
	                                    COMMAND_MELEE,       COMMAND_ROLL_FRAG,       COMMAND_CYCLE_ROF,
	                                    COMMAND_SPRINT,      COMMAND_MOVE_FORWARD,    COMMAND_PRONE,
	                                    COMMAND_STAND,       COMMAND_ZOOM_TOGGLE};
	for (uint32_t seed = 0; seed < 100 && !HasFailure(); ++seed)
	{
		SCOPED_TRACE(seed);
		KRSeedRand(seed);
		gSides->InitTeams();
		Man &player = AddArmedPlayer(seed % 2 ? "rifle_m203" : "rifle_m590");
		player.GetWounds().BeAGod(true);
		for (int i = 0; i < 10; ++i)
		{
			const BodyCommand command = COMMANDS[KRRand() % std::size(COMMANDS)];
			player.ExecuteCommand(command, KRRand() % 3 ? PRESSED : RELEASED);
			Run(RandomBetween(0, 0.6f));
		}
		for (const BodyCommand command : {COMMAND_SPRINT, COMMAND_MOVE_FORWARD, COMMAND_ATTACK})
			player.ExecuteCommand(command, RELEASED);
		Run(0.5f);
		Settle(player);

		const WeaponNode *weapon = player.GetArms().GetEquippedWeapon();
		ASSERT_NE(weapon, nullptr);
		ExpectToHold(player, weapon);
		const ANIMATION_STATE state = player.GetAnimState().GetState();
		EXPECT_EQ(state == STATE_GRENADE_IDLE || state == STATE_GRENADE_ALT_IDLE, weapon->IsGrenade());
		EXPECT_EQ(state == STATE_GRENADE_ALT_IDLE || state == STATE_M203_IDLE || state == STATE_M203_PRONE,
		          weapon->GetFireMode() == 1);
		delete &player;
	}
}

TEST_F(ArmedMan, TheQuickSwitchPassesOverWhatHeCannotTakeUp)
{
	Man &player = AddArmedPlayer();
	const auto goRound = [&]
	{
		std::vector<WeaponSlot> round;
		do
		{
			Do(player, COMMAND_QUICK_SWITCH);
			round.push_back(player.GetArms().GetEquippedWeaponType());
		} while (round.back() != SLOT_PRIMARY && round.size() < 6);
		return round;
	};
	EXPECT_EQ(goRound(), (std::vector{SLOT_SECONDARY, SLOT_FRAG, SLOT_SMOKE, SLOT_PRIMARY}));

	player.GetArms().GetFragGrenade()->SetRoundsInClip(0, 0);
	player.GetArms().GetAmmunition().Set(AMMO_FRAG_GRENADE, 0);
	EXPECT_FALSE(player.GetArms().StartEquipFragGrenade());
	EXPECT_EQ(goRound(), (std::vector{SLOT_SECONDARY, SLOT_SMOKE, SLOT_PRIMARY}));

	Do(player, COMMAND_PRONE);
	EXPECT_FALSE(player.GetArms().StartEquipSmokeGrenade());
	EXPECT_EQ(goRound(), (std::vector{SLOT_SECONDARY, SLOT_PRIMARY}));
}

TEST_F(ArmedMan, AskingForWhatHeHoldsStepsItsRateOfFire)
{
	Man &player = AddArmedPlayer("rifle_ak74");
	const uint32_t rate = player.GetArms().GetEquippedWeapon()->GetRateOfFire();
	EXPECT_FALSE(player.GetArms().StartEquipRifle(SLOT_PRIMARY, 1, true)); // it has no launcher
	EXPECT_FALSE(player.GetArms().StartEquipRifle(SLOT_PRIMARY, 0, false));
	EXPECT_EQ(player.GetArms().GetEquippedWeapon()->GetRateOfFire(), rate);
	EXPECT_FALSE(player.GetArms().StartEquipRifle(SLOT_PRIMARY, 0, true));
	EXPECT_NE(player.GetArms().GetEquippedWeapon()->GetRateOfFire(), rate);
	EXPECT_TRUE(player.GetArms().CanFireWeapon());
}

TEST_F(ArmedMan, WhatHePicksUpBecomesRoundsOrTakesASlot)
{
	Man &player = AddArmedPlayer();
	WeaponNode *rifle = player.GetArms().GetPrimaryWeapon(), *pistol = player.GetArms().GetSecondaryWeapon();
	const auto pickUp = [&](const char *type)
	{
		const Handle<WeaponNode> found = Make(type, false);
		player.GetArms().PickUpWeapon(*found.Get());
		Settle(player);
		return found.Get();
	};

	const AmmoTypeData &rounds = gAmmoManager->GetAmmoTypeData(rifle->GetAmmoType());
	const int32_t most = rounds.nClipSize * rounds.nInitialClips;
	for (const auto &[before, after] : {std::pair(0, rounds.nClipSize), {most - 1, most}, {most + 5, most + 5}})
	{
		player.GetArms().GetAmmunition().Set(rifle->GetAmmoType(), before);
		EXPECT_EQ(pickUp("rifle_m16_scope"), nullptr);
		EXPECT_EQ(player.GetArms().GetAmmunition().Get(rifle->GetAmmoType()), after);
	}
	EXPECT_EQ(pickUp("grenade_m67"), nullptr);
	EXPECT_EQ(player.GetArms().CountGrenades(SLOT_FRAG), 4);

	WeaponNode *shotgun = pickUp("rifle_m590");
	ExpectToHold(player, shotgun);
	EXPECT_TRUE(shotgun->HasFPMeshes());
	EXPECT_EQ(player.GetArms().GetDroppedWeaponNode(), pistol);
	EXPECT_TRUE(pistol->IsVisible() && pistol->IsRigidBody() && !pistol->GetOwner());

	WeaponNode *launcher = pickUp("rifle_m203");
	ExpectToHold(player, launcher);
	EXPECT_EQ(player.GetArms().GetPrimaryWeapon(), launcher);
	EXPECT_EQ(player.GetArms().GetSecondaryWeapon(), rifle);

	shotgun = WeaponNode::From(player.GetArms().GetDroppedWeaponNode());
	Man &other = AddEnemy("other", {300, 0, 0});
	other.GetArms().PickUpWeapon(*rifle); // which is taken
	EXPECT_EQ(other.GetArms().GetPrimaryWeapon(), nullptr);
	other.GetArms().PickUpWeapon(*shotgun);
	Settle(other);
	ExpectToHold(other, shotgun);
	EXPECT_FALSE(shotgun->HasPhysics());

	const Handle<WeaponNode> empty = shotgun;
	shotgun->SetRoundsInClip(0, 0);
	Do(other, COMMAND_DROP_WEAPON);
	EXPECT_FALSE(empty);

	Do(player, COMMAND_EQUIP_ALT_RIFLE);
	Do(player, COMMAND_PRONE);
	WeaponNode *rockets = pickUp("rifle_rpg7"); // which nobody can hold lying down
	EXPECT_EQ(player.GetArms().GetSecondaryWeapon(), rockets);
	ExpectToHold(player, launcher);
}

// ---- Reloading

TEST_F(ArmedMan, AReloadMovesWhatFitsAndWhatHeHas)
{
	const struct
	{
		const char *type;
		int32_t missing, spare;
		bool unlimited;
		int32_t stillMissing, left;
	} CASES[] = {{"rifle_m16", 18, 10, false, 8, 0}, {"rifle_m16", 18, 40, false, 0, 22},
	             {"rifle_m16", 18, 10, true, 0, 10}, {"rifle_m16", 18, 0, false, 18, 0},
	             {"rifle_m16", 0, 10, false, 0, 10}, {"rifle_m590", 2, 5, false, 0, 3},
	             {"rifle_m590", 5, 3, false, 2, 0},  {"rifle_m590", 8, 9, false, 0, 1},
	             {"rifle_rpg7", 1, 2, false, 0, 1},  {"rifle_m249", 60, 70, false, 0, 10}};
	for (const auto &[type, missing, spare, unlimited, stillMissing, left] : CASES)
	{
		SCOPED_TRACE(testing::Message() << type << " lacks " << missing << " of " << spare);
		Man &man = AddEnemy("man");
		WeaponNode &weapon = Arm(man, type);
		Settle(man);
		weapon.SetRoundsInClip(0, GetClipSize(weapon) - missing);
		man.GetArms().GetAmmunition().Set(weapon.GetAmmoType(), spare);
		man.GetArms().GetAmmunition().m_bUnlimitedAmmo = unlimited;

		Do(man, COMMAND_RELOAD);
		EXPECT_EQ(GetClipSize(weapon) - weapon.GetRoundsInClip(), stillMissing);
		EXPECT_EQ(man.GetArms().GetAmmunition().Get(weapon.GetAmmoType()), left);
		EXPECT_TRUE(man.GetArms().CanFireWeapon());
		delete &man;
	}
}

TEST_F(ArmedMan, AnEmptyWeaponIsReloadedForHimExceptOnTheHardestDifficulty)
{
	for (const int32_t difficulty : {DIFFICULTY_GUNNY, DIFFICULTY_SIMULATION})
	{
		gGameData->SetDifficulty(difficulty);
		app.CleanManagers();
		Man &player = AddArmedPlayer();
		player.GetArms().GetPrimaryWeapon()->SetRoundsInClip(0, 0);
		player.GetArms().GetSecondaryWeapon()->SetRoundsInClip(0, 0);

		Hold(player, COMMAND_ATTACK, 0);
		Settle(player);
		EXPECT_EQ(player.GetArms().GetPrimaryWeapon()->HasAmmo(), difficulty != DIFFICULTY_SIMULATION);
		Do(player, COMMAND_EQUIP_ALT_RIFLE);
		EXPECT_EQ(player.GetArms().GetSecondaryWeapon()->HasAmmo(), difficulty != DIFFICULTY_SIMULATION);
		delete &player;
	}
}

TEST_F(ArmedMan, HeAimsAgainAfterAReloadThatHeBeganAiming)
{
	Man &player = AddArmedPlayer("rifle_m40");
	player.GetArms().GetEquippedWeapon()->SetRoundsInClip(0, 1);
	Do(player, COMMAND_ZOOM);
	ASSERT_TRUE(player.GetOptics().IsZoomed());
	player.ExecuteCommand(COMMAND_RELOAD);
	EXPECT_FALSE(player.GetOptics().IsZoomed());
	Settle(player);
	EXPECT_TRUE(player.GetOptics().IsZoomed());
}

TEST_F(ArmedMan, AReloadThatIsAskedForWhileTheShotStillKicksFollowsIt)
{
	Man &player = AddArmedPlayer();
	const WeaponNode &rifle = *player.GetArms().GetEquippedWeapon();
	for (const float pause : {0.0f, 0.1f})
	{
		Hold(player, COMMAND_ATTACK, 0);
		Run(pause);
		ASSERT_TRUE(player.GetAnimState().IsAttacking()) << pause;
		ASSERT_LT(rifle.GetRoundsInClip(), GetClipSize(rifle));
		Do(player, COMMAND_RELOAD);
		EXPECT_EQ(rifle.GetRoundsInClip(), GetClipSize(rifle)) << pause;
	}
}

TEST_F(ArmedMan, HeLowersHisSightsToRollAGrenade)
{
	Man &player = AddArmedPlayer("rifle_m203_iron");
	Do(player, COMMAND_ZOOM);
	ASSERT_TRUE(player.GetArms().GetPrimaryWeapon()->IsSighted());
	player.ExecuteCommand(COMMAND_ROLL_FRAG);
	EXPECT_FALSE(player.GetOptics().IsZoomed() || player.GetArms().GetPrimaryWeapon()->IsSighted());
}

TEST_F(ArmedMan, ARefillServesTheWholeSquadAndCapsOnlyGrenades)
{
	Man &player = AddArmedPlayer(), &gunner = AddMate("gunner", {0, 100, 0}), &down = AddMate("down", {0, 200, 0});
	const WeaponNode &rifle = *player.GetArms().GetPrimaryWeapon(), &gun = Arm(gunner, "rifle_m249");
	down.GetWounds().SetHealthLevel(-10);
	player.GetArms().LoadStartingAmmoClips(0, 1, 0, 9, 0, true);
	EXPECT_EQ(player.GetArms().GetAmmunition().Get(AMMO_SMOKE_GRENADE), 2); // not lowered

	player.GetArms().RefillHalvecAmmo();
	EXPECT_EQ(player.GetArms().GetAmmunition().Get(rifle.GetAmmoType()), (3 + 4) * GetClipSize(rifle));
	EXPECT_EQ(player.GetArms().GetAmmunition().Get(AMMO_FRAG_GRENADE), 10);
	EXPECT_EQ(player.GetArms().GetAmmunition().Get(AMMO_SMOKE_GRENADE), 4);
	EXPECT_EQ(gunner.GetArms().GetAmmunition().Get(AMMO_M249), (3 + 2) * GetClipSize(gun));
	EXPECT_EQ(gunner.GetArms().GetAmmunition().Get(AMMO_FRAG_GRENADE), 0);
	EXPECT_FALSE(down.GetArms().HasAmmo());
}

TEST_F(ArmedMan, AWeaponWhoseAmmunitionIsUnknownHasNoRounds)
{
	PutAsset("wpn", "rifle_m16", "[mode]\nammotype peas\nrateoffire 0.1\n");
	Man &player = AddArmedPlayer();
	Hold(player, COMMAND_ATTACK, 0.2f);
	Do(player, COMMAND_RELOAD);
	player.GetArms().FinishReload();
	player.GetArms().RefillHalvecAmmo();
	player.GetArms().PickUpWeapon(*Make("rifle_m16"));
	EXPECT_FALSE(player.GetArms().GetPrimaryWeapon()->HasAmmo());
}

// ---- Firing

TEST_F(ArmedMan, TheBulletGoesWhereTheReticleIsNearAndFar)
{
	Man &player = AddArmedPlayer();
	for (const float metres : {2.0f, 100.0f})
		for (const BodyCommand stance : {COMMAND_STAND, COMMAND_CROUCH, COMMAND_PRONE})
		{
			SCOPED_TRACE(metres);
			player.SetPos({-2000, 0, player.GetPos().z});
			Do(player, stance);
			auto &target = Add<Target>("target", {-2000 + metres * UNITS_PER_METRE, 0, 0});
			target.SetBSRadius(100);
			target.SetVisible(true);
			AimAt(player, target.GetPos() + KRVECTOR3{0, 20, 50});
			const auto [eye, way] = GetView().GetVectorFromScreenPoint(0.5f, 0.5f);
			const KRVECTOR3 underReticle = eye + way * ((target.GetPos().x - eye.x) / way.x);

			Hold(player, COMMAND_ATTACK, 0);
			Run(0.5f);
			ASSERT_TRUE(target.hit);
			EXPECT_NEAR(target.hit->y, underReticle.y, 0.1f);
			EXPECT_NEAR(target.hit->z, underReticle.z, metres > 2 ? 6 : 0.2f); // it drops a hand's breadth at most
			delete &target;
		}
}

TEST_F(ArmedMan, TheSecondPlayerShootsPastTheFirstButNotThroughTheDoorBeforeHim)
{
	const Man &player = AddArmedPlayer(), &enemy = AddEnemy("enemy", {300, 0, 0});
	Man &mate = AddCharacter("holt_0", "mate", NO_TEAM, {0, 200, 0});
	mate.SetTeam(PLAYER_TEAM, 3);
	Arm(mate, "rifle_m16");
	gEnvironment->SetLevelActive(true);
	gWiimoteDevice->m_bSecondJoined = true;
	const auto fire = [&]
	{
		Run(0.5f);
		GetView().FieldRedraw();
		Hold(mate, COMMAND_ATTACK, 0.1f);
		Run(0.3f);
		EXPECT_EQ(player.GetWounds().GetHealth(), FULL_HEALTH);
		return enemy.GetWounds().GetHealth();
	};
	const int32_t health = fire();
	EXPECT_LT(health, FULL_HEALTH);
	AddWall({20, -100, 0}, {22, 100, 100});
	EXPECT_EQ(fire(), health);
}

TEST_F(ArmedMan, ABrainsShotsStrayInAConeThatRecoilWidens)
{
	Man &man = AddEnemy("man");
	Arm(man, "rifle_ak74");
	gAIManager->SetActive(false);
	gAIManager->CreateAIForCharacter(man);
	Settle(man);
	Run(3);
	const float accuracy = man.GetArms().GetAccuracy().m_fAccuracy;
	ASSERT_EQ(accuracy, man.GetArms().GetAccuracy().m_fMaxWeaponAccuracy);
	ASSERT_LT(accuracy, 1);

	const auto findWidest = [&](bool recoil)
	{
		float widest = 0;
		for (int shots = 0; shots < 300; ++shots)
		{
			FireData shot;
			man.GetArms().GetFiringData(shot, recoil);
			widest = std::max(widest, Degrees(std::acos(Dot(Normalized(shot.vVelocity), man.GetLookDirection()))));
		}
		return widest;
	};
	EXPECT_NEAR(findWidest(false), 9 * (1 - accuracy), 0.2f);
	EXPECT_NEAR(findWidest(true), 9 * (1 - accuracy * 0.3f * 0.3f), 0.3f);
	Run(3);
	EXPECT_EQ(man.GetArms().GetAccuracy().m_fRecoilAccuracy, 1);
}

TEST_F(ArmedMan, MovingSpoilsHisAccuracyAndAStanceSteadiesIt)
{
	Man &player = AddArmedPlayer();
	const CharacterTuning &tuning = Man::GetTuning();
	const float best = player.GetArms().GetEquippedWeapon()->GetMode().fPlayerMaxAccuracy;
	const auto expectAfterAWhile = [&](BodyCommand command, float accuracy)
	{
		player.ExecuteCommand(command);
		Run(3);
		EXPECT_FLOAT_EQ(player.GetArms().GetAccuracy().m_fAccuracy, std::min(accuracy, 1.0f));
	};
	expectAfterAWhile(COMMAND_CROUCH, best + tuning.fCrouchAccuracyBonus);
	expectAfterAWhile(COMMAND_STAND, best);
	expectAfterAWhile(COMMAND_MOVE_FORWARD, tuning.fAccuracyMovementCap);

	ShootingAccuracy turner{.m_fAccuracy = 1, .m_fAccuracyLastYaw = 350};
	turner.NoteView(10, -5, 0.01f);
	EXPECT_NEAR(turner.m_fAccuracy, 1 - 0.01f * (20 + 5), 1e-5f);
}

TEST_F(ArmedMan, AGrenadeLeavesOnceHoweverItIsThrownAndHeGoesBackToHisGun)
{
	Man &player = AddArmedPlayer();
	player.GetWounds().BeAGod(true);
	player.GetArms().GetAmmunition().Set(AMMO_FRAG_GRENADE, 4);
	const auto expectOneGrenade = [&](const WeaponNode *gunAfterwards)
	{
		const int32_t before = player.GetArms().CountGrenades(SLOT_FRAG);
		EXPECT_TRUE(RunUntil([&] { return FindProjectile() != nullptr; }, 3));
		EXPECT_FALSE(player.GetArms().GetFragGrenade()->IsVisible()) << "he holds none while it flies";
		Run(0.3f);
		const float distance = FindProjectile() ? FindProjectile()->GetPos().x : 0;
		Settle(player);
		ExpectToHold(player, gunAfterwards);
		EXPECT_EQ(player.GetArms().CountGrenades(SLOT_FRAG), before - 1);
		EXPECT_TRUE(RunUntil([&] { return !FindProjectile(); }, 10));
		return distance;
	};

	Do(player, COMMAND_EQUIP_FRAG);
	Hold(player, COMMAND_ATTACK, 0); // a tap
	const float thrown = expectOneGrenade(player.GetArms().GetPrimaryWeapon());

	for (int rolls = 0; rolls < 2; ++rolls)
	{
		player.ExecuteCommand(COMMAND_ROLL_FRAG);
		EXPECT_LT(expectOneGrenade(player.GetArms().GetPrimaryWeapon()), 0.7f * thrown);
	}

	player.ExecuteCommand(COMMAND_ROLL_FRAG);
	Do(player, COMMAND_EQUIP_ALT_RIFLE); // he changes his mind
	EXPECT_EQ(FindProjectile(), nullptr);

	for (int throws = 0; throws < 2; ++throws)
	{
		Do(player, COMMAND_EQUIP_ALT_RIFLE_ONLY);
		Do(player, COMMAND_EQUIP_FRAG);
		Do(player, COMMAND_EQUIP_FRAG); // underhand
		EXPECT_EQ(player.GetAnimState().GetState(), STATE_GRENADE_ALT_IDLE);
		Hold(player, COMMAND_ATTACK, 2);
		EXPECT_EQ(FindProjectile(), nullptr); // while he holds it
		EXPECT_LT(expectOneGrenade(player.GetArms().GetSecondaryWeapon()), 0.7f * thrown);
	}
	EXPECT_FALSE(player.GetArms().HasFragGrenades());
	EXPECT_FALSE(player.GetArms().StartEquipFragGrenade());
}

TEST_F(ArmedMan, HeCarriesHisGearIntoTheNextMap)
{
	Man &player = AddArmedPlayer("rifle_m203");
	player.GetArms().GetPrimaryWeapon()->SetRoundsInClip(0, 7);
	Do(player, COMMAND_EQUIP_LAUNCHER);
	CarriedGear gear = player.GetArms().GetCarriedGear();
	EXPECT_EQ(gear.guns[0].name, "rifle_m203");
	EXPECT_EQ(gear.guns[0].rounds, (std::array{7, 1}));
	EXPECT_EQ(gear.grenades, (std::array{3, 3}));
	EXPECT_EQ(gear.fireMode, 1);

	Do(player, COMMAND_EQUIP_ALT_RIFLE);
	Do(player, COMMAND_EQUIP_SMOKE);
	gear = player.GetArms().GetCarriedGear();
	EXPECT_EQ(gear.slotInHand, CarriedGear::SMOKE);
	EXPECT_EQ(gear.lastGun, CarriedGear::SECONDARY);

	Do(player, COMMAND_EQUIP_ALT_RIFLE);
	player.GetArms().PutAway(); // for a ladder
	EXPECT_EQ(player.GetArms().GetCarriedGear().slotInHand, CarriedGear::SECONDARY);
}
