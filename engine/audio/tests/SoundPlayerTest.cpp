#include "engine/audio/SoundPlayer.h"

#include "engine/audio/SoundSystem.h"
#include "engine/audio/tests/Studio.h"

#include <cmath>
#include <gtest/gtest.h>

namespace
{
SoundPlayer *Borrow(const char *name, bool is3D)
{
	return gAudioManager->GetSoundPlayer(gAudioManager->GetSoundID(name), is3D, false, SOUND_REMOTE_NONE);
}
} // namespace

// A listener who looks along +Y; 400 units of full loudness, silence from 16000 on.
TEST(SoundPlayer, MovesAndFadesAsItPasses)
{
	Studio studio({{.name = "tone", .loops = true}});
	const KRVECTOR3 front{0, 1, 0}, top{0, 0, 1};
	gAudioManager->SetListenerOrientation(&front, &top);
	SoundPlayer *player = Borrow("tone", true);
	player->SetPosition(-400, 0, 0);
	ASSERT_TRUE(player->Play(false));

	const auto hear = [&](float x, float y)
	{
		player->SetPosition(x, y, 0);
		studio.Run(0.5f); // long enough for the pitch to settle after the jump
		return std::hypot(studio.Left(), studio.Right());
	};
	EXPECT_NEAR(hear(-400, 0), 1, 0.01f);
	EXPECT_GT(studio.Left(), 4 * studio.Right());
	EXPECT_NEAR(hear(0, 400), 1, 0.01f);
	EXPECT_NEAR(studio.Left(), studio.Right(), 0.01f);
	EXPECT_NEAR(hear(400, 0), 1, 0.01f);
	EXPECT_GT(studio.Right(), 4 * studio.Left());

	const float near = hear(800, 0);
	EXPECT_NEAR(near, 0.5f, 0.01f); // half for each doubling
	EXPECT_NEAR(hear(1600, 0), near / 2, 0.01f);
	EXPECT_NEAR(hear(3200, 0), near / 4, 0.01f);
	EXPECT_EQ(hear(16000, 0), 0);
}
