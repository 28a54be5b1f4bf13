/*
 * Paints the patterns of walls, floors and roofs from formulas and turns a level's text into a
 * surface and a colour. A pattern maps a place (u, v) in its texture to a brightness, and one
 * constant table ties it to a name, a default colour and a sound. Lookups hand out pointers into
 * that table, so surfaces can be compared by address. ParseFinish reports a wrong name to its
 * caller, while a colour that the maker itself needs ends the run when it is missing.
 */
#include "disc/maker/levels/Surfaces.h"

#include "disc/maker/DiscMaker.h"
#include "disc/maker/pictures/Patterns.h"
#include "disc/maker/pictures/TextureFile.h"
#include "disc/maker/shapes/ShapeLibrary.h"
#include "engine/foundation/KRMath.h"

#include <algorithm>
#include <cassert>

namespace levels
{
namespace
{
constexpr int TEXTURE_SIZE = 256;

// The stone of a wall or a pavement that a place belongs to
struct Stone
{
	float chance;  // its own, 0 to 1
	float toJoint; // in heights of a course
	float down;    // from its upper edge, 0 to 1
};

// Level courses of stones, whose joints stray from even spacing by a share of a stone's length.
Stone LayCourses(float u, float v, int courses, int stones, float stray, float rounding, uint32_t seed)
{
	// A caller's wobble may push v just below 0, so this rounds down and not towards zero, and the
	// row wraps. At v = -0.001 with 14 courses, course is -1 and row is 13, the one that meets row
	// 0 where the texture repeats.
	const int course = static_cast<int>(std::floor(v * courses));
	const int row = (course + courses) % courses;
	// Odd rows shift by half a stone, which carries on over the texture's edge as long as the
	// number of courses is even. The added count of stones keeps the value positive, so that the
	// cast below rounds down and the remainders are valid indices.
	const float along = u * stones + 0.5f * (row % 2) + stray * Chance(row, 0, seed) + stones;
	const auto joint = [&](int i) { return i + stray * (Chance(i % stones, row, seed + 1) - 0.5f); };
	// A joint strays by at most half of stray, so the search can start one stone back. At along =
	// 6.1 with joint(6) at 6.2, it starts at 5 and stays there.
	int stone = static_cast<int>(along) - 1;
	while (joint(stone + 1) <= along)
		++stone;

	const float down = v * courses - course;
	// Turns stone lengths into course heights, so that joints are equally wide both ways: with 8
	// courses of 5 stones, half a stone is 0.8 of a course.
	const float toEnd = std::min(along - joint(stone), joint(stone + 1) - along) * courses / stones;
	const float toBed = std::min(down, 1 - down);
	// The distance to the edge of a rectangle with round corners, capped at rounding: 0 along an
	// edge, negative right in a corner. Callers keep the joint they pass to ShadeStone below
	// rounding, or no stone would reach its full brightness.
	const float corner = rounding - std::hypot(std::max(rounding - toEnd, 0.0f), std::max(rounding - toBed, 0.0f));
	return {Chance(stone % stones, row, seed + 2), corner, down};
}

float ShadeStone(const Stone &stone, float variety, float joint)
{
	return Lerp(0.68f, 1 - variety * stone.chance, Step(0.2f * joint, joint, stone.toJoint));
}

float Sand(float u, float v)
{
	const float pebbles = Step(0.13f, 0.07f, Spots(u, v, 14, 103)) * Step(0.0f, 0.3f, Noise(u, v, 5, 5, 104));
	return 0.95f + 0.03f * Clouds(u, v, 6, 5, 101) + 0.018f * Noise(u, v, 70, 70, 102) - 0.11f * pebbles;
}

float Cobble(float u, float v)
{
	const float wobble = 0.004f * Noise(u, v, 9, 9, 111);
	// u and v change places here, so the courses lie side by side along u.
	const Stone stone = LayCourses(v + wobble, u - wobble, 14, 9, 0.5f, 0.22f, 112);
	return ShadeStone(stone, 0.17f, 0.11f) + 0.02f * Noise(u, v, 40, 40, 115);
}

float Flags(float u, float v)
{
	return ShadeStone(LayCourses(u, v, 4, 3, 0.4f, 0.06f, 121), 0.10f, 0.035f) + 0.025f * Clouds(u, v, 8, 3, 124);
}

float Masonry(float u, float v)
{
	const Stone stone = LayCourses(u + 0.003f * Noise(u, v, 8, 8, 134), v, 8, 5, 0.6f, 0.16f, 131);
	return ShadeStone(stone, 0.17f, 0.075f) * (1 - 0.05f * stone.down) + 0.025f * Clouds(u, v, 16, 3, 135);
}

float Brick(float u, float v)
{
	return ShadeStone(LayCourses(u, v, 12, 5, 0.1f, 0.2f, 141), 0.16f, 0.14f);
}

float Plaster(float u, float v)
{
	return 0.965f + 0.022f * Clouds(u, v, 5, 4, 151) - 0.025f * Step(0.18f, 0.26f, Clouds(u, v, 7, 3, 155));
}

float Concrete(float u, float v)
{
	// The texture's edges count as seams too, and each side draws half of one. As the texture
	// covers 3 metres, the seam at v = 0.5 makes slabs of 3 by 1.5 metres.
	const float toSeam = std::min({u, 1 - u, std::abs(v - 0.5f), v, 1 - v});
	const float grey = 0.94f + 0.04f * Clouds(u, v, 4, 5, 161) + 0.012f * Noise(u, v, 3, 24, 166);
	return grey * Lerp(0.80f, 1, Step(0.001f, 0.006f, toSeam));
}

// It has no grain, since every facet of a cliff turns it another way.
float Rock(float u, float v)
{
	// Cracks follow the lines where the clouds pass through zero, and a second noise hides
	// stretches of them, so that they break off.
	const float cracks =
	    Step(0.022f, 0.004f, std::abs(Clouds(u, v, 3, 3, 201))) * Step(-0.1f, 0.3f, Noise(u, v, 4, 4, 205));
	return 0.97f + 0.03f * Clouds(u, v, 7, 4, 206) - 0.04f * Step(0.1f, 0.13f, Clouds(u, v, 4, 4, 211)) - 0.1f * cracks;
}

// Half pipes that run down the roof, each over the next
float Tiles(float u, float v)
{
	constexpr int PIPES = 10, ROWS = 6;
	const int pipe = static_cast<int>(u * PIPES), row = static_cast<int>(v * ROWS);
	// Across a pipe the sine climbs from 0 at one edge to 1 on the ridge and falls again. The root
	// below broadens the ridge: a quarter of the way over, 0.71 becomes 0.84.
	const float round = std::sin(PI * (u * PIPES - pipe)), down = v * ROWS - row;
	return Lerp(0.66f, 1, std::sqrt(round)) * Lerp(0.80f, 1, Step(0.0f, 0.22f, down)) *
	       (1 - 0.14f * Chance(pipe, row, 171));
}

float Planks(float u, float v)
{
	constexpr int PLANKS = 10;
	const int plank = static_cast<int>(u * PLANKS);
	const float across = u * PLANKS - plank;
	// The plank's number goes into the seed, so that the coarse grain does not run on across a
	// gap.
	const float grain = 0.035f * Noise(u, v, 60, 3, 181 + plank) + 0.02f * Noise(u, v, 120, 6, 182);
	return Lerp(0.66f, 0.96f - 0.12f * Chance(plank, 0, 183) + grain, Step(0.01f, 0.09f, std::min(across, 1 - across)));
}

float Corrugated(float u, float v)
{
	return 0.88f + 0.08f * std::sin(2 * PI * 12 * u) + 0.04f * Noise(u, v, 12, 2, 191);
}

float Shutter(float u, float v)
{
	constexpr int SLATS = 11;
	const float down = v * SLATS - std::floor(v * SLATS);
	const float frame = std::max(Step(0.39f, 0.41f, std::abs(u - 0.5f)), Step(0.455f, 0.465f, std::abs(v - 0.5f)));
	return Lerp(Lerp(0.62f, 1, Step(0.05f, 0.5f, down)), 0.93f, frame);
}

// Dark panes with a glint, behind a pale cross
float Window(float u, float v)
{
	// The nearest bar counts, and a larger factor makes it thinner. The middle post is fully pale
	// up to (0.028 - 0.008) / 0.9 = 0.022 from its axis, the outer frame up to 0.028 / 0.6 = 0.047
	// from the edge.
	const float toBar = std::min({std::abs(u - 0.5f) * 0.9f + 0.008f, std::abs(v - 0.36f) * 1.25f + 0.01f,
	                              std::min(u, 1 - u) * 0.6f, std::min(v, 1 - v) * 0.8f});
	const float glint = Step(0.13f, 0.09f, std::abs(u + v - 0.62f));
	return Lerp(1, 0.20f + 0.08f * (1 - v) + 0.06f * glint, Step(0.028f, 0.036f, toBar));
}

// The first row must stay a plain one, for GetLook draws every plain surface with it.
constexpr Surface SURFACES[] = {
    {"plain", "trim", Surface::STONE, nullptr, 1},       {"timber", "beam", Surface::WOOD, nullptr, 1},
    {"iron", "iron", Surface::METAL, nullptr, 1},        {"cloth", "sack", Surface::SOIL, nullptr, 1},
    {"plaster", "cream", Surface::PLASTER, Plaster, 4},  {"stone", "stone", Surface::STONE, Masonry, 2.5f},
    {"brick", "brick", Surface::STONE, Brick, 1.2f},     {"concrete", "stone", Surface::STONE, Concrete, 3},
    {"wood", "wood", Surface::WOOD, Planks, 2},          {"metal", "steel", Surface::METAL, Corrugated, 2},
    {"tiles", "tile", Surface::STONE, Tiles, 2.4f},      {"shutter", "teal", Surface::WOOD, Shutter, 0},
    {"window", "chalk", Surface::WOOD, Window, 0},       {"flags", "stone", Surface::STONE, Flags, 2.6f},
    {"cobble", "cobble", Surface::GRAVEL, Cobble, 2.8f}, {"sand", "sand", Surface::SOIL, Sand, 4},
    {"rock", "stone", Surface::STONE, Rock, 6}};

void WriteLook(DiscWriter &disc, const Surface &surface)
{
	if (!surface.shade)
		return WriteTexture(disc, surface.GetMaterial(), Picture(8, 8, {1, 1, 1, 1}), TexelFormat::I4, MipLevels::One);
	const auto grey = [&](float u, float v) { return Shade({1, 1, 1, 1}, surface.shade(u, v)); };
	WriteTexture(disc, surface.GetMaterial(), Picture::Paint(TEXTURE_SIZE, TEXTURE_SIZE, grey), TexelFormat::IA8);
}
} // namespace

std::string Surface::GetMaterial() const
{
	return std::string("level_") + name;
}

const Surface &Surface::GetLook() const
{
	return shade ? *this : SURFACES[0];
}

const Surface *FindSurface(std::string_view name)
{
	const auto found = std::ranges::find(SURFACES, name, &Surface::name);
	return found == std::end(SURFACES) ? nullptr : found;
}

std::optional<KRVECTOR3> FindColour(const ShapeLibrary &shapes, std::string_view name)
{
	for (const auto &colour : shapes.GetPalette())
		if (colour.name == name)
			return KRVECTOR3{colour.value.r, colour.value.g, colour.value.b};
	return std::nullopt;
}

KRVECTOR3 NeedColour(const ShapeLibrary &shapes, std::string_view name)
{
	const std::optional<KRVECTOR3> colour = FindColour(shapes, name);
	// The dereference below relies on GiveUp not coming back.
	if (!colour)
		GiveUp(PALETTE_FILE, ("levels are built with the colour " + Quoted(name) + ", which is missing").c_str());
	return *colour;
}

Finish NeedFinish(const ShapeLibrary &shapes, std::string_view text)
{
	const std::vector<std::string_view> parts = SplitList(text, ':');
	const Surface *surface = FindSurface(parts[0]);
	// The surface's name stands in the maker's own code, so a miss is a programming error. The
	// colour depends on the palette file, so its absence is reported instead.
	assert(surface);
	return {surface, NeedColour(shapes, parts.size() > 1 ? parts[1] : surface->colour)};
}

std::optional<Finish> ParseFinish(const ShapeLibrary &shapes, std::string_view text)
{
	// An empty finish is a valid answer and differs from no finish, which tells the caller that a
	// name is wrong.
	if (text == "none")
		return Finish{};
	const size_t colon = text.find(':');
	const Surface *surface = FindSurface(text.substr(0, colon));
	if (!surface)
		return std::nullopt;
	const auto colour = FindColour(shapes, colon == text.npos ? surface->colour : text.substr(colon + 1));
	return colour ? std::optional(Finish{surface, *colour}) : std::nullopt;
}

void WriteSurfaces(DiscWriter &disc)
{
	ForEach(std::size(SURFACES),
	        [&](size_t i)
	        {
		        const Surface &surface = SURFACES[i];
		        // The address tells whether a surface is its own look. Plain ones share the first
		        // row's texture but keep a material for their sound: iron becomes level_iron with
		        // the texture level_plain and collisiontype 4.
		        if (&surface == &surface.GetLook())
			        WriteLook(disc, surface);
		        WriteMaterial(disc, surface.GetMaterial(), surface.GetLook().GetMaterial(),
		                      "collisiontype " + std::to_string(surface.sound) + "\n");
	        });
}

} // namespace levels
