/*
 * Finds assets by kind and name in a list of libraries, and loads, opens or creates them.
 * Libraries come from binary files, scripts or folders and are kept by priority, with one
 * reference for each place that holds them. Adding, removing or setting a library notes a change
 * in KRURLList, and ResolveAsset rebuilds its hash table when that count differs from the one it
 * was built at. What it finds is a locator, from which AcquireAsset loads shared bytes and
 * OpenFile opens a file.
 */
#include "engine/files/KRAssetManager.h"

#include "engine/files/KRCustomResource.h"
#include "engine/files/KRResourceFile.h"
#include "engine/files/KRStdio.h"
#include "engine/files/KRTypedIO.h"
#include "engine/files/KRURLIndex.h"
#include "engine/foundation/KRMemory.h"
#include "engine/foundation/KRText.h"
#include "engine/foundation/Numbers.h"
#include "platform/console/nand.h"

#include <algorithm>
#include <bit>
#include <sstream>

KRAssetManager *gAssetManager = nullptr;

namespace
{
// The same for texts that differ in letter case only.
uint32_t Hash(const char *kind, const char *name)
{
	// This is FNV-1a with bit 0x20 set in each character: 'W' (0x57) and 'w' (0x77) hash alike.
	// Some other signs fall together too, such as '@' and '`', so a match must still be compared
	// as text.
	uint32_t hash = 2166136261u;
	for (const char *text : {kind, name})
	{
		for (; *text; ++text)
			hash = (hash ^ (*text | 0x20)) * 16777619u;
		// Counts as a zero byte after each text, so that "ab" with "c" and "a" with "bc" differ.
		hash *= 16777619u;
	}
	return hash;
}
} // namespace

void KRAssetManager::SearchTable::Build(const std::vector<const KRURLIndex *> &libraries)
{
	m_Elements.clear();
	for (const KRURLIndex *library : libraries)
	{
		for (const KRURLVolume *volume : library->GetVolumes())
		{
			for (const KRURL &url : volume->m_Elements.GetElements())
				m_Elements.push_back({Hash(volume->GetResourceName().c_str(), url.name.c_str()), -1, volume, &url});
		}
	}

	// From the last to the first, so that what is searched first also stands first.
	m_First.assign(std::bit_ceil(m_Elements.size() * 2 + 1), -1);
	for (size_t i = m_Elements.size(); i-- > 0;)
	{
		// The size is a power of two, so the mask keeps the low bits of the hash: 3 elements give
		// bit_ceil(7) = 8 places and the mask 7. Without elements one place is left, and Resolve
		// needs no special case.
		int32_t &first = m_First[m_Elements[i].hash & (m_First.size() - 1)];
		m_Elements[i].next = first;
		first = static_cast<int32_t>(i);
	}
}

bool KRAssetManager::SearchTable::Resolve(const char *kind, const char *name, KRURL *locator, KRFileType type,
                                          bool ignoreCase) const
{
	const uint32_t hash = Hash(kind, name);
	const KRURLVolume *passed = nullptr; // only the first element of a name counts in each volume
	for (int32_t i = m_First[hash & (m_First.size() - 1)]; i >= 0; i = m_Elements[i].next)
	{
		const Element &element = m_Elements[i];
		if (element.hash != hash || element.volume == passed || (type != KRFILE_ANY && element.url->type != type) ||
		    StringCompare(element.url->name.c_str(), name, ignoreCase) != 0 ||
		    StringCompare(element.volume->GetResourceName().c_str(), kind, ignoreCase) != 0)
			continue;
		// Without a locator the match itself is the answer. Otherwise an element whose locator
		// cannot be defined is passed over, and the search goes on in later volumes.
		if (!locator ||
		    locator->Define(*element.url, element.volume->GetPath(), element.volume->GetResourceName().c_str()))
			return true;
		passed = element.volume;
	}
	return false;
}

KRAssetManager::KRAssetManager(const char *name, const char *libraryScript) : KRResource(KRRESOURCE_ASSETMANAGER, name)
{
	LoadLibrary("data1.bin", 0);
	LoadLibrary(libraryScript, 0);
	gAssetManager = this;
}

