/*
 * Keeps a flat rectangle around a vehicle and answers how to get round or out of it. Fit sets the
 * extent in the vehicle's axes and Enclose can widen it. Update must follow either, and each move
 * of the vehicle, because PushPointOutside and Intersects read only the corners it puts in the
 * world.
 */
#include "game/vehicles/PathingBox.h"

#include "engine/collision/BoundingVolumes.h"
#include "engine/foundation/KRMath.h"

#include <algorithm>

namespace
{
constexpr KRVECTOR3 MARGIN = {12, 12, 0};
constexpr float BOARDING_DISTANCE = 10, BEYOND_EDGE = 2, BEYOND_CORNER = 5;
} // namespace

void PathingBox::Fit(const BoxBVol &box)
{
	m_vLowest = Flat(box.placement.GetPos() - box.halfSize) - MARGIN;
	m_vHighest = Flat(box.placement.GetPos() + box.halfSize) + MARGIN;
}

// A torn-off door would catch whoever brushes along it, so here the margin is a man's whole half width.
void PathingBox::Enclose(const KRBoundingBox &bounds)
{
	constexpr float CLEARANCE = 16;
	m_vLowest = {std::min(m_vLowest.x, bounds.min.x - CLEARANCE), std::min(m_vLowest.y, bounds.min.y - CLEARANCE), 0};
	m_vHighest = {std::max(m_vHighest.x, bounds.max.x + CLEARANCE), std::max(m_vHighest.y, bounds.max.y + CLEARANCE),
	              0};
}

void PathingBox::Update(const KRMATRIX &world)
{
	m_aCorners = {m_vLowest, {m_vHighest.x, m_vLowest.y, 0}, m_vHighest, {m_vLowest.x, m_vHighest.y, 0}};
	for (KRVECTOR3 &corner : m_aCorners)
		corner = TransformPoint(corner, world);
	m_vOrigin = world.GetPos();
}

KRVECTOR3 PathingBox::GetRearPoint() const
{
	return {m_vLowest.x - BOARDING_DISTANCE, 0, 0};
}

float PathingBox::GetRadius() const
{
	// The origin need not be in the middle, so the farther side counts on each axis: x from -80 to
	// 100 and y from -40 to 40 give hypot(100, 40), about 108.
	return std::hypot(std::max(-m_vLowest.x, m_vHighest.x), std::max(-m_vLowest.y, m_vHighest.y));
}

// Of two edges that are as near, the first counts: rear, left, front, right.
bool PathingBox::PushPointOutside(KRVECTOR3 *point) const
{
	float least = INFINITY;
	KRVECTOR3 way;
	for (size_t edge = m_aCorners.size(); edge-- > 0;)
	{
		const KRVECTOR3 start = m_aCorners[edge], end = m_aCorners[(edge + 1) % m_aCorners.size()];
		const KRVECTOR3 outwards = Normalized(Cross(end - start, WORLD_UP));
		// Depth is above 0 on the inner side, so one edge with 0 or less proves the point outside.
		// A point 3 units inside its nearest edge is moved by 5.
		const float depth = Dot(start - *point, outwards);
		if (depth <= 0)
			return false;
		if (depth < least)
		{
			least = depth;
			way = outwards * (depth + BEYOND_EDGE);
		}
	}
	*point += way;
	return true;
}

bool PathingBox::Intersects(KRVECTOR3 from, KRVECTOR3 to, KRVECTOR3 *corner) const
{
	// Before Fit both ends are equal, and such a box blocks nobody.
	if (m_vLowest == m_vHighest)
		return false;
	float first = INFINITY;
	for (size_t edge = 0; edge < m_aCorners.size(); ++edge)
	{
		const KRVECTOR3 start = m_aCorners[edge], end = m_aCorners[(edge + 1) % m_aCorners.size()];
		float fraction = 0;
		if (!SegmentIntersectsSegment(from, to, start, end, nullptr, &fraction, nullptr, false) || fraction >= first)
			continue;
		first = fraction;
		// The detour goes by whichever end of the crossed edge lies more in the direction of
		// travel.
		const KRVECTOR3 ahead = Dot(Flat(end - start), to - from) > 0 ? end : start;
		if (corner)
			*corner = ahead + Normalized(ahead - m_vOrigin) * BEYOND_CORNER;
	}
	return first != INFINITY;
}
