/*
 * Draws small scenes through the GX functions and compares single pixels with values worked out by
 * hand. Pixels come from the frame through GXPeekPixel, or from the window once GXCopyDisp has
 * shown the frame there. The fixture runs VIInit and GXInit before each of its tests; within a
 * test, stages, colours and modes stay set from one draw to the next, so the order of calls
 * matters. The texture decoder is tested without the fixture, on bytes laid out by hand.
 */
#include "platform/console/gx.h"
#include "platform/console/gxtexture.h"
#include "platform/console/tests/Colour.h"
#include "platform/console/tests/WindowPixel.h"
#include "platform/console/vi.h"

#include <SDL.h>

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <vector>

namespace
{

using enum GXTevInput;

constexpr GXColor BLACK{0, 0, 0, 255}, WHITE{255, 255, 255, 255};

// A texture of one colour
struct PlainTexture
{
	// Fills the single 4 by 4 tile of a GXRGBA8 texture: 16 pairs of alpha and red in the first 32
	// bytes, then 16 pairs of green and blue. Texel 1, for example, has alpha at 2, red at 3,
	// green at 34 and blue at 35.
	explicit PlainTexture(GXColor color)
	{
		for (int i = 0; i < 16; i++)
		{
			texels[i * 2] = color.a;
			texels[i * 2 + 1] = color.r;
			texels[i * 2 + 32] = color.g;
			texels[i * 2 + 33] = color.b;
		}
		GXInitTexObj(texture, texels, 4, 4, GXRGBA8, 1, true);
	}

	uint8_t texels[64];
	GXTexObj texture;
};

// One combiner stage, with its members in the order in which the tests list them. From the four
// inputs a, b, c and d it makes a * (1 - c) + b * c + d.
struct Stage
{
	uint32_t coordinate, map, channel;
	GXTevInput color[4], alpha[4];
	uint32_t konstant = 0;
	uint32_t alphaScale = GXTevTimes1;
	uint32_t result = GXTevPrevious;
};

// Stages run in the order of the list, so a later one can use what an earlier one has left in its
// result register. Colour is never scaled, only alpha takes the stage's scale, and one konstant
// selection serves both.
void SetStages(const std::vector<Stage> &stages)
{
	GXSetNumTevStages(uint32_t(stages.size()));
	for (uint32_t i = 0; i < stages.size(); i++)
	{
		const Stage &stage = stages[i];
		GXSetTevOrder(i, stage.coordinate, stage.map, stage.channel);
		GXSetTevColorIn(i, stage.color[0], stage.color[1], stage.color[2], stage.color[3]);
		GXSetTevAlphaIn(i, stage.alpha[0], stage.alpha[1], stage.alpha[2], stage.alpha[3]);
		GXSetTevKColorSel(i, stage.konstant);
		GXSetTevKAlphaSel(i, stage.konstant);
		GXSetTevColorOp(i, GXTevAdd, GXTevTimes1, true, stage.result);
		GXSetTevAlphaOp(i, GXTevAdd, stage.alphaScale, true, stage.result);
	}
}

class Gx : public testing::Test
{
protected:
	Gx()
	{
		VIInit();
		GXInit();
	}

	// With a, b and c at zero only d is left, so the square gets the colour of konstant register
	// 0, untouched by texture or light. Changing the register later changes the colour without new
	// stages.
	static void ShowKonstant(GXColor color)
	{
		SetStages({{NONE, NONE, NONE, {ZERO, ZERO, ZERO, KONST}, {ZERO, ZERO, ZERO, KONST}}});
		GXSetTevKColor(0, color);
	}

	// A square around the middle, in -1..1 of the screen
	static void DrawSquare(float half = 1, float z = 0)
	{
		const GXVertex corners[] = {
		    {-half, half, z, 0, 0}, {half, half, z, 1, 0}, {half, -half, z, 1, 1}, {-half, -half, z, 0, 1}};
		GXDrawVertices(GXQuads, corners, 4);
	}

