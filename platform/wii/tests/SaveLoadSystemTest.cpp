#include "platform/wii/SaveLoadSystem.h"

#include "engine/files/KRFile.h"
#include "platform/console/nand.h"
#include "platform/wii/ErrorScreens.h"
#include "tests/TestFolders.h"

#include <csignal>
#include <fstream>
#include <gtest/gtest.h>
#include <iterator>
#include <optional>
#include <random>
#include <sys/wait.h>
#include <unistd.h>

using namespace std::string_literals;

namespace
{
constexpr size_t GAME_SIZE = 330720;

bool SaveGame(const std::string &bytes)
{
	SaveFileHandle file;
	if (!gSaveLoadSystem->OpenSaveFolder("Halvec0", true))
		return false;
	bool saved = gSaveLoadSystem->OpenSaveFile("Game0.txt", &file);
	saved = saved && gSaveLoadSystem->WriteSaveFileData(file, bytes.data(), static_cast<uint32_t>(bytes.size()));
	saved = gSaveLoadSystem->CloseSaveFile(file) && saved;
	return gSaveLoadSystem->CloseSaveFolder() == 0 && saved;
}

// In the first profile's folder, with those that the game does not see.
int64_t CountFiles(const TestFolders &folders)
{
	return std::distance(std::filesystem::directory_iterator(folders.m_Root / "save/data/Halvec0"), {});
}

// Saves one game after the other, each of another letter, until somebody kills the process.
[[noreturn]] void SaveForever()
{
	for (char letter = 'a';; letter = letter == 'z' ? 'a' : static_cast<char>(letter + 1))
	{
		if (!SaveGame(std::string(GAME_SIZE, letter)))
			_exit(1);
	}
}
} // namespace

TEST(SaveLoadSystem, KeepsAWholeSaveWheneverTheProcessIsKilled)
{
	TestFolders folders;
	ASSERT_TRUE(SaveGame(std::string(GAME_SIZE, 'A')));
	std::mt19937 random(1);
	// Long enough to meet a few saves that are only half written, however fast the disk is.
	for (int i = 0; i < 40 || (CountFiles(folders) <= 5 && i < 2000); ++i)
	{
		const pid_t child = fork();
		if (child == 0)
			SaveForever();
		usleep(random() % 10000);
		kill(child, SIGKILL);
		int status;
		waitpid(child, &status, 0);
		ASSERT_TRUE(WIFSIGNALED(status)); // it never failed to save

		const std::string game = folders.ReadSaved("data/Halvec0/Game0.txt");
		ASSERT_EQ(game, std::string(GAME_SIZE, game.empty() ? 0 : game[0]));
	}
	EXPECT_GT(CountFiles(folders), 5);
	EXPECT_EQ(WiiInit(), "");
	EXPECT_EQ(CountFiles(folders), 1);
}

TEST(SaveLoadSystem, AFullDiskIsReportedAndTheOldSaveStays)
{
	TestFolders folders;
	ASSERT_TRUE(SaveGame("old"));
	ASSERT_TRUE(gSaveLoadSystem->SetProfileInUse(0, "Miller"));
	for (const size_t space : {0, 1, 100000})
	{
		std::optional<FullDisk> full(space);
		const bool savedLarge = SaveGame(std::string(GAME_SIZE, 'x'));
		const bool savedSmall = SaveGame("no"); // is written only when the file is closed
		const bool cleared = gSaveLoadSystem->ClearProfile("Miller");
		const bool added = space < 100 && gSaveLoadSystem->SetProfileInUse(1, "Baker");
		full.reset();
		EXPECT_FALSE(added || gSaveLoadSystem->ProfileIsUsed("Baker")) << "or a second try would pass it over";
		EXPECT_FALSE(savedLarge) << space;
		EXPECT_EQ(savedSmall, space >= 2) << space;
		EXPECT_FALSE(cleared) << space;
		EXPECT_EQ(gSaveLoadSystem->IndexFromProfileName("Miller"), 0) << "or the next player would get his game";
		EXPECT_EQ(folders.ReadSaved("data/Halvec0/Game0.txt"), savedSmall ? "no" : "old") << space;
	}
	EXPECT_EQ(CountFiles(folders), 1);
}

