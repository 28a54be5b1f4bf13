#include "engine/files/KRAssetManager.h"
#include "engine/files/KRFile.h"
#include "engine/files/KRTypedIO.h"
#include "engine/foundation/KRMath.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/LightEnvironment.h"
#include "engine/render/RenderUtility.h"
#include "engine/render/fonts/XFont.h"
#include "engine/render/geometry/IndexBuffer.h"
#include "engine/render/geometry/VertexBuffer.h"
#include "engine/render/materials/BaseMaterial.h"
#include "engine/render/materials/MaterialManager.h"
#include "engine/render/tests/RenderAssets.h"
#include "engine/render/textures/TextureManager.h"
#include "platform/console/gx.h"
#include "platform/console/vi.h"

#include <cstring>
#include <functional>
#include <gtest/gtest.h>
#include <string>

// Every way in which the engine draws, side by side on one picture. Look at it after a change to the renderer, the
// materials or the graphics layer; docs/developing.md has the command that saves it.
//
// Each cell shows the test card on grey ground: red, green, blue, and white that is half clear. Where the grey in the
// middle of the white quarter can be worked out by hand, it is checked.

namespace
{

constexpr int COLUMNS = 8, CELL_WIDTH = 80, CELL_HEIGHT = 91;
constexpr int PICTURE_WIDTH = 76, PICTURE_HEIGHT = 66;
constexpr int WHITE_X = 54, WHITE_Y = 49; // the middle of the card's white quarter

constexpr int UNKNOWN = -1;
constexpr uint8_t GROUND = 100;
constexpr float COLOR = 0.8f, AMBIENT = 0.25f; // of the card, and around it
constexpr float DISTANCE = 100;                // from the eye to the card

enum class Lamp
{
	None,
	Still, // half bright; at the card's distance of it, nine tenths are left
	Effect,
	Steep,
	Spot,
	Sun,
	Crowd // seven of the scene's, and two effects twice as bright: four and one of them shine
};

KRLIGHT MakeLight(KRCOLORVALUE color, KRVECTOR3 position, float range, KRLIGHTTYPE type = KRLIGHTTYPE_POINT)
{
	KRLIGHT light;
	light.type = type;
	light.diffuse = color;
	light.position = position;
	light.direction = {0, 0, -1};
	light.range = range;
	light.phi = 0.35f;
	return light;
}

void AddLamp(KRLightEnv &lights, Lamp lamp)
{
	const KRCOLORVALUE half = {0.5f, 0.5f, 0.5f, 1}, full = {1, 1, 1, 1};
	const KRVECTOR3 eye, far = {0, 0, 2000 - DISTANCE};
	KRHardwareLightEnv &still = lights.GetStaticLights();
	switch (lamp)
	{
	case Lamp::None:
		break;
	case Lamp::Still:
		still.Add(MakeLight(half, far, 2000), eye);
		break;
	case Lamp::Effect:
		still.Add(MakeLight(full, far, 2000), eye); // whose light is in the light map already
		lights.GetEffectLights().Add(MakeLight(half, far, 2000), eye);
		break;
	case Lamp::Steep:
		still.Add(MakeLight(full, {0, 0, 20 - DISTANCE}, 40), eye);
		break;
	case Lamp::Spot:
		still.Add(MakeLight(full, eye, 2000, KRLIGHTTYPE_SPOT), eye);
		break;
	case Lamp::Sun:
		still.Add(MakeLight(half, {0, 3000, 3000}, 0, KRLIGHTTYPE_DIRECTIONAL), eye);
		break;
	case Lamp::Crowd:
		for (int i = 0; i < 7; ++i)
			still.Add(MakeLight({0.1f, 0.1f, 0.1f, 1}, far, 2000), eye);
		for (int i = 0; i < 2; ++i)
			lights.GetEffectLights().Add(MakeLight({0.2f, 0.2f, 0.2f, 1}, far, 2000), eye);
		break;
	}
}

// A square of 100 units, cut into small ones since light is worked out at their corners.
struct Card
{
	Card()
	{
		constexpr KRVertexBufferStreamType LIGHT_MAP = KRVertexBufferStreamType(KRSTREAM_TEXCOORD0 + 1);
		constexpr KRVertexBufferStreamType OVERLAY = KRVertexBufferStreamType(KRSTREAM_TEXCOORD0 + 2);
		constexpr int CELLS = 16, CORNERS = CELLS + 1;
		vertices = new KRVertexBuffer({{KRSTREAM_POSITION, sizeof(KRVECTOR3)},
		                               {KRSTREAM_NORMAL, sizeof(KRVECTOR3)},
		                               {KRSTREAM_TEXCOORD0, sizeof(KRVECTOR2)},
		                               {LIGHT_MAP, sizeof(KRVECTOR2)},
		                               {OVERLAY, sizeof(KRVECTOR2)}},
		                              CORNERS * CORNERS);
		auto *positions = static_cast<KRVECTOR3 *>(vertices->Lock(KRSTREAM_POSITION));
		auto *normals = static_cast<KRVECTOR3 *>(vertices->Lock(KRSTREAM_NORMAL));
		auto *texture = static_cast<KRVECTOR2 *>(vertices->Lock(KRSTREAM_TEXCOORD0));
		auto *lightMap = static_cast<KRVECTOR2 *>(vertices->Lock(LIGHT_MAP));
		auto *overlay = static_cast<KRVECTOR2 *>(vertices->Lock(OVERLAY));
		indices = new KRIndexBuffer;
		for (uint16_t i = 0; i < CORNERS * CORNERS; ++i)
		{
			const float u = float(i % CORNERS) / CELLS, v = float(i / CORNERS) / CELLS;
			positions[i] = {100 * u - 50, 50 - 100 * v, 0};
			normals[i] = {0, 0, 1};
			texture[i] = overlay[i] = {u, v};
			lightMap[i] = {0.35f + 0.3f * u, 0.35f + 0.3f * v}; // around its brightest place
			if (u < 1 && v < 1)
			{
				const uint16_t below = i + CORNERS;
				for (uint16_t corner : {i, below, uint16_t(i + 1), uint16_t(i + 1), below, uint16_t(below + 1)})
					indices->m_Indices.push_back(corner);
			}
		}
		for (uint32_t type = 0; type < KRSTREAM_COUNT; ++type)
			vertices->Unlock(KRVertexBufferStreamType(type));
	}
	~Card()
	{
		vertices->Release();
		indices->Release();
	}
	void Draw() const
	{
		vertices->Push();
		indices->Push();
		gKRRenderer->DrawIndexedPrimitive(KRPRIMITIVETYPE_TRIANGLELIST, 0, uint32_t(indices->m_Indices.size() / 3));
	}

