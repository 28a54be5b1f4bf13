/*
 * Keeps vertices as separate streams, one for each kind of data, and points the graphics layer at
 * them. A file either holds the streams itself or refers to shared ones; GetStream hides the
 * difference and prefers a stream of the buffer's own. Push selects the streams that can be drawn
 * with, and Lock and Unlock frame a change to their elements. A stream's bytes and the array
 * describing them are set together and have to stay in step.
 */
#include "engine/render/geometry/VertexBuffer.h"

#include "engine/files/KRResourceFile.h"
#include "engine/files/KRTypedIO.h"

#include <algorithm>
#include <utility>

namespace
{

constexpr float EMBEDDED = 1; // the version of a vertex buffer whose streams follow it

// How a stream is drawn; attribute 0 means that it is not.
struct Attribute
{
	uint32_t attribute, smallestElement;
};

// The smallest size keeps draws from reading past an element: reading refuses smaller ones and
// Push leaves them out. Types without an attribute get 0 for both, so any size of them is kept.
// Type 10 is the third pair of texture coordinates, GXTexCoord0 + 2.
Attribute AttributeOf(uint32_t streamType)
{
	switch (streamType)
	{
	case KRSTREAM_POSITION:
		return {GXPosition, sizeof(KRVECTOR3)};
	case KRSTREAM_COLOR:
		return {GXColor0, sizeof(uint32_t)};
	case KRSTREAM_NORMAL:
		return {GXNormal, 3};
	case KRSTREAM_TEXCOORD0:
	case KRSTREAM_TEXCOORD0 + 1:
	case KRSTREAM_TEXCOORD0 + 2:
	case KRSTREAM_TEXCOORD0 + 3:
		return {GXTexCoord0 + streamType - KRSTREAM_TEXCOORD0, sizeof(KRVECTOR2)};
	}
	return {};
}

bool HasByteNormals(uint32_t streamType, uint32_t elementSize)
{
	return streamType == KRSTREAM_NORMAL && elementSize < sizeof(KRVECTOR3);
}

const bool gVertexBufferMakers =
    KRResourceFile::AddMaker(KRRESOURCE_VERTEXSTREAM, KRResourceFile::Make<KRVertexStream>) &&
    KRResourceFile::AddMaker(KRRESOURCE_VERTEXBUFFER, KRResourceFile::Make<KRVertexBuffer>);

} // namespace

// ---- One stream

KRVertexStream::KRVertexStream(uint32_t elementCount, uint32_t elementSize)
    : KRResource(KRRESOURCE_VERTEXSTREAM, nullptr)
{
	SetSize(elementCount, elementSize);
}

void KRVertexStream::SetSize(uint32_t elementCount, uint32_t elementSize)
{
	// This may move the bytes, so the array has to be set up again after it.
	m_Data.assign(size_t(elementCount) * elementSize, 0);
	GXInitArray(m_Array, m_Data.data(), elementCount, elementSize);
}

void KRVertexStream::ListFields(Record &record)
{
	uint32_t count = m_Array.count, elementSize = m_Array.stride;
	KRPOOL pool{};
	record(Version(), count, Renumbered<KRXPPOOL>(pool), elementSize, m_dwUsage, m_dwFormat);
	if (record.IsLoading())
	{
		// Both values come from the file and are checked before memory is taken for them.
		if (elementSize == 0 || !record.HasRoomFor(count, elementSize))
			return record.Fail();
		SetSize(count, elementSize);
	}
	record.Bytes(m_Data.data(), static_cast<uint32_t>(m_Data.size()));
}

bool KRVertexStream::Read(KRResourceFile *file)
{
	return LoadFields(*file, *this);
}

bool KRVertexStream::Write(KRResourceFile *file)
{
	return SaveFields(*file, *this);
}

// Files hold whole words, the last byte first.
void KRVertexStream::SwapWords()
{
	// Doing it twice restores the bytes, so reading and writing share it. An incomplete word at
	// the end stays as it is: of 6 bytes the first 4 are reversed.
	for (size_t word = 0; word + 4 <= m_Data.size(); word += 4)
		std::reverse(m_Data.begin() + ptrdiff_t(word), m_Data.begin() + ptrdiff_t(word + 4));
}

// ---- The buffer

KRVertexBuffer::KRVertexBuffer(std::initializer_list<Layout> layout, uint32_t elementCount)
    : KRResource(KRRESOURCE_VERTEXBUFFER, nullptr)
{
	for (const Layout &row : layout)
		SetStream(row.type, new KRVertexStream(elementCount, row.elementSize));
}

KRVertexBuffer::~KRVertexBuffer()
{
	// Shared streams are not released, as no reference to them is held.
	for (KRVertexStream *stream : m_Streams)
		if (stream)
			stream->Release();
}

bool KRVertexBuffer::Read(KRResourceFile *file)
{
	return ReadStreams(file, true);
}

bool KRVertexBuffer::ReadEmbedded(KRResourceFile *file)
{
	return ReadStreams(file, false);
}

