#pragma once

#include <cstdint>
#include <string>

struct NANDFileInfo;

// What the player sees when the disc or the save folder fails: a plain text in place of the picture, no sound, no
// rumble.

// Puts in the disc and opens the save folder; the first thing that main does. Empty, or one line for standard error
// that says why the game cannot start.
[[nodiscard]] std::string WiiInit();

// 0 when the disc is ready. Whoever waits for the disc calls this again and again: meanwhile it shows what is wrong and
// carries out a reset or power-off.
int32_t DVDReadAsyncCheckForError();

void DiskErrorDisableSound(bool disable);

// Every result of the save folder comes through here. It returns the ordinary ones; for a fault of the medium it shows
// a screen that ends only with the program. A corrupt file is removed and noted down first.
int32_t NANDCheckResult(int32_t result, NANDFileInfo *file = nullptr, const char *fileName = nullptr);

// With a button to wait for: 1 for A, 0 for B. Without one it does not return.
int32_t NANDDisplayError(const char *text, bool waitForButton, bool allowReset);
