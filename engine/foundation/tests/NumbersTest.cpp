/*
 * Floats lose their fraction toward zero, and those out of range take the nearest limit.
 */
#include "engine/foundation/Numbers.h"

#include <gtest/gtest.h>

TEST(Numbers, FloatsThatDoNotFitSaturate)
{
	EXPECT_EQ(ToSInt32(3e9f), INT32_MAX);
	EXPECT_EQ(ToSInt32(-3e9f), INT32_MIN);
	EXPECT_EQ(ToSInt32(-2.9f), -2);
	EXPECT_EQ(ToUInt32(3e9f), 3000000000u);
	EXPECT_EQ(ToUInt32(5e9f), UINT32_MAX);
	EXPECT_EQ(ToUInt32(-0.5f), 0u);
	EXPECT_EQ(ToUInt32(-5), 0u);
}
