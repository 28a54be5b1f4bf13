#pragma once

#include "disc/maker/sounds/Instruments.h"

constexpr float THEME_PEAK = 0.65f; // of the menus' music

// The short pieces of music that the game starts at its moments: a take-down, a strike, a loss, a report. The others
// are heard in the menus, between the theme's returns.
std::vector<const char *> ListCues();
Stage PlayCue(size_t number);    // of that list
float GetCuePeak(size_t number); // how loud it is to be
