/*
 * Puts up a hint for the map being loaded and draws the progress bar over it. Init() prefers the
 * map's own hint file and otherwise picks at random from the common one. Update() then renders
 * whole frames by itself, drawing the current screen first and the bar on top.
 */
#include "game/screens/LoadingScreen.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/files/Asset.h"
#include "engine/files/KRAssetManager.h"
#include "engine/files/TextReader.h"
#include "engine/foundation/Random.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/RenderUtility.h"
#include "engine/render/textures/TextureManager.h"
#include "engine/settings/KRLanguageStrings.h"
#include "engine/ui/TextField.h"
#include "game/flow/HalvecsApp.h"
#include "game/screens/Widgets.h"
#include "platform/wii/VeltraneEngine.h"

#include <algorithm>
#include <vector>

namespace
{
constexpr Place BAR = {277, 640, 473, 13}; // when it is full
constexpr uint32_t BAR_COLOUR = 0x22336EFF;

struct Hint
{
	std::string key, picture;
};

std::vector<Hint> ReadHints(const std::string &name)
{
	std::vector<Hint> hints;
	for (TextReader text(Asset("hnt", name)); text.NextLine();)
	{
		if (!text.TakeKey("hint"))
		{
			text.Reject(text.PeekWord());
			continue;
		}
		// Braces evaluate from left to right, so the first value is surely the key and the second
		// the picture. An incomplete hint is complained about but stays in the list.
		hints.push_back({text.FindValue(), text.FindValue()});
		if (hints.back().picture.empty())
			text.Complain("a hint is the key of a text and a picture");
	}
	return hints;
}
} // namespace

LoadingScreen::LoadingScreen(Field *parent) : ImageField(parent, "loadingscreen")
{
	LoadImage(GetBackdropPicture());
}

int32_t LoadingScreen::Init(const std::string &map)
{
	gAudioManager->MenuEnableMusic(false);
	AddPicture(*this, "loadingbackdrop", "loading_backdrop", {162, 456, 704, 203});
	AddText(*this, Translate("ls_loading"), {272, 667, 482, 26}, 14, TEXT_CENTER, CREAM_TEXT);

	std::vector<Hint> hints = ReadHints(map + "_hints");
	const bool ofMap = !hints.empty();
	if (!ofMap)
		hints = ReadHints("random_hints_wii");
	if (hints.empty())
		return 0;
	// A map's own file always shows its first hint. The return above keeps the remainder from
	// dividing by zero.
	const Hint &hint = ofMap ? hints.front() : hints[KRRand() % hints.size()];
	ShowHint(hint.key, hint.picture);
	return 0;
}

void LoadingScreen::ShowHint(const std::string &key, const std::string &picture)
{
	const std::string localized = TranslateWith("localize_format", picture);
	// The translated name is used only if such a texture exists; otherwise the plain picture
	// serves all languages.
	const bool isLocalized = gAssetManager->AssetExists("wtx", localized.c_str());
	AddPicture(*this, "levelfield", isLocalized ? localized : picture, Place{290, 116, 449, 336}.KeepShape());
	AddText(*this, Translate(key.c_str()), {186, 470, 656, 154}, 16, PARAGRAPH, CREAM_TEXT)->SetSpaceLines(true);
}

BinaryLoadProgress::BinaryLoadProgress() : m_nTexture(gTextureManager->AcquireTexture("white")) {}

// Gives back the use taken by the constructor; a copied object would give it back twice, hence no
// copying.
BinaryLoadProgress::~BinaryLoadProgress()
{
	gTextureManager->ReleaseTexture(m_nTexture);
}

void BinaryLoadProgress::Update(float fraction)
{
	// Each frame waits for the display: one for every record would take longer than the loading.
	static constexpr float SMALLEST_STEP = 0.04f;
	// Stands before the early return so that the console's buttons are handled even on calls that
	// draw nothing.
	gHalvecsApp->WiiHandleResetAndPowerButtons();
	fraction = std::clamp(fraction, 0.0f, 1.0f);
	// After 0.40 was shown, 0.43 is skipped and 0.45 drawn. The initial -1 lets a first call with
	// 0 through, and 1 is always drawn, so the bar ends full.
	if (fraction < m_fShown + SMALLEST_STEP && fraction < 1)
		return;
	m_fShown = fraction;

	gVeltraneEngine->BeforeRender();
	if (Field *screen = gHalvecsApp->GetCurrentScreen())
		screen->FieldRedraw();
	gKRRenderer->SetViewport(gHalvecsApp->GetViewport());
	// The order is top, left, bottom, right, as fractions of the screen. Only the right edge
	// moves: at 0.5 it stands at 277 + 473 * 0.5 = 513.5.
	const KRFLOATRECT bar = {BAR.top / WHOLE_SCREEN.height, BAR.left / WHOLE_SCREEN.width,
	                         (BAR.top + BAR.height) / WHOLE_SCREEN.height,
	                         (BAR.left + BAR.width * fraction) / WHOLE_SCREEN.width};
	gRenderUtility->DrawScreenSpacePolygon(m_nTexture, nullptr, &bar, BAR_COLOUR);
	gVeltraneEngine->DoneRender();
	gVeltraneEngine->SwapBuffers();
}
