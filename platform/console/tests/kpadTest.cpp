/*
 * Queues SDL key, mouse, gamepad and window events and checks what KPADReadEx makes of them, in a
 * menu and while aiming. A test sets the mode, pushes events and then reads; in the expected
 * strings a read tells of one button change, so a batch of events needs several reads to come out.
 * The fixture reads away waiting input and resets the remote before and after a test, so that no
 * held button reaches the next one.
 */
#include "platform/console/kpad.h"
#include "platform/console/console.h"
#include "platform/console/tests/TestGamepad.h"
#include "platform/console/tests/TestInput.h"
#include "platform/console/vi.h"

#include <cstdio>
#include <gtest/gtest.h>
#include <string>
#include <utility>

namespace
{

class Remote : public testing::Test
{
protected:
	Remote()
	{
		VIInit();
		ConsoleWriteText(false);
		ConsoleReadInput();
		KPADReset();
	}
	// A test's gamepads are locals of its body and are destroyed before this runs, so the read
	// below comes after their removal and before the reset.
	~Remote() override
	{
		ConsoleReadInput(); // that the gamepads are gone
		KPADReset();
	}

	static void TellOfWindow(SDL_WindowEventID change)
	{
		// SDL copies the event into its queue, so a local is enough.
		SDL_Event event = {.window = {.type = SDL_WINDOWEVENT, .event = uint8_t(change)}};
		SDL_PushEvent(&event);
	}

	static KPADStatus Read()
	{
		KPADStatus sample;
		int32_t status;
		EXPECT_EQ(KPADReadEx(0, &sample, 1, &status), 1u);
		EXPECT_EQ(status, 0);
		return sample;
	}

