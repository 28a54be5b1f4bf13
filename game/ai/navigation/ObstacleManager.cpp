/*
 * Owns the obstacle spaces in numbered slots, together with the joins that lead from each slot to
 * the others. Most questions go through GetSpace and are passed on to the space; a number without
 * a space gets a plain negative answer such as false, null or 0. Things that come and go are
 * remembered here and placed in the spaces at their height. Script words reach the manager through
 * HandleCommand, mostly to change what is drawn.
 */
#include "game/ai/navigation/ObstacleManager.h"

#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/script/Words.h"
#include "game/ai/navigation/ObstacleSpace.h"

#include <utility>

// Set by the constructor and null again after the destructor, so there can be only one manager at
// a time.
ObstacleManager *gObstacleManager = nullptr;

namespace
{
// 0 is off and 1 is on; any other number leaves the switch as it is.
void Switch(bool &on, uint32_t value)
{
	if (value <= 1)
		on = value;
}
} // namespace

ObstacleManager::ObstacleManager()
{
	gWalkingSpaceOwner = gObstacleManager = this;
	RegisterAs("obs");
}

ObstacleManager::~ObstacleManager()
{
	gWalkingSpaceOwner = gObstacleManager = nullptr;
}

void ObstacleManager::Cleanup()
{
	// Destroys the spaces and their nodes along with the joins, so pointers to nodes must not
	// outlive this call.
	m_aSlots = {};
	m_aLinkPoints.clear();
	m_aThings.clear();
	m_aPaths = {};
	m_nNextPathIndex = 0;
	// There is no path left to draw; the other drawing switches stay as they are.
	m_Draw.path = false;
}

OutlineTestCounts ObstacleManager::TakeTestCounts()
{
	// Reading also resets, so each call gives the tests since the one before.
	return std::exchange(gOutlineTests, {});
}

ObstacleSpace *ObstacleManager::GetSpace(int32_t id) const
{
	// NO_SPACE and numbers past the end give null, which the other methods rely on instead of
	// testing the range themselves.
	return id >= 0 && id < MAX_SPACES ? m_aSlots[id].space.get() : nullptr;
}

WalkingSpace *ObstacleManager::FindSpace(int32_t id)
{
	return GetSpace(id);
}

void ObstacleManager::ReleaseObstacleSpace(int32_t id)
{
	ObstacleSpace *space = GetSpace(id);
	// The last release destroys the space and clears the slot with its row of joins.
	if (space && --space->m_nReferences == 0)
		m_aSlots[id] = {};
}

float ObstacleManager::GetSpaceHeight(int32_t id) const
{
	return GetSpace(id) ? GetSpace(id)->GetFloorHeight() : 0;
}

void ObstacleManager::SetSpaceDisplacement(int32_t id, float displacement)
{
	if (ObstacleSpace *space = GetSpace(id))
		space->m_fDisplacement = displacement;
}

bool ObstacleManager::SpaceHasInvertedObstacle(int32_t id) const
{
	return GetSpace(id) && GetSpace(id)->HasInvertedObstacle();
}

uint16_t ObstacleManager::GetJoin(int32_t from, int32_t to) const
{
	// Joins are read in one direction, from the row of the first space. They count only while both
	// spaces exist.
	return GetSpace(from) && GetSpace(to) ? m_aSlots[from].joins[to] : 0;
}

bool ObstacleManager::SpaceReachableFromSpace(int32_t from, int32_t to, bool search)
{
	// Without a search, false can also mean that nobody has looked yet.
	if (from == to || (GetJoin(from, to) & (JOINED | REACHABLE)))
		return true;
	if (!search || !GetSpace(from))
		return false;

	// A breadth-first walk, which notes all that it gets to.
	std::vector<int32_t> reached = {from};
	std::array<bool, MAX_SPACES> known{};
	// The list grows while it is walked, so it has to be indexed; iterators would not survive
	// push_back.
	for (size_t i = 0; i < reached.size(); ++i)
		for (int32_t next = 0; next < MAX_SPACES; ++next)
			if (next != from && (GetJoin(reached[i], next) & JOINED) && !std::exchange(known[next], true))
			{
				reached.push_back(next);
				// Spaces found in the first round are joined directly and need no note. If 1 joins
				// 2 and 2 joins 3, a search from 1 marks only 3. The marks stay in the row, so
				// later questions need no walk.
				if (i > 0)
					m_aSlots[from].joins[next] |= REACHABLE;
			}
	return GetJoin(from, to) & REACHABLE;
}

bool ObstacleManager::SpaceAdjacentToSpace(int32_t a, int32_t b, bool notByLadder, bool notByDoor) const
{
	// JOINED must be set and none of the unwanted bits. A join by ladder passes when ladders are
	// allowed; with notByLadder the masked value has a second bit and differs from JOINED.
	const uint16_t unwanted = (notByLadder ? JOINED_BY_LADDER : 0) | (notByDoor ? JOINED_BY_DOOR : 0);
	return (GetJoin(a, b) & (JOINED | unwanted)) == JOINED;
}

bool ObstacleManager::SpaceAdjacentByLadder(int32_t a, int32_t b) const
{
	return GetJoin(a, b) & JOINED_BY_LADDER;
}