KRAssetManager::~KRAssetManager()
{
	gAssetManager = nullptr;
	for (const Input &input : m_Inputs)
		input.library->Release();
	SetOutputLibrary(nullptr);
}

void KRAssetManager::SetOutputLibrary(KRURLIndex *library)
{
	// Taken before the old reference is given back, so that setting the same library again does
	// not destroy it.
	if (library)
		library->AddRef();
	if (m_pOutputLibrary)
		m_pOutputLibrary->Release();
	m_pOutputLibrary = library;
	KRURLList::NoteChange();
}

std::vector<const KRURLIndex *> KRAssetManager::GetLibraries() const
{
	std::vector<const KRURLIndex *> libraries;
	for (const Input &input : m_Inputs)
		libraries.push_back(input.library);
	if (m_pOutputLibrary)
		libraries.push_back(m_pOutputLibrary);
	return libraries;
}

bool KRAssetManager::ResolveAsset(const char *kind, const char *name, KRURL *locator, KRFileType type,
                                  bool ignoreCase) const
{
	if (!kind || !name)
		return false;
	// Built on demand: ten libraries added in a row cost one build, at the next search.
	if (m_nTableChanges != KRURLList::GetChanges())
	{
		m_Table.Build(GetLibraries());
		m_nTableChanges = KRURLList::GetChanges();
	}
	return m_Table.Resolve(kind, name, locator, type, ignoreCase);
}

bool KRAssetManager::AssetExists(const char *kind, const char *name, KRURL *locator, KRFileType type,
                                 bool ignoreCase) const
{
	return ResolveAsset(kind, name, locator, type, ignoreCase);
}

bool KRAssetManager::ResolveExternalAbsolutePath(const char *kind, const char *name, std::string *path,
                                                 bool ignoreCase) const
{
	// Only elements of the type KRFILE_STREAM are asked for. The caller's path is overwritten even
	// when nothing is found.
	KRURL locator;
	const bool found = ResolveAsset(kind, name, &locator, KRFILE_STREAM, ignoreCase);
	*path = locator.name;
	return found;
}

bool KRAssetManager::ListAssets(const char *kind, KRStringList *names) const
{
	if (!kind || !names || !m_pOutputLibrary)
		return false;
	m_pOutputLibrary->ListElements(kind, names, false);
	for (const Input &input : m_Inputs)
		input.library->ListElements(kind, names, false);
	return true;
}

const void *KRAssetManager::AcquireAsset(const char *kind, const char *name, uint32_t *size)
{
	// An asset in memory gets one more reference; a newly loaded one comes with the reference that
	// the caller gives back later. When there is no such asset, *size keeps its old value.
	KRCustomResource *asset = KRCustomResource::Find(kind, name, true);
	if (asset)
	{
		asset->AddRef();
	}
	else
	{
		KRURL locator;
		KRResource *resource = nullptr;
		if (!ResolveAsset(kind, name, &locator) ||
		    !KRResourceFile::LoadKRResource(&locator, KRRESOURCE_CUSTOM, &resource))
			return nullptr;
		asset = static_cast<KRCustomResource *>(resource);
	}
	if (size)
		*size = asset->GetSize();
	if (asset->GetData())
		return asset->GetData();
	asset->Release(); // an empty file: the caller would have nothing to give back
	return nullptr;
}

bool KRAssetManager::ReleaseAsset(const void *asset)
{
	KRCustomResource *resource = KRCustomResource::Find(asset);
	return resource && resource->Release();
}

KRResourceFile *KRAssetManager::OpenFile(const char *kind, const char *name, const char *mode)
{
	KRURL locator;
	if (!ResolveAsset(kind, name, &locator))
		return nullptr;
	auto file = std::make_unique<KRResourceFile>(&locator, mode);
	return file->IsValid() ? file.release() : nullptr;
}

void KRAssetManager::CloseFile(KRResourceFile *file)
{
	delete file;
}

