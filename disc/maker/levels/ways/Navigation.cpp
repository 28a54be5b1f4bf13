/*
 * Builds the data the AI navigates by from a level's description: first obstacle spaces with their
 * portals, ladders and ramps, then doors, cover, info points, paths and roads. BakeNavigation runs
 * the steps over one Survey. The spaces have to come first, because Survey::Settle looks the later
 * places up in them. The graph is prepared once the doors are connected and before CheckFootholds
 * asks which spaces can be reached from the squad's start. Places of the description are in metres
 * and turn into game units on the way; mistakes are blamed on the line they came from.
 */
#include "disc/maker/levels/ways/Navigation.h"

#include "disc/maker/levels/ways/Cover.h"
#include "disc/maker/levels/ways/Doors.h"
#include "disc/maker/levels/ways/Ground.h"
#include "disc/maker/levels/ways/Roads.h"
#include "disc/maker/levels/ways/Survey.h"
#include "engine/collision/BoundingVolumes.h"
#include "engine/foundation/KRMath.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/scene/level/PortalNode.h"
#include "engine/scene/nodes/LadderNode.h"
#include "engine/script/Commander.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/navigation/ObstacleSpace.h"
#include "game/ai/places/InfoPointManager.h"
#include "game/ai/places/PathManager.h"
#include "game/ai/squads/Spawner.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/campaign/CheckpointNode.h"
#include "game/vehicles/PathingBox.h"

#include <algorithm>
#include <map>
#include <memory>
#include <utility>

