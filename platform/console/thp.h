#pragma once

#include <cstdint>
#include <string>
#include <vector>

// A movie: JPEG pictures, and the plain samples that are heard with them. Its file holds frame after frame what belongs
// together; all numbers are little-endian.
struct THPMovie
{
	uint32_t width = 0, height = 0; // of every picture, multiples of 16
	float frameRate = 0;            // a second
	std::vector<std::vector<uint8_t>> pictures;
	uint32_t soundRate = 0;                   // 32000 or 48000 pairs a second
	std::vector<std::vector<int16_t>> tracks; // pairs, as many in each; none for a silent movie
};

// Empty, or what is wrong with the file. The frames before the damage are there all the same.
[[nodiscard]] std::string THPRead(const std::vector<uint8_t> &file, THPMovie &movie);
std::vector<uint8_t> THPWrite(const THPMovie &movie);

// The planes of a picture: its brightness, and two colours of half the width and height.
struct THPPlanes
{
	std::vector<uint8_t> y, u, v;
};

// Empty planes when the picture is damaged or of another size.
THPPlanes THPVideoDecode(const std::vector<uint8_t> &picture, uint32_t width, uint32_t height);
// From rows of red, green and blue bytes; the quality is 1 to 100.
std::vector<uint8_t> THPVideoEncode(const std::vector<uint8_t> &pixels, uint32_t width, uint32_t height, int quality);
