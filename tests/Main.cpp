#include "tests/Afresh.h"
#include "tests/TestFolders.h"

#include <cstdint>
#include <cstdlib>
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <unistd.h>

namespace
{
// Tests catch what is written to standard error, and a report of the sanitizers would end with them, unseen. Each has
// this function in a library of its own.
void SendReportsToStandardOutput()
{
	for (const char *library : {"libasan.so.8", "libubsan.so.1"})
		if (void *loaded = dlopen(library, RTLD_NOW | RTLD_NOLOAD))
			reinterpret_cast<void (*)(intptr_t)>(dlsym(loaded, "__sanitizer_set_report_fd"))(STDOUT_FILENO);
}

class FreshProcess : public testing::EmptyTestEventListener
{
	void OnTestStart(const testing::TestInfo &) override { StartAfresh(); }
};
} // namespace

int main(int count, char **arguments)
{
	SendReportsToStandardOutput();
	testing::InitGoogleTest(&count, arguments);
	testing::UnitTest::GetInstance()->listeners().Append(new FreshProcess);
	setenv("SDL_VIDEODRIVER", "offscreen", 0);
	setenv("HALVECS_FIXED_STEP", "1", 0); // a busy machine changes nothing
	const std::filesystem::path save = MakeTemporaryFolder();
	UseFolders(GetBuildFolder() / "disc", save);
	const int result = RUN_ALL_TESTS();
	std::filesystem::remove_all(save);
	return result;
}
