#include "platform/console/console.h"
#include "platform/console/display.h"
#include "platform/console/nand.h"
#include "platform/console/os.h"

#include <SDL.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fnmatch.h>
#include <malloc.h>
#include <unistd.h>
#include <utility>

namespace
{

// Buttons of one device. One that went up before anybody looked stays down for that one look.
struct Buttons
{
	std::bitset<512> held, unseen, released;

	void Set(size_t button, bool down)
	{
		if (button >= held.size())
			return;
		if (down)
		{
			held.set(button);
			unseen.set(button);
			released.reset(button);
		}
		else if (unseen[button])
			released.set(button);
		else
			held.reset(button);
	}

	void LetGo()
	{
		for (size_t button = 0; button < held.size(); ++button)
			Set(button, false);
	}

	std::bitset<512> Read()
	{
		const std::bitset<512> seen = held;
		held &= ~released;
		unseen.reset();
		released.reset();
		return seen;
	}
};

ConsoleInput input;
Buttons keys, mouseButtons;

// One for each player. A gamepad stays with its player, whatever becomes of the other.
struct Gamepad
{
	ConsoleGamepad Read()
	{
		state.buttons = uint32_t(buttons.Read().to_ulong());
		return state;
	}

	SDL_GameController *device = nullptr;
	Buttons buttons;
	ConsoleGamepad state;
} gamepads[2];

std::u32string typed;
bool writing = false;

void TakeText(const char *utf8)
{
	if (!writing)
		return;
	char *utf32 = SDL_iconv_string("UTF-32LE", "UTF-8", utf8, std::strlen(utf8) + 1);
	if (utf32)
		typed += reinterpret_cast<const char32_t *>(utf32);
	SDL_free(utf32);
}

// What a key writes that comes as no text; 0 for nothing.
char32_t GetEditingCode(SDL_Keycode key)
{
	switch (key)
	{
	case SDLK_BACKSPACE:
	case SDLK_TAB:
	case SDLK_RETURN:
	case SDLK_ESCAPE:
	case SDLK_DELETE:
		return char32_t(key);
	case SDLK_KP_ENTER:
		return SDLK_RETURN;
	case SDLK_HOME:
		return LINE_START_KEY;
	case SDLK_END:
		return LINE_END_KEY;
	}
	return 0;
}

void SwitchFullScreen(uint32_t windowID)
{
	SDL_Window *window = SDL_GetWindowFromID(windowID);
	const bool full = SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN;
	SDL_SetWindowFullscreen(window, full ? 0 : SDL_WINDOW_FULLSCREEN_DESKTOP);
	if (full) // and so is the next window, after "Start again"
		unsetenv("HALVECS_FULLSCREEN");
	else
		setenv("HALVECS_FULLSCREEN", "1", 1);
}

void TakeKey(const SDL_KeyboardEvent &key)
{
	const SDL_Keycode code = key.keysym.sym;
	const bool down = key.type == SDL_KEYDOWN;
	if (down && (code == SDLK_F11 || (code == SDLK_RETURN && key.keysym.mod & KMOD_ALT)))
	{
		if (!key.repeat)
			SwitchFullScreen(key.windowID);
		return;
	}
	const char32_t editing = GetEditingCode(code);
	const bool writes = writing && (editing || !(code & SDLK_SCANCODE_MASK));
	if (!key.repeat && !(down && writes))
		keys.Set(key.keysym.scancode, down);
	if (down && writes && editing && (!key.repeat || code == SDLK_BACKSPACE || code == SDLK_DELETE))
		typed += editing;
	if (down && code == SDLK_F1 && !key.repeat)
		typed += CONSOLE_KEY;
}

// Window coordinates may be coarser than the pixels that the picture is measured in.
void TakeMouseMotion(const SDL_MouseMotionEvent &motion)
{
	const DisplayRect rect = DisplayGetRect();
	int width, height;
	SDL_GetWindowSize(SDL_GetWindowFromID(motion.windowID), &width, &height);
	const float x = (float(motion.x) + 0.5f) * float(rect.windowWidth) / float(std::max(width, 1));
	const float y = (float(motion.y) + 0.5f) * float(rect.windowHeight) / float(std::max(height, 1));
	input.mouseX = std::clamp((x - float(rect.x)) * 2 / float(rect.width) - 1, -1.0f, 1.0f);
	input.mouseY = std::clamp((y - float(rect.y)) * 2 / float(rect.height) - 1, -1.0f, 1.0f);
	input.mouseMovedX += float(motion.xrel);
	input.mouseMovedY += float(motion.yrel);
}

Gamepad *FindGamepad(SDL_JoystickID id)
{
	const SDL_GameController *device = SDL_GameControllerFromInstanceID(id);
	for (Gamepad &gamepad : gamepads)
	{
		if (device && gamepad.device == device)
			return &gamepad;
	}
	return nullptr;
}

void TakeGamepad(int device)
{
	if (FindGamepad(SDL_JoystickGetDeviceInstanceID(device)))
		return;
	const bool firstHasMouse = std::getenv("HALVECS_GAMEPAD");
	Gamepad &gamepad = gamepads[firstHasMouse || gamepads[0].device];
	if (gamepad.device)
		return;
	gamepad.device = SDL_GameControllerOpen(device);
	if (&gamepad == &gamepads[0])
		input.isThere = true;
}

void DropGamepad(SDL_JoystickID id)
{
	Gamepad *gamepad = FindGamepad(id);
	if (!gamepad)
		return;
	SDL_GameControllerClose(gamepad->device);
	*gamepad = {};
	for (int i = 0; i < SDL_NumJoysticks(); i++)
	{
		if (SDL_IsGameController(i))
			TakeGamepad(i);
	}
	if (gamepad == &gamepads[0])
		input.isThere = false; // also when a spare one is ready: he has yet to take it up
}

void TakeEvent(const SDL_Event &event)
{
	switch (event.type)
	{
	case SDL_QUIT:
		OSShutdownSystem();
		break;
	case SDL_WINDOWEVENT:
		if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED)
			input.isThere = true;
		if (event.window.event != SDL_WINDOWEVENT_FOCUS_LOST)
			break;
		input.isThere = false;
		mouseButtons.LetGo(); // SDL lets go of the keys, but nobody tells of a button that goes up elsewhere
		break;
	case SDL_KEYDOWN:
	case SDL_KEYUP:
		TakeKey(event.key);
		break;
	case SDL_TEXTINPUT:
		TakeText(event.text.text);
		break;
	case SDL_MOUSEMOTION:
		TakeMouseMotion(event.motion);
		break;
	case SDL_MOUSEBUTTONDOWN:
	case SDL_MOUSEBUTTONUP:
		mouseButtons.Set(event.button.button - 1, event.type == SDL_MOUSEBUTTONDOWN);
		break;
	case SDL_MOUSEWHEEL:
		input.wheel += event.wheel.preciseY;
		break;
	case SDL_CONTROLLERDEVICEADDED:
		TakeGamepad(event.cdevice.which);
		break;
	case SDL_CONTROLLERDEVICEREMOVED:
		DropGamepad(event.cdevice.which);
		break;
	case SDL_CONTROLLERAXISMOTION:
		if (Gamepad *gamepad = FindGamepad(event.caxis.which); gamepad && event.caxis.axis < SDL_CONTROLLER_AXIS_MAX)
			gamepad->state.axes[event.caxis.axis] = std::max(float(event.caxis.value) / 32767, -1.0f);
		break;
	case SDL_CONTROLLERBUTTONDOWN:
	case SDL_CONTROLLERBUTTONUP:
		if (Gamepad *gamepad = FindGamepad(event.cbutton.which))
			gamepad->buttons.Set(event.cbutton.button, event.type == SDL_CONTROLLERBUTTONDOWN);
		break;
	}
}

