#include "platform/wii/VeltraneEngine.h"

#include "engine/render/KRRenderer.h"
#include "engine/render/textures/TextureManager.h"
#include "engine/settings/KRPreferences.h"
#include "platform/console/sc.h"
#include "platform/console/vi.h"

#include <stb/stb_easy_font.h>

#include <algorithm>
#include <iterator>
#include <vector>

namespace
{

using enum GXTevInput;

constexpr float WIDE_ASPECT = 104.0f / 57, NORMAL_ASPECT = 4.0f / 3;
constexpr uint8_t PLAIN_FILTER[7] = {7, 7, 12, 12, 12, 7, 7};

void DrawOverEverything(bool blend)
{
	GXSetZMode(true, GXAlways, false);
	GXSetAlphaCompare(GXAlways, 0);
	GXSetBlendMode(blend, GXBlendSourceAlpha, GXBlendInverseSourceAlpha);
	GXSetCullMode(GXCullNone);
	GXSetFog(GXFogNone, 0, 1, 1, 2, {});
	GXLoadPosMtxImm({});
	gKRRenderer->SetTransformIdentity(KRTRANSFORM_TEXTURE0);
}

// One stage that shows its texture, or a konstant colour when there is none
void ShowPlain(GXTevInput color, GXTevInput alpha)
{
	gKRRenderer->ResetTevState();
	gKRRenderer->SetNumTevStages(1);
	gKRRenderer->SetTevColorOpStandard(0);
	gKRRenderer->SetTevAlphaOpStandard(0);
	GXSetTevOrder(0, 0, 0, NONE);
	GXSetTevColorIn(0, ZERO, ZERO, ZERO, color);
	GXSetTevAlphaIn(0, ZERO, ZERO, ZERO, alpha);
}

// After drawing past the renderer
void GiveBackToRenderer()
{
	gKRRenderer->ResetTevState();
	gKRRenderer->SetAllCurrentStates(0);
}

// ---- The built-in font: plain letters, with their accents written over them

constexpr float FONT_SCALE = 2, LINE_HEIGHT = 13 * FONT_SCALE, MARGIN = 40, FIRST_LINE = 100;

struct Letter
{
	char base, accent;
};

std::vector<Letter> ReadLetters(const char *utf8)
{
	// From À to ÿ, which all begin with the same byte
	constexpr char BASES[] = "AAAAAAACEEEEIIIIDNOOOOOxOUUUUYPBaaaaaaaceeeeiiiidnooooo/ouuuuypy";
	constexpr char ACCENTS[] = "`'^~\"  ,`'^\"`'^\" ~`'^~\"  `'^\"'  `'^~\"  ,`'^\"`'^\" ~`'^~\"  `'^\"' \"";
	static_assert(sizeof BASES == 65 && sizeof ACCENTS == 65);
	std::vector<Letter> letters;
	for (const char *byte = utf8; *byte; byte++)
	{
		const uint8_t value = uint8_t(*byte), next = uint8_t(byte[1]);
		if (value == 0xC3 && next >= 0x80 && next < 0xC0)
			letters.push_back({BASES[next - 0x80], ACCENTS[next - 0x80]});
		else if (value == '\n' || (value >= ' ' && value < 0x7F)) // the font has no others
			letters.push_back({*byte, ' '});
		else if (value >= 0xC0)
			letters.push_back({'?', ' '});
	}
	return letters;
}

float GetAdvance(const Letter &letter)
{
	char text[] = {letter.base, 0};
	return letter.base == '\n' ? 0 : float(stb_easy_font_width(text)) * FONT_SCALE;
}

void DrawCharacter(char character, float x, float y)
{
	struct Corner
	{
		float x, y, z;
		uint8_t color[4];
	} corners[200];
	char text[] = {character, 0};
	const int count = stb_easy_font_print(0, 0, text, nullptr, corners, sizeof corners) * 4;
	GXVertex vertices[std::size(corners)];
	for (int i = 0; i < count; i++)
		vertices[i] = {x + corners[i].x * FONT_SCALE, y + corners[i].y * FONT_SCALE};
	GXDrawVertices(GXQuads, vertices, uint32_t(count));
}

// Lines break between words; a word that is wider than the screen runs over its edge.
void DrawText(const std::vector<Letter> &letters)
{
	float x = MARGIN, y = FIRST_LINE;
	const auto startLine = [&]
	{
		x = MARGIN;
		y += LINE_HEIGHT;
	};
	for (auto word = letters.begin(); word != letters.end();)
	{
		const auto end =
		    std::find_if(word, letters.end(), [](const Letter &l) { return l.base == ' ' || l.base == '\n'; });
		float width = 0;
		for (auto letter = word; letter != end; ++letter)
			width += GetAdvance(*letter);
		if (x + width > float(DISPLAY_WIDTH) - MARGIN)
			startLine();
		for (; word != end; ++word)
		{
			DrawCharacter(word->base, x, y);
			const float raise = word->accent == ',' ? -2 : word->base < 'a' ? 3 : 1;
			DrawCharacter(word->accent, x, y - raise * FONT_SCALE);
			x += GetAdvance(*word);
		}
		if (word == letters.end())
			break;
		x += GetAdvance(*word);
		if (word->base == '\n')
			startLine();
		++word;
	}
}

} // namespace

