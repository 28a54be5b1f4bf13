#include "platform/wii/KRMoviePlayer.h"

#include "engine/render/tests/RenderAssets.h"
#include "platform/console/ai.h"
#include "platform/console/console.h"
#include "platform/wii/VeltraneEngine.h"
#include "tests/Damage.h"

#include <algorithm>
#include <cstdlib>
#include <gtest/gtest.h>
#include <string>
#include <utility>
#include <vector>

namespace
{
constexpr uint32_t REFRESH = AI_RATE / 60; // pairs

GXColor GetColour(int frame)
{
	return {uint8_t(40 + 20 * frame), uint8_t(220 - 20 * frame), 90, 255};
}

// Every picture has a colour of its own, and the sound is steady and loud.
THPMovie MakeMovie(int pictures, uint32_t soundRate)
{
	THPMovie movie;
	movie.width = movie.height = 16;
	movie.frameRate = 30;
	for (int i = 0; i < pictures; ++i)
	{
		std::vector<uint8_t> pixels;
		for (int texel = 0; texel < 16 * 16; ++texel)
			pixels.insert(pixels.end(), {GetColour(i).r, GetColour(i).g, GetColour(i).b});
		movie.pictures.push_back(THPVideoEncode(pixels, 16, 16, 95));
	}
	movie.soundRate = soundRate;
	if (soundRate)
		movie.tracks.emplace_back(2 * size_t(pictures) * soundRate / 30, int16_t{16000});
	return movie;
}

std::string ToText(const std::vector<uint8_t> &bytes)
{
	return {bytes.begin(), bytes.end()};
}

// A screen, a loudspeaker, and a clock wound by hand.
class Cinema : public testing::Test
{
protected:
	Cinema()
	{
		AIInit(false);
		m_Assets.Put("thp", "film", "");
		m_Assets.Start();
		m_Device.InitializeRenderer();
	}

	uint32_t Load(const std::string &file)
	{
		m_Player.DisposeOfMediaObjects();
		m_Assets.Overwrite("thp", "film", file);
		return m_Player.LoadMovie("thp/film", true);
	}

	// So many refreshes at once, as when the game is held up. Returns which picture shows, '-' for none.
	char Refresh(int late = 1)
	{
		for (; late > 0; --late)
		{
			int16_t pairs[2 * REFRESH];
			AIMix(pairs, REFRESH);
			m_nHeard += std::count_if(pairs, pairs + 2 * REFRESH, [](int16_t sample) { return sample > 100; }) / 2;
			m_nLoudness = pairs[0];
			m_nTime += 50; // thirds of a millisecond
			ConsoleClock::Advance(m_nTime / 3 - (m_nTime - 50) / 3);
		}
		m_Player.Refresh();
		m_Device.THPGXRestore();
		gKRRenderer->Clear(true, true);
		m_Player.Render();
		for (char frame = 0; frame < 9; ++frame)
			if (IsNear(GXPeekPixel(320, 228), GetColour(frame)))
				return char('0' + frame);
		return '-';
	}
	// Returns what showed after each of them.
	std::string Run(int refreshes)
	{
		std::string seen;
		while (refreshes-- > 0 && !m_Player.HasEnded())
			seen += Refresh();
		return seen;
	}

	float TakeHeard() // seconds of sound since the last call
	{
		return static_cast<float>(std::exchange(m_nHeard, 0)) / AI_RATE;
	}

	static bool IsNear(const GXColor &seen, const GXColor &expected)
	{
		return std::abs(seen.r - expected.r) < 8 && std::abs(seen.g - expected.g) < 8 &&
		       std::abs(seen.b - expected.b) < 8;
	}

	RenderAssets m_Assets;
	VeltraneEngine m_Device;
	KRMoviePlayer m_Player;
	int64_t m_nTime = 0;
	int64_t m_nHeard = 0; // pairs
	int m_nLoudness = 0;
};
} // namespace

TEST_F(Cinema, ShowsAllPicturesAndPlaysAllSound)
{
	for (const uint32_t soundRate : {0u, 32000u, 48000u})
	{
		ASSERT_EQ(Load(ToText(THPWrite(MakeMovie(6, soundRate)))), 1u);
		EXPECT_EQ(Run(3), "---") << "it waits for its start";
		EXPECT_EQ(m_Player.Play(), 1u);
		EXPECT_EQ(Run(100), "011223344555") << soundRate;
		EXPECT_TRUE(m_Player.HasEnded());
		Refresh(20);
		EXPECT_NEAR(TakeHeard(), soundRate ? 0.2f : 0, 0.005f);

		m_Player.Stop();
		EXPECT_EQ(m_Player.Play(), 1u);
		EXPECT_EQ(Run(100), "011223344555") << "once more";
		EXPECT_EQ(m_Player.Play(), 0u);
		TakeHeard();
	}
}

