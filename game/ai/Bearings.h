#pragma once

#include "engine/foundation/KRMath.h"

// Degrees to the right from one direction to another, seen from above: -180 to 180, and 0 when either is upright.
inline float GetTurn(KRVECTOR3 from, KRVECTOR3 to)
{
	return Degrees(std::atan2(from.y * to.x - from.x * to.y, Dot(Flat(from), Flat(to))));
}

inline bool IsNear(KRVECTOR3 a, KRVECTOR3 b, float tolerance) // on each axis
{
	return Vec3NearEqual(a, b, tolerance);
}
