#pragma once

#include <cstdint>
#include <list>
#include <string>

class KRFile;
class KRResourceFile;

// The numbers that files store for the classes of resources.
enum KRResourceType : uint32_t
{
	KRRESOURCE_CUSTOM = 1,
	KRRESOURCE_PACKAGE = 2,
	KRRESOURCE_VERTEXSTREAM = 3,
	KRRESOURCE_VERTEXBUFFER = 4,
	KRRESOURCE_INDEXBUFFER = 5,
	KRRESOURCE_RENDERABLE = 10,
	KRRESOURCE_ZONE = 11,
	KRRESOURCE_SCENECONTAINER = 12,
	KRRESOURCE_LEVELCONTAINER = 13,
	KRRESOURCE_URLVOLUME = 14,
	KRRESOURCE_URLINDEX = 15,
	KRRESOURCE_ASSETMANAGER = 16,
	KRRESOURCE_TYPES = 19,
	KRRESOURCE_ANY = 20 // for searches only
};

// What is loaded once and shared: named, typed and counted. It starts with one reference, its creator's, and deletes
// itself with the last one. While it lives it can be found by type and name.
class KRResource
{
public:
	using Type = KRResourceType;

	KRResource(Type type, const char *name);
	KRResource(const KRResource &) = delete;
	KRResource &operator=(const KRResource &) = delete;
	virtual ~KRResource();

	void AddRef() { ++m_nReferences; }
	bool Release(); // true when that was the last reference and the resource is gone

	// The header that most classes store first: a version, the name, the type. Reading fails when the file is cut or
	// holds another type. False for failure, as in every class.
	virtual bool Read(KRResourceFile *file);
	virtual bool Write(KRResourceFile *file);

	Type GetResourceType() const { return m_nType; }
	const std::string &GetResourceName() const { return m_sResourceName; }
	void SetResourceName(const char *name) { m_sResourceName = name ? name : ""; }

	// The next resource after the given one (null: the first), in the order of types and then of making.
	static KRResource *FindNext(KRResource *after, Type type, const char *name, bool ignoreCase);

private:
	std::string m_sResourceName;
	Type m_nType;
	uint32_t m_nReferences = 1;
	std::list<KRResource *>::iterator m_Place; // in the list of its type
};
