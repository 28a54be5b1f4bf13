/*
 * Draws from one shared generator; the shift leaves the top 15 of 32 bits.
 */
#include "engine/foundation/Random.h"

#include <random>

namespace
{
std::mt19937 &Generator()
{
	static std::mt19937 generator;
	return generator;
}
} // namespace

int32_t KRRand()
{
	return Generator()() >> 17;
}

void KRSeedRand(uint32_t seed)
{
	Generator().seed(seed);
}
