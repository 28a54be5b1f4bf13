#pragma once

#include "engine/foundation/KRTypes.h"

// The one light that stands for all that reach a node, chosen once a frame.
struct EffectingLight
{
	KRVECTOR3 vPosition;
	KRCOLORVALUE color;
	float fRange = 0;
};
