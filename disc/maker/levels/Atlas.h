#pragma once

#include "disc/maker/levels/Faces.h"

namespace levels
{

enum class Quality
{
	Draft, // for trying things out: a quarter of the texels, and fewer rays
	Final
};

// One light map. Each is a zone of its scene.
struct Page
{
	int scene = 0;
	int width = 0, height = 0;
};

// Gives each face that is drawn its patch: fine texels where people come close, coarse ones far away.
std::vector<Page> PackAtlas(const Level &level, std::deque<Face> &faces, Quality quality);
KRVECTOR2 GetLightMapPlace(const Face &face, const Page &page, KRVECTOR3 point); // 0 to 1

} // namespace levels
