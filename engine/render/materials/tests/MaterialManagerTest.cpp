/*
 * Follows materials from script text and binary records, through the manager's handles, to pixels
 * on the screen. Save and Load turn a material into bytes and back, which lets the first test
 * compare the two forms. The others cover use counts, hiding and cleanup, then texture maps fed
 * with chosen times, and last a square drawn per material whose middle is compared with a colour
 * worked out by hand. RenderAssets holds the files and the managers: Put comes before Start, and
 * Start before a material is parsed or loaded.
 */
#include "engine/files/KRFile.h"
#include "engine/render/LightEnvironment.h"
#include "engine/render/materials/BaseMaterial.h"
#include "engine/render/tests/RenderAssets.h"
#include "engine/script/Variable.h"
#include "tests/Damage.h"

#include <cstdlib>
#include <gtest/gtest.h>

namespace
{

// Calls share one file name, so the bytes are returned as a string of their own. The file has to
// be closed before it is read back.
std::string Save(const RenderAssets &assets, BaseMaterial &material)
{
	KRFile file("material.mtb", "w");
	const uint32_t type = material.GetType();
	file.Write(&type, sizeof(type), 1); // heads the file, and stands in the record once more
	EXPECT_EQ(material.Write(&file), 1u);
	EXPECT_TRUE(file.Close());
	return assets.m_Folders.ReadSaved("data/material.mtb");
}

// An unknown type number still counts as a successful read but leaves the pointer null, so callers
// must check the result before using it.
std::unique_ptr<BaseMaterial> Load(const RenderAssets &assets, const std::string &bytes)
{
	KRFile file;
	file.Open(bytes.data(), uint32_t(bytes.size()), "rb", "material");
	std::unique_ptr<BaseMaterial> material;
	EXPECT_EQ(assets.m_pMaterials->ReadBinaryMaterial(&file, material), 1);
	return material;
}

} // namespace