	// The frame is 640 by 456 with its origin at the upper left, so this pixel touches the exact
	// centre.
	static GXColor Middle() { return GXPeekPixel(320, 228); }
};

TEST_F(Gx, CombinesStagesAsWorkedOutByHand)
{
	// Leaves the first texture's colour and alpha in register 0, where the stage after it reads
	// them as C0 and A0.
	const Stage sampleFirst{0, 0,           NONE,          {ZERO, ZERO, ZERO, TEXC}, {ZERO, ZERO, ZERO, TEXA},
	                        0, GXTevTimes1, GXTevRegister0};
	// Konstant 3 is 255, 128, 0. Texture times konstant: 100 * 128 / 255 = 50 for green. The sum:
	// 200 + 255 stops at 255, 100 + 128 = 228. In the last case the second texture's alpha of 64
	// weighs about a quarter, so red is 200 * 0.75 + 128 * 0.25 = 182.
	const struct
	{
		const char *name;
		std::vector<Stage> stages;
		GXColor expected;
	} cases[] = {
	    {"texture times konstant",
	     {{0, 0, NONE, {ZERO, TEXC, KONST, ZERO}, {ZERO, TEXA, KONST, ZERO}, 3}},
	     {200, 50, 0}},
	    {"unlit channel is white", {{0, 0, 0, {ZERO, TEXC, RASC, ZERO}, {ZERO, ZERO, ZERO, RASA}}}, {200, 100, 50}},
	    {"no channel is black", {{0, 0, NONE, {ZERO, TEXC, RASC, ZERO}, {ZERO, ZERO, ZERO, ONE}}}, BLACK},
	    {"light map, then texture",
	     {{0, 1, NONE, {ZERO, KONST, TEXC, ZERO}, {ZERO, ZERO, ZERO, ONE}, 3},
	      {0, 0, NONE, {ZERO, TEXC, CPREV, ZERO}, {ZERO, ZERO, ZERO, APREV}}},
	     {100, 50, 0}},
	    {"sums stop at white", {{0, 0, NONE, {TEXC, ZERO, ZERO, KONST}, {ZERO, ZERO, ZERO, ONE}, 3}}, {255, 228, 50}},
	    {"one texture over the other by its alpha",
	     {sampleFirst, {0, 1, NONE, {C0, TEXC, TEXA, ZERO}, {ZERO, ZERO, ZERO, A0}}},
	     {182, 139, 54}},
	};
	PlainTexture first({200, 100, 50, 128}), second({128, 255, 64, 64});
	GXLoadTexObj(first.texture, 0);
	GXLoadTexObj(second.texture, 1);
	GXSetTevKColor(3, {255, 128, 0, 255});
	for (const auto &test : cases)
	{
		SetStages(test.stages);
		DrawSquare();
		EXPECT_PRED2(LooksLike, Middle(), test.expected) << test.name;
	}
}

TEST_F(Gx, BlendsWithThePicture)
{
	// The source is 200, 100, 50 over a grey of 100. Its alpha of 128 is halved to 64, about a
	// quarter: 200 / 4 + 100 * 3 / 4 = 125. Added up, red stops at 255. In the last case the
	// source's colour scales the grey: 100 * 200 / 255 = 78.
	const struct
	{
		uint32_t source, destination;
		GXColor expected;
	} cases[] = {
	    {GXBlendOne, GXBlendZero, {200, 100, 50}},
	    {GXBlendSourceAlpha, GXBlendInverseSourceAlpha, {125, 100, 87}},
	    {GXBlendOne, GXBlendOne, {255, 200, 150}},
	    {GXBlendZero, GXBlendColor, {78, 39, 20}},
	};
	for (const auto &test : cases)
	{
		// The grey goes down unblended, so that no case builds on the picture of the one before.
		GXSetBlendMode(false, 0, 0);
		ShowKonstant({100, 100, 100, 255});
		DrawSquare();
		GXSetBlendMode(true, test.source, test.destination);
		// A light beam's alpha is halved by its combiner.
		SetStages({{NONE, NONE, NONE, {ZERO, ZERO, ZERO, KONST}, {ZERO, ZERO, ZERO, KONST}, 0, GXTevHalf}});
		GXSetTevKColor(0, {200, 100, 50, 128});
		DrawSquare();
		EXPECT_PRED2(LooksLike, Middle(), test.expected) << test.source << ' ' << test.destination;
	}
}

TEST_F(Gx, TheAlphaTestKeepsColourAndDepthOut)
{
	ShowKonstant({255, 0, 0, 32});
	// Alpha has to be above 32, not equal to it: red with 32 is dropped, green with 33 is drawn.
	GXSetAlphaCompare(GXGreater, 32);
	DrawSquare();
	EXPECT_EQ(Middle(), BLACK);
	ShowKonstant({0, 255, 0, 33});
	DrawSquare(); // at the same depth, so the first must have left none
	EXPECT_EQ(Middle(), (GXColor{0, 255, 0, 255}));
}

// The game's own projections: distances from 1 to 50,000, and for screen quads an identity with everything at -1.
MTX44 Perspective()
{
	constexpr float NEAR = 1, FAR = 50000;
	// Depth is -1 at distance 1, from (1 - 50000) / 49999, and 0 at distance 50,000. The last row
	// makes w the distance, by which x and y are then divided.
	return {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, -NEAR / (FAR - NEAR), -FAR * NEAR / (FAR - NEAR)}, {0, 0, -1, 0}}};
}

