#include "tests/playthrough/ScriptedPlayer.h"

#include "engine/foundation/Random.h"
#include "engine/scene/nodes/TriggerNode.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/places/DoorwayNode.h"
#include "game/flow/campaign/CheckpointNode.h"
#include "game/tactics/Tactic.h"
#include "tests/playthrough/Onlooker.h"

#include <algorithm>

namespace
{
constexpr float FOLLOWING_DISTANCE = 9; // metres: an open formation's width, and a step
constexpr float DOOR_HANDLE = 1.3f;

// Where the leader waits for his men. He opens the door on the way there, if there is one.
struct Halt
{
	KRVECTOR3 place;
	const char *door = nullptr;
	KRVECTOR3 beforeDoor;
};

struct Tour
{
	const char *map;
	std::vector<Halt> halts;
};

const Tour TOURS[] = {
    {"range",
     {{{12, 20, 0}},
      {{40, 9, 0}},
      {{49, 3.5f, 0}},
      {{70, 3.5f, 0}},
      {{75, 4, 0}},
      {{69, 19.5f, 0.1f}, "hutdoora", {68, 14.8f, 0}},
      {{57, 21, 0.1f}, "hutdoorb", {57, 14.8f, 0}},
      {{43, 21, 0}}}},
    {"village",
     {{{13.5f, 33, 0}}, // by the alley
      {{14.7f, 26, 0}},
      {{25.2f, 20, 0}},
      {{40.5f, 17.5f, 0}},
      {{40.5f, 9.4f, 0}},
      {{47, 27.5f, 0.1f}, "bakerydoor", {45.6f, 22.3f, 0}},
      {{66.8f, 30, 0}},
      {{86, 8, 0.1f}, "inndoor", {82.6f, 13.2f, 0}},
      {{78, 3, 0.1f}, "parlourdoor", {83.8f, 6.3f, 0.1f}},
      {{66, 12, 0}, "innsidedoor", {77.5f, 6.8f, 0.1f}}}},
    {"mill",
     {{{12.4f, 4, 0}},
      {{19.6f, 33, 0.1f}},
      {{40, 17.5f, 0}},
      {{7.5f, 14.6f, 0}},
      {{50, 34, 0}},
      {{60, 23.4f, 0.1f}, "milldoor", {54.9f, 24.6f, 0}},
      {{70, 14, 0}, "millbackdoor", {65.2f, 21.4f, 0.1f}}}},
    {"pass",
     {{{20, 9, 0}},
      {{57, 18, 0}},
      {{97, 1.4f, 0}},
      {{131, 22.5f, 0.1f}},
      {{158, 25, 0.1f}, "hospicedoor", {161.5f, 20.8f, 0}},
      {{172, 27, 0}},
      {{171, 6.5f, 0.1f}, "sheddoor", {164.6f, 6.6f, 0}}}},
};

// Nobody else is there or will come, no door is locked, and nothing ends the map.
void EmptyTheMap()
{
	for (Node *node : ScriptedPlayer::GetNodes())
	{
		const SkinnedCharacterNode *person = SkinnedCharacterNode::From(node);
		if ((person && !person->IsInPlayerTeam()) || dynamic_cast<TriggerNode *>(node) ||
		    dynamic_cast<CheckpointNode *>(node))
			node->MarkForDeletion();
		else if (auto *door = dynamic_cast<DoorwayNode *>(node))
			door->SetLocked(false);
	}
}

std::string FindStragglers()
{
	std::string found;
	for (const SkinnedCharacterNode *mate : gSides->GetLocalTeam().GetMembers())
		if (const KRVECTOR3 feet = ScriptedPlayer::Feet(*mate);
		    ScriptedPlayer::GetDistanceTo(feet) > FOLLOWING_DISTANCE)
			found += std::to_string(mate->GetTeamMember()) + " at " + std::to_string(feet.x) + " " +
			         std::to_string(feet.y) + " in " + mate->GetAI()->GetTactic()->GetString() + "\n";
	return found;
}

// His gait and his waiting differ from seed to seed.
void Lead(ScriptedPlayer &he, const Halt &halt)
{
	SCOPED_TRACE(testing::Message() << "to " << halt.place.x << " " << halt.place.y);
	if (halt.door)
	{
		ASSERT_TRUE(he.Advance(halt.beforeDoor));
		he.Pause(RandomBetween(0, 2));
		const KRVECTOR3 door = FindHandler<DoorwayNode>(halt.door)->GetTakeDownPos() / UNITS_PER_METRE;
		ASSERT_TRUE(he.Open(halt.door, {door.x, door.y, DOOR_HANDLE}));
	}
	he.Hold(Control::Sprint, RandomShare() < 0.5f);
	ASSERT_TRUE(he.Advance(halt.place)) << he.Feet().x << " " << he.Feet().y;
	he.LetGo();
	he.Pause(RandomBetween(0, 2));
	EXPECT_TRUE(he.Until([] { return FindStragglers().empty(); }, 15)) << FindStragglers();
}
} // namespace

// FOLLOWING_SEEDS=20 in the environment walks each tour that often.
TEST_F(GameTest, TheSquadFollowsThroughStreetsAndDoorsSlowly)
{
	for (const Tour &tour : TOURS)
		for (uint32_t seed = 1; seed <= GetSetting("FOLLOWING_SEEDS", 2); ++seed)
		{
			SCOPED_TRACE(testing::Message() << tour.map << ", seed " << seed);
			ScriptedPlayer he;
			ASSERT_TRUE(he.Enter(tour.map, seed));
			EmptyTheMap();
			for (const Halt &halt : tour.halts)
				ASSERT_NO_FATAL_FAILURE(Lead(he, halt));
		}
}

TEST_F(GameTest, TheSquadFollowsUpALadderAndDownAgainSlowly)
{
	for (uint32_t seed = 1; seed <= GetSetting("FOLLOWING_SEEDS", 1); ++seed)
	{
		SCOPED_TRACE(seed);
		ScriptedPlayer he;
		ASSERT_TRUE(he.Enter("range", seed));
		EmptyTheMap();
		ASSERT_TRUE(he.WalkTo(12, 5) && he.WalkTo(12.5f, 13) && he.WalkTo(10.1f, 23.2f));
		ASSERT_TRUE(he.Climb({9.5f, 23.2f, 1.5f}, Control::Forward) && he.WalkTo(7.2f, 23.2f));
		he.Pause(RandomBetween(15, 25));
		ASSERT_TRUE(he.WalkTo(9.25f, 23.2f) && he.Climb({9.9f, 23.2f, 5.5f}, Control::Backward));
		Lead(he, {{25, 10, 0}});
		gSides->GetLocalTeam().GetMember(1)->SetPos(KRVECTOR3{9.32f, 22.8f, 0.9f} *
		                                            UNITS_PER_METRE); // behind the ladder
		Lead(he, {{25, 8, 0}});
	}
}
