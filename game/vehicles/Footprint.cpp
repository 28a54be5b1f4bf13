#include "game/vehicles/Footprint.h"

#include "engine/collision/TriangleTree.h"

#include <algorithm>
#include <array>

namespace
{
constexpr float ANKLES = 10, SHOULDERS = 44; // above the ground
constexpr float HALF_WIDTH = 16;             // of a man, and a little more, so that he does not brush along it
constexpr int SIDES = 8;
constexpr float TURN = 360.0f / SIDES;

// The part of an edge between those heights; false when there is none.
bool CutToHisHeight(KRVECTOR3 &from, KRVECTOR3 &to)
{
	if (std::max(from.z, to.z) < ANKLES || std::min(from.z, to.z) > SHOULDERS)
		return false;
	const KRVECTOR3 edge = to - from, start = from;
	const auto at = [&](float height) { return edge.z == 0 ? start : start + edge * ((height - start.z) / edge.z); };
	for (KRVECTOR3 *end : {&from, &to})
		if (end->z < ANKLES || end->z > SHOULDERS)
			*end = at(end->z < ANKLES ? ANKLES : SHOULDERS);
	return true;
}
} // namespace

// As many straight sides, each as far out as the shape reaches that way.
Outline GetFootprint(const TriangleTree &shape, const KRMATRIX &world, float boarding)
{
	std::array<float, SIDES> reach;
	reach.fill(-INFINITY);
	const auto enclose = [&](KRVECTOR3 point)
	{
		for (int side = 0; side < SIDES; ++side)
			reach[side] = std::max(reach[side], Dot(point, YawDirection(side * TURN)) + HALF_WIDTH);
	};
	shape.ForEachNear({-INFINITY, -INFINITY, ANKLES}, {INFINITY, INFINITY, SHOULDERS},
	                  [&](const CollisionTriangle &triangle)
	                  {
		                  for (auto [from, to] :
		                       {std::pair(triangle.a, triangle.b), {triangle.b, triangle.c}, {triangle.c, triangle.a}})
			                  if (CutToHisHeight(from, to))
			                  {
				                  enclose(from);
				                  enclose(to);
			                  }
	                  });
	if (reach[0] == -INFINITY)
		return {};

	constexpr float ROOM_TO_STAND = 2;
	float &rear = reach[SIDES / 2];
	rear = std::min(rear, boarding - ROOM_TO_STAND);

	Outline footprint;
	for (int side = 0; side < SIDES; ++side)
	{
		const float next = reach[(side + 1) % SIDES], angle = Radians(TURN);
		const KRVECTOR3 corner =
		    YawDirection(side * TURN) * reach[side] +
		    YawDirection(side * TURN + 90) * ((next - reach[side] * std::cos(angle)) / std::sin(angle));
		footprint.push_back(Flat(TransformPoint(corner, world)) + WORLD_UP * world.GetPos().z);
	}
	return footprint;
}
