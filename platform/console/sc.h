#pragma once

#include <cstdint>

// The console's settings, here taken from the environment.

uint8_t SCGetAspectRatio(); // 0 for 4:3, 1 for 16:9. HALVECS_ASPECT=4:3 or 16:9, else whichever suits the window
uint8_t SCGetLanguage();    // HALVECS_LANGUAGE=en (1), de (2), fr (3), es (4), it (5), nl (6)
uint8_t SCGetSoundMode();   // 0 mono, with HALVECS_SOUND=mono, else 1 for stereo
