/*
 * Builds a battlefield on which AI characters can find their way and fight. The constructor raises
 * the walls, hands the same blocks, widened, to the obstacle manager for its path graph, then
 * switches the AI on. Cover, info points and fighters are added to that scene afterwards, and a
 * test runs it until a brain has chosen the tactic it waits for.
 */
#include "tests/BattleScene.h"

#include "engine/foundation/Random.h"
#include "game/ai/AIManager.h"
#include "game/ai/squads/Loadout.h"
#include "game/weapons/WeaponNode.h"
#include "tests/EditorScene.h"

BattleScene::BattleScene(const std::vector<Box> &blocks, uint32_t seed)
{
	// An obstacle reaches 18 further than its wall on each side, so that paths keep clear of it: a
	// block from x = -60 to 60 is an obstacle from -78 to 78.
	constexpr KRVECTOR3 ELBOW_ROOM{18, 18, 0};
	// The field's edge must stay first in the list, because AddSpace takes the first outline as
	// the boundary.
	std::vector<Outline> outlines = {Around({-EDGE, -EDGE}, {EDGE, EDGE})};
	for (const Box &block : blocks)
	{
		AddWall(block.lowest, block.highest);
		outlines.push_back(Block(Flat(block.lowest) - ELBOW_ROOM, Flat(block.highest) + ELBOW_ROOM));
	}
	gEditor = true;
	EditorScene::AddSpace(outlines);
	gObstacleManager->PrepareGraph();
	gEditor = false;
	gAIManager->SetActive(true);
	// Seeded last, so that numbers drawn while the field is built cannot shift the sequence that
	// the fight gets.
	KRSeedRand(seed);
}

CoverPoint &BattleScene::AddCover(KRVECTOR3 place, float heading, uint32_t flags)
{
	// The first index without a point is where the new one is expected: with points at 0, 1 and 2
	// it is 3. The caller gets the manager's point, not the local one.
	int32_t index = 0;
	while (gCoverPointManager->GetCoverPoint(index))
		++index;
	CoverPoint point;
	point.scene = &GetScene();
	point.position = place;
	point.direction = YawDirection(heading);
	point.flags = flags | COVER_FROM_ANY_HEIGHT;
	gCoverPointManager->AddCoverPoint(point);
	return *gCoverPointManager->GetCoverPoint(index);
}

void BattleScene::AddInfoPoint(KRVECTOR3 place, uint32_t type, float radius)
{
	InfoPoint point;
	point.scene = &GetScene();
	point.position = place;
	point.type = type;
	point.radius = radius;
	gInfoPointManager->AddInfoPoint(point);
}

SkinnedCharacterNode &BattleScene::AddFighter(const char *name, KRVECTOR3 feet, float heading, uint32_t tactic,
                                              int32_t team)
{
	// The side of the team, not its number, decides both the model and the rifle.
	const bool enemy = gSides->GetTeamByID(team)->IsOn(SIDE_ENEMY);
	SkinnedCharacterNode &fighter = AddCharacter(enemy ? "rifleman" : "marlow_0", name, team, feet, heading);
	gAIManager->CreateAIForCharacter(fighter);
	Arm(fighter, enemy ? "rifle_ak74" : "rifle_m16").SetAIHeld(true);
	fighter.GetArms().LoadStartingAmmoClips(0, 8, 0, 0, 0, false);
	AddBrain(fighter, tactic);
	return fighter;
}

SkinnedCharacterNode &BattleScene::AddMate(const char *name, KRVECTOR3 feet, float heading)
{
	SkinnedCharacterNode &mate = AddFighter(name, feet, heading, TACTIC_CLOSED_FORMATION, PLAYER_TEAM);
	mate.GetAI()->ChangeOrders(0, ORDER_FOLLOW);
	mate.GetTeam()->SetTeamFormationTactic(TACTIC_CLOSED_FORMATION);
	return mate;
}

HalvecsAI &BattleScene::AddBrain(SkinnedCharacterNode &character, uint32_t tactic)
{
	HalvecsAI &brain = *gAIManager->CreateAIForCharacter(character);
	brain.GetMoraleTrait().m_fPermanentModifier = 0.7f; // as a spawner has it from an ordinary soldier's profile
	brain.GetDisciplineTrait().m_fPermanentModifier = 0.65f;
	brain.ForceTactic(tactic);
	return brain;
}

void BattleScene::GiveGrenades(SkinnedCharacterNode &character)
{
	character.GetArms().SetFragGrenade(&MakeWeapon(character, FRAG_GRENADE_TYPE));
	character.GetArms().SetSmokeGrenade(&MakeWeapon(character, SMOKE_GRENADE_TYPE));
	character.GetArms().LoadStartingAmmoClips(0, 0, 0, 2, 2, true);
}

void BattleScene::SetNerve(SkinnedCharacterNode &character, float morale, float discipline)
{
	const auto pin = [](PsycheModelTrait &trait, float value)
	{
		// Equal limits leave the trait no room to move in; the update with no time passing applies
		// them at once.
		trait.m_fMinimum = trait.m_fMaximum = value;
		trait.Update(0);
	};
	pin(character.GetAI()->GetMoraleTrait(), morale);
	pin(character.GetAI()->GetDisciplineTrait(), discipline);
}

bool BattleScene::RunUntilTactic(const SkinnedCharacterNode &character, uint32_t tactic, float seconds)
{
	// The tactic is read anew at each check, and the character must have a brain by then.
	return RunUntil([&] { return character.GetAI()->GetTacticType() == tactic; }, seconds);
}

float GetGroundDistance(const Node &node, KRVECTOR3 place)
{
	return Length(Flat(node.GetPos() - place));
}
