/*
 * Groups locators into volumes and finds an asset by asking the volumes of its kind in turn.
 * ResolveElement searches each volume's list and has Define make an openable locator out of the
 * hit, with the volume's path in front and its name as the extension. Volumes are counted by
 * reference: the index holds one reference to each and gives it back in its destructor. A change
 * to the set of volumes is noted in the counter of the lists, since it can change what a look-up
 * finds.
 */
#include "engine/files/KRURLIndex.h"

#include "engine/files/KRResourceFile.h"
#include "engine/files/KRTypedIO.h"
#include "engine/foundation/KRText.h"

KRURLVolume::KRURLVolume(const char *kind, const char *path) : KRResource(KRRESOURCE_URLVOLUME, kind)
{
	if (path)
		m_sPath = path;
}

bool KRURLVolume::AddStreamElement(const char *fileName, bool ignoreCase)
{
	if (!fileName)
		return false;
	// Stored bare, because Define puts the path and the extension back on: "wall" in a volume
	// "wtx" with the path "tex/" opens as "tex/wall.wtx".
	const std::string name = RemoveFileExtension(RemoveFilePath(fileName).c_str());
	return m_Elements.AppendStreamUnique(name.c_str(), ignoreCase);
}

bool KRURLVolume::AddStreamElements(const KRStringList *fileNames, bool ignoreCase)
{
	if (!fileNames)
		return false;
	// Names that are there already are passed over; the result says that a list was given, not
	// that something was added.
	for (const KRLinkItem<KRString> *item = fileNames->GetFirstItem(); item; item = item->GetNext())
		AddStreamElement(item->GetObject()->GetText(), ignoreCase);
	return true;
}

bool KRURLVolume::AddURL(const KRURL *locator)
{
	// Compares with elements of every type and ignores case, so a memory block also keeps out a
	// loose file of its name.
	if (!locator || m_Elements.Find(locator->name.c_str(), KRFILE_ANY, true) >= 0)
		return false;
	m_Elements.Append(*locator);
	return true;
}

bool KRURLVolume::Read(KRResourceFile *file)
{
	float version;
	std::string kind, path;
	ReadFloat(file, &version);
	if (!ReadKRString(file, &kind) || !ReadKRString(file, &path) || !m_Elements.Read(file))
		return false;
	SetResourceName(kind.c_str());
	// An empty stored path means none: GetPath then gives null, and Define refuses the loose
	// files.
	m_sPath.reset();
	if (!path.empty())
		m_sPath = path;
	return true;
}

bool KRURLVolume::Write(KRResourceFile *file)
{
	const float version = 1;
	// Nothing stored says that there is no path. Files in the disc's root are also found with "./" before them.
	const std::string path = m_sPath && m_sPath->empty() ? "./" : m_sPath.value_or("");
	return WriteFloat(file, &version) != 0 && WriteKRString(file, GetResourceName()) && WriteKRString(file, path) &&
	       m_Elements.Write(file);
}

KRURLIndex::KRURLIndex(const char *name) : KRResource(KRRESOURCE_URLINDEX, name) {}

KRURLIndex::~KRURLIndex()
{
	for (KRURLVolume *volume : m_Volumes)
		volume->Release();
}

bool KRURLIndex::AddVolume(KRURLVolume *volume)
{
	if (!volume)
		return false;
	KRURLVolume *known = GetVolume(volume->GetResourceName().c_str(), volume->GetPath(), true);
	if (!known)
	{
		// The caller keeps its own reference and still has to release it.
		volume->AddRef();
		m_Volumes.push_back(volume);
		KRURLList::NoteChange();
		return true;
	}
	// A volume that is added twice meets itself here. AddURL then finds each name and appends
	// nothing, so the list does not change while it is walked.
	for (const KRURL &element : volume->m_Elements.GetElements())
		known->AddURL(&element);
	return false;
}

KRURLVolume *KRURLIndex::GetVolume(const char *kind, const char *path, bool ignoreCase) const
{
	for (KRURLVolume *volume : m_Volumes)
	{
		// A null path fits any volume of the kind, and the first in order is taken.
		if (StringCompare(volume->GetResourceName().c_str(), kind, ignoreCase) == 0 &&
		    (!path || StringCompare(volume->GetPath(), path, ignoreCase) == 0))
			return volume;
	}
	return nullptr;
}

KRURLVolume *KRURLIndex::ProvideVolume(const char *kind, const char *path)
{
	if (KRURLVolume *volume = GetVolume(kind, path, true))
		return volume;
	KRURLVolume *volume = new KRURLVolume(kind, path);
	// GetVolume has just found none, so the volume joins and gets the index's reference. Without
	// that, the Release below would destroy what is returned.
	AddVolume(volume);
	volume->Release(); // the library keeps it
	return volume;
}

bool KRURLIndex::ResolveElement(const char *kind, const char *name, KRURL *locator, KRFileType type,
                                bool ignoreCase) const
{
	for (const KRURLVolume *volume : m_Volumes)
	{
		if (StringCompare(volume->GetResourceName().c_str(), kind, ignoreCase) != 0)
			continue;
		const KRURL *element = volume->m_Elements.Search(name, type, ignoreCase);
		// A hit that Define refuses, such as a loose file in a volume without a path, does not end
		// the search: a later volume may have one that opens.
		if (element && (!locator || locator->Define(*element, volume->GetPath(), volume->GetResourceName().c_str())))
			return true;
	}
	return false;
}

bool KRURLIndex::ResolveExternalAbsolutePath(const char *kind, const char *name, std::string *path,
                                             bool ignoreCase) const
{
	KRURL locator;
	if (!path || !ResolveElement(kind, name, &locator, KRFILE_STREAM, ignoreCase))
		return false;
	*path = locator.name;
	return true;
}

bool KRURLIndex::ListElements(const char *kind, KRStringList *names, bool all) const
{
	if (!kind || !names)
		return false;
	// Lists the first volume of the kind and no further ones. A kind without a volume adds no
	// names and still counts as success.
	if (const KRURLVolume *volume = GetVolume(kind, nullptr, true))
	{
		for (const KRURL &element : volume->m_Elements.GetElements())
		{
			if (all)
				names->Append(element.name.c_str());
			else
				names->AppendUnique(element.name.c_str(), true);
		}
	}
	return true;
}

bool KRURLIndex::Read(KRResourceFile *file)
{
	float version;
	std::string name;
	uint32_t count;
	ReadFloat(file, &version);
	if (!ReadKRString(file, &name) || !ReadCount(file, &count, 16))
		return false;
	std::vector<KRURLVolume *> volumes;
	bool whole = true;
	for (uint32_t i = 0; i < count && whole; ++i)
	{
		// Put into the vector before it is read, so that the loop at the end releases it even when
		// reading fails.
		volumes.push_back(new KRURLVolume(nullptr, nullptr));
		whole = volumes.back()->Read(file);
	}
	if (whole)
	{
		SetResourceName(name.c_str());
		m_Volumes.swap(volumes);
		KRURLList::NoteChange();
	}
	// After the swap these are the former volumes; after a failure they are the new ones, and the
	// index keeps its old name and volumes.
	for (KRURLVolume *volume : volumes)
		volume->Release();
	return whole;
}

bool KRURLIndex::Write(KRResourceFile *file)
{
	const float version = 1;
	const uint32_t count = static_cast<uint32_t>(m_Volumes.size());
	bool written =
	    WriteFloat(file, &version) != 0 && WriteKRString(file, GetResourceName()) && WriteUInt32(file, &count) != 0;
	for (KRURLVolume *volume : m_Volumes)
		written = written && volume->Write(file);
	return written;
}
