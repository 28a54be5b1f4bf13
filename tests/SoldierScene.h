#pragma once

#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "tests/TestScene.h"

// A TestScene with people in it. They are placed by their feet, face along +X unless told otherwise, have neither brain
// nor weapon, and stand ready when the call returns: no time passes.
//
//     SoldierScene scene;
//     SkinnedCharacterNode &player = scene.AddPlayer();
//     scene.Arm(player, "rifle_m16");
//     scene.Hold(player, COMMAND_MOVE_FORWARD, 2);
class SoldierScene : public TestScene
{
public:
	static constexpr int32_t ENEMY_TEAM = 6;

	using TestScene::TestScene;

	// From "profile_" and the name. The heading is in degrees from +X towards +Y.
	static SkinnedCharacterNode &AddCharacter(const char *profile, const char *name, int32_t team, KRVECTOR3 feet = {},
	                                          float heading = 0, KRSceneContainer *scene = nullptr);
	SkinnedCharacterNode &AddEnemy(const char *name, KRVECTOR3 feet = {}, float heading = 0)
	{
		return AddCharacter("rifleman", name, ENEMY_TEAM, feet, heading);
	}
	// "player", whom the view follows in the first person. He comes before his mates.
	SkinnedCharacterNode &AddPlayer(KRVECTOR3 feet = {}, float heading = 0, KRSceneContainer *scene = nullptr);

	static WeaponNode &MakeWeapon(SkinnedCharacterNode &character, const char *type); // for a slot of his
	// As his primary weapon, in his hands at once, and with three spare magazines
	static WeaponNode &Arm(SkinnedCharacterNode &character, const char *type);

	void Hold(SkinnedCharacterNode &character, BodyCommand command, float seconds); // and let go
};
