#pragma once

#include <cstdint>
#include <string>
#include <vector>

class KRFile;
class Record;

std::string Pack(const std::string &data); // into a zlib stream
// Unpacks a zlib stream into at most so many bytes. False, and nothing unpacked, unless all of it comes out.
[[nodiscard]] bool Unpack(const void *data, uint32_t size, uint32_t unpackedSize, std::vector<char> *unpacked);

// One element of a data block.
struct KRTOCRecord
{
	static constexpr uint32_t PACKED = 0x80000000; // the stored bytes are packed with zlib
	static constexpr uint32_t SIZE = 0x3FFFFFFF;   // the size unpacked

	std::string name; // a file name with its extension
	uint32_t offset = 0;
	uint32_t size = 0; // as stored
	uint32_t packing = 0;

	void ListFields(Record &record);
};

// The table of contents of a data block.
class KRTOC
{
public:
	[[nodiscard]] bool Read(KRFile *file); // a cut table is empty
	[[nodiscard]] bool Write(KRFile *file);
	void ListFields(Record &record);

	std::vector<KRTOCRecord> m_Records;
};
