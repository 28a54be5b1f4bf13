#include "platform/console/nand.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

namespace
{
constexpr const char *HOME = "/data";
// Where "/tmp" lies on the PC. It is emptied at every start, and must never be a folder that somebody else uses.
constexpr const char *TEMPORARY = "/.halvecs-tmp";
// Before the names of files that are being written.
constexpr const char *DRAFT = ".new-";

std::string s_sRoot;
std::string s_sHome; // where the home lies: a player may have put a link in its place, to another disk
std::string s_sCurrent = HOME;
std::string s_sStandIn; // empty while the player's own folder is used

int32_t GetResult(int error)
{
	switch (error)
	{
	case 0:
		return 0;
	case ENOENT:
	case ENOTDIR:
		return NAND_RESULT_NOEXISTS;
	case EEXIST:
		return NAND_RESULT_EXISTS;
	case ENOSPC:
	case EDQUOT:
	case EFBIG:
		return NAND_RESULT_MAXBLOCKS;
	case ENAMETOOLONG:
		return NAND_RESULT_INVALID;
	default:
		return NAND_RESULT_ACCESS;
	}
}

std::string GetFullPath(const char *path)
{
	return *path == '/' ? path : s_sCurrent + "/" + path;
}

// Where a path of the save folder lies on the PC. Every step is looked at: one upward or one through a link would lead
// out.
int32_t GetHostPath(const char *path, std::string *host)
{
	const std::string full = GetFullPath(path);
	const auto isIn = [&](const std::string &folder) { return full == folder || full.starts_with(folder + "/"); };
	const bool isTemporary = isIn("/tmp"), isHome = isIn(HOME);
	*host = isHome ? s_sHome : s_sRoot + (isTemporary ? TEMPORARY : "");
	for (size_t start = isHome ? strlen(HOME) : isTemporary ? 4 : 0, end; start < full.size(); start = end + 1)
	{
		end = std::min(full.find('/', start), full.size());
		const std::string step = full.substr(start, end - start);
		if (step.empty() || step == ".")
			continue;
		if (step[0] == '.')
			return NAND_RESULT_INVALID;
		*host += "/" + step;
		struct stat status;
		if (lstat(host->c_str(), &status) != 0)
		{
			if (const int32_t result = GetResult(errno); result != NAND_RESULT_NOEXISTS)
				return result;
		}
		else if (S_ISLNK(status.st_mode))
			return NAND_RESULT_ACCESS;
	}
	return 0;
}

// The file system keeps a new name only once its folder is written too.
bool FlushFolder(const std::string &file)
{
	const int folder = open(file.substr(0, file.rfind('/')).c_str(), O_RDONLY | O_DIRECTORY);
	const bool flushed = folder >= 0 && (fsync(folder) == 0 || errno == EINVAL); // shared folders may know no flushing
	if (folder >= 0)
		close(folder);
	return flushed;
}

// What failed once stays a failure until it is closed; a replacement is then thrown away.
int32_t NoteFailure(NANDFileInfo *file)
{
	const int32_t result = GetResult(errno);
	if (file->error == 0)
		file->error = result;
	return result;
}

// What a game that was killed had not finished.
void RemoveDrafts()
{
	std::error_code error, ignored;
	auto entry = std::filesystem::recursive_directory_iterator(
	    s_sHome, std::filesystem::directory_options::skip_permission_denied, error);
	for (; entry != std::filesystem::recursive_directory_iterator(); entry.increment(error))
	{
		if (entry->path().filename().string().starts_with(DRAFT))
			std::filesystem::remove(entry->path(), ignored);
	}
}

// Whatever is missing afterwards is an error of the copy, or the old file would be lost with it.
void CopyContents(const char *path, NANDFileInfo *copy)
{
	NANDFileInfo old;
	int32_t result = NANDOpen(path, &old);
	if (result == 0)
	{
		char buffer[4096];
		while ((result = NANDRead(&old, buffer, sizeof(buffer))) > 0)
			NANDWrite(copy, buffer, static_cast<uint32_t>(result));
		NANDClose(&old);
	}
	if (result < 0 && copy->error == 0)
		copy->error = result;
}

// A second game would clear away what the first is writing. The lock ends with the process, however that ends. False
// only when another one holds it: a file system without locks must not keep the player out.
bool Lock(const std::string &path, int &folder)
{
	if (folder >= 0)
		close(folder);
	folder = open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
	return folder < 0 || flock(folder, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}

// Empty, or why nothing can be saved there.
std::string PrepareRoot()
{
	std::error_code error;
	std::filesystem::remove_all(s_sRoot + TEMPORARY, error);
	for (const char *folder : {HOME, TEMPORARY})
	{
		std::filesystem::create_directories(s_sRoot + folder, error);
		if (!error && access((s_sRoot + folder).c_str(), W_OK | X_OK) != 0)
			error.assign(errno, std::generic_category());
		if (error)
			return "Nothing can be saved in " + s_sRoot + ": " + error.message() +
			       " (HALVECS_SAVE names another folder)";
	}
	const std::filesystem::path home = std::filesystem::canonical(s_sRoot + HOME, error);
	s_sHome = error ? s_sRoot + HOME : home.string();
	return "";
}

// A disk that can only be read may still hold the player's games. The banner tells them from somebody else's files.
void CopySaves(const std::filesystem::path &from, const std::filesystem::path &to)
{
	std::error_code error, ignored;
	if (!std::filesystem::exists(from / "banner.bin", ignored))
		return;
	auto entry = std::filesystem::recursive_directory_iterator(
	    from, std::filesystem::directory_options::skip_permission_denied, error);
	for (; entry != std::filesystem::recursive_directory_iterator(); entry.increment(error))
	{
		const std::filesystem::path copy = to / entry->path().lexically_relative(from);
		if (entry->is_directory(ignored) && !entry->is_symlink(ignored))
			std::filesystem::create_directory(copy, ignored);
		else if (entry->is_regular_file(ignored) && !entry->is_symlink(ignored))
			std::filesystem::copy_file(entry->path(), copy, ignored);
	}
}

// False when there is no place for it either. Memory comes first: the disk may be full.
bool UseStandIn()
{
	const std::string before = s_sRoot;
	for (std::string folder : std::array<std::string, 2>{"/dev/shm/halvecs-XXXXXX", "/tmp/halvecs-XXXXXX"})
	{
		if (!mkdtemp(folder.data()))
			continue;
		std::atexit(NANDEnd);
		s_sRoot = s_sStandIn = folder;
		if (PrepareRoot().empty())
		{
			CopySaves(before + HOME, s_sRoot + HOME);
			return true;
		}
		NANDEnd();
	}
	return false;
}

std::string FindSaveFolder()
{
	if (const char *folder = std::getenv("HALVECS_SAVE"); folder && *folder)
		return std::filesystem::absolute(folder).string();
	if (const char *data = std::getenv("XDG_DATA_HOME"); data && *data == '/')
		return std::string(data) + "/halvecs";
	const char *home = std::getenv("HOME");
	return std::string(home ? home : "") + "/.local/share/halvecs";
}
} // namespace

std::string NANDInit()
{
	NANDEnd();
	s_sRoot = FindSaveFolder();
	s_sCurrent = HOME;
	std::error_code ignored;
	std::filesystem::create_directories(s_sRoot, ignored);
	static int root = -1, home = -1; // which several folders may share by a link
	const std::string isRunning =
	    "The game is running already, with its saves in " + s_sRoot + " (HALVECS_SAVE names another folder)";
	if (!Lock(s_sRoot, root))
		return isRunning;
	if (const std::string problem = PrepareRoot(); !problem.empty())
	{
		if (!UseStandIn())
			return problem;
		std::fprintf(stderr, "%s\n", problem.c_str());
	}
	if (!Lock(s_sHome, home))
		return isRunning;
	RemoveDrafts();
	return "";
}

void NANDEnd()
{
	std::error_code ignored;
	if (!s_sStandIn.empty())
		std::filesystem::remove_all(s_sStandIn, ignored);
	s_sStandIn.clear();
}

bool NANDIsForgetful()
{
	return !s_sStandIn.empty();
}

int32_t NANDOpen(const char *path, NANDFileInfo *file)
{
	std::string host;
	uint8_t type = 0;
	int32_t result = NANDGetType(path, &type);
	if (result == 0)
		result = type == 1 ? GetHostPath(path, &host) : NAND_RESULT_INVALID;
	if (result != 0)
		return result;
	*file = {};
	file->stream = std::fopen(host.c_str(), "rb");
	return file->stream ? 0 : GetResult(errno);
}

int32_t NANDOpenForReplacement(const char *path, NANDFileInfo *file, bool keepContents)
{
	std::string host;
	uint8_t type = 0;
	int32_t result = NANDGetType(path, &type);
	if (result == 0 || result == NAND_RESULT_NOEXISTS)
		result = type == 2 ? NAND_RESULT_INVALID : GetHostPath(path, &host);
	if (result != 0)
		return result;

	*file = {};
	file->target = host;
	static int32_t drafts = 0;
	file->draft =
	    host.substr(0, host.rfind('/') + 1) + DRAFT + std::to_string(getpid()) + "-" + std::to_string(++drafts);
	file->stream = std::fopen(file->draft.c_str(), "wbx");
	if (!file->stream)
		return GetResult(errno);

	if (keepContents && type == 1)
		CopyContents(path, file);
	return 0;
}

int32_t NANDClose(NANDFileInfo *file)
{
	const bool replaces = !file->target.empty();
	if (replaces && (std::fflush(file->stream) != 0 || fsync(fileno(file->stream)) != 0))
		NoteFailure(file);
	if (std::fclose(file->stream) != 0)
		NoteFailure(file);
	if (replaces && file->error == 0 && std::rename(file->draft.c_str(), file->target.c_str()) != 0)
		NoteFailure(file);
	if (replaces && file->error == 0 && !FlushFolder(file->target))
		NoteFailure(file);
	if (replaces && file->error != 0)
		unlink(file->draft.c_str());
	const int32_t result = file->error;
	*file = {};
	return result;
}

int32_t NANDRead(NANDFileInfo *file, void *destination, uint32_t size)
{
	const size_t got = std::fread(destination, 1, std::min<uint32_t>(size, INT32_MAX), file->stream);
	return std::ferror(file->stream) ? NoteFailure(file) : static_cast<int32_t>(got);
}

int32_t NANDWrite(NANDFileInfo *file, const void *source, uint32_t size)
{
	if (file->error == 0 && std::fwrite(source, 1, size, file->stream) != size)
		NoteFailure(file);
	return file->error != 0 ? file->error : static_cast<int32_t>(size);
}

int32_t NANDSeek(NANDFileInfo *file, int32_t offset, int32_t origin)
{
	if (std::fseek(file->stream, offset, origin) != 0)
		return errno == EINVAL ? NAND_RESULT_INVALID : NoteFailure(file);
	return static_cast<int32_t>(std::ftell(file->stream));
}

int32_t NANDGetLength(NANDFileInfo *file, uint32_t *length)
{
	struct stat status;
	const bool written = file->target.empty() || std::fflush(file->stream) == 0;
	if (!written || fstat(fileno(file->stream), &status) != 0)
		return NoteFailure(file);
	*length = static_cast<uint32_t>(status.st_size);
	return 0;
}

int32_t NANDDelete(const char *path)
{
	std::string host;
	const int32_t result = GetHostPath(path, &host);
	return result != 0 ? result : GetResult(std::remove(host.c_str()) == 0 ? 0 : errno);
}

int32_t NANDCreateDir(const char *path)
{
	std::string host;
	const int32_t result = GetHostPath(path, &host);
	return result != 0 ? result : GetResult(mkdir(host.c_str(), 0777) == 0 ? 0 : errno);
}

int32_t NANDGetType(const char *path, uint8_t *type)
{
	std::string host;
	const int32_t result = GetHostPath(path, &host);
	struct stat status;
	if (result != 0)
		return result;
	if (lstat(host.c_str(), &status) != 0)
		return GetResult(errno);
	if (!S_ISREG(status.st_mode) && !S_ISDIR(status.st_mode))
		return NAND_RESULT_ACCESS;
	*type = S_ISDIR(status.st_mode) ? 2 : 1;
	return 0;
}

int32_t NANDReadDir(const char *path, std::vector<std::string> *names)
{
	std::string host;
	const int32_t result = GetHostPath(path, &host);
	if (result != 0)
		return result;
	std::error_code error;
	auto entry = std::filesystem::directory_iterator(host, error);
	for (; entry != std::filesystem::directory_iterator(); entry.increment(error))
	{
		if (const std::string name = entry->path().filename(); name[0] != '.')
			names->push_back(name);
	}
	std::sort(names->begin(), names->end());
	return GetResult(error.value());
}

int32_t NANDChangeDir(const char *path)
{
	uint8_t type = 0;
	const int32_t result = NANDGetType(path, &type);
	if (result != 0)
		return result;
	if (type != 2)
		return NAND_RESULT_NOEXISTS;
	s_sCurrent = GetFullPath(path);
	return 0;
}

std::string NANDGetCurrentDir()
{
	return s_sCurrent;
}

std::string NANDGetHomeDir()
{
	return HOME;
}

int32_t NANDCheck(uint32_t blocks, uint32_t files, uint32_t *answer)
{
	struct statvfs status;
	if (statvfs(s_sHome.c_str(), &status) != 0)
		return GetResult(errno);
	const bool fits = uint64_t(status.f_bavail) * status.f_frsize >= uint64_t(blocks) * 16384;
	const bool countsFiles = status.f_files != 0; // some file systems make room for files as they come
	*answer = (fits ? 0 : 4) | (countsFiles && status.f_favail < files ? 8 : 0);
	return 0;
}
