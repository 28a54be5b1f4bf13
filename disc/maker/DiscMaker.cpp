/*
 * Writes a disc's files into a folder, lists and reads sources, spreads work over threads and
 * keeps results in a cache for later runs. A cache entry lies under a name and a fingerprint of
 * its inputs. If it is there, its time is renewed and the work is skipped; else the work runs, its
 * result is stored and the oldest entries of that name are dropped. A failure to store only means
 * doing the work again, so it is passed over, while an unreadable source or a file made twice ends
 * the program.
 */
#include "disc/maker/DiscMaker.h"

#include "disc/maker/Fingerprint.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <optional>
#include <sstream>
#include <thread>
#include <unistd.h>
#include <utility>

namespace
{
// Without running destructors, for other threads may be at work.
[[noreturn]] void Stop(const std::string &why)
{
	std::fprintf(stderr, "makedisc: %s\n", why.c_str());
	std::_Exit(1);
}

// Gives nothing only if the file cannot be opened; an empty file gives an empty string.
std::optional<std::string> TryToRead(const std::filesystem::path &file)
{
	const std::ifstream stream(file, std::ios::binary);
	if (!stream)
		return std::nullopt;
	std::ostringstream bytes;
	bytes << stream.rdbuf();
	return bytes.str();
}

// Several makers may share a cache, so an entry grows under another name and appears whole or not at all.
std::filesystem::path GetGrowingName(const std::filesystem::path &entry)
{
	return entry.string() + "." + std::to_string(getpid());
}

void NoteUse(const std::filesystem::path &entry)
{
	// The time of writing stands for the time of last use, by which DropOldEntries decides. An
	// error merely makes the entry look older.
	std::error_code error;
	std::filesystem::last_write_time(entry, std::filesystem::file_time_type::clock::now(), error);
}

// A second name for the file, or where there cannot be one, a copy. Nobody changes a file of the disc.
bool Share(const std::filesystem::path &file, const std::filesystem::path &name)
{
	std::error_code error;
	std::filesystem::create_directories(name.parent_path(), error);
	// Neither the link nor the copy replaces a file, so a name already taken gives false.
	// CachedFiles relies on this to notice two recipes for one file.
	std::filesystem::create_hard_link(file, name, error);
	return !error || std::filesystem::copy_file(file, name, error);
}

void StoreEntry(const std::filesystem::path &entry, const std::string &bytes)
{
	std::error_code error;
	std::filesystem::create_directories(entry.parent_path(), error);
	const std::filesystem::path growing = GetGrowingName(entry);
	std::ofstream stream(growing, std::ios::binary);
	stream << bytes;
	stream.close();
	// Checked after closing, when the buffered bytes have been written too, so a partial entry
	// does not get its final name.
	if (stream)
		std::filesystem::rename(growing, entry, error);
}

void DropOldEntries(const std::filesystem::path &folder)
{
	constexpr size_t MOST_ENTRIES = 12;
	std::error_code error;
	std::vector<std::pair<std::filesystem::file_time_type, std::filesystem::path>> entries;
	for (const auto &entry : std::filesystem::directory_iterator(folder, error))
		entries.emplace_back(entry.last_write_time(error), entry.path());
	// Sorting through reverse iterators puts the newest first, and all after the twelfth go.
	std::sort(entries.rbegin(), entries.rend());
	for (size_t i = MOST_ENTRIES; i < entries.size(); ++i)
		std::filesystem::remove_all(entries[i].second, error);
}
} // namespace

std::vector<std::filesystem::path> ListFiles(const std::filesystem::path &folder)
{
	std::vector<std::filesystem::path> files;
	for (const auto &entry : std::filesystem::recursive_directory_iterator(folder))
	{
		if (entry.is_regular_file())
			files.push_back(entry.path().lexically_relative(folder));
	}
	// Folders are read in no fixed order. Sorting makes the list repeatable, and CachedFiles needs
	// it for its binary search.
	std::sort(files.begin(), files.end());
	return files;
}

std::vector<std::filesystem::path> ListTexts(const std::filesystem::path &folder)
{
	std::vector<std::filesystem::path> files = ListFiles(folder);
	std::erase_if(files, [](const std::filesystem::path &file) { return file.extension() != ".txt"; });
	return files;
}

