#pragma once

#include "game/ai/AIManager.h"
#include "game/ai/HalvecsAI.h"
#include "game/flow/campaign/GameData.h"
#include "game/weapons/AmmoManager.h"
#include "game/weapons/WeaponManager.h"
#include "game/weapons/WeaponNode.h"
#include "tests/SoldierScene.h"

// A SoldierScene with what a fight needs.
struct CombatScene : testing::Test, SoldierScene
{
	using Man = SkinnedCharacterNode;
	using SoldierScene::Run;

	static constexpr float LONGEST_ACTION = 8; // seconds

	// With a brain that does not think, so that he only does what he is told
	Man &AddMate(const char *name, KRVECTOR3 feet, int32_t team = PLAYER_TEAM)
	{
		return GiveBrain(AddCharacter("abbeck_0", name, team, feet));
	}
	static Man &GiveBrain(Man &man)
	{
		gAIManager->CreateAIForCharacter(man)->Deactivate();
		return man;
	}

	static WeaponNode *Make(const char *type, bool forPlayer = true)
	{
		WeaponNode *weapon = gWeaponManager->AcquireWeapon(type, type, forPlayer);
		weapon->SetScene(&GetScene());
		return weapon;
	}

	// The player with that rifle in his hands, a pistol, and three grenades of each kind
	Man &AddArmedPlayer(const char *rifle = "rifle_m16")
	{
		Man &player = AddPlayer();
		Arm(player, rifle);
		player.GetArms().SetSecondaryWeapon(Make("pistol_m1911"));
		player.GetArms().SetFragGrenade(Make("grenade_m67"));
		player.GetArms().SetSmokeGrenade(Make("grenade_m8hc"));
		player.GetArms().LoadStartingAmmoClips(3, 3, 3, 2, 2, false);
		Settle(player);
		return player;
	}

	// Until he has finished what he is doing
	void Settle(Man &man)
	{
		const auto isDone = [&] { return !man.GetAnimState().IsTransitioning(); };
		do
		{
			EXPECT_TRUE(RunUntil(isDone, LONGEST_ACTION));
			Run(0.1f);
		} while (!isDone() && !HasFailure());
	}
	void Do(Man &man, BodyCommand command)
	{
		man.ExecuteCommand(command);
		Settle(man);
	}

	void AimAt(Man &man, KRVECTOR3 point)
	{
		for (int round = 0; round < 3; ++round) // his eye moves as he turns
		{
			const KRVECTOR3 way = Normalized(point - man.GetFirstPersonCameraPos());
			man.ExecuteCommand(COMMAND_YAW, Wrap180(GetYaw(man.GetLookDirection()) - GetYaw(way)));
			man.ExecuteCommand(COMMAND_SET_PITCH, Degrees(std::asin(way.z)));
			Run(0.1f);
		}
	}
	void FireAt(Man &man, KRVECTOR3 point)
	{
		AimAt(man, point);
		Hold(man, COMMAND_ATTACK, 0);
		Run(0.3f);
	}

	template <class Class>
	static std::vector<Class *> FindAll()
	{
		std::vector<Class *> found;
		for (auto *item = GetScene().GetNodes().GetFirstItem(); item; item = item->GetNext())
			if (Class *node = Class::From(item->GetObject()))
				found.push_back(node);
		return found;
	}

	static int32_t GetClipSize(const WeaponNode &weapon)
	{
		return gAmmoManager->GetAmmoTypeData(weapon.GetAmmoType()).nClipSize;
	}
};
