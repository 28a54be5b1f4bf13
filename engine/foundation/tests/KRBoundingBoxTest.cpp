/*
 * Checks the box's building, merging, radius and corners against worked numbers, and its reading
 * against data cut at several lengths.
 */
#include "engine/foundation/KRBoundingBox.h"

#include "engine/files/KRFile.h"

#include <gtest/gtest.h>
#include <string>

namespace
{
void ExpectBox(const KRBoundingBox &box, KRVECTOR3 min, KRVECTOR3 max)
{
	EXPECT_EQ(box.min, min);
	EXPECT_EQ(box.max, max);
}
} // namespace

TEST(KRBoundingBox, HoldsWhatItIsGiven)
{
	const KRVECTOR3 points[] = {{1, 5, -2}, {3, -1, 0}, {2, 2, 2}};
	KRBoundingBox box(points, 3);
	ExpectBox(box, {1, -1, -2}, {3, 5, 2});
	// Neither point is the lower one on all axes, so the corners must be sorted axis by axis, to
	// {1, 2, -2} and {2, 5, 2}.
	const KRBoundingBox upsideDown(points[2], points[0]);
	KRBoundingBox merged(points[1], points[1]);
	merged.Merge(&upsideDown);
	ExpectBox(merged, {1, -1, -2}, {3, 5, 2});

	const KRVECTOR3 origin, right{1, 0, 0};
	// The far side lies at the distance 5, not at 5 + 1; with 0.5 the sphere's own radius reaches
	// further.
	box.CalculateExtrudedRadius(origin, 1, right, 5);
	ExpectBox(box, {-1, -1, -1}, {5, 1, 1});
	box.CalculateExtrudedRadius(origin, 1, right, 0.5f);
	ExpectBox(box, {-1, -1, -1}, {1, 1, 1});

	const KRVECTOR3 low{-1, -2, -2}, high{1, 2, 2};
	box.Init(low, high);
	// Half the diagonal: the root of 1 + 4 + 4.
	EXPECT_FLOAT_EQ(box.GetRadius(), 3);
	KRVECTOR3 corners[8];
	box.GetGeometry(corners);
	EXPECT_EQ(corners[2], (KRVECTOR3{1, -2, 2}));
	EXPECT_EQ(corners[7], (KRVECTOR3{1, 2, -2}));
}

TEST(KRBoundingBox, ReadsWhatItWroteAndNothingLess)
{
	const std::string stored("\0\0\x80\x3F\0\0\x80\x3F\0\0\0\x40\0\0\x40\x40\0\0\x80\x40\0\0\xA0\x40\0\0\xC0\x40", 28);
	for (const uint32_t size : {28u, 27u, 4u, 0u})
	{
		KRFile file;
		// Opening may fail for no data, and reading must then fail too.
		ASSERT_TRUE(file.Open(stored.data(), size, "r", "box") || size == 0);
		KRBoundingBox box;
		EXPECT_EQ(box.Read(&file), size == 28);
		if (size == 28)
			ExpectBox(box, {1, 2, 3}, {4, 5, 6});
		else
			ExpectBox(box, {}, {});
	}
}
