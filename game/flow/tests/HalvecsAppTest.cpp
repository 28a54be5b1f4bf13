#include "game/flow/HalvecsApp.h"

#include "engine/physics/ProximityManager.h"
#include "engine/scene/Node.h"
#include "engine/scene/NodeFactory.h"
#include "engine/scene/level/Environment.h"
#include "engine/script/Commander.h"
#include "engine/script/TimeManager.h"
#include "engine/script/Variable.h"
#include "engine/ui/FieldManager.h"
#include "engine/ui/PopupMessageField.h"
#include "game/flow/campaign/Dossier.h"
#include "platform/console/console.h"
#include "platform/console/os.h"
#include "tests/GameFixture.h"

#include <gtest/gtest.h>

#include <sstream>
#include <string>
#include <utility>

namespace
{
std::string diary; // what the frame called, in order

void Note(const char *what)
{
	diary += diary.empty() ? "" : " ";
	diary += what;
}

struct NotedWorld : Environment
{
	void Refresh(const KRAbsoluteTime &) override { Note("world"); }
};

struct NotedField : Field
{
	NotedField()
	{
		SetFieldParent(gFieldManager->GetRootField());
		SetFieldName("noted");
		SetFieldIdle(0, true);
	}
	int32_t FieldIdle() override
	{
		Note("idle");
		return 0;
	}
	int32_t FieldRedraw() override
	{
		Note("draw");
		return 1;
	}
	int32_t HandleCommand(const char *word, Variable **, int32_t, Variable *) override
	{
		Note("command");
		if (FourCC(word) == FourCC("slow"))
			ConsoleClock::Advance(40);
		return 0;
	}
};

struct NotedApp : FreshStart, HalvecsApp
{
	NotedApp() : FreshStart(HalvecsStartScreen::BEFORE_ALL)
	{
		bResetSystem = false;
		bShutdownSystem = false;
	}

	void Start()
	{
		ASSERT_EQ(InitApp("some words LoadScene Town"), 0);
		HalvecsStartScreen::m_dwState = HalvecsStartScreen::LEGAL; // it stays up, and does not go on to that level
		m_pEnvironment.reset();
		m_pEnvironment = std::make_unique<NotedWorld>();
		new NotedField;
	}
	void SetAppMode(HALVECS_APP_MODE mode) override
	{
		Note("mode");
		HalvecsApp::SetAppMode(mode);
	}
	std::string Frame()
	{
		gCommander->AddEvent("noted.hello()");
		diary.clear();
		MainLoop();
		return std::exchange(diary, {});
	}
};
} // namespace

TEST(HalvecsApp, AFrameHasItsOrder)
{
	NotedApp app;
	app.Start();
	EXPECT_EQ(app.Frame(), "idle mode command world") << "the first frame enters the start screen and is not drawn";
	EXPECT_EQ(app.Frame(), "idle command world draw");

	app.SetPauseFlag(true);
	const KRAbsoluteTime paused = gTimeManager->GetGameTime();
	EXPECT_EQ(app.Frame(), "idle command draw");
	EXPECT_EQ(gTimeManager->GetGameTime(), paused);
	app.SetPauseFlag(false);

	app.InitGameManagers();
	app.RequestMode(eHALVECS_MAIN_MENU);
	EXPECT_EQ(app.Frame(), "idle mode command world");
	EXPECT_EQ(app.GetAppMode(), eHALVECS_MAIN_MENU);
	EXPECT_EQ(app.Frame(), "idle command world draw");
	EXPECT_EQ(app.GetSceneName(), "town");
}

