#include "disc/maker/DiscMaker.h"
#include "disc/maker/pictures/Patterns.h"
#include "disc/maker/pictures/Picture.h"
#include "disc/maker/pictures/TextureFile.h"
#include "engine/foundation/KRMath.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

// The look of the training ground: sun-bleached, low contrast, one warm and one cool side. Ground and walls stay quiet,
// so that soldiers stand out against them.

namespace
{

constexpr int WORLD_SIZE = 256; // texels; a picture covers about two metres

// Ground and walls

KRCOLORVALUE Sand(float u, float v)
{
	const auto height = [](float x, float y)
	{
		const float drift = 0.10f * Noise(x, y, 2, 2, 11) + 0.03f * Noise(x, y, 6, 6, 12);
		const float ripples = std::sin(2 * PI * (9 * (y + drift) + x));
		return 0.5f * ripples * (0.6f + 0.4f * Noise(x, y, 3, 3, 13)) + 0.5f * Clouds(x, y, 16, 3, 14);
	};
	const KRCOLORVALUE dark{0.66f, 0.55f, 0.39f, 1}, light{0.82f, 0.72f, 0.54f, 1};
	KRCOLORVALUE colour = Mix(dark, light, 0.6f + 0.45f * Clouds(u, v, 3, 4, 15));
	colour = Shade(colour, Relief(height, u, v, 0.35f));
	const float grain = Chance(static_cast<int>(u * WORLD_SIZE), static_cast<int>(v * WORLD_SIZE), 16);
	return Shade(colour, 0.96f + 0.08f * grain);
}

KRCOLORVALUE Concrete(float u, float v)
{
	// Cast in forms: a seam around each panel, and four holes where the forms were tied.
	const auto toEdge = [](float x, float y) { return std::min(std::min(x, 1 - x), std::min(y, 1 - y)); };
	const auto toHole = [](float x, float y)
	{ return std::hypot(std::abs(x - 0.5f) - 0.28f, std::abs(y - 0.5f) - 0.28f); };
	const auto height = [&](float x, float y)
	{
		return Step(0.002f, 0.010f, toEdge(x, y)) + Step(0.010f, 0.018f, toHole(x, y)) +
		       0.30f * Clouds(x, y, 24, 3, 21) + 0.7f * Step(0.03f, 0.10f, Spots(x, y, 13, 22));
	};
	const KRCOLORVALUE dark{0.50f, 0.50f, 0.48f, 1}, light{0.68f, 0.67f, 0.63f, 1};
	const float stain = 0.55f + 0.55f * Clouds(u, v, 3, 5, 23) + 0.07f * Noise(u, v, 30, 2, 24);
	KRCOLORVALUE colour = Shade(Mix(dark, light, stain), Relief(height, u, v, 0.10f));
	colour = Shade(colour, 0.72f + 0.28f * Step(0.0f, 0.007f, toEdge(u, v)));
	return Shade(colour, 0.70f + 0.30f * Step(0.006f, 0.016f, toHole(u, v)));
}

KRCOLORVALUE Wood(float u, float v)
{
	constexpr int PLANKS = 4;
	const int plank = std::min(static_cast<int>(u * PLANKS), PLANKS - 1);
	const float across = u * PLANKS - plank; // 0..1 over one plank
	const float toEdge = std::min(across, 1 - across) / PLANKS;
	const uint32_t seed = 31 + 7 * plank;

	// Year rings, cut lengthwise: long lines that part around a knot. Every other plank has one.
	const float knotX = plank % 2 ? 0.3f + 0.4f * Chance(plank, 0, 32) : 5, knotY = 0.15f + 0.7f * Chance(plank, 1, 32);
	const float along = std::abs(v - knotY) > 0.5f ? 1 - std::abs(v - knotY) : std::abs(v - knotY);
	const float toKnot = std::hypot((across - knotX) * 1.3f, along * 4.5f);
	const float bulge = 0.20f * std::exp(-5 * toKnot * toKnot) * (across < knotX ? -1.0f : 1.0f);
	const float arch = 0.9f * std::cos(2 * PI * (v + Chance(plank, 3, 32))) * (across - 0.5f) * (across - 0.5f) * 4;
	const float rings = std::sin(2 * PI * (5 * (across - bulge) + arch + 1.6f * Noise(u, v, 4, 2, seed)));
	const float fibre = Noise(u, v, 96, 5, seed + 1) + 0.6f * Noise(u, v, 160, 9, seed + 2);

	const KRCOLORVALUE dark{0.42f, 0.32f, 0.22f, 1}, light{0.63f, 0.51f, 0.37f, 1};
	KRCOLORVALUE colour = Mix(dark, light, 0.55f + 0.15f * rings + 0.22f * fibre + 0.12f * Clouds(u, v, 3, 3, 33));
	colour = Shade(colour, 0.92f + 0.16f * Chance(plank, 2, 32));
	colour = Shade(colour, 1 - 0.40f * Step(0.15f, 0.05f, toKnot));
	// Light catches the left edge of each plank, the gap beside it is dark.
	colour = Shade(colour, 1 + 0.12f * Step(0.020f, 0.008f, across / PLANKS) -
	                           0.10f * Step(0.020f, 0.008f, (1 - across) / PLANKS));
	colour = Shade(colour, 0.30f + 0.70f * Step(0.002f, 0.006f, toEdge));
	// Two nails at the cross beam.
	const float toNail = std::hypot((std::abs(across - 0.5f) - 0.28f) / PLANKS, v - 0.5f);
	return Mix(colour, {0.30f, 0.29f, 0.28f, 1}, 0.8f * Step(0.008f, 0.004f, toNail));
}

KRCOLORVALUE Metal(float u, float v)
{
	// Two painted plates above each other, riveted along their edges.
	const float plateV = v * 2 - std::floor(v * 2);
	const auto toLevelSeam = [](float y) { return std::abs(y * 2 - std::round(y * 2)) / 2; };
	const auto toSeam = [&](float x, float y) { return std::min(std::min(x, 1 - x), toLevelSeam(y)); };
	const auto toRivet = [&](float x, float y) // above and below each seam
	{ return std::hypot(std::abs(x * 8 - std::floor(x * 8) - 0.5f) / 8, toLevelSeam(y) - 0.035f); };
	const auto height = [&](float x, float y)
	{
		return 2.2f * Step(0.001f, 0.008f, toSeam(x, y)) + 2.0f * Step(0.013f, 0.005f, toRivet(x, y)) +
		       0.25f * Clouds(x, y, 6, 3, 41);
	};
	const KRCOLORVALUE paint{0.36f, 0.40f, 0.34f, 1}, faded{0.46f, 0.49f, 0.42f, 1}, bare{0.60f, 0.59f, 0.56f, 1},
	    rust{0.45f, 0.31f, 0.21f, 1};
	KRCOLORVALUE colour = Mix(paint, faded, 0.45f + 0.5f * Clouds(u, v, 2, 4, 42) + 0.08f * Noise(u, v, 80, 3, 43));
	// The paint has chipped where boots and crates touch the edges, and rain has run down from there.
	const float chips = Clouds(u, v, 12, 4, 44) + 0.55f * Step(0.05f, 0.0f, toSeam(u, v));
	colour = Mix(colour, rust, 0.22f * Step(0.15f, 0.7f, Noise(u, v, 40, 2, 45)) * Step(0.7f, 0.0f, plateV));
	colour = Mix(colour, rust, 0.7f * Step(0.58f, 0.64f, chips));
	colour = Mix(colour, bare, Step(0.66f, 0.72f, chips));
	colour = Shade(colour, Relief(height, u, v, 0.13f));
	return Shade(colour, 0.55f + 0.45f * Step(0.0f, 0.005f, toSeam(u, v)));
}

KRCOLORVALUE Plaster(float u, float v)
{
	const auto height = [](float x, float y)
	{
		// Thrown on in handfuls and smoothed with a board: flat islands with rough ground between them.
		const float smoothed = Step(-0.1f, 0.35f, Clouds(x, y, 7, 3, 51));
		return 0.6f * smoothed + (1.1f - smoothed) * Clouds(x, y, 28, 3, 52);
	};
	const KRCOLORVALUE dark{0.74f, 0.69f, 0.60f, 1}, light{0.88f, 0.84f, 0.76f, 1};
	return Shade(Mix(dark, light, 0.65f + 0.5f * Clouds(u, v, 2, 4, 55)), Relief(height, u, v, 0.10f));
}

// Marks

// A ring with four ticks around a dot, outlined in dark: it must show against sand and sky.
KRCOLORVALUE Cursor(float u, float v)
{
	const float x = std::abs(u * 64 - 32), y = std::abs(v * 64 - 32), radius = std::hypot(x, y);
	const float ring = std::abs(radius - 17) - 1.5f;
	const float dot = radius - 3;
	const float tick = std::min(std::max(std::abs(x - 23) - 5, y - 1.5f), std::max(std::abs(y - 23) - 5, x - 1.5f));
	const float shape = std::min({ring, dot, tick});
	const KRCOLORVALUE colour = Mix({0.13f, 0.17f, 0.18f, 1}, {1, 0.95f, 0.80f, 1}, Step(0.7f, -0.3f, shape));
	return {colour.r, colour.g, colour.b, Step(3.0f, 1.2f, shape)};
}

// Light

KRCOLORVALUE Highlight(float u, float v)
{
	const float distance = std::hypot(u - 0.5f, v - 0.5f) * 2;
	const float light = std::pow(std::max(0.0f, 1 - distance), 2.0f);
	return {light, light, light, 1};
}

// A cone of light, seen from the side: bright at the lamp above, gone at the ground and at both sides.
KRCOLORVALUE Beam(float u, float v)
{
	const float side = std::sin(PI * u);
	return {1, 1, 1, side * side * (1 - v) * (1 - v)};
}

// What stands in for things that are missing must be seen at once.
Picture PaintChecks(const KRCOLORVALUE &colour)
{
	return Picture::Paint(64, 64,
	                      [&](float u, float v)
	                      {
		                      const bool odd = (static_cast<int>(u * 8) + static_cast<int>(v * 8)) % 2;
		                      return odd ? colour : KRCOLORVALUE{0.12f, 0.12f, 0.12f, 1};
	                      });
}

// Quarters of red, green, blue and half clear white, to see what a format makes of them.
KRCOLORVALUE TestCard(float u, float v)
{
	const KRCOLORVALUE quarters[] = {{1, 0, 0, 1}, {0, 1, 0, 1}, {0, 0, 1, 1}, {1, 1, 1, 0.5f}};
	return quarters[(v >= 0.5f) * 2 + (u >= 0.5f)];
}

} // namespace

