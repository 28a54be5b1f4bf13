/*
 * Plane geometry on outlines and their edges: directions, nearest points, area, containment and
 * convex hull. The functions keep no state of their own, apart from the test counter that the hull
 * adds to, and the last three rest on the sign of SideOfLine.
 */
#include "game/ai/navigation/Outline.h"

#include "engine/foundation/KRMath.h"

#include <algorithm>
#include <numeric>
#include <utility>

// A quarter turn clockwise: an edge that runs along +x gives (0, -1, 0).
KRVECTOR3 RightOf(const OutlineEdge &edge)
{
	return Normalized({edge.to.y - edge.from.y, edge.from.x - edge.to.x, 0});
}

KRVECTOR3 ClosestPointOnEdge(const OutlineEdge &edge, KRVECTOR3 point)
{
	const KRVECTOR3 along = Flat(edge.to - edge.from);
	const float reach = Dot(point - edge.from, along);
	// An edge without length has a reach of 0 and returns here, which keeps the division below
	// from dividing by zero.
	if (reach <= 0)
		return Flat(edge.from);
	if (reach >= Dot(along, along))
		return Flat(edge.to);
	return Flat(edge.from) + along * (reach / Dot(along, along));
}

float GetSignedArea(const Outline &outline)
{
	float twice = 0;
	// A fan of triangles from the first vertex; fewer than three vertices give 0.
	for (size_t i = 2; i < outline.size(); ++i)
		twice += SideOfLine(outline[0], outline[i - 1], outline[i]);
	return twice / 2;
}

// Ray parity. An edge owns its lower end only, so a ray through a vertex is counted once.
bool IsInsideOutline(const Outline &outline, KRVECTOR3 point)
{
	bool inside = false;
	for (size_t i = 0; i < outline.size(); ++i)
	{
		const auto [from, to] = GetEdge(outline, i);
		const bool rises = to.y > point.y;
		// The ray runs towards +x. A rising edge is crossed when the point lies to its left, a
		// falling one when it does not; level edges never count.
		if ((from.y > point.y) != rises && (SideOfLine(from, to, point) > 0) == rises)
			inside = !inside;
	}
	return inside;
}

// The monotone chain: once from left to right for the lower half, once back for the upper.
std::vector<uint8_t> MarkConvexHull(const Outline &outline)
{
	std::vector<size_t> order(outline.size());
	std::iota(order.begin(), order.end(), 0);
	std::ranges::sort(order, {}, [&](size_t i) { return std::pair(outline[i].x, outline[i].y); });

	std::vector<uint8_t> onHull(outline.size());
	for (int half = 0; half < 2; ++half)
	{
		std::vector<size_t> chain;
		for (const size_t next : order)
		{
			// Only right turns are dropped, so vertices in the middle of a straight side of the
			// hull are marked as well.
			while (chain.size() > 1 && SideOfLine(outline[chain.end()[-2]], outline[chain.back()], outline[next]) < 0)
				chain.pop_back();
			chain.push_back(next);
		}
		gOutlineTests.pointSides += order.size();
		for (const size_t vertex : chain)
			onHull[vertex] = true;
		std::ranges::reverse(order);
	}
	return onHull;
}
