/*
 * Turns the description's lines for the AI into entries of the level. Most readers add one record
 * to level.ways, while a ladder becomes a node, a solid and a stack of props. FitWays has to run
 * after all the lines are read, since a node may name a path or a hole may be placed further down.
 * Places stay in metres here.
 */
#include "disc/maker/levels/ways/Reading.h"

#include "disc/maker/levels/Line.h"
#include "disc/maker/levels/ways/Doors.h"
#include "engine/foundation/KRMath.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/ai/places/DoorwayNode.h"
#include "game/ai/places/InfoPointManager.h"
#include "game/tactics/Tactic.h"
#include "game/vehicles/GroundVehicleNode.h"

#include <algorithm>

namespace levels
{
namespace
{
using NamedFlags = std::initializer_list<std::pair<const char *, uint32_t>>;

// Reads what cover and info points share. Each word found adds its flag, so "left over" gives both
// COVER_LEAN_LEFT and COVER_POP_UP. The radius stays 0 unless the caller sets it.
Spot ReadSpot(Line &line, NamedFlags flags)
{
	Spot spot = {line.GetNumber(), line.Point(), line.Number("yaw", 0)};
	for (const auto &[name, flag] : flags)
		spot.flags |= line.Flag(name) ? flag : 0;
	return spot;
}

// Takes places until no number follows. At least one is read, so the result is never empty, which
// ReadPath relies on when it takes the last point.
std::vector<KRVECTOR3> ReadPoints(Line &line)
{
	std::vector<KRVECTOR3> points;
	do
		points.push_back(line.Point());
	while (line.HasNumber());
	return points;
}
} // namespace

void ReadAvoid(Line &line)
{
	// Braces are evaluated from left to right, so the place is read before the size. Arguments in
	// round brackets would not have this order.
	line.level.ways.avoided.push_back(Box{line.Point(), line.Size(2), line.Number("yaw", 0)}.GetFootprint());
}

void ReadCover(Line &line)
{
	const Spot spot = ReadSpot(
	    line,
	    {{"left", COVER_LEAN_LEFT}, {"right", COVER_LEAN_RIGHT}, {"over", COVER_POP_UP}, {"sniper", COVER_SNIPER}});
	// "sniper" alone is masked out and refused; with "left" it passes.
	if (!(spot.flags & ~COVER_SNIPER))
		line.Blame("one must be able to look out of cover: \"left\", \"right\" or \"over\"");
	line.level.ways.covers.push_back(spot);
}

void ReadInfo(Line &line)
{
	constexpr float USUAL_RADIUS = 5;
	Spot spot = ReadSpot(
	    line, {{"guard", INFO_GUARD}, {"retreat", INFO_RETREAT}, {"refuge", INFO_REFUGE}, {"search", INFO_SEARCH}});
	spot.radius = line.Number("radius", USUAL_RADIUS);
	if (!spot.flags)
		line.Blame("say what it is for: \"guard\", \"retreat\", \"refuge\" or \"search\"");
	line.level.ways.infos.push_back(spot);
}

void ReadDoor(Line &line)
{
	Door door;
	door.line = line.GetNumber();
	door.open = line.Flag("open");
	door.locked = line.Flag("locked");
	door.bare = line.Flag("bare");
	door.hingeOnTheRight = line.Choice("hinge", "left right", 0);
	door.name = line.Name("a name");
	door.place = line.Point();
	line.level.ways.doors.push_back(door);
}

void ReadTakeDown(Line &line)
{
	const TakeDown takeDown = {line.GetNumber(), line.Name("a door"), ReadPoints(line)};
	if (takeDown.places.size() != 2 * DoorwayNode::POINTS_PER_SIDE)
		line.Blame("it takes four places in the stack and four in the room");
	line.level.ways.takeDowns.push_back(takeDown);
}

// Metres from the wall to the front of the solid that keeps men off the rungs.
constexpr float RUNGS_FROM_WALL = 0.25f;

// Whoever walked on through the rungs to the wall could not take hold of them there.
void KeepBeforeRungs(Line &line, KRVECTOR3 foot, float yaw)
{
	// The box is centred on the foot seen from above. ReadLadder passes a foot 0.125 m before the
	// wall, so the box fills the 0.25 m from the wall outwards.
	constexpr KRVECTOR3 SIZE = {0.8f, RUNGS_FROM_WALL, 2};
	Solid &rungs = line.Add(line.level.solids);
	rungs.box = {foot - KRVECTOR3{SIZE.x, SIZE.y, 0} / 2, SIZE, yaw};
}

// The node is where the climber's hip goes up, a little before the rungs.
void ReadLadder(Line &line)
{
	constexpr float CLIMBER_FROM_WALL = 0.48f, PIECE = 0.9f, TALLEST = 50;
	// This reference is still used after the solid and the props are added. They go into other
	// vectors; another node added meanwhile could leave it dangling.
	NodeLine &node = line.Add(line.level.nodes);
	node.className = "ladder";
	node.name = line.Name("a name");
	node.yaw = line.Number("yaw", 0);
	const KRVECTOR3 atWall = line.Point(), facing = GetFacing(node.yaw);
	const float height = line.Number();
	if (height <= 0 || height > TALLEST)
		return line.Blame("nobody climbs a ladder of that height");
	node.position = atWall - facing * CLIMBER_FROM_WALL;
	node.settings = {{"height", std::to_string(height * UNITS_PER_METRE)}};
	KeepBeforeRungs(line, atWall - facing * (RUNGS_FROM_WALL / 2), node.yaw);
	// A ladder of 3 m gets pieces at 0, 0.9, 1.8 and 2.7 m, the last of which may rise above its
	// end.
	for (float up = 0; up < height; up += PIECE)
	{
		Prop &piece = line.Add(line.level.props);
		piece.model = "ladder";
		piece.position = atWall + WORLD_UP * up;
		piece.yaw = node.yaw;
	}
}

void ReadPath(Line &line)
{
	std::vector<WayPoint> &points = line.level.ways.wayPoints;
	const std::string name = line.Name("a name");
	// The position of the word in this list is what LayPaths hands to the game as the mode, so the
	// order must stay.
	const uint32_t mode = line.Choice("pace", "walk sneak sprint crouch quarter half threequarters full", 0);
	for (const KRVECTOR3 &position : ReadPoints(line))
		points.push_back({line.GetNumber(), name, position, 0, 0, mode});
	// Wait and action belong to the last place of the line only. To do something halfway, a path
	// is split into several lines of the same name, which LayPaths joins.
	points.back().wait = line.Number("wait", 0);
	const std::string action = line.Text("do").value_or("");
	points.back().action = FourCC(action.c_str());
	if (!action.empty() && !Tactic::Exists(FourCC(action.c_str())) &&
	    !GroundVehicleNode::HasPathWord(FourCC(action.c_str())))
		line.Blame(Quoted(action) + " is neither a tactic nor a vehicle's word");
}

void ReadIntersection(Line &line)
{
	const bool open = line.Flag("open");
	const Box box = {line.Point(), line.Size(2), line.Number("yaw", 0)};
	line.level.ways.intersections.push_back({line.GetNumber(), box.GetFootprint(), open});
}

void ReadRoad(Line &line)
{
	constexpr float USUAL_WIDTH = 3;
	const Road road = {line.GetNumber(), ReadPoints(line), line.Number("width", USUAL_WIDTH), line.Flag("stairs")};
	// The first and last places are matched with the mouths of intersections, so there must be
	// two.
	if (road.middle.size() < 2 || road.width <= 0)
		line.Blame("a road needs two places and a width");
	line.level.ways.roads.push_back(road);
}

void FitWays(Level &level)
{
	for (const Door &door : level.ways.doors)
		HangDoor(level, door);

	const std::vector<WayPoint> &points = level.ways.wayPoints;
	for (NodeLine &node : level.nodes)
		for (Setting &setting : node.settings)
		{
			if (setting.key != "path")
				continue;
			// The first point with that name stands for the path, even if several lines make it
			// up. If it is the fifth of all points, the setting becomes "4". From then on the
			// order of the points must not change.
			const auto first = std::ranges::find(points, setting.value, &WayPoint::path);
			if (first == points.end())
				level.Blame(node.line, "there is no path " + Quoted(setting.value));
			setting.value = std::to_string(first - points.begin());
		}
}

} // namespace levels
