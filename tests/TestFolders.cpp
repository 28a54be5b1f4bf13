/*
 * Points the game at a disc and a save folder through environment variables, which programs
 * started by a test inherit as well. TestFolders swaps in a pair of its own and puts the earlier
 * pair back at its end; FullDisk does likewise with the size limit for files.
 */
#include "tests/TestFolders.h"

#include "platform/wii/ErrorScreens.h"

#include <csignal>
#include <cstdlib>
#include <fstream>
#include <gtest/gtest.h>
#include <iterator>
#include <sys/resource.h>
#include <utility>

void UseFolders(const std::string &disc, const std::string &save)
{
	setenv("HALVECS_DISC", disc.c_str(), 1);
	setenv("HALVECS_SAVE", save.c_str(), 1);
	EXPECT_EQ(WiiInit(), "");
}

std::filesystem::path MakeTemporaryFolder()
{
	// mkdtemp writes the unique name over the six X in place, so the string must be writable.
	std::string folder = std::filesystem::temp_directory_path() / "halvecs-test-XXXXXX";
	EXPECT_TRUE(mkdtemp(folder.data()));
	return folder;
}

std::string ReadWholeFile(const std::filesystem::path &path)
{
	std::ifstream file(path, std::ios::binary);
	return {std::istreambuf_iterator<char>(file), {}};
}

// Both variables must be set already, as no std::string can be made from null. They are read
// before PutOnDisc changes them.
TestFolders::TestFolders()
    : m_Root(MakeTemporaryFolder()), m_sEarlierDisc(std::getenv("HALVECS_DISC")),
      m_sEarlierSave(std::getenv("HALVECS_SAVE"))
{
	PutOnDisc("libs.txt", ""); // or it would be no disc of the game
}

TestFolders::~TestFolders()
{
	UseFolders(m_sEarlierDisc, m_sEarlierSave);
	std::filesystem::remove_all(m_Root);
}

void TestFolders::PutOnDisc(const std::string &path, const std::string &bytes)
{
	const std::filesystem::path file = m_Root / "disc" / path;
	std::filesystem::create_directories(file.parent_path());
	std::ofstream(file, std::ios::binary) << bytes;
	UseFolders(m_Root / "disc", m_Root / "save");
}

std::string TestFolders::ReadSaved(const std::string &path) const
{
	return ReadWholeFile(m_Root / "save" / path);
}

std::filesystem::path GetBuildFolder()
{
	return std::filesystem::read_symlink("/proc/self/exe").parent_path();
}

namespace
{
size_t ExchangeLargestFile(size_t size)
{
	rlimit limit;
	getrlimit(RLIMIT_FSIZE, &limit);
	// Only the soft limit changes. The hard one stays, which lets the destructor raise the soft
	// one again.
	const size_t earlier = std::exchange(limit.rlim_cur, size);
	setrlimit(RLIMIT_FSIZE, &limit);
	return earlier;
}
} // namespace

FullDisk::FullDisk(size_t room) : m_nEarlierRoom(ExchangeLargestFile(room))
{
	std::signal(SIGXFSZ, SIG_IGN); // writing fails, and the program goes on
}

FullDisk::~FullDisk()
{
	// In the reverse order, a write over the limit in between would kill the program.
	ExchangeLargestFile(m_nEarlierRoom);
	std::signal(SIGXFSZ, SIG_DFL);
}
