#include "platform/console/kpad.h"
#include "platform/console/console.h"
#include "platform/console/tests/TestInput.h"
#include "platform/console/vi.h"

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
		ConsoleWriteText(false);
		ConsoleReadInput();
		KPADReset();
	}
	~Remote() override { KPADReset(); }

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
	PushClick(SDL_BUTTON_LEFT, true);
	PushKey(SDL_SCANCODE_LSHIFT, true);
	PushClick(SDL_BUTTON_LEFT, false);
	PushKey(SDL_SCANCODE_Q, true);
	PushKey(SDL_SCANCODE_Q, false);
	EXPECT_EQ(ReadChanges(6), "+800 +4000 +1000 -800 -1000 -0 ");
	PushKey(SDL_SCANCODE_LSHIFT, false);
	EXPECT_EQ(ReadChanges(2), "-4000 -0 ");
}

TEST_F(Remote, AClickThatEndsAMenuIsNoShot)
{
	PushClick(SDL_BUTTON_LEFT, true);
	EXPECT_EQ(Read().pressed, KPADA);
	KPADSetAiming(true);
	EXPECT_EQ(ReadChanges(1), "-0 ");
	PushClick(SDL_BUTTON_LEFT, false);
	EXPECT_EQ(Read().released, KPADA);
	PushClick(SDL_BUTTON_LEFT, true);
	EXPECT_EQ(Read().pressed, KPADB);
	PushClick(SDL_BUTTON_LEFT, false);
	EXPECT_EQ(Read().released, KPADB);
}

TEST_F(Remote, KeysAreTheStickAndItsShaking)
{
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
}

} // namespace
