#include "tests/TestFolders.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/collision/Collision.h"
#include "engine/files/SnapshotStream.h"
#include "engine/foundation/Complaint.h"
#include "engine/foundation/Random.h"
#include "engine/scene/level/Environment.h"
#include "platform/console/console.h"
#include "platform/console/os.h"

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

// No test inherits what an earlier one has complained of, that it did not draw, its luck, its time (from which a game
// seeds its own luck), or what the program keeps of a game outside its managers.
class FreshProcess : public testing::EmptyTestEventListener
{
	void OnTestStart(const testing::TestInfo &) override
	{
		ForgetComplaints();
		ConsoleDropDrawing(false);
		KRSeedRand(1);
		ConsoleClock::Advance(-ConsoleClock::Now());
		gSnapshot = {};
		gCollisionData = {};
		gdwFrameCount = 0;
		gPlayerVoiceID = 1;
		bResetSystem = false;
		bShutdownSystem = false;
	}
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
