/*
 * Checks the matrix, quaternion, vector and geometry functions, partly against worked numbers and
 * partly by reaching one result in two ways or undoing it again. Results are compared within a
 * tolerance, by the IsNear helpers. The tests that draw random input seed the generator first, so
 * a failure comes back with the same numbers.
 */
#include "engine/foundation/KRMath.h"

#include "engine/foundation/Random.h"

#include <cmath>
#include <gtest/gtest.h>

namespace
{

float RandomNumber(float low, float high)
{
	return low + (high - low) * static_cast<float>(KRRand()) / 32767;
}

KRVECTOR3 RandomPoint(float reach)
{
	return {RandomNumber(-reach, reach), RandomNumber(-reach, reach), RandomNumber(-reach, reach)};
}

KRVECTOR3 RandomDirection()
{
	KRVECTOR3 direction = RandomPoint(1);
	// Points too near the origin are drawn again, so that the callers get a usable unit vector.
	while (Vec3Normalize(&direction) < 0.1f)
		direction = RandomPoint(1);
	return direction;
}

testing::AssertionResult IsNear(KRVECTOR3 a, KRVECTOR3 b, float tolerance = 1e-5f)
{
	if (Vec3NearEqual(a, b, tolerance))
		return testing::AssertionSuccess();
	return testing::AssertionFailure() << a.x << ", " << a.y << ", " << a.z << " is not " << b.x << ", " << b.y << ", "
	                                   << b.z;
}

testing::AssertionResult IsNear(const KRMATRIX &a, const KRMATRIX &b, float tolerance = 1e-5f)
{
	// Index 6 is row 1, column 2. The comparison is negated so that a NaN, which is not less than
	// anything, fails as well.
	for (int i = 0; i < 16; ++i)
		if (!(std::fabs(a.m[i / 4][i % 4] - b.m[i / 4][i % 4]) < tolerance))
			return testing::AssertionFailure() << "row " << i / 4 << ", column " << i % 4 << ": " << a.m[i / 4][i % 4]
			                                   << " is not " << b.m[i / 4][i % 4];
	return testing::AssertionSuccess();
}

KRVECTOR3 Turned(KRVECTOR3 v, const KRMATRIX &m)
{
	Vec3TransformCoord(&v, &m);
	return v;
}
} // namespace

TEST(KRMath, QuaternionsComeBackFromTheirMatrices)
{
	KRSeedRand(1);
	const float halfTurns[] = {PI, PI - 1e-7f, PI - 1e-4f, PI - 1e-3f, PI - 0.01f, PI - 0.1f, PI + 1e-3f};
	// Half turns about the axes and between them leave no member of the quaternion but the axis to divide by.
	const KRVECTOR3 axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 1, 0}, {1, 0, 1}, {0, 1, 1}, {1, 1, 1}};
	for (int i = 0; i < 20000; ++i)
	{
		// Odd rounds take a random axis, even ones a listed one; two rounds of three take an angle
		// at or near a half turn. Round 8 turns about {1, 0, 1} by PI - 1e-7f, round 9 draws both.
		const KRVECTOR3 axis = i % 2 ? RandomDirection() : axes[i / 2 % 7];
		const float angle = i % 3 ? halfTurns[i % 7] : RandomNumber(-2 * PI, 2 * PI);
		KRMATRIX rotation, back;
		MatRotationAxis(&rotation, axis, angle);
		KRQUATERNION q;
		QuatRotationMatrix(&q, &rotation);
		MatRotationQuaternion(&back, &q);
		// The matrices are compared and not the quaternions, for q and -q are the same rotation.
		ASSERT_TRUE(IsNear(back, rotation))
		    << "by " << angle << " about " << axis.x << ", " << axis.y << ", " << axis.z;
		ASSERT_NEAR(q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w, 1, 1e-5f);
	}
}

