#pragma once

#include "engine/foundation/KRMath.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>
#include <utility>
#include <vector>

// Counter-clockwise as seen from its front.
struct CollisionTriangle
{
	KRVECTOR3 a, b, c;
	int32_t material = -1; // a handle of the material manager, borrowed; -1 for none
	uint32_t flags = ~0u;  // the sweeps that it answers
};

// A bounding volume hierarchy: a binary tree of upright boxes, split by the surface area heuristic, with a few
// triangles in each leaf. It never changes and touches no global, so any number of threads may ask at once. The walks
// stand in this header to be compiled as their callers are: the light-map baker is optimised in every build.
class TriangleTree
{
public:
	struct Triangle : CollisionTriangle
	{
		KRVECTOR3 normal;
		uint32_t number = 0; // its place in the list that the tree was built from
	};

	struct RayHit
	{
		uint32_t triangle; // its place in the list that the tree was built from
		float fraction;
		float u, v; // the shares of the corners b and c
		bool front;
	};

	TriangleTree() = default;
	explicit TriangleTree(std::span<const CollisionTriangle> triangles); // leaves out those without an area

	KRVECTOR3 GetLowest() const { return m_aBoxes.empty() ? KRVECTOR3{} : m_aBoxes[0].lowest; }
	KRVECTOR3 GetHighest() const { return m_aBoxes.empty() ? KRVECTOR3{} : m_aBoxes[0].highest; }

	// Rays that meet both sides of a triangle, whatever its flags.
	std::optional<RayHit> CastRay(KRVECTOR3 start, KRVECTOR3 displacement) const; // the nearest
	bool IsBlocked(KRVECTOR3 start, KRVECTOR3 displacement) const;                // any, which is quicker

	// Calls `test(triangle, limit)` for the triangles near a sphere's way, roughly the near ones first. The walk skips
	// what lies beyond the fraction `limit`, which starts at 1 and which the test may lower; below 0 it ends the walk.
	template <class Test>
	void Sweep(KRVECTOR3 start, KRVECTOR3 displacement, float radius, Test test) const;
	// Calls `visit(triangle)` for the triangles of all leaves that an upright box touches.
	template <class Visit>
	void ForEachNear(KRVECTOR3 lowest, KRVECTOR3 highest, Visit visit) const;

private:
	class Builder;
	static constexpr int MAX_DEPTH = 64;
	static constexpr float MISSED = 2; // a fraction beyond every limit

	struct Box
	{
		KRVECTOR3 lowest;
		uint32_t first = 0; // a leaf's first triangle, or else the first of the two children
		KRVECTOR3 highest;
		uint32_t count = 0; // of triangles; 0 when it has children
	};

	// A sweep, made ready for the slab test.
	struct Probe
	{
		Probe(KRVECTOR3 start, KRVECTOR3 displacement, float radius);
		float Enter(const Box &box, float limit) const; // the fraction, or MISSED

		KRVECTOR3 towardsLowest, towardsHighest; // the start, shifted so that every box grows by the radius
		KRVECTOR3 inverse;
	};

	static bool Pierces(const Triangle &triangle, KRVECTOR3 start, KRVECTOR3 displacement, float limit, RayHit &hit);

	std::vector<Box> m_aBoxes; // the root first
	std::vector<Triangle> m_aTriangles;
};

inline TriangleTree::Probe::Probe(KRVECTOR3 start, KRVECTOR3 displacement, float radius)
    : towardsLowest(start + KRVECTOR3{radius, radius, radius}),
      towardsHighest(start - KRVECTOR3{radius, radius, radius})
{
	// Huge in place of infinite: 0 times infinity is no number.
	const auto invert = [](float length) { return std::abs(length) > 1e-20f ? 1 / length : 1e20f; };
	inverse = {invert(displacement.x), invert(displacement.y), invert(displacement.z)};
}

inline float TriangleTree::Probe::Enter(const Box &box, float limit) const
{
	const KRVECTOR3 low = box.lowest - towardsLowest, high = box.highest - towardsHighest;
	const float x0 = low.x * inverse.x, y0 = low.y * inverse.y, z0 = low.z * inverse.z;
	const float x1 = high.x * inverse.x, y1 = high.y * inverse.y, z1 = high.z * inverse.z;
	const float enter = std::max(std::max(std::min(x0, x1), std::min(y0, y1)), std::max(std::min(z0, z1), 0.0f));
	const float leave = std::min(std::min(std::max(x0, x1), std::max(y0, y1)), std::min(std::max(z0, z1), limit));
	return enter <= leave ? enter : MISSED;
}

