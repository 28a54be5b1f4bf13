/*
 * Holds the sweeps, rays and overlap tests against slow reference answers and against cases worked
 * out by hand. Scattered triangles are compared with CreepTo or with a loop over the whole list,
 * small scenes with fractions from a table. GetFraction turns a missing contact into NO_CONTACT,
 * which the references answer too, so that hits and misses compare as plain numbers. The random
 * numbers come from a fixed seed, so that a failure can be repeated.
 */
#include "engine/collision/Collision.h"

#include "engine/collision/CharacterOBB.h"
#include "engine/collision/OBBTree.h"
#include "engine/foundation/KRMath.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace
{
class Collision : public testing::Test
{
protected:
	// Both ends can come up: from 0.5 to 30, a remainder of 50000 gives 15.25.
	float Number(float from, float to) { return from + (to - from) * (m_Random() % 100001) / 100000; }
	// Braces are evaluated from left to right, which keeps the order of the draws fixed.
	KRVECTOR3 Vector(float size) { return {Number(-size, size), Number(-size, size), Number(-size, size)}; }

	std::vector<CollisionTriangle> ScatterTriangles(int count)
	{
		std::vector<CollisionTriangle> triangles;
		for (int32_t i = 0; i < count; ++i)
		{
			const KRVECTOR3 middle = Vector(200);
			// The material is the triangle's index, by which a test finds the triangle that was
			// hit.
			triangles.push_back({middle + Vector(50), middle + Vector(50), middle + Vector(50), i});
		}
		return triangles;
	}

	// The framework makes a new fixture for each test, so every test starts the same row of
	// numbers, whichever ran before.
	std::mt19937 m_Random{7};
};

void ExpectNear(KRVECTOR3 actual, KRVECTOR3 expected)
{
	EXPECT_LT(Length(actual - expected), 0.01f) << actual.x << " " << actual.y << " " << actual.z;
}

// Turns about the origin first and moves afterwards, so the position itself is not turned.
KRMATRIX TurnedAndMoved(float angle, KRVECTOR3 position)
{
	return RotationZ(angle) * Translation(position);
}

// A square of 200 units at this height, facing up.
std::vector<CollisionTriangle> Floor(float z, uint32_t flags = ~0u)
{
	// The two triangles share the diagonal where x equals y, the seam that the cases below aim at.
	return {{{-100, -100, z}, {100, -100, z}, {100, 100, z}, -1, flags},
	        {{-100, -100, z}, {100, 100, z}, {-100, 100, z}, -1, flags}};
}

float GetFraction(const std::optional<TRIANGLE_COLLISION_DATA> &contact)
{
	return contact ? contact->fraction : NO_CONTACT;
}

KRVECTOR3 NormalOf(const CollisionTriangle &triangle)
{
	return Normalized(Cross(triangle.b - triangle.a, triangle.c - triangle.a));
}

// Looks straight along the normal first. That direction has length one, so the ray's parameter is
// the distance, negative for a point behind. If the foot lies outside the triangle, the nearest
// point is on an edge.
float DistanceTo(const CollisionTriangle &triangle, KRVECTOR3 point)
{
	float distance;
	if (RayIntersectsTriangle(point, -NormalOf(triangle), triangle.a, triangle.b, triangle.c, &distance))
		return std::abs(distance);
	// The first corner comes again at the end to close the third edge.
	const KRVECTOR3 corners[] = {triangle.a, triangle.b, triangle.c, triangle.a};
	distance = FLT_MAX;
	for (int i = 0; i < 3; ++i)
	{
		KRVECTOR3 closest;
		FindClosestPointOnLineSegment(point, corners[i], corners[i + 1], &closest, nullptr);
		distance = std::min(distance, Length(point - closest));
	}
	return distance;
}

// The slow way: the sphere creeps on by as much as there is room, until there is none.
float CreepTo(const CollisionTriangle &triangle, KRVECTOR3 start, KRVECTOR3 move, float radius)
{
	// No step can pass the triangle, since the distance shrinks by no more than the way gone. With
	// 25 units of room and a move of 100, the fraction grows by 0.25.
	for (float fraction = 0; fraction <= 1;)
	{
		const KRVECTOR3 center = start + move * fraction;
		const float room = DistanceTo(triangle, center) - radius;
		// Slanting approaches only shrink the room and never use it up, so a small rest counts as
		// touching.
		if (room > 1e-4f)
		{
			fraction += room / Length(move);
			continue;
		}
		// The first touch decides. It counts only if the centre is in front and a hundredth of a
		// unit further on is closer still; otherwise the triangle is missed for good.
		const bool inFront = Dot(center - triangle.a, NormalOf(triangle)) >= 0;
		const bool nearing = DistanceTo(triangle, center + Normalized(move) * 0.01f) - radius < room;
		return inFront && nearing ? fraction : NO_CONTACT;
	}
	return NO_CONTACT;
}
} // namespace