TEST(SaveLoadSystem, WhereNothingCanBeSavedThereIsWhatCouldBeRead)
{
	TestFolders folders;
	const std::filesystem::path save = folders.m_Root / "save";
	ASSERT_TRUE(gSaveLoadSystem->InitProfileFiles() && gSaveLoadSystem->CreateSaveDataBanner());
	ASSERT_TRUE(gSaveLoadSystem->SetProfileInUse(0, "Miller") && SaveGame("old"));
	UseFolders(folders.m_Root / "disc", folders.m_Root / "other"); // or the child would be a second game
	for (const auto &folder : {folders.m_Root, save, save / "data"})
		std::filesystem::permissions(folder, std::filesystem::perms(0555));
	const pid_t child = fork();
	if (child == 0)
	{
		setenv("HALVECS_SAVE", save.c_str(), 1);
		const bool isOther = getuid() != 0 || setuid(65534) == 0; // root may write everywhere
		const bool goesOn = WiiInit().empty() && NANDIsForgetful();
		const bool isWhole =
		    gSaveLoadSystem->ProfileIsUsed("Miller") && gSaveLoadSystem->HasStartedGameForProfile("Miller");
		const bool saves = SaveGame("new");
		NANDEnd();
		_exit((isOther ? 0 : 1) | (goesOn ? 0 : 2) | (isWhole ? 0 : 4) | (saves ? 0 : 8));
	}
	int status;
	waitpid(child, &status, 0);
	EXPECT_EQ(WEXITSTATUS(status), 0);
	EXPECT_EQ(folders.ReadSaved("data/Halvec0/Game0.txt"), "old");
	for (const auto &folder : {folders.m_Root, save, save / "data"})
		std::filesystem::permissions(folder, std::filesystem::perms::owner_all);
}

TEST(SaveLoadSystem, TheFirstStartMakesAllFiles)
{
	TestFolders folders;
	EXPECT_EQ(gSaveLoadSystem->VerifySaveDataBanner(), -12);
	EXPECT_TRUE(gSaveLoadSystem->InitProfileFiles());
	EXPECT_TRUE(gSaveLoadSystem->CreateSaveDataBanner());
	EXPECT_EQ(gSaveLoadSystem->VerifySaveDataBanner(), 0);
	EXPECT_EQ(folders.ReadSaved("data/Profiles.bin"), std::string(164, 0));
	EXPECT_EQ(folders.ReadSaved("data/Current.txt"), std::string(32, 0));
	EXPECT_EQ(folders.ReadSaved("data/Halvec3/Game0.txt"), std::string(GAME_SIZE, 0));
	EXPECT_EQ(folders.ReadSaved("data/Halvec3/Halvec3"), std::string(412, 0));

	ASSERT_TRUE(SaveGame("a game"));
	EXPECT_TRUE(gSaveLoadSystem->InitProfileFiles()); // changes nothing that is there
	EXPECT_EQ(folders.ReadSaved("data/Halvec0/Game0.txt"), "a game");
	std::filesystem::resize_file(folders.m_Root / "save/data/banner.bin", 100);
	EXPECT_EQ(gSaveLoadSystem->VerifySaveDataBanner(), -4);
	EXPECT_TRUE(gSaveLoadSystem->CreateSaveDataBanner());
	EXPECT_EQ(gSaveLoadSystem->VerifySaveDataBanner(), 0);
}

TEST(SaveLoadSystem, ProfilesLastUntilTheyAreCleared)
{
	TestFolders folders;
	ASSERT_TRUE(gSaveLoadSystem->InitProfileFiles());
	const std::string longName(50, 'n');
	EXPECT_TRUE(gSaveLoadSystem->SetProfileInUse(gSaveLoadSystem->GetUnusedProfileSlotIndex(), "Miller"));
	EXPECT_TRUE(gSaveLoadSystem->SetProfileInUse(gSaveLoadSystem->GetUnusedProfileSlotIndex(), longName.c_str()));
	ASSERT_TRUE(SaveGame("a game"));

	EXPECT_EQ(WiiInit(), ""); // the next start
	EXPECT_EQ(gSaveLoadSystem->GetNumberUnusedProfiles(), 2);
	EXPECT_EQ(gSaveLoadSystem->IndexFromProfileName("Miller"), 0);
	EXPECT_EQ(gSaveLoadSystem->IndexFromProfileName("miller"), -1);
	EXPECT_EQ(gSaveLoadSystem->ProfileNameFromIndex(1), longName.substr(0, 39));
	EXPECT_TRUE(gSaveLoadSystem->HasStartedGameForProfile("Miller"));
	EXPECT_FALSE(gSaveLoadSystem->HasStartedGameForProfile(longName.substr(0, 39).c_str()));

	EXPECT_TRUE(gSaveLoadSystem->ClearProfile("Miller"));
	EXPECT_FALSE(gSaveLoadSystem->HasStartedGameForProfile("Miller"));
	EXPECT_EQ(gSaveLoadSystem->GetUnusedProfileSlotIndex(), 0);
	EXPECT_EQ(folders.ReadSaved("data/Halvec0/Game0.txt"), std::string(GAME_SIZE, 0));
	EXPECT_EQ(folders.ReadSaved("data/Profiles.bin").substr(0, 4), "\0\1\0\0"s);
}

