#pragma once

#include <cstdint>

int64_t OSGetTime(); // milliseconds since the program started; tests wind it by hand, see ConsoleClock

// The reset and power buttons. Closing the window and a termination signal press power. The callbacks run on the main
// thread, where events are taken: in ConsoleWait, ConsoleReadInput, VIFlush and VIWaitForRetrace.
void OSSetResetCallback(void (*callback)());
void OSSetPowerCallback(void (*callback)());

// What those callbacks note down. Set at any moment, looked at between frames and in every long wait.
extern volatile bool bResetSystem;
extern volatile bool bShutdownSystem;
bool OSIsEnding();   // one of the two
bool OSPollEnding(); // the same for long work that takes no events by itself

// Leaving from anywhere: both press the button and return. The run loop sees the flag that its callback has set and
// comes to its end, main deletes the application, and then starts the program again (ConsoleStartAgain) or ends.
void OSRestart();
void OSShutdownSystem();
