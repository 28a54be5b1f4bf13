/*
 * Keeps the bytes of whole files in memory and finds them again by address or by extension and
 * name. Read copies what remains of a file into a block, names the resource after the file and
 * enters it in two shared tables. Forget takes it out of both and runs before each Read and on
 * destruction, so the tables hold only living resources with data.
 */
#include "engine/files/KRCustomResource.h"

#include "engine/files/KRResourceFile.h"
#include "engine/files/KRTypedIO.h"
#include "engine/foundation/KRText.h"

#include <algorithm>
#include <unordered_map>

namespace
{
// Those that hold data, by where it lies and by name. Never destroyed: see KRResource.
struct LoadedResources
{
	std::unordered_map<const void *, KRCustomResource *> byData;
	std::unordered_multimap<std::string, KRCustomResource *> byName;
};

LoadedResources &GetLoaded()
{
	static auto &loaded = *new LoadedResources;
	return loaded;
}

// Lower case, so that one key serves both kinds of search: "Start" and "TXT" give "start.txt".
std::string MakeKey(const char *extension, const char *name)
{
	return LowerCase(std::string(name) + "." + extension);
}
} // namespace

KRCustomResource::KRCustomResource(KRResourceFile *file) : KRResource(KRRESOURCE_CUSTOM, nullptr)
{
	KRCustomResource::Read(file);
}

KRCustomResource::~KRCustomResource()
{
	Forget();
}

void KRCustomResource::Forget()
{
	if (!m_pData)
		return;
	LoadedResources &loaded = GetLoaded();
	// Both entries go before the block and the extension do, as these are their keys. The resource
	// name must still be the one that Read entered.
	loaded.byData.erase(m_pData.get());
	const auto range = loaded.byName.equal_range(MakeKey(m_sExtension.c_str(), GetResourceName().c_str()));
	loaded.byName.erase(std::find_if(range.first, range.second, [this](auto &entry) { return entry.second == this; }));
	m_pData.reset();
	m_nSize = 0;
	m_sExtension.clear();
}

bool KRCustomResource::Read(KRResourceFile *file)
{
	Forget();
	const uint32_t size = file ? file->RemainingSize() : 0;
	// With UINT32_MAX bytes, the size + 1 below would wrap to 0.
	if (size == 0 || size == UINT32_MAX)
		return false;
	m_pData = std::make_unique_for_overwrite<char[]>(size + 1);
	if (file->Read(m_pData.get(), 1, size) != size)
	{
		m_pData.reset();
		return false;
	}
	m_pData[size] = 0;
	m_nSize = size;

	const std::string name = RemoveFilePath(file->GetFileName());
	SetResourceName(RemoveFileExtension(name.c_str()).c_str());
	m_sExtension = ExtractFileExtension(name.c_str());
	GetLoaded().byData[m_pData.get()] = this;
	GetLoaded().byName.emplace(MakeKey(m_sExtension.c_str(), GetResourceName().c_str()), this);
	return true;
}

bool KRCustomResource::Write(KRResourceFile *file)
{
	return file && WriteBuffer(file, m_pData.get(), m_nSize) == m_nSize;
}

KRCustomResource *KRCustomResource::Find(const void *data)
{
	const auto found = GetLoaded().byData.find(data);
	return found != GetLoaded().byData.end() ? found->second : nullptr;
}

KRCustomResource *KRCustomResource::Find(const char *extension, const char *name, bool ignoreCase)
{
	if (!extension || !name)
		return nullptr;
	const auto range = GetLoaded().byName.equal_range(MakeKey(extension, name));
	const auto found =
	    std::find_if(range.first, range.second,
	                 [=](auto &entry)
	                 {
		                 // The key only narrows the search: it has lost the case, and "a.b" with
		                 // "c" shares the key "a.b.c" with "a" and "b.c".
		                 return StringCompare(entry.second->GetResourceName().c_str(), name, ignoreCase) == 0 &&
		                        StringCompare(entry.second->m_sExtension.c_str(), extension, ignoreCase) == 0;
	                 });
	return found != range.second ? found->second : nullptr;
}
