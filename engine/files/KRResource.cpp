/*
 * Keeps every living resource in a list of its type, where FindNext searches. The constructor
 * enters it and the destructor removes it; in between, Release counts the references down and
 * deletes at 0. Read and Write handle the shared header of version, name and type.
 */
#include "engine/files/KRResource.h"

#include "engine/files/KRResourceFile.h"
#include "engine/files/KRTypedIO.h"
#include "engine/foundation/KRText.h"

#include <cassert>
#include <iterator>

namespace
{
// All that live, by type. Never destroyed itself: static objects may hold resources until the very end.
std::list<KRResource *> *GetResources()
{
	static auto *resources = new std::list<KRResource *>[KRRESOURCE_TYPES];
	return resources;
}
} // namespace

KRResource::KRResource(Type type, const char *name) : m_sResourceName(name ? name : ""), m_nType(type)
{
	assert(type < KRRESOURCE_TYPES);
	std::list<KRResource *> &resources = GetResources()[type];
	// List places stay valid while others come and go, so the destructor can erase without a
	// search.
	m_Place = resources.insert(resources.end(), this);
}

KRResource::~KRResource()
{
	GetResources()[m_nType].erase(m_Place);
}

bool KRResource::Release()
{
	if (--m_nReferences > 0)
		return false;
	delete this;
	return true;
}

bool KRResource::Read(KRResourceFile *file)
{
	float version;
	std::string name;
	Type type;
	ReadFloat(file, &version);
	if (!ReadKRString(file, &name) || ReadKRResourceType(file, &type) == 0)
		return false;
	if (type != m_nType)
		return RefuseFile(file, "a resource of another type");
	// Set last, so a refused file leaves the old name.
	m_sResourceName = name;
	return true;
}

bool KRResource::Write(KRResourceFile *file)
{
	const float version = 1;
	return WriteFloat(file, &version) != 0 && WriteKRString(file, m_sResourceName) &&
	       WriteKRResourceType(file, &m_nType) != 0;
}

KRResource *KRResource::FindNext(KRResource *after, Type type, const char *name, bool ignoreCase)
{
	const bool any = type == KRRESOURCE_ANY;
	const uint32_t first = any ? (after ? uint32_t(after->m_nType) : 0) : uint32_t(type);
	const uint32_t last = any ? KRRESOURCE_TYPES - 1 : uint32_t(type);
	for (uint32_t list = first; list <= last; ++list)
	{
		std::list<KRResource *> &resources = GetResources()[list];
		// After a resource of type 2, a search for any type takes the rest of list 2, then lists 3
		// to 18 whole. With a definite type, after must be of that type, as its place is followed
		// in that list.
		for (auto place = after && list == first ? std::next(after->m_Place) : resources.begin();
		     place != resources.end(); ++place)
		{
			if (!name || StringCompare((*place)->m_sResourceName.c_str(), name, ignoreCase) == 0)
				return *place;
		}
	}
	return nullptr;
}
