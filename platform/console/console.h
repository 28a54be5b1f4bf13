#pragma once

#include <bitset>
#include <cstdint>
#include <optional>
#include <string>

// What stands behind the console's calls on a PC: the process, its window, its clock and its input.
// All of it belongs to the main thread.
// The README lists its settings, which are read from the environment.

// Empty, or one line about a setting that has a value without a meaning.
[[nodiscard]] std::string ConsoleCheckSettings();

void ConsoleTuneMemory();                              // main calls it first: the renderer's large blocks stay ours
[[noreturn]] void ConsoleStartAgain(char **arguments); // with main's own; the last thing it does after a reset

// Every loop that polls for something calls this: window and input events are taken, a moment passes.
void ConsoleWait();

// The next script line due by now, without its frame; empty when there is none.
std::string ConsoleNextCommand();

// The clock below OSGetTime. Fixed, it moves with each frame shown, each wait, and by hand.
namespace ConsoleClock
{
bool IsFixed();
int64_t Now(); // milliseconds since the program started
void Advance(int64_t milliseconds);
} // namespace ConsoleClock

// While dropped, draw calls do nothing and all else goes on: a scripted player is then many times faster. A frame that
// is to be saved as a picture is drawn all the same.
void ConsoleDropDrawing(bool drop);
bool ConsoleDropsDrawing(); // in this frame, which spares the preparations too

struct ConsoleGamepad
{
	float axes[6] = {};   // by SDL_GameControllerAxis, -1..1, y down
	uint32_t buttons = 0; // bit n is SDL_GameControllerButton n
};

struct ConsoleInput
{
	std::bitset<512> keys;                  // by SDL_Scancode
	uint32_t mouseButtons = 0;              // bit 0 left, 1 middle, 2 right, 3 and 4 the side buttons
	float mouseX = 0, mouseY = 0;           // -1..1 over the picture, y down
	float mouseMovedX = 0, mouseMovedY = 0; // pixels since the last reading
	float wheel = 0;                        // notches since the last reading, away from the player positive
	ConsoleGamepad gamepad;                 // the first player's
	// Whether he is there, if that has changed since the last reading: he goes and comes with the window's focus, and
	// with that gamepad.
	std::optional<bool> isThere;
};

// What is held now. A press that was over before anybody looked is reported once.
ConsoleInput ConsoleReadInput();
std::optional<ConsoleGamepad> ConsoleReadSecondGamepad(); // nothing while there is none

// Held, the mouse cannot leave the window, and only mouseMoved tells what the player does. Let go, it is in the middle,
// and not where the last turn has led it.
void ConsoleHoldMouse(bool hold);

void ConsoleRumble(uint32_t player, bool on); // 0 or 1, on a gamepad that can

// While a text is written, the keys that write are no buttons. At all other times they are nothing else.
void ConsoleWriteText(bool on);

// What was written since the last reading, with 8, 9, 13, 27 and 127 for backspace, tab, return, escape and delete. The
// console key comes whether a text is written or not.
std::u32string ConsoleReadText();
constexpr char32_t CONSOLE_KEY = 0xF0001; // F1, in a range that no writing uses, like the next
constexpr char32_t LINE_START_KEY = 0xF0002, LINE_END_KEY = 0xF0003; // Home and End
