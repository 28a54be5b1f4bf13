// The frame that is being drawn, and its way to the display

#include "platform/console/console.h"
#include "platform/console/display.h"
#include "platform/console/gxstate.h"

#include <algorithm>
#include <cmath>

namespace
{

// A frame is drawn straight into the window where it can stay as it is. With bars beside it, in another brightness, or
// when the window changes its size under it, it is drawn or taken into a framebuffer of ours and comes back as a copy.
struct Frame
{
	// Zero until the first frame begins, so rectangles set before then come out empty and
	// FitFrameToWindow works them out again.
	int width = 0, height = 0;
	GXColor clearColor;
	bool begun = false, inWindow = false;
} frame;

struct
{
	GLuint framebuffer = 0, color = 0, depth = 0;
	int width = 0, height = 0;
} ours;

GXColor clearColor;
float copyBrightness = 1;
struct
{
	// Kept as asked for, so that a new window size starts from these numbers and not from rounded
	// ones.
	float x = 0, y = 0, width = DISPLAY_WIDTH, height = DISPLAY_HEIGHT;
} viewportAsked, scissorAsked; // in pixels of the display; the frame may be larger

// Whole pixels of the frame. OpenGL counts them from below.
template <typename Rect>
PixelRect ToFrame(const Rect &rect)
{
	const float across = float(frame.width) / DISPLAY_WIDTH, down = float(frame.height) / DISPLAY_HEIGHT;
	// Edges are rounded, not sizes, so that neighbours meet. In a frame 1000 wide, x 5 with width
	// 10 covers 8 to 23, and a rectangle from 15 on starts at 23; the width alone, 15.625, would
	// round to 16 and overlap it.
	const int left = int(std::lround(rect.x * across)), right = int(std::lround((rect.x + rect.width) * across));
	const int top = int(std::lround(rect.y * down)), bottom = int(std::lround((rect.y + rect.height) * down));
	return {left, frame.height - bottom, std::max(right - left, 0), std::max(bottom - top, 0)};
}

void MakeFramebuffer()
{
	GLuint vertexArray;
	gl.GenVertexArrays(1, &vertexArray); // the only one
	// OpenGL's core profile needs a vertex array bound to draw at all.
	gl.BindVertexArray(vertexArray);
	gl.VertexAttrib4f(COLOR_SLOT, 1, 1, 1, 1); // geometry without colours
	// glClear obeys the scissor too, which is why ClearFrame and DisplayBlacken send one of their
	// own.
	gl.Enable(GL_SCISSOR_TEST);
	gl.GenFramebuffers(1, &ours.framebuffer);
	gl.GenTextures(1, &ours.color);
	gl.GenRenderbuffers(1, &ours.depth);
}

void FitFramebufferToFrame()
{
	if (ours.width == frame.width && ours.height == frame.height)
		return;
	ours.width = frame.width;
	ours.height = frame.height;
	BindForUpload(ours.color);
	gl.TexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, ours.width, ours.height, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
	gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
	gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
	gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
	gl.BindRenderbuffer(GL_RENDERBUFFER, ours.depth);
	gl.RenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH_COMPONENT24, ours.width, ours.height);
	// Leaves our framebuffer bound, so callers bind the one they want after this call.
	gl.BindFramebuffer(GL_FRAMEBUFFER, ours.framebuffer);
	gl.FramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, ours.color, 0);
	gl.FramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, ours.depth);
}

void FitFrameToWindow()
{
	const DisplayRect rect = DisplayGetRect();
	if (rect.width == frame.width && rect.height == frame.height)
		return;
	frame.width = rect.width;
	frame.height = rect.height;
	// ToFrame reads the frame's size, so the new size has to be in place by now.
	gDrawState.viewport = ToFrame(viewportAsked);
	gDrawState.scissor = ToFrame(scissorAsked);
}

bool CanStayInWindow()
{
	const DisplayRect rect = DisplayGetRect();
	// Asked when a frame begins and again when it is finished, since brightness and window may
	// change in between.
	return copyBrightness == 1 && DisplayIsDeep() && frame.width == rect.windowWidth &&
	       frame.height == rect.windowHeight;
}

GLuint GetFramebuffer()
{
	// 0 is OpenGL's name for the window itself.
	return frame.inWindow ? 0 : ours.framebuffer;
}

void ClearFrame()
{
	// A state of its own, since the scissor and the colour and depth updates set for drawing would
	// also limit glClear.
	DrawState state;
	state.scissor = {0, 0, frame.width, frame.height};
	SendDrawState(state);
	const GXColor &color = frame.clearColor;
	gl.ClearColor(float(color.r) / 255, float(color.g) / 255, float(color.b) / 255, 1);
	gl.Clear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
}

void TakeFrameFromWindow()
{
	FitFramebufferToFrame();
	// Comes after fitting, which may have bound our framebuffer for reading as well.
	gl.BindFramebuffer(GL_READ_FRAMEBUFFER, 0);
	BindForUpload(ours.color);
	gl.CopyTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, 0, 0, frame.width, frame.height, 0);
}

// One triangle over all of the picture
constexpr char PAINTER_VERTEX[] = R"(#version 330 core
out vec2 place;

void main()
{
	place = vec2(gl_VertexID == 1 ? 2.0 : 0.0, gl_VertexID == 2 ? 2.0 : 0.0);
	gl_Position = vec4(place * 2.0 - 1.0, 0.0, 1.0);
}
)";

constexpr char PAINTER_FRAGMENT[] = R"(#version 330 core
uniform sampler2D picture;
uniform float brightness;
in vec2 place;
out vec4 pixel;

void main()
{
	pixel = texture(picture, place) * brightness;
}
)";