TEST(KRMath, SlerpTurnsEvenlyAndTheShorterWay)
{
	const KRVECTOR3 axis{1, 2, -2};
	const auto turn = [&axis](float angle)
	{
		KRMATRIX m;
		MatRotationAxis(&m, axis, angle);
		KRQUATERNION q;
		QuatRotationMatrix(&q, &m);
		return q;
	};
	// With the sign turned the end lies on the far side of the quaternion sphere, and the way
	// there must still be the short one. The tiny turn makes the sine of the angle nearly 0, a
	// poor divisor.
	for (const float sign : {1.0f, -1.0f})
		for (const float whole : {2.0f, 0.0005f})
		{
			const KRQUATERNION from = turn(0.5f);
			const KRQUATERNION to = turn(0.5f + whole);
			const KRQUATERNION end{sign * to.x, sign * to.y, sign * to.z, sign * to.w}; // the same rotation
			KRQUATERNION between;
			QuatSlerp(&between, &from, &end, 0.25f);
			KRMATRIX result, expected;
			MatRotationQuaternion(&result, &between);
			// A quarter of the way: for the turn by 2 that is 0.5 + 0.5 = 1.
			MatRotationAxis(&expected, axis, 0.5f + whole / 4);
			EXPECT_TRUE(IsNear(result, expected));
		}
}

TEST(KRMath, TurnsAreBuiltInTheirOrder)
{
	const float yaw = 0.7f, pitch = -0.4f, roll = 1.9f;
	const auto about = [](void (*build)(KRMATRIX *, float), float angle)
	{
		KRMATRIX m;
		build(&m, angle);
		return m;
	};
	const auto product = [](const KRMATRIX &a, const KRMATRIX &b, const KRMATRIX &c)
	{
		KRMATRIX m;
		MatMultiply(&m, &a, &b);
		// The output is also an input here, so MatMultiply has to cope with that.
		MatMultiply(&m, &m, &c);
		return m;
	};
	const auto x = MatRotationX;
	const auto y = MatRotationY;
	const auto z = MatRotationZ;
	KRMATRIX m;
	// The three builders take the same angles but differ in the order of the turns. The last one
	// also hands them to other axes: roll to X and pitch to Y. Exchanging one builder for another
	// therefore changes the result.
	MatRotationYawPitchRoll(&m, yaw, pitch, roll);
	EXPECT_TRUE(IsNear(m, product(about(z, yaw), about(x, pitch), about(y, roll))));
	MatRotationYawPitchRollRH(&m, yaw, pitch, roll);
	EXPECT_TRUE(IsNear(m, product(about(x, pitch), about(y, roll), about(z, yaw))));
	MatRotationYawPitchRollInOrder(&m, yaw, pitch, roll);
	EXPECT_TRUE(IsNear(m, product(about(x, roll), about(y, pitch), about(z, yaw))));

	// Counter-clockwise each: X towards Y, Y towards Z, Z towards X.
	EXPECT_TRUE(IsNear(Turned({1, 0, 0}, about(z, PI / 2)), {0, 1, 0}));
	EXPECT_TRUE(IsNear(Turned({0, 1, 0}, about(x, PI / 2)), {0, 0, 1}));
	EXPECT_TRUE(IsNear(Turned({0, 0, 1}, about(y, PI / 2)), {1, 0, 0}));
}

TEST(KRMath, CameraSeesKnownPointsInTheirPlaces)
{
	KRMATRIX view, projection, both;
	// The eye looks along the world's Y with Z up. In view space ahead is -Z, so the target 5
	// units away lands at -5, and {13, 5, 6} lies 3 to the right and 4 up.
	MatLookAt(&view, {10, 0, 2}, {10, 5, 2}, {0, 0, 1});
	EXPECT_TRUE(IsNear(Turned({10, 5, 2}, view), {0, 0, -5}));
	EXPECT_TRUE(IsNear(Turned({13, 5, 6}, view), {3, 4, -5}));

	// 90 degrees high, twice as wide: the corner of the picture at 3 units is 6 to the side and 3 up.
	MatPerspectiveFOV(&projection, PI / 2, 2, 1, 3);
	MatMultiply(&both, &view, &projection);
	// One unit ahead is the near plane, with depth -1; three units ahead is the far plane, with
	// depth 1.
	EXPECT_TRUE(IsNear(Turned({10, 1, 2}, both), {0, 0, -1}));
	EXPECT_TRUE(IsNear(Turned({16, 3, 5}, both), {1, 1, 1}));
	KRMATRIX frustum;
	// At the near distance 1 half the height is tan 45° = 1, and half the width twice that.
	MatFrustrum(&frustum, -2, 2, -1, 1, 1, 3);
	EXPECT_TRUE(IsNear(frustum, projection));

	const KRVECTOR3 corner{16, 3, 5};
	const KRVECTOR3 behind{10, -4, 2};
	KRVECTOR3 point{7, 7, 7};
	// A point behind the eye is refused, and the output keeps its 7.
	EXPECT_FALSE(Vec3PerspTransformCoord(&point, behind, &both, 0));
	EXPECT_EQ(point.x, 7);
	EXPECT_TRUE(Vec3PerspTransformCoord(&point, corner, &both, 0));
	EXPECT_TRUE(IsNear(point, {1, 1, 1}));
}

