#pragma once

#include "engine/foundation/KRTypes.h"

#include "disc/maker/pictures/Picture.h"

#include <algorithm>
#include <cmath>

// The game's own colours: words and signs on dark ground, and what stands out among them.
constexpr KRCOLORVALUE LIGHT{0.93f, 0.94f, 0.90f, 1}, SAND{0.95f, 0.76f, 0.42f, 1};

// What widgets, signs and logos are drawn from. A shape is a point's distance to its edge in texels, negative inside.

float RoundedBox(float x, float y, float halfWidth, float halfHeight, float radius); // around the origin
float Line(float x, float y, float fromX, float fromY, float toX, float toY, float width);

// A shape of one colour, soft at its edge, and one with a rim inside the edge
KRCOLORVALUE Fill(const KRCOLORVALUE &colour, float shape);
KRCOLORVALUE Outlined(const KRCOLORVALUE &inside, const KRCOLORVALUE &rim, float width, float shape);
KRCOLORVALUE Over(const KRCOLORVALUE &below, const KRCOLORVALUE &above);

// Lays a shape over a part of a picture: from left and top, in texels, as far as it reaches.
template <typename Shape>
void Draw(Picture &picture, float left, float top, float right, float bottom, const KRCOLORVALUE &colour,
          const Shape &shape)
{
	const int lastX = std::min(picture.GetWidth(), static_cast<int>(std::ceil(right)));
	const int lastY = std::min(picture.GetHeight(), static_cast<int>(std::ceil(bottom)));
	for (int y = std::max(0, static_cast<int>(top)); y < lastY; ++y)
		for (int x = std::max(0, static_cast<int>(left)); x < lastX; ++x)
			picture.At(x, y) =
			    Over(picture.At(x, y), Fill(colour, shape(static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f)));
}
