#include "disc/maker/DiscMaker.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <vector>

// makedisc <assets> <disc>: copies the text assets as they lie, builds the others, and writes the library of them all.

namespace
{
using Recipe = void (*)(DiscWriter &disc);

// One line for each recipe, in the order in which they build on each other.
const std::vector<Recipe> recipes = {MakeTextures, MakeFonts, MakeSounds, MakeMusic};

[[noreturn]] void GiveUp(const std::filesystem::path &file, const char *reason)
{
	std::fprintf(stderr, "makedisc: %s: %s\n", file.c_str(), reason);
	std::exit(1);
}
} // namespace

DiscWriter::DiscWriter(const std::filesystem::path &folder) : m_Folder(folder)
{
	std::error_code error;
	std::filesystem::remove_all(folder, error);
	if (!std::filesystem::create_directories(folder, error))
		GiveUp(folder, "cannot be made");
}

std::string DiscWriter::GetPath(const char *kind, const char *name)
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
		GiveUp(file, "is there already: two recipes, or a recipe and a text asset, make the same file");
	std::ofstream stream(file, std::ios::binary);
	stream.write(static_cast<const char *>(data), static_cast<std::streamsize>(size));
	stream.close();
	if (!stream)
		GiveUp(file, "cannot be written");
}

int main(int count, char **arguments)
{
	if (count != 3)
	{
		std::fprintf(stderr, "Usage: makedisc <assets> <disc>\n");
		return 1;
	}
	DiscWriter disc(arguments[2]);
	std::error_code error;
	std::filesystem::copy(arguments[1], disc.GetFolder(), std::filesystem::copy_options::recursive, error);
	if (error)
		GiveUp(arguments[1], error.message().c_str());

	for (Recipe recipe : recipes)
		recipe(disc);
	return 0;
}
