/*
 * Keeps one outline flat, with its height held apart, and derives the rest from its vertices:
 * direction, hull marks, centre, radius and corner nodes. Changing the vertices calls for Survey,
 * which builds the corner nodes anew, so pointers to the old ones die. SetTransform instead moves
 * the existing nodes, and links between them survive. The point and segment tests mostly start
 * with a cheap comparison against the radius before they go through the edges.
 */
#include "game/ai/navigation/Obstacle.h"

#include "engine/foundation/KRMath.h"
#include "engine/scene/level/PortalNode.h"

#include <algorithm>

namespace
{
constexpr float RADIUS_MARGIN = 30;
constexpr float LOOKOUT_DISTANCE = 0.5f; // from a corner
constexpr float PUSH_DISTANCE = 4;       // from the edge that a point is pushed over
constexpr float PORTAL_NODE_SPACING = 40;
constexpr float SHORTEST_EDGE = 2;
} // namespace

Obstacle::Obstacle(std::string name, Outline vertices, float height)
    : m_sName(std::move(name)), m_aVertices(std::move(vertices)), m_fBaseHeight(height), m_fWorldHeight(height)
{
	for (KRVECTOR3 &vertex : m_aVertices)
		vertex.z = 0;
	Survey();
}

// Everything that follows from the vertices.
void Obstacle::Survey()
{
	// The same outline has the opposite sign of area once it is mirrored, so the test turns round
	// with it. The hull marks must be made before the corners, which copy them.
	const float area = GetSignedArea(m_aVertices);
	m_bInverted = m_bMirrored ? area > 0 : area < 0;
	m_abOnHull = MarkConvexHull(m_aVertices);
	CalculateBoundingInformation();
	CreateAStarNodesFromConvexVertices();
}

void Obstacle::CalculateBoundingInformation()
{
	m_vCentre = {};
	m_fRadius = 0;
	// The mean of the vertices, not of the area. Corners at (±40, ±30) give the centre (0, 0), a
	// distance of 50 and a radius of 80.
	for (const KRVECTOR3 &vertex : m_aVertices)
		m_vCentre += vertex / m_aVertices.size();
	for (const KRVECTOR3 &vertex : m_aVertices)
		m_fRadius = std::max(m_fRadius, Distance(m_vCentre, vertex) + RADIUS_MARGIN);
}

// A shortest path turns only where the outline juts into the free ground.
void Obstacle::CreateAStarNodesFromConvexVertices()
{
	m_aCorners.clear();
	const size_t count = m_aVertices.size();
	for (size_t i = 0; i < count; ++i)
	{
		// Positive for a left turn. A square that runs counterclockwise gets four nodes, an L
		// shape five of its six, without the inner corner. A vertex on a straight line gives 0 and
		// keeps its node. An inverted outline runs the other way, so the same test finds the
		// corners that jut into its inside.
		const float turn =
		    SideOfLine(m_aVertices[(i + count - 1) % count], m_aVertices[i], m_aVertices[(i + 1) % count]);
		if (m_bMirrored ? turn > 0 : turn < 0)
			continue;
		AStarNode &corner = m_aCorners.emplace_back();
		corner.vertex = i;
		corner.onHull = m_abOnHull[i];
		PlaceCorner(corner);
	}
	// The new nodes do not know yet where they belong.
	Number(m_nSpace, m_nIndex);
}

void Obstacle::Number(int32_t space, int32_t index)
{
	m_nSpace = space;
	m_nIndex = index;
	const auto number = [&](AStarNode &node)
	{
		node.space = space;
		node.obstacle = index;
	};
	for (AStarNode &corner : m_aCorners)
		number(corner);
	for (const auto &portal : m_aPortals)
		number(*portal);
}

void Obstacle::PlaceCorner(AStarNode &corner) const
{
	const size_t before = (corner.vertex + m_aVertices.size() - 1) % m_aVertices.size();
	// Both normals point to the free ground. With (0, -1) and (1, 0) the lookout lies about (0.35,
	// -0.35) from the corner.
	const KRVECTOR3 first = RightOf(GetFacingEdge(before)), second = RightOf(GetFacingEdge(corner.vertex));
	corner.position = Flat(m_aVertices[corner.vertex]);
	corner.normals[0] = {first.x, first.y};
	corner.normals[1] = {second.x, second.y};
	// Where the outline runs out and straight back, the normals cancel and give no direction; the
	// lookout then goes on along the edge that leads to the tip.
	const bool isSpike = first + second == KRVECTOR3{};
	corner.lookout = corner.position +
	                 Normalized(isSpike ? corner.position - m_aVertices[before] : first + second) * LOOKOUT_DISTANCE;
}

