#include "tests/BattleScene.h"

#include "game/ai/places/DoorwayNode.h"
#include "game/tactics/squad/TacticColumn.h"
#include "game/tactics/squad/TacticTakeDown.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace
{
// The map "yard" with its own squad, short of the checkpoint that brings the bandits. Places are in metres.
class YardSquad : public SoldierScene
{
public:
	YardSquad() : SoldierScene(EMPTY)
	{
		Command("app.loadscene(yard)");
		while (!app.GetLocalPlayer() || app.GetMode() != eHALVECS_PLAY)
			app.MainLoop();
		delete FindHandler<Node>("checkpoint1");
		Run(1);
	}

	SkinnedCharacterNode &GetMan(int32_t slot) { return *app.GetLocalTeam().GetMember(slot); }
	template <class Test>
	bool AllMates(Test test)
	{
		return test(GetMan(1)) && test(GetMan(2)) && test(GetMan(3));
	}

	void LeadTo(KRVECTOR3 place)
	{
		SkinnedCharacterNode &player = GetMan(0);
		const auto isThere = [&]
		{
			const KRVECTOR3 way = Flat(place * UNITS_PER_METRE - player.GetPos());
			player.ExecuteCommand(COMMAND_YAW, Wrap180(GetYaw(player.GetLookDirection()) - GetYaw(way)) / 2);
			return Length(way) < 10;
		};
		player.ExecuteCommand(COMMAND_MOVE_FORWARD);
		EXPECT_TRUE(RunUntil(isThere, 20));
		player.ExecuteCommand(COMMAND_MOVE_FORWARD, RELEASED);
	}
};

TEST(TacticColumn, TheyMarchBehindTheLeaderInTwoFilesOrOne)
{
	YardSquad yard;
	yard.LeadTo({10.9f, 6, 0});
	yard.LeadTo({11, 16, 0});
	yard.Run(6);
	const auto besideLeader = [&](int32_t slot) { return yard.GetMan(slot).GetPos() - yard.GetMan(0).GetPos(); };
	EXPECT_TRUE(yard.AllMates([](auto &mate) { return mate.RunsTactic(TACTIC_COLUMN); }));
	EXPECT_TRUE(yard.AllMates([](auto &mate) { return mate.GetAnimState().IsCrouched(); }));
	for (const auto &[slot, place] : {std::pair(1, KRVECTOR3{-80, -37.5f}), {2, {-80, -112.5f}}, {3, {0, -75}}})
		EXPECT_LT(Length(Flat(besideLeader(slot) - place)), 30) << slot;

	yard.app.GetLocalTeam().OrderSingleColumn();
	yard.LeadTo({11, 19, 0});
	yard.Run(5);
	for (const int32_t slot : {1, 2, 3})
		EXPECT_LT(Length(Flat(besideLeader(slot) - KRVECTOR3{0, -62.5f * slot})), 30) << slot;
}

TEST(TacticTakeDown, TheyStackAndGoInByTurnsWithOrWithoutAGrenade)
{
	for (const bool withGrenade : {false, true})
	{
		YardSquad yard;
		Team &team = yard.app.GetLocalTeam();
		DoorwayNode &door = *FindHandler<DoorwayNode>("housedoor");
		KRSceneContainer *house = yard.GetLevel().GetScene("yard_house");
		SkinnedCharacterNode &tenant = yard.AddCharacter("farmer", "tenant", 30, {130, 620, 4}, 0, house);
		yard.LeadTo({10, 14, 0});
		team.OrderTakeDown(&door, withGrenade);
		const auto isStacked = [](auto &mate)
		{
			return mate.RunsTactic(TACTIC_TAKE_DOWN) &&
			       static_cast<const TacticTakeDown *>(mate.GetAI()->GetTactic())->IsStacked();
		};
		ASSERT_TRUE(yard.RunUntil([&] { return yard.AllMates(isStacked); }, 15));
		yard.Run(2);
		EXPECT_TRUE(door.IsShut());
		EXPECT_TRUE(team.GetTakeDownPointStacked());

		team.GetTakeDown().bGo = true;
		std::vector<const Node *> entered;
		const auto hasEntered = [&](auto &mate)
		{
			if (mate.GetScene() == house && !std::ranges::count(entered, &mate))
				entered.push_back(&mate);
			return true;
		};
		ASSERT_TRUE(yard.RunUntil([&] { return yard.AllMates(hasEntered) && entered.size() == 3; }, 20)) << withGrenade;
		EXPECT_EQ(tenant.GetHealth() < FULL_HEALTH, withGrenade);
		EXPECT_TRUE(yard.AllMates([](auto &mate) { return mate.GetHealth() == FULL_HEALTH; }));
		EXPECT_TRUE(yard.RunUntil([&] { return team.GetNumMembersInTactic(TACTIC_TAKE_DOWN) == 1; }, 15));
		EXPECT_TRUE(yard.AllMates([](auto &mate) { return mate.GetAI()->HasOrder(ORDER_FOLLOW); }));
	}
}
} // namespace