TEST_F(Gx, TheNearerSurfaceWins)
{
	GXSetProjection(Perspective(), GXPerspective);
	ShowKonstant({0, 255, 0, 255});
	DrawSquare(10, -200);
	// Red is drawn later but lies one unit further away, so only the depth test can keep the
	// green.
	ShowKonstant({255, 0, 0, 255});
	DrawSquare(10, -201);
	EXPECT_EQ(Middle(), (GXColor{0, 255, 0, 255}));
	DrawSquare(10, 50); // behind the eye
	EXPECT_EQ(Middle(), (GXColor{0, 255, 0, 255}));

	// The konstant is still red, so red in the middle shows that a square exactly on the limit is
	// not cut away.
	GXSetProjection({}, GXPerspective);
	DrawSquare(0.1f, -1); // on the near plane itself
	EXPECT_EQ(Middle(), (GXColor{255, 0, 0, 255}));
}

TEST_F(Gx, FogThickensWithDistance)
{
	GXSetProjection(Perspective(), GXPerspective);
	// The fog's share is (distance - 100) / 400, held between 0 and 1. At 200 it is a quarter,
	// which leaves 150 of the red and adds 50 of the blue.
	GXSetFog(GXFogLinear, 100, 500, 1, 50000, {0, 0, 200, 255});
	ShowKonstant({200, 0, 0, 255});
	// Each square lies further away than the last one and has to cover it, hence no depth test.
	GXSetZMode(false, GXAlways, false);
	const struct
	{
		float distance;
		GXColor expected;
	} cases[] = {{50, {200, 0, 0}}, {200, {150, 0, 50}}, {400, {50, 0, 150}}, {900, {0, 0, 200}}};
	for (const auto &test : cases)
	{
		// Half the side equals the distance, so after the division by w the square fills the
		// screen at any distance.
		DrawSquare(test.distance, -test.distance);
		EXPECT_PRED2(LooksLike, Middle(), test.expected) << test.distance;
	}
}

