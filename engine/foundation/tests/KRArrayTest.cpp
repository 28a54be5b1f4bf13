/*
 * Counts living rows to show that the managed array deletes its objects, while a clone shares the
 * pointers and cannot grow.
 */
#include "engine/foundation/KRArray.h"

#include <gtest/gtest.h>

TEST(KRArray, OnlyTheManagedOneOwnsItsObjects)
{
	static int alive;
	struct Row
	{
		Row() { ++alive; }
		~Row() { --alive; }
	};
	alive = 0;
	{
		KRManagedArray<Row> rows;
		rows.Resize(3);
		{
			KRArray<Row> shown;
			shown.Clone(rows);
			EXPECT_EQ(shown.Grow(1), nullptr);
			EXPECT_EQ(shown[2], rows[2]);
		}
		EXPECT_EQ(alive, 3);
		rows.Resize(1);
		EXPECT_EQ(alive, 1);
		EXPECT_EQ(rows.Grow(2), rows[2]);
		EXPECT_EQ(alive, 3);
	}
	EXPECT_EQ(alive, 0);
}
