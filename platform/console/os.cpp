/*
 * Forwards presses of the reset and power buttons to one registered callback each, and reports the
 * two flags that such callbacks may set. Without a callback a press does nothing.
 */
#include "platform/console/os.h"
#include "platform/console/console.h"
#include "platform/console/display.h"

volatile bool bResetSystem = false;
volatile bool bShutdownSystem = false;

namespace
{

void (*resetCallback)() = nullptr;
void (*powerCallback)() = nullptr;

} // namespace

int64_t OSGetTime()
{
	return ConsoleClock::Now();
}

void OSSetResetCallback(void (*callback)())
{
	resetCallback = callback;
}

void OSSetPowerCallback(void (*callback)())
{
	powerCallback = callback;
}

bool OSIsEnding()
{
	return bResetSystem || bShutdownSystem;
}

bool OSPollEnding()
{
	// Events come first, so that a callback they trigger can still set its flag for this answer.
	DisplayTakeEvents();
	return OSIsEnding();
}

void OSRestart()
{
	if (resetCallback)
		resetCallback();
}

void OSShutdownSystem()
{
	if (powerCallback)
		powerCallback();
}