TEST_F(Gx, LightsFollowTheirCurves)
{
	// The expected value is the share of the light's colour that arrives at distance 100. With
	// half left at the range, gentle gives 1 / (1 + d / range) and steep 1 / (1 + (d / range)²):
	// at twice the range 1/3 and 1/5. The spot gives cos * (cos - cos 60°) / (1 - cos 60°), at 30
	// degrees 0.866 * 0.366 / 0.5 = 0.634, and nothing beyond 60.
	const struct
	{
		const char *name;
		uint32_t distanceFunction;
		float range, spot; // degrees, 0 for none
		float tilt;        // of the light's direction, in degrees from the surface
		float expected;
	} cases[] = {
	    {"everywhere the same", GXDistanceOff, 100, 0, 0, 1},
	    {"half at its range", GXDistanceGentle, 100, 0, 0, 0.5f},
	    {"gentle at twice its range", GXDistanceGentle, 50, 0, 0, 1 / 3.0f},
	    {"steep at twice its range", GXDistanceSteep, 50, 0, 0, 1 / 5.0f},
	    {"middle of a spot", GXDistanceOff, 100, 60, 0, 1},
	    {"halfway out", GXDistanceOff, 100, 60, 30, 0.634f},
	    {"outside", GXDistanceOff, 100, 60, 70, 0},
	};
	// Only 5 to each side at a distance of 100, so the light at the origin meets all corners
	// almost squarely and at nearly the same distance as the middle.
	const float places[] = {-5, 5, -100, 5, 5, -100, 5, -5, -100, -5, -5, -100};
	const int8_t normals[] = {0, 0, 64, 0, 0, 0, 64, 0, 0, 0, 64, 0, 0, 0, 64, 0}; // 64 is 1
	const uint16_t indices[] = {0, 1, 2, 3};
	GXArray placeArray, normalArray;
	GXInitArray(placeArray, places, 4, 12);
	GXInitArray(normalArray, normals, 4, 4);
	GXSetArray(GXPosition, placeArray);
	GXSetArray(GXNormal, normalArray);
	GXSetProjection(Perspective(), GXPerspective);
	GXSetZMode(false, GXAlways, false);
	SetStages({{NONE, NONE, 0, {ZERO, ZERO, ZERO, RASC}, {ZERO, ZERO, ZERO, RASA}}});
	// Bit 2 of the mask stands for light 2, the slot that the loop loads.
	GXSetChanCtrl(true, false, 1 << 2);
	for (const auto &test : cases)
	{
		const float tilt = test.tilt * 3.14159265f / 180;
		GXLightObj light;
		GXInitLightColor(light, {200, 100, 0, 255});
		GXInitLightPos(light, 0, 0, 0);
		// A tilt of 0 points along 0, 0, -1, straight at the surface; a larger one turns the light
		// to the right.
		GXInitLightDir(light, std::sin(tilt), 0, -std::cos(tilt));
		GXInitLightDistAttn(light, test.range, 0.5f, test.distanceFunction);
		GXInitLightSpot(light, test.spot, test.spot > 0 ? GXSpotCosineSquared : GXSpotOff);
		GXLoadLightObjImm(light, 2);
		GXDrawIndexed(GXTriangleFan, indices, 4);
		const GXColor expected{uint8_t(200 * test.expected), uint8_t(100 * test.expected), 0};
		EXPECT_PRED2(LooksLike, Middle(), expected) << test.name;
	}
}

TEST_F(Gx, CullsByTheWayATriangleTurns)
{
	// Lower left, top, lower right: clockwise with y pointing up.
	const GXVertex clockwise[] = {{-1, -1}, {0, 1}, {1, -1}};
	ShowKonstant(WHITE);
	GXSetCullMode(GXCullClockwise);
	GXDrawVertices(GXTriangles, clockwise, 3);
	EXPECT_EQ(Middle(), BLACK);
	GXSetCullMode(GXCullCounterClockwise);
	GXDrawVertices(GXTriangles, clockwise, 3);
	EXPECT_EQ(Middle(), WHITE);
}

