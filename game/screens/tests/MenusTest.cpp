#include "tests/GameFixture.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/foundation/Complaint.h"
#include "engine/render/fonts/XFont.h"
#include "engine/settings/KRPreferences.h"
#include "engine/ui/CrawlerField.h"
#include "engine/ui/FieldManager.h"
#include "platform/console/ai.h"
#include "platform/console/kpad.h"
#include "platform/wii/VeltraneEngine.h"

#include <algorithm>
#include <functional>

namespace
{
// Of the next tenth of a second
int GetPeak()
{
	int16_t heard[2 * AI_RATE / 10];
	AIMix(heard, AI_RATE / 10);
	const auto [lowest, highest] = std::minmax_element(std::begin(heard), std::end(heard));
	return std::max(-*lowest, +*highest);
}
} // namespace

// The ways through the front end, as a player takes them

TEST_F(GameTest, AVolumeIsHeardAtOnceAndThereAtTheNextStart)
{
	{
		Game game(HalvecsStartScreen::BEFORE_ALL);
		game.Wait(2000);
		for (int i = 0; i < 10 && game.app.GetAppMode() == eHALVECS_START_SCREEN; ++i)
		{
			game.Press(KPADA, false);
			game.Wait(700);
		}
		ASSERT_EQ(game.GetPage(), "mainmenu");
		EXPECT_TRUE(gAudioManager->IsMusicPlaying(gAudioManager->GetSoundID("mus_menu_trailer")));
		game.Click("options");
		game.Click("sound");
		ASSERT_EQ(game.GetPage(), "optionssound");
		for (const char *bar : {"effectsbar", "voicebar"})
		{
			SCOPED_TRACE(bar);
			game.Click("musicbar", 0);
			game.Wait(3000);
			EXPECT_LT(GetPeak(), 100);
			game.Click(bar, 0.9f);
			EXPECT_GT(GetPeak(), 1000) << "a sound of its kind shows how loud that is";
		}
		game.Click("musicbar", 0.25f);
		EXPECT_NEAR(gAudioManager->GetMusicVolume(), 0.25f, 0.05f);
		game.Click("apply");
		EXPECT_EQ(game.GetPage(), "optionsmain");
		game.Click("back");
		EXPECT_EQ(game.GetPage(), "mainmenu");
	}

	// The same way with keys or gamepad, but back without applying
	Game game;
	ASSERT_EQ(game.GetPage(), "mainmenu");
	const float volume = gAudioManager->GetMusicVolume();
	EXPECT_NEAR(volume, 0.25f, 0.05f);
	game.Press(KPADA);
	game.Press(KPADA);
	ASSERT_EQ(game.GetPage(), "optionssound");
	game.Press(KPADRight);
	EXPECT_GT(gAudioManager->GetMusicVolume(), volume);
	game.Click("rspeakertoggle");
	EXPECT_EQ(gPreferences.GetPref(PREF_SOUND, PREF_SOUND_REMOTE_SPEAKER), 0);
	game.Press(KPADB);
	EXPECT_NEAR(gAudioManager->GetMusicVolume(), volume, 0.001f);
	EXPECT_EQ(gPreferences.GetPref(PREF_SOUND, PREF_SOUND_REMOTE_SPEAKER), 1);
	game.Press(KPADB);
	EXPECT_EQ(game.GetPage(), "mainmenu");
}

TEST_F(GameTest, AClickMeansWhereThePointerIsAlsoAfterAKey)
{
	Game game;
	game.Click("options");
	game.Press(KPADB);
	game.Run("quitbutton.help(mm_quit)");
	game.Press(KPADDown);
	EXPECT_TRUE(gFieldManager->GetRootField()->GetChildByName("messagefield")->IsFieldVisible());
	EXPECT_EQ(gFieldManager->GetSelectedField()->GetFieldName(), std::string("quitbutton"));
	EXPECT_FALSE(gVeltraneEngine->IsCursorVisible()) << "it would cover what the keys choose";
	game.Press(KPADA, false);
	EXPECT_EQ(game.GetPage(), "optionsmain");
	EXPECT_TRUE(gVeltraneEngine->IsCursorVisible());
}

TEST_F(GameTest, BrokenPagesLeaveAWayBack)
{
	const struct
	{
		const char *kind, *name, *text, *page;
	} files[] = {
	    {"xml", "optionsUI-wii", "<ui start=\"optionsmain\"><state", "mainmenu"},
	    {"xml", "optionsUI-wii", "<ui start=\"a\"><state name=\"a\" class=\"OptionsMain\" layout=\"none\"/></ui>", "a"},
	    {"txt", "optionsmain-wii", "fm.page(nowhere)\nfm.new(ButtonField)\n)))((\n", "optionsmain"},
	};
	for (const auto &file : files)
	{
		SCOPED_TRACE(file.text);
		Game game;
		game.PutAsset(file.kind, file.name, file.text);
		ForgetComplaints();
		testing::internal::CaptureStderr();
		game.Click("options");
		EXPECT_NE(testing::internal::GetCapturedStderr().find(file.name), std::string::npos);
		EXPECT_EQ(game.GetPage(), file.page);
		game.Press(KPADB);
		EXPECT_EQ(game.GetPage(), "mainmenu");
	}
}

// On no page is an asset or a text missing, and no label is wider than its place.
TEST_F(GameTest, EveryLanguageFitsOnEveryPage)
{
	Game game;
	XFont *font = gXFontManager->GetXFont(Look::FONT, Look::TEXT_SIZE);
	const std::function<void(const Field &)> check = [&](const Field &field)
	{
		const auto *text = dynamic_cast<const TextField *>(&field);
		if (text && !dynamic_cast<const CrawlerField *>(text))
		{
			const std::string &words = text->GetText();
			const int32_t width = font->GetTextWidth(words.c_str(), static_cast<int32_t>(words.size()), false);
			EXPECT_LE(width, field.GetViewport().width) << words;
			EXPECT_EQ(words.find('_'), std::string::npos) << words << " is a key without a text";
		}
		for (const Field *child : field.GetFieldChildren())
			check(*child);
	};

	testing::internal::CaptureStderr();
	for (const char *language : {"english", "uk", "german", "french", "spanish", "italian"})
	{
		SCOPED_TRACE(language);
		game.Run(std::string("app.lang(") + language + ")");
		for (const char *line :
		     {"app.options()", "uimngr.signal(select_sound)", "uimngr.signal(select_hud)", "app.mainmenu()"})
		{
			game.Run(line);
			game.Wait(100);
			check(*gFieldManager->GetRootField());
		}
	}
	EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
	for (const char *sound : {"random_voice_sample", "w_m16_firesingle"}) // heard while a volume is set
		EXPECT_GE(gAudioManager->GetSoundID(sound), 0) << sound;
	gXFontManager->ReleaseXFont(font);
}