TEST_F(Collision, SpheresStopWhereCreepingOnesDo)
{
	const std::vector<CollisionTriangle> triangles = ScatterTriangles(150);
	const OBBTree tree(triangles);
	const KRMATRIX world = TurnedAndMoved(0.7f, {500, -300, 40});
	int hits = 0, hitsAtOnce = 0;
	for (int i = 0; i < 400; ++i)
	{
		const KRVECTOR3 start = Vector(200), move = Vector(200);
		const float radius = Number(0.5f, 30);
		// Taking the least works only while NO_CONTACT is greater than any fraction.
		float expected = NO_CONTACT;
		for (const CollisionTriangle &triangle : triangles)
			expected = std::min(expected, CreepTo(triangle, start, move, radius));

		// The expected fraction was found in the tree's own space. Turning and moving keep
		// lengths, so fraction and radius hold in the world as well.
		const Sweep sweep{TransformPoint(start, world), TransformDirection(move, world), radius, SWEEP_SHOOTABLE};
		const auto hit = tree.SphereIntersectsOBBTree(sweep, world);
		ASSERT_EQ(hit.has_value(), expected != NO_CONTACT) << i;
		if (!hit)
			continue;
		ASSERT_NEAR(hit->fraction, expected, 1e-3f) << i;
		EXPECT_LT(DistanceTo(triangles[hit->material], TransformPoint(hit->point, Inverse(world))), 0.01f);
		// A sphere that overlaps from the start may be sunk in, and then its centre is not one
		// radius from the point.
		if (expected > 0)
			ExpectNear(hit->point + hit->normal * radius, sweep.start + sweep.move * hit->fraction);
		++(expected > 0 ? hits : hitsAtOnce);
	}
	// Without enough hits of both kinds the loop could pass having compared next to nothing.
	EXPECT_GT(hits, 100);
	EXPECT_GT(hitsAtOnce, 10);
}

TEST_F(Collision, RaysFindWhatATestOfEveryTriangleFinds)
{
	std::vector<CollisionTriangle> triangles = ScatterTriangles(500);
	triangles[3].b = triangles[3].a; // left out, and yet the others keep their numbers
	const OBBTree tree(triangles);
	for (int i = 0; i < 500; ++i)
	{
		// Every fifth ray goes straight down, so that two parts of its displacement are 0, a case
		// of its own in the slab test.
		const KRVECTOR3 start = Vector(200), move = i % 5 ? Vector(300) : KRVECTOR3{0, 0, -300};
		float front = NO_CONTACT, back = NO_CONTACT, t;
		for (const auto &[a, b, c, material, flags] : triangles)
		{
			if (RayIntersectsTriangle(start, move, a, b, c, &t) && t >= 0 && t <= 1)
				front = std::min(front, t);
			// Two corners exchanged turn the triangle round, so this finds hits from behind.
			if (RayIntersectsTriangle(start, move, a, c, b, &t) && t >= 0 && t <= 1)
				back = std::min(back, t);
		}
		// With radius 0 the sweep is a ray that meets fronts only, while CastRay below meets both
		// sides.
		EXPECT_NEAR(GetFraction(tree.SphereIntersectsOBBTree({start, move, 0, SWEEP_SHOOTABLE}, {})), front, 1e-4f);

		const std::optional<TriangleTree::RayHit> hit = tree.GetTriangleTree().CastRay(start, move);
		ASSERT_EQ(hit.has_value(), std::min(front, back) != NO_CONTACT);
		EXPECT_EQ(tree.GetTriangleTree().IsBlocked(start, move), hit.has_value());
		if (!hit)
			continue;
		const auto &[a, b, c, material, flags] = triangles[hit->triangle];
		// Rebuilds the point from the shares of b and c, which checks u, v and the triangle's
		// number together.
		ExpectNear(a + (b - a) * hit->u + (c - a) * hit->v, start + move * std::min(front, back));
		EXPECT_EQ(hit->front, front < back);
	}
}

