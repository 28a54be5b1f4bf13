/*
 * Checks that blocks come aligned, keep their bytes when their size changes, and are null when too
 * large.
 */
#include "engine/foundation/KRMemory.h"

#include <algorithm>
#include <gtest/gtest.h>

TEST(KRMemory, BlocksAreAlignedAndKeepTheirBytes)
{
	uint8_t *block = static_cast<uint8_t *>(KRmallocWiiDVD(100, 1, 0));
	EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % 32, 0u);
	EXPECT_EQ(std::count(block, block + 103, 0), 103); // disc reads may write a little past the end
	std::fill_n(block, 100, 7);
	for (const uint32_t size : {5000u, 50u})
	{
		block = static_cast<uint8_t *>(KRreallocWii(block, size, 1, -64));
		EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % 64, 0u);
		// At 5000 the first 100 bytes must have survived the growth; at 50 there are only 50 left
		// to compare.
		EXPECT_EQ(std::count(block, block + std::min(size, 100u), 7), std::min(size, 100u));
	}
	KRfreeWii(block);
	KRfreeWii(nullptr);
	EXPECT_EQ(KRmallocWiiDVD(UINT32_MAX, 1, 0), nullptr);
}