	// What changes in the next reads: "+800" is A pressed, "-400" is B released.
	static std::string ReadChanges(int reads)
	{
		std::string changes;
		for (int i = 0; i < reads; i++)
		{
			char text[40];
			const KPADStatus sample = Read();
			EXPECT_TRUE(!sample.pressed || !sample.released);
			// A read without any change gives "-0", since only a press gets the plus. Joining the
			// masks loses nothing, as at most one of them may be set.
			std::snprintf(text, sizeof text, "%s%x ", sample.pressed ? "+" : "-", sample.pressed | sample.released);
			changes += text;
		}
		return changes;
	}
};

TEST_F(Remote, NothingIsLostWhenManyButtonsChangeAtOnce)
{
	KPADSetAiming(true);
	PushClick(SDL_BUTTON_LEFT, true);
	PushKey(SDL_SCANCODE_LSHIFT, true);
	PushClick(SDL_BUTTON_LEFT, false);
	PushKey(SDL_SCANCODE_Q, true);
	PushKey(SDL_SCANCODE_Q, false);
	// The click ended before Q went down, yet -400 follows +10000: the three presses come out
	// first, then the two releases. The sixth read finds nothing more, with Shift still held.
	EXPECT_EQ(ReadChanges(6), "+400 +4000 +10000 -400 -10000 -0 ");
	PushKey(SDL_SCANCODE_LSHIFT, false);
	EXPECT_EQ(ReadChanges(2), "-4000 -0 ");
}

TEST_F(Remote, AClickThatEndsAMenuIsNoShot)
{
	PushClick(SDL_BUTTON_LEFT, true);
	EXPECT_EQ(Read().pressed, KPADA);
	KPADSetAiming(true);
	EXPECT_EQ(ReadChanges(1), "-0 ");
	// This button went down in the menu, so its release still belongs to A. Only the next click,
	// begun while aiming, is B.
	PushClick(SDL_BUTTON_LEFT, false);
	EXPECT_EQ(Read().released, KPADA);
	PushClick(SDL_BUTTON_LEFT, true);
	EXPECT_EQ(Read().pressed, KPADB);
	PushClick(SDL_BUTTON_LEFT, false);
	EXPECT_EQ(Read().released, KPADB);
}

TEST_F(Remote, KeysAreTheStickAndItsShaking)
{
	KPADSetAiming(true);
	PushKey(SDL_SCANCODE_W, true);
	PushKey(SDL_SCANCODE_A, true);
	PushKey(SDL_SCANCODE_R, true);
	const KPADStatus held = Read();
	EXPECT_EQ(held.stickY, 1);
	EXPECT_EQ(held.stickX, -1);
	EXPECT_EQ(held.stickAccelerationSpeed, 1);
	for (const SDL_Scancode key : {SDL_SCANCODE_W, SDL_SCANCODE_A, SDL_SCANCODE_R})
		PushKey(key, false);
	const KPADStatus free = Read();
	EXPECT_EQ(free.stickX, 0);
	EXPECT_EQ(free.stickAccelerationSpeed, 0);

	KPADSetAiming(false); // a soldier's bindings stay loaded under the menus
	PushKey(SDL_SCANCODE_W, true);
	const KPADStatus inMenu = Read();
	EXPECT_EQ(inMenu.pressed, KPADUp);
	EXPECT_EQ(inMenu.stickY, 0);
	PushKey(SDL_SCANCODE_W, false);
	Read();
}

TEST_F(Remote, AHeldStickTurnsAlikeAtAnyFrameRateAndWalksInEightDirections)
{
	TestGamepad gamepad;
	KPADSetAiming(true);
	Read();
	gamepad.Push(SDL_CONTROLLER_AXIS_RIGHTX, 32767);
	gamepad.Push(SDL_CONTROLLER_AXIS_LEFTX, 6000);
	gamepad.Push(SDL_CONTROLLER_AXIS_LEFTY, -20000);
	// Full deflection is worth 3000 a second: 100 reads of 30 each at 10 ms, or 25 reads of 120
	// each at 40 ms.
	for (const int milliseconds : {10, 40})
	{
		float way = 0;
		for (int time = 0; time < 1000; time += milliseconds)
		{
			ConsoleClock::Advance(milliseconds);
			way += Read().mouseX;
		}
		EXPECT_NEAR(way, 3000, 1);
	}
	const KPADStatus sample = Read();
	EXPECT_EQ(sample.x, 0) << "the reticle stays in the middle";
	// The left stick is 6000 to the right and 20000 up (SDL's y grows downwards), about 17 degrees
	// from straight up. That is nearer to up than to the diagonal, so x becomes 0 and y a full 1.
	EXPECT_EQ(sample.stickX, 0);
	EXPECT_EQ(sample.stickY, 1);
}

TEST_F(Remote, WhatWasPressedWithTheShiftKeepsItsMeaning)
{
	TestGamepad gamepad;
	KPADSetAiming(true);
	Read();
	gamepad.Press(SDL_CONTROLLER_BUTTON_Y, true);
	gamepad.Press(SDL_CONTROLLER_BUTTON_LEFTSHOULDER, true);
	EXPECT_EQ(Read().pressed, KPADLeanLeft);
	// Y is the shift that makes the shoulder button lean. Letting go of Y first changes nothing;
	// the lean lasts until the shoulder button goes up.
	gamepad.Press(SDL_CONTROLLER_BUTTON_Y, false);
	EXPECT_EQ(Read().held, KPADLeanLeft);
	gamepad.Press(SDL_CONTROLLER_BUTTON_LEFTSHOULDER, false);
	EXPECT_EQ(Read().released, KPADLeanLeft);
}

TEST_F(Remote, PlayIsPausedWhileNobodyIsThere)
{
	std::optional<TestGamepad> gamepad(std::in_place);
	Read();
	KPADSetAiming(true);
	PushClick(SDL_BUTTON_LEFT, true);
	EXPECT_EQ(ReadChanges(1), "+400 ");
	TellOfWindow(SDL_WINDOWEVENT_FOCUS_LOST); // and the button goes up over another window
	EXPECT_EQ(ReadChanges(1), "+100 ");
	KPADSetAiming(false);
	// No event has released the mouse button, but losing the focus must not leave it stuck: -400
	// comes by itself, after the pause button's own release.
	EXPECT_EQ(ReadChanges(3), "-100 -400 -0 ");

	KPADSetAiming(true); // a film has ended, say
	EXPECT_EQ(ReadChanges(1), "+100 ");
	KPADSetAiming(false);
	TellOfWindow(SDL_WINDOWEVENT_FOCUS_GAINED);
	Read();
	KPADSetAiming(true);
	EXPECT_EQ(ReadChanges(1), "-0 ");

	gamepad.reset();
	EXPECT_EQ(ReadChanges(1), "+100 ");
	KPADSetAiming(false);
	Read();
	PushKey(SDL_SCANCODE_RETURN, true); // he goes on with the keys
	PushKey(SDL_SCANCODE_RETURN, false);
	// Using the keys shows that somebody is there, so aiming again brings no second +100 although
	// the gamepad is still gone.
	EXPECT_EQ(ReadChanges(2), "+800 -800 ");
	KPADSetAiming(true);
	EXPECT_EQ(ReadChanges(1), "-0 ");

	gamepad.emplace();
	const TestGamepad second, spare;
	EXPECT_EQ(ReadChanges(1), "-0 ");
	gamepad.reset();
	EXPECT_EQ(ReadChanges(1), "+100 ") << "nobody has taken up the spare one yet";
}

TEST_F(Remote, TheSecondGamepadKeepsItsPlayerAndLetsGoWhenItIsPulledOut)
{
	std::optional<TestGamepad> firstPad(std::in_place), secondPad(std::in_place);
	Read();
	firstPad.reset();
	Read();
	KPADStatus sample;
	int32_t status;
	const auto readSecond = [&]
	{
		// The first channel is read before the second, and must go on giving samples without its
		// gamepad.
		Read();
		ConsoleClock::Advance(50);
		return KPADReadEx(1, &sample, 1, &status);
	};
	secondPad->Push(SDL_CONTROLLER_AXIS_LEFTX, 32767);
	secondPad->Push(SDL_CONTROLLER_AXIS_TRIGGERRIGHT, 32767);
	ASSERT_EQ(readSecond(), 1u);
	EXPECT_EQ(sample.pressed, KPADB);
	EXPECT_EQ(sample.x, 0) << "he has nothing to aim yet";
	KPADSetSecondAiming(true);
	readSecond();
	// 50 ms at full deflection move the pointer by 0.1, which is 2 a second.
	EXPECT_FLOAT_EQ(sample.x, 0.1f);

	secondPad.reset();
	// One more sample comes after the gamepad is gone, to release the held trigger. Only then does
	// the channel give no samples and the status -2.
	ASSERT_EQ(readSecond(), 1u);
	EXPECT_EQ(sample.released, KPADB);
	EXPECT_EQ(readSecond(), 0u);
	EXPECT_EQ(status, -2);
}

} // namespace
