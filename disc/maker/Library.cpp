#include "disc/maker/DiscMaker.h"

#include "engine/files/KRResourceFile.h"
#include "engine/files/KRTOC.h"
#include "engine/files/KRTypedIO.h"
#include "engine/files/KRURLIndex.h"
#include "engine/foundation/KRText.h"

#include <map>
#include <set>
#include <vector>

void MakeLevelIndex(DiscWriter &disc)
{
	constexpr const char *LEVEL = "training";
	const std::set<std::string> kinds = {"msb", "mtb", "wtx"};
	KRTOC contents;
	std::string data;
	for (const std::filesystem::path &file : ListFiles(disc.GetFolder()))
	{
		if (!kinds.contains(ExtractFileExtension(file.c_str())))
			continue;
		const size_t offset = data.size();
		data += ReadBytes(disc.GetFolder() / file);
		contents.m_Records.push_back(
		    {file.filename(), static_cast<uint32_t>(offset), static_cast<uint32_t>(data.size() - offset), 0});
	}
	const std::string packed = Pack(data);

	const std::string path = disc.GetPath("bdi", LEVEL);
	KRFile file(path.c_str(), "wb");
	const uint32_t sizes[] = {static_cast<uint32_t>(data.size()), static_cast<uint32_t>(packed.size())};
	const bool written = WriteKRString(&file, LEVEL) && contents.Write(&file) && WriteUInt32(&file, sizes, 2) != 0 &&
	                     WriteBuffer(&file, packed.data(), sizes[1]) == sizes[1];
	if (!file.Close() || !written)
		GiveUp(path, "cannot be written");
}

void MakeLibrary(DiscWriter &disc)
{
	KRURLIndex library("data");
	std::map<std::string, std::filesystem::path> known;
	for (const std::filesystem::path &file : ListFiles(disc.GetFolder()))
	{
		const std::string name = LowerCase(file.filename());
		if (const auto [other, isNew] = known.emplace(name, file); !isNew)
			GiveUp(file, ("has the same kind and name as " + other->second.string()).c_str());

		const std::string kind = ExtractFileExtension(file.c_str()), folder = file.parent_path() / "";
		library.ProvideVolume(kind.c_str(), folder.c_str())->AddStreamElement(file.c_str(), true);
	}

	const KRURL locator("data1.bin");
	KRResourceFile file(&locator, "wb");
	const KRFileType type = KRFILE_STREAM;
	const uint32_t count = 1;
	const bool written = WriteKRFileType(&file, &type) != 0 && WriteUInt32(&file, &count) != 0 && library.Write(&file);
	if (!file.Close() || !written)
		GiveUp("data1.bin", "cannot be written");
}
