/*
 * Checks how textures are shared, replaced, drawn and refused, with small files made on the spot
 * and with the cards of the sample disc. Files go on the disc before Start, which opens it and
 * loads the three standard textures. Where something is drawn, the picture is created before the
 * textures, and results are read back as pixels.
 */
#include "engine/render/materials/ScreenspaceMaterial.h"
#include "engine/render/tests/RenderAssets.h"
#include "tests/Damage.h"

#include <gtest/gtest.h>

TEST(TextureManager, SharesATextureUntilItsLastUserLeaves)
{
	RenderAssets assets;
	assets.Put("wtx", "rock", MakePlainTexture({200, 100, 50, 255}));
	assets.Put("wtx", "sand", MakePlainTexture({50, 100, 200, 255}));
	assets.Start();
	TextureManager &textures = *assets.m_pTextures;

	const int32_t rock = textures.AcquireTexture("Rock", "dds");
	ASSERT_GE(rock, 0);
	EXPECT_EQ(textures.AcquireTexture("rock"), rock);
	EXPECT_EQ(textures.AcquireTexture("rock", "png"), rock); // the kind matters only for loading
	EXPECT_EQ(textures.AcquireTexture("sand", "png"), -1);
	// Three uses were taken, so the name must still be there before each of the three releases. It
	// keeps the spelling of the first request.
	for (int i = 0; i < 3; ++i)
	{
		EXPECT_STREQ(textures.GetTextureName(rock), "Rock");
		textures.ReleaseTexture(rock);
	}
	EXPECT_EQ(textures.GetTextureName(rock), nullptr);
}

TEST(TextureManager, ShowsTheNewPictureOfAPlaceThatIsUsedAgain)
{
	TestPicture picture;
	RenderAssets assets;
	assets.Put("wtx", "rock", MakePlainTexture({200, 100, 50, 255}));
	assets.Put("wtx", "sand", MakePlainTexture({50, 100, 200, 255}));
	assets.Start();
	TextureManager &textures = *assets.m_pTextures;
	// Covers the screen with one texture. With the first three inputs at zero, the stage puts out
	// the texture's colour alone; the corners need no coordinates because these pictures have one
	// colour.
	const auto shown = [&](int32_t id)
	{
		textures.SetTexture(0, id);
		GXSetNumTevStages(1);
		GXSetTevOrder(0, 0, 0, NONE);
		using enum GXTevInput;
		GXSetTevColorIn(0, ZERO, ZERO, ZERO, TEXC);
		const GXVertex corners[] = {{-1, 1, -1}, {1, 1, -1}, {1, -1, -1}, {-1, -1, -1}};
		GXDrawVertices(GXQuads, corners, 4);
		return TestPicture::Middle();
	};

	const int32_t rock = textures.AcquireTexture("rock");
	EXPECT_PRED2(LooksLike, shown(rock), (GXColor{200, 100, 50}));
	textures.ReleaseTexture(rock);
	EXPECT_PRED2(LooksLike, shown(rock), (GXColor{255, 0, 255})); // "missingtexture"
	const int32_t sand = textures.AcquireTexture("sand");
	// The search takes the first free slot, which is the one rock has just left.
	ASSERT_EQ(sand, rock);
	EXPECT_PRED2(LooksLike, shown(sand), (GXColor{50, 100, 200}));
	EXPECT_PRED2(LooksLike, shown(-2), (GXColor{255, 255, 255}));
}

