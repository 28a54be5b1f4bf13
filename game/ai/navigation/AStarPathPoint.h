#pragma once

#include "engine/foundation/Handle.h"
#include "engine/foundation/KRTypes.h"

class Node;

constexpr int32_t NO_SPACE = -1;
constexpr int32_t NO_PATH_INDEX = -1;

// The variants of a search
enum PathFlag : uint32_t
{
	PATH_FLANK = 0x4, // keep away from the line between the manager's flank point and the destination
	PATH_AVOID_SHUT_DOORS = 0x8,
};

enum class PathPointKind : int32_t
{
	Plain,
	Ladder,     // two in a row with one owner are its two ends
	Door,       // likewise its two sides
	EndOfDetour // never from the manager: a brain marks its own points so
};

struct AStarPathPoint
{
	Handle<Node> owner; // the ladder or doorway
	KRVECTOR3 position; // a little above the floor
	int32_t space = NO_SPACE;
	PathPointKind kind = PathPointKind::Plain;
	float cost = 0; // the search's estimate for the whole way; -1 for the destination of a path that is not stored
};
