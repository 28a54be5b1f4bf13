#pragma once

#include "engine/foundation/KRTypes.h"
#include "platform/console/os.h"

#include <cstdint>
#include <memory>
#include <string>

class Field;
class KRAssetManager;
class VeltraneEngine;

// The lowest layer of the application: it knows the console. It owns the video device and the assets, runs one frame
// after the other until somebody quits, and turns the reset and power buttons into a clean end.
class PlatformApp
{
public:
	PlatformApp();
	PlatformApp(const PlatformApp &) = delete;
	PlatformApp &operator=(const PlatformApp &) = delete;
	virtual ~PlatformApp();

	// 0 for success; anything else ends the program before its first frame.
	virtual int32_t InitApp(const char *commandText);
	virtual void InitLanguageStrings() {}
	void Run();
	void Quit() { m_bQuit = true; }
	bool IsQuitting() const { return m_bQuit; }

	virtual const char *GetLanguageString(const char *) { return nullptr; }
	virtual void MainLoop() {}
	virtual void SetPauseFlag(bool) {}
	virtual void UpdateAllFieldViewports() {}

	void SetClearColor(uint8_t alpha, uint8_t red, uint8_t green, uint8_t blue);
	// Draws and shows one frame at once, outside the frame loop: loading screens show their progress with it.
	void ForceUpdate();
	// Silence at once when one of the two buttons was pressed. Long loads call it too; the program ends after them.
	void WiiHandleResetAndPowerButtons();

	const char *GetApplicationName() const { return "setup"; } // with ".txt" behind it the start script's
	VeltraneEngine *GetVideoDevice() const { return m_pVideoDevice.get(); }
	uint32_t GetDisplayWidth() const { return m_nDisplayWidth; }
	uint32_t GetDisplayHeight() const { return m_nDisplayHeight; }
	float GetPixelAspect() const { return m_fPixelAspect; }
	// How much narrower than on a 4:3 screen a shape must be drawn to look the same: 0.75 on a 16:9 one.
	float GetWideScreenFactor() const;
	const KRVIEWPORT &GetViewport() const { return m_Viewport; }

protected:
	Field *m_pRootField = nullptr; // the field manager's
	KRVIEWPORT m_Viewport;
	bool m_bQuit = false;

private:
	std::unique_ptr<VeltraneEngine> m_pVideoDevice;
	KRAssetManager *m_pAssetManager = nullptr; // one reference
	uint32_t m_nDisplayWidth = 640;
	uint32_t m_nDisplayHeight = 480;
	float m_fPixelAspect = 1;
};

extern PlatformApp *gPlatformApp;
