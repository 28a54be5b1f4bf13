#pragma once

#include "game/flow/campaign/tests/Campaigner.h"

#include <functional>
#include <string>

class Field;

// All words that the screen shows, each followed by a line feed
std::string ReadScreen();
Field *FindOnScreen(const char *name); // null when it does not show

// Takes a player who has never saved through every screen of the disc's campaign, with deeds that fill them. Its maps
// are not played.
void VisitEveryScreen(Game &game, const std::function<void(const std::string &name)> &look);