template <class Test>
void TriangleTree::Sweep(KRVECTOR3 start, KRVECTOR3 displacement, float radius, Test test) const
{
	if (m_aBoxes.empty())
		return;
	struct Waiting
	{
		const Box *box;
		float enter;
	};
	const Probe probe(start, displacement, radius);
	float limit = 1;
	Waiting stack[MAX_DEPTH + 1];
	int waiting = 0;
	stack[waiting++] = {&m_aBoxes[0], probe.Enter(m_aBoxes[0], limit)};
	while (waiting > 0)
	{
		Waiting next = stack[--waiting];
		while (next.enter <= limit && next.box->count == 0)
		{
			const Box *children = &m_aBoxes[next.box->first];
			Waiting other = {children + 1, probe.Enter(children[1], limit)};
			next = {children, probe.Enter(children[0], limit)};
			if (other.enter < next.enter)
				std::swap(next, other);
			if (other.enter <= limit)
				stack[waiting++] = other;
		}
		if (next.enter <= limit)
			for (uint32_t i = 0; i < next.box->count; ++i)
				test(m_aTriangles[next.box->first + i], limit);
	}
}

template <class Visit>
void TriangleTree::ForEachNear(KRVECTOR3 lowest, KRVECTOR3 highest, Visit visit) const
{
	if (m_aBoxes.empty())
		return;
	uint32_t stack[MAX_DEPTH + 1];
	int waiting = 0;
	stack[waiting++] = 0;
	while (waiting > 0)
	{
		const Box &box = m_aBoxes[stack[--waiting]];
		if (box.lowest.x > highest.x || box.lowest.y > highest.y || box.lowest.z > highest.z ||
		    box.highest.x < lowest.x || box.highest.y < lowest.y || box.highest.z < lowest.z)
			continue;
		for (uint32_t i = 0; i < box.count; ++i)
			visit(m_aTriangles[box.first + i]);
		if (box.count == 0)
		{
			stack[waiting++] = box.first + 1;
			stack[waiting++] = box.first;
		}
	}
}

// By barycentric coordinates, with a rim so that no ray slips between two neighbours.
inline bool TriangleTree::Pierces(const Triangle &triangle, KRVECTOR3 start, KRVECTOR3 displacement, float limit,
                                  RayHit &hit)
{
	constexpr float RIM = 1e-5f;
	const float approach = -Dot(displacement, triangle.normal);
	const float fraction = Dot(start - triangle.a, triangle.normal) / approach;
	if (!(fraction >= 0 && fraction <= limit))
		return false;

	const KRVECTOR3 point = start - triangle.a + displacement * fraction;
	const KRVECTOR3 toB = triangle.b - triangle.a, toC = triangle.c - triangle.a;
	const KRVECTOR3 acrossC = Cross(toC, triangle.normal), acrossB = Cross(triangle.normal, toB);
	const float perArea = 1 / Dot(toB, acrossC);
	const float u = Dot(point, acrossC) * perArea, v = Dot(point, acrossB) * perArea;
	if (u < -RIM || v < -RIM || u + v > 1 + RIM)
		return false;
	hit = {triangle.number, fraction, u, v, approach > 0};
	return true;
}

inline std::optional<TriangleTree::RayHit> TriangleTree::CastRay(KRVECTOR3 start, KRVECTOR3 displacement) const
{
	std::optional<RayHit> nearest;
	Sweep(start, displacement, 0,
	      [&](const Triangle &triangle, float &limit)
	      {
		      if (RayHit hit; Pierces(triangle, start, displacement, limit, hit))
		      {
			      nearest = hit;
			      limit = hit.fraction;
		      }
	      });
	return nearest;
}

inline bool TriangleTree::IsBlocked(KRVECTOR3 start, KRVECTOR3 displacement) const
{
	bool blocked = false;
	Sweep(start, displacement, 0,
	      [&](const Triangle &triangle, float &limit)
	      {
		      if (RayHit hit; Pierces(triangle, start, displacement, limit, hit))
		      {
			      blocked = true;
			      limit = -1;
		      }
	      });
	return blocked;
}
