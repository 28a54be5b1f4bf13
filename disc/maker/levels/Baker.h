#pragma once

#include "disc/maker/levels/Atlas.h"

class Fingerprint;

namespace levels
{

// The texels of all pages, one behind the other: red, green and blue, row by row. They hold each face's light times its
// colour. The same level gives the same bytes, however many processors share the work.
std::string BakeLight(const Level &level, const std::deque<Face> &faces, const std::vector<Page> &pages,
                      Quality quality);
// Adds all that those bytes depend on, but for the baker's own code.
void DescribeLight(const Level &level, const std::deque<Face> &faces, Quality quality, Fingerprint &inputs);

} // namespace levels