OutlineEdge Obstacle::GetFacingEdge(size_t index) const
{
	const OutlineEdge edge = GetEdge(m_aVertices, index);
	// Mirroring swaps left and right, and swapping the ends undoes that for callers that use
	// RightOf.
	return m_bMirrored ? OutlineEdge{edge.to, edge.from} : edge;
}

bool Obstacle::IsOutOfReach(KRVECTOR3 point) const
{
	return LengthSquared(Flat(point - m_vCentre)) > Square(m_fRadius);
}

bool Obstacle::PointInsideHull(KRVECTOR3 point) const
{
	if (IsOutOfReach(point))
		return false;
	Outline hull;
	for (size_t i = 0; i < m_aVertices.size(); ++i)
		if (m_abOnHull[i])
			hull.push_back(m_aVertices[i]);
	// The test below needs a counterclockwise hull. The outline runs clockwise if it is either
	// inverted or mirrored, but not if it is both.
	if (m_bInverted != m_bMirrored)
		std::ranges::reverse(hull);
	for (size_t i = 0; i < hull.size(); ++i)
	{
		++gOutlineTests.pointSides;
		// A point exactly on the hull's edge counts as inside.
		if (SideOfLine(hull[i], GetEdge(hull, i).to, point) < 0)
			return false;
	}
	return true;
}

bool Obstacle::PointInsideObstacle(KRVECTOR3 point) const
{
	return !IsOutOfReach(point) && IsInsideOutline(m_aVertices, point);
}

std::optional<Obstacle::Crossing> Obstacle::SegmentIntersectsObstacle(KRVECTOR3 a, KRVECTOR3 b) const
{
	// If even the point of the segment closest to the centre is too far away, no edge can be met.
	if (IsOutOfReach(ClosestPointOnEdge({a, b}, m_vCentre)))
		return std::nullopt;

	std::optional<Crossing> nearest;
	float nearestShare = 0;
	for (size_t i = 0; i < m_aVertices.size(); ++i)
	{
		const OutlineEdge edge = GetEdge(m_aVertices, i);
		if (!SegmentsMeet(a, b, edge))
			continue;
		const float before = SideOfLine(edge.from, edge.to, a);
		// The sides are proportional to the distances from the edge: 3 at a and -1 at b give 3 / 4
		// of the way. A start on the edge's line counts as 0, which also avoids 0 / 0 when the
		// segment runs along it.
		const float share = before == 0 ? 0 : before / (before - SideOfLine(edge.from, edge.to, b));
		// In a tie, as at a shared vertex, the earlier edge stays.
		if (!nearest || share < nearestShare)
		{
			nearest = {Flat(Lerp(a, b, share)), i};
			nearestShare = share;
		}
	}
	return nearest;
}

std::optional<Obstacle::NearestEdge> Obstacle::GetNearestEdgeToPoint(KRVECTOR3 point) const
{
	std::optional<NearestEdge> nearest;
	for (size_t i = 0; i < m_aVertices.size(); ++i)
	{
		const OutlineEdge edge = GetFacingEdge(i);
		const KRVECTOR3 closest = ClosestPointOnEdge(edge, point);
		const float distanceSquared = DistanceSquared(closest, Flat(point));
		if (!nearest || distanceSquared < nearest->distanceSquared)
			nearest = {edge, closest, distanceSquared};
	}
	return nearest;
}

KRVECTOR3 Obstacle::PushPointOutsideObstacle(KRVECTOR3 point) const
{
	const std::optional<NearestEdge> nearest = GetNearestEdgeToPoint(point);
	// Measured from the edge, not from the point: one that is already outside also ends up 4 units
	// from the outline.
	return nearest ? nearest->point + RightOf(nearest->edge) * PUSH_DISTANCE : point;
}

bool Obstacle::IntersectsObstacle(const Obstacle &other) const
{
	if (Distance(m_vCentre, other.m_vCentre) > m_fRadius + other.m_fRadius)
		return false;
	// Only outlines that touch or cross count. One that lies wholly within the other gives false.
	for (size_t i = 0; i < m_aVertices.size(); ++i)
		if (other.SegmentIntersectsObstacle(m_aVertices[i], GetEdge(m_aVertices, i).to))
			return true;
	return false;
}

