#pragma once

#include "disc/maker/sounds/Synth.h"

// Of the game's sounds, those that its movies share
Wave Wind(); // ten seconds that follow themselves
Wave StepOnSoil();
