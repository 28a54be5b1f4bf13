#include "tests/TestFolders.h"

#include <cstdlib>
#include <gtest/gtest.h>

int main(int count, char **arguments)
{
	testing::InitGoogleTest(&count, arguments);
	setenv("SDL_VIDEODRIVER", "offscreen", 0);
	const std::filesystem::path save = MakeTemporaryFolder();
	UseFolders(DISC_FOLDER, save);
	const int result = RUN_ALL_TESTS();
	std::filesystem::remove_all(save);
	return result;
}
