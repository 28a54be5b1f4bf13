/*
 * Meets sweeps and resting spheres with a triangle mesh that a world matrix places. BringIntoTree
 * takes the question into the tree's space, the tree hands over triangles, FirstTouch or TouchAt
 * works out the touch with each, and the best one goes back into the world. During a sweep the
 * limit shrinks with each contact, so later triangles must be met no later than that. The tree
 * holds one use of each material that its file named, and gives them back before a new load and at
 * its own end.
 */
#include "engine/collision/OBBTree.h"

#include "engine/files/GltfFile.h"
#include "engine/foundation/KRMath.h"
#include "engine/render/materials/MaterialManager.h"

#include <algorithm>

namespace
{
using Triangle = TriangleTree::Triangle;

// A touch in the tree's space. One made without values has the fraction NO_CONTACT and stands for
// a miss.
struct Touch
{
	float fraction = NO_CONTACT;
	KRVECTOR3 point, normal;
};

// Fractions are the same in both spaces, so only start, move and radius change. One row's length
// serves as the scale of all axes: a world matrix that doubles sizes turns a radius of 10 into 5.
// A matrix without an inverse gives nothing, and the callers then report no contact.
std::optional<Sweep> BringIntoTree(Sweep sweep, const KRMATRIX &world)
{
	KRMATRIX inverse;
	if (!MatInverse(&inverse, &world))
		return {};
	sweep.start = TransformPoint(sweep.start, inverse);
	sweep.move = TransformDirection(sweep.move, inverse);
	sweep.radius *= Length(inverse.GetRow(0));
	return sweep;
}

// Whether a point lies straight before or behind the triangle. A hair's breadth counts too, so that no ray slips
// between two neighbours.
bool IsOverFace(const Triangle &triangle, KRVECTOR3 point)
{
	constexpr float RIM = 0.002f; // units
	const auto isInside = [&](KRVECTOR3 from, KRVECTOR3 to)
	{
		const KRVECTOR3 edge = to - from;
		// This is the distance inside the edge times the edge's length, so the rim is compared in
		// squares and needs no root.
		const float inward = Dot(Cross(edge, point - from), triangle.normal);
		return inward >= 0 || inward * inward <= RIM * RIM * LengthSquared(edge);
	};
	return isInside(triangle.a, triangle.b) && isInside(triangle.b, triangle.c) && isInside(triangle.c, triangle.a);
}

KRVECTOR3 ClosestOnEdge(KRVECTOR3 from, KRVECTOR3 to, KRVECTOR3 point)
{
	const KRVECTOR3 edge = to - from;
	return from + edge * std::clamp(Dot(point - from, edge) / LengthSquared(edge), 0.0f, 1.0f);
}

// The triangle's nearest point to a sphere's centre, and the way from there to the centre.
Touch TouchAt(const Triangle &triangle, KRVECTOR3 center, float fraction)
{
	// Over the face the normal is the triangle's own; beside it the normal leans from the nearest
	// edge or corner towards the centre.
	if (IsOverFace(triangle, center))
		return {fraction, center - triangle.normal * Dot(center - triangle.a, triangle.normal), triangle.normal};
	KRVECTOR3 closest = ClosestOnEdge(triangle.a, triangle.b, center);
	for (const KRVECTOR3 &point :
	     {ClosestOnEdge(triangle.b, triangle.c, center), ClosestOnEdge(triangle.c, triangle.a, center)})
		if (DistanceSquared(center, point) < DistanceSquared(center, closest))
			closest = point;
	return {fraction, closest, Normalized(center - closest)};
}

// When a point that starts at this offset from a ball's centre enters it; negative when that was before the start.
float EnterBall(KRVECTOR3 offset, KRVECTOR3 displacement, float radius)
{
	const float lengthSquared = LengthSquared(displacement);
	if (lengthSquared == 0)
		return NO_CONTACT;
	const float closest = -Dot(offset, displacement) / lengthSquared;
	const KRVECTOR3 gap = offset + displacement * closest;
	const float room = radius * radius - LengthSquared(gap);
	// A closest approach before the start means that the point is already moving away, so even a
	// start within the ball is free to go.
	return room < 0 || closest < 0 ? NO_CONTACT : closest - std::sqrt(room / lengthSquared);
}

// When the sphere reaches an edge or the corner at its beginning.
float ReachEdge(const Sweep &sweep, KRVECTOR3 from, KRVECTOR3 to)
{
	const KRVECTOR3 edge = to - from, offset = sweep.start - from;
	const float perLength = 1 / LengthSquared(edge);
	const float along = Dot(offset, edge) * perLength, speed = Dot(sweep.move, edge) * perLength;
	// Without the parts along the edge, the edge shrinks to a point and the question to a ball
	// test.
	const float atLine = EnterBall(offset - edge * along, sweep.move - edge * speed, sweep.radius);
	// The touch with the endless line counts only between the edge's ends. Otherwise just the
	// first corner is tried, since the other one begins the triangle's next edge.
	if (atLine >= 0 && atLine <= 1 && along + speed * atLine >= 0 && along + speed * atLine <= 1)
		return atLine;
	return EnterBall(offset, sweep.move, sweep.radius);
}

// The sphere first reaches the triangle's plane. If it is then not over the face, only the edges can stop it.
Touch FirstTouch(const Triangle &triangle, const Sweep &sweep, float limit)
{
	const float height = Dot(sweep.start - triangle.a, triangle.normal);
	const float descent = -Dot(sweep.move, triangle.normal), heightAtLimit = height - descent * limit;
	// A sphere that stays higher than its radius, or stays behind the plane, all the way to the
	// limit is dropped before the costlier tests.
	if (std::min(height, heightAtLimit) > sweep.radius || std::max(height, heightAtLimit) < 0)
		return {};

	if (height > sweep.radius)
	{
		// Height 30, radius 10 and descent 100 give 0.2. The descent is above zero here, because
		// the test above let through only spheres that come down to their radius by the limit.
		const float fraction = (height - sweep.radius) / descent;
		const KRVECTOR3 point = sweep.start + sweep.move * fraction - triangle.normal * sweep.radius;
		if (IsOverFace(triangle, point))
			return {fraction, point, triangle.normal};
	}
	else if (height >= 0)
	{
		const Touch touch = TouchAt(triangle, sweep.start, 0);
		if (height == 0 ? IsOverFace(triangle, sweep.start) : Length(sweep.start - touch.point) <= sweep.radius)
			return touch;
	}
	if (sweep.radius == 0)
		return {};

	const float fraction =
	    std::max(std::min({ReachEdge(sweep, triangle.a, triangle.b), ReachEdge(sweep, triangle.b, triangle.c),
	                       ReachEdge(sweep, triangle.c, triangle.a)}),
	             0.0f);
	// An edge reached with the centre behind the plane does not count, as triangles are met from
	// the front only.
	if (fraction > limit || height - descent * fraction < 0)
		return {};
	return TouchAt(triangle, sweep.start + sweep.move * fraction, fraction);
}

// Whether an edge of the first tree passes through a triangle of the second.
bool EdgesCut(const TriangleTree &tree, const KRMATRIX &world, const TriangleTree &other, const KRMATRIX &otherWorld)
{
	const KRMATRIX toOther = world * Inverse(otherWorld), fromOther = Inverse(toOther);
	// The other tree's box may lie turned in this space, so half its diagonal is taken in all
	// directions: without scaling, a box of 20 by 20 by 10 has a diagonal of 30 and a reach of 15.
	const KRVECTOR3 middle = TransformPoint((other.GetLowest() + other.GetHighest()) * 0.5f, fromOther);
	const float reach = Length(TransformDirection(other.GetHighest() - other.GetLowest(), fromOther)) / 2;
	const KRVECTOR3 around{reach, reach, reach};
	bool cut = false;
	tree.ForEachNear(middle - around, middle + around,
	                 [&](const Triangle &triangle)
	                 {
		                 const KRVECTOR3 a = TransformPoint(triangle.a, toOther),
		                                 b = TransformPoint(triangle.b, toOther),
		                                 c = TransformPoint(triangle.c, toOther);
		                 cut =
		                     cut || other.IsBlocked(a, b - a) || other.IsBlocked(b, c - b) || other.IsBlocked(c, a - c);
	                 });
	return cut;
}
} // namespace