VeltraneEngine *gVeltraneEngine = nullptr;

VeltraneEngine::VeltraneEngine()
{
	gVeltraneEngine = this;
	VIInit();
	GXInit();
	m_fDisplayAspect = SCGetAspectRatio() ? WIDE_ASPECT : NORMAL_ASPECT;
	SetBrightnessFromPref(gPreferences.GetPref(PREF_VIDEO, PREF_VIDEO_BRIGHTNESS));
}

VeltraneEngine::~VeltraneEngine()
{
	gVeltraneEngine = nullptr;
}

void VeltraneEngine::InitializeRenderer()
{
	m_pRenderer = std::make_unique<KRRenderer>();
}

void VeltraneEngine::DoneRender()
{
	if (m_bCursorVisible)
		DrawAnimatedCursor();
	m_nFramesRendered++;
}

void VeltraneEngine::SwapBuffers()
{
	if (m_nFramesRendered == 0)
		return;
	GXCopyDisp();
	if (m_bBlackOutPending)
		VISetBlack(false);
	m_bBlackOutPending = false;
	VIFlush();
}

// ---- Brightness

void VeltraneEngine::SetBrightness(float factor)
{
	uint8_t filter[7];
	for (size_t i = 0; i < std::size(filter); i++)
		filter[i] = uint8_t(std::clamp(factor, 0.0f, 2.0f) * PLAIN_FILTER[i]);
	GXSetCopyFilter(filter);
}

// The lower half of the scale goes down to half the brightness only: below it nothing would be seen.
void VeltraneEngine::SetBrightnessFromPref(int32_t preference)
{
	const float steps = float(std::clamp(preference, 0, 20));
	SetBrightness(steps < 10 ? 0.5f + steps / 20 : steps / 10);
}

// ---- The pointer

int32_t VeltraneEngine::InitAnimatedCursor(const char *texture, uint32_t width, uint32_t height, uint32_t hotSpotX,
                                           uint32_t hotSpotY)
{
	gTextureManager->ReleaseTexture(m_nCursorTexture);
	m_nCursorTexture = gTextureManager->AcquireTexture(texture, "wtx");
	m_nCursorWidth = width;
	m_nCursorHeight = height;
	m_nHotSpotX = hotSpotX;
	m_nHotSpotY = hotSpotY;
	return m_nCursorTexture;
}

void VeltraneEngine::SetCursorPosition(float x, float y)
{
	m_fCursorX = x;
	m_fCursorY = y;
}

void VeltraneEngine::DrawAnimatedCursor()
{
	if (!m_bCursorVisible || m_nCursorTexture < 0)
		return;
	gKRRenderer->SetViewport({0, 0, DISPLAY_WIDTH, DISPLAY_HEIGHT, 0, 1});
	GXSetProjection(C_MTXOrtho(1, -1, -1, 1, -1, 1), GXOrthographic);
	DrawOverEverything(true);
	ShowPlain(TEXC, TEXA);
	gTextureManager->SetTexture(0, m_nCursorTexture, false);

	const float narrower = NORMAL_ASPECT / m_fDisplayAspect; // it stays round on a wide screen
	const float halfWidth = 0.5f * float(m_nCursorWidth) / DISPLAY_WIDTH * narrower;
	const float halfHeight = 0.5f * float(m_nCursorHeight) / DISPLAY_HEIGHT;
	const float x = m_fCursorX - float(m_nHotSpotX) / DISPLAY_WIDTH;
	const float y = m_fCursorY - 0.5f * float(m_nHotSpotY) / DISPLAY_HEIGHT;
	const GXVertex corners[] = {{x - halfWidth, y + halfHeight, 0, 0, 0},
	                            {x + halfWidth, y + halfHeight, 0, 1, 0},
	                            {x + halfWidth, y - halfHeight, 0, 1, 1},
	                            {x - halfWidth, y - halfHeight, 0, 0, 1}};
	GXDrawVertices(GXQuads, corners, 4);
	GiveBackToRenderer();
}

void VeltraneEngine::DrawKeptPicture()
{
	gKRRenderer->SetViewport({0, 0, DISPLAY_WIDTH, DISPLAY_HEIGHT, 0, 1});
	GXSetProjection(C_MTXOrtho(0, 1, 0, 1, -1, 1), GXOrthographic);
	DrawOverEverything(false);
	ShowPlain(TEXC, ONE);
	GXLoadTexObj(m_KeptPicture, 0);
	gTextureManager->ResetTexturesSet();
	const GXVertex corners[] = {{0, 0, 0, 0, 1}, {1, 0, 0, 1, 1}, {1, 1, 0, 1, 0}, {0, 1, 0, 0, 0}};
	GXDrawVertices(GXQuads, corners, 4);
	GiveBackToRenderer();
}

