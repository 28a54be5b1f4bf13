#pragma once

#include <cstdint>
#include <vector>

// The indices of one draw, read and checked once and then drawn with whatever state is in force.
struct KRDisplayList
{
	uint32_t primitive = 0;        // as the graphics layer numbers them
	std::vector<uint16_t> indices; // empty for a list that draws nothing

	uint32_t GetSize() const { return uint32_t(indices.size() * sizeof(uint16_t)); }
};
