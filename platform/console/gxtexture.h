#pragma once

#include <cstdint>
#include <vector>

// One level of tiled texels as plain rows of red, green, blue and alpha bytes.
std::vector<uint8_t> DecodeTexels(const uint8_t *texels, uint32_t width, uint32_t height, uint32_t format);
