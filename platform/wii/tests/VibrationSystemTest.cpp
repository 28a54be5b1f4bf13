#include "platform/wii/VibrationSystem.h"

#include <gtest/gtest.h>

TEST(VibrationSystem, RefusesWhatItCannotKeep)
{
	VibrationSystem system;
	int32_t slot = 7;
	EXPECT_FALSE(system.StartSustained(1, 0, &slot, 0, 1, 1)) << "no such controller";
	EXPECT_FALSE(system.StartSustained(0, 2, &slot, 0, 1, 1)) << "no such motor";
	EXPECT_FALSE(system.Start(0, 0, 0, 1, 0)) << "it would never end";
	system.Pause(true);
	EXPECT_FALSE(system.StartSustained(0, 0, &slot, 0, 1, 1));
	EXPECT_EQ(slot, 7);
	system.Pause(false);

	for (int32_t i = 0; i < 50; ++i)
	{
		ASSERT_TRUE(system.StartSustained(0, 1, &slot, 0.5f, 1, 0));
		EXPECT_EQ(slot, i);
		system.Release(slot); // it still decays
	}
	EXPECT_FALSE(system.StartSustained(0, 0, &slot, 0, 1, 1));
	EXPECT_EQ(slot, -1);
	system.StopAll();
	EXPECT_TRUE(system.Start(0, 0, 0, 1, 1));
}
