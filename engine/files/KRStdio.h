#pragma once

#include <cstdint>
#include <string>

class KRFile;
class KRStringList;

// Files in the manner of the C library, for code that writes text or raw blocks. Modes and origins are the C library's.

KRFile *KRfopen(const char *path, const char *mode); // null when it cannot be opened; KRfclose frees it
[[nodiscard]] int32_t KRfclose(KRFile *file);        // 0 when everything written has arrived
uint32_t KRfread(void *buffer, uint32_t itemSize, uint32_t count, KRFile *file);
uint32_t KRfwrite(const void *buffer, uint32_t itemSize, uint32_t count, KRFile *file);
int32_t KRfseek(KRFile *file, int32_t offset, int32_t origin); // 0 for success, as the next three
int32_t KRfsetpos(KRFile *file, const uint32_t *position);
int32_t KRfflush(KRFile *file);
int32_t KRfeof(KRFile *file); // other than 0 at the end
uint32_t KRftell(KRFile *file);
[[gnu::format(printf, 2, 3)]] uint32_t KRfprintf(KRFile *file, const char *format, ...);

bool WriteTextFile(const std::string &path, const std::string &text); // false after a complaint

uint32_t KRFileSize(KRFile *file);
uint32_t KRFileSize(const char *path);
// The whole file in one new block, with room before and after it that is filled with zeros; KRfreeWii frees it.
void *KRFileLoad(const char *path, const char *mode, uint32_t *size, uint32_t before, uint32_t after);

bool KRFileExists(const char *path); // on the disc or in the save folder; a folder is no file
bool KRFileObtainMachinePath(const char *path, std::string *output);

// Appends what lies directly in a folder of the disc, named with the folder in front: "wtx/" gives "wtx/rock.wtx" and
// "" gives "./setup.txt". Returns how many names the list then holds.
uint32_t ResolveFileSystemElements(const char *folder, KRStringList *names, bool files, bool folders);
