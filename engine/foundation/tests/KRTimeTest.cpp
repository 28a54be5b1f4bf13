/*
 * Checks the conversion of seconds to milliseconds, the remainder of times and the life of a
 * timer.
 */
#include "engine/foundation/KRTime.h"

#include <cmath>
#include <gtest/gtest.h>

TEST(KRTime, SecondsBecomeWholeMilliseconds)
{
	// Half a millisecond becomes 0, values out of range stop at the limits, and NAN gives 0.
	const struct
	{
		float seconds;
		int64_t milliseconds;
	} cases[] = {{0.0005f, 0}, {1.5f, 1500}, {-2.25f, -2250}, {1e30f, INT64_MAX}, {-1e30f, INT64_MIN}, {NAN, 0}};
	for (const auto &[seconds, milliseconds] : cases)
		EXPECT_EQ(KRAbsoluteTime::FromSeconds(seconds).GetValue(), milliseconds) << seconds;

	// The divisor is in seconds and the remainder keeps the sign of the time.
	EXPECT_EQ(KRAbsoluteTime(2500).Mod(1), KRAbsoluteTime(500));
	EXPECT_EQ(KRAbsoluteTime(-2500).Mod(1), KRAbsoluteTime(-500));
	EXPECT_EQ(KRAbsoluteTime(2500).Mod(0), KRAbsoluteTime(0));
	EXPECT_LT(KRScaledTime(-1), KRScaledTime(0));
}

TEST(KRTimer, FiresWhenItsTimeIsOverUntilStopped)
{
	// Two seconds from 1000 end at 3000, and the timer fires only once that moment has passed.
	KRTimer timer(KRAbsoluteTime(1000), 2, true);
	EXPECT_FALSE(timer.Refresh(KRAbsoluteTime(3000)));
	EXPECT_FALSE(timer.HasTimedOut());
	EXPECT_TRUE(timer.Refresh(KRAbsoluteTime(3001)));
	EXPECT_TRUE(timer.HasTimedOut());
	EXPECT_TRUE(timer.Refresh(KRAbsoluteTime(3002)));
	timer.Start(KRAbsoluteTime(3002), false);
	EXPECT_FALSE(timer.Refresh(KRAbsoluteTime(9000)));
	EXPECT_FALSE(timer.HasTimedOut());
}