TEST_F(Gx, ViewportMovesAndScissorCuts)
{
	ShowKonstant(WHITE);
	GXSetViewport(320, 0, 320, 228, 0, 1); // the upper right quarter
	// Reaches further down than the viewport but ends at column 480, inside it. So the pixel at
	// 330, 240 is kept black by the viewport alone, and the one at 490, 10 by the scissor alone.
	GXSetScissor(320, 0, 160, 456);
	DrawSquare();
	EXPECT_EQ(GXPeekPixel(330, 10), WHITE);
	EXPECT_EQ(GXPeekPixel(310, 10), BLACK);  // outside of the viewport
	EXPECT_EQ(GXPeekPixel(330, 240), BLACK); // outside of the viewport
	EXPECT_EQ(GXPeekPixel(490, 10), BLACK);  // outside of the scissor
}

TEST_F(Gx, TheDisplayGetsTheFrameAtItsBrightness)
{
	// GXCopyDisp clears the frame to this colour after showing it, so it is first seen in the
	// second copy.
	GXSetCopyClear({0, 15, 40, 15});
	ShowKonstant({100, 200, 50, 255});
	DrawSquare();
	GXSetCopyFilter({4, 4, 8, 0, 8, 4, 4}); // half of 64
	GXCopyDisp();
	EXPECT_PRED2(LooksLike, ReadWindowMiddle(), (GXColor{50, 100, 25}));
	// These weights add up to 128, twice 64, so the brightness doubles: 15 becomes 30 and 40
	// becomes 80.
	GXSetCopyFilter({14, 14, 24, 24, 24, 14, 14});
	GXCopyDisp();
	EXPECT_PRED2(LooksLike, ReadWindowMiddle(), (GXColor{0, 30, 80})); // the second frame is empty
}

// Its left half is white. Then it is shown again from a copy, as under a menu.
TEST_F(Gx, ThePictureFillsItsPlaceInAWindowOfAnySize)
{
	SDL_Window *window = SDL_GetWindowFromID(1);
	int width, height;
	SDL_GetWindowSize(window, &width, &height);
	const auto expectPicture = [&](const char *when)
	{
		GXCopyDisp();
		const DisplayRect rect = DisplayGetRect();
		// The points keep a pixel or two away from the edges, where scaling could mix neighbouring
		// colours.
		EXPECT_EQ(ReadWindowPixel(rect.x + 1, rect.y + 1), WHITE) << when;
		EXPECT_EQ(ReadWindowPixel(rect.x + rect.width / 2 - 2, rect.y + rect.height - 2), WHITE) << when;
		EXPECT_EQ(ReadWindowPixel(rect.x + rect.width / 2 + 2, rect.y + rect.height / 2), BLACK) << when;
		// Where the proportions differ, bars lie at the sides or above and below. Half of each
		// offset hits the left or the upper bar, as the other offset is 0.
		if (rect.x + rect.y > 0)
		{
			EXPECT_EQ(ReadWindowPixel(rect.x / 2, rect.y / 2), BLACK) << when << ": the bar";
		}
	};
	const auto drawHalf = [&]
	{
		ShowKonstant(WHITE);
		GXSetViewport(0, 0, 320, 456, 0, 1);
		DrawSquare();
		// The whole screen is set again, since the copy is later drawn over all of it.
		GXSetViewport(0, 0, 640, 456, 0, 1);
	};

	GXTexObj kept;
	// Ends with the size it began with, which also tests growing and leaves the window as it was
	// for later tests.
	for (const SDL_Point size : {SDL_Point{width, height}, {width / 2, height}, {width, height / 2}, {width, height}})
	{
		drawHalf();
		SDL_SetWindowSize(window, size.x, size.y);
		expectPicture("resized while it was drawn");
		drawHalf();
		// Has to come before expectPicture, whose GXCopyDisp clears the frame.
		GXCopyTex(kept);
		expectPicture("resized before");
		GXLoadTexObj(kept, 0);
		SetStages({{0, 0, NONE, {ZERO, ZERO, ZERO, TEXC}, {ZERO, ZERO, ZERO, ONE}}});
		const GXVertex corners[] = {{-1, 1, 0, 0, 1}, {1, 1, 0, 1, 1}, {1, -1, 0, 1, 0}, {-1, -1, 0, 0, 0}};
		GXDrawVertices(GXQuads, corners, 4);
		expectPicture("shown again");
	}
}