struct Clock
{
	const bool fixed = std::getenv("HALVECS_FIXED_STEP");
	int64_t wound = 0; // milliseconds that were added by hand or by frames
	const std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();
};

Clock &TheClock()
{
	static Clock clock;
	return clock;
}

} // namespace

std::string ConsoleCheckSettings()
{
	constexpr struct
	{
		const char *name, *pattern, *values; // the pattern as for a shell, with its extensions
	} SETTINGS[] = {
	    {"HALVECS_WINDOW", "[1-9][0-9][0-9]?([0-9])x[1-9][0-9][0-9]?([0-9])", "a size like 1280x960"},
	    {"HALVECS_FULLSCREEN", "1", "1"},
	    {"HALVECS_ASPECT", "@(4:3|16:9)", "4:3 or 16:9"},
	    {"HALVECS_LANGUAGE", "@(en|de|fr|es|it|nl)", "en, de, fr, es, it or nl"},
	    {"HALVECS_SOUND", "@(mono|stereo)", "mono or stereo"},
	    {"HALVECS_FIXED_STEP", "1", "1"},
	    {"HALVECS_GAMEPAD", "2", "2"},
	    {"HALVECS_NO_DRAWING", "1", "1"},
	    {"HALVECS_TRACE", "1", "1"},
	};
	for (const auto &setting : SETTINGS)
	{
		const char *value = std::getenv(setting.name);
		if (value && fnmatch(setting.pattern, value, FNM_EXTMATCH) != 0)
			return std::string(setting.name) + " is \"" + value + "\", but can only be " + setting.values;
	}
	return "";
}