bool Obstacle::IsEnclosedByObstacle(const Obstacle &other) const
{
	// The other hull is convex, so if the hull vertices are inside it, the rest is too.
	for (size_t i = 0; i < m_aVertices.size(); ++i)
		if (m_abOnHull[i] && !other.PointInsideHull(m_aVertices[i]))
			return false;
	return true;
}

AStarNode *Obstacle::GetNodeByIndicies(uint32_t index, uint16_t kind)
{
	// An index of -1 arrives here as a huge unsigned number and so finds nothing.
	if (kind & ASTAR_PORTAL)
		return index < m_aPortals.size() ? m_aPortals[index].get() : nullptr;
	return index < m_aCorners.size() ? &m_aCorners[index] : nullptr;
}

int32_t Obstacle::GetAStarNodeIndex(const AStarNode &node) const
{
	const size_t count = node.IsPortal() ? m_aPortals.size() : m_aCorners.size();
	// Compares addresses, so a copy of a node is not found.
	for (size_t i = 0; i < count; ++i)
		if (&node == (node.IsPortal() ? m_aPortals[i].get() : &m_aCorners[i]))
			return i;
	return -1;
}

PortalAStarNode &Obstacle::AddPortalAStarNode(KRVECTOR3 position, uint16_t kind)
{
	PortalAStarNode &node = *m_aPortals.emplace_back(std::make_unique<PortalAStarNode>());
	node.position = node.lookout = Flat(position);
	node.kind |= kind;
	node.space = m_nSpace;
	node.obstacle = m_nIndex;
	return node;
}

void Obstacle::AddPortalNode(PortalNode &portal)
{
	const KRVECTOR3 centre = Flat(portal.GetPos());
	AddPortalAStarNode(centre, ASTAR_PORTAL).owner = &portal;
	// Goes from the centre to both ends. With 100 units to each side there are nodes at 40 and 80,
	// five in all; with less than 40 only the centre has one.
	for (const int corner : {0, 2})
	{
		const KRVECTOR3 toEnd = Flat(portal.GetWorldCorners()[corner]) - centre;
		for (float way = PORTAL_NODE_SPACING; way <= Length(toEnd); way += PORTAL_NODE_SPACING)
			AddPortalAStarNode(centre + Normalized(toEnd) * way, ASTAR_PORTAL).owner = &portal;
	}
}

void Obstacle::SetTransform(const KRMATRIX &transform)
{
	// The vertices are already in their former place, so they need only the step from the old
	// transform to the new one.
	KRMATRIX change;
	MatInverse(&change, &m_Transform);
	MatMultiply(&change, &change, &transform);
	const auto move = [&](KRVECTOR3 &point)
	{
		Vec3Transform(&point, &change);
		point.z = 0;
	};

	std::ranges::for_each(m_aVertices, move);
	// A negative determinant of the flat part means a mirroring; a second one cancels the first.
	// It must be settled before PlaceCorner, which asks for the facing edges.
	if (change.m[0][0] * change.m[1][1] < change.m[0][1] * change.m[1][0])
		m_bMirrored = !m_bMirrored;
	for (const auto &portal : m_aPortals)
	{
		move(portal->position);
		portal->lookout = portal->position;
	}
	for (AStarNode &corner : m_aCorners)
		PlaceCorner(corner);
	// The height goes into the world height and is taken out of the kept transform, so the next
	// change starts from a flat one.
	m_fWorldHeight = m_fBaseHeight + transform.m[3][2];
	m_Transform = transform;
	m_Transform.m[3][2] = 0;
	CalculateBoundingInformation();
}

void Obstacle::EliminateTinyEdges()
{
	Outline kept;
	for (const KRVECTOR3 &vertex : m_aVertices)
	{
		// The later vertex replaces the earlier. A run at 0, 1 and 2.5 shrinks to the one at 2.5,
		// since each is closer than 2 to the last one kept.
		if (!kept.empty() && Distance(kept.back(), vertex) < SHORTEST_EDGE)
			kept.pop_back();
		kept.push_back(vertex);
	}
	// Without a change the nodes keep their links, and an outline that would fall below a triangle
	// stays as it was.
	if (kept.size() == m_aVertices.size() || kept.size() < 3)
		return;
	m_aVertices = std::move(kept);
	Survey();
}
