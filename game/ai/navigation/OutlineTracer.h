#pragma once

#include "game/ai/navigation/Outline.h"

#include <functional>

// Polygon booleans: the outlines of the free ground that some shapes leave, however they were added to and cut from
// each other. The shapes say where its border may run, the question says which points are free. Shapes may share edges
// and corners, as walls and crates do.
std::vector<Outline> TraceFreeGround(const std::vector<Outline> &shapes,
                                     const std::function<bool(KRVECTOR3 point)> &isFree);
