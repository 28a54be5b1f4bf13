#pragma once

// Tells the node factory of the game's classes. The application does it at its start, and so does the level maker.
void RegisterGameNodeClasses();
