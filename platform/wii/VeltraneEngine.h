#pragma once

#include "platform/console/gx.h"

#include <cstdint>
#include <memory>

class KRRenderer;

// The video device: presents frames, draws the pointer over them, and shows plain text when nothing else can.
class VeltraneEngine
{
public:
	VeltraneEngine(); // opens the display; black until the first frame is presented
	~VeltraneEngine();

	void InitializeRenderer();

	uint32_t GetDesktopDisplayWidth() const { return DISPLAY_WIDTH; }
	uint32_t GetDesktopDisplayHeight() const { return DISPLAY_HEIGHT; }
	float GetDisplayAspect() const { return m_fDisplayAspect; }
	bool IsHardwareShadowMapCapable() const { return false; }

	// A frame: BeforeRender, drawing, DoneRender, and SwapBuffers to show it
	void BeforeRender() {}
	void DoneRender();
	void SwapBuffers(); // nothing before the first DoneRender

	void SetBrightness(float factor);               // 0..2, 1 is the picture as drawn
	void SetBrightnessFromPref(int32_t preference); // 0..20, 10 is the picture as drawn

	// The pointer, drawn over every frame while it is visible
	int32_t InitAnimatedCursor(const char *texture, uint32_t width, uint32_t height, uint32_t hotSpotX,
	                           uint32_t hotSpotY); // the texture's id, or -1
	void DrawAnimatedCursor();
	void SetCursorVisible(bool visible) { m_bCursorVisible = visible; }
	bool IsCursorVisible() const { return m_bCursorVisible; }
	void SetCursorPosition(float x, float y); // -1..1 of the screen, y upward

	// Keeps what is drawn so far, to be drawn again under a menu while the game stands still
	void KeepPicture() { GXCopyTex(m_KeptPicture); }
	void DrawKeptPicture();

	// Shows one frame with this text alone; called again and again while an error lasts
	void LowLevelError(const char *text);

	// Movie frames: full-range YCbCr planes of 8 bits, row by row, U and V of half the size
	void THPGXYuv2RgbSetup();
	void THPGXYuv2RgbDraw(const void *y, const void *u, const void *v, float left, float top, int16_t width,
	                      int16_t height, float right, float bottom); // fractions of the renderer's viewport
	void THPGXRestore();

private:
	std::unique_ptr<KRRenderer> m_pRenderer;
	uint32_t m_nFramesRendered = 0;
	float m_fDisplayAspect = 4.0f / 3;
	int32_t m_nCursorTexture = -1; // ours, -1 for none
	uint32_t m_nCursorHeight = 0, m_nCursorWidth = 0;
	uint32_t m_nHotSpotX = 0, m_nHotSpotY = 0;
	float m_fCursorX = 0, m_fCursorY = 0;
	bool m_bCursorVisible = false;
	bool m_bBlackOutPending = true;
	GXTexObj m_aMoviePlanes[3];
	GXTexObj m_KeptPicture;
};

extern VeltraneEngine *gVeltraneEngine;