KRResourceFile *KRAssetManager::OpenOutputFile(const char *kind, const char *name, const char *libraryName, bool)
{
	if (!libraryName && m_pOutputLibrary)
		libraryName = m_pOutputLibrary->GetResourceName().c_str();
	const KRURLIndex *library = GetLibrary(libraryName, false, true);
	KRURLVolume *volume = library ? library->GetVolume(kind, nullptr, true) : nullptr;
	if (!volume)
		return nullptr;

	KRURL locator;
	locator.Define(KRURL(name), volume->GetPath() ? volume->GetPath() : "", kind);
	// It is written to the save folder, which does not have the disc's folders yet.
	for (size_t end = locator.name.find('/'); end != std::string::npos; end = locator.name.find('/', end + 1))
		NANDCreateDir(locator.name.substr(0, end).c_str());
	auto file = std::make_unique<KRResourceFile>(&locator, "wb");
	if (!file->IsValid())
		return nullptr;
	// Only a name that is not found yet is entered, and only once the file is open, so a failed
	// opening leaves no element behind.
	if (!AssetExists(kind, name))
		volume->AddStreamElement(locator.name.c_str(), true);
	return file.release();
}

bool KRAssetManager::CloseOutputFile(KRResourceFile *file)
{
	// Closed before deleting, because the result of Close tells whether the writing succeeded; the
	// file object is gone either way.
	const bool written = file && file->Close();
	delete file;
	return written;
}

bool KRAssetManager::LoadLibrary(const char *path, SearchPriority priority)
{
	const std::string extension = ExtractFileExtension(path);
	if (StringCompare(extension.c_str(), "txt", true) == 0)
		return AddLibrarysFromScript(path, priority);
	if (StringCompare(extension.c_str(), "bin", true) != 0)
		return false;
	const KRURL locator(path);
	KRResourceFile file(&locator, "rb");
	return file.IsValid() && ReadBinaryAssetLibrary(&file, priority, nullptr);
}

bool KRAssetManager::ReadBinaryAssetLibrary(KRResourceFile *file, SearchPriority priority,
                                            std::vector<KRURLIndex *> *libraries)
{
	KRFileType type;
	ReadKRFileType(file, &type);
	if (type < KRFILE_STREAM || type > KRFILE_RANGE)
		return RefuseFile(file, "not a library");
	KRFile *data = nullptr;
	if (type == KRFILE_RANGE)
	{
		std::string path;
		if (!ReadKRString(file, &path))
			return RefuseFile(file, "a cut library");
		// The ranges lie in this second file, which stays open as long as the manager lives. It is
		// held by pointer, so growing the list does not move it.
		m_OpenFiles.push_back(std::make_unique<KRFile>(path.c_str(), "rb"));
		data = m_OpenFiles.back().get();
	}
	uint32_t count;
	if (!ReadCount(file, &count, 12))
		return RefuseFile(file, "a cut library");
	// All or nothing: libraries are added only after the last one was read whole, so damage in the
	// third keeps out the first two as well.
	std::vector<KRURLIndex *> read;
	bool whole = true;
	for (uint32_t i = 0; i < count && whole; ++i)
	{
		read.push_back(new KRURLIndex(nullptr));
		whole = read.back()->Read(file);
	}
	for (KRURLIndex *library : read)
	{
		if (whole)
		{
			for (KRURLVolume *volume : library->GetVolumes())
				volume->m_Elements.MapToFile(data);
			AddInputLibrary(library, priority);
			if (library == read.front())
				SetOutputLibrary(library);
			if (libraries)
				libraries->push_back(library);
		}
		// Gives back the reference from new; AddInputLibrary took its own. The pointers put into
		// libraries carry no reference for the caller.
		library->Release();
	}
	return whole || RefuseFile(file, "a damaged library");
}

