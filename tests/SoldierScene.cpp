/*
 * Puts people and weapons into a TestScene by calling the character and weapon managers directly.
 * AddCharacter does the groundwork and AddPlayer adds the view and the input to it, while Arm puts
 * what MakeWeapon returns into a character's hands. Hold is the one method here that lets time
 * pass.
 */
#include "tests/SoldierScene.h"

#include "engine/mesh/SkinnedMultiMesh.h"
#include "game/characters/CharacterManager.h"
#include "game/weapons/WeaponManager.h"
#include "game/weapons/WeaponNode.h"

#include <stdexcept>

SkinnedCharacterNode &SoldierScene::AddCharacter(const char *profile, const char *name, int32_t team, KRVECTOR3 feet,
                                                 float heading, KRSceneContainer *scene)
{
	const int32_t slot = gCharacterManager->RegisterProfile(("profile_" + std::string(profile)).c_str());
	SkinnedCharacterNode *character = gCharacterManager->AcquireCharacter(slot, name);
	if (!character)
		throw std::runtime_error(std::string(profile) + " makes nobody"); // which fails the test

	character->SetTeam(team, 0);
	character->SetScene(scene ? scene : &GetScene());
	// Without a turn a character faces along -Y, so a heading of 0 needs 90 degrees to face +X.
	// His node sits at the hip, hence the offset from the feet.
	character->Place(RotationZ(Radians(heading + 90)) * Translation(feet + SkinnedCharacterNode::HIP_ABOVE_FEET));
	character->DoInitialBind();
	character->RegisterPhysics(OBJECT_CHARACTER);
	// Refreshing with the time of the last update brings him up to date while no time elapses.
	character->Refresh(character->GetLastUpdateTime());
	return *character;
}

SkinnedCharacterNode &SoldierScene::AddPlayer(KRVECTOR3 feet, float heading, KRSceneContainer *scene)
{
	SkinnedCharacterNode &player = AddCharacter("player", "player", PLAYER_TEAM, feet, heading, scene);
	player.GetFirstPerson().SetFirstPersonMesh(gCharacterManager->AcquireFirstPersonMesh());
	app.SetViewPortFocusNode(player);
	player.EnterFirstPersonMode();
	app.SetInputFocus(&player);
	return player;
}

WeaponNode &SoldierScene::MakeWeapon(SkinnedCharacterNode &character, const char *type)
{
	// The name joins type and owner, as in "rifle_m16player", so two people can carry the same
	// type under different names.
	WeaponNode *weapon =
	    gWeaponManager->AcquireWeapon(type, (std::string(type) + character.GetName()).c_str(), character.IsPlayer());
	if (!weapon)
		throw std::runtime_error(std::string(type) + " is no weapon");
	weapon->SetScene(character.GetScene());
	return *weapon;
}

WeaponNode &SoldierScene::Arm(SkinnedCharacterNode &character, const char *type)
{
	WeaponNode *weapon = &MakeWeapon(character, type);
	character.GetArms().SetPrimaryWeapon(weapon);
	character.GetArms().EquipAribitaryWeapon(weapon);
	character.GetArms().LoadStartingAmmoClips(0, 3, 3, 0, 0, false);
	return *weapon;
}

void SoldierScene::Hold(SkinnedCharacterNode &character, BodyCommand command, float seconds)
{
	character.ExecuteCommand(command, PRESSED);
	Run(seconds);
	character.ExecuteCommand(command, RELEASED);
}
