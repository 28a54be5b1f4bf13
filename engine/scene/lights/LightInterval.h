#pragma once

#include "engine/foundation/KRTypes.h"

#include <array>

// A key of a light's animation.
struct LightIntervalInfo
{
	float fTime = 0; // seconds from the start; negative for a key that is not used
	KRCOLORVALUE color;
	float fRange = 0;       // negative leaves the light's own
	KRVECTOR3 vAttenuation; // constant, linear, quadratic; a negative first one leaves the light's own
};

using LightIntervals = std::array<LightIntervalInfo, 6>;
