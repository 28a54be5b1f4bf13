/*
 * Cuts flat convex polygons with half spaces, and mends the seams between them. CutOff does the
 * splitting: Intersect keeps the inner part and Subtract gathers the outer ones. Both go through a
 * Volume from its first half space to its last, so the order that GetVolume and Extrude give it
 * decides where the cuts run. Weld makes nearly equal corners one and gives edges the corners of
 * their neighbours, and Triangulate copes with the straight corners that this adds.
 */
#include "disc/maker/levels/Polygons.h"

#include "engine/foundation/KRMath.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace levels
{
namespace
{
constexpr float TOUCH = 0.001f; // metres within which two places are one

// Gives back what lies outside the half space, and keeps the rest.
Polygon CutOff(Polygon &polygon, const HalfSpace &half)
{
	// Heights are signed distances in metres, for which the normal must have the length 1. A
	// polygon that lies in the plane itself passes the first test and counts as inside.
	const auto height = [&](KRVECTOR3 corner) { return Dot(half.normal, corner) - half.distance; };
	if (std::ranges::all_of(polygon, [&](KRVECTOR3 corner) { return height(corner) < TOUCH; }))
		return {};
	if (std::ranges::all_of(polygon, [&](KRVECTOR3 corner) { return height(corner) > -TOUCH; }))
		return std::exchange(polygon, {});

	Polygon inside, outside;
	for (size_t i = 0; i < polygon.size(); ++i)
	{
		const KRVECTOR3 &from = polygon[i], &to = polygon[(i + 1) % polygon.size()];
		const float a = height(from), b = height(to);
		if (a < TOUCH)
			inside.push_back(from);
		if (a > -TOUCH)
			outside.push_back(from);
		// A corner within TOUCH of the plane has gone to both parts and needs no cut beside it.
		// From a = 3 to b = -1 the cut lies at 3 / 4 of the edge, and both parts get the very same
		// point.
		if (std::min(a, b) <= -TOUCH && std::max(a, b) >= TOUCH)
		{
			inside.push_back(Lerp(from, to, a / (a - b)));
			outside.push_back(inside.back());
		}
	}
	polygon = inside;
	return outside;
}

// Corners in the order of a slanting direction, along which no wall runs: those near an edge are found by bisection.
class CornerList
{
public:
	KRVECTOR3 Merge(KRVECTOR3 corner)
	{
		// The corner that came first stays: later ones within TOUCH take over its exact
		// coordinates.
		for (const KRVECTOR3 &known : GetNear(corner, corner))
			if (Distance(known, corner) < TOUCH)
				return known;
		m_Corners.insert(std::ranges::upper_bound(m_Corners, GetKey(corner), {}, GetKey), corner);
		return corner;
	}

	// In their order from the one end, without the ends
	Polygon GetBetween(KRVECTOR3 from, KRVECTOR3 to) const
	{
		const KRVECTOR3 along = Normalized(to - from);
		const float length = Distance(from, to);
		const auto progress = [&](KRVECTOR3 corner) { return Dot(corner - from, along); };
		Polygon between;
		for (const KRVECTOR3 &corner : GetNear(from, to))
		{
			const float at = progress(corner);
			if (at > TOUCH && at < length - TOUCH && DistanceSquared(from + along * at, corner) < Square(TOUCH / 2))
				between.push_back(corner);
		}
		// The list is ordered by key, which may fall along this edge.
		std::ranges::sort(between, {}, progress);
		return between;
	}

private:
	static float GetKey(KRVECTOR3 corner) { return Dot(corner, {0.8f, 0.55f, 0.2f}); }

	std::span<const KRVECTOR3> GetNear(KRVECTOR3 from, KRVECTOR3 to) const
	{
		// The direction of the key is a little shorter than 1 (about 0.99), so two keys lie no
		// further apart than their corners do. A margin of TOUCH is therefore wide enough.
		const auto [least, most] = std::minmax({GetKey(from), GetKey(to)});
		return {std::ranges::lower_bound(m_Corners, least - TOUCH, {}, GetKey),
		        std::ranges::upper_bound(m_Corners, most + TOUCH, {}, GetKey)};
	}

	std::vector<KRVECTOR3> m_Corners;
};

bool IsOnLine(KRVECTOR3 point, KRVECTOR3 from, KRVECTOR3 to)
{
	return LengthSquared(Cross(point - from, to - from)) <= Square(TOUCH) * DistanceSquared(from, to);
}
} // namespace

KRVECTOR3 GetAreaNormal(const Polygon &polygon)
{
	KRVECTOR3 sum;
	// A fan from the first corner: a square of 2 by 2 metres gives two cross products of length 4,
	// and half their sum is its area, 4.
	for (size_t i = 2; i < polygon.size(); ++i)
		sum += Cross(polygon[i - 1] - polygon[0], polygon[i] - polygon[0]);
	return sum / 2;
}

KRVECTOR3 GetCentre(const Polygon &polygon)
{
	return std::accumulate(polygon.begin(), polygon.end(), KRVECTOR3{}) / static_cast<float>(polygon.size());
}

Polygon Transformed(Polygon polygon, const KRMATRIX &matrix)
{
	for (KRVECTOR3 &corner : polygon)
		corner = TransformPoint(corner, matrix);
	return polygon;
}

Polygon Reversed(Polygon polygon)
{
	// The first edge stays the first, for textures are laid along it.
	std::swap(polygon[0], polygon[1]);
	// Corners 0 1 2 3 become 1 0 3 2.
	std::reverse(polygon.begin() + 2, polygon.end());
	return polygon;
}

Volume GetVolume(const Box &box)
{
	// Top and bottom come first: a wall is then cut into level strips, which a row of windows shares.
	const KRMATRIX frame = box.GetFrame();
	Volume volume;
	for (int axis : {2, 0, 1})
	{
		const KRVECTOR3 normal = frame.GetRow(axis);
		const float low = Dot(normal, frame.GetPos());
		// "At least low" is written as "at most -low" along the opposite normal: a side from 2 to
		// 5 gives the distances -2 and 5.
		volume.push_back({-normal, -low});
		volume.push_back({normal, low + Dot(box.size, GetAxis(axis))});
	}
	return volume;
}

Volume Extrude(const Polygon &front, float depth)
{
	const KRVECTOR3 out = Normalized(GetAreaNormal(front));
	const auto [lowest, highest] = std::ranges::minmax(front, {}, &KRVECTOR3::z);
	Volume volume = {{-WORLD_UP, -lowest.z}, {WORLD_UP, highest.z}};
	for (size_t i = 0; i < front.size(); ++i)
	{
		const KRVECTOR3 normal = Normalized(Cross(front[(i + 1) % front.size()] - front[i], out));
		volume.push_back({normal, Dot(normal, front[i])});
	}
	// Upright sides are cut before slanting ones. The two level cuts stay in front of them, as in
	// GetVolume.
	std::ranges::stable_sort(volume.begin() + 2, volume.end(), {},
	                         [](const HalfSpace &half) { return std::abs(half.normal.z); });
	volume.push_back({out, Dot(out, front[0])});
	volume.push_back({-out, depth - Dot(out, front[0])});
	return volume;
}

bool Contains(const Volume &volume, KRVECTOR3 point)
{
	return std::ranges::all_of(volume,
	                           [&](const HalfSpace &half) { return Dot(half.normal, point) < half.distance + TOUCH; });
}

Polygon Intersect(Polygon polygon, const Volume &volume)
{
	for (const HalfSpace &half : volume)
		if (!polygon.empty())
			CutOff(polygon, half);
	return polygon;
}

std::vector<Polygon> Subtract(const Polygon &polygon, const Volume &volume)
{
	std::vector<Polygon> pieces;
	Polygon inside = polygon;
	for (const HalfSpace &half : volume)
	{
		Polygon outside = CutOff(inside, half);
		// The volume misses the polygon, so the pieces cut off so far are dropped and the polygon
		// stays whole.
		if (inside.empty())
			return {polygon};
		if (!outside.empty())
			pieces.push_back(std::move(outside));
	}
	// What is still inside is the hole, and is not returned. A window in the middle of a wall
	// leaves four pieces: below, above and one on either side.
	return pieces;
}

void Weld(std::span<Polygon *const> polygons)
{
	CornerList corners;
	for (Polygon *polygon : polygons)
		for (KRVECTOR3 &corner : *polygon)
			corner = corners.Merge(corner);

	for (Polygon *polygon : polygons)
	{
		Polygon welded;
		for (size_t i = 0; i < polygon->size(); ++i)
		{
			const KRVECTOR3 &from = (*polygon)[i], &to = (*polygon)[(i + 1) % polygon->size()];
			// Merged corners are equal to the last bit, so a plain comparison finds edges that
			// have shrunk to nothing. A sliver may end with fewer than three corners, of which
			// Triangulate makes no triangle.
			if (from == to)
				continue;
			const Polygon between = corners.GetBetween(from, to);
			welded.push_back(from);
			welded.insert(welded.end(), between.begin(), between.end());
		}
		*polygon = welded;
	}
}

std::vector<std::array<int, 3>> Triangulate(const Polygon &polygon)
{
	std::vector<int> left(polygon.size());
	std::iota(left.begin(), left.end(), 0);
	const auto at = [&](size_t i) { return left[i % left.size()]; };

	std::vector<std::array<int, 3>> triangles;
	while (left.size() >= 3)
	{
		// The ear with the shortest cut, unless all that it leaves is a line
		size_t ear = left.size();
		float shortest = INFINITY;
		for (size_t i = 0; i < left.size(); ++i)
		{
			const KRVECTOR3 &from = polygon[at(i)], &to = polygon[at(i + 2)];
			// Say that 0, 1 and 2 lie on one line and 3 beside it. Ear 0 1 2 has no area, and ear
			// 2 3 0 would leave just 0 1 2, so the cut runs from 1 to 3.
			if (DistanceSquared(from, to) >= shortest || IsOnLine(polygon[at(i + 1)], from, to) ||
			    (left.size() > 3 && IsOnLine(polygon[at(i + 3)], from, to)))
				continue;
			ear = i;
			shortest = DistanceSquared(from, to);
		}
		// Without this the loop would not end when the corners left lie on one line.
		if (ear == left.size())
			break;
		triangles.push_back({at(ear), at(ear + 1), at(ear + 2)});
		left.erase(left.begin() + (ear + 1) % left.size());
	}
	return triangles;
}

} // namespace levels
