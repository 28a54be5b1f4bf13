/*
 * Makes resources from a file by type number, through a table of makers, and connects those that
 * refer to each other. ReadKRResourcePointer only notes a slot and an id; the index collects
 * packages in the order they are completed, and Resolve fills the slots later, so an id may name a
 * package that comes further on in the file. Packages read their elements through ReadKRResource
 * and can therefore nest.
 */
#include "engine/files/KRResourceFile.h"

#include "engine/files/KRCustomResource.h"
#include "engine/files/KRTypedIO.h"

#include <algorithm>

namespace
{
// Bounds the recursion from ReadKRResource through a maker into KRResourcePackage::Read: 16
// packages may nest, a 17th is refused.
constexpr uint32_t DEEPEST_PACKAGE = 16;

KRResourceFile::Maker *GetMakers()
{
	static KRResourceFile::Maker makers[KRRESOURCE_TYPES] = {};
	return makers;
}

KRResource *MakeCustomResource(KRResourceFile *file)
{
	return new KRCustomResource(file);
}

const bool s_bCustomKnown = KRResourceFile::AddMaker(KRRESOURCE_CUSTOM, MakeCustomResource);
const bool s_bPackageKnown = KRResourceFile::AddMaker(KRRESOURCE_PACKAGE, KRResourceFile::Make<KRResourcePackage>);
} // namespace

KRResourceIndex::~KRResourceIndex()
{
	for (KRResourcePackage *package : m_Packages)
		package->Release();
}

void KRResourceIndex::AddPackage(KRResourcePackage *package)
{
	// The place in the list is the package's number in ids, so a second entry would shift the
	// numbers after it.
	if (std::find(m_Packages.begin(), m_Packages.end(), package) != m_Packages.end())
		return;
	m_Packages.push_back(package);
	package->AddRef();
}

void KRResourceIndex::Resolve()
{
	for (const Reference &reference : m_References)
	{
		// The id 0x00020005 is element 5 of package 2. The slot gets a plain pointer, without a
		// reference.
		const uint32_t package = reference.id >> 16;
		*reference.slot =
		    package < m_Packages.size() ? m_Packages[package]->GetElement(reference.id & 0xFFFF) : nullptr;
	}
	m_References.clear();
}

KRResourceFile::KRResourceFile(const KRURL *locator, const char *mode, KRResourceIndex *index)
{
	Open(locator, mode, index);
}

KRResourceFile::~KRResourceFile()
{
	// The destructor of KRFile does not come back to this class, so the slots must be resolved
	// here.
	KRResourceFile::Close();
}

bool KRResourceFile::Open(const KRURL *locator, const char *mode, KRResourceIndex *index)
{
	if (!locator || !mode)
		return false;
	Close();
	if (!KRFile::Open(locator, mode))
		return false;
	m_bIndexGiven = index != nullptr;
	m_pIndex = index ? index : new KRResourceIndex;
	return true;
}

bool KRResourceFile::Close()
{
	if (m_pIndex && !m_bIndexGiven)
	{
		// Before the delete, which gives the packages back and may end them.
		m_pIndex->Resolve();
		delete m_pIndex;
	}
	m_pIndex = nullptr;
	return KRFile::Close();
}

bool KRResourceFile::AddMaker(KRResource::Type type, Maker maker)
{
	GetMakers()[type] = maker;
	return true;
}

