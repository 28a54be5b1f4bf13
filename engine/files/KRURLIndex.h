#pragma once

#include "engine/files/KRResource.h"
#include "engine/files/KRURL.h"

#include <optional>
#include <vector>

class KRStringList;

// The elements of one kind of asset, "wtx" for example, which is also the volume's name. Its path stands before the
// names of loose files and ends in "/". Without a path they are known, but cannot be opened.
class KRURLVolume : public KRResource
{
public:
	KRURLVolume(const char *kind, const char *path);

	bool AddStreamElement(const char *fileName, bool ignoreCase); // false when it is there already
	bool AddStreamElements(const KRStringList *fileNames, bool ignoreCase);
	bool AddURL(const KRURL *locator); // false when there is an element of that name

	bool Read(KRResourceFile *file) override;
	bool Write(KRResourceFile *file) override;

	const char *GetPath() const { return m_sPath ? m_sPath->c_str() : nullptr; }

	KRURLList m_Elements;

private:
	std::optional<std::string> m_sPath;
};

// A library of assets: volumes in the order in which they are searched.
class KRURLIndex : public KRResource
{
public:
	explicit KRURLIndex(const char *name);
	~KRURLIndex() override;

	// True when the volume itself joined. One of the same kind and path takes over its new elements instead.
	bool AddVolume(KRURLVolume *volume);
	KRURLVolume *GetVolume(const char *kind, const char *path, bool ignoreCase) const; // null when there is none
	KRURLVolume *ProvideVolume(const char *kind, const char *path);                    // made when there is none
	const std::vector<KRURLVolume *> &GetVolumes() const { return m_Volumes; }

	// The locator may be null: the answer is then only whether there is such an element.
	bool ResolveElement(const char *kind, const char *name, KRURL *locator, KRFileType type, bool ignoreCase) const;
	bool ResolveExternalAbsolutePath(const char *kind, const char *name, std::string *path, bool ignoreCase) const;
	bool ListElements(const char *kind, KRStringList *names, bool all) const; // without "all", each name once

	bool Read(KRResourceFile *file) override; // a damaged library is empty
	bool Write(KRResourceFile *file) override;

private:
	std::vector<KRURLVolume *> m_Volumes; // one reference each
};
