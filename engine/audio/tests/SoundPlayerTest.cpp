/*
 * Listens to single sound players and to the system that lends them: place and motion in space,
 * volumes, clicks, echo, pauses, and what happens when no player is free. A test typically borrows
 * a player, sets it up and plays it, lets Studio mix a stretch of output and measures pitches in
 * it. A borrowed player stays out until it is released or, when played with true, until its sound
 * ends, so the count of free ones out of 48 tells who still holds what.
 */
#include "engine/audio/SoundPlayer.h"

#include "engine/audio/SoundSystem.h"
#include "engine/audio/tests/Studio.h"
#include "engine/settings/KRPreferences.h"
#include "platform/console/ai.h"
#include "platform/wii/ErrorScreens.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>

namespace
{
SoundPlayer *Borrow(const char *name, bool is3D = false)
{
	return gAudioManager->GetSoundPlayer(gAudioManager->GetSoundID(name), is3D, false, SOUND_REMOTE_NONE);
}

// A sound that goes on for ever, and a listener at the origin who looks along +Y.
class SoundInSpace : public testing::Test
{
protected:
	explicit SoundInSpace(float pitch = 500) : studio({{.name = "tone", .pitch = pitch, .loops = true}})
	{
		const KRVECTOR3 front{0, 1, 0}, top{0, 0, 1};
		gAudioManager->SetListenerOrientation(front, top);
		player = Borrow("tone", true);
		player->Play(false);
	}

	float Hear(float x, float y, float pitch = 500)
	{
		player->SetPosition(x, y, 0);
		studio.Run(0.5f); // until nothing is left of the jump
		// The two ears are added by their squares, so that a sound at the same distance gives the
		// same number from the left, the right and the front.
		return std::hypot(studio.Left(pitch), studio.Right(pitch));
	}

	void Approach() // with a tenth of the speed of sound
	{
		for (int i = 0; i < 100; ++i)
		{
			player->SetPosition(0, 2000 - 13.72f * static_cast<float>(i), 0);
			studio.Run(0.01f);
		}
		// Run forgets what it mixed before, and Measure wants a full fiftieth of a second.
		studio.Run(0.02f);
	}

	Studio studio;
	SoundPlayer *player;
};

class HighSoundInSpace : public SoundInSpace
{
protected:
	HighSoundInSpace() : SoundInSpace(5000) {}
};
} // namespace

TEST_F(SoundInSpace, MovesFromEarToEarAndFades)
{
	EXPECT_NEAR(Hear(-400, 0), 1, 0.01f);
	EXPECT_GT(studio.Left(), 4 * studio.Right());
	EXPECT_NEAR(Hear(0, 400), 1, 0.01f);
	EXPECT_NEAR(studio.Left(), studio.Right(), 0.01f);
	EXPECT_NEAR(Hear(400, 0), 1, 0.01f);
	EXPECT_GT(studio.Right(), 4 * studio.Left());

	// Its ranges are 400 and 16000
	for (float distance = 400, loudness = 1; distance < 12000; distance *= 2, loudness /= 2)
		EXPECT_NEAR(Hear(distance, 0), loudness, 0.01f) << distance;
	// By the rule of the loop 400 / 16000 = 0.025 would be left; at the far range it is cut to
	// nothing.
	EXPECT_EQ(Hear(16000, 0), 0);
}

TEST_F(HighSoundInSpace, IsDullerBehind)
{
	EXPECT_GT(Hear(0, 400, 5000), 2 * Hear(0, -400, 5000));
}

TEST_F(SoundInSpace, IsHigherWhileItComes)
{
	Approach();
	// At a tenth of the speed of sound 500 becomes 500 / 0.9, about 556. Measure separates pitches
	// that 50 divides, and 550 is the nearest of them.
	EXPECT_GT(studio.Left(550), 3 * studio.Left(500));
	Hear(0, 600);
	EXPECT_GT(studio.Left(500), 3 * studio.Left(550));
}

TEST_F(SoundInSpace, DoesNotInheritTheSpeedOfTheLastOne)
{
	Approach();
	gAudioManager->ReleaseSoundPlayer(player);
	// The test means something only if the same player comes back. Its place is set before it
	// plays again, and the short run that follows leaves little time for an inherited speed to die
	// away unnoticed.
	ASSERT_EQ(Borrow("tone", true), player);
	player->SetPosition(0, 600, 0);
	player->Play(false);
	studio.Run(0.05f);
	EXPECT_GT(studio.Left(500), 3 * studio.Left(550));
}

