#pragma once

#include <cstdint>

// What the two ears hear of a sound: the law of distance, direction and speed, the same for every voice.
//
// - Distance: full loudness up to the near range, then half of it for each doubling of the distance. The last
//   quarter of the way to the far range fades to silence, so that nothing is cut off there.
// - Direction: a sound moves between the speakers at constant power. One behind the listener is duller than one in
//   front of him; one within arm's length spreads to the middle, so that it never jumps from ear to ear.
// - Speed: an approaching sound is higher, a leaving one lower.

struct MIXPlace
{
	float distance = 0; // world units, 40 to the metre, as are the ranges
	float nearRange = 0;
	float farRange = 0;
	float horizontal = 0; // radians from where the listener looks, positive to his right
	float vertical = 0;
	float closing = 0; // units a second, positive while the distance shrinks
};

struct MIXEars
{
	float left = 1;
	float right = 1;
	float clarity = 1; // weight of a new sample in the voice's low-pass filter, 1 for none
	float pitch = 1;
};

MIXEars MIXListen(const MIXPlace &place);

// Tenths of a decibel, 0 or negative, as a factor.
float MIXGain(int32_t attenuation);

// The curve through four samples in a row, at t of the way from b to c.
inline float MIXBetween(float a, float b, float c, float d, float t)
{
	return b + 0.5f * t * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a)));
}