// The version tells where the streams are. After it comes a table with an element size for each
// type, 0 where there is no stream.
bool KRVertexBuffer::ReadStreams(KRResourceFile *file, bool mayShare)
{
	float version = 0;
	KRVertexBufferDesc layout;
	ReadFloat(file, &version);
	ReadKRVertexBufferDesc(file, &layout);
	if (file->WasCut() || (version != EMBEDDED && !mayShare))
		return false;

	for (uint32_t type = 0; type < KRSTREAM_COUNT; ++type)
	{
		uint32_t elementSize = layout.streams[type].elementSize;
		if (!elementSize)
			continue;
		if (elementSize < AttributeOf(type).smallestElement)
			return false;
		if (version != EMBEDDED)
		{
			// The pointer is filled in only when the file closes, so the stream cannot be checked
			// here. GetStream looks at its type later, and Push at its element size.
			if (!file->ReadKRResourcePointer(&m_SharedStreams[type]))
				return false;
			continue;
		}
		KRVertexStream *stream = new KRVertexStream;
		// Set before it is read, so that the buffer owns the stream and releases it even if
		// reading fails.
		SetStream(KRVertexBufferStreamType(type), stream);
		// The stream must agree with the table, and its count with that of the first stream
		// present, since one index is used for all of them.
		if (!stream->Read(file) || stream->GetElementSize() != elementSize ||
		    stream->GetNumElements() != GetNumElements())
			return false;
		if (HasByteNormals(type, elementSize))
			stream->SwapWords();
	}
	return true;
}

// Shared streams are written out like the buffer's own, so what is saved stands by itself. The
// table comes first, with a row of zeros for each missing stream.
bool KRVertexBuffer::Write(KRResourceFile *file)
{
	WriteFloat(file, &EMBEDDED);
	for (uint32_t type = 0; type < KRSTREAM_COUNT; ++type)
	{
		const KRVertexStream *stream = GetStream(type);
		uint32_t row[3] = {};
		if (stream)
		{
			row[0] = stream->m_dwUsage;
			row[1] = stream->m_dwFormat;
			row[2] = stream->GetElementSize();
		}
		WriteUInt32(file, row, 3);
	}

	bool written = true;
	for (uint32_t type = 0; type < KRSTREAM_COUNT; ++type)
	{
		KRVertexStream *stream = GetStream(type);
		if (!stream)
			continue;
		// The bytes in memory are the ones drawn, so they are swapped only for the writing and
		// then put back.
		bool swapped = HasByteNormals(type, stream->GetElementSize());
		if (swapped)
			stream->SwapWords();
		// Write comes first in the condition, so that later streams are still written after one
		// has failed.
		written = stream->Write(file) && written;
		if (swapped)
			stream->SwapWords();
	}
	return written;
}

void KRVertexBuffer::SetStream(KRVertexBufferStreamType type, KRVertexStream *stream)
{
	// Without this the stream would be released and then kept.
	if (m_Streams[type] == stream)
		return;
	if (m_Streams[type])
		m_Streams[type]->Release();
	m_Streams[type] = stream;
}

KRVertexStream *KRVertexBuffer::GetStream(uint32_t type) const
{
	if (m_Streams[type])
		return m_Streams[type];
	// What a file refers to may be anything.
	KRResource *shared = m_SharedStreams[type];
	bool isStream = shared && shared->GetResourceType() == KRRESOURCE_VERTEXSTREAM;
	return isStream ? static_cast<KRVertexStream *>(shared) : nullptr;
}

void KRVertexBuffer::ConvertVertexColorsToBoneInfluences()
{
	if (!m_Streams[KRSTREAM_COLOR])
		return;
	// The reference moves with the stream, and bones set earlier are released. From then on
	// nothing is drawn as colours from it.
	SetStream(KRSTREAM_BONES, std::exchange(m_Streams[KRSTREAM_COLOR], nullptr));
}

uint32_t KRVertexBuffer::GetNumElements() const
{
	for (uint32_t type = 0; type < KRSTREAM_COUNT; ++type)
		if (const KRVertexStream *stream = GetStream(type))
			return stream->GetNumElements();
	return 0;
}

void KRVertexBuffer::Push()
{
	// Otherwise attributes of the previous geometry would stay on where this one has no stream.
	GXClearVtxDesc();
	for (uint32_t type = 0; type < KRSTREAM_COUNT; ++type)
	{
		KRVertexStream *stream = GetStream(type);
		Attribute drawn = AttributeOf(type);
		if (stream && drawn.attribute &&
		    stream->GetElementSize() >= drawn.smallestElement) // a shared one may be smaller
			GXSetArray(drawn.attribute, stream->m_Array);
	}
}

// Remembers one range for each stream, so a second Lock before Unlock replaces the first. Of 10
// elements, a first of 8 and a count of 5 give the last 2; a first of 10 gives none, but no null
// either.
void *KRVertexBuffer::Lock(KRVertexBufferStreamType type, uint32_t first, uint32_t count)
{
	KRVertexStream *stream = GetStream(type);
	if (!stream || first > stream->GetNumElements())
		return nullptr;
	uint32_t rest = stream->GetNumElements() - first;
	stream->m_dwLockFirst = first;
	stream->m_dwLockCount = count ? std::min(count, rest) : rest;
	return stream->m_Data.data() + size_t(first) * stream->GetElementSize();
}

void KRVertexBuffer::Unlock(KRVertexBufferStreamType type)
{
	// The count goes back to 0, so another Unlock does not flush the old range again.
	if (KRVertexStream *stream = GetStream(type))
		GXFlushArray(stream->m_Array, stream->m_dwLockFirst, std::exchange(stream->m_dwLockCount, 0));
}
