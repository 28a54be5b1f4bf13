#pragma once

#include "disc/maker/levels/Faces.h"

namespace levels
{

struct PropFace
{
	Polygon corners; // metres from the prop's origin, scaled and not yet turned
	Finish finish;
	Face::Role role;
};

std::vector<PropFace> GetPropFaces(const ShapeLibrary &shapes, const Prop &prop);
KRMATRIX GetPlacement(const Prop &prop);
// The box around what a man would run into, or none when he can step over it.
std::optional<Box> MeasureObstacle(const ShapeLibrary &shapes, const Prop &prop);

void AddWire(Site &site, const Wire &wire);

} // namespace levels
