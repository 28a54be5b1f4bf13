/*
 * Picks the two keys around a moment: with 4 keys over 1.5 seconds, second 0.75 gives keys 1 and
 * 2, half and half.
 */
#include "engine/mesh/animation/Animation.h"

#include <algorithm>

Clip::Moment Clip::At(float seconds) const
{
	const size_t lastKey = nKeys - 1;
	const float place = fLength > 0 ? std::clamp(seconds / fLength, 0.0f, 1.0f) * float(lastKey) : 0;
	const size_t before = size_t(place), after = std::min(before + 1, lastKey);
	return {&placements[before * nBones], &placements[after * nBones], place - float(before)};
}
