#include "engine/files/KRTOC.h"

#include "engine/files/KRFile.h"
#include "engine/files/KRTypedIO.h"

#include <zlib.h>

std::string Pack(const std::string &data)
{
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
	unpacked->resize(unpackedSize);
	uLongf got = unpackedSize;
	const int result =
	    uncompress(reinterpret_cast<Bytef *>(unpacked->data()), &got, static_cast<const Bytef *>(data), size);
	unpacked->resize(result == Z_OK ? got : 0);
	return result == Z_OK;
}

bool KRTOCRecord::Read(KRFile *file)
{
	float version;
	ReadFloat(file, &version);
	if (!ReadKRString(file, &name))
		return false;
	ReadUInt32(file, &offset);
	ReadUInt32(file, &size);
	return ReadUInt32(file, &packing) != 0;
}

bool KRTOCRecord::Write(KRFile *file) const
{
	const float version = 1;
	const uint32_t numbers[] = {offset, size, packing};
	return WriteFloat(file, &version) != 0 && WriteKRString(file, name) && WriteUInt32(file, numbers, 3) != 0;
}

bool KRTOC::Read(KRFile *file)
{
	m_Records.clear();
	float version;
	uint32_t count;
	ReadFloat(file, &version);
	if (!ReadCount(file, &count, 20))
		return false;
	m_Records.resize(count);
	for (KRTOCRecord &record : m_Records)
	{
		if (!record.Read(file))
		{
			m_Records.clear();
			return false;
		}
	}
	return true;
}

bool KRTOC::Write(KRFile *file) const
{
	const float version = 1;
	const uint32_t count = static_cast<uint32_t>(m_Records.size());
	bool written = WriteFloat(file, &version) != 0 && WriteUInt32(file, &count) != 0;
	for (const KRTOCRecord &record : m_Records)
		written = written && record.Write(file);
	return written;
}