TEST(TextureManager, DrawsTheSameCardFromEveryFormat)
{
	// A card with quarters of red, green, blue and half clear white, over black
	constexpr GXColor red{255, 0, 0}, green{0, 255, 0}, blue{0, 0, 255}, white{255, 255, 255}, half{128, 128, 128};
	constexpr auto grey = [](int light) { return GXColor{uint8_t(light), uint8_t(light), uint8_t(light)}; };
	// The greys are the brightness of each colour: 76 for red, 150 for green, 29 for blue. Where
	// the grey is also the alpha it darkens itself over black: 76 * 76 / 255 is 23. With 16 shades
	// 76 becomes 68, and 68 * 68 / 255 is 18. With 8 degrees half alpha becomes 4 / 7 of 255, or
	// 146.
	const struct
	{
		const char *name;
		GXColor quarters[4];
	} cases[] = {
	    {"testcard0", {grey(18), grey(92), grey(5), white}}, // its grey is its alpha too
	    {"testcard1", {grey(23), grey(88), grey(3), white}},
	    {"testcard2", {grey(68), grey(153), grey(34), grey(136)}}, // 16 shades
	    {"testcard3", {grey(76), grey(150), grey(29), half}},
	    {"testcard4", {red, green, blue, white}},     // always opaque
	    {"testcard5", {red, green, blue, grey(146)}}, // 8 degrees of alpha
	    {"testcard6", {red, green, blue, half}},
	    {"testcard7", {red, green, blue, white}},
	};
	TestPicture picture;
	KRAssetManager *assets = new KRAssetManager("assets", "libs.txt"); // the sample disc
	{
		// In a block of its own, so that the textures give their files back before the asset
		// manager is released.
		TextureManager textures(400, 30);
		for (const auto &test : cases)
		{
			ScreenspaceMaterial material;
			const int32_t card = textures.AcquireTexture(test.name);
			material.SetTexture(card);
			picture.m_pRenderer->Clear(true, true);
			picture.m_pRenderer->SetTransformIdentity(KRTRANSFORM_WORLD);
			material.SetupPass(0, 0, {});
			const GXVertex corners[] = {{-1, 1, -1, 0, 0}, {1, 1, -1, 1, 0}, {1, -1, -1, 1, 1}, {-1, -1, -1, 0, 1}};
			GXDrawVertices(GXQuads, corners, 4);
			// Looks at the middle of each quarter, row by row: (160, 114), (480, 114), (160, 342)
			// and (480, 342).
			for (uint32_t i = 0; i < 4; ++i)
				EXPECT_PRED2(LooksLike, GXPeekPixel(160 + i % 2 * 320, 114 + i / 2 * 228), test.quarters[i])
				    << test.name << ' ' << i;
			textures.ReleaseTexture(card);
		}
	}
	assets->Release();
}

TEST(TextureManager, RefusesFilesThatLie)
{
	// The refused files each break one rule. "cut" has 255 of the 256 bytes its texels need, and
	// "toomanylevels" names 5 where a side of 8 allows 4. The offset of "elsewhere", 0xFFFFFFE0,
	// plus 32 bytes of texels is exactly 2^32, which would be 0 in 32 bits and seem to fit.
	const struct
	{
		const char *name;
		std::string file;
		bool good;
	} cases[] = {
	    {"i4", MakeTexture(0, 8, 8, 1, 32), true},
	    {"compressedwithlevels", MakeTexture(7, 16, 16, 5, 128 + 4 * 32), true},
	    {"large", MakeTexture(0, 1024, 8, 1, 4096), true},
	    {"unknownformat", MakeTexture(8, 8, 8, 1, 512), false},
	    {"toolarge", MakeTexture(0, 1025, 8, 1, 8192), false},
	    {"empty", MakeTexture(0, 0, 8, 1, 512), false},
	    {"toomanylevels", MakeTexture(0, 8, 8, 5, 512), false},
	    {"cut", MakeTexture(6, 8, 8, 1, 255), false},
	    {"elsewhere", "\xFF\xFF\xFF\xE0" + MakeTexture(0, 8, 8, 1, 512).substr(4), false},
	};
	RenderAssets assets;
	for (const auto &test : cases)
		assets.Put("wtx", test.name, test.file);
	assets.Start();
	for (const auto &test : cases)
		EXPECT_EQ(assets.m_pTextures->AcquireTexture(test.name) >= 0, test.good) << test.name;

	ExpectSurvivesDamage(MakeTexture(7, 8, 8, 1, 32),
	                     [&](const std::string &bytes)
	                     {
		                     // This name has a file already, and its texture was refused above, so
		                     // nothing holds it.
		                     assets.Overwrite("wtx", "cut", bytes);
		                     // Released at once, or the next round would find the loaded texture
		                     // by name and not read the damaged file. A refused one gives -1,
		                     // which the release ignores.
		                     assets.m_pTextures->ReleaseTexture(assets.m_pTextures->AcquireTexture("cut"));
	                     });
}