OBBTree::~OBBTree()
{
	Clear();
}

void OBBTree::Clear()
{
	// One release for each load, also where two primitives named the same material.
	for (const int32_t material : m_aMaterials)
		gMaterialManager->ReleaseMaterial(material);
	m_aMaterials.clear();
	m_Triangles = {};
}

bool OBBTree::LoadOBBTree(const char *name)
{
	Clear();
	const std::optional<GltfFile> file = GltfFile::Load("obb", name);
	if (!file)
		return false;

	std::vector<CollisionTriangle> triangles;
	for (const GltfPrimitive &primitive : file->primitives)
	{
		CollisionTriangle triangle;
		// With this flag alone the triangle shares no bit with SWEEP_SHOT or SWEEP_SIGHT.
		if (primitive.material == BARRIER)
			triangle.flags = SWEEP_COLLIDEABLE;
		else if (!primitive.material.empty())
			m_aMaterials.push_back(triangle.material = gMaterialManager->LoadMaterial(primitive.material.c_str()));
		for (size_t i = 0; i < primitive.indices.size(); i += 3)
		{
			triangle.a = primitive.positions[primitive.indices[i]];
			triangle.b = primitive.positions[primitive.indices[i + 1]];
			triangle.c = primitive.positions[primitive.indices[i + 2]];
			triangles.push_back(triangle);
		}
	}
	m_Triangles = TriangleTree(triangles);
	return true;
}