TEST(HalvecsApp, PlayBeginsWhenThePauseEnds)
{
	NotedApp app;
	app.Start();
	app.SetPauseFlag(true);
	app.RequestMode(eHALVECS_PLAY);
	app.Frame();
	EXPECT_EQ(app.Frame(), "idle mode command draw") << "what holds the pause can be seen and answered";
	EXPECT_EQ(app.GetAppMode(), eHALVECS_PLAY_WAIT);
	app.SetPauseFlag(false);
	app.Frame();
	EXPECT_EQ(app.GetAppMode(), eHALVECS_PLAY);

	gCommander->ParseCommandLine("app.home()");
	app.Frame();
	EXPECT_TRUE(app.IsPaused());
	gCommander->ParseCommandLine("app.home()");
	app.Frame();
	EXPECT_EQ(app.GetAppMode(), eHALVECS_PLAY);
	EXPECT_FALSE(app.IsPaused());
}

// Scripts and cheats name any mode at any moment.
TEST(HalvecsApp, EveryModeCanFollowTheStartScreen)
{
	NotedApp app;
	app.Start();
	for (int32_t mode = eHALVECS_STARTING_UP; mode <= eHALVECS_TUTORIAL_MENU; ++mode)
	{
		if (mode == eHALVECS_HOME_MENU)
			continue; // only its button opens it
		app.RequestMode(eHALVECS_START_SCREEN);
		app.Frame();
		app.InitGameManagers();
		ASSERT_NE(gDossier, nullptr);
		app.RequestMode(mode);
		for (int frame = 0; frame < 3; ++frame)
			app.Frame();
	}
}

TEST(HalvecsApp, EveryWayOutEndsAfterTheRunningFrame)
{
	struct Way
	{
		const char *name;
		void (*leave)();
	};
	for (const Way &way : {Way{"quit", [] { gCommander->AddEvent("app.quit()"); }}, Way{"reset", OSRestart},
	                       Way{"power", OSShutdownSystem}})
	{
		SCOPED_TRACE(way.name);
		NotedApp app;
		app.Start();
		app.Frame();
		way.leave();
		diary.clear();
		app.Run();
		EXPECT_EQ(diary, "idle world draw");
	}
	bResetSystem = false;
	bShutdownSystem = false;
}

TEST(HalvecsApp, ScriptsReachTheApplicationAndItsManagers)
{
	NotedApp app;
	app.Start();
	for (const char *name : {"app", "fm", "rootfield", "time", "tex", "uimngr", "audio", "cam", "mtl", "smgr", "phys",
	                         "cmgr", "wmgr", "env", "com"})
	{
		CommandHandler *handler = gCommander->FindCommandHandler(name);
		ASSERT_NE(handler, nullptr) << name;
		EXPECT_STREQ(handler->GetName(), name);
	}

	const auto run = [](const char *word, std::initializer_list<const char *> texts)
	{
		Variable values[4];
		Variable *arguments[4];
		int32_t count = 0;
		for (const char *text : texts)
		{
			values[count].CreateFromText(text);
			arguments[count] = &values[count];
			++count;
		}
		return gBaseApp->HandleCommand(word, arguments, count, nullptr);
	};
	EXPECT_EQ(run("pause", {}), 0) << "the engine's own, while the game has not begun";
	EXPECT_TRUE(app.IsPaused());
	EXPECT_EQ(run("paus", {"0"}), 0);
	EXPECT_FALSE(app.IsPaused());
	EXPECT_EQ(run("fovx", {}), 1) << "it wants one number";
	EXPECT_EQ(run("clearcolours", {}), 1);
	EXPECT_EQ(run("setmode", {"eHALVECS_MAIN_MENU"}), 0);
	EXPECT_EQ(app.GetPendingMode(), eHALVECS_MAIN_MENU);
	EXPECT_EQ(run("setmode", {"ehalvecs_main_menu"}), 1);

	app.MainLoop(); // the change of mode may wait for the display
	gCommander->AddEvent("noted.slow()");
	app.MainLoop();
	Variable seconds;
	seconds.CreateFromText("app.spref");
	EXPECT_FLOAT_EQ(seconds.GetNumber(), 0.04f) << "what the last frame's work took";

	// One message at a time, and its closing line ends it.
	app.ShowMessage("first", false, true);
	PopupMessageField *second = app.ShowMessage("second", false, true);
	EXPECT_EQ(app.GetPopupMessage(), second);
	EXPECT_EQ(run("closemessage", {}), 0);
	EXPECT_EQ(app.GetPopupMessage(), nullptr);
	EXPECT_EQ(run("closemessage", {}), 0);
}

