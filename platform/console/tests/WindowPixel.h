#pragma once

#include "platform/console/display.h"
#include "platform/console/gl.h"
#include "platform/console/gx.h"

// The middle of what has been copied to the display and not yet been shown
inline GXColor ReadWindowMiddle()
{
	const DisplayRect rect = DisplayGetRect();
	GXColor color;
	gl.BindFramebuffer(GL_READ_FRAMEBUFFER, 0);
	gl.ReadPixels(rect.windowWidth / 2, rect.windowHeight / 2, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, &color);
	return color;
}