TEST(KRMath, InverseUndoesAPlacement)
{
	KRSeedRand(2);
	for (int i = 0; i < 1000; ++i)
	{
		const KRVECTOR3 axis = RandomDirection();
		KRMATRIX placement, inverse, both;
		MatRotationAxis(&placement, axis, RandomNumber(-PI, PI));
		// A different row is stretched from round to round, so that transposing alone would not be
		// an inverse.
		for (float &element : placement.m[i % 3])
			element *= 2; // stretched along one axis
		MatTranslate(&placement, RandomPoint(100));
		ASSERT_TRUE(MatInverse(&inverse, &placement));
		MatMultiply(&both, &placement, &inverse);
		ASSERT_TRUE(IsNear(both, KRMATRIX(), 1e-4f));
		// Inverting in place must give the same as inverting into another matrix.
		ASSERT_TRUE(MatInverse(&placement, &placement));
		ASSERT_TRUE(IsNear(placement, inverse, 1e-9f));
	}

	const KRMATRIX flat{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 1}}};
	// A matrix without an inverse gives false, and the output must keep what it held.
	KRMATRIX kept = flat;
	EXPECT_FALSE(MatInverse(&kept, &flat));
	EXPECT_TRUE(IsNear(kept, flat));
	KRMATRIX projection;
	MatPerspectiveFOV(&projection, 1, 1, 1, 100);
	// What is expected for a projection is true and the identity, not its real inverse.
	EXPECT_TRUE(MatInverse(&projection, &projection));
	EXPECT_TRUE(IsNear(projection, KRMATRIX()));
}

TEST(KRMath, RotationsMultiplyWithoutTheRest)
{
	const KRMATRIX swap{{{0, 1, 0, 7}, {0, 0, 1, 7}, {1, 0, 0, 7}, {1, 2, 3, 7}}};
	const KRMATRIX stretch{{{2, 0, 0, 8}, {0, 3, 0, 8}, {0, 0, 4, 8}, {4, 5, 6, 8}}};
	// The fives and nines mark what must stay: the fourth column and row 3. The sevens and eights
	// of the inputs must not get in.
	KRMATRIX out{{{0, 0, 0, 5}, {0, 0, 0, 5}, {0, 0, 0, 5}, {9, 9, 9, 5}}};
	MatMultiply3x3(&out, &swap, &stretch);
	EXPECT_TRUE(IsNear(out, {{{0, 3, 0, 5}, {0, 0, 4, 5}, {2, 0, 0, 5}, {9, 9, 9, 5}}}));
	// The second matrix is taken transposed: row 0 of stretch, {2, 0, 0}, picks twice the first
	// column of swap, {0, 0, 1}.
	MatMultiply3x3T(&out, &stretch, &swap);
	EXPECT_TRUE(IsNear(out, {{{0, 0, 2, 5}, {3, 0, 0, 5}, {0, 4, 0, 5}, {9, 9, 9, 5}}}));
	out = swap;
	MatMultiply3x3(&out, &out, &stretch);
	// In place the fourth column of the first three rows becomes 0 and is not kept; row 3 still
	// stays.
	EXPECT_TRUE(IsNear(out, {{{0, 3, 0, 0}, {0, 0, 4, 0}, {2, 0, 0, 0}, {1, 2, 3, 7}}}));
}