	KRVertexBuffer *vertices;
	KRIndexBuffer *indices;
};

class ContactSheet : public testing::Test
{
protected:
	ContactSheet()
	{
		m_nLightMap = m_Textures.AcquireTexture("speclight");
		m_Renderer.SetFog({0x000000FF, 100, 500});
	}
	~ContactSheet() override
	{
		m_Materials.SetLightmap(-1);
		m_Textures.ReleaseTexture(m_nLightMap);
	}

	// Draws into the next cell, in which a card at DISTANCE nearly fills the picture.
	void Show(const char *label, int expected, const std::function<void()> &draw)
	{
		const int x = m_nCells % COLUMNS * CELL_WIDTH + 2, y = m_nCells / COLUMNS * CELL_HEIGHT + 4;
		++m_nCells;
		m_Renderer.SetViewport({0, 0, 640, 456, 0, 1});
		const KRFLOATRECT below = {float(y + PICTURE_HEIGHT + 2) / 456, float(x) / 640, 1, float(x + CELL_WIDTH) / 640};
		m_pFont->DrawText(label, int32_t(std::strlen(label)), below, XFONT_LEFT, 0xFFFFFFFF);

		m_Renderer.SetViewport({x, y, PICTURE_WIDTH, PICTURE_HEIGHT, 0, 1});
		m_Renderer.SetClearColor(255, GROUND, GROUND, GROUND);
		m_Renderer.Clear(true, true);
		KRMATRIX projection;
		MatPerspectiveFOV(&projection, 0.97f, float(PICTURE_WIDTH) / PICTURE_HEIGHT, 1, 50000);
		m_Renderer.SetTransform(KRTRANSFORM_PROJECTION, projection);
		m_Renderer.SetTransform(KRTRANSFORM_VIEW, {});
		m_Renderer.SetCurrentMaterialColor({COLOR, COLOR, COLOR, 1});
		m_Renderer.SetCurrentAmbient(AMBIENT, AMBIENT, AMBIENT);
		draw();

		if (expected == UNKNOWN)
			return;
		const GXColor seen = GXPeekPixel(uint32_t(x + WHITE_X), uint32_t(y + WHITE_Y));
		EXPECT_NEAR(seen.r, expected, 3) << label;
		EXPECT_NEAR(seen.g, expected, 3) << label;
		EXPECT_NEAR(seen.b, expected, 3) << label;
	}

