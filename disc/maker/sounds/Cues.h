#pragma once

#include "disc/maker/sounds/Instruments.h"

// The short pieces of music that the game starts at its moments: a take-down, a strike, a loss, a report.
std::vector<const char *> ListCues();
Stage PlayCue(size_t number); // of that list