TEST(KRMath, FramesStandUprightOnTheirAxis)
{
	KRSeedRand(3);
	const KRVECTOR3 position{1, 2, 3};
	for (int i = 0; i < 1000; ++i)
	{
		const KRVECTOR3 axis = RandomDirection();
		KRMATRIX frame, transposed, both;
		MatFromNormal(&frame, axis);
		MatTranspose(&transposed, &frame);
		// A matrix times its transpose is the identity only if its rows are unit vectors at right
		// angles.
		MatMultiply(&both, &frame, &transposed);
		ASSERT_TRUE(IsNear(both, KRMATRIX()));
		ASSERT_TRUE(IsNear(Turned({0, 0, 1}, frame), axis));

		MatFromXAxis(&frame, axis, position);
		ASSERT_TRUE(IsNear(Turned({1, 0, 0}, frame), axis + position));
	}

	const KRVECTOR3 x{1, 0, 0};
	KRMATRIX m;
	// These fix the two remaining axes, which the random rounds leave open. The frame from the X
	// axis has its third row along -Z.
	MatFromNormal(&m, x);
	EXPECT_TRUE(IsNear(m, {{{0, 1, 0, 0}, {0, 0, 1, 0}, {1, 0, 0, 0}, {0, 0, 0, 1}}}));
	MatFromXAxis(&m, x);
	EXPECT_TRUE(IsNear(m, {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, -1, 0}, {0, 0, 0, 1}}}));
}

TEST(KRMath, DirectionsReadBackInDegrees)
{
	// Yaw runs from X towards Y, and pitch is positive downwards. Straight up and down have no
	// heading, and 270 is what is expected there. A z just above 1 is outside the arcsine's range
	// and must not become a NaN.
	const struct
	{
		KRVECTOR3 direction;
		float pitch, yaw;
	} cases[] = {
	    {{1, 0, 0}, 0, 0},          {{0, 1, 0}, 0, 90},
	    {{-1, 0, 0}, 0, 180},       {{0, -1, 0}, 0, 270},
	    {{0.6f, -0.6f, 0}, 0, 315}, {{-0.6f, -0.6f, 0}, 0, 225},
	    {{0, 0, -1}, 90, 270},      {{0, 0, 1.0000002f}, -90, 270}, // as rounding leaves a unit vector
	};
	for (const auto &[direction, expectedPitch, expectedYaw] : cases)
	{
		float pitch, yaw;
		Vec3GetPitchYaw(direction, &pitch, &yaw);
		EXPECT_NEAR(pitch, expectedPitch, 1e-4f);
		EXPECT_NEAR(yaw, expectedYaw, 1e-4f);
	}

	KRSeedRand(4);
	for (int i = 0; i < 1000; ++i)
	{
		KRMATRIX m;
		// The pitch stays short of PI / 2, where the longitude would be lost.
		MatRotationYawPitchRollRH(&m, RandomNumber(-7, 7), RandomNumber(-1.5f, 1.5f), 0);
		float longitude, latitude;
		MatToLongLat(&m, &longitude, &latitude);
		// Directions are compared, since the angles may differ by whole turns. Longitude 0 and
		// latitude 0 point along Y, which is row 1.
		const KRVECTOR3 forward{std::sin(longitude) * std::cos(latitude), std::cos(longitude) * std::cos(latitude),
		                        -std::sin(latitude)};
		ASSERT_TRUE(IsNear(forward, {m.m[1][0], m.m[1][1], m.m[1][2]}, 1e-3f));
	}
}

TEST(KRMath, ParallelVectorsHaveAnAngle)
{
	KRSeedRand(5);
	for (int i = 0; i < 10000; ++i)
	{
		const KRVECTOR3 a = RandomPoint(3);
		// The vectors are parallel, but rounding can lift the cosine above 1, for which the
		// arccosine is a NaN.
		const KRVECTOR3 b = a * RandomNumber(0.5f, 2);
		ASSERT_LT(Vec3Angle(a, b), 1e-2f); // which no NaN is
	}
	const KRVECTOR2 right{1, 0}, up{0, 1}, left{-1, 0};
	// The angle is signed, positive from X towards Y, and a half turn counts as -PI.
	EXPECT_FLOAT_EQ(Vec2AngleClamp(right, up), PI / 2);
	EXPECT_FLOAT_EQ(Vec2AngleClamp(up, right), -PI / 2);
	EXPECT_FLOAT_EQ(Vec2AngleClamp(right, left), -PI);
}