	void DrawCard(BaseMaterial &material, uint32_t flags, Lamp lamp, float distance)
	{
		KRLightEnv lights;
		AddLamp(lights, lamp);
		m_Renderer.SetActiveLightEnv(&lights);
		m_Materials.SetLightmap(m_nLightMap);
		KRMATRIX world;
		world.m[0][0] = world.m[1][1] = distance / DISTANCE;
		world.m[2][2] = 4; // scales only the flat card's normals, which must not change its brightness
		MatTranslate(&world, 0, 0, -distance);
		m_Renderer.SetTransform(KRTRANSFORM_WORLD, world);
		for (int32_t pass = material.SetupPass(flags, 0, {}); pass >= 0; pass = material.SetupPass(flags, pass, {}))
			m_Card.Draw();
		m_Renderer.SetActiveLightEnv(nullptr);
	}

	void DrawCard(const char *text, uint32_t flags = KRRENDER_MAIN, Lamp lamp = Lamp::None, float distance = DISTANCE)
	{
		const std::string file = std::string("Material 1\r\n") + text;
		const auto material = m_Materials.ParseAsciiMaterial("card", file.data(), uint32_t(file.size()));
		ASSERT_TRUE(material) << text;
		DrawCard(*material, flags, lamp, distance);
	}

	// Only records bring this class. It has the fields of an overlay, under another number.
	std::unique_ptr<BaseMaterial> MakeRelief()
	{
		const std::string text = "Material 1\r\nTwoTexOverlay diffusemap1 0 sand diffusemap2 0 testcard6";
		KRFile written("relief.mtb", "wb");
		const uint32_t type = 3;
		WriteUInt32(&written, &type);
		m_Materials.ParseAsciiMaterial("relief", text.data(), uint32_t(text.size()))->Write(&written);
		EXPECT_TRUE(written.Close());
		KRFile file("relief.mtb", "rb");
		std::unique_ptr<BaseMaterial> relief;
		EXPECT_TRUE(m_Materials.ReadBinaryMaterial(&file, relief));
		return relief;
	}

	TestPicture m_Picture;
	KRRenderer &m_Renderer = *m_Picture.m_pRenderer;
	SampleDisc m_Disc;
	TextureManager m_Textures{400, 30};
	MaterialManager m_Materials{400};
	XFontManager m_Fonts;
	RenderUtility m_Utility;
	XFont *m_pFont = m_Fonts.GetXFont("arial", 12);
	Card m_Card;
	int32_t m_nLightMap;
	int m_nCells = 0;
};

} // namespace

