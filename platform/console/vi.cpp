#include "platform/console/vi.h"
#include "platform/console/console.h"
#include "platform/console/display.h"
#include "platform/console/gl.h"
#include "platform/console/os.h"

#include <SDL.h>
#include <stb/stb_image_write.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <sstream>
#include <string>
#include <vector>

#ifdef SANITIZED_BUILD
#include <sanitizer/lsan_interface.h>

// Libraries that lose some memory of their own: SDL asks the desktop by the first to keep its screen saver off, and the
// second is Mesa's driver.
const char *__lsan_default_suppressions()
{
	return "leak:libdbus\nleak:libgallium";
}

extern "C" const char *__lsan_default_options()
{
	return "print_suppressions=0";
}
#endif

OpenGL gl;

namespace
{

SDL_Window *window = nullptr;
float shape = 1; // the picture's width by its height
int depthBits = 0;
bool black = true;
bool pictureCopied = false;
uint32_t framesShown = 0;
bool dropsDrawing = std::getenv("HALVECS_NO_DRAWING");
std::vector<FrameText> shots; // files to write
uint64_t frameDue = 0;        // in SDL's performance counts

[[noreturn]] void GiveUp(const char *reason)
{
	std::fprintf(stderr, "This game needs a display with OpenGL 3.3: %s\n", reason);
	std::exit(EXIT_FAILURE);
}

bool IsOffscreen()
{
	return std::strcmp(SDL_GetCurrentVideoDriver(), "offscreen") == 0;
}

void OpenWindow()
{
	const bool fullScreen = std::getenv("HALVECS_FULLSCREEN");
	// Without a screen the window is as large as the display that the game sees: the reference picture.
	int width = IsOffscreen() ? 640 : 1280, height = IsOffscreen() ? 456 : 720;
	if (const char *size = std::getenv("HALVECS_WINDOW"))
		std::sscanf(size, "%dx%d", &width, &height);

	shape = float(width) / float(height);
	if (fullScreen)
	{
		SDL_DisplayMode desktop = {};
		SDL_GetDesktopDisplayMode(0, &desktop);
		shape = float(desktop.w) / float(desktop.h);
	}
	// The game draws for these two shapes. Another window keeps bars, but for one that is nearly right: the reference
	// picture is a little wider than 4:3.
	constexpr float UNSEEN_STRETCH = 1.06f;
	const float drawn = DisplayIsWide() ? 16.0f / 9 : 4.0f / 3;
	if (fullScreen || std::getenv("HALVECS_ASPECT") || std::max(shape / drawn, drawn / shape) > UNSEEN_STRETCH)
		shape = drawn;
	const Uint32 flags = SDL_WINDOW_OPENGL | SDL_WINDOW_ALLOW_HIGHDPI | SDL_WINDOW_RESIZABLE |
	                     (fullScreen ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
	window = SDL_CreateWindow("Halvecs", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height, flags);
}

void LoadOpenGL()
{
#define LOAD_CALL(Type, Name)                                                                                          \
	gl.Name = reinterpret_cast<Type>(SDL_GL_GetProcAddress("gl" #Name));                                               \
	if (!gl.Name)                                                                                                      \
		GiveUp("gl" #Name " is missing");
	OPENGL_CALLS(LOAD_CALL)
#undef LOAD_CALL
}

void SaveShot(const std::string &path)
{
	const DisplayRect rect = DisplayGetRect();
	std::vector<uint8_t> pixels(size_t(rect.windowWidth) * rect.windowHeight * 3);
	gl.BindFramebuffer(GL_READ_FRAMEBUFFER, 0);
	gl.PixelStorei(GL_PACK_ALIGNMENT, 1);
	gl.ReadPixels(0, 0, rect.windowWidth, rect.windowHeight, GL_RGB, GL_UNSIGNED_BYTE, pixels.data());
	const int stride = rect.windowWidth * 3;
	// OpenGL's first row is the lowest.
	const uint8_t *top = pixels.data() + size_t(stride) * (rect.windowHeight - 1);
	if (!stbi_write_png(path.c_str(), rect.windowWidth, rect.windowHeight, 3, top, -stride))
		std::fprintf(stderr, "%s: the picture cannot be written\n", path.c_str());
}

// Without a screen the swap waits for nothing. So the frame before this one must be painted, or they would pile up.
void ShowWindow()
{
	constexpr GLuint64 SECOND = 1'000'000'000;
	static GLsync lastPainted = nullptr;
	SDL_GL_SwapWindow(window);
	if (lastPainted)
	{
		gl.ClientWaitSync(lastPainted, GL_SYNC_FLUSH_COMMANDS_BIT, SECOND);
		gl.DeleteSync(lastPainted);
	}
	lastPainted = gl.FenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
}

// A frame may come a little early, so that a screen of about 60 Hz sets the pace by itself.
void WaitForFrameTime()
{
	const uint64_t second = SDL_GetPerformanceFrequency();
	const uint64_t now = SDL_GetPerformanceCounter();
	if (now + second / 1000 < frameDue)
		SDL_Delay(Uint32((frameDue - now) * 1000 / second));
	frameDue = std::max(frameDue, now) + second / 60;
}

} // namespace

DisplayRect DisplayGetRect()
{
	DisplayRect rect;
	SDL_GL_GetDrawableSize(window, &rect.windowWidth, &rect.windowHeight);
	rect.windowWidth = std::max(rect.windowWidth, 1); // of a window that is put away
	rect.windowHeight = std::max(rect.windowHeight, 1);
	rect.width = std::min(rect.windowWidth, int(std::lround(float(rect.windowHeight) * shape)));
	rect.height = std::min(rect.windowHeight, int(std::lround(float(rect.windowWidth) / shape)));
	rect.x = (rect.windowWidth - rect.width) / 2;
	rect.y = (rect.windowHeight - rect.height) / 2;
	return rect;
}

bool DisplayIsWide()
{
	const char *aspect = std::getenv("HALVECS_ASPECT");
	return aspect ? std::strcmp(aspect, "16:9") == 0 : shape > 1.55f;
}

bool DisplayIsDeep()
{
	return depthBits >= 24;
}

void DisplayPictureCopied()
{
	pictureCopied = true;
}

uint32_t DisplayFramesShown()
{
	return framesShown;
}

std::vector<FrameText> DisplayReadPlan(const char *variable, char separator)
{
	std::vector<FrameText> plan;
	const char *setting = std::getenv(variable);
	std::istringstream list(setting ? setting : "");
	for (std::string item; std::getline(list, item, separator);)
	{
		unsigned long frame;
		int length = 0;
		std::sscanf(item.c_str(), "%lu:%n", &frame, &length);
		if (length == 0)
			std::fprintf(stderr, "%s: no frame number before \"%s\"\n", variable, item.c_str());
		else
			plan.push_back({frame, item.substr(size_t(length))});
	}
	return plan;
}

void ConsoleDropDrawing(bool drop)
{
	dropsDrawing = drop;
}

bool ConsoleDropsDrawing()
{
	const auto isNext = [](const FrameText &shot) { return shot.frame == framesShown + 1; };
	return dropsDrawing && std::none_of(shots.begin(), shots.end(), isNext);
}

void VIInit()
{
	black = true;
	if (window)
		return;
	if (SDL_Init(SDL_INIT_VIDEO | SDL_INIT_GAMECONTROLLER) < 0)
		GiveUp(SDL_GetError());
	if (IsOffscreen() && !std::getenv("SDL_VIDEODRIVER")) // SDL's last resort, which nobody would ever see
		GiveUp("there is no screen (SDL_VIDEODRIVER=offscreen draws without one)");
	SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
	SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 3);
	SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
	SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 24);
	OpenWindow();
	if (!window || !SDL_GL_CreateContext(window))
		GiveUp(SDL_GetError());
	SDL_GL_GetAttribute(SDL_GL_DEPTH_SIZE, &depthBits);
	LoadOpenGL();
	SDL_GL_SetSwapInterval(1);
	SDL_ShowCursor(SDL_DISABLE); // the game draws its own
	SDL_StopTextInput();         // or the system's input method would look at every key
	shots = DisplayReadPlan("HALVECS_SHOT", ',');
}

void VISaveNextFrame(const char *file)
{
	shots.push_back({framesShown + 1, file});
}

void VISetBlack(bool on)
{
	black = on;
}

void VIFlush()
{
	if (black)
		DisplayBlacken();
	else if (!pictureCopied)
		return;
	if (pictureCopied)
	{
		framesShown++;
		pictureCopied = false;
		for (const FrameText &shot : shots)
		{
			if (shot.frame == framesShown)
				SaveShot(shot.text);
		}
	}
	if (!dropsDrawing)
		ShowWindow();
	VIWaitForRetrace();
}

void VIWaitForRetrace()
{
	// In whole milliseconds a frame takes 17, 17 and 16.
	if (ConsoleClock::IsFixed())
		ConsoleClock::Advance(ConsoleClock::Now() % 50 < 16 ? 16 : 17);
	else
		WaitForFrameTime();
	DisplayTakeEvents();
}
