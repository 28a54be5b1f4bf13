#pragma once

#include "disc/maker/levels/Level.h"

namespace levels
{

// Blames what a player would only find out in play: a map that he cannot finish, or whose people get in each other's
// way. The level's nodes stand in the environment. Without a player nothing is asked of them.
void CheckPlay(Level &level);

} // namespace levels