TEST_F(ContactSheet, ShowsEveryWayOfDrawing)
{
	constexpr uint32_t MAIN = KRRENDER_MAIN, LIGHT_MAP = KRRENDER_MAIN | KRRENDER_LIGHTMAP;
	const struct
	{
		const char *label;
		int expected;
		const char *material;
		uint32_t flags = MAIN;
		Lamp lamp = Lamp::None;
		float distance = DISTANCE;
	} cards[] = {
	    // The combiner programs. The card's colour counts twice where nothing but it and the light is drawn.
	    {"plain, glows", 204, "Notex selfillum 1"},
	    {"plain, lit", 73, "Notex", MAIN, Lamp::Still},
	    {"texture, glows", 204, "OneTex diffusemap 0 testcard6 selfillum 1"},
	    {"texture, lit", 143, "OneTex diffusemap 0 testcard6", MAIN, Lamp::Still},
	    {"light map", 123, "OneTex diffusemap 0 testcard6", LIGHT_MAP, Lamp::Still},
	    {"map, effect", 238, "OneTex diffusemap 0 testcard6", LIGHT_MAP, Lamp::Effect},
	    {"overlay, lit", UNKNOWN, "TwoTexOverlay diffusemap1 0 sand diffusemap2 0 testcard6", MAIN, Lamp::Still},
	    {"overlay, map", UNKNOWN, "TwoTexOverlay diffusemap1 0 sand diffusemap2 0 testcard6", LIGHT_MAP, Lamp::Still},
	    {"overlay, effect", UNKNOWN, "TwoTexOverlay diffusemap1 0 sand diffusemap2 0 testcard6", LIGHT_MAP,
	     Lamp::Effect},
	    {"particle", 152, "ParticleMaterial diffusemap 0 testcard6"},
	    {"particle, fire", 255, "ParticleMaterial diffusemap 0 testcard6 fire"},
	    {"light beam", UNKNOWN, "VolumeLightMaterial"},
	    // Blending and the alpha test
	    {"alpha blend", 122, "OneTex diffusemap 0 testcard6 alphablend 1", MAIN, Lamp::Still},
	    {"alpha key", GROUND, "OneTex diffusemap 0 crosshair_cursor alphakey 1", MAIN, Lamp::Still},
	    {"fire", 243, "OneTex diffusemap 0 testcard6 fire", MAIN, Lamp::Still},
	    {"hidden back", GROUND, "OneTex diffusemap 0 testcard6", KRRENDER_MAIN | KRRENDER_REVERSECULL},
	    // The seven lights and none
	    {"no light", 50, "OneTex diffusemap 0 white"},
	    {"steep light", UNKNOWN, "Notex", MAIN, Lamp::Steep},
	    {"spot light", UNKNOWN, "Notex", MAIN, Lamp::Spot},
	    {"sun from above", UNKNOWN, "Notex", MAIN, Lamp::Sun},
	    {"five of nine", 88, "Notex", MAIN, Lamp::Crowd},
	    // The texture formats
	    {"I4", 204, "OneTex diffusemap 0 testcard0 selfillum 1"},
	    {"I8", 204, "OneTex diffusemap 0 testcard1 selfillum 1"},
	    {"IA4", 204, "OneTex diffusemap 0 testcard2 selfillum 1"},
	    {"IA8", 204, "OneTex diffusemap 0 testcard3 selfillum 1"},
	    {"RGB565", 204, "OneTex diffusemap 0 testcard4 selfillum 1"},
	    {"RGB5A3", 204, "OneTex diffusemap 0 testcard5 selfillum 1"},
	    {"RGBA8", 204, "OneTex diffusemap 0 testcard6 selfillum 1"},
	    {"CMPR", 204, "OneTex diffusemap 0 testcard7 selfillum 1"},
	    {"repeated", UNKNOWN, "OneTex selfillum 1 diffusemap 0 testcard7 textransform 5 0 0 0 0 5 0 0 0 0 1 0 0 0 0 1"},
	};
	for (const auto &card : cards)
		Show(card.label, card.expected, [&] { DrawCard(card.material, card.flags, card.lamp, card.distance); });

	// The eye sees fog of 100 to 500 units from 200 to 1000.
	m_Renderer.SetFogActive(true);
	Show("before the fog", 204, [&] { DrawCard("OneTex diffusemap 0 white selfillum 1", MAIN, Lamp::None, 150); });
	Show("in the fog", 143, [&] { DrawCard("OneTex diffusemap 0 white selfillum 1", MAIN, Lamp::None, 440); });
	Show("lost in the fog", 0, [&] { DrawCard("OneTex diffusemap 0 white selfillum 1", MAIN, Lamp::None, 1100); });
	m_Renderer.SetFogActive(false);

	const auto relief = MakeRelief();
	Show("relief", UNKNOWN, [&] { DrawCard(*relief, MAIN, Lamp::Still, DISTANCE); });
	Show("relief, map", UNKNOWN, [&] { DrawCard(*relief, LIGHT_MAP, Lamp::Still, DISTANCE); });

	// What lies on the screen
	const int32_t picture = m_Textures.AcquireTexture("testcard6");
	const KRFLOATRECT middle = {0.05f, 0.09f, 0.95f, 0.91f};
	Show("picture", 152, [&] { m_Utility.DrawScreenSpacePolygon(picture, nullptr, &middle, 0xCCCCCCFF); });
	Show("darkened", 80, [&] { m_Utility.DrawScreenSpaceDarkeningPolygon(COLOR, COLOR, COLOR, 1); });
	Show("text", UNKNOWN, [&] { m_pFont->DrawText("Go!", 3, {0.3f, 0, 1, 1}, XFONT_CENTER, 0xFFCC66FF); });
	m_Textures.ReleaseTexture(picture);

	// Shapes
	Show("shapes", UNKNOWN,
	     [&]
	     {
		     KRMATRIX turned;
		     MatRotationYawPitchRoll(&turned, 0.5f, 0.4f, 0);
		     MatTranslate(&turned, -20, 0, -DISTANCE);
		     m_Utility.DrawCube(turned, 30, 30, 30, 0xCC6633FF, 0x19001B);
		     m_Utility.DrawSphere({20, 0, -DISTANCE}, 20, 0x3366CCFF, 0x19001B);
		     m_Utility.DrawLine({-50, -40, -DISTANCE}, {50, 40, -DISTANCE}, 0xFF0000FF, 0xFFFF00FF, 0x10001);
	     });

	GXCopyDisp();
	VISetBlack(false);
	VIFlush(); // the picture that HALVECS_SHOT saves
}
