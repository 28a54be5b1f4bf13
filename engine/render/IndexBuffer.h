#pragma once

#include "engine/files/KRResource.h"
#include "engine/files/KRStoredEnums.h"

#include <cstdint>
#include <vector>

class KRResourceFile;

// Which vertices make up the primitives, in 16 or 32 bits each. Draws use the low 16 bits.
class KRIndexBuffer : public KRResource
{
public:
	// Format 32 keeps 32-bit indices, any other 16-bit ones. The usage words are stored and not used.
	KRIndexBuffer(uint32_t usage, uint32_t usage2, KRFORMAT format, uint32_t indexCount, KRPOOL pool = KRPOOL(0),
	              const char *name = nullptr);
	explicit KRIndexBuffer(KRResourceFile *file); // empty when the file is damaged

	uint32_t Read(KRResourceFile *file) override; // 1 when it was read whole
	uint32_t Write(KRResourceFile *file) override;

	uint32_t GetNumIndices() const { return m_dwIndexCount; }
	uint32_t GetIndexSize() const { return m_Format == KRFORMAT(32) ? 4 : 2; }
	uint32_t GetIndex(uint32_t position) const;

	// The next indexed draws take their indices from here. 0 when there are none.
	uint32_t Push() const;
	void *Lock(uint32_t offset = 0, uint32_t count = 0, uint32_t flags = 0);
	void Unlock() {}

private:
	std::vector<uint8_t> m_Data;
	uint32_t m_dwIndexCount = 0;
	KRFORMAT m_Format = KRFORMAT(16);
	KRPOOL m_Pool = KRPOOL(0);
	uint32_t m_dwUsage = 0, m_dwUsage2 = 0;
};
