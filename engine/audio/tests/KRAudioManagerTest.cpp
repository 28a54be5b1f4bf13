/*
 * Exercises the audio manager from outside: music that fades, is set aside or fails to load, radio
 * lines spoken in turn, scripts, volumes, voice names and the dropping of unimportant sounds.
 * Sounds are started through gAudioManager or a script command, Studio runs clock and mixer
 * together, and most results are judged by the pitches in the latest stretch of output. The last
 * test does without Studio and goes through the table of the sample disc.
 */
#include "engine/audio/KRAudioManager.h"

#include "engine/audio/SoundInfo.h"
#include "engine/audio/SoundSystem.h"
#include "engine/audio/tests/Studio.h"
#include "engine/files/KRAssetManager.h"

#include <cmath>
#include <gtest/gtest.h>

namespace
{
// Every sound has a pitch of its own, by which the ears tell them apart.
constexpr float THEME = 200, FIGHT = 350, SQUELCH = 1500, STATIC = 1750, FIRST = 500, SECOND = 650, THIRD = 800,
                OFFICER = 950, GUN = 1100;

class AudioManager : public testing::Test
{
protected:
	AudioManager()
	    : studio({{.name = "mus_menu_trailer"},
	              {.name = "mus_fight"},
	              {.name = "fx_RadioSquelch1", .seconds = 0.1f, .pitch = SQUELCH},
	              {.name = "am_radio_static", .pitch = STATIC, .loops = true},
	              {.name = "tb1_first", .seconds = 0.3f, .pitch = FIRST, .type = 1},
	              {.name = "tb1_second", .seconds = 0.3f, .pitch = SECOND, .type = 1},
	              {.name = "pb1_third", .seconds = 0.3f, .pitch = THIRD, .type = 1},
	              {.name = "co_orders", .pitch = OFFICER, .type = 4},
	              {.name = "gun", .pitch = GUN, .loops = true}})
	{
		studio.PutMusic("mus_menu_trailer", 3, THEME);
		studio.PutMusic("mus_fight", 3, FIGHT);
		gAudioManager->MainStartup();
		gAudioManager->SetGlobalMusicVolume(1);
	}

	bool Hears(float pitch) const { return studio.Left(pitch) > 0.02f; }

	// What is said, one after the other: "squelch first squelch second".
	std::string Listen(float seconds)
	{
		// Hears looks at the end of each step of 0.05 seconds. A voice that goes on is written
		// once, and voices heard in the same step are written in the order of this list, so
		// overlapping ones would show up again and again.
		constexpr std::pair<const char *, float> VOICES[] = {
		    {"squelch", SQUELCH}, {"first", FIRST}, {"second", SECOND}, {"third", THIRD}, {"officer", OFFICER}};
		std::string heard;
		for (; seconds > 0; seconds -= 0.05f)
		{
			studio.Run(0.05f);
			for (const auto &[name, pitch] : VOICES)
				if (Hears(pitch) && !heard.ends_with(name))
					heard += (heard.empty() ? "" : " ") + std::string(name);
		}
		return heard;
	}

	SoundPlayer *Queue(const char *name, bool releaseWhenDone)
	{
		return gAudioManager->QueueRadioSound(static_cast<uint32_t>(gAudioManager->GetSoundID(name)), releaseWhenDone,
		                                      0.7f);
	}

	Studio studio;
};
} // namespace

TEST_F(AudioManager, FadesOneMusicIntoTheNext)
{
	ASSERT_TRUE(gAudioManager->PlayMusic("mus_menu_trailer", 0, 3, 1, 0));
	studio.Run(0.1f);
	EXPECT_NEAR(studio.Left(THEME), 1, 0.01f);
	EXPECT_NEAR(studio.Right(THEME), 1, 0.01f);
	EXPECT_FALSE(gAudioManager->PlayMusic("mus_fight", 1, 2, 1, 0)); // less important
	ASSERT_TRUE(gAudioManager->PlayMusic("mus_fight", 1, 3, 1, 0));
	// Half of the one-second fade gives a level of 0.5, and StreamBuffer turns that into (0.5 - 1)
	// * 600 = -300 tenths of a decibel.
	studio.Run(0.5f);
	// Half way each of them is 30 decibels down
	EXPECT_NEAR(20 * std::log10(studio.Left(THEME)), -30, 2);
	EXPECT_NEAR(20 * std::log10(studio.Left(FIGHT)), -30, 2);
	studio.Run(0.6f);
	EXPECT_NEAR(studio.Left(FIGHT), 1, 0.01f);
	// The lowest volume of a stream is 60 decibels down, a thousandth. Less than half of that
	// shows that the old music has stopped and is not merely turned down.
	EXPECT_LT(studio.Left(THEME), 0.0005f);
	EXPECT_TRUE(gAudioManager->IsMusicPlaying(gAudioManager->GetSoundID("mus_fight")));
	studio.Run(2);
	EXPECT_TRUE(gAudioManager->IsMusicPlaying(-1)); // it plays once
}

