#pragma once

#include "engine/files/KRFile.h"
#include "engine/files/KRResource.h"

#include <vector>

// The packages that a file has met, and the places that wait for a resource of one of them.
class KRResourceIndex
{
public:
	KRResourceIndex() = default;
	KRResourceIndex(const KRResourceIndex &) = delete;
	KRResourceIndex &operator=(const KRResourceIndex &) = delete;
	~KRResourceIndex(); // gives its packages back

	void Resolve(); // fills the waiting places; null where the id names nothing

private:
	friend class KRResourceFile;
	friend class KRResourcePackage;
	struct Reference
	{
		KRResource **slot;
		uint32_t id; // package number in the high half, element number in the low half
	};

	void AddPackage(class KRResourcePackage *package);

	std::vector<Reference> m_References;
	std::vector<KRResourcePackage *> m_Packages; // one reference each
};

// A file that holds resources: it makes each by its type number and connects those that refer to each other.
class KRResourceFile : public KRFile
{
public:
	KRResourceFile() = default;
	KRResourceFile(const KRURL *locator, const char *mode, KRResourceIndex *index = nullptr);
	~KRResourceFile() override;

	bool Open(const KRURL *locator, const char *mode, KRResourceIndex *index = nullptr); // the index stays its owner's
	bool Close() override; // resolves what was read by ReadKRResourcePointer

	// Makes and reads count resources of one type. The slots from the first failure on keep what they held.
	[[nodiscard]] bool ReadKRResource(KRResource::Type type, KRResource **slots, uint32_t count = 1);
	// Reads references to resources of packages. The slots are null until Close() and must live as long as the file.
	[[nodiscard]] bool ReadKRResourcePointer(KRResource **slots, uint32_t count = 1);
	[[nodiscard]] static bool LoadKRResource(const KRURL *locator, KRResource::Type type, KRResource **slot);

	// Makes an object of one type that has read itself from the file. The classes of higher layers put theirs in at
	// program start: static const bool known = KRResourceFile::AddMaker(KRRESOURCE_ZONE, [](KRResourceFile *file) ...
	using Maker = KRResource *(*)(KRResourceFile *file);
	static bool AddMaker(KRResource::Type type, Maker maker);
	template <class Resource>
	static KRResource *Make(KRResourceFile *file); // the usual maker; null when the file is damaged

private:
	friend class KRResourcePackage;

	KRResourceIndex *m_pIndex = nullptr;
	bool m_bIndexGiven = false;   // by the caller, who then resolves and deletes it
	uint32_t m_nPackageDepth = 0; // packages around the one that is being read
};

template <class Resource>
KRResource *KRResourceFile::Make(KRResourceFile *file)
{
	Resource *resource = new Resource;
	if (resource->Read(file))
		return resource;
	resource->Release();
	return nullptr;
}

// A resource that holds others of any type.
class KRResourcePackage : public KRResource
{
public:
	explicit KRResourcePackage(const char *name = nullptr) : KRResource(KRRESOURCE_PACKAGE, name) {}
	~KRResourcePackage() override;

	bool Read(KRResourceFile *file) override;
	bool Write(KRResourceFile *file) override;

	void Add(KRResource *resource) { m_Elements.push_back(resource); } // takes over the caller's reference
	KRResource *GetElement(uint32_t index) const { return index < m_Elements.size() ? m_Elements[index] : nullptr; }

private:
	std::vector<KRResource *> m_Elements;
};