std::optional<TRIANGLE_COLLISION_DATA> OBBTree::SphereIntersectsOBBTree(const Sweep &sweep, const KRMATRIX &world) const
{
	// Sliding along a surface is no contact with it, whatever the last bits say.
	constexpr float LEAST_APPROACH = 1e-5f; // the sine of the angle
	const std::optional<Sweep> inTree = BringIntoTree(sweep, world);
	if (!inTree)
		return {};

	std::optional<TRIANGLE_COLLISION_DATA> contact;
	m_Triangles.Sweep(inTree->start, inTree->move, inTree->radius,
	                  [&](const Triangle &triangle, float &limit)
	                  {
		                  if (!(triangle.flags & sweep.mask))
			                  return;
		                  const Touch touch = FirstTouch(triangle, *inTree, limit);
		                  // A move of 100 units must approach the surface by more than 0.001. A
		                  // move of zero does not pass either; a sphere at rest is a question for
		                  // SphereIntersectsOBBTree_Contact.
		                  if (touch.fraction > limit || !sweep.Counts(touch.fraction) ||
		                      !(-Dot(inTree->move, touch.normal) > LEAST_APPROACH * Length(inTree->move)))
			                  return;
		                  contact = {.normal = touch.normal,
		                             .point = touch.point,
		                             .fraction = touch.fraction,
		                             .material = triangle.material};
		                  // A later triangle at the same fraction still replaces this contact; one
		                  // farther off does not.
		                  limit = touch.fraction;
	                  });
	if (contact)
		contact->TransformContact(world);
	return contact;
}

std::optional<TRIANGLE_COLLISION_DATA>
OBBTree::SphereIntersectsOBBTree_Contact(KRVECTOR3 center, float radius, const KRMATRIX &world, uint32_t mask) const
{
	const std::optional<Sweep> sphere = BringIntoTree({center, {}, radius}, world);
	if (!sphere)
		return {};

	const KRVECTOR3 around{sphere->radius, sphere->radius, sphere->radius};
	std::optional<TRIANGLE_COLLISION_DATA> contact;
	int32_t count = 0;
	float nearest = FLT_MAX;
	m_Triangles.ForEachNear(sphere->start - around, sphere->start + around,
	                        [&](const Triangle &triangle)
	                        {
		                        if (!(triangle.flags & mask) || Dot(sphere->start - triangle.a, triangle.normal) < 0)
			                        return;
		                        const Touch touch = TouchAt(triangle, sphere->start, 0);
		                        const float distance = Length(sphere->start - touch.point);
		                        if (distance > sphere->radius)
			                        return;
		                        ++count;
		                        // Of equal distances the first is kept, as on an edge that two
		                        // triangles share, but both are in the count.
		                        if (distance >= nearest)
			                        return;
		                        nearest = distance;
		                        contact = {.normal = touch.normal, .point = touch.point, .material = triangle.material};
	                        });
	if (contact)
	{
		contact->contactCount = count;
		contact->TransformContact(world);
	}
	return contact;
}

bool OBBTree::DebugTestIntersect(const OBBTree &other, const KRMATRIX &otherWorld, const KRMATRIX &world) const
{
	// Both ways are needed: when a small triangle pierces the middle of a large one, only the
	// small one's edges pass through the other.
	return EdgesCut(m_Triangles, world, other.m_Triangles, otherWorld) ||
	       EdgesCut(other.m_Triangles, otherWorld, m_Triangles, world);
}
