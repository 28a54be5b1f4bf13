#pragma once

#include "disc/maker/levels/Level.h"

#include <memory>

class DiscWriter;
class KRZone;

// A level's sky has two layers: a painted dome, which may turn, and before it two misty ridges.
namespace levels
{

std::string GetSkyName(const Level &level);
void WriteSkyPictures(DiscWriter &disc, const Level &level); // textures and materials
std::unique_ptr<KRZone> MakeSkyZone(const Level &level);

} // namespace levels
