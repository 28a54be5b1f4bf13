/*
 * Paints the backdrop of the time line and a set of small icons, and writes each under its own
 * name. Events on a pole come from PaintSign, vehicles and weapons from PaintThing, which takes
 * the drawing as a function so that one picture can serve several outcomes. The painters share no
 * state, so the order of the writes is free.
 */
#include "disc/maker/DiscMaker.h"
#include "disc/maker/campaign/Campaign.h"

#include <utility>

// The time line's graph, and the signs that stand on it for events

namespace
{
Canvas PaintGraph()
{
	constexpr Area GRAPH = {52, 80, 654, 274};
	Canvas back(1024, 457, 1);
	back.Panel({28, 14, 702, 432}, 0.9f);
	back.Panel({740, 14, 260, 432}, 0.9f);
	back.Box(Rgb(0x0C1012, 0.8f), GRAPH);
	// Four lines each way make five parts; the first upright one stands at 52 + 654 / 5 = 182.8.
	// The outer edges are left to the outline, which is drawn last, over the lines' ends.
	for (float part = 1; part < 5; ++part)
	{
		back.Box(SLATE, {GRAPH.left + part * GRAPH.width / 5, GRAPH.top, 1, GRAPH.height});
		back.Box(SLATE, {GRAPH.left, GRAPH.top + part * GRAPH.height / 5, GRAPH.width, 1});
	}
	back.Outline(RIM, GRAPH, 0, 1);
	return back;
}

// A round sign on a pole
Canvas PaintSign(const Colour &colour, const char *sign)
{
	Canvas icon(72, 144);
	// The pole starts at 66, inside the disc that reaches down to 70, so the disc must come after
	// it to hide the joint.
	icon.Stroke(colour, {{36, 66}, {36, 140}}, 3);
	icon.Disc(INK, {36, 36}, 34);
	icon.Ring(colour, {36, 36}, 34, 4);
	icon.Text(colour, sign, {36, 36}, 44);
	return icon;
}

void DrawTruck(Canvas &icon)
{
	icon.Polygon(LIGHT, {{10, 48}, {10, 34}, {44, 34}, {44, 22}, {60, 22}, {68, 34}, {78, 36}, {78, 48}});
	icon.Stroke(LIGHT, {{24, 34}, {24, 22}, {14, 22}, {40, 16}}, 3);
	for (const float x : {24.0f, 64.0f})
		icon.Ring(LIGHT, {x, 52}, 9, 5);
}

void DrawGun(Canvas &icon)
{
	icon.Stroke(LIGHT, {{18, 25}, {48, 22}}, 9);
	icon.Stroke(LIGHT, {{48, 22}, {76, 19}}, 3.5f);
	icon.Stroke(LIGHT, {{22, 49}, {37, 26}, {52, 49}}, 3);
}

void DrawHelicopter(Canvas &icon)
{
	icon.Box(LIGHT, {38, 22, 38, 19}, 9);
	icon.Stroke(LIGHT, {{42, 30}, {14, 28}, {11, 19}}, 4);
	// One unbroken path: it runs back along the rotor to 54, goes down the mast through the body,
	// and doubles back along the skid.
	icon.Stroke(LIGHT, {{28, 14}, {80, 14}, {54, 14}, {54, 48}, {40, 48}, {72, 48}}, 2.5f);
}

// The mark is placed from the bottom, at 53 in an icon 72 high and 41 in one of 60. It comes after
// the drawing, to stay readable where they overlap.
Canvas PaintThing(void (*draw)(Canvas &), float height, const Colour &colour, const char *fate)
{
	Canvas icon(88, height);
	icon.Panel(icon.GetArea());
	draw(icon);
	icon.Text(colour, fate, {66, height - 19}, 38);
	return icon;
}
} // namespace

void WriteTimeLine(DiscWriter &disc)
{
	PaintGraph().Write(disc, "tt_graphback");
	for (const auto &[name, colour] : {std::pair{"tt_dot_gray", Rgb(0xA9B3A6)}, std::pair{"tt_dot_white", SAND}})
	{
		Canvas dot(16, 16);
		// The dark disc fills the picture and shows as an edge of 2 around the coloured one.
		dot.Disc(INK, {8, 8}, 8);
		dot.Disc(colour, {8, 8}, 6);
		dot.Write(disc, name);
	}

	PaintSign(OURS, "⚑").Write(disc, "tt_check_point");
	PaintSign(SAND, "★").Write(disc, "tt_misson_end");
	PaintSign(SAND, "✚").Write(disc, "tt_injured");
	PaintSign(LIGHT, "†").Write(disc, "kia");
	PaintSign(THEIRS, "!").Write(disc, "tt_civ_kill");
	PaintSign(SAND, "✸").Write(disc, "tt_mortar");

	PaintThing(DrawTruck, 72, THEIRS, "!").Write(disc, "tt_tech_spawned");
	PaintThing(DrawTruck, 72, THEIRS, "✘").Write(disc, "tt_tech_destroyed");
	PaintThing(DrawTruck, 72, OURS, "✔").Write(disc, "tt_tech_captured");
	PaintThing(DrawTruck, 72, SAND, "→").Write(disc, "tt_tech_exits");
	PaintThing(DrawGun, 60, THEIRS, "✘").Write(disc, "tt_mg_destroyed");
	PaintThing(DrawGun, 60, OURS, "✔").Write(disc, "tt_mg_captured");
	PaintThing(DrawHelicopter, 60, OURS, "").Write(disc, "tt_cobra");
}
