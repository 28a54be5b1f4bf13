/*
 * Checks how an ambient sound fades with distance, how many are heard at once and when one that
 * does not loop is over. The fade is asked of an AmbientSound alone; the rest goes through
 * gAudioManager, with a Studio mixing the output so that each hum is recognised by its pitch.
 */
#include "engine/audio/AmbientSound.h"

#include "engine/audio/tests/Studio.h"

#include <gtest/gtest.h>

TEST(AmbientSound, FadesBetweenItsRanges)
{
	AmbientSound sound;
	sound.Initialize(-1, true);
	for (const auto &[distance, volume] : {std::pair{499.0f, 1.0f}, {1000.0f, 0.625f}, {1500.0f, 0.0f}})
	{
		sound.SetListenerPosition({0, distance, 0});
		EXPECT_FLOAT_EQ(sound.GetCurrentVolume(), volume);
	}
}

TEST(AmbientSound, OnlyTheFiveLoudestAreHeard)
{
	const auto pitch = [](int32_t i) { return 300.0f * static_cast<float>(i + 1); };
	std::vector<Studio::Sound> sounds;
	for (int32_t i = 0; i < 7; ++i)
		sounds.push_back({.name = "hum" + std::to_string(i), .seconds = 0.3f, .pitch = pitch(i), .loops = true});
	Studio studio(sounds);
	for (const Studio::Sound &sound : sounds)
	{
		const int32_t index = gAudioManager->PlayAmbientSound(sound.name.c_str(), true);
		// The first lies 1200 away and is the quietest, so it loses to those at the origin, and of
		// those six equals the last loses. From 1600 the first is 400 away and the others are out
		// of earshot.
		gAudioManager->SetAmbientSoundPosition(index, {index == 0 ? 1200.0f : 0, 0, 0});
	}
	const auto listen = [&]
	{
		studio.Run(0.5f);
		std::string heard;
		for (int32_t i = 0; i < 7; ++i)
			heard += studio.Left(pitch(i)) > 0.1f ? '#' : '-';
		return heard;
	};
	EXPECT_EQ(listen(), "-#####-");
	gAudioManager->SetListenerPosition(1600, 0, 0);
	EXPECT_EQ(listen(), "#------");
	gAudioManager->StopAmbientSound(256);
	gAudioManager->StopAllSounds(false);
	EXPECT_EQ(listen(), "-------");
}

TEST(AmbientSound, OneThatDoesNotLoopPlaysOnce)
{
	Studio studio({{.name = "gust", .seconds = 0.3f}});
	const int32_t once = gAudioManager->PlayAmbientSound("gust", false);
	const int32_t again = gAudioManager->PlayAmbientSound("gust", true);
	studio.Run(0.1f);
	EXPECT_TRUE(gAudioManager->IsAmbientSoundPlaying(once));
	studio.Run(1);
	EXPECT_FALSE(gAudioManager->IsAmbientSoundPlaying(once));
	EXPECT_TRUE(gAudioManager->IsAmbientSoundPlaying(again));
}
