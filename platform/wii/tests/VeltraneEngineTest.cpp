#include "platform/wii/VeltraneEngine.h"
#include "engine/render/tests/RenderAssets.h"
#include "platform/console/tests/WindowPixel.h"

#include <gtest/gtest.h>
#include <vector>

namespace
{

class Video : public testing::Test
{
protected:
	Video()
	{
		m_Assets.Put("wtx", "pointer", MakePlainTexture({255, 200, 0, 255}));
		m_Assets.Start();
		m_Device.InitializeRenderer();
	}

	RenderAssets m_Assets;
	VeltraneEngine m_Device;
};

TEST_F(Video, ShowsNothingBeforeTheFirstFrameIsDrawn)
{
	const uint32_t shown = DisplayFramesShown();
	m_Device.SwapBuffers();
	EXPECT_EQ(DisplayFramesShown(), shown);
	m_Device.DoneRender();
	m_Device.SwapBuffers();
	EXPECT_EQ(DisplayFramesShown(), shown + 1);
}

TEST_F(Video, BrightnessFollowsThePreference)
{
	const struct
	{
		int32_t preference;
		uint8_t shown; // of 100, in steps of 1/64
	} cases[] = {{-3, 47}, {0, 47}, {9, 89}, {10, 100}, {20, 200}, {25, 200}};
	for (const auto &test : cases)
	{
		m_Device.SetBrightnessFromPref(test.preference);
		GXSetCopyClear({100, 100, 100, 0});
		GXCopyDisp();
		GXCopyDisp();
		EXPECT_PRED2(LooksLike, ReadWindowMiddle(), (GXColor{test.shown, test.shown, test.shown})) << test.preference;
	}
}

TEST_F(Video, ThePointerStandsWhereItPoints)
{
	ASSERT_GE(m_Device.InitAnimatedCursor("pointer", 64, 64, 64, 0), 0);
	m_Device.SetCursorPosition(0.5f, 0.5f); // 480, 114; the hot spot moves it 32 pixels to the left
	m_Device.DoneRender();
	EXPECT_PRED2(LooksLike, GXPeekPixel(448, 114), (GXColor{0, 0, 0})) << "still hidden";
	m_Device.SetCursorVisible(true);
	m_Device.DoneRender();
	for (const int x : {433, 463})
		EXPECT_PRED2(LooksLike, GXPeekPixel(uint32_t(x), 114), (GXColor{255, 200, 0})) << x;
	for (const int x : {430, 466})
		EXPECT_PRED2(LooksLike, GXPeekPixel(uint32_t(x), 114), (GXColor{0, 0, 0})) << x;
	EXPECT_PRED2(LooksLike, GXPeekPixel(448, 132), (GXColor{0, 0, 0}));
}

TEST_F(Video, MovieFramesGetTheirColours)
{
	const struct
	{
		uint8_t y, u, v;
		GXColor expected;
	} cases[] = {{0, 128, 128, {0, 0, 0}},       {255, 128, 128, {255, 255, 255}}, {100, 128, 128, {100, 100, 100}},
	             {76, 85, 255, {254, 0, 0}},     {150, 44, 21, {0, 255, 1}},       {29, 255, 107, {0, 0, 254}},
	             {120, 100, 160, {165, 107, 70}}};
	for (const auto &test : cases)
	{
		const std::vector<uint8_t> y(6 * 4, test.y), u(3 * 2, test.u), v(3 * 2, test.v);
		m_Device.THPGXYuv2RgbSetup();
		m_Device.THPGXYuv2RgbDraw(y.data(), u.data(), v.data(), 0.25f, 0.25f, 6, 4, 0.75f, 0.75f);
		m_Device.THPGXRestore();
		EXPECT_PRED2(LooksLike, GXPeekPixel(320, 228), test.expected) << int(test.y);
	}
	EXPECT_PRED2(LooksLike, GXPeekPixel(100, 228), (GXColor{0, 0, 0})) << "outside of its rectangle";
}

TEST_F(Video, AnyErrorTextCanBeShown)
{
	const uint32_t shown = DisplayFramesShown();
	for (const char *text :
	     {"", "\n", "Où est l'été?\nÄÖÜ ß", "\xC3", "\xFF\x80\xE2\x82\xAC",
	      "WordsWithoutAnyBlankRunOverTheRightEdgeOfTheScreenAndDoNoHarmThere and the next starts a line"})
		m_Device.LowLevelError(text);
	EXPECT_EQ(DisplayFramesShown(), shown + 6);
}

} // namespace
