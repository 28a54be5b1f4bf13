/*
 * Resets the process-wide state of several engine and platform modules, one by one; a global that
 * outlives a test needs a line here.
 */
#include "tests/Afresh.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/collision/Collision.h"
#include "engine/files/SnapshotStream.h"
#include "engine/foundation/Complaint.h"
#include "engine/foundation/Random.h"
#include "engine/scene/level/Environment.h"
#include "game/screens/options/OptionsVideo.h"
#include "platform/console/console.h"
#include "platform/console/os.h"
#include "platform/wii/ErrorScreens.h"

void StartAfresh()
{
	ForgetComplaints();
	ConsoleDropDrawing(false);
	ConsoleReadInput(); // or the next player is away, because the last one's gamepad has gone
	KRSeedRand(1);
	// Moves the clock by minus its own reading: from 500 it goes back 500, to zero.
	ConsoleClock::Advance(-ConsoleClock::Now());
	gSnapshot = {};
	gVideoQuality = {};
	gdwFrameCount = 0;
	gPlayerVoiceID = 1;
	bResetSystem = false;
	bShutdownSystem = false;
	NANDTakeFailure();
}
