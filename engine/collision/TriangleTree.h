#pragma once

#include "engine/foundation/KRMath.h"

#include <array>
#include <cmath>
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

	KRVECTOR3 GetLowest() const { return m_aBoxes.empty() ? KRVECTOR3{} : m_aBoxes[0].GetLowest(0); }
	KRVECTOR3 GetHighest() const { return m_aBoxes.empty() ? KRVECTOR3{} : m_aBoxes[0].GetHighest(0); }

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

	using Four = float __attribute__((vector_size(16))); // the processor computes with all at once

	// Two boxes side by side, for they are always asked together. The root has none beside it.
	struct Boxes
	{
		KRVECTOR3 GetLowest(int side) const { return {x[side], y[side], z[side]}; }
		KRVECTOR3 GetHighest(int side) const { return {x[side + 2], y[side + 2], z[side + 2]}; }

		Four x = {}, y = {}, z = {}; // the lowest of each box, then the highest
		uint32_t first[2] = {};      // a leaf's first triangle, or else the place of its children
		uint32_t count[2] = {};      // of triangles; 0 when it has children
	};

	// A sweep, made ready for the slab test.
	struct Probe
	{
		Probe(KRVECTOR3 start, KRVECTOR3 displacement, float radius);
		std::array<float, 2> Enter(const Boxes &boxes, float limit) const; // the fractions, or MISSED

		Four x, y, z; // the start, shifted so that every box grows by the radius
		KRVECTOR3 inverse;
	};

	static bool Pierces(const Triangle &triangle, KRVECTOR3 start, KRVECTOR3 displacement, float limit, RayHit &hit);

	std::vector<Boxes> m_aBoxes; // the root first
	std::vector<Triangle> m_aTriangles;
};

inline TriangleTree::Probe::Probe(KRVECTOR3 start, KRVECTOR3 displacement, float radius)
    : x{start.x + radius, start.x + radius, start.x - radius, start.x - radius},
      y{start.y + radius, start.y + radius, start.y - radius, start.y - radius}, z{start.z + radius, start.z + radius,
                                                                                   start.z - radius, start.z - radius}
{
	// Huge in place of infinite: 0 times infinity is no number.
	const auto invert = [](float length) { return std::abs(length) > 1e-20f ? 1 / length : 1e20f; };
	inverse = {invert(displacement.x), invert(displacement.y), invert(displacement.z)};
}

inline std::array<float, 2> TriangleTree::Probe::Enter(const Boxes &boxes, float limit) const
{
	const auto least = [](Four a, Four b) { return b < a ? b : a; };
	const auto most = [](Four a, Four b) { return a < b ? b : a; };
	const auto exchange = [](Four four) { return __builtin_shufflevector(four, four, 2, 3, 0, 1); };
	const Four alongX = (boxes.x - x) * inverse.x, alongY = (boxes.y - y) * inverse.y,
	           alongZ = (boxes.z - z) * inverse.z;
	const Four otherX = exchange(alongX), otherY = exchange(alongY), otherZ = exchange(alongZ);
	const Four enter = most(most(least(alongX, otherX), least(alongY, otherY)), most(least(alongZ, otherZ), Four{}));
	const Four leave = least(least(most(alongX, otherX), most(alongY, otherY)),
	                         least(most(alongZ, otherZ), Four{limit, limit, limit, limit}));
	return {enter[0] <= leave[0] ? enter[0] : MISSED, enter[1] <= leave[1] ? enter[1] : MISSED};
}

template <class Test>
void TriangleTree::Sweep(KRVECTOR3 start, KRVECTOR3 displacement, float radius, Test test) const
{
	if (m_aBoxes.empty())
		return;
	struct Waiting
	{
		uint32_t first, count; // as its box has them
		float enter;
	};
	const Probe probe(start, displacement, radius);
	float limit = 1;
	Waiting stack[MAX_DEPTH + 1];
	int waiting = 0;
	stack[waiting++] = {m_aBoxes[0].first[0], m_aBoxes[0].count[0], probe.Enter(m_aBoxes[0], limit)[0]};
	while (waiting > 0)
	{
		Waiting next = stack[--waiting];
		while (next.enter <= limit && next.count == 0)
		{
			const Boxes &children = m_aBoxes[next.first];
			const auto enter = probe.Enter(children, limit);
			const auto side = [&](int i) { return Waiting{children.first[i], children.count[i], enter[i]}; };
			// By branches and not by an index: the processor then goes on into the likely box before it has compared.
			if (enter[1] < enter[0])
			{
				if (enter[0] <= limit)
					stack[waiting++] = side(0);
				next = side(1);
			}
			else
			{
				if (enter[1] <= limit)
					stack[waiting++] = side(1);
				next = side(0);
			}
		}
		if (next.enter <= limit)
			for (uint32_t i = 0; i < next.count; ++i)
				test(m_aTriangles[next.first + i], limit);
	}
}

template <class Visit>
void TriangleTree::ForEachNear(KRVECTOR3 lowest, KRVECTOR3 highest, Visit visit) const
{
	if (m_aBoxes.empty())
		return;
	struct Waiting
	{
		uint32_t boxes;
		int side;
	};
	Waiting stack[MAX_DEPTH + 1];
	int waiting = 0;
	stack[waiting++] = {0, 0};
	while (waiting > 0)
	{
		const auto [number, side] = stack[--waiting];
		const Boxes &boxes = m_aBoxes[number];
		const KRVECTOR3 low = boxes.GetLowest(side), high = boxes.GetHighest(side);
		if (low.x > highest.x || low.y > highest.y || low.z > highest.z || high.x < lowest.x || high.y < lowest.y ||
		    high.z < lowest.z)
			continue;
		for (uint32_t i = 0; i < boxes.count[side]; ++i)
			visit(m_aTriangles[boxes.first[side] + i]);
		if (boxes.count[side] == 0)
		{
			stack[waiting++] = {boxes.first[side], 1};
			stack[waiting++] = {boxes.first[side], 0};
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