// A run of words, in which line ends, quotes and "#" mean nothing: so no TextReader.
bool KRAssetManager::AddLibrarysFromScript(const char *path, SearchPriority priority)
{
	uint32_t size = 0;
	void *text = KRFileLoad(path, "r", &size, 0, 1);
	if (!text)
		return false;

	std::istringstream words(static_cast<const char *>(text));
	KRfreeWii(text);
	for (std::string word; words >> word;)
	{
		// The number applies to the libraries named after it: "priority -2 levels" adds "levels"
		// at -2. Numbers other than -1, -2 and -5 are skipped without effect, and a word that is
		// no number is taken as a library instead.
		if (StringCompare(word.c_str(), "priority", true) == 0)
		{
			float number;
			if (!(words >> word))
				break;
			if (AsciiToFloat(word.c_str(), &number))
			{
				if (const int32_t whole = ToSInt32(number); whole == -1 || whole == -2 || whole == -5)
					priority = whole;
				continue;
			}
		}
		// Either word is followed by a folder: "rootlib" leaves its subfolders out, and "outlib"
		// makes it the output library besides being an input.
		const bool isOutput = word == "outlib";
		const bool isRoot = word == "rootlib";
		if ((isOutput || isRoot) && !(words >> word))
			break;
		KRURLIndex *library = CreateStreamLibrary(word.c_str(), !isRoot);
		AddInputLibrary(library, priority);
		if (isOutput)
			SetOutputLibrary(library);
		library->Release();
	}
	return true;
}

KRURLIndex *KRAssetManager::CreateStreamLibrary(const char *folder, bool subFolders)
{
	KRURLIndex *library = new KRURLIndex(ExtractFinalPath(folder).c_str());
	// Brings the folder into a form that file names can follow: "levels" becomes "levels/", an
	// empty one with subfolders "./", and "/" becomes empty.
	std::string base = subFolders && !*folder ? "." : folder;
	if (!base.empty() && base.back() != '/')
		base += '/';
	if (base == "/")
		base.clear();

	const auto addFiles = [library](const std::string &path, const char *folderKind)
	{
		KRStringList files;
		ResolveFileName(path.c_str(), &files);
		for (const KRLinkItem<KRString> *item = files.GetFirstItem(); item; item = item->GetNext())
		{
			const char *file = item->GetObject()->GetText();
			// Files in the folder itself go by their extension, those in a subfolder by its name:
			// all in "levels/wtx/" are of the kind "wtx".
			const std::string kind = folderKind ? folderKind : ExtractFileExtension(file);
			library->ProvideVolume(kind.c_str(), path.c_str())->AddStreamElement(file, true);
		}
	};
	addFiles(base, nullptr);
	if (subFolders)
	{
		// A folder holds the assets of the kind that it is named after.
		KRStringList folders;
		ResolveDirectoryName(base.c_str(), &folders);
		for (const KRLinkItem<KRString> *item = folders.GetFirstItem(); item; item = item->GetNext())
		{
			const std::string subFolder = item->GetObject()->GetText();
			addFiles(subFolder + "/", ExtractFinalPath(subFolder.c_str()).c_str());
		}
	}
	return library;
}

bool KRAssetManager::AddInputLibrary(KRURLIndex *library, SearchPriority priority)
{
	if (!library)
		return false;
	// Stops at the first higher number, so equals keep the order of adding: with -2, 0, 0 another
	// -2 goes in second and another 0 last.
	const auto place = std::find_if(m_Inputs.begin(), m_Inputs.end(),
	                                [priority](const Input &input) { return input.priority > priority; });
	m_Inputs.insert(place, {priority, library});
	library->AddRef();
	KRURLList::NoteChange();
	return true;
}

bool KRAssetManager::RemoveInputLibrary(KRURLIndex *library)
{
	const auto place = std::find_if(m_Inputs.begin(), m_Inputs.end(),
	                                [library](const Input &input) { return input.library == library; });
	if (place == m_Inputs.end())
		return false;
	// The release may destroy the library, so it leaves the list first; NoteChange then makes the
	// next search rebuild the table, which may still point into it.
	m_Inputs.erase(place);
	library->Release();
	KRURLList::NoteChange();
	return true;
}

KRURLIndex *KRAssetManager::GetLibrary(const char *name, bool inputsOnly, bool ignoreCase) const
{
	// Inputs win over an output library of the same name. The caller gets no reference of its own.
	for (const Input &input : m_Inputs)
	{
		if (StringCompare(input.library->GetResourceName().c_str(), name, ignoreCase) == 0)
			return input.library;
	}
	const bool isOutput = !inputsOnly && m_pOutputLibrary &&
	                      StringCompare(m_pOutputLibrary->GetResourceName().c_str(), name, ignoreCase) == 0;
	return isOutput ? m_pOutputLibrary : nullptr;
}