TEST_F(Gx, DrawsFromArraysAsTheyAreWhenTheyAreSet)
{
	std::vector<float> places = {-1, 1, 0, 1, 1, 0, 1, -1, 0, -1, -1, 0};
	const uint16_t indices[] = {0, 1, 2, 3};
	GXArray array;
	GXInitArray(array, places.data(), 4, 12);
	GXDisplayList list;
	// The list records indices only; the places come from whichever array is set when the list is
	// called.
	GXBeginDisplayList();
	GXDrawIndexed(GXTriangleFan, indices, 4);
	GXEndDisplayList(list);
	EXPECT_EQ(Middle(), BLACK) << "recording must not draw";

	ShowKonstant({255, 0, 0, 255});
	GXSetArray(GXPosition, array);
	GXCallDisplayList(list);
	EXPECT_EQ(Middle(), (GXColor{255, 0, 0, 255}));

	// Corners 2 and 3 both move to 1, 1, so the fan has no area and draws nothing. The middle
	// stays red although the konstant is green by then.
	places[6] = places[9] = places[7] = places[10] = 1; // the lower corners move out of the way
	GXFlushArray(array, 2, 2);
	GXSetArray(GXPosition, array);
	ShowKonstant({0, 255, 0, 255});
	GXCallDisplayList(list);
	EXPECT_EQ(Middle(), (GXColor{255, 0, 0, 255}));

	// OpenGL gives the name of the deleted array to the next one.
	array = {};
	places = {-1, 1, 0, 1, 1, 0, 1, -1, 0, -1, -1, 0};
	GXArray next;
	GXInitArray(next, places.data(), 4, 12);
	GXSetArray(GXPosition, next);
	// A list that still held on to the old array would draw the shape without area and leave the
	// red.
	GXCallDisplayList(list);
	EXPECT_EQ(Middle(), (GXColor{0, 255, 0, 255}));
}

TEST_F(Gx, SmallPicturesComeFromSmallerLevels)
{
	// One byte for each texel, the largest level first: 4096 + 1024 + 256 = 5376 bytes.
	std::vector<uint8_t> texels(GXGetTexBufferSize(64, 64, GXI8, 3));
	ASSERT_EQ(texels.size(), 64u * 64 + 32 * 32 + 16 * 16);
	// The levels hold 0, 100 and 200, so the colour on the screen tells which one was read.
	std::fill(texels.begin() + 64 * 64, texels.begin() + 64 * 64 + 32 * 32, uint8_t(100));
	std::fill(texels.begin() + 64 * 64 + 32 * 32, texels.end(), uint8_t(200));
	GXTexObj texture;
	GXInitTexObj(texture, texels.data(), 64, 64, GXI8, 3, true);
	GXLoadTexObj(texture, 0);
	SetStages({{0, 0, NONE, {ZERO, ZERO, ZERO, TEXC}, {ZERO, ZERO, ZERO, ONE}}});
	GXSetViewport(312, 220, 16, 16, 0, 1); // a quarter of the size: the third level, but for the sharpening
	DrawSquare();
	EXPECT_PRED2(LooksLike, Middle(), (GXColor{100, 100, 100}));
}