// Only the theme is on this disc, so it follows itself.
TEST_F(AudioManager, PlaysTheThemeInMenusAndStopsItForTheFight)
{
	gAudioManager->MenuEnableMusic(true);
	studio.Run(0.1f);
	EXPECT_TRUE(Hears(THEME));
	studio.Run(2.94f);
	EXPECT_TRUE(Hears(THEME)); // begins again as soon as it has ended
	studio.Command("audio.music(\"mus_fight\")");
	EXPECT_FALSE(gAudioManager->IsMenuMusicEnabled());
	studio.Run(2.1f);
	EXPECT_TRUE(Hears(FIGHT));
	EXPECT_FALSE(Hears(THEME));
}

TEST_F(AudioManager, SetsMusicAsideForThePause)
{
	studio.Command("audio.music(\"mus_fight\")");
	studio.Run(1);
	gSoundSystem->PauseMusic(true);
	gAudioManager->MenuEnableMusic(true);
	// Longer than what is left of the fight: had it run on unheard, it would be over before it is
	// taken up again.
	studio.Run(5);
	EXPECT_FALSE(Hears(FIGHT));
	EXPECT_TRUE(Hears(THEME));
	gAudioManager->MenuEnableMusic(false);
	gSoundSystem->PauseMusic(false);
	studio.Run(1.5f); // two of its three seconds were left
	EXPECT_TRUE(Hears(FIGHT));
	EXPECT_TRUE(gAudioManager->IsMusicPlaying(gAudioManager->GetSoundID("mus_fight")));
}

TEST_F(AudioManager, LacksOnlyTheMusicThatIsDamaged)
{
	// The left file is whole, so each try opens one channel before the other fails. Ten tries in a
	// row show that a failed start gives back what it took.
	studio.m_Folders.PutOnDisc("Music/mus_menu_trailer_R.dsp", "no sound");
	for (int i = 0; i < 10; ++i)
		EXPECT_FALSE(gAudioManager->PlayMusic("mus_menu_trailer", 0, 3, 1, 0));
	EXPECT_TRUE(gAudioManager->PlayMusic("mus_fight", 0, 3, 1, 0));
}

TEST_F(AudioManager, SpeaksOneRadioLineAfterTheOther)
{
	Queue("tb1_first", true);
	SoundPlayer *mine = Queue("tb1_second", false);
	SoundPlayer *dropped = Queue("tb1_second", false);
	Queue("pb1_third", true);
	gAudioManager->ReleaseSoundPlayer(dropped);
	gAudioManager->Pause(true);
	EXPECT_EQ(Listen(1), "");
	gAudioManager->Pause(false);
	EXPECT_EQ(Listen(2), "squelch first squelch second squelch third");
	EXPECT_FALSE(Hears(STATIC));
	// Of the 48 players one is still out: mine was queued without releaseWhenDone and keeps its
	// player after its line, while the dropped one was given back before its turn.
	EXPECT_EQ(gSoundSystem->CountFreeSoundPlayers(), 47u);
	EXPECT_FALSE(mine->IsPlaying());
}

TEST_F(AudioManager, LowersAllElseWhileTheOfficerSpeaks)
{
	studio.Command("audio.sound(\"gun\")");
	studio.Run(0.1f);
	const float before = studio.Left(GUN);
	studio.Command("audio.coradio(\"CO\", \"orders\")");
	EXPECT_EQ(Listen(1), "squelch officer");
	// Half of the way to half the volume, in one of two seconds
	EXPECT_NEAR(gAudioManager->GetVolumeScalar(), 0.75f, 0.02f);
	EXPECT_LT(studio.Left(GUN), before * 0.8f);
	studio.Run(3);
	EXPECT_NEAR(studio.Left(GUN), before, 0.001f);
	EXPECT_FALSE(Hears(STATIC));

	studio.Command("audio.coradio(\"CO\", \"orders\")");
	studio.Run(0.5f);
	// The id belongs to no sound, so there is no end of a line that could raise the volume again;
	// it has to come back all the same.
	gAudioManager->PlayCORadioSound(~0u, 0.5f, 0.5f); // a line that nobody has recorded
	studio.Run(3);
	EXPECT_NEAR(studio.Left(GUN), before, 0.001f);
}

