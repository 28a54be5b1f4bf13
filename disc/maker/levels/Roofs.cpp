/*
 * Puts roofs on box houses, working wall by wall in each wall's own frame: x runs along the wall,
 * y into the house, z up. AddRoof picks a parapet, a hip or a slab for each side, and AddRoofTrim
 * hangs beam ends, vents and a chimney on the result. HasEaves decides which walls a gabled roof
 * slopes down to, and GetWallOutline raises the other walls to meet it. Both sides of that bargain
 * count with SLOPE, so the walls and slabs only close while they share it.
 */
#include "disc/maker/levels/Houses.h"

#include "engine/foundation/KRMath.h"

#include <algorithm>

namespace levels
{
namespace
{
using Roof = HouseStyle::Roof;

// The slopes are rise over run, not angles: with 0.48 a roof climbs 1.44 over a run of 3.
constexpr float SLOPE = 0.48f, TOWER_SLOPE = 1.05f, OVERHANG = 0.5f, THICKNESS = 0.13f;
constexpr float PARAPET_HEIGHT = 0.5f;

bool IsGabled(const Solid &house)
{
	return house.style.roof == Roof::Gable || house.style.roof == Roof::Across;
}

// Both sides of the box less this wall's width leave the other side: 8 + 6 - 8 = 6.
float GetDepth(const Solid &house, Side side)
{
	return house.box.size.x + house.box.size.y - GetWidth(side, house.box.size);
}

void AddTiles(const Mason &wall, const Polygon &corners)
{
	wall.AddFace(corners, wall.GetSite().GetFinish("tiles"), Face::Role::Shell).wear = Face::Wear::Roof;
}

// Half a gabled roof: a slab that rests on the wall and reaches out over the gables.
void AddSlope(const Mason &wall, float width, float depth, float height)
{
	constexpr float OVER_GABLE = 0.35f;
	const Site &site = wall.GetSite();
	// The eaves drop by as much as the slope falls over the overhang, 0.24, so that the slab's
	// underside passes exactly through the wall's top at y = 0.
	const KRVECTOR3 eaves = {0, -OVERHANG, height - OVERHANG * SLOPE},
	                ridge = {0, depth / 2, height + depth / 2 * SLOPE};
	const KRVECTOR3 left = {-OVER_GABLE, 0, 0}, right = {width + OVER_GABLE, 0, 0}, up = WORLD_UP * THICKNESS;
	const Polygon below = {eaves + left, eaves + right, ridge + right, ridge + left};
	const Polygon above = Transformed(below, Translation(up));
	AddTiles(wall, above);
	wall.AddFace(Reversed(below), site.GetFinish("timber:wood"), Face::Role::Shell);
	// Edge 2 is the ridge, where the opposite slab meets this one, so it gets no rim.
	for (int edge : {3, 0, 1})
		wall.AddFace({below[edge], below[(edge + 1) % 4], above[(edge + 1) % 4], above[edge]},
		             site.GetFinish("plain:rust"), Face::Role::Shell);
}

// One of a hipped roof's four slopes, with its part of the level board under the eaves
void AddHip(const Mason &wall, float width, float depth, float height, float slope)
{
	const Site &site = wall.GetSite();
	const float run = std::min(width, depth) / 2, top = height + THICKNESS, peak = top + (run + OVERHANG) * slope;
	const float left = -OVERHANG, right = width + OVERHANG;
	Polygon tiles = {{left, -OVERHANG, top}, {right, -OVERHANG, top}, {width - run, run, peak}};
	// On an 8 by 6 house the run is 3: the long walls get a ridge from x = 3 to x = 5, the short
	// ones a triangle with its tip at 3. A square house needs the margin, or its two tips would
	// fall together.
	if (width > depth + 0.01f)
		tiles.push_back({run, run, peak});
	AddTiles(wall, tiles);
	wall.AddFace(Upright(left, height, right, top, -OVERHANG), site.GetFinish("plain:rust"), Face::Role::Shell);
	wall.AddFace({{0, 0, height}, {width, 0, height}, {right, -OVERHANG, height}, {left, -OVERHANG, height}},
	             site.GetFinish("timber:wood"), Face::Role::Shell);
}

// The top and the inside of one wall's parapet, mitred at the corners
void AddParapet(const Mason &wall, const Solid &house, float width)
{
	constexpr float IN = PARAPET_WIDTH, OUT = 0.07f, COPING = 0.09f;
	const float deck = house.box.size.z, low = deck + PARAPET_HEIGHT, high = low + COPING;
	const Finish coping = wall.GetSite().GetFinish("plain:trim");
	const auto add = [&](const Polygon &corners, const Finish &finish)
	{ wall.AddFace(corners, finish, Face::Role::Shell); };
	// The coping's underside starts at the height to which GetWallOutline raises a flat roofed
	// wall, so the two must both use PARAPET_HEIGHT.
	add({{0, 0, low}, {width, 0, low}, {width + OUT, -OUT, low}, {-OUT, -OUT, low}}, coping);
	add(Upright(-OUT, low, width + OUT, high, -OUT), coping);
	add({{-OUT, -OUT, high}, {width + OUT, -OUT, high}, {width - IN, IN, high}, {IN, IN, high}}, coping);
	add(Reversed(Upright(IN, deck, width - IN, high, IN)), house.finish);
}

// Rafters under the eaves, or the ends of a flat roof's beams
void AddBeamEnds(const Mason &wall, const Solid &house, float width)
{
	const bool flat = house.style.roof == Roof::Flat;
	const float spacing = flat ? 0.95f : 0.7f, half = flat ? 0.07f : 0.045f, out = flat ? 0.45f : OVERHANG - 0.06f;
	const float top = house.box.size.z - (flat ? 0.15f : 0);
	// Rounded down, then spread evenly: a wall of 6 takes 8 rafters, 0.75 apart, the first half a
	// step from the corner. A wall narrower than the spacing gets none.
	const int count = static_cast<int>(width / spacing);
	// Only gabled roofs have a sloping underside; under a hip the board is level, and so are its
	// rafters.
	const KRMATRIX tilt = RotationX(IsGabled(house) ? std::atan(SLOPE) : 0);
	for (int i = 0; i < count; ++i)
		wall.At(tilt * Translation({(i + 0.5f) * width / count, 0, top}))
		    .AddBox({-half, -out, -0.13f}, {half, 0.05f, 0}, wall.GetSite().GetFinish("timber"),
		            flat ? Mason::ON_WALL : Mason::ON_WALL & ~Mason::TOP);
}
} // namespace

bool HasEaves(const Solid &house, Side side)
{
	// Gable has its eaves east and west, Across north and south; hipped roofs and towers have them
	// all round, flat roofs nowhere.
	const bool alongY = side == Side::East || side == Side::West;
	return house.style.roof != Roof::Flat && (!IsGabled(house) || alongY == (house.style.roof == Roof::Gable));
}

Polygon GetWallOutline(const Solid &house, Side side)
{
	const float width = GetWidth(side, house.box.size), height = house.box.size.z;
	Polygon outline = Upright(0, 0, width, height + (house.style.roof == Roof::Flat ? PARAPET_HEIGHT : 0));
	// The tip goes in before the last corner, between the two upper ones. It is as high as the
	// ridge in AddSlope, whose depth is this wall's width.
	if (IsGabled(house) && !HasEaves(house, side))
		outline.insert(outline.end() - 1, {width / 2, 0, height + width / 2 * SLOPE});
	return outline;
}

void AddRoof(const Mason &mason, const Solid &house)
{
	const KRVECTOR3 &size = house.box.size;
	const Roof roof = house.style.roof;
	for (Side side : SIDES)
	{
		const Mason wall = mason.Outside(side, size);
		const float width = GetWidth(side, size), depth = GetDepth(house, side);
		if (roof == Roof::Flat)
			AddParapet(wall, house, width);
		else if (!IsGabled(house))
			AddHip(wall, width, depth, size.z, roof == Roof::Tower ? TOWER_SLOPE : SLOPE);
		else if (HasEaves(house, side))
			AddSlope(wall, width, depth, size.z);
	}
	if (roof == Roof::Flat)
		mason
		    .AddFace(Lying(PARAPET_WIDTH, PARAPET_WIDTH, size.x - PARAPET_WIDTH, size.y - PARAPET_WIDTH, size.z),
		             mason.GetSite().GetFinish("flags"), Face::Role::Shell)
		    .wear = Face::Wear::Roof;
}

void AddRoofTrim(const Mason &mason, const Solid &house)
{
	const KRVECTOR3 &size = house.box.size;
	for (Side side : house.style.faces)
	{
		const Mason wall = mason.Outside(side, size);
		const float width = GetWidth(side, size);
		// The vent sits two fifths of the way up to the ridge, which is width / 2 * SLOPE above
		// the wall.
		if (!IsGabled(house) || HasEaves(house, side))
			AddBeamEnds(wall, house, width);
		else if (width > 5)
			wall.AddProp("vent", {width / 2, 0, size.z + width * SLOPE / 5});
	}
	if (house.style.roof == Roof::Flat || house.style.roof == Roof::Tower)
		return;
	const KRVECTOR3 place = {0.36f * size.x, 0.36f * size.y, 0};
	// How far the chimney is from the eaves below it gives the roof's height there. On an 8 by 6
	// house it stands at 2.88, 2.16: a Gable has risen 1.38 there, a hip 1.04, since its nearer
	// eaves count.
	const float toEaves = house.style.roof == Roof::Gable    ? place.x
	                      : house.style.roof == Roof::Across ? place.y
	                                                         : std::min(place.x, place.y);
	mason.AddProp("chimney", place + WORLD_UP * (size.z + toEaves * SLOPE));
}

} // namespace levels
