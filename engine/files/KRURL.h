#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class KRFile;
struct KRTOCRecord;

enum KRFileType : uint32_t
{
	KRFILE_ANY = 0,    // in a search
	KRFILE_STREAM = 1, // a loose file
	KRFILE_MEMORY = 2, // a block of memory
	KRFILE_RANGE = 3   // some bytes of a file that is already open
};

// Where the bytes of one asset are. What it points at belongs to others.
class KRURL
{
public:
	KRURL() = default;
	explicit KRURL(const char *path);
	KRURL(const char *name, const void *data, uint32_t size, const KRTOCRecord *record);

	// Becomes what the source stands for, ready to be opened: a loose file gets its folder and its extension.
	bool Define(const KRURL &source, const char *prefix, const char *extension);
	bool MapToFile(KRFile *file); // for a range; false for any other type

	KRFileType type = KRFILE_ANY;
	std::string name;                    // a path, or inside a library the element's name
	const void *data = nullptr;          // KRFILE_MEMORY
	KRFile *file = nullptr;              // KRFILE_RANGE
	uint32_t offset = 0;                 // KRFILE_RANGE
	uint32_t size = 0;                   // KRFILE_MEMORY and KRFILE_RANGE
	const KRTOCRecord *record = nullptr; // says how the memory is packed; null when it is not
	std::shared_ptr<char[]> block;       // the memory, when it came with the library
};

// The elements of a volume, in the order of adding.
class KRURLList
{
public:
	~KRURLList() { NoteChange(); }

	void Append(const KRURL &locator);
	bool AppendStreamUnique(const char *name, bool ignoreCase); // a loose file, unless there is one of that name
	void Clear();
	void Remove(int32_t index);

	int32_t Find(const char *name, KRFileType type, bool ignoreCase) const; // -1 for none
	const KRURL *Search(const char *name, KRFileType type, bool ignoreCase) const;
	const std::vector<KRURL> &GetElements() const { return m_Elements; }
	void MapToFile(KRFile *file); // every range

	[[nodiscard]] bool Read(KRFile *file); // a cut list is empty
	[[nodiscard]] bool Write(KRFile *file) const;

	// Grows with every change of any library, so that a table made from them knows when it is out of date.
	static uint32_t GetChanges() { return s_nChanges; }
	static void NoteChange() { ++s_nChanges; }

private:
	static uint32_t s_nChanges;

	std::vector<KRURL> m_Elements;
};
