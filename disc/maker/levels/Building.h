#pragma once

#include "disc/maker/levels/Faces.h"

namespace levels
{

// All that is seen or struck in a level that has no mistake.
std::deque<Face> BuildFaces(const Level &level, const ShapeLibrary &shapes);

// The opening in the middle of a hole, as seen from its scene of that number (0 or 1): the corners run clockwise.
Polygon GetPortal(const Hole &hole, int side);

} // namespace levels
