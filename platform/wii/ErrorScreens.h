#pragma once

#include <cstdint>
#include <string>

struct DVDFileInfo;

// What the player sees when the disc or the save folder fails: a plain text in place of the picture, and no sound.
// Every such screen ends when the player resets the game or switches it off.

// Puts in the disc and opens the save folder; the first thing that main does. Empty, or one line for standard error
// that says why the game cannot start.
[[nodiscard]] std::string WiiInit();

// 0 when the disc is ready, or the player has given up. Otherwise it has just shown for a moment what is wrong, and
// whoever needs the disc calls it again.
int32_t DVDReadAsyncCheckForError();
// DVDRead that waits in this way. -1 only when the player has given up.
int32_t DVDReadOrWait(DVDFileInfo *file, void *destination, uint32_t size, uint32_t offset);

// Silences the remote's motor, too. Sounds come back when the game plays them again.
void DiskErrorDisableSound(bool disable);

// Every result of the save folder comes through here, and is returned. Ordinary ones show nothing here. A fault of the
// whole medium stays on the screen; a corrupt file is removed and noted down first.
int32_t NANDCheckResult(int32_t result, const char *fileName = nullptr);
// Whether a file could not be read or written since the last call. What nobody else has told the player of, he learns
// from whoever asks this.
bool NANDTakeFailure();
// Returns 1 for the A button and 0 for the B button where they are waited for, -1 when the player has given up.
int32_t NANDDisplayError(const char *text, bool waitForButton);
