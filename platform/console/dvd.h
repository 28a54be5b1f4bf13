#pragma once

#include <cstdint>
#include <cstdio>
#include <string>
#include <vector>

// The disc: a folder that is only read. Letter case does not matter, "\" is "/", and "/a", "./a" and "a" are the same.
// No path leaves the folder: what was not found in it when the disc was put in does not exist.

struct DVDFileInfo
{
	std::FILE *stream = nullptr; // none while the disc fails; the next reading tries again
	uint32_t length = 0;
	uint32_t position = 0; // of the stream
	std::string path;
};

// Puts in the disc that HALVECS_DISC names, or the folder "disc" beside the program. Empty, or one line that says what
// is wrong.
[[nodiscard]] std::string DVDInit();

int32_t DVDConvertPathToEntrynum(const char *path); // -1 when there is no such file
bool DVDOpen(const char *path, DVDFileInfo *file);  // also while the disc is away: it is DVDRead that fails then
bool DVDClose(DVDFileInfo *file);
// Returns when the bytes are there: their number, less than asked for at the end of the file, or -1.
int32_t DVDRead(DVDFileInfo *file, void *destination, uint32_t size, uint32_t offset);
int32_t DVDGetDriveStatus(); // 0 ready, 4 no disc, 11 the last read failed

// The names that lie directly in a folder, in alphabetical order: its files or its folders.
std::vector<std::string> DVDListFolder(const char *path, bool files);
