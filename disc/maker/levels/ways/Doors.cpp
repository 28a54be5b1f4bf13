/*
 * Turns the doors of a level into doorway nodes, and later gives each doorway its links in the
 * graph and its take-down points. HangDoor works on the description alone and appends a NodeLine.
 * ConnectDoors needs the live DoorwayNodes, which it finds by name, and a Survey to ask for
 * ground. Written points go in first, and a side that still has none gets found ones: a stack
 * outside the door and go-to points beyond it, both in full or not at all.
 */
#include "disc/maker/levels/ways/Doors.h"

#include "disc/maker/levels/ways/Ground.h"
#include "disc/maker/levels/ways/Survey.h"
#include "engine/foundation/KRMath.h"
#include "game/ai/navigation/ObstacleSpace.h"
#include "game/ai/places/DoorwayNode.h"

#include <algorithm>
#include <iterator>

namespace levels
{
namespace
{
constexpr float LEAF_WIDTH = 1.2f, LEAF_HEIGHT = 2.1f; // of the door's mesh, in metres
constexpr float OPEN_DEGREES = 90;
constexpr float LARGEST = 720, SMALLEST = 8; // the limits of its size, which a doorway stores

constexpr float THICKEST_WALL = 60;
// Also how far inside the sill the go-to points fan out from, and the least distance they must lie
// from there.
constexpr float MAN_SPACING = 36;
constexpr float DEEPEST_POINT = 140; // of a go-to point, from just inside the door
constexpr float STRIDE = 4;          // by which room is felt for

using Places = std::vector<KRVECTOR3>;

// The fields of a chunk, as a node's line would give them
template <class First, class... Others>
std::string ListValues(First first, Others... others)
{
	// Whole numbers and bools come out plain, floats with six decimals: (90.0f, true) gives
	// "90.000000,1".
	return (std::to_string(first) + ... + ("," + std::to_string(others)));
}

bool HasRoom(const Survey &survey, const Places &places)
{
	// Compares each pair once. An empty list passes, so callers that need places must check the
	// count themselves.
	for (size_t i = 0; i < places.size(); ++i)
		for (size_t other = 0; other < i; ++other)
			if (Distance(places[i], places[other]) < 2 * CLEARANCE)
				return false;
	return std::ranges::all_of(places, [&](KRVECTOR3 place) { return survey.FindGround(place); });
}

// In a row along the wall, rather on the side of the handle; where there is no wall to line, straight back from it.
Places FindStack(const Survey &survey, const DoorwayNode &doorway, KRVECTOR3 outwards)
{
	// HangDoor sets the node at the hinge, so this vector spans from the sill's take-down position
	// to the hinge's post, and its opposite points to the handle's.
	const KRVECTOR3 sill = doorway.GetTakeDownPos(), toHinge = doorway.GetPos() - sill;
	// The order is the preference: along the wall on the handle's side, along it on the hinge's,
	// then straight back on either. For each, the row moves away from the wall in steps of STRIDE
	// until all four men have room.
	for (const bool alongWall : {true, false})
		for (const KRVECTOR3 toPost : {-toHinge, toHinge})
			for (float out = CLEARANCE + STRIDE; out < THICKEST_WALL; out += STRIDE)
			{
				// The first man stands CLEARANCE to the side of the post, out of the opening.
				const KRVECTOR3 first = sill + outwards * out + toPost + Normalized(toPost) * CLEARANCE;
				const KRVECTOR3 step = (alongWall ? Normalized(toPost) : outwards) * MAN_SPACING;
				const Places stack = {first, first + step, first + step * 2, first + step * 3};
				if (HasRoom(survey, stack))
					return stack;
			}
	return {};
}

// The first two men clear the near corners, the others fan out between them.
Places FindGoToPoints(const Survey &survey, const DoorwayNode &doorway, KRVECTOR3 inwards)
{
	const KRVECTOR3 entry = doorway.GetTakeDownPos() + inwards * MAN_SPACING, aside = doorway.GetFacingVector();
	const ObstacleSpace *room = survey.FindGround(entry);
	if (!room)
		return {};
	Places places;
	// Degrees from straight ahead, to either side in turn. The later ones are spares for
	// directions in which there is no room.
	for (const float degrees : {80, -80, 35, -35, 60, -60, 15, -15, 0})
	{
		const KRVECTOR3 direction = inwards * std::cos(Radians(degrees)) + aside * std::sin(Radians(degrees));
		float reach = DEEPEST_POINT;
		// Shortens the way until it is free for one STRIDE more than the man walks: with an
		// obstacle 98 away, 140 comes down to 92.
		while (reach > 0 && room->SegmentIntersectsAnyObstacle(entry, entry + direction * (reach + STRIDE)))
			reach -= STRIDE;
		places.push_back(entry + direction * reach);
		// The point is added before the test, so that HasRoom also measures it against those
		// already kept, and is taken out again if it fails.
		if (reach < MAN_SPACING || !HasRoom(survey, places))
			places.pop_back();
		if (places.size() == DoorwayNode::POINTS_PER_SIDE)
			return places;
	}
	// Too few points count as none.
	return {};
}

KRVECTOR3 GetOutwards(const DoorwayNode &doorway, int32_t side)
{
	// Side 1 lies along the take-down facing vector, side 0 against it. Negated, this leads
	// through the door into the room beyond.
	return doorway.GetTakeDownFacingVector() * (side ? 1 : -1);
}

// Those in the room look to its depth.
void AddTakeDownPoints(const Survey &survey, DoorwayNode &doorway, const Places &places)
{
	// The first place decides the side for all, so the list must begin with a man of the stack and
	// not be empty.
	const int32_t side = doorway.GetCurrentSide(places[0]);
	// A point far beyond the door, 280 from the sill. Both the men outside and those inside look
	// towards it, and Flat keeps their look level.
	const KRVECTOR3 depth = doorway.GetTakeDownPos() - GetOutwards(doorway, side) * (2 * DEEPEST_POINT);
	for (const KRVECTOR3 &place : places)
		doorway.AddTakeDownPoint(side, survey.Locate(place), Normalized(Flat(depth - place)));
}

void AddWrittenPoints(const Survey &survey, const TakeDown &takeDown)
{
	DoorwayNode *doorway = FindHandler<DoorwayNode>(takeDown.door.c_str());
	if (!doorway)
		return survey.level.Blame(takeDown.line, "there is no door " + Quoted(takeDown.door));
	Places places;
	for (const KRVECTOR3 &place : takeDown.places)
		places.push_back(survey.Settle(place, takeDown.line, "the take-down point").position);
	// Asked before anything is added: a second line for the same side is blamed and its places are
	// left out.
	if (doorway->GetCurrentTakeDownPoint(doorway->GetCurrentSide(places[0])) != 0)
		return survey.level.Blame(takeDown.line, "that side of " + Quoted(takeDown.door) + " has its places already");
	AddTakeDownPoints(survey, *doorway, places);
}

void AddFoundPoints(const Survey &survey, DoorwayNode &doorway, int32_t side)
{
	Places places = FindStack(survey, doorway, GetOutwards(doorway, side));
	std::ranges::copy(FindGoToPoints(survey, doorway, -GetOutwards(doorway, side)), std::back_inserter(places));
	// If either the stack or the go-to points came back empty, the sum falls short and the side
	// gets nothing.
	if (places.size() == 2 * DoorwayNode::POINTS_PER_SIDE)
		AddTakeDownPoints(survey, doorway, places);
}
} // namespace

void HangDoor(Level &level, const Door &door)
{
	// In metres. The door's place may be a little off its hole, but the hole may differ from the
	// leaf by hardly more than a centimetre.
	constexpr float NEAR = 0.3f, FIT = 0.011f;
	// Axis 2 is a hatch, which takes no door. The first hole that fits wins.
	const auto hole = std::ranges::find_if(level.holes, [&](const Hole &each)
	                                       { return each.axis != 2 && each.box.Contains(door.place, NEAR); });
	if (hole == level.holes.end())
		return level.Blame(door.line, "there is no hole in a wall for the door " + Quoted(door.name));
	// The width runs along the other horizontal axis: 1 for a hole of axis 0, and 0 for one of
	// axis 1.
	const float width = Dot(hole->box.size, GetAxis(1 - hole->axis)), height = hole->box.size.z;
	// A bare doorway has no leaf to fit, so its hole may have other sizes.
	if (!door.bare && (std::abs(width - LEAF_WIDTH) > FIT || std::abs(height - LEAF_HEIGHT) > FIT))
		return level.Blame(door.line, "a door fits a hole that is 1.2 wide and 2.1 high");

	// It belongs to the outer scene, and so is lit by the sun.
	const int outer = level.scenes[hole->scenes[1]].open;
	const KRVECTOR3 inwards = GetAxis(hole->axis) * (outer ? -1 : 1);
	// To the left of one who goes in, unless the door says right.
	const KRVECTOR3 toHinge = Cross(WORLD_UP, inwards) * (door.hingeOnTheRight ? -1 : 1);
	NodeLine &node = level.nodes.emplace_back();
	node.scene = hole->scenes[outer];
	node.line = door.line;
	node.className = "doorway";
	node.name = door.name;
	// At floor height by the hinge: for a hole of 1.2 by 2.1 that is 0.6 to the side of its middle
	// and 1.05 down.
	node.position = hole->box.GetMiddle() + toHinge * (width / 2) - WORLD_UP * (height / 2);
	node.yaw = GetYaw(toHinge) - 90;
	// A closed door with a leaf and its hinge on the left has "90.000000,1,1,0" for "door".
	node.settings = {{"size", ListValues(width * UNITS_PER_METRE, height * UNITS_PER_METRE, 0, LARGEST, LARGEST, 0,
	                                     SMALLEST, SMALLEST, 0)},
	                 {"door", ListValues(OPEN_DEGREES, !door.bare, !door.open, door.hingeOnTheRight)},
	                 {"locked", ListValues(door.locked)}};
}

void ConnectDoors(const Survey &survey)
{
	// Must come before the search below, which fills only the sides that are still empty.
	for (const TakeDown &takeDown : survey.level.ways.takeDowns)
		AddWrittenPoints(survey, takeDown);
	// Goes through all nodes, not just those from HangDoor, so a doorway written as a node is
	// connected too.
	for (const NodeLine &node : survey.level.nodes)
		if (DoorwayNode *doorway = FindHandler<DoorwayNode>(node.name.c_str()))
		{
			// The blame does not end the work: the sides of this door are still looked at, and so
			// are the doors after it.
			if (!doorway->InitializeAStarNodes())
				survey.level.Blame(node.line,
				                   "the door " + Quoted(node.name) + " has no walkable ground on both sides");
			for (const int32_t side : {0, 1})
				if (doorway->GetCurrentTakeDownPoint(side) == 0)
					AddFoundPoints(survey, *doorway, side);
		}
}

} // namespace levels
