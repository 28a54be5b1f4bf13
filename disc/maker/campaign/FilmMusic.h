#pragma once

#include "platform/console/thp.h"

#include <array>
#include <vector>

using Chords = std::vector<std::array<int, 3>>; // keys

void AddMusic(THPMovie &movie, const Chords &chords); // as long as its pictures