std::string ReadBytes(const std::filesystem::path &file)
{
	const std::optional<std::string> bytes = TryToRead(file);
	if (!bytes)
		GiveUp(file, "cannot be read");
	return *bytes;
}

void GiveUp(const std::string &file, const char *reason)
{
	Stop(file + ": " + reason);
}

void StopAtMistake(const std::string &mistake)
{
	if (!mistake.empty())
		Stop(mistake);
}

void ForEach(size_t count, const std::function<void(size_t)> &work)
{
	std::atomic<size_t> next = 0;
	// Declared after next, so its threads are joined before next is gone, and ForEach returns only
	// when all work is done. Each number is taken once, in no fixed order, and work must bear
	// being called from several threads at once.
	std::vector<std::jthread> workers;
	for (unsigned i = std::max(1u, std::thread::hardware_concurrency()); i > 0; --i)
		workers.emplace_back(
		    [&]
		    {
			    for (size_t at = next++; at < count; at = next++)
				    work(at);
		    });
}

DiscWriter::DiscWriter(std::filesystem::path sources, std::filesystem::path folder, std::filesystem::path cache)
    : m_Sources(std::move(sources)), m_Folder(std::move(folder)), m_Cache(std::move(cache))
{
}

std::string DiscWriter::GetPath(const char *kind, const std::string &name)
{
	std::error_code error;
	std::filesystem::create_directories(m_Folder / kind, error);
	// The path is relative to the disc: "wtx" and "halvecs" give wtx/halvecs.wtx.
	return std::string(kind) + "/" + name + "." + kind;
}

void DiscWriter::WriteBytes(const std::string &path, const void *data, size_t size)
{
	const std::filesystem::path file = m_Folder / path;
	std::error_code error;
	std::filesystem::create_directories(file.parent_path(), error);
	if (std::filesystem::exists(file))
		GiveUp(path, "is there already: two recipes, or a recipe and a text asset, make the same file");
	std::ofstream stream(file, std::ios::binary);
	stream.write(static_cast<const char *>(data), static_cast<std::streamsize>(size));
	stream.close();
	if (!stream)
		GiveUp(path, "cannot be written");
}

std::string DiscWriter::Cached(const std::string &name, const Fingerprint &inputs,
                               const std::function<std::string()> &work)
{
	// The fingerprint must cover all that the work depends on, or an outdated result would be
	// found here.
	const std::filesystem::path entry = m_Cache / name / inputs.GetText();
	if (const std::optional<std::string> known = TryToRead(entry))
	{
		NoteUse(entry);
		return *known;
	}
	const std::string bytes = work();
	StoreEntry(entry, bytes);
	DropOldEntries(entry.parent_path());
	return bytes;
}

// The entry is a folder with the files that the work added.
void DiscWriter::CachedFiles(const std::string &name, const Fingerprint &inputs, const std::function<void()> &work)
{
	const std::filesystem::path entry = m_Cache / name / inputs.GetText();
	if (std::filesystem::is_directory(entry))
	{
		NoteUse(entry);
		for (const std::filesystem::path &file : ListFiles(entry))
		{
			if (!Share(entry / file, m_Folder / file))
				GiveUp(file, "cannot be taken from the cache, or two recipes make it");
		}
		return;
	}

	// Files that are new after the work are taken for its own, so nothing else may write to the
	// folder meanwhile.
	const std::vector<std::filesystem::path> before = ListFiles(m_Folder);
	work();
	const std::filesystem::path growing = GetGrowingName(entry);
	bool isWhole = true;
	for (const std::filesystem::path &file : ListFiles(m_Folder))
	{
		if (!std::binary_search(before.begin(), before.end(), file))
			isWhole &= Share(m_Folder / file, growing / file);
	}
	std::error_code error;
	// If another maker was quicker, renaming onto its filled folder fails and our copy is removed
	// below. After a successful renaming nothing is left there to remove.
	if (isWhole)
		std::filesystem::rename(growing, entry, error);
	std::filesystem::remove_all(growing, error);
	DropOldEntries(entry.parent_path());
}