namespace levels
{
namespace
{
using Places = std::vector<KRVECTOR3>;

// A spawner of another kind makes vehicles or aircraft.
bool StandsOnFoot(const NodeLine &node)
{
	// A spawner that has no "kind" setting counts as one of men, just like kind 0.
	const bool ofMen = !std::ranges::count(node.settings, "kind", &Setting::key) || node.Says("kind", "0");
	return node.className == "checkpoint" || (node.className == "spawner" && ofMen);
}

// The middle of the portal seen from above, at the height of its lowest corner, so that
// Region::Carries can compare it with the height of a floor.
KRVECTOR3 GetSill(const PortalNode &portal)
{
	return Flat(portal.CalcCenter()) + WORLD_UP * std::ranges::min(portal.GetWorldCorners(), {}, &KRVECTOR3::z).z;
}

// Where somebody is to stand. Ground that holds none of these, like most tops of blocks, becomes no space.
Places ListFootholds(const Level &level)
{
	// Everything up to the multiplication below is gathered in metres.
	Places places;
	for (const NodeLine &node : level.nodes)
		if (StandsOnFoot(node))
			places.push_back(node.position);
	for (const std::vector<Spot> *spots : {&level.ways.covers, &level.ways.infos})
		for (const Spot &spot : *spots)
			places.push_back(spot.position);
	for (const WayPoint &point : level.ways.wayPoints)
		places.push_back(point.position);
	// Holes that stop above the floor are left out. The others give the middle of their box at its
	// lower edge.
	for (const Hole &hole : level.holes)
		if (hole.reachesFloor)
			places.push_back(Flat(hole.box.GetMiddle()) + WORLD_UP * hole.box.low.z);
	for (KRVECTOR3 &place : places)
		place = place * UNITS_PER_METRE;
	// Ramp links are in game units already, so they may join only after the conversion. Each gives
	// two footholds at the same spot seen from above, one at the foot's height and one at the
	// head's, so that both pieces of ground become spaces.
	for (const RampLink &link : FindRampLinks(level))
		places.insert(places.end(), {link.foot, Flat(link.foot) + WORLD_UP * link.headHeight});
	return places;
}

// The nearest place to step off, ahead if possible, on this side of the wall and with a little room around it.
std::optional<KRVECTOR3> FindLanding(const Level &level, const std::vector<Region> &regions, KRVECTOR3 end,
                                     KRVECTOR3 ahead)
{
	// In game units. Each direction is tried at 0, 4, 8 and so on up to 80 before the next one, so
	// a landing far ahead wins over a near one to the side. The place returned lies 8 beyond the
	// one that was tested: if the region carries the place at 12 and contains that at 20, the
	// landing is at 20, at the region's height.
	constexpr float FARTHEST = 80, STRIDE = 4, ROOM = 8;
	const int scene = FindSceneAbove(level, end);
	const KRVECTOR3 right = Cross(ahead, WORLD_UP);
	for (const KRVECTOR3 direction : {ahead, right, -right, -ahead})
		for (float way = 0; way <= FARTHEST; way += STRIDE)
			for (const Region &region : regions)
				if (region.scene == scene && region.Carries(end + direction * way) &&
				    region.Contains(end + direction * (way + ROOM)))
					return Flat(end + direction * (way + ROOM)) + WORLD_UP * region.height;
	return std::nullopt;
}

// Whether nothing solid is at this place, in metres
bool IsFree(const Level &level, KRVECTOR3 place)
{
	// Holes are asked first because they are cut through solids: a place in a hatch is free
	// although the box of the floor around it contains it too.
	if (std::ranges::any_of(level.holes, [&](const Hole &hole) { return hole.box.Contains(place); }))
		return true;
	const int scene = level.FindScene(place);
	const Room *open = level.FindOpenRoom();
	// Below the bottom of the open room is earth, which no solid stands for, so it has to be ruled
	// out by height.
	const bool underground = open && open->scene == scene && place.z < open->box.low.z;
	return scene >= 0 && !underground &&
	       std::ranges::none_of(level.solids,
	                            [&](const Solid &solid) { return solid.scene == scene && solid.box.Contains(place); });
}

// One climbs straight up, until one's hip is above the upper floor.
bool IsUnderCeiling(const Level &level, const NodeLine &ladder, float height)
{
	// Height comes in game units and the ladder's position in metres. A ladder of 3 m whose foot
	// is at 0 is sampled every 5 cm from 0.75 up to 3.75, straight above the node's position and
	// not above the rungs.
	constexpr float HIP = 0.75f, STRIDE = 0.05f; // metres
	const float top = ladder.position.z + height / UNITS_PER_METRE + HIP;
	for (KRVECTOR3 place = ladder.position + WORLD_UP * HIP; place.z < top; place.z += STRIDE)
		if (!IsFree(level, place))
			return true;
	return false;
}

// Makes a region into an obstacle space of its scene: the boundary as the first obstacle, then the
// holes, all at the region's height. The index of the boundary is kept, as the portals are
// attached to it.
void AddSpace(const Survey &survey, const Region &region)
{
	KRSceneContainer &scene = survey.GetScene(region.scene);
	const std::string name = scene.GetResourceName() + "_" + std::to_string(scene.GetObstacleSpaces().size());
	ObstacleSpace *space = gObstacleManager->GetSpace(gObstacleManager->CreateNewObstacleSpace(name.c_str()));
	// Without a space there is nothing to fill, so the scene's line is blamed and the region is
	// left.
	if (!space)
		return survey.level.Blame(survey.level.scenes[region.scene].line,
		                          "the level has too many pieces of walkable ground");
	space->SetScene(&scene);
	const int32_t boundary = space->AddObstacle(std::make_unique<Obstacle>(name, region.boundary, region.height));
	for (const Outline &hole : region.holes)
		space->AddObstacle(std::make_unique<Obstacle>(name, hole, region.height));
	// A normal with less than 0.5 upwards leans less than 30 degrees from level, so the portal
	// stands upright as in a wall; a hatch in a floor is passed over. Its sill must also lie on
	// this very region, since a scene can have several.
	for (PortalNode *portal : scene.GetPortals())
		if (std::abs(portal->GetFaceNormal().z) < 0.5f && region.Carries(GetSill(*portal)))
			space->AddPortalNodeToObstacle(*portal, boundary);
}

// The ground with its portals, ramps and ladders
void AddSpaces(const Survey &survey)
{
	Level &level = survey.level;
	std::vector<std::pair<const NodeLine *, LadderNode *>> ladders;
	Places footholds = ListFootholds(level);
	// FindRegions looks at the tops of blocks only at the heights it is given, so the height of
	// each foothold and of both ends of each ladder goes in.
	std::vector<float> heights;
	for (const KRVECTOR3 &place : footholds)
		heights.push_back(place.z);
	for (const NodeLine &node : level.nodes)
		if (LadderNode *ladder = FindHandler<LadderNode>(node.name.c_str()))
		{
			ladders.emplace_back(&node, ladder);
			heights.insert(heights.end(), {ladder->GetPos().z, ladder->GetPos().z + ladder->GetHeight()});
		}

	const std::vector<Region> regions = FindRegions(level, heights);
	for (const auto &[node, ladder] : ladders)
	{
		// Points at the wall that the ladder leans on. One gets off backwards at the foot, away
		// from the wall, and forwards at the head, over its edge.
		const KRVECTOR3 facing = ladder->GetTransform().GetRow(1);
		const auto bottom = FindLanding(level, regions, ladder->GetPos(), -facing);
		const auto top = FindLanding(level, regions, ladder->GetPos() + WORLD_UP * ladder->GetHeight(), facing);
		if (!bottom || !top)
			return level.Blame(node->line, "the ladder " + Quoted(node->name) + " has no walkable ground at its " +
			                                   (top ? "foot" : "head"));
		if (IsUnderCeiling(level, *node, ladder->GetHeight()))
			return level.Blame(node->line, "the ladder " + Quoted(node->name) + " ends at a ceiling without a hatch");
		ladder->SetEndPoints(*bottom, *top);
		// The landings become footholds before the spaces are chosen below, so the ground at both
		// ends of a ladder is sure to get one.
		footholds.insert(footholds.end(), {*bottom, *top});
	}

	// The largest piece of a scene's lowest floor always becomes a space, the others only for somebody to stand on.
	for (auto region = regions.begin(); region != regions.end(); ++region)
	{
		// This relies on the order of FindRegions: a scene's regions stand together, the lowest
		// first, and the larger after the smaller at one height. With heights 0, 0 and 96 in a
		// scene, the lowest is 0 and the second region is the main one, as the next has another
		// height.
		const auto ofScene = [&](const Region &other) { return other.scene == region->scene; };
		const float lowest = std::ranges::find_if(regions, ofScene)->height;
		const bool isMain = region->height == lowest &&
		                    (region + 1 == regions.end() || !ofScene(region[1]) || region[1].height != lowest);
		if (isMain || std::ranges::any_of(footholds, [&](KRVECTOR3 place) { return region->Carries(place); }))
			AddSpace(survey, *region);
	}
	// Ladders and ramps join pieces of ground, so they wait until all the spaces have been added.
	// SetEndPoints has been called for each ladder by now.
	for (const auto &[node, ladder] : ladders)
		ladder->AddToNavigation();
	for (const RampLink &link : FindRampLinks(level))
		gObstacleManager->AddObstacleLinkPair(survey.GetScene(link.scene), link.foot, link.headHeight);
}

// Its gun is boarded from behind. Where nobody can stand there, it would stay empty without a word.
void CheckNests(const Survey &survey)
{
	for (const NodeLine &node : survey.level.nodes)
	{
		if (node.className != "spawner" || !node.Says("kind", std::to_string(SPAWN_M2_NEST)))
			continue;
		// The nest is loaded only to measure it and is freed at the end of the turn. The cast
		// needs a spawn type whose node is a BoneNode.
		const std::unique_ptr<Node> nest(gCommander->LoadNode(Spawner::GetStrSpawnType(SPAWN_M2_NEST), ""));
		PathingBox ground;
		ground.Fit(*static_cast<const BoneNode &>(*nest).GetBoundingVolumes()->GetFirstBox());
		// The rear point is in the nest's own axes and in game units. It is turned by the
		// spawner's yaw, then divided into metres, which Settle expects. What Settle returns is
		// dropped: only its complaint matters here.
		const KRVECTOR3 behind = TransformDirection(ground.GetRearPoint(), RotationZ(Radians(node.yaw)));
		survey.Settle(node.position + behind / UNITS_PER_METRE, node.line,
		              "the place behind " + Quoted(node.name) + ", from where its gun is manned,");
	}
}

// Settle converts the position, but the radius is still in metres and has to be converted here.
void PlaceInfoPoints(const Survey &survey)
{
	for (const Spot &spot : survey.level.ways.infos)
		gInfoPointManager->AddInfoPoint({survey.Settle(spot.position, spot.line, "the info point"),
		                                 GetFacing(spot.yaw),
		                                 spot.radius * UNITS_PER_METRE,
		                                 spot.flags,
		                                 NO_SPACE,
		                                 {}});
}

// What is done at a point stands in all its links, so that it is done from whichever side one comes.
void LayPaths(const Survey &survey)
{
	// Points go in by the order of this vector, because FitWays has already written its indices
	// into the nodes' "path" settings. The manager's table must therefore be empty at the start.
	const std::vector<WayPoint> &points = survey.level.ways.wayPoints;
	std::map<std::string, int32_t> ends;
	for (const WayPoint &point : points)
	{
		const PlacedPoint place =
		    survey.Settle(point.position, point.line, "the point of the path " + Quoted(point.path));
		const int32_t index = gPathManager->AddPoint(place.position, place.GetScene(), false, false);
		// The map holds the last point of each path so far. For points 0, 1 and 2 of one path, 0
		// is only noted, then 0 is linked with 1 and 1 with 2. A later line with the same name
		// goes on from there.
		if (const auto [end, isFirst] = ends.try_emplace(point.path, index); !isFirst)
			gPathManager->LinkPathPoints(std::exchange(end->second, index), index);
	}
	// A second pass, since a point has all its links only when the whole path is laid. Slots
	// without a target are skipped.
	for (int32_t index = 0; index < std::ssize(points); ++index)
		for (uint32_t branch = 0; PathBranch *link = gPathManager->GetPathBranch(index, branch); ++branch)
			if (link->target != NO_POINT)
			{
				link->wait = points[index].wait;
				link->action = points[index].action ? points[index].action : PathBranch::NO_ACTION;
				link->mode = points[index].mode;
			}
}

// Whether a player who stands below it is inside
bool IsOnGround(const CheckpointNode &checkpoint, int32_t space)
{
	// Compares the height of a standing man's hip, relative to the checkpoint, with the
	// checkpoint's extent. Without a space there is no floor to measure from, and Settle has
	// blamed the place already.
	const ObstacleSpace *ground = gObstacleManager->GetSpace(space);
	return !ground || checkpoint.IsAtHeight(ground->GetFloorHeight() + SkinnedCharacterNode::HIP_ABOVE_FEET.z -
	                                        checkpoint.GetPos().z);
}

// Each space is in one piece, so the table of joined spaces tells. Locks are not looked at: scripts open them.
void CheckFootholds(const Survey &survey)
{
	const std::vector<NodeLine> &nodes = survey.level.nodes;
	const auto findSpace = [&](const NodeLine &node)
	{ return survey.Settle(node.position, node.line, Quoted(node.name)).FindSpace(); };
	const NodeLine *start = survey.level.FindPlayer();
	for (const NodeLine &node : nodes)
	{
		// Settle runs for spawners too, though their space is not used further: this is what
		// blames those off the ground.
		const int32_t space = StandsOnFoot(node) ? findSpace(node) : NO_SPACE;
		if (node.className == "checkpoint" && start &&
		    !gObstacleManager->SpaceReachableFromSpace(findSpace(*start), space))
			survey.level.Blame(node.line,
			                   Quoted(node.name) + " cannot be reached from the squad's start, " + Quoted(start->name));
		if (const auto *checkpoint = FindHandler<CheckpointNode>(node.name);
		    checkpoint && !IsOnGround(*checkpoint, space))
			survey.level.Blame(node.line, Quoted(node.name) + " is above or below whoever stands there");
	}
}
} // namespace

void BakeNavigation(Level &level)
{
	const Survey survey(level);
	AddSpaces(survey);
	ConnectDoors(survey);
	gObstacleManager->PrepareGraph();
	CheckFootholds(survey);
	CheckNests(survey);
	PlaceCover(survey);
	PlaceInfoPoints(survey);
	LayPaths(survey);
	LayRoads(survey);
}

} // namespace levels