bool KRResourceFile::ReadKRResource(KRResource::Type type, KRResource **slots, uint32_t count)
{
	const Maker maker = type < KRRESOURCE_TYPES ? GetMakers()[type] : nullptr;
	if (!slots || !m_pIndex || !maker)
		return false;

	for (uint32_t i = 0; i < count; ++i)
	{
		const size_t waiting = m_pIndex->m_References.size();
		KRResource *resource = maker(this);
		// A maker may return an object even from a cut file, as the one for custom resources does.
		// WasCut stays set, so resources read later from this file are refused as well.
		if (resource && WasCut())
		{
			resource->Release();
			resource = nullptr;
		}
		if (!resource)
		{
			m_pIndex->m_References.resize(waiting); // they were places in what is gone now
			return RefuseFile(this, "a damaged resource");
		}
		slots[i] = resource;
		// A package is numbered after it has been read, so inner ones come first: a package inside
		// another is 0, the outer one 1.
		if (type == KRRESOURCE_PACKAGE)
			m_pIndex->AddPackage(static_cast<KRResourcePackage *>(resource));
	}
	return true;
}

bool KRResourceFile::ReadKRResourcePointer(KRResource **slots, uint32_t count)
{
	if (!slots || !m_pIndex || count == 0)
		return false;
	for (uint32_t i = 0; i < count; ++i)
	{
		uint32_t id;
		slots[i] = nullptr;
		if (ReadUInt32(this, &id) == 0)
			return false;
		m_pIndex->m_References.push_back({&slots[i], id});
	}
	return true;
}

bool KRResourceFile::LoadKRResource(const KRURL *locator, KRResource::Type type, KRResource **slot)
{
	KRResourceFile file(locator, "rb");
	return slot && file.IsValid() && file.ReadKRResource(type, slot);
}

KRResourcePackage::~KRResourcePackage()
{
	for (KRResource *element : m_Elements)
		element->Release();
}

bool KRResourcePackage::Read(KRResourceFile *file)
{
	struct TableEntry
	{
		Type type;
		uint32_t offset;
	};

	float version;
	std::string name;
	uint32_t count;
	ReadFloat(file, &version);
	if (!ReadKRString(file, &name) || !ReadCount(file, &count, 12) || file->m_nPackageDepth == DEEPEST_PACKAGE)
		return false;
	std::vector<TableEntry> table(count);
	for (TableEntry &entry : table)
	{
		ReadKRResourceType(file, &entry.type);
		Readsize_t(file, &entry.offset);
	}

	SetResourceName(name.c_str());
	++file->m_nPackageDepth;
	bool read = true;
	// Elements are read in the order of the table, straight behind it. After a failure those
	// already added stay and are released with the package.
	for (size_t i = 0; i < table.size() && read; ++i)
	{
		KRResource *element = nullptr;
		read = file->ReadKRResource(table[i].type, &element);
		if (read)
			Add(element);
	}
	--file->m_nPackageDepth;
	return read;
}

bool KRResourcePackage::Write(KRResourceFile *file)
{
	const float version = 1;
	const uint32_t count = static_cast<uint32_t>(m_Elements.size());
	if (WriteFloat(file, &version) == 0 || !WriteKRString(file, GetResourceName()) || WriteUInt32(file, &count) == 0)
		return false;

	// The table comes first, but where the elements stand is known only behind them.
	const uint32_t table = file->Tell();
	// Still 0 in the first pass, which only makes room.
	std::vector<uint32_t> offsets(count);
	const auto writeTable = [&]
	{
		bool written = true;
		for (uint32_t i = 0; i < count && written; ++i)
		{
			const Type type = m_Elements[i]->GetResourceType();
			written = WriteKRResourceType(file, &type) != 0 && Writesize_t(file, &offsets[i]) != 0;
		}
		return written;
	};
	if (!writeTable())
		return false;
	for (uint32_t i = 0; i < count; ++i)
	{
		offsets[i] = file->Tell();
		if (!m_Elements[i]->Write(file))
			return false;
		// The same order as in reading, so the numbers agree.
		if (m_Elements[i]->GetResourceType() == KRRESOURCE_PACKAGE)
			file->m_pIndex->AddPackage(static_cast<KRResourcePackage *>(m_Elements[i]));
	}
	// The file is left behind the last element, where a package around this one writes on.
	const uint32_t end = file->Tell();
	return file->SetPosition(table) && writeTable() && file->SetPosition(end);
}