TEST_F(Collision, AFloorStopsOnlyWhatComesDownOnIt)
{
	// Against the edge, a sphere of radius 10 at height 6 reaches 8 units sideways. It stops at x
	// = -108, after 50 of its 100 units. The portal cases would both hit at 0.5; a minFraction of
	// 0.6 rules that out, one of 0.4 does not.
	const struct
	{
		const char *what;
		KRVECTOR3 start, move;
		float radius, minFraction, fraction;
	} CASES[] = {
	    {"a ray down the seam", {30, 30, 50}, {-7, -7, -100}, 0, 0, 0.5f},
	    {"a ray from the surface", {10, 0, 0}, {0, 0, -100}, 0, 0, 0},
	    {"from below", {0, 0, -50}, {0, 0, 100}, 10, 0, NO_CONTACT},
	    {"touching, and pressing on", {10, 0, 8}, {0, 0, -100}, 10, 0, 0},
	    {"touching, and leaving", {10, 0, 8}, {0, 0, 100}, 10, 0, NO_CONTACT},
	    {"rolling across the seam", {-50, 0, 10}, {100, 0, 0}, 10, 0, NO_CONTACT},
	    {"against the edge", {-158, 0, 6}, {100, 0, 0}, 10, 0, 0.5f},
	    {"standing still", {10, 0, 8}, {}, 10, 0, NO_CONTACT},
	    {"before the portal", {50, 0, 60}, {0, 0, -100}, 10, 0.6f, NO_CONTACT},
	    {"behind the portal", {50, 0, 60}, {0, 0, -100}, 10, 0.4f, 0.5f},
	};
	const OBBTree floor(Floor(0));
	for (const auto &each : CASES)
	{
		Sweep sweep{each.start, each.move, each.radius, SWEEP_SHOOTABLE};
		sweep.minFraction = each.minFraction;
		EXPECT_NEAR(GetFraction(floor.SphereIntersectsOBBTree(sweep, {})), each.fraction, 1e-5f) << each.what;
	}
}

TEST_F(Collision, TreesMindMaskAndScale)
{
	// Doubled, the floor lies at 20 and reaches to 200, so x = 150 is above it. The radius is not
	// scaled: the centre stops at 30, after 70 of 100 units.
	const OBBTree fence(Floor(10, SWEEP_COLLIDEABLE));
	KRMATRIX world;
	world.m[0][0] = world.m[1][1] = world.m[2][2] = 2;
	EXPECT_FALSE(fence.SphereIntersectsOBBTree({{150, 0, 100}, {0, 0, -100}, 10, SWEEP_SHOT}, world));
	const auto hit = fence.SphereIntersectsOBBTree({{150, 0, 100}, {0, 0, -100}, 10, SWEEP_COLLIDEABLE}, world);
	ASSERT_TRUE(hit);
	EXPECT_NEAR(hit->fraction, 0.7f, 1e-5f);
	ExpectNear(hit->point, {150, 0, 20});
	ExpectNear(hit->normal, {0, 0, 1});
	EXPECT_FALSE(OBBTree().SphereIntersectsOBBTree({{}, {0, 0, -100}, 10, SWEEP_EVERYTHING}, {}));
}