TEST(Material, TextAndBinaryFormsAgree)
{
	const struct
	{
		const char *text;
		// The collision type is held one lower than the text gives it: 3 becomes 2, and 0 wraps
		// round to 0xFFFFFFFF. Without the keyword it is 0.
		uint32_t type, flags, collisionType;
	} cases[] = {
	    {"Notex\r\ndiffuse 0.5 0.25 1 shininess 3 shinstr 50 selfillum 1", 1, 0x2984, 0},
	    {"OneTex\r\ndiffusemap 0 rock\r\nALPHAKEY 1 TwoSided 1 collisiontype 3", 2, 0x2D05, 2},
	    {"OneTex\ndiffusemap 0 rock fuspeed 0.5 textransform 1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1\nselfillum 0", 2, 0x2904,
	     0},
	    {"AlphaAnything\r\ndiffusemap 0 rock alphablend 2", 2, 0x2905, 0},
	    {"OneTexBumpGloss\r\nnormalmap 0 rock fuspeed 2 nolightmap 1 nonattenuable", 2, 0x0914, 0},
	    {"OneTexCube\r\ncubemap 1 sky fire nonshadowcasting unknownkey 7", 6, 0x3824, 0},
	    {"TwoTexOverlay\r\ndiffusemap1 0 rock diffusemap2 1 rock shininess 250", 7, 0x2904, 0},
	    {"ParticleMaterial\r\ndiffusemap 0 rock banimated 1 frate 0.5 dwnumframes 3 velocity fire", 8, 0x2904, 0},
	    {"VolumeLightMaterial\r\ndustmap 0 rock maxbrightness 0.5 collisiontype 0", 11, 0x2904, 0xFFFFFFFF},
	};
	RenderAssets assets;
	assets.Put("wtx", "rock", MakePlainTexture({}));
	// The animated particle asks for three frames of "rock", which are looked up with a four-digit
	// page number after the name.
	for (const char *frame : {"rock0000", "rock0001", "rock0002"})
		assets.Put("wtx", frame, MakePlainTexture({}));
	assets.Start();
	for (const auto &test : cases)
	{
		const std::string text = std::string("Material 1\r\n") + test.text;
		const auto fromText = assets.m_pMaterials->ParseAsciiMaterial("door", text.data(), uint32_t(text.size()));
		ASSERT_TRUE(fromText) << test.text;
		EXPECT_EQ(fromText->GetType(), test.type) << test.text;
		EXPECT_EQ(fromText->GetFlags(), test.flags) << test.text;
		EXPECT_EQ(fromText->GetCollisionType(), test.collisionType) << test.text;

		// Damaged text may give a material or none; the result is dropped, since getting through
		// the call is all that is asked.
		ExpectSurvivesDamage(text,
		                     [&](const std::string &bytes) {
			                     assets.m_pMaterials->ParseAsciiMaterial("door", bytes.data(), uint32_t(bytes.size()));
		                     });

		const std::string saved = Save(assets, *fromText);
		const auto fromRecord = Load(assets, saved);
		ASSERT_TRUE(fromRecord) << test.text;
		EXPECT_EQ(fromRecord->GetName(), "door");
		EXPECT_EQ(fromRecord->GetFlags(), test.flags) << test.text;
		// Comparing whole records also covers the fields that have no getter here.
		EXPECT_TRUE(Save(assets, *fromRecord) == saved) << test.text;

		ExpectSurvivesDamage(saved,
		                     [&](const std::string &bytes)
		                     {
			                     KRFile file;
			                     file.Open(bytes.data(), uint32_t(bytes.size()), "rb", "material");
			                     std::unique_ptr<BaseMaterial> material;
			                     const int32_t read = assets.m_pMaterials->ReadBinaryMaterial(&file, material);
			                     // A shorter record must be refused. Damage that keeps the length
			                     // may go unnoticed, so either answer is accepted for it.
			                     EXPECT_TRUE(bytes.size() >= saved.size() || !read) << "a cut record was taken";
		                     });
	}
	// Binary files alone bring the other classes.
	std::string record = Save(assets, *assets.m_pMaterials->ParseAsciiMaterial("door", "Material 1 Notex ", 17));
	for (char type = 0; type < 20; ++type)
	{
		// This is the low byte of the type that heads the file. The second copy inside the record
		// still says 1, so the class has to follow the heading.
		record[0] = type;
		// Other classes may read more fields than Notex wrote. The zeros give them something to
		// read, where a record that ends early would be refused.
		const std::string file = record + std::string(2000, 0);
		const auto material = Load(assets, file);
		EXPECT_EQ(material != nullptr, type >= 1 && type <= 13) << int(type);
		if (!material)
			continue;
		// The padded input can't be compared with the output, so the material is saved once to get
		// a record of its own length, and that record must survive another round.
		const std::string saved = Save(assets, *material);
		EXPECT_TRUE(Save(assets, *Load(assets, saved)) == saved) << int(type);
	}
}