TEST(SoundPlayer, FollowsEveryVolume)
{
	constexpr int EFFECT = 0, VOICE = 1, OFFICER = 4;
	struct
	{
		const char *name;
		float volume, user;
		// For effects and voices the loss is 40 * (1 - volume) squared: 0.5 gives 10, 0.9 gives
		// 0.4, and 0 gives 40, which is quiet but not silent. The officer's voice falls more
		// slowly, by 4.9 at 0.4 instead of 14.4.
		float decibels;
	} const cases[] = {{"effect", 1, 1, 0},         {"effect", 0.5f, 1, -10}, {"effect", 0.9f, 1, -0.4f},
	                   {"effect", 0, 1, -40},       {"effect", 1, 0.5f, -10}, {"voice", 1, 0.5f, -10},
	                   {"officer", 1, 0.4f, -4.9f}, {"soft", 1, 1, -7.5f}};
	Studio studio({{.name = "effect", .loops = true, .type = EFFECT},
	               {.name = "voice", .loops = true, .type = VOICE},
	               {.name = "officer", .loops = true, .type = OFFICER},
	               {.name = "soft", .loops = true, .volumeOffset = -1000}});
	for (const auto &c : cases)
	{
		SoundPlayer *player = Borrow(c.name);
		player->SetVolumeFloat(c.volume);
		player->Play(false);
		// All three are set alike; the type of the sound decides which of them counts.
		gAudioManager->SetGlobalSoundVolume(c.user);
		gAudioManager->SetGlobalVoiceVolume(c.user);
		gAudioManager->SetGlobalCOVoiceVolume(c.user);
		studio.Run(0.1f);
		EXPECT_NEAR(20 * std::log10(studio.Left()), c.decibels, 0.1f) << c.name << " " << c.volume << " " << c.user;
		gAudioManager->ReleaseSoundPlayer(player);
		studio.Run(0.1f);
	}
}

TEST(SoundPlayer, NeverClicks)
{
	// 0.9 seconds are whole waves: the tone can go on where it began.
	Studio studio({{.name = "tone", .seconds = 0.9f, .loops = true}});
	const auto listen = [&](const char *what)
	{
		studio.Run(0.1f);
		EXPECT_LT(studio.GetWorstClick(), 0.03f) << what;
	};
	SoundPlayer *player = Borrow("tone");
	player->Play(false);
	listen("start");
	player->Pause(true);
	listen("pause");
	EXPECT_EQ(studio.Left(), 0);
	player->Pause(false);
	listen("end of the pause");
	// One second in all, so a join between two rounds of 0.9 seconds falls into it.
	for (int i = 0; i < 10; ++i)
		listen("loop");
	player->SetVolumeFloat(0.1f);
	listen("volume");
	player->Play(false);
	gAudioManager->ReleaseSoundPlayer(player);
	listen("release");
	EXPECT_EQ(studio.Left(), 0);
}

TEST(SoundPlayer, NothingClipsWhenAllPlay)
{
	Studio studio({{.name = "tone", .loops = true}}); // eight of them are as loud as a sample can be
	for (uint32_t i = 0; i < gSoundSystem->CountTotalSoundPlayers(); ++i)
	{
		SoundPlayer *player = Borrow("tone");
		player->SetVolumeFloat(1);
		player->Play(false);
	}
	studio.Run(0.3f);
	// 48 tones of 4096 add up to 196608, six times what a sample can hold. The mix has to be
	// turned down to just below the limit and not cut off, which the click test then confirms.
	EXPECT_GT(studio.Left(), 7);
	EXPECT_LT(*std::max_element(studio.m_Left.begin(), studio.m_Left.end()), 32767);
	studio.Run(0.1f);
	EXPECT_LT(studio.GetWorstClick(), 0.02f); // still a pure tone
}

TEST(SoundPlayer, GoesBackWhenItsSoundEnds)
{
	Studio studio({{.name = "short", .seconds = 0.25f}});
	SoundPlayer *mine = Borrow("short");
	mine->Play(false);
	gAudioManager->PlaySound("SHORT");
	studio.Run(0.24f);
	EXPECT_TRUE(mine->IsPlaying());
	// Two are out: mine and the one that PlaySound borrowed for itself.
	EXPECT_EQ(gSoundSystem->CountFreeSoundPlayers(), 46u);
	studio.Run(0.02f);
	EXPECT_FALSE(mine->IsPlaying());
	EXPECT_EQ(gSoundSystem->CountFreeSoundPlayers(), 47u); // the manager's own is back
	EXPECT_EQ(mine->Play(false), 1u);                      // mine can say it again
	EXPECT_EQ(mine->Play(false), 0u);
	// A paused sound still counts as playing, even after twice its length.
	mine->Pause(true);
	studio.Run(0.5f);
	EXPECT_TRUE(mine->IsPlaying());
}

TEST(SoundPlayer, LeavesAnEchoWhereThereIsReverb)
{
	Studio studio({{.name = "shot", .seconds = 0.05f}});
	studio.Command("audio.environment(1, 0.9)");
	SoundPlayer *player = Borrow("shot");
	player->SetReverb(gAudioManager->GetReverb());
	player->Play(true);
	studio.Run(0.08f);
	// The shot is over at 0.05. The last fiftieth before 0.08 lies between it and its echo, the
	// one before 0.12 within the echo.
	EXPECT_LT(studio.Left(), 0.01f);
	studio.Run(0.04f);
	EXPECT_GT(studio.Left(), 0.1f);
	studio.Run(0.1f);
	EXPECT_EQ(gSoundSystem->CountFreeSoundPlayers(), 48u);
}

