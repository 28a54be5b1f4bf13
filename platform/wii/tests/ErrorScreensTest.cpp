#include "platform/wii/ErrorScreens.h"

#include "engine/app/PlatformApp.h"
#include "engine/files/KRFile.h"
#include "platform/console/dvd.h"
#include "platform/console/kpad.h"
#include "platform/wii/VeltraneEngine.h"
#include "tests/TestFolders.h"

#include <cstdlib>
#include <gtest/gtest.h>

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

TEST_F(ErrorScreens, TheStartSaysInOneLineWhatIsMissing)
{
	TestFolders folders;
	const std::string nothing = folders.m_Root / "nothing";
	setenv("HALVECS_DISC", nothing.c_str(), 1);
	EXPECT_NE(WiiInit().find(nothing), std::string::npos);

	setenv("HALVECS_DISC", (folders.m_Root / "disc").c_str(), 1);
	setenv("HALVECS_SAVE", "/proc/nothing", 1); // where not even root may write
	const std::string problem = WiiInit();
	EXPECT_NE(problem.find("/proc/nothing"), std::string::npos);
	EXPECT_EQ(problem.find('\n'), std::string::npos);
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
		EXPECT_EQ(NANDDisplayError("Lost", true), button == KPADA);
	}
}
