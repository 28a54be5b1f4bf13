#include "platform/console/kpad.h"
#include "platform/console/console.h"
#include "platform/console/vi.h"

#include <SDL.h>

#include <gtest/gtest.h>
#include <string>

namespace
{

class Remote : public testing::Test
{
protected:
	Remote()
	{
		VIInit();
		ConsoleReadInput();
		KPADReset();
	}
	~Remote() override { KPADReset(); }

	static void Key(SDL_Scancode key, bool down)
	{
		SDL_Event event = {};
		event.type = down ? SDL_KEYDOWN : SDL_KEYUP;
		event.key.keysym.scancode = key;
		event.key.keysym.sym = SDL_GetKeyFromScancode(key);
		SDL_PushEvent(&event);
	}

	static void Click(uint8_t button, bool down)
	{
		SDL_Event event = {};
		event.type = down ? SDL_MOUSEBUTTONDOWN : SDL_MOUSEBUTTONUP;
		event.button.button = button;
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
			std::snprintf(text, sizeof text, "%s%x ", sample.pressed ? "+" : "-", sample.pressed | sample.released);
			changes += text;
		}
		return changes;
	}
};

TEST_F(Remote, NothingIsLostWhenManyButtonsChangeAtOnce)
{
	Click(SDL_BUTTON_LEFT, true);
	Key(SDL_SCANCODE_LSHIFT, true);
	Click(SDL_BUTTON_LEFT, false);
	Key(SDL_SCANCODE_Q, true);
	Key(SDL_SCANCODE_Q, false);
	EXPECT_EQ(ReadChanges(6), "+800 +4000 +1000 -800 -1000 -0 ");
	Key(SDL_SCANCODE_LSHIFT, false);
	EXPECT_EQ(ReadChanges(2), "-4000 -0 ");
}

TEST_F(Remote, AClickThatEndsAMenuIsNoShot)
{
	Click(SDL_BUTTON_LEFT, true);
	EXPECT_EQ(Read().pressed, KPADA);
	KPADSetAiming(true);
	EXPECT_EQ(ReadChanges(1), "-0 ");
	Click(SDL_BUTTON_LEFT, false);
	EXPECT_EQ(Read().released, KPADA);
	Click(SDL_BUTTON_LEFT, true);
	EXPECT_EQ(Read().pressed, KPADB);
	Click(SDL_BUTTON_LEFT, false);
	EXPECT_EQ(Read().released, KPADB);
}

TEST_F(Remote, KeysAreTheStickAndItsShaking)
{
	Key(SDL_SCANCODE_W, true);
	Key(SDL_SCANCODE_A, true);
	Key(SDL_SCANCODE_R, true);
	const KPADStatus held = Read();
	EXPECT_EQ(held.stickY, 1);
	EXPECT_EQ(held.stickX, -1);
	EXPECT_EQ(held.stickAccelerationSpeed, 1);
	for (const SDL_Scancode key : {SDL_SCANCODE_W, SDL_SCANCODE_A, SDL_SCANCODE_R})
		Key(key, false);
	const KPADStatus free = Read();
	EXPECT_EQ(free.stickX, 0);
	EXPECT_EQ(free.stickAccelerationSpeed, 0);
}

} // namespace