// ---- Plain text

void VeltraneEngine::LowLevelError(const char *text)
{
	gKRRenderer->SetViewport({0, 0, DISPLAY_WIDTH, DISPLAY_HEIGHT, 0, 1});
	gKRRenderer->SetClearColor(15, 0, 15, 40);
	gKRRenderer->Clear(true, true);
	GXSetProjection(C_MTXOrtho(0, DISPLAY_HEIGHT, 0, DISPLAY_WIDTH, -1, 1), GXOrthographic);
	DrawOverEverything(false);
	ShowPlain(ONE, ONE);
	DrawText(ReadLetters(text));
	GiveBackToRenderer();
	DoneRender();
	SwapBuffers();
	gKRRenderer->SetClearColor(0, 0, 0, 0);
}

// ---- Movie frames

void VeltraneEngine::THPGXYuv2RgbSetup()
{
	GXSetProjection(C_MTXOrtho(0, 1, 0, 1, -1, 1), GXOrthographic);
	DrawOverEverything(false);

	// Red and blue gather in the colour, green in the alpha; the last stage puts them together.
	//     red    Y + 1.402 (V - 128)
	//     green  Y - 0.344 (U - 128) - 0.714 (V - 128)
	//     blue   Y + 1.772 (U - 128)
	constexpr GXColor KONSTANTS[] = {{0, 0, 226, 88}, {179, 0, 0, 182}, {255, 0, 255, 128}};
	constexpr uint32_t U = 1, V = 2, Y = 0;
	constexpr struct
	{
		uint32_t map, konstant;
		GXTevInput color[4], alpha[4];
		GXTevOp alphaOp;
		GXTevScale colorScale;
		bool clamp;
	} STAGES[] = {
	    {U, 0, {ZERO, TEXC, KONST, C0}, {ZERO, TEXA, KONST, A0}, GXTevSubtract, GXTevTimes1, false},
	    {V, 1, {ZERO, TEXC, KONST, CPREV}, {ZERO, TEXA, KONST, APREV}, GXTevSubtract, GXTevTimes2, false},
	    {Y, 2, {TEXC, ZERO, ZERO, CPREV}, {TEXA, ZERO, ZERO, APREV}, GXTevAdd, GXTevTimes1, true},
	    {Y, 2, {APREV, CPREV, KONST, ZERO}, {ZERO, ZERO, ZERO, KONST}, GXTevAdd, GXTevTimes1, true},
	};
	gKRRenderer->ResetTevState();
	gKRRenderer->SetNumTevStages(uint8_t(std::size(STAGES)));
	for (uint32_t i = 0; i < std::size(KONSTANTS); i++)
		gKRRenderer->SetGXKonstantColor(i, KONSTANTS[i]);
	GXSetTevColorS10(GXTevRegister0, -90, 0, -114, 135);
	for (uint32_t i = 0; i < std::size(STAGES); i++)
	{
		const auto &stage = STAGES[i];
		GXSetTevOrder(i, 0, stage.map, NONE);
		GXSetTevKColorSel(i, stage.konstant);
		GXSetTevKAlphaSel(i, stage.konstant);
		GXSetTevColorIn(i, stage.color[0], stage.color[1], stage.color[2], stage.color[3]);
		GXSetTevAlphaIn(i, stage.alpha[0], stage.alpha[1], stage.alpha[2], stage.alpha[3]);
		gKRRenderer->SetTevColorOpUnique(i, GXTevAdd, stage.colorScale, stage.clamp, GXTevPrevious);
		gKRRenderer->SetTevAlphaOpUnique(i, stage.alphaOp, GXTevTimes1, stage.clamp, GXTevPrevious);
	}
}

void VeltraneEngine::THPGXYuv2RgbDraw(const void *y, const void *u, const void *v, float left, float top, int16_t width,
                                      int16_t height, float right, float bottom)
{
	const void *planes[] = {y, u, v};
	for (uint32_t i = 0; i < std::size(planes); i++)
	{
		const int shift = i == 0 ? 0 : 1;
		GXInitTexObj(m_aMoviePlanes[i], planes[i], uint32_t(width >> shift), uint32_t(height >> shift), GXPlane8, 1,
		             false);
		GXLoadTexObj(m_aMoviePlanes[i], i);
	}
	gTextureManager->ResetTexturesSet();
	const GXVertex corners[] = {
	    {left, top, 0, 0, 0}, {right, top, 0, 1, 0}, {right, bottom, 0, 1, 1}, {left, bottom, 0, 0, 1}};
	GXDrawVertices(GXQuads, corners, 4);
}

void VeltraneEngine::THPGXRestore()
{
	GiveBackToRenderer();
}
