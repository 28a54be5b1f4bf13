#pragma once

#include "game/ai/HalvecsAI.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/ai/places/InfoPointManager.h"
#include "game/tactics/Tactic.h"
#include "tests/SoldierScene.h"

// A SoldierScene on whose field brains can find their way: it is walled in, and they know the blocks that stand on it.
//
//     BattleScene scene({BattleScene::Box{{-60, 200, 0}, {60, 220, 44}}});
//     scene.AddCover({0, 240, 0}, -90, COVER_POP_UP);
//     SkinnedCharacterNode &enemy = scene.AddFighter("enemy", {0, 600, 0}, -90, TACTIC_DEFENSIVE);
class BattleScene : public SoldierScene
{
public:
	static constexpr float EDGE = 2000; // of the ground, from its middle

	struct Box
	{
		KRVECTOR3 lowest, highest;
	};
	explicit BattleScene(const std::vector<Box> &blocks = {}, uint32_t seed = 1);

	// Headings are degrees from +X towards +Y.
	CoverPoint &AddCover(KRVECTOR3 place, float heading, uint32_t flags); // against threats of any height
	void AddInfoPoint(KRVECTOR3 place, uint32_t type, float radius = 0);

	// Armed, and with a brain. A mate follows the player, who must be there.
	SkinnedCharacterNode &AddFighter(const char *name, KRVECTOR3 feet, float heading, uint32_t tactic,
	                                 int32_t team = ENEMY_TEAM);
	SkinnedCharacterNode &AddMate(const char *name, KRVECTOR3 feet, float heading = 0);
	static HalvecsAI &AddBrain(SkinnedCharacterNode &character, uint32_t tactic);
	static void GiveGrenades(SkinnedCharacterNode &character); // two of each kind
	static void SetNerve(SkinnedCharacterNode &character, float morale, float discipline); // whatever happens

	bool RunUntilTactic(const SkinnedCharacterNode &character, uint32_t tactic, float seconds);
};

float GetGroundDistance(const Node &node, KRVECTOR3 place);