bool ObstacleManager::SegmentIntersectsAnyObstacle(KRVECTOR3 a, KRVECTOR3 b, KRVECTOR3 *hit, int32_t space) const
{
	// Without a space there is nothing to hit: the answer is false and hit is not written.
	return GetSpace(space) && GetSpace(space)->SegmentIntersectsAnyObstacle(a, b, hit);
}

bool ObstacleManager::RayIntersectsObstaclesInSpace(int32_t space, KRVECTOR3 start, KRVECTOR3 direction) const
{
	return GetSpace(space) && GetSpace(space)->RayIntersectsObstacles(start, direction);
}

AStarNode *ObstacleManager::GetNodeByIndicies(int32_t space, int32_t obstacle, uint32_t index, uint16_t kind) const
{
	return GetSpace(space) ? GetSpace(space)->GetNodeByIndicies(obstacle, index, kind) : nullptr;
}

int32_t ObstacleManager::GetAStarNodeIndex(const AStarNode &node) const
{
	return GetSpace(node.space) ? GetSpace(node.space)->GetAStarNodeIndex(node) : -1;
}

void ObstacleManager::AddThing(const Node &thing, Outline footprint)
{
	// Adding a thing again replaces its old footprint instead of leaving two.
	RemoveThing(thing);
	PlaceThing(m_aThings.emplace_back(Thing{&thing, std::move(footprint)}));
}

void ObstacleManager::RemoveThing(const Node &thing)
{
	// The spaces are asked only if the thing was known.
	if (std::erase_if(m_aThings, [&](const Thing &known) { return known.node == &thing; }))
		ForEachSpace([&](ObstacleSpace &space) { space.RemoveThing(thing); });
}

// It can stand in the gate between two scenes. The storeys above and below do not notice it.
void ObstacleManager::PlaceThing(const Thing &thing)
{
	constexpr float HALF_STOREY = 1.5f * UNITS_PER_METRE;
	ForEachSpace(
	    [&](ObstacleSpace &space)
	    {
		    // The first vertex stands for the height of the whole footprint, so there must be at
		    // least one. With floors at 0 and 3 metres, a thing at 0.2 goes to the lower one only,
		    // being 2.8 from the other.
		    if (std::abs(space.GetFloorHeight() - thing.footprint[0].z) < HALF_STOREY)
			    space.AddThing(*thing.node, thing.footprint);
	    });
}

void ObstacleManager::ToggleAtCamera(bool ObstacleSpace::*shown)
{
	// Does nothing without a camera, a scene or a space where the camera is.
	const KRSceneContainer *scene = gCamera ? gCamera->GetScene() : nullptr;
	if (ObstacleSpace *space = scene ? GetSpace(scene->GetObstacleSpaceID(gCamera->GetPos())) : nullptr)
		space->*shown = !(space->*shown);
}

int32_t ObstacleManager::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	// Words that stand twice are told apart by their number of arguments; the first of them
	// carries PASS_ON so that the second gets its turn.
	static constexpr Word<ObstacleManager> WORDS[] = {
	    {"merge", ANY, [](auto &manager, Arguments) { manager.MergeAllOverlappingObstacles(); }},
	    {"calc", ANY, [](auto &manager, Arguments) { manager.GenerateVisibilityGraph(); }},
	    {"addportal", Exactly(3),
	     [](auto &manager, Arguments in) { manager.AddAStarPortalNode(in.Vector(0), false, false); }},
	    {"near", Exactly(1), [](auto &manager, Arguments in) { manager.m_bNearestCornerOnly = in.Boolean(0); }},
	    {"edge", Exactly(1), [](auto &manager, Arguments in) { manager.m_Draw.edges = in.Boolean(0); }},
	    {"draw", Exactly(1, PASS_ON),
	     [](auto &manager, Arguments in)
	     {
		     if (in.Unsigned(0) > 2)
			     return;
		     // The two ways exclude each other: 1 is the plain one, 2 the see-through one, 0 turns
		     // both off.
		     manager.m_Draw.spaces = in.Unsigned(0) == 1;
		     manager.m_Draw.seeThrough = in.Unsigned(0) == 2;
	     }},
	    {"draw", Exactly(2),
	     [](auto &manager, Arguments in)
	     {
		     // Here the switches are independent: 2 and 1 leave the spaces as they are and turn
		     // the path on.
		     Switch(manager.m_Draw.spaces, in.Unsigned(0));
		     Switch(manager.m_Draw.path, in.Unsigned(1));
	     }},
	    {"visibility", Exactly(0, PASS_ON),
	     [](auto &manager, Arguments) { manager.ToggleAtCamera(&ObstacleSpace::m_bShowVisibility); }},
	    {"visibility", Exactly(1),
	     [](auto &manager, Arguments in)
	     { manager.ForEachSpace([&](ObstacleSpace &space) { Switch(space.m_bShowVisibility, in.Unsigned(0)); }); }},
	    {"wire", Exactly(1),
	     [](auto &manager, Arguments in)
	     {
		     // With 2 this changes nothing in any space, and only the one at the camera is toggled
		     // afterwards.
		     manager.ForEachSpace([&](ObstacleSpace &space) { Switch(space.m_bShowOutline, in.Unsigned(0)); });
		     if (in.Unsigned(0) == 2)
			     manager.ToggleAtCamera(&ObstacleSpace::m_bShowOutline);
	     }},
	};
	return RunWord(WORDS, *this, word, {arguments, count, result}).value_or(NOT_HANDLED);
}
