/*
 * Lists a folder's files once, in DVDInit, and answers every later lookup from that sorted table,
 * so a file added afterwards is not found until DVDInit runs again. DVDOpen turns a path into a
 * key, finds its entry by binary search and fills in the DVDFileInfo that DVDRead and DVDClose
 * work on. A failed read drops the stream but keeps the path, from which the next read opens it
 * anew. The outcome of the last read, of whichever file, is shared through s_bReadFailed with
 * DVDGetDriveStatus.
 */
#include "platform/console/dvd.h"

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <set>
#include <sys/stat.h>

namespace
{
struct DiscFile
{
	// As long as the path below the root, byte for byte; DVDListFolder counts on that.
	std::string key; // the path within the disc in small letters
	std::string path;
	uint32_t length; // when the disc was put in
};

constexpr int32_t READY = 0, NO_DISC = 4, CANNOT_READ = 11;

std::filesystem::path s_Root;
std::vector<DiscFile> s_Files; // sorted by key; the index is the entry number
bool s_bReadFailed = false;

// "\Data/./A.bin" becomes "data/a.bin". A ".." stays as it is and so matches no key.
std::string MakeKey(const char *path)
{
	std::string key;
	while (*path)
	{
		const size_t length = strcspn(path, "/\\");
		const std::string part(path, length);
		path += length + (path[length] != 0);
		if (!part.empty() && part != ".")
			key += (key.empty() ? "" : "/") + part;
	}
	std::transform(key.begin(), key.end(), key.begin(), [](unsigned char c) { return std::tolower(c); });
	return key;
}

// A link may only lead to another place of the disc.
bool LiesOnDisc(const std::filesystem::directory_entry &entry)
{
	if (!entry.is_symlink())
		return true;
	std::error_code error;
	const std::filesystem::path target = std::filesystem::canonical(entry.path(), error);
	// Compared part by part, not letter by letter: with the root /games/disc, a target in
	// /games/disc2 is outside.
	return !error && std::mismatch(s_Root.begin(), s_Root.end(), target.begin(), target.end()).first == s_Root.end();
}
} // namespace

std::string DVDInit()
{
	s_Files.clear();
	s_bReadFailed = false;
	std::error_code error;
	const char *folder = std::getenv("HALVECS_DISC");
	const std::filesystem::path named =
	    folder && *folder ? std::filesystem::path(folder)
	                      : std::filesystem::read_symlink("/proc/self/exe", error).parent_path() / "disc";
	// On failure the root is empty and so is the list, which ends in the message below.
	s_Root = std::filesystem::canonical(named, error);
	auto entry = std::filesystem::recursive_directory_iterator(
	    s_Root, std::filesystem::directory_options::skip_permission_denied, error);
	for (; entry != std::filesystem::recursive_directory_iterator(); entry.increment(error))
	{
		if (entry->is_regular_file(error) && LiesOnDisc(*entry))
			s_Files.push_back({MakeKey(entry->path().lexically_relative(s_Root).c_str()), entry->path().string(),
			                   static_cast<uint32_t>(entry->file_size(error))});
	}
	std::sort(s_Files.begin(), s_Files.end(), [](const DiscFile &a, const DiscFile &b) { return a.key < b.key; });
	// Without one of the two no asset is ever found.
	if (DVDConvertPathToEntrynum("data1.bin") < 0 && DVDConvertPathToEntrynum("libs.txt") < 0)
		return "The game's data is not there: " + named.string() + " (HALVECS_DISC names another folder)";
	return "";
}

int32_t DVDConvertPathToEntrynum(const char *path)
{
	const std::string key = MakeKey(path);
	// Gives the first key that is not smaller, which may be another file's, hence the comparison
	// after it.
	const auto file = std::lower_bound(s_Files.begin(), s_Files.end(), key,
	                                   [](const DiscFile &a, const std::string &b) { return a.key < b; });
	return file != s_Files.end() && file->key == key ? static_cast<int32_t>(file - s_Files.begin()) : -1;
}

bool DVDOpen(const char *path, DVDFileInfo *file)
{
	const int32_t entry = DVDConvertPathToEntrynum(path);
	if (entry < 0)
		return false;
	const DiscFile &known = s_Files[entry];
	*file = {nullptr, known.length, 0, known.path};
	file->stream = std::fopen(known.path.c_str(), "rb");
	if (!file->stream) // another error than these may pass, and reading tries again
		return (errno != ENOENT && errno != EACCES) || DVDGetDriveStatus() == NO_DISC;

	struct stat status;
	// Lengths and offsets have 32 bits, so a larger file is refused.
	if (fstat(fileno(file->stream), &status) != 0 || status.st_size > UINT32_MAX)
	{
		DVDClose(file);
		return false;
	}
	file->length = static_cast<uint32_t>(status.st_size);
	return true;
}

bool DVDClose(DVDFileInfo *file)
{
	const bool closed = !file->stream || std::fclose(file->stream) == 0;
	*file = {};
	return closed;
}

int32_t DVDRead(DVDFileInfo *file, void *destination, uint32_t size, uint32_t offset)
{
	if (!file->stream)
	{
		file->stream = std::fopen(file->path.c_str(), "rb");
		file->position = 0;
	}
	// Seeking to where the stream stands would throw its read-ahead away.
	const bool ready = file->stream && (file->position == offset || std::fseek(file->stream, offset, SEEK_SET) == 0);
	// Capped so that the number of bytes fits the signed result.
	const size_t got = ready ? std::fread(destination, 1, std::min<uint32_t>(size, INT32_MAX), file->stream) : 0;
	file->position = offset + static_cast<uint32_t>(got);
	// Fewer bytes at the end of the file are no failure; only the stream's error mark is.
	s_bReadFailed = !ready || std::ferror(file->stream);
	if (!s_bReadFailed)
		return static_cast<int32_t>(got);

	// The stream of a drive that was pulled out stays dead when the drive is back.
	if (file->stream)
		std::fclose(file->stream);
	file->stream = nullptr;
	return -1;
}

int32_t DVDGetDriveStatus()
{
	std::error_code error;
	if (!std::filesystem::is_directory(s_Root, error))
		return NO_DISC;
	return s_bReadFailed ? CANNOT_READ : READY;
}

std::vector<std::string> DVDListFolder(const char *path, bool files)
{
	std::string folder = MakeKey(path);
	if (!folder.empty())
		folder += '/';
	std::set<std::string> names;
	for (const DiscFile &file : s_Files)
	{
		if (file.key.compare(0, folder.size(), folder) != 0)
			continue;
		// The key finds the folder, the path gives the name in its own letter case. For "a", the
		// path "/d/A/B/c.txt" and the key "a/b/c.txt" it starts at 12 - 9 + 2 = 5: "B/c.txt".
		const std::string below = file.path.substr(file.path.size() - file.key.size() + folder.size());
		const size_t end = below.find('/');
		// No slash left means a file, otherwise the first part is a folder; the set keeps one of
		// each name.
		if (files == (end == std::string::npos))
			names.insert(below.substr(0, end));
	}
	return {names.begin(), names.end()};
}
