/*
 * Packs and unpacks zlib streams, and moves a table of contents between memory and a file. Loading
 * and saving share the ListFields methods, so a change to the fields there affects both.
 */
#include "engine/files/KRTOC.h"

#include "engine/files/KRFile.h"
#include "engine/files/Record.h"

#include <zlib.h>

std::string Pack(const std::string &data)
{
	// compressBound gives the worst case, so the output has room even for data that grows; the
	// resize below cuts it to the real size.
	std::string packed(compressBound(data.size()), 0);
	uLongf size = packed.size();
	compress(reinterpret_cast<Bytef *>(packed.data()), &size, reinterpret_cast<const Bytef *>(data.data()),
	         data.size());
	packed.resize(size);
	return packed;
}

bool Unpack(const void *data, uint32_t size, uint32_t unpackedSize, std::vector<char> *unpacked)
{
	// A zlib stream holds at most some 1,032 times its size: a damaged number must not cost a gigabyte.
	if (unpackedSize / 1100 > size)
		return false;
	// For 10 packed bytes, sizes up to 12,099 get this far.
	unpacked->resize(unpackedSize);
	uLongf got = unpackedSize;
	const int result =
	    uncompress(reinterpret_cast<Bytef *>(unpacked->data()), &got, static_cast<const Bytef *>(data), size);
	unpacked->resize(result == Z_OK ? got : 0);
	return result == Z_OK;
}

void KRTOCRecord::ListFields(Record &record)
{
	record(Version(), KRStringText(name), offset, size, packing);
}

void KRTOC::ListFields(Record &record)
{
	constexpr uint32_t SMALLEST_RECORD = 20;
	record(Version(), Counted(m_Records, SMALLEST_RECORD));
}

bool KRTOC::Read(KRFile *file)
{
	if (LoadFields(*file, *this))
		return true;
	// A load that fails midway may leave some records behind.
	m_Records.clear();
	return false;
}

bool KRTOC::Write(KRFile *file)
{
	return SaveFields(*file, *this);
}
