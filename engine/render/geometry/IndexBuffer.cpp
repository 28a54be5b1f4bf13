/*
 * Keeps the indices of a piece of geometry in 16 bits and gives them to the renderer for indexed
 * draws. One list of fields serves both loading and saving, and converts when the stored format
 * has 32 bits.
 */
#include "engine/render/geometry/IndexBuffer.h"

#include "engine/files/KRResourceFile.h"
#include "engine/render/KRRenderer.h"

#include <algorithm>
#include <utility>

namespace
{

const bool gIndexBufferMaker = KRResourceFile::AddMaker(KRRESOURCE_INDEXBUFFER, KRResourceFile::Make<KRIndexBuffer>);

} // namespace

KRIndexBuffer::KRIndexBuffer(std::vector<uint16_t> indices)
    : KRResource(KRRESOURCE_INDEXBUFFER, nullptr), m_Indices(std::move(indices))
{
}

void KRIndexBuffer::ListFields(Record &record)
{
	auto count = static_cast<uint32_t>(m_Indices.size());
	uint32_t statedSize = m_Format == KRFORMAT_INDEX32 ? 4 : 2; // the format is what counts
	record(Version(), Renumbered<KRXPFORMAT>(m_Format), Renumbered<KRXPPOOL>(m_Pool), count, statedSize, m_dwUsage,
	       m_dwUsage2);

	const bool wide = m_Format == KRFORMAT_INDEX32;
	// Checked before the resize, so that a damaged count fails before memory is taken for it.
	if ((!wide && m_Format != KRFORMAT_INDEX16) || !record.HasRoomFor(count, wide ? 4 : 2))
		return record.Fail();
	m_Indices.resize(count);
	if (!wide)
		return record.Bytes(m_Indices.data(), count * 2);

	// Saving writes this widened copy; loading fills it and narrows it again. An index of 70000
	// would become 4464, which the comparison below notices.
	std::vector<uint32_t> indices(m_Indices.begin(), m_Indices.end());
	record.Bytes(indices.data(), count * 4);
	std::copy(indices.begin(), indices.end(), m_Indices.begin());
	if (!std::equal(indices.begin(), indices.end(), m_Indices.begin())) // an index is too large
		record.Fail();
}

bool KRIndexBuffer::Read(KRResourceFile *file)
{
	return LoadFields(*file, *this);
}

bool KRIndexBuffer::Write(KRResourceFile *file)
{
	return SaveFields(*file, *this);
}

bool KRIndexBuffer::Push() const
{
	gKRRenderer->SetIndices(this); // also an empty one: the last one pushed may be gone by now
	return !m_Indices.empty();
}
