/*
 * Checks the matrix functions by applying their results to points whose images were worked out by
 * hand.
 */
#include "platform/console/mtx.h"

#include <gtest/gtest.h>

namespace
{

MTXVec Apply(const float (&m)[3][4], const MTXVec &v)
{
	const auto row = [&](int i) { return m[i][0] * v.x + m[i][1] * v.y + m[i][2] * v.z + m[i][3]; };
	return {row(0), row(1), row(2)};
}

void ExpectNear(const MTXVec &a, const MTXVec &b)
{
	EXPECT_NEAR(a.x, b.x, 1e-4f);
	EXPECT_NEAR(a.y, b.y, 1e-4f);
	EXPECT_NEAR(a.z, b.z, 1e-4f);
}

TEST(Mtx, TheInverseLeadsBack)
{
	const MTX34 matrix = {{{0, -2, 0, 10}, {1, 0, 0.5f, 20}, {0, 0, 3, 30}}}; // turns, stretches, leans and moves
	const MTX34 inverse = PSMTXInverse(matrix);
	// By rows: -2*2 + 10 = 6, 1 + 0.5*4 + 2*0 + 20 = 23 and 3*4 + 30 = 42.
	ExpectNear(Apply(matrix.m, {1, 2, 4}), {6, 23, 42});
	ExpectNear(Apply(inverse.m, {6, 23, 42}), {1, 2, 4});
	ExpectNear(Apply(PSMTXConcat(inverse, matrix).m, {5, 6, 7}), {5, 6, 7});
}

TEST(Mtx, OrthographicDepthRunsFromMinusOneToZero)
{
	const MTX44 pixels = C_MTXOrtho(0, 456, 0, 640, 1, 101);
	// Apply needs only the first three rows; an orthographic projection leaves the fourth
	// coordinate at 1.
	const float(&rows)[3][4] = reinterpret_cast<const float(&)[3][4]>(pixels.m);
	ExpectNear(Apply(rows, {0, 0, -1}), {-1, 1, -1});
	ExpectNear(Apply(rows, {640, 456, -101}), {1, -1, 0});
}

} // namespace