TEST(SoundPlayer, IsQuietOnTheRemotesSpeaker)
{
	Studio studio({{.name = "tone", .loops = true}});
	const auto listen = [&](int32_t wanted)
	{
		gPreferences.SetPref(PREF_SOUND, PREF_SOUND_REMOTE_SPEAKER, wanted);
		SoundPlayer *player = gAudioManager->GetSoundPlayer(0, true, false, SOUND_REMOTE_FIRST);
		player->SetPosition(9000, 0, 0); // the player holds it in his hand
		player->Play(false);
		studio.Run(0.1f);
		const float heard = studio.Left();
		gAudioManager->ReleaseSoundPlayer(player);
		return heard;
	};
	// At 9000 the usual rule would leave 400 / 9000 = 0.04; a quarter shows that the distance does
	// not count here.
	EXPECT_NEAR(listen(1), 0.25f, 0.01f);
	EXPECT_LT(listen(0), 0.1f);
	gAudioManager->SetGlobalSoundVolume(0);
	EXPECT_LT(listen(1), 0.01f);
}

TEST(SoundPlayer, WithoutANearRangeIsHeardAllTheSame)
{
	Studio studio({{.name = "tone", .loops = true, .nearRange = 0}});
	SoundPlayer *player = gAudioManager->GetSoundPlayer(0, true, false, SOUND_REMOTE_NONE);
	// Dividing the near range by the distance, as for other sounds, would give 0 / 80 and thus
	// silence.
	player->SetPosition(80, 0, 0);
	player->Play(true);
	studio.Run(0.1f);
	EXPECT_GT(studio.Left() + studio.Right(), 0.3f);
}

// An error screen comes from inside a read, which may be that of the music itself or of a line on the radio.
TEST(SoundSystem, AnErrorScreenMutesAtOnceAndReleasesAtTheNextUpdate)
{
	Studio studio({{.name = "tone", .loops = true}, {.name = "march"}});
	studio.PutMusic("march", 5, 800);
	studio.Restart();
	studio.Command("audio.music(march)");
	studio.Run(0.1f);
	ASSERT_GT(studio.Left(800), 0.1f);

	DiskErrorDisableSound(true);
	std::vector<int16_t> mixed(2000, 1);
	AIMix(mixed.data(), 1000);
	EXPECT_EQ(mixed, std::vector<int16_t>(2000, 0));
	// The id 1 is the march. Its buffers must stay while a read may still be filling them; the
	// Update within the next Run lets them go.
	EXPECT_EQ(gSoundSystem->GetCurrentMusicID(), 1) << "its file is still being read";

	studio.Run(0.05f);
	EXPECT_EQ(gSoundSystem->GetCurrentMusicID(), -1);
	studio.Command("audio.sound(tone)");
	studio.Run(0.1f);
	EXPECT_GT(studio.Left(), 0.1f);
}

// The first that nobody holds gives way, unless it is protected.
TEST(SoundSystem, GivesAwayTheRightPlayerWhenAllAreLentOut)
{
	Studio studio({{.name = "tone", .loops = true}, {.name = "new"}});
	std::vector<SoundPlayer *> players;
	for (int i = 0; i < 48; ++i)
	{
		players.push_back(Borrow("tone"));
		// Played with true, these three go back by themselves and nobody holds them; the other 45
		// belong to their borrower.
		players.back()->Play(i == 20 || i == 30 || i == 40);
	}
	players[20]->SetProtected(true);
	const int32_t id = gAudioManager->GetSoundID("new");
	EXPECT_EQ(Borrow("new"), players[30]);
	EXPECT_EQ(players[30]->GetSoundID(), id);
	// Player 30 is held by its new borrower now, so 40 is next, and after that the protected 20 is
	// the last that nobody holds.
	EXPECT_EQ(Borrow("new"), players[40]);
	EXPECT_EQ(Borrow("new"), nullptr);
	gAudioManager->PlaySound(id); // nothing happens
}

// A pause halts what plays; what is said meanwhile is heard, and what somebody else has halted stays so.
TEST(SoundSystem, PauseSoundHaltsOnlyWhatPlays)
{
	Studio studio({{.name = "battle", .loops = true},
	               {.name = "waiting", .pitch = 800, .loops = true},
	               {.name = "click", .pitch = 1100}});
	Borrow("battle")->Play(false);
	Borrow("waiting")->Pause(true);
	gAudioManager->Pause(true);
	gAudioManager->PlaySound("click");
	studio.Run(0.1f);
	EXPECT_LT(studio.Left(500), 0.01f);
	EXPECT_GT(studio.Left(1100), 0.1f);
	gAudioManager->Pause(false);
	studio.Run(0.1f);
	EXPECT_GT(studio.Left(500), 0.1f);
	EXPECT_LT(studio.Left(800), 0.01f);
}