void PaintWindow()
{
	// Linked at the first call and kept, so OpenGL has to be ready by then.
	static const GLuint painter = LinkProgram(PAINTER_VERTEX, PAINTER_FRAGMENT);
	static const GLint brightnessUniform = gl.GetUniformLocation(painter, "brightness");

	const DisplayRect rect = DisplayGetRect();
	// The picture leaves bars. They are blackened before the state below is sent, because
	// DisplayBlacken sends a state and binds a framebuffer itself.
	if (rect.width != rect.windowWidth || rect.height != rect.windowHeight)
		DisplayBlacken();
	DrawState state;
	state.viewport = {rect.x, rect.y, rect.width, rect.height};
	state.scissor = {0, 0, rect.windowWidth, rect.windowHeight};
	// The painter's sampler is never set, and OpenGL starts it at 0, hence map 0.
	state.maps[0] = ours.color;
	SendDrawState(state);
	UseOtherProgram(painter);
	gl.Uniform1f(brightnessUniform, copyBrightness);
	gl.BindFramebuffer(GL_FRAMEBUFFER, 0);
	// Needs no vertex data: vertices 0, 1 and 2 land at (-1, -1), (3, -1) and (-1, 3), which
	// covers the viewport, and place runs from 0 to 1 inside it.
	gl.DrawArrays(GL_TRIANGLES, 0, 3);
}

} // namespace

void DisplayBlacken()
{
	const DisplayRect rect = DisplayGetRect();
	DrawState state;
	state.scissor = {0, 0, rect.windowWidth, rect.windowHeight};
	SendDrawState(state);
	gl.BindFramebuffer(GL_FRAMEBUFFER, 0);
	gl.ClearColor(0, 0, 0, 1);
	gl.Clear(GL_COLOR_BUFFER_BIT);
	// Back to where the frame is drawn, so that a frame already begun can go on.
	gl.BindFramebuffer(GL_FRAMEBUFFER, GetFramebuffer());
}

void BeginFrame()
{
	// Whatever draws or reads calls this, and only the first call in a frame does the work.
	if (frame.begun)
		return;
	if (!ours.framebuffer)
		MakeFramebuffer();
	// The frame keeps this size until it ends. CanStayInWindow compares it with the window, so it
	// has to be settled first.
	FitFrameToWindow();
	frame.begun = true;
	frame.inWindow = CanStayInWindow();
	if (!frame.inWindow)
		FitFramebufferToFrame();
	gl.BindFramebuffer(GL_FRAMEBUFFER, GetFramebuffer());
	ClearFrame();
}

bool StartDrawing()
{
	if (ConsoleDropsDrawing())
		return false;
	BeginFrame();
	return true;
}

void EndFrame()
{
	frame.begun = false;
	// Taken now, so a colour set after this point shows only from the frame after next.
	frame.clearColor = clearColor;
}

void GXSetViewport(float x, float y, float width, float height, float near, float far)
{
	viewportAsked = {x, y, width, height};
	gDrawState.viewport = ToFrame(viewportAsked);
	gDrawState.nearest = near;
	gDrawState.farthest = far;
}

void GXSetScissor(uint32_t x, uint32_t y, uint32_t width, uint32_t height)
{
	scissorAsked = {float(x), float(y), float(width), float(height)};
	gDrawState.scissor = ToFrame(scissorAsked);
}

void GXSetCopyClear(GXColor color)
{
	clearColor = color;
}

void GXSetCopyFilter(const uint8_t (&weights)[7])
{
	// Seven bytes can add up to 1785, more than a byte holds. A sum of 32 gives 0.5, and from then
	// on frames take the way through our framebuffer.
	int sum = 0;
	for (const uint8_t weight : weights)
		sum += weight;
	copyBrightness = float(sum) / 64;
}

void GXCopyDisp()
{
	DisplayPictureCopied();
	// Also begins a frame in which nothing was drawn, so that the display gets the clear colour
	// and not an old picture.
	if (!StartDrawing())
		return; // the frame is as clear as it was
	const bool stays = CanStayInWindow();
	// Begun in the window, but the brightness or the window has changed since: the picture is
	// fetched and painted back as it should now be.
	if (frame.inWindow && !stays)
		TakeFrameFromWindow();
	// A frame in our framebuffer has to be painted even if the window would suit it by now.
	if (!frame.inWindow || !stays)
		PaintWindow();
	EndFrame();
}

void GXCopyTex(GXTexObj &texture)
{
	if (!texture.copy.value)
		gl.GenTextures(1, &texture.copy.value);
	BindForUpload(texture.copy.value);
	BeginFrame();
	gl.BindFramebuffer(GL_READ_FRAMEBUFFER, GetFramebuffer()); // saving a picture has left the window's
	// Without alpha in the format, the texture reads as opaque. Rows count from below, which puts
	// t = 0 at the lower edge.
	gl.CopyTexImage2D(GL_TEXTURE_2D, 0, GL_RGB8, 0, 0, frame.width, frame.height, 0);
	gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
	gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
	gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
	gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
	texture.stale = false;
}

GXColor GXPeekPixel(uint32_t x, uint32_t y)
{
	BeginFrame();
	// Aims at the middle of the display's pixel: in a frame 1280 wide, x 0 reads column 1 and x
	// 639 column 1279, still inside.
	const int across = int((float(x) + 0.5f) * float(frame.width) / DISPLAY_WIDTH);
	const int down = int((float(y) + 0.5f) * float(frame.height) / DISPLAY_HEIGHT);
	GXColor color;
	gl.BindFramebuffer(GL_READ_FRAMEBUFFER, GetFramebuffer());
	// OpenGL counts rows from below, so the top row is height - 1.
	gl.ReadPixels(across, frame.height - 1 - down, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, &color);
	color.a = 255; // a frame has none
	return color;
}
