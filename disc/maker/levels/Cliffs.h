#pragma once

#include "disc/maker/levels/Faces.h"

namespace levels
{

// Faceted rock within the solid's box, from a boulder to a mountain. People run into the box, and shots into the rock.
void AddCliff(Site &site, const Solid &cliff);

} // namespace levels