void ConsoleTuneMemory()
{
	// The software renderer takes and returns large blocks in every frame. Left to itself the C library hands each
	// back to the system, which costs two frames out of three.
	mallopt(M_MMAP_THRESHOLD, 32 << 20);
	mallopt(M_TRIM_THRESHOLD, 512 << 20);
	mallopt(M_TOP_PAD, 64 << 20);
}

void ConsoleStartAgain(char **arguments)
{
	SDL_Quit();
	NANDEnd();
	// What was planned by frame numbers was for the first start.
	unsetenv("HALVECS_SHOT");
	unsetenv("HALVECS_COMMANDS");
	execv("/proc/self/exe", arguments);
	std::perror("The program cannot be started again");
	std::exit(EXIT_FAILURE);
}

void ConsoleWait()
{
	if (ConsoleClock::IsFixed())
		ConsoleClock::Advance(1);
	else
		SDL_Delay(1);
	DisplayTakeEvents();
}

std::string ConsoleNextCommand()
{
	static const std::vector<FrameText> plan = DisplayReadPlan("HALVECS_COMMANDS", ';');
	static size_t next = 0;
	if (next == plan.size() || plan[next].frame > DisplayFramesShown())
		return {};
	return plan[next++].text;
}

bool ConsoleClock::IsFixed()
{
	return TheClock().fixed;
}

int64_t ConsoleClock::Now()
{
	const Clock &clock = TheClock();
	if (clock.fixed)
		return clock.wound;
	const auto passed = std::chrono::steady_clock::now() - clock.start;
	return clock.wound + std::chrono::duration_cast<std::chrono::milliseconds>(passed).count();
}

void ConsoleClock::Advance(int64_t milliseconds)
{
	TheClock().wound += milliseconds;
}

void DisplayTakeEvents()
{
	// Polling would stop at a mark of its own now and then, and leave the rest for the next frame.
	SDL_PumpEvents();
	SDL_Event event;
	while (SDL_PeepEvents(&event, 1, SDL_GETEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) > 0)
		TakeEvent(event);
}

ConsoleInput ConsoleReadInput()
{
	DisplayTakeEvents();
	input.keys = keys.Read();
	input.mouseButtons = uint32_t(mouseButtons.Read().to_ulong());
	input.gamepad = gamepads[0].Read();
	const ConsoleInput read = input;
	input.mouseMovedX = input.mouseMovedY = input.wheel = 0;
	input.isThere.reset();
	return read;
}

std::optional<ConsoleGamepad> ConsoleReadSecondGamepad()
{
	return gamepads[1].device ? std::optional(gamepads[1].Read()) : std::nullopt;
}

void ConsoleHoldMouse(bool hold)
{
	SDL_SetRelativeMouseMode(hold ? SDL_TRUE : SDL_FALSE);
	// It comes back in the middle, and nobody has moved it there.
	input.mouseX = input.mouseY = 0;
	SDL_Window *window = SDL_GetMouseFocus(); // none while another program is in front
	if (hold || !window)
		return;
	int width, height;
	SDL_GetWindowSize(window, &width, &height);
	SDL_WarpMouseInWindow(window, width / 2, height / 2);
}

void ConsoleRumble(uint32_t player, bool on)
{
	constexpr Uint16 STRENGTH = 0xC000;
	constexpr Uint32 LONGEST = 0xFFFF; // milliseconds; somebody switches it off before
	if (SDL_GameController *gamepad = gamepads[player].device)
		SDL_GameControllerRumble(gamepad, on ? STRENGTH : 0, on ? STRENGTH : 0, on ? LONGEST : 0);
}

void ConsoleWriteText(bool on)
{
	if (std::exchange(writing, on) == on)
		return;
	if (on)
		SDL_StartTextInput();
	else
		SDL_StopTextInput();
}

std::u32string ConsoleReadText()
{
	return std::exchange(typed, {});
}
