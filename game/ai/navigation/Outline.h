#pragma once

#include "engine/foundation/KRTypes.h"

#include <cstddef>
#include <cstdint>
#include <vector>

// The geometry of the floor plan: everything is seen from above, and heights are not looked at.

// A closed polygon; the last vertex is joined to the first. Whoever walks along it has the free ground to his right, so
// it runs counter-clockwise around a thing and clockwise around a floor.
using Outline = std::vector<KRVECTOR3>;

struct OutlineEdge
{
	KRVECTOR3 from, to;
};

// How much geometry the searches cost, for the AI's statistics.
struct OutlineTestCounts
{
	uint32_t pointSides = 0, segments = 0;
};
inline OutlineTestCounts gOutlineTests;

// Positive when the point lies to the left of the line from a to b.
inline float SideOfLine(KRVECTOR3 a, KRVECTOR3 b, KRVECTOR3 point)
{
	return (b.x - a.x) * (point.y - a.y) - (b.y - a.y) * (point.x - a.x);
}

// Touching counts, running along each other does not. Decided by sides alone: two edges agree on the side of the vertex
// that they share, so no line slips between them, as it can between two crossing points that were rounded apart.
inline bool SegmentsMeet(KRVECTOR3 a, KRVECTOR3 b, const OutlineEdge &edge)
{
	++gOutlineTests.segments;
	const float from = SideOfLine(a, b, edge.from);
	const float to = SideOfLine(a, b, edge.to);
	if (from * to > 0 || from == to)
		return false;
	return SideOfLine(edge.from, edge.to, a) * SideOfLine(edge.from, edge.to, b) <= 0;
}

inline OutlineEdge GetEdge(const Outline &outline, size_t index)
{
	return {outline[index], outline[index + 1 < outline.size() ? index + 1 : 0]};
}

KRVECTOR3 RightOf(const OutlineEdge &edge);                             // a unit vector
KRVECTOR3 ClosestPointOnEdge(const OutlineEdge &edge, KRVECTOR3 point); // on the floor
float GetSignedArea(const Outline &outline);                            // positive for a counter-clockwise one
bool IsInsideOutline(const Outline &outline, KRVECTOR3 point);
std::vector<uint8_t> MarkConvexHull(const Outline &outline); // for each vertex: whether it lies on the hull
