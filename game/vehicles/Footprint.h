#pragma once

#include "game/ai/navigation/Outline.h"

#include <cmath>

class TriangleTree;

// The ground that a thing denies to a man's middle, at its own height, anticlockwise. Only what stands between his
// ankles and his shoulders counts, for he walks under a gun's barrel. Empty when nothing does. Where soldiers board, so
// far behind its origin, the ground stays free.
Outline GetFootprint(const TriangleTree &shape, const KRMATRIX &world, float boarding = INFINITY);
