#pragma once

#include <cstdint>

// The game's only source of chance: the same seed gives the same game.

int32_t KRRand(); // 0 to 32767
void KRSeedRand(uint32_t seed);

inline float RandomShare() // 0 to 1, both included
{
	return static_cast<float>(KRRand()) / 32767;
}

inline float RandomBetween(float low, float high)
{
	return low + (high - low) * RandomShare();
}
