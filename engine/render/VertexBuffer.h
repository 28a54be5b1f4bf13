#pragma once

#include "engine/files/KRResource.h"
#include "engine/files/KRStoredEnums.h"

#include <array>
#include <cstdint>
#include <vector>

class KRResourceFile;

// What a stream holds; its place in the vertex buffer. Other numbers are kept and not drawn with.
enum KRVertexBufferStreamType : uint32_t
{
	KRSTREAM_POSITION = 0,  // three floats
	KRSTREAM_COLOR = 2,     // 0xRRGGBBAA
	KRSTREAM_NORMAL = 4,    // three floats, or three signed bytes in 64ths
	KRSTREAM_TEXCOORD0 = 8, // two floats each, up to texture coordinate 3 at 11
	KRSTREAM_BONES = 12,    // four bytes for skinning, not drawn with
	KRSTREAM_COUNT = 15
};

// The elements of one kind, one for each vertex of a buffer.
class KRVertexStream : public KRResource
{
public:
	KRVertexStream(uint32_t elementCount, uint32_t elementSize, uint32_t usage = 0, uint32_t format = 0);
	explicit KRVertexStream(KRResourceFile *file); // empty when the file is damaged
	~KRVertexStream() override;

	uint32_t Read(KRResourceFile *file) override; // 1 when it was read whole
	uint32_t Write(KRResourceFile *file) override;

	uint32_t GetNumElements() const { return m_dwElementCount; }
	uint32_t GetElementSize() const { return m_dwElementSize; }
	// As the stored words: what is written here shows when the buffer is unlocked.
	uint8_t *GetData() { return m_Data.data(); }
	const uint8_t *GetData() const { return m_Data.data(); }

private:
	friend class KRVertexBuffer;

	std::vector<uint8_t> m_Data;
	uint32_t m_dwElementCount = 0, m_dwElementSize = 0;
	uint32_t m_dwUsage = 0, m_dwFormat = 0; // stored with the stream
};

// One row of a layout; a row with stream type KRVERTEXBUFFER_END ends it early.
struct KRVertexBufferVariableDesc
{
	uint32_t stream, usage, format, elementSize;
};
constexpr uint32_t KRVERTEXBUFFER_END = 0x80;

// The vertices of a piece of geometry, as streams that are uploaded once and again only after an unlock.
class KRVertexBuffer : public KRResource
{
public:
	KRVertexBuffer(const KRVertexBufferVariableDesc *layout, uint32_t elementCount, KRPOOL pool = KRPOOL(0));
	explicit KRVertexBuffer(KRResourceFile *file); // without streams when the file is damaged
	~KRVertexBuffer() override;

	uint32_t Read(KRResourceFile *file) override; // 1 when it was read whole
	uint32_t Write(KRResourceFile *file) override;

	void SetStream(KRVertexBufferStreamType type, KRVertexStream *stream); // takes over the caller's reference
	KRVertexStream *GetStream(uint32_t type) const { return m_Streams[type]; }
	void ConvertVertexColorsToBoneInfluences(); // skinned meshes store their bones as colours
	uint32_t GetNumElements() const;

	// The next draws take their vertices from here.
	uint32_t Push();

	// To write elements: the first of them, or null when there is no such stream. Count 0 means all.
	void *Lock(KRVertexBufferStreamType type, uint32_t offset = 0, uint32_t count = 0, uint32_t flags = 0);
	void Unlock(KRVertexBufferStreamType type);
	// The same for every stream whose bit is in the mask.
	uint32_t Lock(std::array<void *, KRSTREAM_COUNT> &elements, uint32_t streamMask, uint32_t offset = 0,
	              uint32_t count = 0, uint32_t flags = 0);
	void Unlock(std::array<void *, KRSTREAM_COUNT> &elements, uint32_t streamMask);

private:
	std::array<KRVertexStream *, KRSTREAM_COUNT> m_Streams{}; // one reference each
};
