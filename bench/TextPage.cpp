// A page of text as the game draws it, to be looked at, and how long it takes the processor.
//
//     SDL_VIDEODRIVER=offscreen HALVECS_WINDOW=1440x1080 HALVECS_SHOT=2:page.png bench_TextPage

#include "engine/files/KRAssetManager.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/fonts/XFont.h"
#include "engine/render/textures/TextureManager.h"
#include "platform/console/vi.h"
#include "platform/wii/ErrorScreens.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <string>

namespace
{

constexpr uint32_t SAND = 0xF2DFB5FF, GREY = 0xB4C0BEFF, WHITE = 0xFFFFFFFF;
constexpr int SIZES[] = {12, 14, 18};

// Pixels of the display
void Draw(XFont &font, const std::string &text, float left, float top, float right, uint32_t flags, uint32_t colour)
{
	// The rectangle holds top, left, bottom and right as shares of the display. The bottom of 1
	// lets text reach down to the lower edge.
	font.DrawText(text.c_str(), int32_t(text.size()),
	              {top / DISPLAY_HEIGHT, left / DISPLAY_WIDTH, 1, right / DISPLAY_WIDTH}, flags, colour);
}

// Returns where the next text may begin.
float DrawWrapped(XFont &font, const std::string &text, float left, float top, float right, uint32_t flags)
{
	constexpr int32_t most = 20;
	const char *starts[most + 1] = {text.c_str()};
	// starts[0] is the beginning of the text and the breaks follow: of three lines, the second and
	// third begin at starts[1] and starts[2], and the third ends with the text. If there are more
	// than 20, the twentieth ends at starts[20], the last slot, and the rest is not drawn.
	const int32_t count = font.CalcLineBreaks(text.c_str(), int32_t(text.size()), right - left, most, starts + 1);
	for (int32_t i = 0; i < count && i < most; ++i)
	{
		const char *end = i + 1 < count ? starts[i + 1] : text.c_str() + text.size();
		// Without the cast, the bytes of accented letters could be negative and would be cut off
		// like blanks. A line feed at the end goes too.
		while (end > starts[i] && static_cast<uint8_t>(end[-1]) <= ' ') // a blank at the end would shift the rest
			--end;
		// The line is already broken to fit, so it must not be wrapped a second time.
		Draw(font, std::string(starts[i], end), left, top, right, flags | XFONT_SINGLE_LINE, WHITE);
		top += float(font.GetScaledFontHeight());
	}
	return top;
}

void DrawPage()
{
	float y = 8;
	for (const int size : SIZES)
	{
		XFont &font = *gXFontManager->GetXFont("arial", size);
		Draw(font, "Left, size " + std::to_string(size), 16, y, 624, XFONT_LEFT, SAND);
		Draw(font, "Centre: Hello 1,234.50", 16, y, 624, XFONT_CENTER, SAND);
		Draw(font, "Right (jpqgy)", 16, y, 624, XFONT_RIGHT, SAND);
		y += float(font.GetScaledFontHeight()) + 4;
		gXFontManager->ReleaseXFont(&font);
	}
	for (const int size : SIZES)
	{
		XFont &font = *gXFontManager->GetXFont("arial", size);
		Draw(font, "Größe, façade, señor, Çà et là, Ærø, Žluťoučký kůň, Łódź, İstanbul, ő → ★ ✓", 16, y, 624,
		     XFONT_LEFT, GREY);
		y += float(font.GetScaledFontHeight()) + 4;
		gXFontManager->ReleaseXFont(&font);
	}

	const std::string order =
	    "Hold the ridge until the last truck has passed. Nobody fires before the flare; then fall "
	    "back to the well-hidden ditch beside the road.\nThe second squad covers you.";
	const uint32_t alignments[] = {XFONT_LEFT, XFONT_CENTER, XFONT_RIGHT};
	for (int i = 0; i < 3; ++i)
	{
		XFont &font = *gXFontManager->GetXFont("arial", SIZES[i]);
		// Three columns of 192 with gaps of 16: from 16 to 208, 224 to 416 and 432 to 624, the
		// right margin of the rows above.
		const float left = 16 + 208 * float(i), right = left + 192;
		// This text has a line feed and many blanks to break at, the next one only a hyphen. Each
		// begins 6 below the place where the one before it stopped.
		float top = DrawWrapped(font, order, left, y + 6, right, alignments[i]);
		top = DrawWrapped(font, "Unbreakable-Donaudampfschifffahrtsgesellschaftskapitän", left, top + 6, right,
		                  alignments[i]);
		Draw(font, "Cut at the line feed\nand never seen", left, top + 6, right, XFONT_SINGLE_LINE | alignments[i],
		     GREY);
		gXFontManager->ReleaseXFont(&font);
	}
}

} // namespace

int main()
{
	if (const std::string problem = WiiInit(); !problem.empty())
	{
		std::fprintf(stderr, "%s\n", problem.c_str());
		return 1;
	}
	VIInit();
	GXInit();
	VISetBlack(false);
	KRRenderer renderer;
	renderer.SetClearColor(255, 30, 38, 41);
	renderer.SetViewport({0, 0, int32_t(DISPLAY_WIDTH), int32_t(DISPLAY_HEIGHT), 0, 1});
	KRAssetManager *assets = new KRAssetManager("assets", "libs.txt");
	{
		TextureManager textures(400, 30);
		XFontManager fonts;
		// DrawPage gets and releases these sizes in every frame. Holding them here keeps a release
		// from being the last one, after which the font would have to be loaded again.
		XFont *kept[] = {fonts.GetXFont("arial", 12), fonts.GetXFont("arial", 14), fonts.GetXFont("arial", 18)};
		if (!kept[0])
			return 1;

		using Clock = std::chrono::steady_clock;
		// The shortest of 60 frames counts, which leaves out slow first frames and those that were
		// interrupted.
		Clock::duration shortest = Clock::duration::max();
		for (int frame = 0; frame < 60; ++frame)
		{
			renderer.Clear(true, true);
			// Only DrawPage is timed, not the clearing before it or the handing over to the
			// display after it.
			const Clock::time_point start = Clock::now();
			DrawPage();
			shortest = std::min(shortest, Clock::now() - start);
			GXCopyDisp();
			VIFlush();
		}
		std::printf("a page of text: %.0f us\n", std::chrono::duration<double, std::micro>(shortest).count());
	}
	assets->Release();
	return 0;
}