TEST(MaterialManager, FindsTheBestFileOrTheCheckerboard)
{
	RenderAssets assets;
	const std::string plain = "Material 1\r\nOneTex\r\ndiffusemap 0 white\r\n";
	assets.Put("mtl", "rock", plain);
	assets.Put("mtl", "sand", plain);
	assets.Put("mtl", "lake", "Material 1\r\nWaterMaterial\r\n");
	assets.Put("mtl", "checkerboard", plain);
	assets.Put("mtl", "broken", plain);
	// The text beside it is good, so the result shows whether a bad binary falls back to the text.
	// It does not: loading gives -1.
	assets.Put("mtb", "broken", "cut");
	// Binary records can be saved only once the manager runs. Empty entries keep the two places
	// until Overwrite fills them.
	assets.Put("mtb", "wall", "");
	assets.Put("mtb", "wall_FF", "");
	assets.Start();
	MaterialManager &materials = *assets.m_pMaterials;
	const auto nameOf = [&](int32_t handle) { return materials.GetMaterialByIndex(handle)->GetName(); };
	assets.Overwrite("mtb", "wall", Save(assets, *materials.ParseAsciiMaterial("wall", plain.data(), plain.size())));
	// The name inside this record differs from its file name, so "flat" as the answer for "wall"
	// proves that the _FF file was preferred to the plain one.
	assets.Overwrite("mtb", "wall_FF", Save(assets, *materials.ParseAsciiMaterial("flat", plain.data(), plain.size())));

	const int32_t rock = materials.LoadMaterial("rock");
	const int32_t sand = materials.LoadMaterial("sand");
	EXPECT_EQ(nameOf(rock), "rock");
	// Case does not matter, and the second load counts as a second user of the same handle.
	EXPECT_EQ(materials.LoadMaterial("ROCK"), rock);
	EXPECT_EQ(nameOf(materials.LoadMaterial("wall")), "flat");
	EXPECT_EQ(materials.LoadMaterial("broken"), -1);
	const int32_t missing = materials.LoadMaterial("nowhere");
	EXPECT_EQ(nameOf(missing), "checkerboard");
	// Text cannot make a WaterMaterial, so this ends at the checkerboard too, and shares the
	// handle already given out for it.
	EXPECT_EQ(materials.LoadMaterial("lake"), missing);

	// A place is free when its last user has left, and taken again first.
	materials.ReleaseMaterial(rock);
	// "rock" and "ROCK" made two users, so one release leaves the material in place and the second
	// frees it.
	EXPECT_TRUE(materials.GetMaterialByIndex(rock));
	materials.ReleaseMaterial(rock);
	EXPECT_FALSE(materials.GetMaterialByIndex(rock));
	// Nothing is called rock by now, so this releases the result of a failed lookup, which must
	// not disturb the free place that the next load takes.
	materials.ReleaseMaterial(materials.GetMaterialIndexByName("rock"));
	EXPECT_EQ(materials.LoadMaterial("rock"), rock);

	// Scripts hide what a material covers.
	Variable off;
	off.CreateFromText("0");
	Variable *arguments[] = {&off};
	// The part before the dot is matched without regard to case, and 0 is the answer for a command
	// that was carried out. Hiding makes SetMaterial fail but leaves the material loaded under its
	// handle.
	EXPECT_EQ(materials.HandleCommand("Sand.visible", arguments, 1, nullptr), 0);
	EXPECT_FALSE(materials.SetMaterial(sand));
	EXPECT_TRUE(materials.GetMaterialByIndex(sand));
	// Without an argument the command shows the material again.
	EXPECT_EQ(materials.HandleCommand("sand.visible", nullptr, 0, nullptr), 0);
	EXPECT_TRUE(materials.SetMaterial(sand));
	EXPECT_EQ(materials.HandleCommand("sink", nullptr, 0, nullptr), 1);

	// Sand still has a user here; Cleanup drops it all the same.
	materials.Cleanup();
	EXPECT_EQ(materials.GetMaterialIndexByName("sand"), -1);
}

