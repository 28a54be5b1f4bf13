/*
 * Makes the parts of a level that has been read agree with each other, and blames the line of what
 * cannot. FitTogether checks the rooms first and stops at a mistake there. Then it trims each hole
 * to the wall it pierces, since the checks of lamps, nodes and props let a thing stand inside a
 * hole. Props are moved last, so that the checks see their heights as described, before the land's
 * are added. The steps share nothing but the level and one set of names.
 */
#include "disc/maker/levels/Reading.h"

#include "disc/maker/levels/Land.h"
#include "engine/foundation/KRMath.h"

#include <algorithm>
#include <cctype>
#include <set>

namespace levels
{
namespace
{
constexpr float FITTING_TOUCH = 0.001f, THINNEST_WALL = 0.02f;

// A face that a hole passes through, and the scene that lies before it
struct Crossing
{
	float at;
	int scene;
	bool looksUp; // along the axis
};

// Lists the faces square to the axis that the hole's whole cross-section passes through. A room is
// hollow and a solid is full, so a room's low face looks up the axis, and a solid's high face
// does.
std::vector<Crossing> FindCrossings(const Level &level, const Hole &hole, int axis)
{
	const KRVECTOR3 along = GetAxis(axis);
	const auto onPlane = [&](KRVECTOR3 point, float at) { return point + along * (at - Dot(point, along)); };
	std::vector<Crossing> crossings;
	const auto meet = [&](const Box &box, int scene, bool high, bool looksUp)
	{
		const float at = Dot(high ? box.GetHigh() : box.low, along);
		// The first test asks whether the face's plane cuts the hole, the other two whether both
		// ends of the hole lie on the face. Turned boxes have no face square to an axis and are
		// passed over.
		if (box.yaw == 0 && hole.box.Contains(onPlane(hole.box.low, at), FITTING_TOUCH) &&
		    box.Contains(onPlane(hole.box.low, at), FITTING_TOUCH) &&
		    box.Contains(onPlane(hole.box.GetHigh(), at), FITTING_TOUCH))
			crossings.push_back({at, scene, looksUp});
	};
	for (bool high : {false, true})
	{
		// An open room has no walls to pierce, so only its ground counts, as for a cellar hatch.
		for (const Room &room : level.rooms)
			if (!level.scenes[room.scene].open || (axis == 2 && !high))
				meet(room.box, room.scene, high, !high);
		for (const Solid &solid : level.solids)
			if (solid.IsBox())
				meet(solid.box, solid.scene, high, high);
	}
	return crossings;
}

// Reads hole.axis, so FitHole sets that first. A hole in a floor never counts, nor does one whose
// lower edge is more than a step from the floor of each room it joins.
bool ReachesFloor(const Level &level, const Hole &hole)
{
	const auto isBefore = [&](const Room &room)
	{
		const bool joined = room.scene == hole.scenes[0] || room.scene == hole.scenes[1];
		return joined && std::abs(room.box.low.z - hole.box.low.z) <= STEP_METRES;
	};
	return hole.axis != 2 && hole.box.size.z >= HEADROOM_METRES && std::ranges::any_of(level.rooms, isBefore);
}

// Finds the wall or floor between the hole's two scenes, and trims the hole to its thickness.
void FitHole(Level &level, Hole &hole)
{
	for (int axis = 0; axis < 3; ++axis)
	{
		const std::vector<Crossing> crossings = FindCrossings(level, hole, axis);
		for (const Crossing &low : crossings)
		{
			for (const Crossing &high : crossings)
			{
				const int scenes[] = {low.scene, high.scene};
				// Matter lies between a low face that looks down the axis and a high one that
				// looks up. With one room ending at x = 4 and the next beginning at 4.3, a hole
				// from 3.9 to 4.4 is trimmed to 4 to 4.3. The scenes may be named in either order.
				if (low.looksUp || !high.looksUp || high.at < low.at + THINNEST_WALL ||
				    !std::ranges::is_permutation(scenes, hole.scenes))
					continue;
				const KRVECTOR3 along = GetAxis(axis);
				hole.box.low += along * (low.at - Dot(hole.box.low, along));
				hole.box.size += along * (high.at - low.at - Dot(hole.box.size, along));
				hole.axis = axis;
				// From here on scenes[0] is the one on the low side of the axis.
				std::ranges::copy(scenes, hole.scenes);
				hole.reachesFloor = ReachesFloor(level, hole);
				return;
			}
		}
	}
	level.Blame(hole.line, "the hole does not lead through one straight wall or floor between " +
	                           Quoted(level.scenes[hole.scenes[0]].name) + " and " +
	                           Quoted(level.scenes[hole.scenes[1]].name));
}

// Boxes that merely touch have a common extent of 0 and count as meeting, for no wall is left
// between them.
bool Meet(const Box &a, const Box &b)
{
	const KRVECTOR3 common = Min(a.GetHigh(), b.GetHigh()) - Max(a.low, b.low);
	return std::min({common.x, common.y, common.z}) > -FITTING_TOUCH;
}

// From outside a room is not seen, so something must stand around it.
bool IsHoused(const Level &level, const Room &room, const Room &open)
{
	const KRVECTOR3 high = room.box.GetHigh();
	if (high.z < open.box.low.z)
		return true;
	// Only what rises above the ground needs a house around it, so a cellar may reach below. The
	// lift by twice the tolerance keeps the corner inside a house that stands exactly on the
	// ground.
	const KRVECTOR3 low = {room.box.low.x, room.box.low.y,
	                       std::max(room.box.low.z, open.box.low.z) + 2 * FITTING_TOUCH};
	return std::ranges::any_of(level.solids,
	                           [&](const Solid &solid)
	                           {
		                           return solid.scene == open.scene && solid.box.yaw == 0 &&
		                                  solid.box.Contains(low, -FITTING_TOUCH) &&
		                                  solid.box.Contains(high, -FITTING_TOUCH);
	                           });
}

void CheckRooms(Level &level)
{
	if (level.scenes.empty())
		level.Blame(1, "the level has no scene");
	for (int scene = 0; scene < std::ssize(level.scenes); ++scene)
		if (!std::ranges::count(level.rooms, scene, &Room::scene))
			level.Blame(level.scenes[scene].line, "the scene has no room");

	const Room *open = level.FindOpenRoom();
	for (const Room &room : level.rooms)
	{
		if (&room == open)
			continue;
		if (open && !IsHoused(level, room, *open))
			level.Blame(room.line, "the room is neither underground nor within a house or block that is not turned");
		// Looks at earlier rooms only, so each pair is compared once and the later line is blamed.
		// Rooms of one scene may touch, and the open room surrounds the houses, so neither is a
		// mistake.
		for (const Room &other : std::span(level.rooms.data(), &room))
			if (&other != open && other.scene != room.scene && Meet(room.box, other.box))
				level.Blame(room.line,
				            "no wall is left between this room and that of line " + std::to_string(other.line));
	}
	for (const Hamlet &hamlet : level.hamlets)
		if (!open || hamlet.scene != open->scene)
			level.Blame(hamlet.line, "a hamlet belongs to the open scene");
}

// What is in the wrong scene is not drawn, and falls through the floor.
void CheckPlace(Level &level, const Placed &thing, const std::string &name, KRVECTOR3 position)
{
	// Within a wall's thickness no room need be found, so a place in a hole is accepted for
	// whatever scene.
	const auto inHole = [&](const Hole &hole) { return hole.box.Contains(position, FITTING_TOUCH); };
	if (level.FindScene(position) != thing.scene && std::ranges::none_of(level.holes, inHole))
		level.Blame(thing.line, Quoted(name) + " is not within the scene " + Quoted(level.scenes[thing.scene].name));
}

template <class Things>
void CheckNamed(Level &level, const Things &things, std::set<std::string> &names)
{
	for (const auto &thing : things)
	{
		CheckPlace(level, thing, thing.name, thing.position);
		CheckAddress(level, thing.line, thing.name);
		if (!names.insert(thing.name).second)
			level.Blame(thing.line, "the name " + Quoted(thing.name) + " is taken");
	}
}

// A house's floor lies just above the ground, through which the grass would grow.
void ClearFloors(Level &level)
{
	constexpr float THROUGH_THE_FLOOR = 0.25f;
	// Takes out scattered props only. Those placed one by one stay, and CheckPlace judges them.
	std::erase_if(
	    level.props, [&](const Prop &prop)
	    { return prop.scattered && level.FindScene(prop.position + WORLD_UP * THROUGH_THE_FLOOR) != prop.scene; });
}

// Out on the hills heights count from the land.
void SettleProps(Level &level)
{
	constexpr float ROOTED = 0.3f;    // on a slope no side of it may hang in the air
	constexpr float OUT_OF_REACH = 1; // beyond the open room, where nobody runs into it
	const Room *open = level.FindOpenRoom();
	for (Prop &prop : level.props)
	{
		if (!open || prop.scene != open->scene)
			continue;
		// Level land gives 0 and a gorge less, and both leave the prop where it is. On a hill 5 m
		// high it rises by 4.7.
		if (const float height = GetLandHeight(level, prop.position); height > 0)
			prop.position.z += height - ROOTED;
		const KRVECTOR3 gap = open->box.GetGap(prop.position);
		if (std::max(gap.x, gap.y) > OUT_OF_REACH)
			prop.obstacle.reset();
	}
}
} // namespace

bool IsAddress(const std::string &name)
{
	// The cast matters, since islower is undefined for negative characters. "door_2" passes, while
	// "Door", "2door" and an empty name do not.
	return !name.empty() && std::islower(static_cast<unsigned char>(name[0])) &&
	       std::ranges::all_of(name, [](unsigned char letter) { return std::isalnum(letter) || letter == '_'; });
}

void CheckAddress(Level &level, int line, const std::string &name)
{
	if (!IsAddress(name))
		level.Blame(line, Quoted(name) + " must begin with a small letter, and hold only letters, digits and _");
}

void FitTogether(Level &level)
{
	CheckRooms(level);
	if (!level.mistake.empty())
		return;
	for (Hole &hole : level.holes)
		FitHole(level, hole);
	ClearFloors(level);
	// One set serves both lamps and nodes, so a lamp and a node cannot share a name either.
	std::set<std::string> names;
	CheckNamed(level, level.lamps, names);
	CheckNamed(level, level.nodes, names);
	for (Prop &prop : level.props)
	{
		// A ladder leads through a hatch, and each piece of it is drawn with the scene that it reaches into.
		constexpr float UP_THE_PIECE = 0.6f;
		// Below 0 no scene was found, and the ladder is then checked like any other prop.
		const int reached = level.FindScene(prop.position + WORLD_UP * UP_THE_PIECE);
		if (prop.model == "ladder" && reached >= 0)
			prop.scene = reached;
		else
			CheckPlace(level, prop, prop.model, prop.position);
	}
	SettleProps(level);
}

} // namespace levels
