#pragma once

#include "disc/maker/levels/Faces.h"

namespace levels
{

constexpr float PARAPET_WIDTH = 0.3f; // around a flat roof, in metres

void AddHouse(Site &site, const Solid &house);      // with windows, doors and bands by rule
void AddPlainHouse(Site &site, const Solid &house); // for the distance

// Roofs.cpp. The mason stands at the house's low corner.
Polygon GetWallOutline(const Solid &house, Side side); // up into a gable or a parapet
void AddRoof(const Mason &mason, const Solid &house);
void AddRoofTrim(const Mason &mason, const Solid &house); // rafters, beam ends, chimney
bool HasEaves(const Solid &house, Side side);

} // namespace levels