TEST(HalvecsApp, TheInputFocusEndsWithItsNode)
{
	NotedApp app;
	app.Start();
	auto soldier = std::make_unique<Node>();
	soldier->SetName("soldier");
	gCommander->RegisterCommandHandler(soldier.get());
	gCommander->ParseCommandLine("app.focus(soldier)");
	EXPECT_EQ(app.GetInputFocus(), soldier.get());
	soldier.reset();
	EXPECT_EQ(app.GetInputFocus(), nullptr);
	gCommander->ParseCommandLine("app.focus(noted)");
	EXPECT_EQ(app.GetInputFocus(), nullptr) << "a field cannot have it";
}

TEST(HalvecsApp, AMessageShowsWhileAControllerIsLost)
{
	NotedApp app;
	app.Start();
	const std::pair<const char *, bool> steps[] = {
	    {"app.ncon(0)", true}, {"app.wcon(0)", true}, {"app.wcon(1)", false}, // the remote brings the nunchuk back
	    {"app.ncon(0)", true}, {"app.wcon(1)", true}, {"app.ncon(1)", false}};
	for (const auto &[line, shows] : steps)
	{
		gCommander->ParseCommandLine(line);
		EXPECT_EQ(app.GetPopupMessage() != nullptr, shows) << line;
	}
}

TEST(HalvecsApp, NodesAreMadeByTheNameOfTheirClass)
{
	RegisterNodeClass("testnode", []() -> Node * { return new Node; });
	NotedApp app;
	app.Start();
	std::unique_ptr<Node> node(app.CreateNodeOfType("testnode"));
	EXPECT_NE(node, nullptr);
	EXPECT_EQ(app.CreateNodeOfType("TestNode"), nullptr);
}

TEST(HalvecsApp, EveryClassThatLevelsAndScriptsNameIsKnown)
{
	NotedApp app;
	app.Start();
	app.InitGameManagers();
	std::istringstream names(
	    "aav humvee lav m1 bmp brdm m2_nest technical a10 harrier cobra ch_46 action ammunition grenade_m67_ammo "
	    "m203grenade grenade_m8hc_ammo hellfire mortar rpg7rocket grenade_m67 grenade_m8hc grenade brdm_cannon minigun "
	    "mountedm2 rifle m249rifle pistol meleeweapon weapon character cover checkpoint doorway door info intersection "
	    "roadpoint ladder obstaclelink ordericon path waypoint portal sfx spawner trigger target takedown");
	for (std::string name; names >> name;)
		EXPECT_NE(std::unique_ptr<Node>(app.CreateNodeOfType(name.c_str())), nullptr) << name;
}

TEST(HalvecsApp, TexturesShrinkWithTheDetailOfTheirCategory)
{
	struct Case
	{
		const char *category;
		uint32_t level, width, height, expectedWidth, expectedHeight;
	};
	HalvecsApp app;
	for (const Case &c : {Case{"Props", 3, 1024, 1024, 1024, 1024}, Case{"props", 0, 1024, 1024, 128, 128},
	                      Case{"Props", 0, 1024, 256, 1024, 256}, Case{"Characters", 1, 512, 512, 128, 128},
	                      Case{"Buildings", 2, 256, 256, 128, 128}, Case{"Sky", 0, 1024, 1024, 1024, 1024}})
	{
		Variable all, level;
		all.CreateFromText("all");
		level.CreateFromText(std::to_string(c.level).c_str());
		Variable *arguments[] = {&all, &level};
		EXPECT_EQ(app.HandleCommand("graphicslevel", arguments, 2, nullptr), 0);
		uint32_t width = c.width, height = c.height;
		app.GetDesiredTextureSizes(c.category, width, height);
		EXPECT_EQ(width, c.expectedWidth) << c.category << c.level;
		EXPECT_EQ(height, c.expectedHeight) << c.category << c.level;
	}
}
