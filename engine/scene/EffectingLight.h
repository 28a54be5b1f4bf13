#pragma once

#include "engine/foundation/KRTypes.h"

// The one light that stands for all that reach a node.
struct EffectingLight
{
	KRVECTOR3 vPosition;
	KRCOLORVALUE color;
	float fRange = 0;
};
