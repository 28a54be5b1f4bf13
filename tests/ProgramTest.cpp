/*
 * Runs the built game as a child process through the shell and judges it by its exit status and by
 * what it prints. RunProgram puts the settings in front of the command as environment variables,
 * and what a test does not set comes from the test's own environment.
 */
#include "tests/TestFolders.h"

#include <cstdio>
#include <gtest/gtest.h>
#include <sys/wait.h>

namespace
{
struct Outcome
{
	int status;
	std::string output;
};

// In a process of its own, where the sanitizers look at everything from the first line of main to the last destructor.
Outcome RunProgram(const std::string &settings)
{
	std::FILE *program = popen((settings + " '" + GetBuildFolder().string() + "/halvecs' 2>&1").c_str(), "r");
	std::string output;
	// Reading goes on to the end of the output before pclose, or a child still printing would lose
	// its reader. The int keeps EOF apart from the byte 255.
	for (int letter; program && (letter = std::fgetc(program)) != EOF;)
		output += static_cast<char>(letter);
	return {program ? WEXITSTATUS(pclose(program)) : -1, output};
}
} // namespace

TEST(Program, StartsAndEndsWithoutAComplaint)
{
	const std::filesystem::path save = MakeTemporaryFolder();
	const std::string picture = save / "frame.png";
	const auto [status, output] = RunProgram("HALVECS_SAVE='" + save.string() + "' HALVECS_SHOT='5:" + picture +
	                                         "' HALVECS_COMMANDS='10:app.quit()'");
	EXPECT_EQ(status, 0);
	EXPECT_EQ(output, "");
	EXPECT_TRUE(std::filesystem::exists(picture));
	std::filesystem::remove_all(save);
}

TEST(Program, WithoutOpenGLThereIsOneClearLine)
{
	const TestFolders folders;
	const auto [status, output] =
	    RunProgram("SDL_VIDEODRIVER=dummy HALVECS_DISC='" + (GetBuildFolder() / "disc").string() + "' HALVECS_SAVE='" +
	               (folders.m_Root / "other").string() + "'");
	EXPECT_EQ(status, 1);
	EXPECT_TRUE(output.starts_with("This game needs a display with OpenGL 3.3: ")) << output;
	// The first line break is also the last character, so there is exactly one line.
	EXPECT_EQ(output.find('\n'), output.size() - 1) << output;
}

TEST(Program, ASecondGameLeavesTheSavesOfTheFirstAlone)
{
	const std::filesystem::path own = getenv("HALVECS_SAVE"), linked = MakeTemporaryFolder();
	// The link gives the same data a second path, which the game must recognise as taken too.
	std::filesystem::create_directory_symlink(own / "data", linked / "data");
	for (const std::filesystem::path &folder : {own, linked})
	{
		const auto [status, output] = RunProgram("HALVECS_SAVE='" + folder.string() + "'");
		EXPECT_EQ(status, 1);
		EXPECT_TRUE(output.starts_with("The game is running already")) << output;
	}
	// This removes the link itself, not the folder it points to, which the test process still
	// uses.
	std::filesystem::remove_all(linked);
}
