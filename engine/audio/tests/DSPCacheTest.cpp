#include "engine/audio/DSPCache.h"

#include "engine/audio/DSPSound.h"
#include "engine/audio/tests/Studio.h"
#include "tests/Damage.h"

#include <gtest/gtest.h>

// Two frames of packed samples. Each half byte is scaled by the frame's first byte and added to what the coefficients
// make of the last two samples.
TEST(DSPDecoder, UnpacksSamples)
{
	std::vector<uint8_t> sound(DSP_HEADER_SIZE);
	sound[3] = 16;        // samples
	sound[10] = 100;      // rate 25600
	sound[28 + 4] = 8;    // the second pair of coefficients: the last sample once (2048 is 1) ...
	sound[28 + 6] = 0xFC; // ... less half of the one before it
	sound[65] = 100;      // the sample before the first
	const uint8_t frames[] = {0x01, 0x12, 0xF0, 0, 0, 0, 0, 0x08, 0x10, 0x40};
	sound.insert(sound.end(), std::begin(frames), std::end(frames));

	DSPDecoder decoder;
	ASSERT_EQ(decoder.Open(sound.data(), sound.size()), "");
	int16_t samples[16];
	ASSERT_EQ(decoder.Decode(frames, std::size(frames), samples), 16u);
	const std::vector<int16_t> expected = {2, 4, -2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, -16, -12, -4};
	EXPECT_EQ(std::vector<int16_t>(std::begin(samples), std::end(samples)), expected);
	EXPECT_NE(decoder.Open(sound.data(), sound.size() - 1), "");
}

TEST(DSPCache, SurvivesDamage)
{
	Studio studio({{.name = "tone", .seconds = 0.01f}, {.name = "loop", .seconds = 0.01f, .loops = true}});
	ExpectSurvivesDamage(ReadWholeFile(studio.m_Folders.m_Root / "disc/wwb/tones.wwb"),
	                     [&](const std::string &bytes)
	                     {
		                     studio.RestartWith("wwb", "tones", bytes);
		                     gAudioManager->PlaySound("tone");
		                     gAudioManager->PlaySound("loop");
		                     studio.Run(0.02f);
	                     });
}
