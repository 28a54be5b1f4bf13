#include "tests/TestFolders.h"

#include <cstdio>
#include <gtest/gtest.h>

// In a process of its own, where the sanitizers look at everything from the first line of main to the last destructor.
TEST(Program, StartsAndEndsWithoutAComplaint)
{
	const std::filesystem::path folder = MakeTemporaryFolder();
	const std::string picture = folder / "frame.png";
	const std::string command = "HALVECS_SAVE='" + folder.string() + "' HALVECS_SHOT='5:" + picture +
	                            "' HALVECS_FIXED_STEP=1 HALVECS_COMMANDS='10:app.quit()' '" DISC_FOLDER
	                            "/../halvecs' 2>&1";
	std::FILE *program = popen(command.c_str(), "r");
	ASSERT_TRUE(program);
	std::string output;
	for (int letter; (letter = std::fgetc(program)) != EOF;)
		output += static_cast<char>(letter);
	EXPECT_EQ(pclose(program), 0);
	EXPECT_EQ(output, "");
	EXPECT_TRUE(std::filesystem::exists(picture));
	std::filesystem::remove_all(folder);
}
