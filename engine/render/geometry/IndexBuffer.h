#pragma once

#include "engine/files/KRResource.h"
#include "engine/files/KRStoredEnums.h"

#include <cstdint>
#include <vector>

class KRResourceFile;

// Which vertices make up the primitives. Files may hold 32 bits for each, the hardware takes 16.
class KRIndexBuffer : public KRResource
{
public:
	explicit KRIndexBuffer(std::vector<uint16_t> indices = {});

	bool Read(KRResourceFile *file) override;
	bool Write(KRResourceFile *file) override;
	void ListFields(Record &record);

	bool Push() const; // the next indexed draws take their indices from here; false when there are none

	std::vector<uint16_t> m_Indices;

private:
	// Stored with the buffer. Only the format means anything here.
	KRFORMAT m_Format = KRFORMAT_INDEX16;
	KRPOOL m_Pool{};
	uint32_t m_dwUsage = 0, m_dwUsage2 = 0;
};
