/*
 * Joins many records into one file behind a table of their places, and lists the finished disc in
 * an index. The index is filled from the folder as it lies, so MakeLibrary has to run after all
 * that puts files there. A failed write ends the run through GiveUp.
 */
#include "disc/maker/Library.h"

#include "disc/maker/DiscMaker.h"
#include "engine/files/KRResourceFile.h"
#include "engine/files/KRTOC.h"
#include "engine/files/KRTypedIO.h"
#include "engine/files/KRURLIndex.h"
#include "engine/foundation/KRText.h"

#include <map>

void WriteDataIndex(DiscWriter &disc, const std::string &name, const std::vector<DataRecord> &records)
{
	KRTOC contents;
	std::string data;
	for (const DataRecord &record : records)
	{
		// The offset is the size of the data so far, so it is taken before the bytes are added:
		// records of 10 and 6 bytes start at 0 and 10.
		contents.m_Records.push_back(
		    {record.fileName, static_cast<uint32_t>(data.size()), static_cast<uint32_t>(record.bytes.size()), 0});
		data += record.bytes;
	}

	// Not packed: unpacking takes longer than reading, and the maker would pack at every build.
	const std::string path = disc.GetPath("bdi", name);
	KRFile file(path.c_str(), "wb");
	const uint32_t sizes[] = {static_cast<uint32_t>(data.size()), 0};
	const bool written = WriteKRString(&file, name.c_str()) && contents.Write(&file) &&
	                     WriteUInt32(&file, sizes, 2) != 0 && WriteBuffer(&file, data.data(), sizes[0]) == sizes[0];
	// Close stands first, so that the file is closed even after a failed write.
	if (!file.Close() || !written)
		GiveUp(path, "cannot be written");
}

void ListDisc(const DiscWriter &disc, KRURLIndex &library)
{
	std::map<std::string, std::filesystem::path> known;
	for (const std::filesystem::path &file : ListFiles(disc.GetFolder()))
	{
		// Folders do not count here: "a/Rock.wtx" and "b/rock.wtx" clash.
		const std::string name = LowerCase(file.filename());
		if (const auto [other, isNew] = known.emplace(name, file); !isNew)
			GiveUp(file, ("has the same kind and name as " + other->second.string()).c_str());

		const std::string kind = ExtractFileExtension(file.c_str()), folder = file.parent_path() / "";
		library.ProvideVolume(kind.c_str(), folder.c_str())->AddStreamElement(file.c_str(), true);
	}
}

void MakeLibrary(DiscWriter &disc)
{
	KRURLIndex library("data");
	// Listed before data1.bin is opened, so that the library does not find itself.
	ListDisc(disc, library);

	const KRURL locator("data1.bin");
	KRResourceFile file(&locator, "wb");
	const KRFileType type = KRFILE_STREAM;
	const uint32_t count = 1;
	const bool written = WriteKRFileType(&file, &type) != 0 && WriteUInt32(&file, &count) != 0 && library.Write(&file);
	if (!file.Close() || !written)
		GiveUp("data1.bin", "cannot be written");
}
