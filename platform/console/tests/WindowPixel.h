#pragma once

#include "platform/console/display.h"
#include "platform/console/gl.h"
#include "platform/console/gx.h"

// Of what was last copied to the display, from its top left corner
inline GXColor ReadWindowPixel(int x, int y)
{
	GXColor color;
	gl.BindFramebuffer(GL_READ_FRAMEBUFFER, 0);
	gl.ReadPixels(x, DisplayGetRect().windowHeight - 1 - y, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, &color);
	return color;
}

inline GXColor ReadWindowMiddle()
{
	const DisplayRect rect = DisplayGetRect();
	return ReadWindowPixel(rect.windowWidth / 2, rect.windowHeight / 2);
}
