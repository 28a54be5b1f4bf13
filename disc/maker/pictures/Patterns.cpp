/*
 * Makes repeatable patterns for textures from a hash of grid corners and a seed, with no stored
 * random state. Noise, Clouds and Spots wrap their grid, so a picture with u and v from 0 to 1
 * tiles without a seam. The rest are small helpers that blend values and colours.
 */
#include "disc/maker/pictures/Patterns.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr float TURN = 6.2831853f;

int Wrapped(int value, int period)
{
	// In C++ -1 % 8 is -1; adding the period and taking the remainder again gives 7.
	return (value % period + period) % period;
}

// The slope that the grid's corner gives to the noise around it, at an offset from that corner.
float Slope(int x, int y, uint32_t seed, float dx, float dy)
{
	struct Directions
	{
		float x[256], y[256];
		Directions()
		{
			for (int i = 0; i < 256; ++i)
			{
				x[i] = std::cos(TURN * static_cast<float>(i) / 256);
				y[i] = std::sin(TURN * static_cast<float>(i) / 256);
			}
		}
	};
	static const Directions directions; // most of the time would go into sines
	// Chance stays below 1, so the index is at most 255.
	const auto i = static_cast<size_t>(256 * Chance(x, y, seed));
	return directions.x[i] * dx + directions.y[i] * dy;
}

} // namespace

float Chance(int x, int y, uint32_t seed)
{
	uint32_t bits =
	    static_cast<uint32_t>(x) * 0x9E3779B1u ^ static_cast<uint32_t>(y) * 0x85EBCA77u ^ seed * 0xC2B2AE3Du;
	bits = (bits ^ bits >> 15) * 0x2C1B3C6Du;
	bits = (bits ^ bits >> 12) * 0x297A2D39u;
	bits ^= bits >> 15;
	// Keeps 24 bits, which a float holds exactly, so the result cannot round up to 1.
	return static_cast<float>(bits >> 8) / (1 << 24);
}

float Noise(float u, float v, int cellsAcross, int cellsDown, uint32_t seed)
{
	const float x = u * cellsAcross, y = v * cellsDown;
	const int left = static_cast<int>(std::floor(x)), top = static_cast<int>(std::floor(y));
	const float dx = x - left, dy = y - top;
	const int columns[] = {Wrapped(left, cellsAcross), Wrapped(left + 1, cellsAcross)};
	const int rows[] = {Wrapped(top, cellsDown), Wrapped(top + 1, cellsDown)};
	// The hash takes the wrapped corner, but the offset is measured from the real one, or the
	// noise would jump at the edge.
	const auto corner = [&](int i, int j) { return Slope(columns[i], rows[j], seed, dx - i, dy - j); };
	const auto smooth = [](float t) { return t * t * t * (t * (t * 6 - 15) + 10); };

	const float above = std::lerp(corner(0, 0), corner(1, 0), smooth(dx));
	const float below = std::lerp(corner(0, 1), corner(1, 1), smooth(dx));
	// In the middle of a cell each corner gives at most 0.707, which 1.4 brings to about 1.
	return 1.4f * std::lerp(above, below, smooth(dy));
}

float Clouds(float u, float v, int cells, int octaves, uint32_t seed)
{
	float sum = 0, weight = 0.55f;
	// Three octaves weigh 0.55 + 0.275 + 0.1375, and the sum stays below 1.1 however many there
	// are.
	for (int i = 0; i < octaves; ++i, cells *= 2, weight /= 2)
		sum += weight * Noise(u, v, cells, cells, seed + i);
	return sum;
}

float Spots(float u, float v, int cells, uint32_t seed)
{
	const float x = u * cells, y = v * cells;
	const int column = static_cast<int>(std::floor(x)), row = static_cast<int>(std::floor(y));
	// More than is possible: the spot in the point's own cell is at most the cell's diagonal,
	// 1.41, away.
	float nearest = 2;
	for (int j = row - 1; j <= row + 1; ++j)
	{
		for (int i = column - 1; i <= column + 1; ++i)
		{
			const int wrappedX = Wrapped(i, cells), wrappedY = Wrapped(j, cells);
			const float spotX = i + Chance(wrappedX, wrappedY, seed), spotY = j + Chance(wrappedX, wrappedY, seed + 1);
			nearest = std::min(nearest, std::hypot(spotX - x, spotY - y));
		}
	}
	return nearest;
}

float Step(float low, float high, float value)
{
	// Low and high must differ. Halfway between them the result is 0.5, and it levels off at both
	// ends.
	const float t = std::clamp((value - low) / (high - low), 0.0f, 1.0f);
	return t * t * (3 - 2 * t);
}

KRCOLORVALUE Mix(const KRCOLORVALUE &from, const KRCOLORVALUE &to, float share)
{
	return {std::lerp(from.r, to.r, share), std::lerp(from.g, to.g, share), std::lerp(from.b, to.b, share),
	        std::lerp(from.a, to.a, share)};
}

KRCOLORVALUE Shade(const KRCOLORVALUE &colour, float factor)
{
	return {colour.r * factor, colour.g * factor, colour.b * factor, colour.a};
}
