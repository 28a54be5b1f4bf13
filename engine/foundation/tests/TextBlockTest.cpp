/*
 * A block of 8 holds seven characters and the terminator; Set returns 7.
 */
#include "engine/foundation/TextBlock.h"

#include <gtest/gtest.h>

TEST(TextBlock, CutsWhatDoesNotFit)
{
	TextBlock<8> block("%d", 5);
	EXPECT_STREQ(block.GetText(), "5");
	EXPECT_EQ(block.Set("%s", "door.open"), 7u);
	EXPECT_STREQ(block.GetText(), "door.op");
}
