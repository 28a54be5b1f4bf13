/*
 * Passes a motor's state on to the console's rumble unchanged.
 */
#include "platform/console/wpad.h"
#include "platform/console/console.h"

void WPADControlMotor(uint32_t channel, bool on)
{
	ConsoleRumble(channel, on);
}
