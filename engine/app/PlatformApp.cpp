/*
 * Brings the console up, runs frames until somebody quits or the system is ending, and takes
 * things down again. The constructor hooks the two buttons and reads the preferences; InitApp then
 * makes the video device and after it the assets. The button callbacks merely black the screen and
 * raise a flag, and the frame loop winds down between frames.
 */
#include "engine/app/PlatformApp.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/files/KRAssetManager.h"
#include "engine/render/KRRenderer.h"
#include "engine/settings/KRPreferences.h"
#include "engine/ui/FieldManager.h"
#include "engine/ui/MovieField.h"
#include "platform/console/os.h"
#include "platform/console/vi.h"
#include "platform/wii/KRMoviePlayer.h"
#include "platform/wii/VeltraneEngine.h"
#include "platform/wii/WiimoteDevice.h"

PlatformApp *gPlatformApp = nullptr;

namespace
{
void BlackOut()
{
	// A button can be pressed before InitApp has made the video device.
	if (gVeltraneEngine)
		VISetBlack(true);
}

void ResetCallback()
{
	BlackOut();
	bResetSystem = true;
}

void PowerCallback()
{
	BlackOut();
	bShutdownSystem = true;
}
} // namespace

PlatformApp::PlatformApp()
{
	gPlatformApp = this;
	OSSetResetCallback(ResetCallback);
	OSSetPowerCallback(PowerCallback);
	gPreferences.Init();
}

PlatformApp::~PlatformApp()
{
	// The video device goes before the assets, and the global pointer is cleared last, so both can
	// still reach the application while they end.
	m_pVideoDevice.reset();
	if (m_pAssetManager)
		m_pAssetManager->Release();
	gPlatformApp = nullptr;
}

int32_t PlatformApp::InitApp(const char *)
{
	m_pVideoDevice = std::make_unique<VeltraneEngine>();
	m_nDisplayWidth = m_pVideoDevice->GetDesktopDisplayWidth();
	m_nDisplayHeight = m_pVideoDevice->GetDesktopDisplayHeight();
	// The shape of one pixel: 16:9 shown with 640 by 480 gives 1.778 * 480 / 640 = 1.333, and 4:3
	// gives 1.
	m_fPixelAspect =
	    m_pVideoDevice->GetDisplayAspect() * static_cast<float>(m_nDisplayHeight) / static_cast<float>(m_nDisplayWidth);
	m_pVideoDevice->InitializeRenderer();
	gMakeMoviePlayer = []() -> std::unique_ptr<MoviePlayer> { return std::make_unique<KRMoviePlayer>(); };
	m_pAssetManager = new KRAssetManager("AssetManager", "libs.txt");
	// Comes after the asset manager, so that an override can read its texts from assets.
	InitLanguageStrings();
	return 0;
}

void PlatformApp::Run()
{
	// The first frame runs even if Quit was called before.
	do
		MainLoop();
	while (!m_bQuit && !OSIsEnding());
	WiiHandleResetAndPowerButtons();
}

// Saves are written within a frame, so none is cut off here.
void PlatformApp::WiiHandleResetAndPowerButtons()
{
	if (!OSIsEnding())
		return;
	if (gAudioManager)
		gAudioManager->StopAllSounds(true);
	if (gWiimoteDevice)
		gWiimoteDevice->ControlMotors(false);
	if (m_pVideoDevice)
		VIWaitForRetrace();
}

float PlatformApp::GetWideScreenFactor() const
{
	// With 640 by 480 and a pixel aspect of 1.333 this is 640 / 853.3 = 0.75.
	return static_cast<float>(m_nDisplayHeight) * 4 / 3 / (static_cast<float>(m_nDisplayWidth) * m_fPixelAspect);
}

void PlatformApp::SetClearColor(uint8_t alpha, uint8_t red, uint8_t green, uint8_t blue)
{
	if (gKRRenderer)
		gKRRenderer->SetClearColor(alpha, red, green, blue);
}

void PlatformApp::ForceUpdate()
{
	// Without a root field there is nothing to draw yet.
	if (!m_pRootField)
		return;
	m_pVideoDevice->BeforeRender();
	gFieldManager->ProcessFieldRedraw(m_pRootField);
	m_pVideoDevice->DoneRender();
	m_pVideoDevice->SwapBuffers();
}
