#include "disc/maker/DiscMaker.h"

#include "disc/maker/pictures/Patterns.h"
#include "disc/maker/pictures/TextureFile.h"
#include "engine/files/GltfFile.h"
#include "engine/foundation/KRMath.h"

#include <algorithm>

// Particles are faceted like everything else, with the light from the top left painted in. They are nearly white:
// their emitters give them colour. Points run from -1 to 1 here, with y up.

namespace
{
using Painter = KRCOLORVALUE (*)(KRVECTOR2 point);

constexpr KRCOLORVALUE SUNLIT = {1, 0.98f, 0.93f, 1}, SHADED = {0.64f, 0.67f, 0.76f, 1};

float Cross2(KRVECTOR2 a, KRVECTOR2 b)
{
	return a.x * b.y - a.y * b.x;
}

// A polygon whose corners lie around the origin, a little out of step, and every other one nearer by the notch.
struct Outline
{
	// Where a point lies: in which sector, and how far towards the edge, which is 1.
	struct Place
	{
		int sector;
		float reach;
	};

	KRVECTOR2 GetCorner(int corner) const
	{
		corner %= corners;
		const float angle =
		    2 * PI * (static_cast<float>(corner) + rough * Chance(corner, 0, seed)) / static_cast<float>(corners);
		const float radius = (corner % 2 ? 1 - notch : 1) * (1 - 0.4f * rough * Chance(corner, 1, seed));
		return KRVECTOR2{std::cos(angle), std::sin(angle)} * radius;
	}

	Place Locate(KRVECTOR2 point) const
	{
		for (int i = 0; i < corners; ++i)
			if (const KRVECTOR2 a = GetCorner(i), b = GetCorner(i + 1); Cross2(a, point) >= 0 && Cross2(point, b) >= 0)
				return {i, Cross2(point, b - a) / Cross2(a, b)};
		return {0, 0};
	}