TEST(SaveLoadSystem, ItsFolderMayBeALinkToAnotherDisk)
{
	TestFolders folders;
	const auto home = folders.m_Root / "save/data", disk = folders.m_Root / "disk";
	std::filesystem::rename(home, disk);
	std::filesystem::create_directory_symlink(disk, home);
	EXPECT_EQ(WiiInit(), "");
	EXPECT_TRUE(gSaveLoadSystem->InitProfileFiles() && gSaveLoadSystem->CreateSaveDataBanner());
	EXPECT_TRUE(gSaveLoadSystem->SetProfileInUse(0, "Miller") && SaveGame("a game"));
	EXPECT_EQ(WiiInit(), "");
	EXPECT_FALSE(NANDIsForgetful());
	EXPECT_TRUE(gSaveLoadSystem->HasStartedGameForProfile("Miller"));
	EXPECT_EQ(ReadWholeFile(disk / "Halvec0/Game0.txt"), "a game");
}

TEST(SaveLoadSystem, ABrokenListOfProfilesIsHarmless)
{
	TestFolders folders;
	const std::string file = folders.m_Root / "save/data/Profiles.bin";
	const auto start = [&file](const std::string &bytes)
	{
		std::ofstream(file) << bytes;
		EXPECT_EQ(WiiInit(), "");
	};
	start(std::string(164, 'x')); // no name ends
	EXPECT_EQ(gSaveLoadSystem->GetNumberUnusedProfiles(), 4);
	EXPECT_EQ(gSaveLoadSystem->ProfileNameFromIndex(3), std::string(39, 'x'));
	start(std::string(100, 'x'));
	EXPECT_EQ(gSaveLoadSystem->GetNumberUnusedProfiles(), 0);
}

TEST(SaveLoadSystem, AFolderThatCannotBeReadDoesNotStopTheStart)
{
	TestFolders folders;
	const auto locked = folders.m_Root / "save/data/locked";
	std::filesystem::create_directory(locked);
	std::filesystem::permissions(locked, std::filesystem::perms::none);
	EXPECT_EQ(WiiInit(), "");
	std::filesystem::permissions(locked, std::filesystem::perms::owner_all);
}

TEST(SaveLoadSystem, ListsFilesAndFoldersApart)
{
	TestFolders folders;
	ASSERT_TRUE(gSaveLoadSystem->InitProfileFiles());
	gSaveLoadSystem->CloseSaveFolder();
	const auto list = [](auto first, auto next, auto close)
	{
		std::string names, name;
		SaveFolderListing *listing;
		for (bool found = (gSaveLoadSystem->*first)(&listing, &name); found;
		     found = (gSaveLoadSystem->*next)(listing, &name))
			names += name + " ";
		(gSaveLoadSystem->*close)(listing);
		return names;
	};
	EXPECT_EQ(list(&SaveLoadSystem::FindFirstFileInFolder, &SaveLoadSystem::FindNextFileInFolder,
	               &SaveLoadSystem::CloseFindFileHandle),
	          "Current.txt Options.txt Profiles.bin ");
	EXPECT_EQ(
	    list(&SaveLoadSystem::FindFirstFolder, &SaveLoadSystem::FindNextFolder, &SaveLoadSystem::CloseFindFolderHandle),
	    "Halvec0 Halvec1 Halvec2 Halvec3 ");
}

TEST(SaveLoadSystem, ThereIsNoFifthProfileAndACutListIsToldOf)
{
	TestFolders folders;
	EXPECT_FALSE(gSaveLoadSystem->SetProfileInUse(SaveLoadSystem::PROFILES, "Fifth"));
	KRFile("Profiles.bin", "w").WriteString("\1\1");
	testing::internal::CaptureStderr();
	EXPECT_FALSE(SaveLoadSystem().ProfileIsUsed(0));
	EXPECT_TRUE(testing::internal::GetCapturedStderr().starts_with("Profiles.bin: "));
}
