#pragma once

#include "disc/maker/models/Rig.h"
#include "disc/maker/shapes/Shape.h"

// All models share one texture, the palette: u picks the colour, v how much of the sky is hidden from a place.
constexpr int PALETTE_COLUMNS = 128, PALETTE_ROWS = 32;

// How a mesh hangs on its bones, and how these stand while its shade is baked.
struct Rigging
{
	const Rig &rig;
	Moves spread;
};

// One primitive for each of the shape's materials. Those drawn from the palette get a material of their own all the
// same, since the game hides parts of a weapon by it: the mesh's name, from the second on with "_1", "_2" ...
GltfFile MakeMesh(const Clause &heading, const Shape &shape, const Rigging *rigging);
