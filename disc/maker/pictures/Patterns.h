#pragma once

#include "engine/foundation/KRTypes.h"

#include <cstdint>

// What textures are painted from. Every pattern repeats at the picture's edges, so that it tiles: u and v run from 0
// to 1, and cells count how often a pattern's grid fits into the picture.

// A random number in 0..1 that belongs to a place of a grid.
float Chance(int x, int y, uint32_t seed);

// Soft blobs, in -1..1.
float Noise(float u, float v, int cellsAcross, int cellsDown, uint32_t seed);

// Noise with finer and finer detail on top, about -1..1.
float Clouds(float u, float v, int cells, int octaves, uint32_t seed);

// One spot at a random place in each cell: the distance to the nearest one, in cells.
float Spots(float u, float v, int cells, uint32_t seed);

// 0 below the low edge, 1 above the high one, smooth between them. The edges may stand in falling order.
float Step(float low, float high, float value);

KRCOLORVALUE Mix(const KRCOLORVALUE &from, const KRCOLORVALUE &to, float share);
KRCOLORVALUE Shade(const KRCOLORVALUE &colour, float factor); // alpha stays

// The brightness of a surface of this height under light from the top left; 1 where it is flat.
template <typename Height>
float Relief(const Height &height, float u, float v, float strength)
{
	constexpr float NEAR = 1.0f / 256;
	return 1 + strength * (height(u + NEAR, v + NEAR) - height(u - NEAR, v - NEAR));
}
