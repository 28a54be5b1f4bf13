#include "disc/maker/DiscMaker.h"

#include "platform/console/nand.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <thread>
#include <vector>

// makedisc <assets> <disc>: copies the text assets as they lie, builds the others, and writes the library of them all.

namespace
{
using Recipe = void (*)(DiscWriter &disc);

// In the order in which they build on each other
constexpr Recipe RECIPES[] = {MakeTextures,   MakeInterface, MakeFonts,   MakeLevelIndex,  MakeSounds, MakeMusic,
                              MakeStartPages, MakeBackdrop,  MakeBanners, MakeHudPreviews, MakeMovie,  MakeLibrary};

// The new disc takes the place of what is there: only of an old one, or somebody's files would be lost.
std::filesystem::path ChooseFolder(const char *argument)
{
	std::filesystem::path folder = std::filesystem::absolute(argument).lexically_normal();
	if (!folder.has_filename())
		folder = folder.parent_path(); // "disc/" is "disc"
	std::error_code error;
	const bool isFree = !std::filesystem::exists(folder) || std::filesystem::is_empty(folder, error);
	if (!isFree && !std::filesystem::exists(folder / "data1.bin"))
		GiveUp(folder, "holds something else than a disc");
	return folder;
}

// The engine writes to the save folder only, so the disc grows as the home in a save folder of its own.
std::filesystem::path OpenWorkshop(const std::filesystem::path &workshop)
{
	std::error_code error;
	std::filesystem::remove_all(workshop, error);
	setenv("HALVECS_SAVE", workshop.c_str(), 1);
	if (const std::string problem = NANDInit(); !problem.empty())
		GiveUp(workshop, problem.c_str());
	return workshop.string() + NANDGetHomeDir();
}
} // namespace

void GiveUp(const std::string &file, const char *reason)
{
	std::fprintf(stderr, "makedisc: %s: %s\n", file.c_str(), reason);
	std::exit(1);
}

void ForEach(size_t count, const std::function<void(size_t)> &work)
{
	std::atomic<size_t> next = 0;
	std::vector<std::jthread> workers;
	for (unsigned i = std::max(1u, std::thread::hardware_concurrency()); i > 0; --i)
		workers.emplace_back(
		    [&]
		    {
			    for (size_t at = next++; at < count; at = next++)
				    work(at);
		    });
}

std::string DiscWriter::GetPath(const char *kind, const std::string &name)
{
	std::error_code error;
	std::filesystem::create_directories(m_Folder / kind, error);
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

int main(int count, char **arguments)
{
	if (count != 3)
	{
		std::fprintf(stderr, "Usage: makedisc <assets> <disc>\n");
		return 1;
	}
	const std::filesystem::path finished = ChooseFolder(arguments[2]);
	const std::filesystem::path workshop = finished.string() + ".new";
	DiscWriter disc(OpenWorkshop(workshop));
	std::error_code error;
	std::filesystem::copy(arguments[1], disc.GetFolder(), std::filesystem::copy_options::recursive, error);
	if (error)
		GiveUp(arguments[1], error.message().c_str());

	for (Recipe recipe : RECIPES)
		recipe(disc);

	std::filesystem::remove_all(finished, error);
	std::filesystem::rename(disc.GetFolder(), finished, error);
	if (error)
		GiveUp(finished, error.message().c_str());
	std::filesystem::remove_all(workshop, error);
	return 0;
}
