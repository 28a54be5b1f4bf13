#include "platform/wii/ErrorScreens.h"

#include "engine/app/PlatformApp.h"
#include "engine/files/KRFile.h"
#include "platform/console/dvd.h"
#include "platform/console/kpad.h"
#include "platform/wii/VeltraneEngine.h"
#include "tests/TestFolders.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <sys/resource.h>

class ErrorScreens : public testing::Test
{
protected:
	ErrorScreens()
	{
		bResetSystem = false; // they would end every wait
		bShutdownSystem = false;
	}
};

TEST_F(ErrorScreens, AMissingDiscIsNoticedUntilItIsBack)
{
	TestFolders folders;
	folders.PutOnDisc("hint.txt", "hint");
	const auto disc = folders.m_Root / "disc", elsewhere = folders.m_Root / "elsewhere";
	char bytes[4];
	DVDFileInfo opened, openedWithoutDisc;
	ASSERT_TRUE(DVDOpen("hint.txt", &opened));
	EXPECT_EQ(DVDReadAsyncCheckForError(), 0);

	std::filesystem::rename(disc, elsewhere);
	EXPECT_EQ(DVDReadAsyncCheckForError(), 4);
	EXPECT_FALSE(DVDOpen("missing.txt", &openedWithoutDisc));
	ASSERT_TRUE(DVDOpen("hint.txt", &openedWithoutDisc)) << "or the game would go on without it";
	EXPECT_EQ(openedWithoutDisc.length, 4u);
	ASSERT_TRUE(std::freopen("/dev/null", "w", opened.stream)); // as dead as one from a drive that was pulled out
	for (DVDFileInfo *file : {&opened, &openedWithoutDisc})
		EXPECT_EQ(DVDRead(file, bytes, 4, 0), -1);

	std::filesystem::rename(elsewhere, disc);
	for (DVDFileInfo *file : {&opened, &openedWithoutDisc})
	{
		EXPECT_EQ(DVDRead(file, bytes, 4, 0), 4);
		DVDClose(file);
	}
	EXPECT_EQ(DVDReadAsyncCheckForError(), 0);
}

TEST_F(ErrorScreens, AFileThatCannotBeOpenedJustNowIsNotTakenForNone)
{
	TestFolders folders;
	folders.PutOnDisc("hint.txt", "hint");
	rlimit before;
	getrlimit(RLIMIT_NOFILE, &before);
	const rlimit noMore = {0, before.rlim_max};
	setrlimit(RLIMIT_NOFILE, &noMore);
	DVDFileInfo file;
	const bool opened = DVDOpen("hint.txt", &file);
	setrlimit(RLIMIT_NOFILE, &before);
	ASSERT_TRUE(opened);
	char bytes[4];
	EXPECT_EQ(DVDRead(&file, bytes, 4, 0), 4);
	DVDClose(&file);

	std::filesystem::remove(folders.m_Root / "disc/hint.txt");
	EXPECT_FALSE(DVDOpen("hint.txt", &file));
}

TEST_F(ErrorScreens, TheStartSaysInOneLineWhatIsWrong)
{
	TestFolders folders;
	const std::string nothing = folders.m_Root / "nothing", noDisc = folders.m_Root / "save";
	const std::pair<const char *, std::string> settings[] = {{"HALVECS_DISC", nothing},
	                                                         {"HALVECS_DISC", noDisc},
	                                                         {"HALVECS_ASPECT", "wide"},
	                                                         {"HALVECS_FULLSCREEN", "0"},
	                                                         {"HALVECS_WINDOW", "1280"}};
	for (const auto &[name, value] : settings)
	{
		const char *set = std::getenv(name);
		const std::string earlier = set ? set : "";
		setenv(name, value.c_str(), 1);
		const std::string problem = WiiInit();
		EXPECT_NE(problem.find(value), std::string::npos) << problem;
		EXPECT_NE(problem.find(name), std::string::npos) << problem;
		EXPECT_EQ(problem.find('\n'), std::string::npos) << problem;
		set ? setenv(name, earlier.c_str(), 1) : unsetenv(name);
	}
}

TEST_F(ErrorScreens, ACorruptSaveFileIsRemovedAndNotedDownOnce)
{
	TestFolders folders;
	for (const char *name : {"Game0.txt", "Game1.txt"})
	{
		KRFile(name, "w").WriteString("corrupt");
		EXPECT_EQ(NANDCheckResult(-12, name), -12); // an ordinary result
		EXPECT_EQ(folders.ReadSaved(std::string("data/") + name), "corrupt");
		EXPECT_EQ(NANDCheckResult(-5, name), -5);
		EXPECT_EQ(folders.ReadSaved(std::string("data/") + name), "");
	}
	EXPECT_STREQ(folders.ReadSaved("data/Corrupt.txt").c_str(), "Game0.txt");
}

TEST_F(ErrorScreens, AnErrorIsAnsweredWithAOrB)
{
	const VeltraneEngine engine;
	for (const uint32_t button : {KPADA, KPADB})
	{
		KPADFeed(0, {{.held = button, .pressed = button}});
		EXPECT_EQ(NANDDisplayError("Lost,\r\n\tor not", true), button == KPADA);
	}
}
