#pragma once

#include "engine/files/KRResource.h"
#include "platform/console/gx.h"

#include <array>
#include <cstdint>
#include <initializer_list>
#include <vector>

class Record;

class KRResourceFile;

// What a stream holds, and its place in the vertex buffer. Other types are kept and not drawn with.
enum KRVertexBufferStreamType : uint32_t
{
	KRSTREAM_POSITION = 0,  // three floats
	KRSTREAM_COLOR = 2,     // a word 0xRRGGBBAA
	KRSTREAM_NORMAL = 4,    // three floats, or in up to four bytes three signed ones, in 64ths
	KRSTREAM_TEXCOORD0 = 8, // two floats, and so are the next three
	KRSTREAM_BONES = 12,    // for skinning
	KRSTREAM_COUNT = 15
};

// The elements of one kind, one for each vertex. Its vertex buffer says what they are.
class KRVertexStream : public KRResource
{
public:
	explicit KRVertexStream(uint32_t elementCount = 0, uint32_t elementSize = 0);

	bool Read(KRResourceFile *file) override;
	bool Write(KRResourceFile *file) override;
	void ListFields(Record &record);

	uint32_t GetNumElements() const { return m_Array.count; }
	uint32_t GetElementSize() const { return m_Array.stride; }
	const void *GetElements() const { return m_Data.data(); }

private:
	friend class KRVertexBuffer;

	void SetSize(uint32_t elementCount, uint32_t elementSize);
	void SwapWords();

	std::vector<uint8_t> m_Data;
	GXArray m_Array;                        // what the graphics layer knows of them
	uint32_t m_dwUsage = 0, m_dwFormat = 0; // stored with the stream and not used
	uint32_t m_dwLockFirst = 0, m_dwLockCount = 0;
};

// The vertices of a piece of geometry. What does not change is uploaded once, at its first draw.
class KRVertexBuffer : public KRResource
{
public:
	struct Layout
	{
		KRVertexBufferStreamType type;
		uint32_t elementSize;
	};
	explicit KRVertexBuffer(std::initializer_list<Layout> layout = {}, uint32_t elementCount = 0);
	~KRVertexBuffer() override;

	bool Read(KRResourceFile *file) override;
	bool ReadEmbedded(KRResourceFile *file); // refuses shared streams
	bool Write(KRResourceFile *file) override;

	void SetStream(KRVertexBufferStreamType type, KRVertexStream *stream); // takes over the caller's reference
	KRVertexStream *GetStream(uint32_t type) const;                        // null when there is none
	void ConvertVertexColorsToBoneInfluences(); // skinned meshes come with their bones in the place of colours
	uint32_t GetNumElements() const;

	void Push(); // the next draws take their vertices from here

	// Elements to be written, or null when there is no such stream; a count of 0 is all. They show once unlocked.
	void *Lock(KRVertexBufferStreamType type, uint32_t first = 0, uint32_t count = 0);
	void Unlock(KRVertexBufferStreamType type);

private:
	bool ReadStreams(KRResourceFile *file, bool mayShare);

	std::array<KRVertexStream *, KRSTREAM_COUNT> m_Streams{}; // one reference each
	// A buffer may share streams with others of its package, which owns them. The file fills these in when it closes.
	std::array<KRResource *, KRSTREAM_COUNT> m_SharedStreams{};
};
