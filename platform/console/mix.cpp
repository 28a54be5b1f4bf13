#include "platform/console/mix.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{
constexpr float UNITS_PER_METRE = 40;
constexpr float SPEED_OF_SOUND = 343 * UNITS_PER_METRE;
constexpr float ARMS_LENGTH = 0.5f * UNITS_PER_METRE;
constexpr float FADE_START = 0.75f;     // of the far range
constexpr float WIDEST_PAN = 0.85f;     // the far ear still hears a sound at one's side
constexpr float CLARITY_BEHIND = 0.25f; // leaves what lies below some 2 kHz

float Loudness(const MIXPlace &place)
{
	const float fade = (place.farRange - place.distance) / (place.farRange * (1 - FADE_START));
	const float near = place.nearRange > 0 ? place.nearRange : UNITS_PER_METRE; // without one it would never be heard
	return near / std::max(place.distance, near) * std::min(1.0f, fade);
}
} // namespace

MIXEars MIXListen(const MIXPlace &place)
{
	if (!(place.distance < place.farRange)) // also for a place that is no number: it would spoil all other sounds
		return {.left = 0, .right = 0};

	const float side = std::sin(place.horizontal) * std::cos(place.vertical);
	const float behind = std::max(0.0f, -std::cos(place.horizontal) * std::cos(place.vertical));
	const float pan = side * WIDEST_PAN * std::min(1.0f, place.distance / ARMS_LENGTH);
	const float angle = (pan + 1) * std::numbers::pi_v<float> / 4;
	const float loudness = Loudness(place);
	const float closing = std::clamp(place.closing, -SPEED_OF_SOUND / 2, SPEED_OF_SOUND / 2);

	return {loudness * std::cos(angle), loudness * std::sin(angle), 1 - behind * (1 - CLARITY_BEHIND),
	        SPEED_OF_SOUND / (SPEED_OF_SOUND - closing)};
}

float MIXGain(int32_t attenuation)
{
	return std::pow(10.0f, static_cast<float>(attenuation) / 200);
}
