#include "disc/maker/hud/Scopes.h"

#include "disc/maker/pictures/Patterns.h"
#include "disc/maker/pictures/Shapes.h"
#include "disc/maker/pictures/TextureFile.h"
#include "engine/foundation/KRMath.h"

// They fill a screen of 4:3 and are black at its sides. Places are pixels of 1024 x 768 from the middle, y down.

namespace
{
constexpr KRCOLORVALUE BLACK{0, 0, 0, 1}, LIT{1, 1, 1, 1};
constexpr float LENS = 366; // its radius

// The tube around a lens, and the shade inside its edge
KRCOLORVALUE Tube(float outside)
{
	return {0, 0, 0, std::max(Step(-3, 1, outside), 0.6f * Step(-70, 10, outside))};
}

KRCOLORVALUE Sniper(float x, float y)
{
	constexpr float POSTS = 180, DOTS = 36;
	const float along = std::max(std::abs(x), std::abs(y)), across = std::min(std::abs(x), std::abs(y));
	const float dot = std::hypot(along - DOTS * std::max(std::round(along / DOTS), 1.0f), across) - 2.6f;
	const float post = std::max(across - 4, POSTS - along);
	return Over(Fill(BLACK, std::min({across - 0.9f, dot, post})), Tube(std::hypot(x, y) - LENS));
}

// The tip of the chevron is the point of aim.
KRCOLORVALUE Rifle(float x, float y)
{
	x = std::abs(x);
	float marks = std::min(Line(x, y, 0, 34, 0, 150, 2), Line(x, y, 70, 0, LENS, 0, 2));
	for (int step = 0; step < 4; ++step)
		marks = std::min(marks, Line(x, y, 0, 54 + 32.0f * step, 20 - 4.0f * step, 54 + 32.0f * step, 2));
	const float chevron = Line(x, y, 0, 2, 15, 20, 4);
	return Over(Over(Fill(BLACK, std::min(marks, chevron - 1.5f)), Fill(LIT, chevron)), Tube(std::hypot(x, y) - LENS));
}

// The screen's own glow, in fine lines, takes the edge off the picture's pure green.
KRCOLORVALUE Goggles(float x, float y)
{
	const KRCOLORVALUE glow = {0.7f, 0.7f, 0.7f, 0.17f + 0.03f * std::sin(y * PI / 3)};
	return Over(glow, Tube(std::hypot(std::abs(x) - 130, y) - 378));
}

void WriteScope(DiscWriter &disc, const char *name, int size, KRCOLORVALUE (*painter)(float x, float y))
{
	const auto paint = [&](float u, float v) { return painter((u - 0.5f) * 1024, (v - 0.5f) * 768); };
	WriteTexture(disc, name, Picture::Paint(size, size, paint), TexelFormat::IA8, MipLevels::One);
}
} // namespace

void MakeScopes(DiscWriter &disc)
{
	WriteScope(disc, "scopesniper", 1024, Sniper);
	WriteScope(disc, "scoperifle", 1024, Rifle);
	WriteScope(disc, "scopenv", 512, Goggles);
}
