#pragma once

#include "disc/maker/levels/Level.h"

#include <array>
#include <span>

// Convex polygons, and the cutting of them that lets a hole pass through a wall.
namespace levels
{

using Polygon = std::vector<KRVECTOR3>; // flat and convex; counter-clockwise seen from its front

// The points p with Dot(normal, p) <= distance
struct HalfSpace
{
	KRVECTOR3 normal;
	float distance = 0;
};
using Volume = std::vector<HalfSpace>; // what lies in all of them, its skin included

KRVECTOR3 GetAreaNormal(const Polygon &polygon); // as long as the polygon is large
KRVECTOR3 GetCentre(const Polygon &polygon);
Polygon Transformed(Polygon polygon, const KRMATRIX &matrix);
Polygon Reversed(Polygon polygon);

Volume GetVolume(const Box &box);
Volume Extrude(const Polygon &front, float depth); // what lies so far behind a polygon

bool Contains(const Volume &volume, KRVECTOR3 point);
Polygon Intersect(Polygon polygon, const Volume &volume); // empty when nothing is left
std::vector<Polygon> Subtract(const Polygon &polygon, const Volume &volume);

// Where a corner of one polygon lies on an edge of another, rounding opens a crack through which the sky sparkles (a
// T-junction). This gives such edges that corner, and makes corners that nearly meet the same to the last bit.
void Weld(std::span<Polygon *const> polygons);

// Ear clipping, which keeps the corners that lie on a straight edge.
std::vector<std::array<int, 3>> Triangulate(const Polygon &polygon);

} // namespace levels
