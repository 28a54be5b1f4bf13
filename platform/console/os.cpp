#include "platform/console/os.h"
#include "platform/console/console.h"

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