void MakeTextures(DiscWriter &disc)
{
	constexpr std::pair<const char *, KRCOLORVALUE (*)(float u, float v)> SURFACES[] = {
	    {"sand", Sand}, {"concrete", Concrete}, {"wood", Wood}, {"metal", Metal}, {"plaster", Plaster}};
	for (const auto &[name, colour] : SURFACES)
		WriteTexture(disc, name, Picture::Paint(WORLD_SIZE, WORLD_SIZE, colour), TexelFormat::CMPR);

	// The program cannot do without the others.
	for (const char *name : {"white", "whitelightmap", "nolightmap", "scrollback", "console"})
		WriteTexture(disc, name, Picture(8, 8, {1, 1, 1, 1}), TexelFormat::I4, MipLevels::One);
	WriteTexture(disc, "missingtexture", PaintChecks({0.85f, 0.20f, 0.65f, 1}), TexelFormat::RGB565);
	WriteTexture(disc, "checkerboard", PaintChecks({0.95f, 0.60f, 0.15f, 1}), TexelFormat::RGB565);
	WriteTexture(disc, "speclight", Picture::Paint(64, 64, Highlight), TexelFormat::I8);
	WriteTexture(disc, "ffvlmap1", Picture::Paint(64, 64, Beam), TexelFormat::IA8);
	WriteTexture(disc, "crosshair_cursor", Picture::Paint(64, 64, Cursor));

	// "testcard0" to "testcard7", one in each format
	for (int format = 0; format < 8; ++format)
		WriteTexture(disc, "testcard" + std::to_string(format), Picture::Paint(32, 32, TestCard), TexelFormat(format));
}