TEST_F(Collision, ThingsAtRestTouch)
{
	const OBBTree floor(Floor(0));
	// The sphere reaches both triangles, hence two contacts. The one at x = 130 is about 42.4 from
	// the edge, more than its radius of 40.
	const auto touch = floor.SphereIntersectsOBBTree_Contact({5, 0, 20}, 40, {}, SWEEP_SHOT);
	ASSERT_TRUE(touch);
	EXPECT_EQ(touch->contactCount, 2);
	ExpectNear(touch->point, {5, 0, 0});
	EXPECT_FALSE(floor.SphereIntersectsOBBTree_Contact({130, 0, 30}, 40, {}, SWEEP_SHOT));

	const std::vector<CollisionTriangle> spike = {{{50, 0, -5}, {55, 0, 5}, {45, 0, 5}}};
	EXPECT_TRUE(floor.DebugTestIntersect(OBBTree(spike), {}, {}));
	EXPECT_TRUE(
	    OBBTree(spike).DebugTestIntersect(floor, TurnedAndMoved(1, {0, 0, 104}), TurnedAndMoved(0, {0, 0, 100})));
	// The spike reaches from -5 to 5, so 6 units between the two leave a gap of 1.
	EXPECT_FALSE(floor.DebugTestIntersect(OBBTree(spike), TurnedAndMoved(0, {0, 0, 6}), {}));

	const KRMATRIX quarterTurn = TurnedAndMoved(PI / 2, {100, 0, 0});
	// Turned, the box covers x from 95 to 105 and y from -10 to 30. The point is 30 and 40 away,
	// thus 50, less the radius of 2. The next point lies inside and gives 0.
	EXPECT_NEAR(SphereToBoxDistance({135, 70, 0}, 2, quarterTurn, {10, 0, 0}, {20, 5, 5}), 48, 1e-3f);
	EXPECT_EQ(SphereToBoxDistance({100, 25, 0}, 0, quarterTurn, {10, 0, 0}, {20, 5, 5}), 0);
	// The centres are 5 apart, so radii of 2 and 3 just touch, and that counts.
	EXPECT_TRUE(SphereIntersectsSphere({}, 2, {3, 4, 0}, 3));
	EXPECT_FALSE(SphereIntersectsSphere({}, 1.9f, {3, 4, 0}, 3));
}

TEST_F(Collision, SweepsMeetSpheresAndCylinders)
{
	const struct
	{
		const char *what;
		KRVECTOR3 start, move;
		float sphere, cylinder; // both of radius 10 around the origin, the cylinder 40 long
	} CASES[] = {
	    {"from the side", {-60, 0, 0}, {100, 0, 0}, 0.5f, 0.5f},
	    {"from above", {0, 0, 60}, {0, 0, -100}, 0.5f, 0.4f},
	    {"over the sphere", {-60, 0, 15}, {100, 0, 0}, NO_CONTACT, 0.5f},
	    {"too short", {-60, 0, 0}, {49, 0, 0}, NO_CONTACT, NO_CONTACT},
	    {"away", {-60, 0, 0}, {-100, 0, 0}, NO_CONTACT, NO_CONTACT},
	    {"from inside", {1, 0, 0}, {100, 0, 0}, 0, 0},
	    {"standing inside", {1, 0, 0}, {}, 0, 0},
	    {"grazing from afar", {-50000, 9.99f, 0}, {100000, 0, 0}, 0.5f, 0.5f},
	    {"passing from afar", {-50000, 10.01f, 0}, {100000, 0, 0}, NO_CONTACT, NO_CONTACT},
	};
	for (const auto &each : CASES)
	{
		const Sweep sweep{each.start, each.move, 2};
		// The sweep's radius of 2 is added to the sphere's 8 but not to the cylinder's 10, so both
		// are met at x = -10.
		EXPECT_NEAR(GetFraction(CapsuleIntersectsSphere(sweep, {}, 8)), each.sphere, 1e-4f) << each.what;
		EXPECT_NEAR(GetFraction(RayIntersectsCylinder(sweep, {}, nullptr, 40, 10)), each.cylinder, 1e-4f) << each.what;
	}
}

TEST_F(Collision, TheNearestHitBoxNamesItsBone)
{
	// In the world the arm covers x from 120 to 130 and the chest from 92 to 108, so a ray from +X
	// meets the arm first. At height 45 it passes over the arm, which ends at 42, and meets the
	// chest. At 50 it clears that too, which ends at 48.
	const KRMATRIX chest, arm = TurnedAndMoved(PI / 2, {0, -20, 0});
	CharacterOBB boxes;
	boxes.AddBox({12, {8, 8, 8}, {}, &chest});
	boxes.AddBox({15, {5, 2, 2}, {-5, 0, 0}, &arm});
	const KRMATRIX world = TurnedAndMoved(PI / 2, {100, 0, 40}); // his arm points along +X

	const auto arms = boxes.RayIntersectsChOBB(world, {{200, 0, 40}, {-200, 0, 0}, 1});
	ASSERT_TRUE(arms);
	EXPECT_EQ(arms->part, 15);
	ExpectNear(arms->point, {130, 0, 40});
	ExpectNear(arms->normal, {1, 0, 0});
	const auto body = boxes.InfiniteRayIntersectsChOBB(world, {{2000, 0, 45}, {-1, 0, 0}});
	EXPECT_TRUE(body && body->part == 12);
	EXPECT_FALSE(boxes.RayIntersectsChOBB(world, {{200, 0, 50}, {-200, 0, 0}, 1}));
}