TEST(GxTexture, DecodesEveryFormat)
{
	struct Expected
	{
		uint32_t x, y;
		std::vector<uint8_t> texel;
	};
	// Texels are stored tile by tile. In I8, with tiles of 8 by 4, byte 9 is texel 1, 1 and byte
	// 32 begins the next tile, at 0, 4. Small values are stretched to the full range: the 4 bits
	// of 8 become 8 * 17 = 136.
	const struct
	{
		const char *name;
		uint32_t format, width, height;
		// In RGB5A3 the top bit chooses the layout. 0x83E0 has it set: three colours of 5 bits,
		// here full green, opaque. 0x3F08 has it clear: alpha 3 of 7 gives 109, then 4 bits each
		// for red 15, green 0 and blue 8, which gives 136.
		std::vector<std::pair<size_t, std::vector<uint8_t>>> bytes; // by their place; the rest is 0
		// In CMPR two bits choose a texel's colour, the highest bits first. 0x1B is 0, 1, 2, 3:
		// red, black, then two thirds and one third of the red, 170 and 85. 0xB0 begins with 2 and
		// 3: the middle, 127, and the hole with alpha 0.
		std::vector<Expected> expected;
	} cases[] = {
	    {"I4", GXI4, 16, 8, {{4, {0x0F}}, {32, {0x80}}}, {{1, 1, {255, 255, 255, 255}}, {8, 0, {136, 136, 136, 136}}}},
	    {"I8", GXI8, 8, 8, {{9, {77}}, {32, {99}}}, {{1, 1, {77, 77, 77, 77}}, {0, 4, {99, 99, 99, 99}}}},
	    {"IA4", GXIA4, 8, 4, {{8, {0x3F}}}, {{0, 1, {255, 255, 255, 51}}}},
	    {"IA8", GXIA8, 8, 4, {{10, {20, 30}}, {32, {40, 50}}}, {{1, 1, {30, 30, 30, 20}}, {4, 0, {50, 50, 50, 40}}}},
	    {"RGB565", GXRGB565, 4, 4, {{2, {0xF8, 0x10}}}, {{1, 0, {255, 0, 132, 255}}}},
	    {"RGB5A3",
	     GXRGB5A3,
	     4,
	     4,
	     {{0, {0x83, 0xE0}}, {2, {0x3F, 0x08}}},
	     {{0, 0, {0, 255, 0, 255}}, {1, 0, {255, 0, 136, 109}}}},
	    {"RGBA8", GXRGBA8, 8, 4, {{8, {4, 1}}, {40, {2, 3}}, {65, {9}}}, {{0, 1, {1, 2, 3, 4}}, {4, 0, {9, 0, 0, 0}}}},
	    // The second block of the tile: red and black, with the last two choices between them
	    {"CMPR",
	     GXCMPR,
	     8,
	     8,
	     {{8, {0xF8, 0x00, 0x00, 0x00, 0x1B}}},
	     {{4, 0, {255, 0, 0, 255}}, {5, 0, {0, 0, 0, 255}}, {6, 0, {170, 0, 0, 255}}, {7, 0, {85, 0, 0, 255}}}},
	    // The first colour is the smaller one: the last choice is a hole
	    {"CMPR with holes",
	     GXCMPR,
	     8,
	     8,
	     {{0, {0x00, 0x00, 0xF8, 0x00, 0xB0}}},
	     {{0, 0, {127, 0, 0, 255}}, {1, 0, {127, 0, 0, 0}}}},
	    // Sizes that do not fill their tiles
	    {"odd size", GXI8, 9, 5, {{32, {11}}, {96, {22}}}, {{8, 0, {11, 11, 11, 11}}, {8, 4, {22, 22, 22, 22}}}},
	};
	for (const auto &test : cases)
	{
		// The size counts whole tiles: 9 by 5 texels of I8 take four tiles of 32 bytes, so the
		// place 96 lies within.
		std::vector<uint8_t> texels(GXGetTexBufferSize(test.width, test.height, test.format, 1));
		for (const auto &[place, bytes] : test.bytes)
			std::copy(bytes.begin(), bytes.end(), texels.begin() + long(place));
		const std::vector<uint8_t> rows = DecodeTexels(texels.data(), test.width, test.height, test.format);
		for (const Expected &expected : test.expected)
		{
			// Decoded rows follow each other at the picture's own width, without the tiles'
			// padding: texel 8, 4 of a width of 9 begins at (4 * 9 + 8) * 4 = 176.
			const auto texel = rows.begin() + (expected.y * test.width + expected.x) * 4;
			EXPECT_EQ(std::vector<uint8_t>(texel, texel + 4), expected.texel) << test.name << ' ' << expected.x;
		}
	}
}

} // namespace
