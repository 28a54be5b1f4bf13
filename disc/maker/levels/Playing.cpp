/*
 * Looks for what would spoil a level in play: names and slots taken twice, a chain of checkpoints
 * that breaks off, and groups or refuges that are missing. CheckPlay first goes through the
 * spawners, whether or not there is a player, and then asks for him. With a player it follows the
 * checkpoints and judges the triggers by the number reached; without one it makes sure that the
 * map was not meant to be played. The nodes must already stand as handlers, for they are found by
 * name.
 */
#include "disc/maker/levels/Playing.h"

#include "disc/maker/levels/Reading.h"
#include "engine/script/Commander.h"
#include "game/ai/places/InfoPointManager.h"
#include "game/ai/squads/Spawner.h"
#include "game/ai/squads/Team.h"
#include "game/flow/campaign/CheckpointNode.h"

#include <algorithm>
#include <set>

namespace levels
{
namespace
{
// They are played from the first on, up to one that is final. Returns how many that are.
uint32_t CheckCheckpoints(Level &level, int32_t line)
{
	for (uint32_t number = 1;; ++number)
	{
		const std::string name = "checkpoint" + std::to_string(number);
		const auto *checkpoint = FindHandler<CheckpointNode>(name.c_str());
		if (!checkpoint)
		{
			level.Blame(line, number == 1 ? "the map needs a \"checkpoint1\""
			                              : "the map does not end here, for want of \"final=1\" or a " + Quoted(name));
			return number - 1;
		}
		if (checkpoint->IsFinal())
			return number;
		// A gap is blamed on the last checkpoint found, or on the player when there is none. With
		// 1 and 2 present and neither final, the blame falls on the line of "checkpoint2" and 2 is
		// returned. The handler is taken to come from a node line of the same name.
		line = std::ranges::find(level.nodes, name, &NodeLine::name)->line;
	}
}

// Without a checkpoint a man is there from the start.
bool MeetInPlay(const Spawner &one, const Spawner &other)
{
	// Men who come with different checkpoints are taken not to meet: 1 and 2 may share a slot, 0
	// and 2 may not.
	return one.GetCheckpoint() == other.GetCheckpoint() || one.GetCheckpoint() == 0 || other.GetCheckpoint() == 0;
}

// The game would put the second man into another slot.
void CheckSlot(Level &level, int32_t line, const Spawner &spawner, const std::vector<const Spawner *> &others)
{
	const SpawnSettings &spawn = spawner.m_Spawn;
	// The others come from lines above, so the blame falls on the later of the two.
	for (const Spawner *other : others)
		if (spawn.nTeam != NO_TEAM && spawn.nTeam == other->m_Spawn.nTeam && spawn.nSlot == other->m_Spawn.nSlot &&
		    MeetInPlay(spawner, *other))
			level.Blame(line, "slot " + std::to_string(spawn.nSlot) + " of team " + std::to_string(spawn.nTeam) +
			                      " is taken by " + Quoted(other->GetName()));
}

// Of a checkpoint that waits for enemies
void CheckGroup(Level &level, int32_t line, const CheckpointNode &checkpoint)
{
	// Group 0 means that the checkpoint waits for nobody.
	const uint32_t group = checkpoint.GetAwaitedGroup();
	const auto isOfGroup = [group](const NodeLine &node)
	{
		const auto *spawner = FindHandler<Spawner>(node.name);
		return spawner && spawner->GetCheckpoint() == group;
	};
	if (group != 0 && std::ranges::none_of(level.nodes, isOfGroup))
		level.Blame(line, Quoted(checkpoint.GetName()) +
		                      " waits for enemies, and no spawner has \"checkpoint=" + std::to_string(group) + '"');
}

// A level without a player has nothing to play, or his spawner has been forgotten.
void CheckIsToLookAt(Level &level)
{
	for (const NodeLine &node : level.nodes)
		if (node.className == "checkpoint" || (node.className == "spawner" && node.Says("team", "0")))
			level.Blame(node.line, "the map lacks the player's spawner, with \"team=0 slot=0\"");
}

void CheckRefuges(Level &level, int32_t line)
{
	for (const auto &[flag, name] : {std::pair(INFO_RETREAT, "retreat"), std::pair(INFO_REFUGE, "refuge")})
		if (std::ranges::none_of(level.ways.infos, [flag](const Spot &spot) { return spot.flags & flag; }))
			level.Blame(line, "the map needs an \"info\" point for " + Quoted(name));
}
} // namespace

void CheckPlay(Level &level)
{
	std::vector<const Spawner *> men;
	std::set<std::string> names;
	for (const NodeLine &node : level.nodes)
	{
		const auto *spawner = FindHandler<Spawner>(node.name.c_str());
		if (!spawner)
			continue;
		const SpawnSettings &spawn = spawner->m_Spawn;
		if (!spawn.sName.empty())
			CheckAddress(level, node.line, spawn.sName);
		// The set knows the names that earlier spawners gave, the commander those of handlers that
		// stand already.
		if (!spawn.sName.empty() &&
		    (!names.insert(spawn.sName).second || gCommander->FindCommandHandler(spawn.sName.c_str())))
			level.Blame(node.line, "the name " + Quoted(spawn.sName) + " is taken");
		if (spawn.nKind != SPAWN_CHARACTER)
			continue;
		// Names are checked for whatever is spawned, slots for characters alone. A man joins the
		// list after his check, or he would be found in his own slot.
		CheckSlot(level, node.line, *spawner, men);
		men.push_back(spawner);
	}
	const NodeLine *player = level.FindPlayer();
	if (!player)
		return CheckIsToLookAt(level);

	const uint32_t last = CheckCheckpoints(level, player->line);
	// If the chain ends at 2, a trigger for 3 is out of reach. A node blamed for that is not asked
	// about its group as well.
	for (const NodeLine &node : level.nodes)
		if (const auto *trigger = FindHandler<TriggerNode>(node.name.c_str());
		    trigger && trigger->m_Settings.dwCheckpoint > last)
			level.Blame(node.line, "no player gets to checkpoint " + std::to_string(trigger->m_Settings.dwCheckpoint));
		else if (const auto *checkpoint = FindHandler<CheckpointNode>(node.name))
			CheckGroup(level, node.line, *checkpoint);
	CheckRefuges(level, player->line);
}

} // namespace levels