TEST(KRMath, PlanesHoldTheirPoints)
{
	const KRVECTOR3 a{1, 0, 2}, b{3, 1, 2}, c{0, 4, 2};
	KRPLANE plane;
	// The edges {2, 1, 0} and {-1, 4, 0} have the cross product {0, 0, 9}, which is scaled to
	// length 1; d is then minus the height 2.
	PlaneFromPoints(&plane, a, b, c);
	EXPECT_TRUE(IsNear(KRVECTOR3{plane.a, plane.b, plane.c}, {0, 0, 1}));
	EXPECT_FLOAT_EQ(plane.d, -2);

	// Both stand for the plane z = 1, so d must be divided along with the normal.
	plane = {0, 0, 2, -2};
	PlaneNormalize(&plane);
	EXPECT_FLOAT_EQ(plane.c, 1);
	EXPECT_FLOAT_EQ(plane.d, -1);
	// A normal of length 0 cannot be divided by; d is expected to be 0 then.
	plane = {0, 0, 0, 5};
	PlaneNormalize(&plane);
	EXPECT_EQ(plane.d, 0);
}

TEST(KRMath, LimbEndsOnItsTarget)
{
	KRSeedRand(6);
	const auto reach = [](KRVECTOR3 root, KRVECTOR3 joint, KRVECTOR3 end, KRVECTOR3 target)
	{
		KRMATRIX rootRotation, jointRotation;
		ComputeRotationOffsets(root, joint, end, target, rootRotation, jointRotation);
		// The joint's rotation turns only the lower piece, and the root's then turns the whole
		// limb. The other order would miss the target.
		return root + Turned(joint - root + Turned(end - joint, jointRotation), rootRotation);
	};
	for (int i = 0; i < 10000; ++i)
	{
		const KRVECTOR3 root = RandomPoint(50);
		const KRVECTOR3 thigh = RandomDirection();
		const KRVECTOR3 joint = root + thigh * 18;
		const KRVECTOR3 end = joint + (i % 2 ? RandomDirection() : thigh) * 16; // straight but for rounding
		// Pieces of 18 and 16 reach from 2 to 34 units, so these targets can be met.
		const KRVECTOR3 target = root + RandomDirection() * RandomNumber(4, 33);
		ASSERT_TRUE(IsNear(reach(root, joint, end, target), target, 0.05f));
	}

	// A stretched leg bends, too, and one that is too short points at its target.
	EXPECT_TRUE(IsNear(reach({0, 0, 2}, {0, 0, 1}, {0, 0, 0}, {0, 0, 1}), {0, 0, 1}, 1e-3f));
	EXPECT_TRUE(IsNear(reach({0, 0, 2}, {0, 0, 1}, {0, 0, 0}, {0, 0, 3.5f}), {0, 0, 3.5f}, 1e-3f));
	// Two pieces of length 1 get 2 units towards a target 9 away.
	EXPECT_TRUE(IsNear(reach({0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 9, 0}), {0, 2, 0}, 1e-3f));
}

