#pragma once

#include "engine/files/KRResource.h"
#include "engine/files/KRURL.h"

#include <vector>

class KRResourceFile;
class KRStringList;
class KRURLIndex;
class KRURLVolume;

// Finds everything the game loads by kind, the file's extension, and name, the file's name: "wtx" and "rock" are the
// texture in "rock.wtx". Libraries are searched by priority, the lowest number first, equal ones in the order of
// adding. Letter case does not matter.
class KRAssetManager : public KRResource
{
public:
	// The priorities in use: 0 for the disc's own libraries, -2 for those of a level.
	using SearchPriority = int32_t;

	KRAssetManager(const char *name, const char *libraryScript); // reads "data1.bin" and the script where they exist
	~KRAssetManager() override;

	// The asset's bytes, followed by a zero byte, or null when there is none. They are loaded once and shared; give
	// each back once.
	[[nodiscard]] const void *AcquireAsset(const char *kind, const char *name, uint32_t *size = nullptr);
	bool ReleaseAsset(const void *asset); // true when that was the last use

	bool AssetExists(const char *kind, const char *name, KRURL *locator = nullptr, KRFileType type = KRFILE_ANY,
	                 bool ignoreCase = true) const;
	bool ResolveAsset(const char *kind, const char *name, KRURL *locator, KRFileType type = KRFILE_ANY,
	                  bool ignoreCase = true) const;
	bool ResolveExternalAbsolutePath(const char *kind, const char *name, std::string *path, bool ignoreCase) const;
	bool ListAssets(const char *kind, KRStringList *names) const;

	// Null when there is no such asset.
	[[nodiscard]] KRResourceFile *OpenFile(const char *kind, const char *name, const char *mode);
	void CloseFile(KRResourceFile *file);
	// A new asset in the folder that a library (null: the output library) has for its kind; null when it has none.
	[[nodiscard]] KRResourceFile *OpenOutputFile(const char *kind, const char *name, const char *library, bool);
	bool CloseOutputFile(KRResourceFile *file); // false when the asset did not arrive whole

	bool LoadLibrary(const char *path, SearchPriority priority); // "bin" or "txt"
	bool ReadBinaryAssetLibrary(KRResourceFile *file, SearchPriority priority, std::vector<KRURLIndex *> *libraries);
	bool AddLibrarysFromScript(const char *path, SearchPriority priority);
	KRURLIndex *CreateStreamLibrary(const char *folder, bool subFolders); // holds the caller's reference
	bool AddInputLibrary(KRURLIndex *library, SearchPriority priority);
	bool RemoveInputLibrary(KRURLIndex *library);
	KRURLIndex *GetLibrary(const char *name, bool inputsOnly, bool ignoreCase) const;

private:
	struct Input
	{
		SearchPriority priority;
		KRURLIndex *library; // one reference
	};

	// All elements in the order of searching, found by a hash of kind and name.
	class SearchTable
	{
	public:
		void Build(const std::vector<const KRURLIndex *> &libraries);
		bool Resolve(const char *kind, const char *name, KRURL *locator, KRFileType type, bool ignoreCase) const;

	private:
		struct Element
		{
			uint32_t hash;
			int32_t next; // with the same end of the hash; -1 for none
			const KRURLVolume *volume;
			const KRURL *url;
		};

		std::vector<int32_t> m_First; // by the end of the hash
		std::vector<Element> m_Elements;
	};

	void SetOutputLibrary(KRURLIndex *library);
	std::vector<const KRURLIndex *> GetLibraries() const; // in the order of searching

	std::vector<Input> m_Inputs;                      // in the order of searching
	KRURLIndex *m_pOutputLibrary = nullptr;           // one reference; searched last
	std::vector<std::unique_ptr<KRFile>> m_OpenFiles; // which the ranges of libraries lie in
	mutable SearchTable m_Table;
	mutable uint32_t m_nTableChanges = 0; // of KRURLList when the table was built; 0 for no table
};

extern KRAssetManager *gAssetManager; // while there is one
