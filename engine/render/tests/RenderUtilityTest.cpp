/*
 * Draws shapes with RenderUtility into a cleared picture and reads single pixels back to see where
 * they land and in which colour. The fixture sets up the graphics first, then the textures, then
 * the utility, and members are destroyed the other way round. The pixel positions follow from a
 * viewport of 640 by 456.
 */
#include "engine/render/RenderUtility.h"

#include "engine/foundation/KRMath.h"
#include "engine/render/tests/RenderAssets.h"

#include <gtest/gtest.h>
#include <vector>

namespace
{

constexpr GXColor RED = {255, 0, 0, 255}, GREEN = {0, 255, 0, 255}, BLACK = {0, 0, 0, 255};

// Red on the left, green on the right
std::string MakeTwoColors()
{
	std::string texture = MakePlainTexture(RED);
	const std::string green = MakePlainTexture(GREEN);
	// A row of 4 texels takes 8 bytes in both halves of the block, so bytes 4 to 7 of each 8
	// belong to the two right-hand texels. The 32 header bytes are a multiple of 8 and do not
	// shift this.
	for (size_t byte = 32; byte < texture.size(); ++byte)
		if (byte % 8 >= 4)
			texture[byte] = green[byte];
	return texture;
}

class RenderUtilityTest : public testing::Test
{
protected:
	RenderUtilityTest()
	{
		m_Assets.Put("wtx", "colors", MakeTwoColors());
		m_Assets.Start();
		m_pUtility = std::make_unique<RenderUtility>();
		m_Picture.m_pRenderer->SetClearColor(255, 0, 0, 0);
		m_Picture.m_pRenderer->Clear(true, true);
	}

	TestPicture m_Picture;
	RenderAssets m_Assets;
	std::unique_ptr<RenderUtility> m_pUtility;
};

} // namespace

TEST_F(RenderUtilityTest, PicturesCoverTheirRectangleAndNothingElse)
{
	const int32_t texture = m_Assets.m_pTextures->AcquireTexture("colors");
	// The edges run top, left, bottom, right. From 0.65 to 0.85 the picture stays between the
	// centres of the two green texels, 0.625 and 0.875, so filtering mixes in no red. The middle
	// covers x 160 to 479 and y 114 to 341.
	const KRFLOATRECT green = {0, 0.65f, 1, 0.85f}, middle = {0.25f, 0.25f, 0.75f, 0.75f};
	m_pUtility->DrawScreenSpacePolygon(texture, &green, &middle, 0xFFFFFFFF);
	EXPECT_EQ(GXPeekPixel(160, 114), GREEN);
	EXPECT_EQ(GXPeekPixel(479, 341), GREEN);
	EXPECT_EQ(GXPeekPixel(159, 228), BLACK);
	EXPECT_EQ(GXPeekPixel(480, 228), BLACK);
	EXPECT_EQ(GXPeekPixel(320, 113), BLACK);
	EXPECT_EQ(GXPeekPixel(320, 342), BLACK);

	KRMATRIX toTheLeft;
	MatTranslate(&toTheLeft, -0.5f, 0, 0);                     // a quarter of the screen
	const KRFLOATRECT swapped = {1.25f, 0.25f, 0.75f, -0.25f}; // the same sizes, and so the same place
	m_pUtility->DrawScreenSpacePolygon(texture, nullptr, &swapped, 0xFFFFFFFF, &toTheLeft);
	EXPECT_PRED2(LooksLike, GXPeekPixel(40, 228), RED);
	EXPECT_EQ(GXPeekPixel(0, 113), BLACK);

	// The moved picture ends at x 320, so x 440 still shows the green of the first one, halved
	// here from 255 to 128.
	m_pUtility->DrawScreenSpaceDarkeningPolygon(1, 0.5f, 0, 1);
	EXPECT_PRED2(LooksLike, GXPeekPixel(440, 228), (GXColor{0, 128, 0, 255}));

	m_pUtility.reset();
	EXPECT_STREQ(m_Assets.m_pTextures->GetTextureName(texture), "colors") << "it was only lent";
}

TEST_F(RenderUtilityTest, OnlyPicturesThatRepeatShowTheirOppositeEdge)
{
	const int32_t texture = m_Assets.m_pTextures->AcquireTexture("colors");
	const KRFLOATRECT twice = {0, 0, 1, 2};
	// The second round shows that a repeating draw does not leave its setting to the next plain
	// one.
	for (int time = 0; time < 2; ++time)
	{
		m_pUtility->DrawScreenSpacePolygon(texture, nullptr, nullptr, 0xFFFFFFFF);
		EXPECT_EQ(GXPeekPixel(0, 228), RED);
		EXPECT_EQ(GXPeekPixel(639, 228), GREEN);
		m_pUtility->DrawScreenSpacePolygon(texture, &twice, nullptr, 0xFFFFFFFF);
		// This is 2 * 400 / 640 = 1.25 pictures in, a quarter into the second copy and so red; a
		// held edge would be green.
		EXPECT_EQ(GXPeekPixel(400, 228), RED);
	}
}

TEST_F(RenderUtilityTest, DrawsLinesOfAnyNumber)
{
	// 1,500 lines across the screen, each a pixel's third below the one before
	std::vector<KRVECTOR3> ends;
	for (int line = 0; line < 1500; ++line)
		for (float side : {-1.0f, 1.0f})
			ends.push_back({side, 1 - float(line) / 750, -1});
	for (uint32_t slot : {KRTRANSFORM_PROJECTION, KRTRANSFORM_VIEW})
		m_Picture.m_pRenderer->SetTransformIdentity(slot);
	m_Picture.m_pRenderer->LightEnable(0, true); // for what was drawn before
	m_pUtility->DrawLineList(uint32_t(ends.size()), ends.data(), 0xFF0000FF, 0x10001);
	// Row 450 belongs to lines near number 1,480, so a list that was cut short would leave it
	// black.
	for (uint32_t y : {5, 150, 300, 450})
		EXPECT_EQ(GXPeekPixel(320, y), RED) << y;
}

TEST_F(RenderUtilityTest, ShapesStandInTheSceneOrShowThroughIt)
{
	KRMATRIX projection;
	MatPerspectiveFOV(&projection, 1, 1, 1, 50000);
	m_Picture.m_pRenderer->SetTransform(KRTRANSFORM_PROJECTION, projection);
	m_Picture.m_pRenderer->SetTransform(KRTRANSFORM_VIEW, {});
	KRMATRIX ahead;
	MatTranslate(&ahead, 0, 0, -100);
	const KRVECTOR3 low = {-10, -10, -2}, high = {30, 10, 2};
	// Seen from here the box reaches roughly 175 pixels to the right of the middle and 60 to the
	// left, so a mirrored one would fail.
	m_pUtility->DrawBoundingBox(&ahead, KRBoundingBox(low, high), 0xFF0000FF, 0x19001B);
	EXPECT_EQ(m_Picture.Middle(), RED);
	EXPECT_EQ(GXPeekPixel(320 + 150, 228), RED);
	EXPECT_EQ(GXPeekPixel(320 - 100, 228), BLACK);

	m_pUtility->DrawSphere({0, 0, -200}, 20, 0x00FF00FF, 0x19001B);
	EXPECT_EQ(m_Picture.Middle(), RED);
	m_pUtility->DrawSphere({0, 0, -200}, 20, 0x00FF00FF, 0x10001);
	EXPECT_EQ(m_Picture.Middle(), GREEN);
}
