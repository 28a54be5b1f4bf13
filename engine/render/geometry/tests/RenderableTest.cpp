/*
 * Checks that a renderable survives being saved, loaded and drawn, and that ranges which do not
 * fit their vertices are refused. The square built here has a strip and a list with a material
 * each, so one half can be seen missing while the other is drawn. Damaged files are loaded and
 * drawn too.
 */
#include "engine/render/geometry/Renderable.h"

#include "engine/files/tests/ResourceBytes.h"
#include "engine/render/geometry/IndexBuffer.h"
#include "engine/render/geometry/VertexBuffer.h"
#include "engine/render/materials/BaseMaterial.h"
#include "engine/render/tests/RenderAssets.h"
#include "tests/Damage.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace
{

// A square over the screen, of two halves: a strip on the left, a list on the right.
KRRenderable *MakeSquare(const char *leftMaterial, const char *rightMaterial, uint16_t lastIndex = 5)
{
	const KRVECTOR3 corners[] = {{-1, 1, -1}, {-1, -1, -1}, {0, 1, -1}, {0, -1, -1}, {1, 1, -1}, {1, -1, -1}};
	KRVertexBuffer *vertices = new KRVertexBuffer({{KRSTREAM_POSITION, sizeof(KRVECTOR3)}}, 6);
	std::copy(std::begin(corners), std::end(corners), static_cast<KRVECTOR3 *>(vertices->Lock(KRSTREAM_POSITION)));
	vertices->Unlock(KRSTREAM_POSITION);

	// The first 4 indices are the strip, the other 6 the triangles 2, 3, 4 and 4, 3, 5. The halves
	// share vertices 2 and 3. A last index of 6 would be one past the six corners.
	KRRenderable *square = new KRRenderable(vertices, new KRIndexBuffer({0, 1, 2, 3, 2, 3, 4, 4, 3, lastIndex}));
	square->AddMaterial({leftMaterial, KRPRIMITIVETYPE_TRIANGLESTRIP, 0, 4, 0, 4});
	square->AddMaterial({rightMaterial, KRPRIMITIVETYPE_TRIANGLELIST, 4, 6, 2, 4});
	return square;
}

std::string SaveRenderable(const RenderAssets &assets, KRRenderable &renderable)
{
	return SaveResource(assets.m_Folders, renderable);
}

KRRenderable *LoadRenderable(const std::string &bytes)
{
	return LoadResource<KRRenderable>(bytes, KRRESOURCE_RENDERABLE);
}

} // namespace

TEST(Renderable, IsLoadedAsItWasWrittenAndDrawn)
{
	RenderAssets assets;
	assets.Put("wtx", "red", MakePlainTexture({200, 0, 0, 255}));
	assets.Put("mtl", "red", "Material 1\r\nOneTex\r\ndiffusemap 0 red\r\n");
	assets.Start(); // there is no green, and no checkerboard to stand in for it
	KRRenderable *written = MakeSquare("red", "green");
	const std::string stored = SaveRenderable(assets, *written);
	written->Release();

	KRRenderable *square = LoadRenderable(stored);
	ASSERT_TRUE(square);
	// Saving what was loaded must give the same bytes, so no stored field was lost on the way.
	EXPECT_TRUE(SaveRenderable(assets, *square) == stored);
	{
		TestPicture picture;
		picture.m_pRenderer->SetTransformIdentity(KRTRANSFORM_PROJECTION);
		picture.m_pRenderer->SetTransformIdentity(KRTRANSFORM_VIEW);
		for (int frame = 0; frame < 2; ++frame) // the second one calls what the first has recorded
		{
			picture.m_pRenderer->Clear(true, true);
			square->Render(KRRENDER_MAIN, {}, {});
			// The halves meet at column 320. Left of it the red texture shows; right of it nothing
			// is drawn, as that material is missing.
			EXPECT_EQ(GXPeekPixel(10, 10).r, 200);
			EXPECT_EQ(GXPeekPixel(310, 440).r, 200);
			EXPECT_EQ(GXPeekPixel(330, 10).r, 0);
		}
		// Released while the renderer is still there, which must then count no bytes of display
		// lists.
		square->Release();
		EXPECT_EQ(*picture.m_pRenderer->GetDisplayListBytes(), 0u);

		ExpectSurvivesDamage(stored,
		                     [](const std::string &bytes)
		                     {
			                     // Damage may leave a file that still loads. Whatever loads must
			                     // also survive being drawn, since its indices have been checked
			                     // by then.
			                     KRRenderable *damaged = LoadRenderable(bytes);
			                     if (!damaged)
				                     return;
			                     damaged->Render(KRRENDER_MAIN, {}, {});
			                     damaged->Release();
		                     });
	}
}

TEST(Renderable, RefusesWhatCannotBeDrawn)
{
	RenderAssets assets;
	assets.Start();
	// Saving does not check the indices, so the file can be made; loading has to refuse it.
	KRRenderable *beyond = MakeSquare("red", "red", 6);
	EXPECT_EQ(LoadRenderable(SaveRenderable(assets, *beyond)), nullptr);
	beyond->Release();

	// There are three colours but no positions, so the number of vertices to draw with is 0 and
	// even index 0 is too large.
	KRRenderable *nowhere =
	    new KRRenderable(new KRVertexBuffer({{KRSTREAM_COLOR, 4}}, 3), new KRIndexBuffer({0, 1, 2}));
	nowhere->AddMaterial({"red", KRPRIMITIVETYPE_TRIANGLELIST, 0, 3, 0, 3});
	EXPECT_EQ(LoadRenderable(SaveRenderable(assets, *nowhere)), nullptr);
	nowhere->Release();
}