TEST_F(AudioManager, RunsAScriptLikeAScene)
{
	studio.m_Folders.PutOnDisc("txt/scene.txt", "\r\naudio.radio(\"team_b1\", \"first\")\r\n"
	                                            "# a remark\n"
	                                            "audio.wait(1)\n"
	                                            "audio.play(\"third\")\n"
	                                            "audio.sound(\"tb1_second\")");
	// This replaces the manager that the fixture has started up, hence MainStartup once more.
	studio.Restart();
	gAudioManager->MainStartup();
	studio.Command("audio.script(\"scene\")");
	EXPECT_EQ(Listen(0.5f), "squelch first");
	EXPECT_EQ(Listen(0.9f), "");
	// Listen would write second before third if they sounded together, so this order means that
	// audio.play holds the script until its line is over.
	EXPECT_EQ(Listen(1), "third second");
}

TEST_F(AudioManager, TakesVolumesFromScripts)
{
	// Scripts speak in percent: 50 is 0.5. Zero, or no number at all, ends at the lowest volume,
	// 0.01.
	studio.Command("audio.mvolume(0)");
	EXPECT_FLOAT_EQ(gAudioManager->GetMusicVolume(), 0.01f);
	studio.Command("audio.svolume(50); audio.vvolume()");
	EXPECT_FLOAT_EQ(gAudioManager->GetSoundVolume(), 0.5f);
	EXPECT_FLOAT_EQ(gAudioManager->GetVoiceVolume(), 0.01f);
}

// Nobody speaks with the voice of the player.
TEST_F(AudioManager, NamesVoiceLines)
{
	struct
	{
		// The same id 21 becomes fb3 when the player is 1 and fb1 when the player is 3; id 0 gives
		// no prefix.
		CHARACTER_VOICE_ID player, id;
		const char *name;
	} const cases[] = {{1, 21, "fb3_go"}, {3, 21, "fb1_go"}, {4, 27, "fw2_go"}, {1, 0, "go"}, {2, 73, "co_go"}};
	char name[16];
	for (const auto &c : cases)
	{
		gPlayerVoiceID = c.player;
		EXPECT_EQ(gAudioManager->GetVoiceFileName(c.id, "go", sizeof(name), name), 1u);
		EXPECT_STREQ(name, c.name);
	}
	gPlayerVoiceID = 1;
	// The prefix "co_", twelve letters and the closing zero fill the 16 bytes exactly. One letter
	// more does not fit and gives 0.
	EXPECT_EQ(gAudioManager->GetVoiceFileName(73, "twelve_chars", sizeof(name), name), 1u);
	EXPECT_EQ(gAudioManager->GetVoiceFileName(73, "thirteen_char", sizeof(name), name), 0u);
	EXPECT_EQ(gAudioManager->GetCharacterVoiceID("TEAM_B1"), 6);
	EXPECT_EQ(gAudioManager->GetCharacterVoiceID("nobody"), 0);
}

TEST_F(AudioManager, DropsSoundsThatNobodyWouldMiss)
{
	struct
	{
		// Has to rise from case to case, since players are borrowed and none is returned. The
		// fewer of the 48 are left, the nearer a sound must be: with 18 taken 900 is near enough,
		// with 28 even 800 is too far, and with 37 not even 0 will do.
		int taken;
		float distance;
		bool plays;
	} const cases[] = {{18, 900, true},   {18, 1100, false}, {28, 500, true}, {28, 800, false},
	                   {28, 1500, false}, {36, 0, true},     {37, 0, false}};
	std::vector<SoundPlayer *> players;
	for (const auto &c : cases)
	{
		while (players.size() < static_cast<size_t>(c.taken))
			players.push_back(gAudioManager->GetSoundPlayer(0, false, true, SOUND_REMOTE_NONE));
		EXPECT_EQ(gAudioManager->ShouldPlayLowPrioritySound(c.distance, 0, 0, 1), c.plays)
		    << c.taken << " " << c.distance;
	}
}

TEST(SampleDisc, HasAllTheSoundsThatItNames)
{
	// The manager lives in the inner block so that it is gone before the assets it reads from are
	// released.
	KRAssetManager *assets = new KRAssetManager("AssetManager", "libs.txt");
	{
		KRAudioManager audio;
		audio.Initialize();
		ASSERT_NE(audio.GetSoundID("mn_fx_1click"), -1);
		for (const SoundInfo &sound : gSoundInfo)
		{
			if (sound.m_sName.starts_with("mus_"))
			{
				EXPECT_TRUE(audio.PlayMusic(static_cast<uint32_t>(sound.m_nIndex), 0, 3, 1, 0)) << sound.m_sName;
				continue;
			}
			SoundPlayer *player = audio.GetSoundPlayer(sound.m_nIndex, false, false, SOUND_REMOTE_NONE);
			EXPECT_TRUE(player->Play(false)) << sound.m_sName;
			audio.ReleaseSoundPlayer(player);
		}
	}
	assets->Release();
}