TEST(TextureMap, ScrollsAndTurnsItsPages)
{
	RenderAssets assets;
	for (const char *name : {"water0000", "water0001", "water0002"})
		assets.Put("wtx", name, MakePlainTexture({}));
	assets.Start();

	TextureMap scrolling;
	scrolling.m_vScroll = {0.5f, 0, 0};
	// A long way into the program: too far for a float to count milliseconds
	constexpr int64_t start = int64_t(100) * 24 * 3600 * 1000;
	// Near 8,640,000,000 ms neighbouring floats lie 1024 apart, so a step of 100 would be lost.
	// Three seconds at half a page per second make 1.5, and dropping the whole page leaves 0.5.
	for (const int64_t time : {int64_t(0), int64_t(100), int64_t(3000)})
		scrolling.Update(KRAbsoluteTime(start + time));
	EXPECT_FLOAT_EQ(scrolling.m_Transform.m[3][0], 0.5f);

	TextureMap turning;
	turning.m_pAnimator = std::make_unique<FrameTextureMapAnimator>();
	// The ending "_01" gives way to the page number, so this finds water0000 to water0002.
	turning.m_pAnimator->LoadTextures(3, "water_01");
	// Half a second per page: 499 ms is still page 0, 500 ms is page 1, and 1600 ms is the fourth
	// step, which wraps to page 0. A frame time of 0 must not divide by zero; 2 ms then give page
	// 2, as if a page lasted one millisecond. A time 5 ms before the first update stays on page 0.
	const struct
	{
		float frameTime;
		int64_t time;
		const char *frame;
	} cases[] = {{0.5f, 0, "water0000"},    {0.5f, 499, "water0000"}, {0.5f, 500, "water0001"},
	             {0.5f, 1600, "water0000"}, {0, 2, "water0002"},      {0.5f, -5, "water0000"}};
	for (const auto &test : cases)
	{
		turning.m_pAnimator->SetFrameTime(test.frameTime);
		turning.Update(KRAbsoluteTime(start + test.time));
		EXPECT_STREQ(gTextureManager->GetTextureName(turning.GetTexture()), test.frame) << test.time;
	}
}