TEST_F(Cinema, LoopsWithoutAGap)
{
	ASSERT_EQ(Load(ToText(THPWrite(MakeMovie(3, 32000)))), 1u);
	m_Player.Play();
	m_Player.SetLooping(true);
	EXPECT_EQ(Run(14), "01122001122001");
	m_Player.SetLooping(false);
	EXPECT_EQ(Run(100), "1222") << "this round is played to its end";
	Refresh(20);
	EXPECT_NEAR(TakeHeard(), 0.3f, 0.005f);
}

TEST_F(Cinema, PauseHoldsPictureAndSound)
{
	ASSERT_EQ(Load(ToText(THPWrite(MakeMovie(6, 48000)))), 1u);
	m_Player.Play();
	EXPECT_EQ(Run(4), "0112");
	m_Player.Pause(true);
	EXPECT_EQ(Run(20), std::string(20, '2'));
	m_Player.Pause(false);
	EXPECT_EQ(Run(100), "23344555");
	Refresh(20);
	EXPECT_NEAR(TakeHeard(), 0.2f, 0.005f);
}

TEST_F(Cinema, LatePicturesAreLeftOutButNeverTheLast)
{
	ASSERT_EQ(Load(ToText(THPWrite(MakeMovie(9, 48000)))), 1u);
	m_Player.Play();
	EXPECT_EQ(Run(2), "01");
	EXPECT_EQ(Refresh(8), '5');
	EXPECT_EQ(Run(2), "56");
	EXPECT_EQ(Refresh(50), '8');
	EXPECT_FALSE(m_Player.HasEnded());
	Refresh();
	EXPECT_TRUE(m_Player.HasEnded());
}

TEST_F(Cinema, FadesItsSound)
{
	ASSERT_EQ(Load(ToText(THPWrite(MakeMovie(9, 48000)))), 1u);
	m_Player.Play();
	Refresh(6);
	EXPECT_NEAR(m_nLoudness, 16000, 100);
	m_Player.SetVolume(0.5f, 100);
	Refresh(4);
	EXPECT_NEAR(m_nLoudness, 16000 * 0.75 * 0.75, 800);
	Refresh(6);
	EXPECT_NEAR(m_nLoudness, 16000 * 0.5 * 0.5, 100);

	m_Player.DisposeOfMediaObjects(); // skipped
	int16_t pairs[2 * REFRESH];
	AIMix(pairs, REFRESH);
	for (uint32_t i = 2; i < 2 * REFRESH; ++i)
		ASSERT_LT(pairs[i - 2] - pairs[i], 1000) << "it ends with a click";
}

// What is whole is shown.
TEST_F(Cinema, DamageEndsAMovieOrIsLeftOut)
{
	const THPMovie movie = MakeMovie(4, 32000);
	THPMovie oneDamaged = movie;
	oneDamaged.pictures[2].resize(oneDamaged.pictures[2].size() / 2);
	const std::string good = ToText(THPWrite(movie));
	const struct
	{
		const char *name;
		std::string file;
		uint32_t loads;
		const char *seen;
	} cases[] = {{"empty", "", 0, ""},
	             {"no movie", "RIFF" + good.substr(4), 0, ""},
	             {"cut in the header", good.substr(0, 90), 0, ""},
	             {"cut in the last frame", good.substr(0, good.size() - 10), 1, "011222"},
	             {"one picture damaged", ToText(THPWrite(oneDamaged)), 1, "01111333"}};
	for (const auto &test : cases)
	{
		EXPECT_EQ(Load(test.file), test.loads) << test.name;
		m_Player.Play();
		EXPECT_EQ(Run(100), test.seen) << test.name;
		EXPECT_TRUE(m_Player.HasEnded()) << test.name;
	}

	ExpectSurvivesDamage(good,
	                     [&](const std::string &bytes)
	                     {
		                     THPMovie damaged;
		                     const std::string fault = THPRead({bytes.begin(), bytes.end()}, damaged);
		                     EXPECT_TRUE(bytes.size() >= good.size() || !fault.empty()) << "a cut movie seemed whole";
		                     for (const std::vector<uint8_t> &picture : damaged.pictures)
			                     THPVideoDecode(picture, damaged.width, damaged.height);
	                     });
}
