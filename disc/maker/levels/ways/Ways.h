#pragma once

#include "engine/foundation/KRTypes.h"

#include <cstdint>
#include <string>
#include <vector>

// What a description tells the AI beyond the shape of the level (docs/levels.md). Places are in metres; their scenes
// follow from them.
namespace levels
{

// A cover point or an info point
struct Spot
{
	int line = 0;
	KRVECTOR3 position;
	float yaw = 0; // 0 faces north
	uint32_t flags = 0;
	float radius = 0;
};

struct Door
{
	int line = 0;
	std::string name;
	KRVECTOR3 place; // in its hole
	bool hingeOnTheRight = false, open = false, locked = false, bare = false;
};

// One side of a door: four places in the stack, then four in the room
struct TakeDown
{
	int line = 0;
	std::string door;
	std::vector<KRVECTOR3> places;
};

struct WayPoint
{
	int line = 0;
	std::string path;
	KRVECTOR3 position;
	float wait = 0;
	uint32_t action = 0, mode = 0; // no action is 0
};

struct Intersection
{
	int line = 0;
	std::vector<KRVECTOR3> corners; // counter-clockwise; each side is a mouth
	bool open = false;              // the formation beyond the mouths that have no road
};

struct Road
{
	int line = 0;
	std::vector<KRVECTOR3> middle;
	float width = 0; // between its two files
	bool stairs = false;
};

struct Ways
{
	std::vector<Spot> covers, infos;
	std::vector<Door> doors;
	std::vector<TakeDown> takeDowns;
	std::vector<WayPoint> wayPoints; // in the order of the path manager's table
	std::vector<Intersection> intersections;
	std::vector<Road> roads;
	std::vector<std::vector<KRVECTOR3>> avoided; // footprints that nobody is to walk on
};

} // namespace levels