TEST(KRMath, ClosestPoints)
{
	const KRVECTOR3 start{0, 0, 0}, end{2, 0, 0};
	const struct
	{
		KRVECTOR3 point, onSegment;
		float t; // on the line
	} cases[] = {{{1, 3, 0}, {1, 0, 0}, 0.5f}, {{10, 1, 0}, {2, 0, 0}, 5}, {{-4, 0, 1}, {0, 0, 0}, -2}};
	for (const auto &[point, onSegment, expectedT] : cases)
	{
		KRVECTOR3 closest;
		float t = 99, squared;
		EXPECT_TRUE(FindClosestPointOnLineSegment(point, start, end, &closest, &t));
		EXPECT_TRUE(IsNear(closest, onSegment));
		EXPECT_EQ(t, expectedT == 0.5f ? 0.5f : 99); // untouched where an end is the closest
		EXPECT_TRUE(FindClosestPointOnInfiniteLine(point, start, end, &closest, &t, &squared));
		EXPECT_TRUE(IsNear(closest, {point.x, 0, 0}));
		// The share is not clamped on the line: 10 along a segment of 2 is 5.
		EXPECT_FLOAT_EQ(t, expectedT);
		// This is the squared length from start to end, 2 × 2, and not the point's distance, so it
		// is the same in the three cases.
		EXPECT_FLOAT_EQ(squared, 4);
	}
	KRVECTOR3 closest;
	// A segment without length still has a closest point, its start; a line through one point has
	// no direction and is refused.
	EXPECT_TRUE(FindClosestPointOnLineSegment(end, start, start, &closest, nullptr));
	EXPECT_FALSE(FindClosestPointOnInfiniteLine(end, start, start, &closest, nullptr, nullptr));
	EXPECT_TRUE(IsNear(closest, start));
}

TEST(KRMath, SegmentsCrossSeenFromAbove)
{
	const struct
	{
		const char *what;
		KRVECTOR3 a0, a1, b0, b1;
		bool crosses;
	} cases[] = {
	    {"across, at different heights", {0, 0, 5}, {2, 2, 5}, {0, 2, 0}, {2, 0, 0}, true},
	    {"an end on the other's middle", {0, 0, 0}, {1, 1, 0}, {0, 2, 0}, {2, 0, 0}, true},
	    {"a shared end", {0, 0, 0}, {1, 0, 0}, {1, 0, 0}, {1, 1, 0}, false},
	    {"parallel", {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}, false},
	    {"past the first's end", {0, 0, 0}, {0.5f, 0.5f, 0}, {0, 2, 0}, {2, 0, 0}, false},
	    {"past the second's end", {0, 0, 0}, {2, 2, 0}, {0, 2, 0}, {0.5f, 1.5f, 0}, false},
	};
	for (const auto &[what, a0, a1, b0, b1, crosses] : cases)
	{
		KRVECTOR3 point;
		// Heights do not count for the crossing. An end inside the other segment crosses it, a
		// shared end does not.
		EXPECT_EQ(SegmentIntersectsSegment(a0, a1, b0, b1, &point, nullptr, nullptr, false), crosses) << what;
		if (crosses)
		{
			// In the first case too the height is the second segment's 0 and not the first's 5.
			EXPECT_TRUE(IsNear(point, {1, 1, 0})) << what;
		}
	}
}

TEST(KRMath, SplineBetweenTwoKeys)
{
	// At 0 and 1 the curve meets the inner keys exactly, whatever the outer ones, 5 and -3, are.
	EXPECT_FLOAT_EQ(CardinalSplineInterp1D(5, 1, 2, -3, 0.5f, 0, false), 1);
	EXPECT_FLOAT_EQ(CardinalSplineInterp1D(5, 1, 2, -3, 0.5f, 1, false), 2);
	EXPECT_FLOAT_EQ(CardinalSplineInterp1D(-1, 1, 3, -1, 0.5f, 0.25f, false), 1.5f); // no neighbours: a straight line
	// With the last argument set the outer keys have no pull: halfway from 1 to 1.4 is 1.2.
	EXPECT_FLOAT_EQ(CardinalSplineInterp1D(9, 1, 1.4f, 0, 0.5f, 0.5f, true), 1.2f);
}

TEST(KRMath, AnglesStayWithinTheirTurn)
{
	// The angle is a hair below 0, and adding 360 to it rounds to 360 in a float, which must not
	// come out.
	EXPECT_LT(GetYaw({1, -1e-9f, 0}), 360);
	EXPECT_EQ(Wrap360(-90), 270);
	EXPECT_EQ(Wrap360(720), 0);
	// The upper bound belongs to the other side: 340 becomes -20, and 180 itself -180.
	EXPECT_EQ(Wrap180(350 - 10), -20);
	EXPECT_EQ(Wrap180(180), -180);
}
