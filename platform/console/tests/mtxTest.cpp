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

TEST(Mtx, TheCameraLooksDownItsMinusZ)
{
	const MTX34 view = C_MTXLookAt({10, 20, 30}, {0, 0, 1}, {10, 120, 30}); // along +Y, with Z up
	ExpectNear(Apply(view.m, {10, 20, 30}), {0, 0, 0});
	ExpectNear(Apply(view.m, {10, 120, 30}), {0, 0, -100});
	ExpectNear(Apply(view.m, {13, 20, 34}), {3, 4, 0});
	const MTX34 inverse = PSMTXInverse(view);
	ExpectNear(Apply(inverse.m, {0, 0, -100}), {10, 120, 30});
	ExpectNear(Apply(PSMTXConcat(inverse, view).m, {1, 2, 3}), {1, 2, 3});
}

TEST(Mtx, OrthographicDepthRunsFromMinusOneToZero)
{
	const MTX44 pixels = C_MTXOrtho(0, 456, 0, 640, 1, 101);
	const float(&rows)[3][4] = reinterpret_cast<const float(&)[3][4]>(pixels.m);
	ExpectNear(Apply(rows, {0, 0, -1}), {-1, 1, -1});
	ExpectNear(Apply(rows, {640, 456, -101}), {1, -1, 0});
}

} // namespace
