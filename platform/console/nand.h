#pragma once

#include <cstdint>
#include <cstdio>
#include <string>
#include <vector>

// The save folder. Paths that begin with "/" count from its root, others from the current folder. The game's home is
// "/data"; what lies in "/tmp" lasts until the next start. No path leaves the save folder, links within it are not
// followed, and names that begin with a dot are its own. Only the home itself may be a link.
//
// Results are 0 or more for success, else one of these.
constexpr int32_t NAND_RESULT_ACCESS = -1; // not allowed, or the disk has failed to do it
constexpr int32_t NAND_RESULT_EXISTS = -6;
constexpr int32_t NAND_RESULT_INVALID = -8;
constexpr int32_t NAND_RESULT_MAXBLOCKS = -9; // the disk is full
constexpr int32_t NAND_RESULT_NOEXISTS = -12;

struct NANDFileInfo
{
	std::FILE *stream = nullptr;
	std::string target; // of a replacement: whose place it takes, and where it is written meanwhile
	std::string draft;
	int32_t error = 0; // the first failure
};

// Uses the folder that HALVECS_SAVE names, or the user's own data folder. Empty, or one line that says why the game
// cannot start. Where nothing can be saved another folder stands in, with what can be read of the old one.
[[nodiscard]] std::string NANDInit();
bool NANDIsForgetful(); // another folder stands in: what is saved lasts until the game ends
void NANDEnd();         // removes the stand-in; an ordinary end of the program does it by itself

int32_t NANDOpen(const char *path, NANDFileInfo *file); // for reading
// Writes a new file beside the old one; closing puts it in its place, unless something failed. Whatever happens, at
// whatever moment, there is the old file or the new one, whole.
int32_t NANDOpenForReplacement(const char *path, NANDFileInfo *file, bool keepContents);
int32_t NANDClose(NANDFileInfo *file); // the first failure since it was opened: what was read is not all then
int32_t NANDRead(NANDFileInfo *file, void *destination, uint32_t size);
int32_t NANDWrite(NANDFileInfo *file, const void *source, uint32_t size);
int32_t NANDSeek(NANDFileInfo *file, int32_t offset, int32_t origin); // returns the new position
int32_t NANDGetLength(NANDFileInfo *file, uint32_t *length);

int32_t NANDDelete(const char *path);
int32_t NANDCreateDir(const char *path);
int32_t NANDGetType(const char *path, uint8_t *type); // 1 a file, 2 a folder
int32_t NANDReadDir(const char *path, std::vector<std::string> *names);
int32_t NANDChangeDir(const char *path);
std::string NANDGetCurrentDir();
std::string NANDGetHomeDir();

// Whether that much more would fit. Answer bit 4: too few blocks of 16 KiB are free; bit 8: too few files.
int32_t NANDCheck(uint32_t blocks, uint32_t files, uint32_t *answer);
