#pragma once

// Tells the state machine about the game's own pages, which state files create by name. Once, at the start.
void RegisterFieldGame();
