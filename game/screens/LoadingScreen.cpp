#include "game/screens/LoadingScreen.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/files/Asset.h"
#include "engine/files/KRAssetManager.h"
#include "engine/files/TextReader.h"
#include "engine/foundation/KRScan.h"
#include "engine/foundation/Random.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/RenderUtility.h"
#include "engine/render/textures/TextureManager.h"
#include "engine/ui/TextField.h"
#include "game/flow/HalvecsApp.h"
#include "platform/console/sc.h"
#include "platform/wii/VeltraneEngine.h"

#include <algorithm>
#include <vector>

namespace
{
// Places are pixels of a picture of this size.
constexpr float WIDTH = 1024, HEIGHT = 768;
constexpr uint32_t TEXT_COLOUR = 0xFAFADCFF, BAR_COLOUR = 0x22336EFF;

struct Hint
{
	std::string key, picture;
};

std::vector<Hint> ReadHints(const std::string &name)
{
	std::vector<Hint> hints;
	for (TextReader text(Asset("hnt", name)); text.NextLine();)
	{
		if (!text.Take("hint"))
			continue;
		Hint &hint = hints.emplace_back();
		ScanValue(ScanValue(std::string(text.Rest()).c_str(), hint.key), hint.picture);
	}
	return hints;
}

template <class Child>
Child &Place(Child *child, Field *parent, float left, float top, float width, float height)
{
	child->SetFieldParent(parent);
	child->ResizeField(left / WIDTH, top / HEIGHT, width / WIDTH, height / HEIGHT);
	return *child;
}

void Write(TextField &field, const char *key, int32_t size, uint32_t format)
{
	field.SetFont(Look::FONT, size);
	field.SetTextColor(TEXT_COLOUR);
	field.SetFormat(format);
	field.SetSpaceLines(true);
	field.SetText(key, true);
}
} // namespace

LoadingScreen::LoadingScreen(Field *parent) : ImageField(parent, "loadingscreen")
{
	LoadImage(SCGetAspectRatio() ? "default_briefing_wide" : "default_briefing");
}

int32_t LoadingScreen::Init(const std::string &map)
{
	gAudioManager->MenuEnableMusic(false);
	Place(new ImageField(this, "loadingbackdrop"), this, 162, 456, 704, 203).LoadImage("loading_backdrop");
	Write(Place(new TextField, this, 272, 667, 482, 26), "ls_loading", 14, TEXT_CENTER);

	std::vector<Hint> hints = ReadHints(map + "_hints");
	const bool ofMap = !hints.empty();
	if (!ofMap)
		hints = ReadHints("random_hints_wii");
	if (hints.empty())
		return 0;
	const Hint &hint = ofMap ? hints.front() : hints[KRRand() % hints.size()];
	ShowHint(hint.key, hint.picture);
	return 0;
}

void LoadingScreen::ShowHint(const std::string &key, const std::string &picture)
{
	const std::string localized = gHalvecsApp->FillLanguageString("localize_format", picture.c_str());
	Place(new ImageField(this, "levelfield"), this, 290, 116, 449, 336)
	    .LoadImage((gAssetManager->AssetExists("wtx", localized.c_str()) ? localized : picture).c_str());
	Write(Place(new TextField, this, 186, 470, 656, 154), key.c_str(), 16, TEXT_LINES | TEXT_LEFT | TEXT_KEEP_ALIGN);
}

BinaryLoadProgress::BinaryLoadProgress() : m_nTexture(gTextureManager->AcquireTexture("white")) {}

BinaryLoadProgress::~BinaryLoadProgress()
{
	gTextureManager->ReleaseTexture(m_nTexture);
}

void BinaryLoadProgress::Update(float fraction)
{
	// Each frame waits for the display: one for every record would take longer than the loading.
	static constexpr float SMALLEST_STEP = 0.04f;
	gHalvecsApp->WiiHandleResetAndPowerButtons();
	fraction = std::clamp(fraction, 0.0f, 1.0f);
	if (fraction < m_fShown + SMALLEST_STEP && fraction < 1)
		return;
	m_fShown = fraction;

	gVeltraneEngine->BeforeRender();
	if (Field *screen = gHalvecsApp->GetCurrentScreen())
		screen->FieldRedraw();
	gKRRenderer->SetViewport(gHalvecsApp->GetViewport());
	const KRFLOATRECT bar = {640 / HEIGHT, 277 / WIDTH, 653 / HEIGHT, (277 + 473 * fraction) / WIDTH};
	gRenderUtility->DrawScreenSpacePolygon(m_nTexture, nullptr, &bar, BAR_COLOUR);
	gVeltraneEngine->DoneRender();
	gVeltraneEngine->SwapBuffers();
}
