/*
 * Checks the renderer by drawing squares of one colour and reading pixels back: clearing inside a
 * viewport, the colour write mask, and state blocks that are recorded and applied later.
 * DrawSquare sets all the transforms and states it needs except the write mask and the viewport,
 * which the tests set themselves. The last test needs no picture and checks only how indices are
 * counted into primitives.
 */
#include "engine/render/KRRenderer.h"

#include "engine/foundation/KRMath.h"
#include "engine/render/RenderState.h"
#include "engine/render/tests/RenderAssets.h"

#include <gtest/gtest.h>

namespace
{

class Renderer : public testing::Test
{
protected:
	// A square that fills the view at any distance, in the given colour
	void DrawSquare(uint32_t color, float distance)
	{
		KRMATRIX projection;
		// The corners lie 45 degrees off the axis, well outside the half angle of 0.5 radians, so
		// the square overfills the view. The distance must stay between the planes at 1 and 50000.
		MatPerspectiveFOV(&projection, 1, 1, 1, 50000);
		m_Renderer.SetTransform(KRTRANSFORM_PROJECTION, projection);
		m_Renderer.SetTransform(KRTRANSFORM_VIEW, {});
		m_Renderer.SetTransform(KRTRANSFORM_WORLD, {});
		m_Renderer.SetRenderState(KRRENDERSTATE_CULLMODE, GXCullNone);
		m_Renderer.SetRenderState(KRRENDERSTATE_KONSTANTCOLOR, color);
		m_Renderer.SendRenderStates();

		using enum GXTevInput;
		m_Renderer.SetNumTevStages(1);
		GXSetTevOrder(0, NONE, NONE, NONE);
		// With the first three inputs at zero the stage passes the last one through, so the pixel
		// is exactly the constant colour.
		GXSetTevColorIn(0, ZERO, ZERO, ZERO, KONST);
		GXSetTevKColorSel(0, 3);
		m_Renderer.SetTevColorOpStandard(0);
		const GXVertex corners[] = {{-distance, distance, -distance},
		                            {distance, distance, -distance},
		                            {distance, -distance, -distance},
		                            {-distance, -distance, -distance}};
		GXDrawVertices(GXQuads, corners, 4);
	}

	TestPicture m_Picture;
	KRRenderer &m_Renderer = *m_Picture.m_pRenderer;
};

} // namespace

TEST_F(Renderer, ClearsItsViewportForWhateverComesNext)
{
	DrawSquare(0xFF0000FF, 10);
	m_Renderer.SetViewport({320, 0, 320, 456, 0, 1});
	m_Renderer.SetClearColor(255, 0, 0, 200);
	m_Renderer.Clear(true, true);
	// x = 310 lies left of the viewport that starts at 320, and must keep the red.
	EXPECT_EQ(GXPeekPixel(310, 228).r, 255);
	EXPECT_EQ(GXPeekPixel(330, 228).b, 200);

	DrawSquare(0x00FF00FF, 40000); // the horizon
	EXPECT_EQ(GXPeekPixel(330, 228).g, 255);

	DrawSquare(0xFF0000FF, 10);
	m_Renderer.Clear(false, true);
	EXPECT_EQ(GXPeekPixel(330, 228).r, 255);
	// This square lies behind the red one at 10, so it can show only if the depth was cleared
	// while the colour was kept.
	DrawSquare(0x00FF00FF, 20);
	EXPECT_EQ(GXPeekPixel(330, 228).g, 255);
}

TEST_F(Renderer, WritesTheColorsOfTheMaskAlone)
{
	m_Renderer.SetRenderState(KRRENDERSTATE_COLORWRITEMASK, 10); // green and alpha
	DrawSquare(0x808080FF, 10);
	EXPECT_PRED2(LooksLike, m_Picture.Middle(), (GXColor{0, 128, 0, 255}));
}

TEST_F(Renderer, AppliesRecordedStatesWhenTold)
{
	uint32_t block = 0;
	m_Renderer.BeginStateBlock();
	m_Renderer.SetRenderState(KRRENDERSTATE_COLORWRITEMASK, 1);
	m_Renderer.EndStateBlock(&block);
	// White in all channels shows that recording the mask did not put it into effect.
	DrawSquare(0xFFFFFFFF, 10);
	EXPECT_PRED2(LooksLike, m_Picture.Middle(), (GXColor{255, 255, 255, 255}));

	for (int time = 0; time < 2; ++time) // a block can be applied again
	{
		// Opening the mask again makes the second round prove something; otherwise the mask left
		// by the first would give the same red.
		m_Renderer.SetRenderState(KRRENDERSTATE_COLORWRITEMASK, 15);
		m_Renderer.ApplyStateBlock(block);
		DrawSquare(0xFFFFFFFF, 10);
		EXPECT_PRED2(LooksLike, m_Picture.Middle(), (GXColor{255, 0, 0, 255}));
	}
}

TEST(PrimitivesFromIndexCount, CountsWholePrimitives)
{
	// Eleven indices make 11 / 2 = 5 lines, 11 / 3 = 3 triangles, or 11 - 2 = 9 in a strip. Too
	// few must give 0, since 1 - 2 would wrap round in unsigned numbers. An unknown type gives 0
	// as well.
	const struct
	{
		KRPRIMITIVETYPE type;
		uint32_t indices, primitives;
	} cases[] = {
	    {KRPRIMITIVETYPE_POINTLIST, 11, 11},    {KRPRIMITIVETYPE_LINELIST, 11, 5},
	    {KRPRIMITIVETYPE_LINESTRIP, 11, 10},    {KRPRIMITIVETYPE_TRIANGLELIST, 11, 3},
	    {KRPRIMITIVETYPE_TRIANGLESTRIP, 11, 9}, {KRPRIMITIVETYPE_TRIANGLESTRIP, 1, 0},
	    {KRPRIMITIVETYPE_TRIANGLEFAN, 2, 0},    {KRPRIMITIVETYPE(7), 11, 0},
	};
	for (const auto &test : cases)
		EXPECT_EQ(KRRenderer::PrimitivesFromIndexCount(test.type, test.indices), test.primitives) << test.type;
}
