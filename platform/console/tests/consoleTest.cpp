/*
 * Pushes SDL events, raises a signal or counts frames, then checks what the console functions
 * report. The tests share one window and one input state, so the fixture discards leftovers, and a
 * test that holds keys or sets a callback undoes this at its end.
 */
#include "platform/console/console.h"
#include "platform/console/gx.h"
#include "platform/console/os.h"
#include "platform/console/tests/TestGamepad.h"
#include "platform/console/tests/TestInput.h"
#include "platform/console/vi.h"

#include <csignal>
#include <cstdlib>
#include <gtest/gtest.h>
#include <memory>

namespace
{

class Console : public testing::Test
{
protected:
	Console()
	{
		VIInit();
		// Writing goes off before the two readings, whose results are dropped: they take away
		// movement, taps and text left by an earlier test.
		ConsoleWriteText(false);
		ConsoleReadInput();
		ConsoleReadText();
	}
};

TEST_F(Console, AKeyTappedBetweenTwoReadingsIsSeenOnce)
{
	PushKey(SDL_SCANCODE_W, true);
	PushKey(SDL_SCANCODE_A, true);
	PushKey(SDL_SCANCODE_A, false);
	// A is up again before the first reading, which must still report it once; W stays down and
	// shows in both.
	const ConsoleInput first = ConsoleReadInput(), second = ConsoleReadInput();
	EXPECT_TRUE(first.keys[SDL_SCANCODE_W] && first.keys[SDL_SCANCODE_A]);
	EXPECT_TRUE(second.keys[SDL_SCANCODE_W] && !second.keys[SDL_SCANCODE_A]);
	PushKey(SDL_SCANCODE_W, false);
	EXPECT_TRUE(ConsoleReadInput().keys.none());
}

TEST_F(Console, AKeyIsEitherALetterOrAButton)
{
	PushText("lost");
	PushKey(SDL_SCANCODE_TAB, true);
	EXPECT_TRUE(ConsoleReadInput().keys[SDL_SCANCODE_TAB]);

	ConsoleWriteText(true);
	PushText("Fü");
	const SDL_Scancode pressed[] = {SDL_SCANCODE_BACKSPACE, SDL_SCANCODE_F1, SDL_SCANCODE_RETURN, SDL_SCANCODE_HOME,
	                                SDL_SCANCODE_UP};
	for (const SDL_Scancode key : pressed)
		PushKey(key, true);
	PushKey(SDL_SCANCODE_TAB, false);
	const ConsoleInput input = ConsoleReadInput();
	EXPECT_FALSE(input.keys[SDL_SCANCODE_RETURN]);
	EXPECT_FALSE(input.keys[SDL_SCANCODE_TAB]) << "it was pressed as a button, and is let go as one";
	EXPECT_TRUE(input.keys[SDL_SCANCODE_UP]);
	EXPECT_FALSE(input.keys[SDL_SCANCODE_HOME]) << "to the start of the line, and not out of the game";
	// The order of arrival is kept: the text, backspace as \b, F1 as CONSOLE_KEY, return as \r,
	// home as LINE_START_KEY. The up arrow adds nothing, as it stays a button.
	EXPECT_EQ(ConsoleReadText(), std::u32string(U"Fü\b") + CONSOLE_KEY + U'\r' + LINE_START_KEY);
	EXPECT_EQ(ConsoleReadText(), U"");
	ConsoleWriteText(false);
	for (const SDL_Scancode key : pressed)
		PushKey(key, false);
	ConsoleReadInput();
}

TEST_F(Console, TheMousePointsIntoThePicture)
{
	int width, height;
	SDL_GetWindowSize(SDL_GetWindowFromID(1), &width, &height);
	PushMouse(width * 3 / 4, 0, 5, -2);
	PushMouse(width * 3 / 4, 0, 5, -2);
	const ConsoleInput input = ConsoleReadInput();
	// The scale runs from -1 to 1, so three quarters of the width is 0.75 * 2 - 1 = 0.5. Movement
	// adds up, 5 + 5 and -2 - 2, until a reading takes it.
	EXPECT_NEAR(input.mouseX, 0.5f, 0.01f);
	EXPECT_NEAR(input.mouseY, -1, 0.01f);
	EXPECT_EQ(input.mouseMovedX, 10);
	EXPECT_EQ(input.mouseMovedY, -4);
	EXPECT_EQ(ConsoleReadInput().mouseMovedX, 0);
}

TEST_F(Console, AGamepadComesAndGoes)
{
	auto gamepad = std::make_unique<TestGamepad>();
	ConsoleReadInput(); // which finds it
	gamepad->Push(SDL_CONTROLLER_AXIS_LEFTY, 16384);
	gamepad->Press(SDL_CONTROLLER_BUTTON_X, true);
	const ConsoleInput held = ConsoleReadInput();
	EXPECT_NEAR(held.gamepad.axes[SDL_CONTROLLER_AXIS_LEFTY], 0.5f, 0.01f);
	EXPECT_EQ(held.gamepad.buttons, 1u << SDL_CONTROLLER_BUTTON_X);

	gamepad.reset();
	const ConsoleInput gone = ConsoleReadInput();
	EXPECT_EQ(gone.gamepad.axes[SDL_CONTROLLER_AXIS_LEFTY], 0);
	EXPECT_EQ(gone.gamepad.buttons, 0u);
}

TEST_F(Console, ClosingTheWindowAndATerminationSignalPressPower)
{
	// Static, so that the lambda needs no capture and converts to a plain function pointer.
	static int presses;
	presses = 0;
	OSSetPowerCallback([] { presses++; });
	SDL_Event close = {};
	close.type = SDL_QUIT;
	SDL_PushEvent(&close);
	ConsoleWait();
	EXPECT_EQ(presses, 1);
	std::raise(SIGTERM);
	ConsoleWait();
	EXPECT_EQ(presses, 2);
	OSSetPowerCallback(nullptr);
}

TEST_F(Console, TheFixedClockMovesSixtyFramesToASecond)
{
	GXInit();
	VISetBlack(false);
	const int64_t start = OSGetTime();
	for (int i = 0; i < 60; i++)
	{
		// A frame lasts 16 2/3 ms; counting whole milliseconds for each would end at 960 or 1020
		// instead of 1000.
		GXCopyDisp();
		VIFlush();
	}
	EXPECT_EQ(OSGetTime() - start, 1000);
}

} // namespace
