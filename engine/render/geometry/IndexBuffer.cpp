#include "engine/render/geometry/IndexBuffer.h"

#include "engine/files/KRResourceFile.h"
#include "engine/files/KRTypedIO.h"
#include "engine/render/KRRenderer.h"

#include <algorithm>
#include <utility>

namespace
{

const bool gMaker = KRResourceFile::AddMaker(KRRESOURCE_INDEXBUFFER, KRResourceFile::Make<KRIndexBuffer>);

} // namespace

KRIndexBuffer::KRIndexBuffer(std::vector<uint16_t> indices)
    : KRResource(KRRESOURCE_INDEXBUFFER, nullptr), m_Indices(std::move(indices))
{
}

bool KRIndexBuffer::Read(KRResourceFile *file)
{
	float version = 0;
	uint32_t count = 0, indexSize = 0;
	ReadFloat(file, &version);
	ReadKRFORMAT(file, &m_Format);
	ReadKRPOOL(file, &m_Pool);
	ReadUInt32(file, &count);
	ReadUInt32(file, &indexSize);
	ReadUInt32(file, &m_dwUsage);
	ReadUInt32(file, &m_dwUsage2);
	return !file->WasCut() && ReadIndices(file, count);
}

bool KRIndexBuffer::ReadIndices(KRResourceFile *file, uint32_t count)
{
	bool wide = m_Format == KRFORMAT_INDEX32;
	if (!wide && m_Format != KRFORMAT_INDEX16)
		return false;
	if (uint64_t(count) * (wide ? 4 : 2) > file->RemainingSize())
		return false;
	m_Indices.resize(count);
	if (!wide)
		return ReadUInt16(file, m_Indices.data(), count) == count * 2;

	std::vector<uint32_t> indices(count);
	if (ReadUInt32(file, indices.data(), count) != count * 4)
		return false;
	std::copy(indices.begin(), indices.end(), m_Indices.begin());
	return std::equal(indices.begin(), indices.end(), m_Indices.begin()); // no index was too large
}

bool KRIndexBuffer::Write(KRResourceFile *file)
{
	float version = 1;
	uint32_t count = uint32_t(m_Indices.size());
	bool wide = m_Format == KRFORMAT_INDEX32;
	uint32_t indexSize = wide ? 4 : 2;
	WriteFloat(file, &version);
	WriteKRFORMAT(file, &m_Format);
	WriteKRPOOL(file, &m_Pool);
	WriteUInt32(file, &count);
	WriteUInt32(file, &indexSize);
	WriteUInt32(file, &m_dwUsage);
	WriteUInt32(file, &m_dwUsage2);
	if (!wide)
		return WriteUInt16(file, m_Indices.data(), count) == count * 2;
	std::vector<uint32_t> indices(m_Indices.begin(), m_Indices.end());
	return WriteUInt32(file, indices.data(), count) == count * 4;
}

bool KRIndexBuffer::Push() const
{
	gKRRenderer->SetIndices(this); // also an empty one: the last one pushed may be gone by now
	return !m_Indices.empty();
}
