/*
 * Computes distances to the edges of shapes, turns them into soft coverage and blends the result;
 * colours are not premultiplied by their alpha.
 */
#include "disc/maker/pictures/Shapes.h"

#include "disc/maker/pictures/Patterns.h"

float RoundedBox(float x, float y, float halfWidth, float halfHeight, float radius)
{
	const float dx = std::abs(x) - halfWidth + radius, dy = std::abs(y) - halfHeight + radius;
	return std::hypot(std::max(dx, 0.0f), std::max(dy, 0.0f)) + std::min(std::max(dx, dy), 0.0f) - radius;
}

// The nearest point is clamped to the stretch between the ends, which makes them round. The ends
// must differ, as their squared distance is the divisor.
float Line(float x, float y, float fromX, float fromY, float toX, float toY, float width)
{
	const float dx = toX - fromX, dy = toY - fromY;
	const float along = std::clamp(((x - fromX) * dx + (y - fromY) * dy) / (dx * dx + dy * dy), 0.0f, 1.0f);
	return std::hypot(x - fromX - along * dx, y - fromY - along * dy) - width / 2;
}

// Coverage falls from 1 at half a texel inside to 0 at half a texel outside.
KRCOLORVALUE Fill(const KRCOLORVALUE &colour, float shape)
{
	return {colour.r, colour.g, colour.b, colour.a * Step(0.5f, -0.5f, shape)};
}

KRCOLORVALUE Outlined(const KRCOLORVALUE &inside, const KRCOLORVALUE &rim, float width, float shape)
{
	// The rim is the band from the edge to width inside it: with width 2, a shape of -1 gives -1
	// and is covered, -5 gives 3 and is not.
	return Over(Fill(inside, shape), Fill(rim, std::max(shape, -shape - width)));
}

KRCOLORVALUE Over(const KRCOLORVALUE &below, const KRCOLORVALUE &above)
{
	const float alpha = above.a + below.a * (1 - above.a);
	if (alpha <= 0)
		return above;
	const auto mix = [&](float b, float a) { return (a * above.a + b * below.a * (1 - above.a)) / alpha; };
	return {mix(below.r, above.r), mix(below.g, above.g), mix(below.b, above.b), alpha};
}
