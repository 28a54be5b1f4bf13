/*
 * Paints the HUD's signs from distance functions and packs them into sheets. A shape returns how
 * far a point is from its border, negative inside, so min joins shapes, max intersects them, a
 * minus sign turns one inside out, and abs(d) - w leaves a band along the border. Cell asks for
 * every texel, Sign and Icon add the edge or the plate, and WriteSheet places the cells and lists
 * their rectangles. That list follows the order of the vectors, so inserting a cell renumbers
 * those behind it.
 */
#include "disc/maker/DiscMaker.h"

#include "disc/maker/hud/Scopes.h"
#include "disc/maker/pictures/Lettering.h"
#include "disc/maker/pictures/Patterns.h"
#include "disc/maker/pictures/Shapes.h"
#include "disc/maker/pictures/TextureFile.h"

#include <bit>
#include <initializer_list>

// The image sheets of the HUD. Signs are light with a dark edge, so that they show before the sky and in a cellar
// alike. Most have four texels for a pixel of the layouts.

namespace
{
constexpr KRCOLORVALUE WHITE{1, 1, 1, 1}, EDGE{0.04f, 0.06f, 0.07f, 0.8f}, PLATE{0.06f, 0.09f, 0.11f, 0.78f};
constexpr KRCOLORVALUE SQUAD{0.36f, 0.78f, 0.88f, 1}, FRIEND{0.55f, 0.82f, 0.42f, 1}, HOSTILE{0.96f, 0.26f, 0.2f, 1};

// Asks for each texel's colour by its place from the middle, y down.
template <class Painter>
Picture Cell(int width, int height, const Painter &painter)
{
	// Turns shares of the picture into texels from its middle: a cell 64 wide runs from -32 to 32.
	return Picture::Paint(width, height,
	                      [&](float u, float v) { return painter((u - 0.5f) * width, (v - 0.5f) * height); });
}

template <class Shape>
Picture Sign(int width, int height, const KRCOLORVALUE &colour, const Shape &shape)
{
	constexpr float EDGE_WIDTH = 2.5f;
	// The edge is the same shape grown by 2.5 texels, laid beneath. A shape must stay that far
	// from the cell's border, or its edge is cut off.
	return Cell(width, height,
	            [&](float x, float y)
	            { return Over(Fill(EDGE, shape(x, y) - EDGE_WIDTH), Fill(colour, shape(x, y))); });
}

float Disc(float x, float y, float radius)
{
	return std::hypot(x, y) - radius;
}

// The nearest of all the segments counts, so the joints have no seams. The list needs at least one
// point, and a single point draws nothing, as the distance stays infinite.
float Path(float x, float y, float width, std::initializer_list<KRVECTOR2> points)
{
	float nearest = INFINITY;
	for (const KRVECTOR2 *to = points.begin() + 1; to != points.end(); ++to)
		nearest = std::min(nearest, Line(x, y, to[-1].x, to[-1].y, to->x, to->y, width));
	return nearest;
}

// Its tip points up.
float Triangle(float x, float y, float size)
{
	// The abs folds both slanted sides into one. With a size of 10 the tip is 9 above the origin,
	// the base 7 below it, and the base reaches about 9.2 to either side.
	return std::max(y - size * 0.7f, std::abs(x) * 0.866f - y * 0.5f - size * 0.45f);
}

// The cells in rows. Each has a margin of its own outermost texels, against what filtering takes from beside it.
void WriteSheet(DiscWriter &disc, const char *name, const std::vector<Picture> &cells, const char *border = "")
{
	// A cell may be at most 504 wide, which leaves room for both margins.
	constexpr int WIDTH = 512, MARGIN = 4;
	Picture all(WIDTH, WIDTH);
	std::string lines = border;
	int left = 0, top = 0, bottom = 0;
	for (const Picture &cell : cells)
	{
		const int width = cell.GetWidth() + 2 * MARGIN, height = cell.GetHeight() + 2 * MARGIN;
		// A new row starts below the tallest cell so far, so rows cannot overlap whatever heights
		// they mix.
		if (left + width > WIDTH)
			left = 0, top = bottom;
		bottom = std::max(bottom, top + height);
		// Has to come before the copying, which would otherwise run below the picture.
		if (bottom > all.GetHeight())
			GiveUp(name, "has more cells than fit");
		for (int y = 0; y < height; ++y)
			for (int x = 0; x < width; ++x)
				all.At(left + x, top + y) = cell.Get(x - MARGIN, y - MARGIN);
		// The rectangle leaves out the margin: a first cell of 32 by 32 is listed as 4 4 32 32.
		for (int number : {left + MARGIN, top + MARGIN, cell.GetWidth(), cell.GetHeight()})
			lines += std::to_string(number) + " ";
		lines.back() = '\n';
		left += width;
	}

	// Rounded up to a power of two: the button sheet ends at 144 and becomes 256 high. The check
	// above holds bottom to 512, so this cannot exceed the picture that is copied from.
	const int height = int(std::bit_ceil(unsigned(bottom)));
	Picture used(WIDTH, height);
	// Both pictures are equally wide, so the upper rows can be copied in one run.
	std::copy_n(all.begin(), WIDTH * height, used.begin());
	WriteTexture(disc, name, used);
	// First the name and the size, then the border line if there is one, then a line for each
	// cell.
	disc.Write("ima", name, name + (" " + std::to_string(WIDTH) + " " + std::to_string(height) + "\n") + lines);
}

// ---- Panels

Picture Bar(const KRCOLORVALUE &colour)
{
	return Cell(32, 32, [&](float x, float y) { return Fill(colour, RoundedBox(x, y, 13, 13, 5)); });
}

// A number above 0 is written on the disc; otherwise two chevrons stand for it. Draw counts from
// the badge's corner here, not from its middle as Cell does, so the chevrons are centred on x =
// 32.
Picture Badge(const KRCOLORVALUE &colour, int number)
{
	Picture badge = Sign(64, 64, colour, [](float x, float y) { return Disc(x, y, 28); });
	if (number > 0)
		Lettering(true).Write(badge, 32, 48, 44, {EDGE.r, EDGE.g, EDGE.b, 1}, std::to_string(number), Align::Centre);
	else
		Draw(badge, 0, 0, 64, 64, EDGE,
		     [](float x, float y) {
			     return std::min(Path(x, y, 7, {{19, 31}, {32, 20}, {45, 31}}),
			                     Path(x, y, 7, {{19, 44}, {32, 33}, {45, 44}}));
		     });
	return badge;
}

std::vector<Picture> PaintButtons()
{
	const Picture plate = Cell(32, 32, [](float x, float y) { return Fill(PLATE, RoundedBox(x, y, 16, 16, 8)); });
	const Picture holdsFire = Cell(128, 64,
	                               [](float x, float y) // "no entry", with the badge in its middle
	                               {
		                               // The abs mirrors one bar to both sides. They span 34 to 54
		                               // from the middle and leave the space between them for the
		                               // badge.
		                               return Over(Outlined(HOSTILE, EDGE, 2.5f, RoundedBox(x, y, 61, 29, 14)),
		                                           Fill(WHITE, RoundedBox(std::abs(x) - 44, y, 10, 6, 2)));
	                               });
	return {plate,          plate,     Bar(FRIEND),    Bar(HOSTILE),    Bar({0.3f, 0.1f, 0.1f, 1}),
	        Bar(SAND),      holdsFire, Badge(SAND, 0), Badge(SQUAD, 1), Badge(SQUAD, 2),
	        Badge(SQUAD, 3)};
}

Picture Rounds(int count)
{
	return Sign(128, 64, LIGHT,
	            [=](float x, float y)
	            {
		            // The rounds stand 20 apart around the middle: three of them at -20, 0 and 20.
		            const float first = -10.0f * float(count - 1);
		            // Moves the point into the frame of the nearest round, so one drawing serves
		            // for all. With three rounds, x = 13 becomes -7, seven to the left of the
		            // last. The clamp stops the row from going on for ever, and needs a count of
		            // at least 1.
		            x -= first + 20 * std::clamp(std::round((x - first) / 20), 0.0f, float(count - 1));
		            return std::min(RoundedBox(x, y - 9, 6, 12, 1), Line(x, y, 0, -17, 0, 0, 9));
	            });
}

// The standing and the crouching man leave room at their right for the badge.
std::vector<Picture> PaintStancesAndRates()
{
	// A shape is moved by shifting the point the other way: x + 28 puts the head at -28.
	const auto standing = [](float x, float y)
	{
		return std::min({Disc(x + 28, y + 50, 12), Line(x, y, -30, -26, -30, 4, 22), Line(x, y, -26, -26, 16, -28, 8),
		                 Path(x, y, 12, {{-44, 58}, {-38, 32}, {-30, 6}, {-18, 32}, {-18, 58}})});
	};
	const auto crouched = [](float x, float y)
	{
		return std::min({Disc(x + 28, y + 34, 12), Line(x, y, -31, -11, -37, 14, 22), Line(x, y, -26, -12, 16, -16, 8),
		                 Path(x, y, 12, {{-58, 43}, {-34, 43}, {-37, 18}, {-12, 20}, {-12, 43}})});
	};
	const auto prone = [](float x, float y)
	{
		return std::min({Disc(x - 34, y + 8, 12), Line(x, y, -16, 12, 16, 8, 20), Line(x, y, -76, 17, -16, 15, 12),
		                 Path(x, y, 8, {{20, 10}, {36, 19}, {52, 6}, {88, 6}})});
	};
	const auto rolled = [](float x, float y) {
		return std::min({Disc(x - 26, y - 6, 13), Line(x, y, -42, 16, 2, 16, 5), Line(x, y, -26, 2, 2, 2, 5)});
	};
	const auto thrown = [](float x, float y) {
		return std::min(Disc(x - 28, y - 6, 13),
		                Path(x, y, 5, {{-44, 20}, {-34, -2}, {-20, -16}, {-4, -19}, {11, -12}}));
	};
	return {Sign(136, 136, LIGHT, standing),
	        Sign(136, 108, LIGHT, crouched),
	        Sign(204, 60, LIGHT, prone),
	        Rounds(1),
	        Rounds(3),
	        Rounds(5),
	        Sign(128, 64, LIGHT, rolled),
	        Sign(128, 64, LIGHT, thrown)};
}

// ---- Around the reticle

std::vector<Picture> PaintReticle()
{
	const auto stroke = [](float halfWidth, float halfHeight)
	{
		return Cell(
		    48, 48,
		    [=](float x, float y) {
			    return Outlined(WHITE, {EDGE.r, EDGE.g, EDGE.b, 1}, 4, RoundedBox(x, y, halfWidth, halfHeight, 4));
		    });
	};
	// One texel larger than the stroke on every side and without a filling, so it fits around the
	// stroke as a bright line.
	const auto rim = [](float halfWidth, float halfHeight)
	{
		return Cell(48, 48,
		            [=](float x, float y)
		            { return Outlined({}, WHITE, 4.5f, RoundedBox(x, y, halfWidth, halfHeight, 4)); });
	};
	const Picture upright = stroke(9, 22), level = stroke(22, 9), uprightRim = rim(10, 23), levelRim = rim(23, 10);
	// Two uprights, two levels, then their rims in the same order, so the rim of a cell is four
	// places after it.
	return {upright, upright, level, level, uprightRim, uprightRim, levelRim, levelRim};
}

template <class Shape>
Picture Icon(const Shape &shape)
{
	return Cell(96, 96,
	            [&](float x, float y)
	            { return Over(Outlined(PLATE, SAND, 3, RoundedBox(x, y, 46, 46, 14)), Fill(LIGHT, shape(x, y))); });
}

std::vector<Picture> PaintActionIcons()
{
	const auto door = [](float x, float y)
	{ return std::min(std::abs(RoundedBox(x, y, 18, 29, 2)) - 3, Disc(x - 7, y - 3, 4)); };
	const auto ladder = [](float x, float y)
	{
		// Three rungs from one, by taking the distance to the nearest of -16, 0 and 16.
		const float rung = y - 16 * std::clamp(std::round(y / 16), -1.0f, 1.0f);
		return std::min(Line(std::abs(x), y, 15, -30, 15, 30, 6), Line(x, rung, -15, 0, 15, 0, 5));
	};
	const auto gun = [](float x, float y)
	{
		return std::min({RoundedBox(x + 10, y + 10, 18, 8, 2), Line(x, y, 0, -12, 32, -12, 5),
		                 Path(x, y, 5, {{-22, 28}, {-6, -2}, {10, 28}})});
	};
	const auto hand = [](float x, float y)
	{
		return std::min({RoundedBox(x - 3, y - 13, 19, 16, 10), Line(x, y, -12, 16, -26, 0, 9),
		                 Line(x, y, -12, 2, -13, -22, 8), Line(x, y, -2, 2, -2, -28, 8), Line(x, y, 8, 2, 9, -25, 8),
		                 Line(x, y, 18, 6, 20, -15, 7)});
	};
	const auto cuffs = [](float x, float y)
	{
		// Mirrored by the abs. The path has to end at x = 0, where it meets its reflection and
		// closes the chain.
		return std::min(std::abs(Disc(std::abs(x) - 19, y - 9, 13)) - 3,
		                Path(std::abs(x), y, 5, {{17, -6}, {11, -18}, {0, -22}}));
	};
	const auto go = [](float x, float y) {
		return std::min(Path(x, y, 8, {{-22, -22}, {-2, 0}, {-22, 22}}), Path(x, y, 8, {{4, -22}, {24, 0}, {4, 22}}));
	};
	// The radius swings from 15 to 32 with eight points, since the absolute cosine of four times
	// the angle peaks eight times in a turn. On the flanks the value climbs faster than the real
	// distance, and halving it makes up for that.
	const auto burst = [](float x, float y)
	{ return (std::hypot(x, y) - 15 - 17 * std::pow(std::abs(std::cos(4 * std::atan2(y, x))), 3.0f)) / 2; };
	return {Icon(door), Icon(ladder), Icon(gun), Icon(hand), Icon(cuffs), Icon(go), Icon(burst)};
}

std::vector<Picture> PaintHits()
{
	const auto arrow = [](float x, float y)
	{
		// An arc with an arrowhead on its crest. The outer circle tops out at y = -12 and the
		// inner one, which is cut away, at 4; the last term trims the ends at 58.
		const float outside = std::min(Disc(x, y - 100, 112), Triangle(x, y + 14, 26));
		return std::max({outside, -Disc(x, y - 150, 146), std::abs(x) - 58});
	};
	const auto wounds = [](float x, float y)
	{
		// A rounded square instead of a circle: 1 at the middle of each side and about 1.26 in the
		// corners. The middle therefore stays clear and the corners get the full 0.85.
		const float out = std::pow(std::pow(std::abs(x) / 64, 3.0f) + std::pow(std::abs(y) / 64, 3.0f), 1 / 3.0f);
		return KRCOLORVALUE{0.55f, 0.03f, 0.02f, 0.85f * Step(0.45f, 1.2f, out)};
	};
	return {Sign(128, 128, HOSTILE, arrow), Cell(128, 128, wounds)};
}

// A plate with a tip that points outwards, along the direction.
Picture Arm(int width, int height, KRVECTOR2 half, KRVECTOR2 out)
{
	constexpr float TIP = 9;
	return Cell(width, height,
	            [&](float x, float y)
	            {
		            // Turns the point into the arm's own directions. This holds for unit
		            // directions along an axis, such as {-1, 0}; a slanted one would skew the tip.
		            const float along = x * out.x + y * out.y, across = x * out.y + y * out.x;
		            // The tip's base lies 1.8 inside the plate, so there is no gap between them.
		            // With a half width of 112 the point ends at 124.6, within the 128 that the
		            // cell has.
		            const float tip = Triangle(across, (out.x != 0 ? half.x : half.y) + TIP * 0.5f - along, TIP);
		            return Outlined({PLATE.r, PLATE.g, PLATE.b, 0.85f}, SAND, 2,
		                            std::min(RoundedBox(x, y, half.x, half.y, 12), tip));
	            });
}

// Hangs in the world, over the place that it points down at.
Picture PaintMarker()
{
	// Taking 8 - y turns the triangle over: its tip is near y = 55 and its base near -28, with the
	// bar above.
	return Sign(128, 128, SAND,
	            [](float x, float y) { return std::min(Triangle(x, 8 - y, 52), RoundedBox(x, y + 46, 46, 6, 2)); });
}

// ---- The radar

std::vector<Picture> PaintRadar()
{
	const auto dial = [](float x, float y)
	{
		constexpr KRCOLORVALUE FAINT{1, 1, 1, 0.2f}, SEEN{1, 1, 1, 0.12f};
		const float out = std::hypot(x, y);
		KRCOLORVALUE colour = Outlined(PLATE, {LIGHT.r, LIGHT.g, LIGHT.b, 0.6f}, 3, out - 126);
		// A wedge that opens upwards, about 39 degrees to either side, and ends at the outer ring.
		// The factor of 0.8 in front brings its value near the true distance.
		colour = Over(colour, Fill(SEEN, std::max((std::abs(x) + y * 0.8f) * 0.8f, out - 102)));
		colour = Over(colour, Fill(FAINT, std::min(std::abs(out - 51), std::abs(out - 102)) - 1));
		return Over(colour, Fill(LIGHT, Triangle(x, y, 9)));
	};
	const auto blip = [](const KRCOLORVALUE &colour, auto shape) { return Sign(32, 32, colour, shape); };
	const auto dot = [](float x, float y) { return Disc(x, y, 11); };
	// The sum of both sides grows about 1.4 times as fast as the distance; 0.7 corrects this, or
	// the dark edge would come out too thin.
	const auto diamond = [](float x, float y) { return (std::abs(x) + std::abs(y) - 14) * 0.7f; };
	const auto ring = [](float x, float y) { return std::abs(Disc(x, y, 10)) - 3; };
	const auto up = [](float x, float y) { return Triangle(x, y - 2, 15); };
	const auto down = [](float x, float y) { return Triangle(x, -y - 2, 15); };
	const auto north = [](float x, float y) { return Path(x, y, 5, {{-8, 10}, {-8, -10}, {8, 10}, {8, -10}}); };
	return {Cell(256, 256, dial),   blip(SQUAD, dot), blip(LIGHT, dot),          blip(FRIEND, dot),
	        blip(HOSTILE, diamond), blip(SAND, ring), blip(SAND, diamond),       blip(SAND, dot),
	        blip(SAND, up),         blip(SAND, down), Sign(64, 32, WHITE, north)};
}
} // namespace

void MakeHud(DiscWriter &disc)
{
	WriteSheet(disc, "hudbuttons", PaintButtons(), "border 10 5\n");
	WriteSheet(disc, "playerhud", PaintStancesAndRates());
	WriteSheet(disc, "reticle", PaintReticle());
	WriteSheet(disc, "actionicons", PaintActionIcons());
	WriteSheet(disc, "hitdirs", PaintHits());
	WriteSheet(disc, "radar", PaintRadar());
	// Two arms with margins need 528 texels, more than a row holds, so the second goes below the
	// first and the sheet becomes 512 high.
	WriteSheet(disc, "radialhorizontal", {Arm(256, 130, {112, 24}, {-1, 0}), Arm(256, 130, {112, 24}, {1, 0})});
	WriteSheet(disc, "radialvertical", {Arm(384, 116, {124, 24}, {0, -1}), Arm(384, 116, {124, 24}, {0, 1})});
	WriteTexture(disc, "marker", PaintMarker());
	MakeScopes(disc);
}
