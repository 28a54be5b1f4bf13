#pragma once

#include <cstdint>
#include <limits>

// Floats cut to whole numbers. What does not fit becomes the nearest number that does, and a NaN 0:
// C++ leaves both open, and scripts and data bring both.

template <class Integer>
constexpr Integer ToInteger(float value)
{
	using Limits = std::numeric_limits<Integer>;
	if (value != value)
		return 0;
	if (value <= static_cast<float>(Limits::min()))
		return Limits::min();
	if (value >= static_cast<float>(Limits::max()))
		return Limits::max();
	return static_cast<Integer>(value);
}

constexpr int32_t ToSInt32(float value)
{
	return ToInteger<int32_t>(value);
}

constexpr uint32_t ToUInt32(float value)
{
	return ToInteger<uint32_t>(value);
}

constexpr int64_t ToSInt64(float value)
{
	return ToInteger<int64_t>(value);
}