TEST(Material, ColoursArriveOnTheScreenAsWorkedOut)
{
	constexpr GXColor ground{40, 40, 40, 255};
	// Blended cases mix with the ground of 40. Glass has alpha 128, so half of (80, 20, 20) plus
	// half the ground gives (60, 30, 30). Fire adds instead: (200, 50, 50) plus 40 gives (240, 90,
	// 90). The overlay mixes its two textures half and half to (100, 150, 25) before colour and
	// light are applied, which gives (40, 30, 10).
	const struct
	{
		const char *text;
		uint32_t flags; // of the pass
		bool staticLight, effectLight;
		// Texture times material colour times light. For rock that is 200 * 1 * 0.4 = 80, 100 *
		// 0.5 * 0.4 = 20 and 50 * 1 * 0.4 = 20. The light map takes the place of the ambient
		// light, so its half gives (100, 25, 25).
		GXColor expected;
	} cases[] = {
	    // The material's colour is (1, 0.5, 1), the ambient light 0.4. Lamps are on, but do not reach the square.
	    {"OneTex diffusemap 0 rock ", 1, false, false, {80, 20, 20}}, // no lamp is in view
	    {"OneTex diffusemap 0 rock ", 1, true, false, {80, 20, 20}},
	    {"OneTex diffusemap 0 rock selfillum 1 ", 1, true, false, {200, 50, 50}},
	    {"OneTex diffusemap 0 rock ", 0x100001, true, false, {100, 25, 25}}, // the light map is half grey
	    {"OneTex diffusemap 0 rock ", 0x100001, true, true, {100, 25, 25}},
	    {"OneTex diffusemap 0 rock ", 0x100001, false, false, {100, 25, 25}}, // no lamp is in view
	    {"OneTex diffusemap 0 rock nolightmap 1 ", 0x100001, true, true, {80, 20, 20}},
	    {"OneTex diffusemap 0 rock selfillum 1 fire ", 0x100001, true, true, {240, 90, 90}}, // on top of the ground
	    {"OneTex diffusemap 0 glass alphablend 1 ", 1, false, false, {60, 30, 30}},
	    {"OneTex diffusemap 0 shade alphakey 1 ", 1, false, false, ground},
	    {"Notex ", 1, false, false, {0, 0, 0}}, // knows only lamps
	    {"Notex selfillum 1 ", 1, true, false, {255, 128, 255}},
	    {"TwoTexOverlay diffusemap1 0 rock diffusemap2 1 leaf ", 1, false, false, {40, 30, 10}},
	    {"TwoTexOverlay diffusemap1 0 rock diffusemap2 1 leaf ", 1, true, false, {40, 30, 10}},
	    {"TwoTexOverlay diffusemap1 0 rock diffusemap2 1 leaf ", 0x100001, true, false, {50, 38, 13}},
	    {"TwoTexOverlay diffusemap1 0 rock diffusemap2 1 leaf ", 0x100001, true, true, {50, 38, 13}},
	    {"ParticleMaterial diffusemap 0 glass ", 1, false, false, {120, 45, 45}},
	    {"ParticleMaterial diffusemap 0 rock fire ", 1, false, false, {240, 90, 90}},
	    {"VolumeLightMaterial ", 1, false, false, {147, 84, 147}}, // half of the beam's alpha
	};
	TestPicture picture;
	KRRenderer &renderer = *picture.m_pRenderer;
	RenderAssets assets;
	assets.Put("wtx", "rock", MakePlainTexture({200, 100, 50, 255}));
	assets.Put("wtx", "glass", MakePlainTexture({200, 100, 50, 128}));
	assets.Put("wtx", "shade", MakePlainTexture({200, 100, 50, 32}));
	assets.Put("wtx", "leaf", MakePlainTexture({0, 200, 0, 128}));
	assets.Put("wtx", "ffvlmap1", MakePlainTexture({255, 255, 255, 255}));
	assets.Put("wtx", "lightmap", MakePlainTexture({128, 128, 128, 255}));
	assets.Start();
	const int32_t lightmap = gTextureManager->AcquireTexture("lightmap");
	gMaterialManager->SetLightmap(lightmap);

	renderer.SetClearColor(255, ground.r, ground.g, ground.b);
	renderer.SetCurrentMaterialColor({1, 0.5f, 1, 1});
	renderer.SetCurrentAmbient(0.4f, 0.4f, 0.4f);
	for (const auto &test : cases)
	{
		const std::string text = std::string("Material 1 ") + test.text;
		const auto material = gMaterialManager->ParseAsciiMaterial("", text.data(), uint32_t(text.size()));
		KRLightEnv lights;
		KRLIGHT far;
		far.diffuse = {1, 1, 1, 1};
		// A million units away with a range of 1, the lamp fills a place in the list without
		// adding light, so a change in colour could come only from the choice of drawing path.
		far.position = {0, 0, 1e6f};
		far.range = 1;
		if (test.staticLight)
			lights.GetStaticLights().Add(far, {});
		if (test.effectLight)
			lights.GetEffectLights().Add(far, {});
		renderer.SetActiveLightEnv(&lights);

		renderer.Clear(true, true);
		// With all three matrices at identity, corners at -1 and 1 cover the whole view.
		renderer.SetTransformIdentity(KRTRANSFORM_WORLD);
		renderer.SetTransformIdentity(KRTRANSFORM_VIEW);
		renderer.SetTransformIdentity(KRTRANSFORM_PROJECTION);
		// SetupPass returns the number of the next pass, or a negative number when there is
		// nothing left to draw. These materials all take a single pass, so asking for pass 1 ends
		// it.
		EXPECT_GT(material->SetupPass(test.flags, 0, {}), 0);
		const GXVertex corners[] = {{-1, 1, -1}, {-1, -1, -1}, {1, -1, -1}, {1, 1, -1}};
		GXDrawVertices(GXQuads, corners, 4);
		EXPECT_PRED2(LooksLike, TestPicture::Middle(), test.expected) << test.text;
		EXPECT_LT(material->SetupPass(test.flags, 1, {}), 0);
	}
	// The renderer was given the address of a local of the loop, which is gone by now.
	renderer.SetActiveLightEnv(nullptr);
	// The manager has to let go of the handle before the texture is released.
	gMaterialManager->SetLightmap(-1);
	gTextureManager->ReleaseTexture(lightmap);
}
