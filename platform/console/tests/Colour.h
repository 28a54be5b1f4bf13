/*
 * Compares two colours with a tolerance of 2 per channel and prints one for test messages, both
 * without regard to alpha.
 */
#pragma once

#include "platform/console/gx.h"

#include <cstdlib>
#include <ostream>

// The same but for rounding
inline bool LooksLike(const GXColor &seen, const GXColor &expected)
{
	return std::abs(seen.r - expected.r) <= 2 && std::abs(seen.g - expected.g) <= 2 &&
	       std::abs(seen.b - expected.b) <= 2;
}

inline void PrintTo(const GXColor &color, std::ostream *out)
{
	*out << int(color.r) << ' ' << int(color.g) << ' ' << int(color.b);
}