	int corners;
	uint32_t seed;
	float rough = 0.4f, notch = 0;
};

// A cut stone seen from the front: a ring of facets around a flat top. Transparent outside.
KRCOLORVALUE PaintLump(KRVECTOR2 point, const Outline &outline)
{
	constexpr KRVECTOR2 TO_LIGHT = {-0.55f, 0.83f};
	const auto [sector, reach] = outline.Locate(point);
	const KRVECTOR2 slope = (outline.GetCorner(sector) + outline.GetCorner(sector + 1)) * 0.5f;
	const float light = reach < 0.55f ? 0.72f : 0.58f + 0.55f * (slope.x * TO_LIGHT.x + slope.y * TO_LIGHT.y);
	KRCOLORVALUE colour = Mix(SHADED, SUNLIT, std::clamp(light, 0.0f, 1.0f));
	colour.a = reach < 1;
	return colour;
}

KRCOLORVALUE PaintCloud(KRVECTOR2 point, uint32_t seed, std::initializer_list<KRVECTOR3> lumps) // x, y and radius
{
	KRCOLORVALUE colour = Mix(SHADED, SUNLIT, 0.5f);
	colour.a = 0;
	for (const KRVECTOR3 lump : lumps)
		if (const KRCOLORVALUE over = PaintLump((point - KRVECTOR2{lump.x, lump.y}) * (1 / lump.z), {7, seed++});
		    over.a > 0)
			colour = over;
	return colour;
}

KRCOLORVALUE Cloud(KRVECTOR2 point)
{
	return PaintCloud(point, 3,
	                  {{0.3f, 0.4f, 0.55f}, {-0.5f, 0.2f, 0.48f}, {0.52f, -0.3f, 0.45f}, {-0.12f, -0.3f, 0.66f}});
}

KRCOLORVALUE Billow(KRVECTOR2 point)
{
	return PaintCloud(point, 21, {{-0.2f, 0.42f, 0.55f}, {-0.48f, -0.36f, 0.46f}, {0.24f, -0.14f, 0.74f}});
}

// What one stands in: its lumps have no edge of their own, or a screen of them looks like a heap of stones.
KRCOLORVALUE Haze(KRVECTOR2 point)
{
	constexpr KRVECTOR3 LUMPS[] = {
	    {0.25f, 0.3f, 0.68f}, {-0.36f, 0.22f, 0.62f}, {0.34f, -0.3f, 0.62f}, {-0.18f, -0.26f, 0.72f}};
	float thickness = 0, light = 0.8f;
	for (const KRVECTOR3 lump : LUMPS)
	{
		const KRVECTOR2 within = (point - KRVECTOR2{lump.x, lump.y}) * (1 / lump.z);
		const float here = Step(1, 0.3f, std::hypot(within.x, within.y));
		light = Lerp(light, 0.74f + 0.3f * (within.y - 0.6f * within.x), here);
		thickness += here * (1 - thickness);
	}
	KRCOLORVALUE colour = Mix(SHADED, SUNLIT, std::clamp(light, 0.0f, 1.0f));
	colour.a = thickness;
	return colour;
}

// Hotter towards the middle, in steps.
KRCOLORVALUE Heat(float reach)
{
	constexpr KRCOLORVALUE CORE = {1, 1, 0.9f, 1}, MANTLE = {1, 0.84f, 0.42f, 1}, RIM = {1, 0.56f, 0.2f, 1};
	KRCOLORVALUE colour = reach < 0.45f ? CORE : reach < 0.74f ? MANTLE : RIM;
	colour.a = reach < 1;
	return colour;
}

KRCOLORVALUE Fireball(KRVECTOR2 point)
{
	const float first = Outline{8, 5}.Locate((point - KRVECTOR2{-0.12f, -0.14f}) * 1.22f).reach;
	const float second = Outline{7, 9}.Locate((point - KRVECTOR2{0.36f, 0.38f}) * 1.75f).reach;
	return Heat(std::min(first, second));
}

// A tongue: wide below, drawn out to a point above.
KRCOLORVALUE Flame(KRVECTOR2 point)
{
	const float height = point.y + 0.42f;
	const KRVECTOR2 drawnOut = {(point.x - 0.1f * height) * (1.6f + 0.7f * std::max(height, 0.0f)),
	                            height / (height > 0 ? 1.4f : 0.56f)};
	return Heat(Outline{8, 2, 0.15f}.Locate(drawnOut).reach);
}

KRCOLORVALUE Flash(KRVECTOR2 point)
{
	return Heat(Outline{14, 4, 0.7f, 0.58f}.Locate(point).reach);
}

KRCOLORVALUE Glow(KRVECTOR2 point)
{
	const float light = Square(Step(1, 0, std::hypot(point.x, point.y)));
	return {light, light, light, 1};
}

// What flies along its way has its head at the bottom of the picture.
KRCOLORVALUE Spark(KRVECTOR2 point)
{
	const float width = point.y < -0.6f ? (point.y + 1) / 0.4f : (1 - point.y) / 1.6f;
	return {1, 1, 1, std::abs(point.x) < width ? 1.0f : 0.0f};
}

KRCOLORVALUE Jet(KRVECTOR2 point)
{
	const float width = point.y < 0.2f ? (point.y + 1) / 1.2f : (1 - point.y) / 0.8f;
	KRCOLORVALUE colour = Mix(SHADED, SUNLIT, point.x < 0 ? 0.95f : 0.4f);
	colour.a = std::abs(point.x) < width;
	return colour;
}

// Four frames of a tumbling shard, side by side.
KRCOLORVALUE Chip(KRVECTOR2 point)
{
	const float frame = std::floor(2 * (point.x + 1)), x = 4 * (point.x + 1) - 2 * frame - 1;
	const float sine = std::sin(frame * PI / 4), cosine = std::cos(frame * PI / 4);
	return PaintLump({1.1f * (x * cosine - point.y * sine), 1.9f * (x * sine + point.y * cosine)}, {5, 8});
}

// Marks only darken, so they fit any surface in any light.
KRCOLORVALUE PaintMark(KRVECTOR2 point, const Outline &outline, float hole, float around)
{
	const auto [sector, reach] = outline.Locate(point);
	const bool inHole = Outline{6, 1}.Locate(point).reach < hole;
	return {0.1f, 0.09f, 0.1f, inHole ? 0.92f : reach < 1 ? around * (0.6f + 0.8f * Chance(sector, 2, 7)) : 0};
}

KRCOLORVALUE Scorch(KRVECTOR2 point)
{
	const float rays = Outline{26, 6, 0.8f, 0.45f}.Locate(point).reach, pit = Outline{9, 3}.Locate(point).reach;
	return {0.12f, 0.1f, 0.1f, pit < 0.2f ? 0.72f : pit < 0.38f ? 0.55f : rays < 1 ? Lerp(0.5f, 0.1f, pit) : 0};
}

struct Sprite
{
	const char *name;
	Painter painter;
	int width, height;
	const char *material; // its class, and what follows its texture
	const char *options;
};

constexpr const char *MARK = "alphablend 1\nselfillum 1\n";
constexpr Sprite SPRITES[] = {
    {"fx_cloud", Cloud, 128, 128, "ParticleMaterial", ""},
    {"fx_billow", Billow, 128, 128, "ParticleMaterial", ""},
    {"fx_haze", Haze, 128, 128, "ParticleMaterial", ""},
    {"fx_fireball", Fireball, 128, 128, "ParticleMaterial", ""},
    {"fx_flame", Flame, 128, 128, "ParticleMaterial", ""},
    {"fx_flash", Flash, 128, 128, "ParticleMaterial", ""},
    {"fx_glow", Glow, 64, 64, "ParticleMaterial", "fire\n"},
    {"fx_spark", Spark, 16, 64, "ParticleMaterial", "velocity\n"},
    {"fx_jet", Jet, 64, 128, "ParticleMaterial", "velocity\n"},
    {"fx_chip", Chip, 128, 32, "ParticleMaterial", ""},
    {"mark_stone",
     [](KRVECTOR2 point) {
	     return PaintMark(point, {12, 2, 0.8f, 0.35f}, 0.3f, 0.3f);
     },
     64, 64, "OneTex", MARK},
    {"mark_soil",
     [](KRVECTOR2 point) {
	     return PaintMark(point, {8, 5}, 0.2f, 0.3f);
     },
     64, 64, "OneTex", MARK},
    {"mark_wood",
     [](KRVECTOR2 point) {
	     return PaintMark(point, {8, 9, 0.9f, 0.65f}, 0.26f, 0.45f);
     },
     64, 64, "OneTex", MARK},
    {"mark_metal",
     [](KRVECTOR2 point) {
	     return PaintMark(point * 1.7f, {8, 4, 0.1f}, 0.45f, 0.35f);
     },
     64, 64, "OneTex", MARK},
    {"mark_scorch", Scorch, 256, 256, "OneTex", MARK},
};

void WriteSprite(DiscWriter &disc, const Sprite &sprite)
{
	const auto paint = [&](float u, float v) { return sprite.painter({2 * u - 1, 1 - 2 * v}); };
	const Picture fine = Picture::Paint(4 * sprite.width, 4 * sprite.height, paint); // for smooth edges
	WriteTexture(disc, sprite.name, fine.GetHalfSize().GetHalfSize());
	WriteMaterial(disc, sprite.name, sprite.name, sprite.options, sprite.material);
}

// A rectangle around the origin that faces +Z.
void WriteCard(DiscWriter &disc, const char *name, float width, float height)
{
	const float x = width / 2, y = height / 2;
	GltfFile file;
	GltfPrimitive &card = file.primitives.emplace_back();
	card.positions = {{-x, -y, 0}, {x, -y, 0}, {x, y, 0}, {-x, y, 0}};
	card.normals.assign(4, WORLD_UP);
	card.uvs = {{0, 1}, {1, 1}, {1, 0}, {0, 0}};
	card.indices = {0, 1, 2, 0, 2, 3};
	disc.Write("msb", name, file.Write());
}
} // namespace

void MakeEffects(DiscWriter &disc)
{
	for (const Sprite &sprite : SPRITES)
		WriteSprite(disc, sprite);
	WriteCard(disc, "fx_streak", 0.1f, 1);
	WriteCard(disc, "fx_spike", 0.3f, 1);
	WriteCard(disc, "mark", 7, 7);
	WriteCard(disc, "scorch", 130, 130);
}
