/*
 * Paints the training ground in the morning, and the things that move on it. PaintLand first gives
 * each texel its sky, hills or earth from its place in the scene alone; then a Ground projects
 * objects measured in metres and blends them over that. There is no depth buffer, so what is drawn
 * later covers what was drawn before, and the calls in PaintTrainingGround run roughly from far to
 * near. Scene coordinates have y growing downwards, with the horizon and the sun at fixed places
 * that painting and projection share. The functions for lamps, flag and squad use the same
 * projection, so with a matching View they fit onto a finished picture.
 */
#include "disc/maker/menus/TrainingGround.h"

#include "disc/maker/DiscMaker.h"
#include "disc/maker/pictures/Patterns.h"
#include "disc/maker/pictures/Shapes.h"
#include "engine/foundation/KRMath.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

// The left half and the sky stay quiet, for there stands text; the tower, the crates and the fence lead the eye to the
// sun.

namespace
{
// HORIZON is used by the ground's pattern and by Ground::Project alike, which is why objects stand
// firmly on the land.
constexpr float HORIZON = 0.60f, SUN_X = 0.25f, SUN_Y = 0.555f;

constexpr KRCOLORVALUE ZENITH{0.10f, 0.15f, 0.20f, 1};
constexpr KRCOLORVALUE SKY{0.33f, 0.40f, 0.43f, 1};
constexpr KRCOLORVALUE HAZE{0.90f, 0.68f, 0.46f, 1};
constexpr KRCOLORVALUE SUNLIGHT{1.00f, 0.74f, 0.42f, 1};
constexpr KRCOLORVALUE SHADOW{0.055f, 0.075f, 0.085f, 1};

KRCOLORVALUE Add(const KRCOLORVALUE &colour, const KRCOLORVALUE &light, float share)
{
	// Not clamped: near the sun the channels may exceed 1. Alpha stays that of the colour.
	return {colour.r + light.r * share, colour.g + light.g * share, colour.b + light.b * share, colour.a};
}

float ToSun(float x, float y)
{
	// Not a true distance: a step sideways counts half as much as one up or down, so the glow
	// becomes twice as wide as it is high.
	return std::hypot(0.75f * (x - SUN_X), 1.5f * (y - SUN_Y));
}

// The air between: warm towards the sun, cool elsewhere
KRCOLORVALUE Air(float x)
{
	// Full haze below the sun, about half of it 0.3 to either side, since exp(-2.3 * 0.3) = 0.50.
	// Hills, ground and objects all fade towards this colour, which ties them together in the
	// distance.
	return Mix({0.42f, 0.45f, 0.45f, 1}, HAZE, std::exp(-2.3f * std::abs(x - SUN_X)));
}

KRCOLORVALUE PaintSky(float x, float y)
{
	// From 0 at the horizon to 1 at the top edge of the scene; a view that reaches beyond stays at
	// 1.
	const float height = std::clamp(1 - y / HORIZON, 0.0f, 1.0f);
	KRCOLORVALUE colour = Mix(Air(x), SKY, Step(0.0f, 0.40f, height));
	colour = Mix(colour, ZENITH, Step(0.25f, 1.05f, height));

	// The clouds lie on a level high above, and the sun lights them from below.
	const float near = 1 / (height + 0.10f);
	// Dividing by the height gives a flat layer its perspective: near is 10 at the horizon and
	// about 0.9 at the top, so clouds crowd together far away. The added 0.10 keeps it finite.
	const float cloud = Clouds(0.5f + 0.06f * x * near, 0.12f * near, 9, 5, 64);
	// The second factor frees the strip above the horizon of clouds, and 0.85 lets some sky show
	// through the thickest.
	const float cover = Step(-0.05f, 0.50f, cloud) * Step(0.02f, 0.20f, height) * 0.85f;
	const KRCOLORVALUE lit = Mix({0.25f, 0.30f, 0.34f, 1}, {1.00f, 0.66f, 0.44f, 1}, std::exp(-1.9f * ToSun(x, y)));
	colour = Mix(colour, lit, cover);
	// A wide, soft glow and a narrow, bright core. At the sun itself the two add up to 1.4 times
	// the sunlight.
	return Add(colour, SUNLIGHT, 0.9f * std::exp(-5 * ToSun(x, y)) + 0.5f * std::exp(-22 * ToSun(x, y)));
}

// One behind the other, each darker and lower than the last
KRCOLORVALUE PaintHills(KRCOLORVALUE colour, float x, float y, float texel)
{
	struct Ridge
	{
		float foot, height;
		int cells;
		float depth; // how much of its own colour is left
	};
	// From far to near, since each ridge is painted over the ones before. Feet sink and depth
	// grows in the same order.
	static constexpr Ridge RIDGES[] = {
	    {0.575f, 0.13f, 5, 0.22f}, {0.585f, 0.085f, 7, 0.42f}, {0.60f, 0.055f, 11, 0.66f}};
	// Raised for each ridge, or all of them would be cut from the same pattern.
	uint32_t seed = 71;
	for (const Ridge &ridge : RIDGES)
	{
		const float along = x / 4 + 0.5f;
		// Smaller y is higher, so the noise is subtracted from the foot.
		float top = ridge.foot - ridge.height * (0.55f + 0.8f * Clouds(along, 0.3f, ridge.cells, 5, seed));
		if (ridge.depth > 0.6f) // near enough to show its trees
			top -= 0.010f * std::abs(Noise(along, 0.6f, 220, 3, seed)) +
			       0.006f * std::abs(Noise(along, 0.2f, 410, 3, seed));
		seed += 9;
		KRCOLORVALUE hill = Mix(Air(x), {0.13f, 0.18f, 0.20f, 1}, ridge.depth);
		hill = Mix(hill, Air(x), 0.85f * Step(ridge.foot - 0.4f * ridge.height, ridge.foot + 0.01f, y)); // mist
		// The crest fades over one texel to either side, so that it shows no steps at any size of
		// picture.
		colour = Mix(colour, hill, Step(-texel, texel, y - top));
	}
	return colour;
}

// How far a place lies beside the two ruts that lead from the gate to the tower, both in eye heights
float FromTrack(float aside, float away)
{
	// 0 on the middle of the track, with the ruts at -0.5 and 0.5. The track drifts to the right
	// by 0.055 for each unit of distance and sways by 0.7 to either side, once in about 44 units.
	// DrawGrass asks here too and so keeps the way clear.
	return aside - 0.055f * away - 0.7f * std::sin(away / 7);
}

KRCOLORVALUE PaintGround(float x, float y)
{
	// Perspective of a flat plane seen from height 1. At y = 0.70 this is 1 / 0.104 = 9.6 eye
	// heights, or some 16 metres. The 0.004 limits the distance to 250 at the horizon instead of
	// dividing by 0.
	const float away = 1 / (y - HORIZON + 0.004f), aside = x * away; // in eye heights
	const float patches = Clouds(0.5f + aside / 40, away / 40, 9, 4, 91);
	// The fine pattern fades out between 4 and 30 eye heights, where it would be smaller than a
	// texel and turn into noise.
	const float tufts = Clouds(0.5f + aside / 6, away / 6, 60, 3, 92) * Step(30.0f, 4.0f, away);
	KRCOLORVALUE colour = Mix({0.15f, 0.16f, 0.13f, 1}, {0.31f, 0.27f, 0.19f, 1}, 0.5f + patches + 0.8f * tufts);

	const float track = FromTrack(aside, away);
	// The distance to the nearer rut: for a track of -0.4 it is 0.1. The inner abs folds both
	// sides onto one, and the tufts fray the edge.
	const float rut = std::abs(std::abs(track) - 0.5f) + 0.25f * tufts;
	colour = Mix(colour, {0.40f, 0.33f, 0.24f, 1}, 0.6f * Step(0.95f, 0.55f, std::abs(track) + 0.8f * tufts));
	colour = Shade(colour, 1 - 0.30f * Step(0.16f, 0.05f, rut));

	// The low sun shines along the ground.
	const float shine = std::exp(-4.5f * std::abs(x - SUN_X)) * Step(0.34f, 0.0f, y - HORIZON);
	colour = Add(colour, SUNLIGHT, shine * (0.32f + 0.5f * tufts));
	// At the horizon the weight is 1 and the earth takes on the air's colour, as the feet of the
	// hills mostly do, so no hard line shows. At 0.03 below it is about a half.
	return Mix(colour, Air(x), std::exp(-24 * (y - HORIZON)));
}

KRCOLORVALUE PaintLand(float x, float y, float texel)
{
	if (y > HORIZON)
		return PaintGround(x, y);
	const KRCOLORVALUE sky = PaintSky(x, y);
	// Above this line the hills are skipped to save their noise. If Clouds yields 1, the highest
	// crest is at 0.575 - 0.13 * 1.35 = 0.3995, so a taller ridge needs a smaller limit, or its
	// top is cut flat.
	return y < 0.4f ? sky : PaintHills(sky, x, y, texel);
}

constexpr float EYE_HEIGHT = 1.7f; // metres

struct Point
{
	float aside, away, up; // metres from the player's feet
};

Point operator+(const Point &a, const Point &b)
{
	return {a.aside + b.aside, a.away + b.away, a.up + b.up};
}

Point operator*(float factor, const Point &a)
{
	return {factor * a.aside, factor * a.away, factor * a.up};
}

// A rounded bar that tapers between two points. The widths are whole ones, in metres; Figure
// halves them.
struct Limb
{
	Point from, to;
	float fromWidth, toWidth;
};

// Draws what stands on the ground: in perspective, dark against the light, with the sun along its edges.
class Ground
{
public:
	// Keeps references to picture and view, so both must live as long as the Ground. The texels
	// follow from the view: 432 rows that show 0.36 of the scene's height make 1200.
	Ground(Picture &picture, const View &view) : m_Picture(picture), m_View(view), m_fTexels(view.height / view.size) {}

	// A post, a board's edge or a wire
	void Bar(const Point &from, const Point &to, float thickness, const KRCOLORVALUE &colour = SHADOW)
	{
		const Spot a = Project(from), b = Project(to);
		const float widthA = std::max(a.scale * thickness, 0.0f), widthB = std::max(b.scale * thickness, 0.0f);
		// How far the bar's edge may lie from its axis, with a texel to spare for the soft edge.
		// At least one texel of width is assumed, so thin wires get a rectangle as well.
		const float most = std::max({widthA, widthB, 1.0f}) / 2 + 1;
		const KRCOLORVALUE inAir = InAir(colour, a, b);
		const KRCOLORVALUE rim = Mix(inAir, SUNLIGHT, 0.45f * std::exp(-2.0f * std::abs((a.x + b.x) / 2 - SUN_X)));
		Cover(std::min(a.x, b.x) - most / m_fTexels, std::min(a.y, b.y) - most / m_fTexels,
		      std::max(a.x, b.x) + most / m_fTexels, std::max(a.y, b.y) + most / m_fTexels,
		      [&](float x, float y)
		      {
			      const float dx = (b.x - a.x) * m_fTexels, dy = (b.y - a.y) * m_fTexels;
			      const float px = (x - a.x) * m_fTexels, py = (y - a.y) * m_fTexels;
			      // The nearest point of the axis, as a share of its length, limited to the ends;
			      // this makes them round. The tiny minimum avoids dividing by 0 when both ends
			      // fall on the same spot.
			      const float along = std::clamp((px * dx + py * dy) / std::max(dx * dx + dy * dy, 1e-6f), 0.0f, 1.0f);
			      const float width = std::lerp(widthA, widthB, along);
			      const float sideX = px - along * dx, sideY = py - along * dy;
			      const float inside = std::clamp(width / 2 - std::hypot(sideX, sideY) + 0.5f, 0.0f, 1.0f);
			      // The side towards the sun
			      const float towards = (x < SUN_X ? sideX : -sideX) - sideY;
			      // The rim lies where the offset from the axis points up and towards the sun.
			      // Dividing by the width makes it a share of the bar, with 1.5 texels as the
			      // least, so wires do not flicker between light and dark.
			      KRCOLORVALUE shaded = Mix(inAir, rim, Step(0.1f, 0.5f, towards / std::max(width, 1.5f)));
			      // A bar thinner than a texel becomes fainter instead of breaking into dots. A
			      // wire of 0.012 metres, 20 metres away at 1200 texels, is 0.72 wide and gets
			      // that factor.
			      shaded.a = colour.a * inside * std::min(width, 1.0f);
			      return shaded;
		      });
	}

	// A flat face, its corners in a row around it
	void Face(const std::array<Point, 4> &corners, const KRCOLORVALUE &colour)
	{
		std::array<Spot, 4> spots;
		std::transform(corners.begin(), corners.end(), spots.begin(), [this](const Point &p) { return Project(p); });
		const auto [left, right] = std::minmax({spots[0].x, spots[1].x, spots[2].x, spots[3].x});
		const auto [top, bottom] = std::minmax({spots[0].y, spots[1].y, spots[2].y, spots[3].y});
		// The sign of the corners' turning direction. With it the inside is positive for either
		// order, so callers may list corners clockwise or not.
		const float turn = (spots[1].x - spots[0].x) * (spots[2].y - spots[0].y) -
		                               (spots[1].y - spots[0].y) * (spots[2].x - spots[0].x) <
		                           0
		                       ? -1.0f
		                       : 1.0f;
		const KRCOLORVALUE inAir = InAir(colour, spots[0], spots[2]);
		Cover(left, top, right, bottom,
		      [&](float x, float y)
		      {
			      float inside = 1;
			      for (size_t i = 0; i < 4; ++i)
			      {
				      const Spot &a = spots[i], &b = spots[(i + 1) % 4];
				      const float length = std::max(std::hypot(b.x - a.x, b.y - a.y), 1e-6f);
				      // The distance from the line through one edge, in scene units. The smallest
				      // of the four decides, which works for convex faces.
				      const float distance = turn * ((b.x - a.x) * (y - a.y) - (b.y - a.y) * (x - a.x)) / length;
				      // With 0.7 an edge covers a bit more than half. Two faces that meet there
				      // hide 1 - 0.3 * 0.3 = 91 percent of what is behind; with 0.5 it would be
				      // 75, and a seam would show more.
				      inside = std::min(inside, std::clamp(distance * m_fTexels + 0.7f, 0.0f, 1.0f));
			      }
			      KRCOLORVALUE shaded = inAir;
			      shaded.a = colour.a * inside;
			      return shaded;
		      });
	}

	// Limbs that melt into one dark shape, with the sun along its edge
	void Figure(const std::vector<Limb> &limbs, float light)
	{
		struct Bone
		{
			float x, y, dx, dy, length2, from, to; // texels
		};
		std::vector<Bone> bones;
		float left = 1e6f, top = 1e6f, right = -1e6f, bottom = -1e6f;
		for (const Limb &limb : limbs)
		{
			const Spot a = Project(limb.from), b = Project(limb.to);
			const float dx = (b.x - a.x) * m_fTexels, dy = (b.y - a.y) * m_fTexels;
			bones.push_back({a.x, a.y, dx, dy, std::max(dx * dx + dy * dy, 1e-6f), a.scale * limb.fromWidth / 2,
			                 b.scale * limb.toWidth / 2});
			const float most = std::max(bones.back().from, bones.back().to) / m_fTexels;
			left = std::min({left, a.x - most, b.x - most});
			right = std::max({right, a.x + most, b.x + most});
			top = std::min({top, a.y - most, b.y - most});
			bottom = std::max({bottom, a.y + most, b.y + most});
		}
		// The first limb's beginning stands for the whole figure when haze and sunlight are
		// chosen, so the list must not be empty.
		const Spot middle = Project(limbs[0].from);
		const KRCOLORVALUE dark = Shade(InAir(SHADOW, middle, middle), light);
		const KRCOLORVALUE rim = Mix(dark, SUNLIGHT, 0.75f * light * std::exp(-2.0f * std::abs(middle.x - SUN_X)));
		Cover(left, top, right, bottom,
		      [&](float x, float y)
		      {
			      float inside = -1e6f, towards = 0;
			      for (const Bone &bone : bones)
			      {
				      const float px = (x - bone.x) * m_fTexels, py = (y - bone.y) * m_fTexels;
				      const float along = std::clamp((px * bone.dx + py * bone.dy) / bone.length2, 0.0f, 1.0f);
				      const float sideX = px - along * bone.dx, sideY = py - along * bone.dy;
				      const float distance = std::hypot(sideX, sideY);
				      const float depth = std::lerp(bone.from, bone.to, along) - distance;
				      // Keeps just the limb in which the texel lies deepest. The figure is then
				      // blended once as a single shape; limbs drawn one by one would show their
				      // soft edges and rims inside the body.
				      if (depth <= inside)
					      continue;
				      inside = depth;
				      // The offset is divided by its length to leave a direction, so thick and
				      // thin limbs get the same light.
				      towards = 0.7f * ((x < SUN_X ? sideX : -sideX) - sideY) / std::max(distance, 0.01f);
			      }
			      // The rim shows within about two texels of the outline and on the side that
			      // faces the sun.
			      KRCOLORVALUE colour = Mix(dark, rim, Step(1.8f, 0.3f, inside) * Step(0.2f, 0.9f, towards));
			      colour.a = std::clamp(inside + 0.5f, 0.0f, 1.0f);
			      return colour;
		      });
	}

	// From its upper corner at the mast
	void Flag(const Point &corner, float length, float height, float seconds, float light)
	{
		const Spot spot = Project(corner);
		// A metre at the mast in scene units. The flag is drawn flat at that one distance.
		const float metre = spot.scale / m_fTexels;
		const KRCOLORVALUE inAir = Shade(InAir({0.46f, 0.20f, 0.13f, 1}, spot, spot), light);
		// Leaves room for the movement: the cloth sinks by up to 0.28 + 0.06 metres at its free
		// end and rises far less than 0.2.
		Cover(spot.x, spot.y - 0.2f * metre, spot.x + length * metre, spot.y + (height + 0.5f) * metre,
		      [&](float x, float y)
		      {
			      const float along = (x - spot.x) / (length * metre);
			      // The wave uses the limited value and the edge test below the raw one, since
			      // texels left and right of the cloth must come out as outside.
			      const float free = std::clamp(along, 0.0f, 1.0f);
			      // As the seconds grow, a crest moves to larger values of free, so the waves run
			      // from the mast to the loose end.
			      const float wave = 7 * free - 5 * seconds;
			      // Both the sag and the wave grow with free and are 0 at the mast, where the
			      // cloth is held.
			      const float top = 0.28f * free + 0.06f * free * std::sin(wave);
			      const float down = (y - spot.y) / metre - top;
			      // The smallest distance in metres to the four edges, negative outside. Times the
			      // scale it becomes texels for the soft edge.
			      const float edge = std::min({along * length, (1 - along) * length, down, height - down});
			      KRCOLORVALUE cloth = Shade(inAir, 0.92f + 0.30f * std::sqrt(free) * std::cos(wave + 1.2f * down));
			      cloth.a = std::clamp(edge * spot.scale + 0.5f, 0.0f, 1.0f);
			      return cloth;
		      });
	}

	// A lamp that is still on
	void Glow(const Point &at, float size, const KRCOLORVALUE &colour)
	{
		const Spot spot = Project(at);
		const float radius = spot.scale * size / m_fTexels;
		// At three radii the light has fallen to exp(-12), so the rectangle's border cannot be
		// seen.
		Cover(spot.x - 3 * radius, spot.y - 3 * radius, spot.x + 3 * radius, spot.y + 3 * radius,
		      [&](float x, float y)
		      {
			      KRCOLORVALUE light = colour;
			      light.a *= std::exp(-4 * std::hypot(x - spot.x, y - spot.y) / radius);
			      return light;
		      });
	}

private:
	// A point after projection: x and y in scene units, with the distance kept for the haze.
	struct Spot
	{
		float x, y;
		float scale; // texels to a metre there
		float away;
	};

	Spot Project(const Point &point) const
	{
		// What stands beside or behind the player is treated as 0.3 metres away. This avoids a
		// division by 0 and a picture upside down.
		const float away = std::max(point.away, 0.3f);
		// A point at eye height falls on the horizon, lower ones below it: the ground 13.2 metres
		// away is at 0.60 + 1.7 / 13.2 = 0.73.
		return {point.aside / away, HORIZON - (point.up - EYE_HEIGHT) / away, m_fTexels / away, away};
	}

	KRCOLORVALUE InAir(const KRCOLORVALUE &colour, const Spot &a, const Spot &b) const
	{
		// Uses the mean distance of both spots. At the tower, 33 metres away, exp(-33 / 130)
		// leaves 78 percent of the own colour, at the lit tent about 60.
		return Mix(Air((a.x + b.x) / 2), colour, std::exp(-(a.away + b.away) / 2 / 130));
	}

	// The single place where Ground changes the picture. It limits the rectangle to the picture,
	// so things out of sight cost nothing, and widens it by two texels for the soft edges. The
	// painter gets scene coordinates and returns a colour whose alpha says how much it covers.
	template <typename Painter>
	void Cover(float left, float top, float right, float bottom, const Painter &painter)
	{
		const int firstX = std::max(0, static_cast<int>(m_View.GetColumn(left)) - 2);
		const int lastX = std::min(m_View.width - 1, static_cast<int>(m_View.GetColumn(right)) + 2);
		const int firstY = std::max(0, static_cast<int>(m_View.GetRow(top)) - 2);
		const int lastY = std::min(m_View.height - 1, static_cast<int>(m_View.GetRow(bottom)) + 2);
		for (int row = firstY; row <= lastY; ++row)
			for (int column = firstX; column <= lastX; ++column)
				m_Picture.At(column, row) =
				    Over(m_Picture.At(column, row), painter(m_View.GetX(column), m_View.GetY(row)));
	}

	Picture &m_Picture;
	const View &m_View;
	const float m_fTexels; // to the scene's height
};

// What stands before the sun throws a long shadow towards the player.
void DrawShadow(Ground &ground, const Point &left, const Point &right, float height)
{
	// The shadow falls towards the player and a little to the left. Three faces of different
	// length overlap, each covering 22 percent: near the object they hide 1 - 0.78 * 0.78 * 0.78 =
	// 53 percent, then 39, and 22 at the far end.
	constexpr Point FROM_SUN = {-0.25f, -1, 0};
	for (float length : {2.0f, 3.0f, 4.0f}) // softer with each metre
		ground.Face({left, right, right + length * height * FROM_SUN, left + length * height * FROM_SUN},
		            {0.07f, 0.08f, 0.07f, 0.22f});
}

void DrawCrate(Ground &ground, const Point &corner, float size, float turn)
{
	// The three edges of the crate from its near left lower corner, turned by an angle in radians.
	const Point right = {size * std::cos(turn), size * std::sin(turn), 0};
	const Point back = {-size * std::sin(turn), size * std::cos(turn), 0};
	const Point up = {0, 0, size};
	constexpr KRCOLORVALUE FRONT{0.16f, 0.15f, 0.12f, 1}, SIDE{0.11f, 0.11f, 0.10f, 1}, LID{0.62f, 0.47f, 0.30f, 1};
	const auto board = [&](const Point &origin, const Point &along, const Point &across, float from, float to,
	                       float factor, const KRCOLORVALUE &colour)
	{
		// A strip of a face: it runs the whole way along and covers the shares from one to the
		// other across.
		const Point a = origin + from * across, b = origin + to * across;
		ground.Face({a, a + along, b + along, b}, Shade(colour, factor));
	};
	const auto side = [&](const Point &origin, const Point &along, const KRCOLORVALUE &colour)
	{
		// A darker backing first, which shows through the gaps between the boards. A board fills
		// 0.02 to 0.23 of its quarter, so 0.04 stays open between two.
		board(origin, along, up, 0, 1, 0.7f, colour);
		for (int i = 0; i < 4; ++i)
			board(origin, along, up, 0.25f * i + 0.02f, 0.25f * i + 0.23f, 0.95f + 0.15f * Chance(i, 3, 5), colour);
		// Upright battens at both ends: the same helper, with its directions swapped.
		for (float at : {0.0f, 0.88f})
			board(origin, up, along, at, at + 0.12f, 1.35f, colour);
	};
	if (corner.aside > 0) // its left side shows, else its right one
		side(corner, back, SIDE);
	else
		side(corner + right, back, Shade(SIDE, 2.0f));
	side(corner, right, FRONT);
	// The lid's near edge gets a bar of its own, where the low light catches it.
	ground.Face({corner + up, corner + up + right, corner + up + right + back, corner + up + back}, LID);
	ground.Bar(corner + up, corner + up + right, 0.025f, LID);
}

// MAST repeats numbers from DrawTower: 12.6 + 1.9 and 33 - 1.9 are the tower's near right corner,
// and 6.2 is its floor. Moving the tower means changing these as well.
constexpr Point TOWER = {12.6f, 33, 0}, MAST = {14.5f, 31.1f, 6.2f};
constexpr float MAST_HEIGHT = 6.2f;
constexpr Point TENT = {-5, 66, 0};
// PoseSoldier takes the length of a step from it and DrawSquad the men's progress. With two
// different speeds the feet would slide.
constexpr float WALKING_SPEED = 1.1f;

// Four legs, braced, a platform with a railing, a hut under a roof
void DrawTower(Ground &ground, const Point &middle)
{
	constexpr float FOOT = 1.9f, HEAD = 1.35f, FLOOR = 6.2f, EAVES = 8.7f;
	// Around the tower: far left, far right, near right, near left. Neighbours in the list share a
	// side, and the remainder by 4 closes the ring. The far side is thus drawn before the near
	// one.
	constexpr std::array<std::array<float, 2>, 4> CORNERS = {{{-1, 1}, {1, 1}, {1, -1}, {-1, -1}}};
	const auto leg = [&](size_t i, float up)
	{
		// The legs lean inwards up to the floor and stand upright above it. Halfway, at 3.1, half
		// the width is 1.625.
		const float half = std::lerp(FOOT, HEAD, std::min(up / FLOOR, 1.0f));
		return middle + Point{half * CORNERS[i % 4][0], half * CORNERS[i % 4][1], up};
	};
	for (size_t i = 0; i < 4; ++i)
	{
		for (float low : {0.3f, 3.2f})
		{
			ground.Bar(leg(i, low), leg(i + 1, low + 2.7f), 0.09f);
			ground.Bar(leg(i + 1, low), leg(i, low + 2.7f), 0.09f);
			ground.Bar(leg(i, low + 2.8f), leg(i + 1, low + 2.8f), 0.12f);
		}
		ground.Bar(leg(i, 0), leg(i, EAVES), 0.20f);
	}
	const auto slab = [&](float half, float low, float high, const KRCOLORVALUE &colour)
	{
		// An upright face on the near side of the tower, at distance -half from its middle.
		ground.Face({middle + Point{-half, -half, low}, middle + Point{half, -half, low},
		             middle + Point{half, -half, high}, middle + Point{-half, -half, high}},
		            colour);
	};
	ground.Face({middle + Point{-2, -2, FLOOR}, middle + Point{2, -2, FLOOR}, middle + Point{2, 2, FLOOR},
	             middle + Point{-2, 2, FLOOR}},
	            SHADOW);
	slab(2.0f, FLOOR - 0.15f, FLOOR + 0.1f, SHADOW);
	slab(HEAD, FLOOR, FLOOR + 1.0f, {0.10f, 0.115f, 0.115f, 1});
	for (size_t i = 0; i < 4; ++i)
		for (float up : {0.55f, 1.05f})
			ground.Bar(middle + Point{2 * CORNERS[i][0], 2 * CORNERS[i][1], FLOOR + up},
			           middle + Point{2 * CORNERS[(i + 1) % 4][0], 2 * CORNERS[(i + 1) % 4][1], FLOOR + up}, 0.06f);
	for (float x = -2; x <= 2; x += 1)
		ground.Bar(middle + Point{x, -2, FLOOR}, middle + Point{x, -2, FLOOR + 1.1f}, 0.07f);
	// The roof, seen from below, and a lamp under it
	const auto eaves = [&](float x, float y) { return middle + Point{2.2f * x, 2.2f * y, EAVES}; };
	ground.Face({eaves(-1, -1), eaves(1, -1), eaves(1, 1), eaves(-1, 1)}, {0.14f, 0.12f, 0.10f, 1});
	ground.Face(
	    {eaves(-1, -1), eaves(1, -1), middle + Point{0.7f, 0, EAVES + 1.3f}, middle + Point{-0.7f, 0, EAVES + 1.3f}},
	    {0.085f, 0.10f, 0.105f, 1});
	ground.Bar(eaves(-1, -1), eaves(1, -1), 0.12f);
	// The ladder, and a mast with a flag
	for (float x : {-0.25f, 0.25f})
		ground.Bar(middle + Point{x, -2.6f, 0}, middle + Point{x, -2.0f, FLOOR + 0.9f}, 0.06f);
	// The rungs follow the ladder's lean: 0.6 metres over a height of 7.1 is about 0.085 for each
	// metre.
	for (float up = 0.3f; up < FLOOR; up += 0.35f)
		ground.Bar(middle + Point{-0.25f, -2.6f + 0.085f * up, up}, middle + Point{0.25f, -2.6f + 0.085f * up, up},
		           0.05f);
	ground.Bar(MAST, MAST + Point{0, 0, MAST_HEIGHT}, 0.07f);
}

void DrawTarget(Ground &ground, const Point &foot)
{
	constexpr KRCOLORVALUE BOARD{0.17f, 0.16f, 0.14f, 1};
	for (float x : {-0.3f, 0.3f})
		ground.Bar(foot + Point{x, 0, 0}, foot + Point{x, 0, 1.0f}, 0.07f);
	ground.Face({foot + Point{-0.42f, 0, 0.75f}, foot + Point{0.42f, 0, 0.75f}, foot + Point{0.42f, 0, 1.6f},
	             foot + Point{-0.42f, 0, 1.6f}},
	            BOARD);
	// The head: a bar so short and thick that its round ends make it an oval.
	ground.Bar(foot + Point{0, 0, 1.55f}, foot + Point{0, 0, 1.95f}, 0.38f, BOARD);
}

// From beside the player into the distance, and there across the whole ground
void DrawFence(Ground &ground, const Point &from, const Point &to, int fields)
{
	// There is no minus for points, so the start is multiplied by -1.
	const Point step = 1.0f / static_cast<float>(fields) * (to + -1.0f * from);
	// This needs the fence's beginning to be nearer than its end, as in both calls.
	for (int i = fields - 1; i >= 0; --i) // the near ones cover the far ones
	{
		const Point a = from + static_cast<float>(i) * step, b = a + step;
		for (int wire = 0; wire < 7; ++wire)
		{
			// Seven wires from 0.25 to 2.05 metres, below the top of the posts at 2.2.
			const Point up = {0, 0, 0.25f + 0.30f * static_cast<float>(wire)};
			ground.Bar(a + up, b + up, 0.012f, {0.20f, 0.20f, 0.19f, 1});
		}
		// Barbs lean over the top.
		const Point lean = {-0.25f, -0.1f, 0.35f}, top = {0, 0, 2.2f};
		for (float at : {0.5f, 1.0f})
			ground.Bar(a + top + at * lean, b + top + at * lean, 0.016f, {0.20f, 0.20f, 0.19f, 1});
		ground.Bar(a + top, a + top + lean, 0.06f);
		ground.Bar(a, a + top, 0.10f);
	}
}

void DrawTent(Ground &ground, const Point &corner)
{
	constexpr float LENGTH = 7, DEPTH = 4, WALL = 1.5f, RIDGE = 3;
	const Point end = {LENGTH, 0, 0}, wall = {0, 0, WALL}, ridge = {0, DEPTH / 2, RIDGE};
	// Just the front wall and the front slope of the roof are drawn, the two faces turned to the
	// player.
	ground.Face({corner, corner + end, corner + end + wall, corner + wall}, {0.15f, 0.16f, 0.14f, 1});
	const Point gable = {0.5f, 0, 0};
	ground.Face({corner + wall, corner + end + wall, corner + end + ridge + -1.0f * gable, corner + ridge + gable},
	            {0.24f, 0.24f, 0.20f, 1});
}

// The lit tent's door, and the lamp under the tower's roof
void DrawLamps(Ground &ground, float strength)
{
	// Taken from TENT and TOWER, so the lights follow when those are moved. Strength goes into
	// alpha: at 0 nothing is seen.
	const Point door = TENT + Point{1.2f, 0, 0};
	ground.Face({door, door + Point{0.9f, 0, 0}, door + Point{0.9f, 0, 1.4f}, door + Point{0, 0, 1.4f}},
	            {1, 0.78f, 0.45f, strength});
	ground.Glow(door + Point{0.45f, 0, 0.8f}, 2.5f, {1, 0.75f, 0.42f, 0.6f * strength});
	ground.Glow(TOWER + Point{0, -1, 8.2f}, 1.3f, {1, 0.85f, 0.55f, 0.9f * strength});
}

// The limbs of a man with pack and rifle who walks to the right. His feet stand still while they bear him.
std::vector<Limb> PoseSoldier(const Point &place, float size, float time)
{
	constexpr float CYCLE = 1.05f, STANCE = 0.62f; // seconds for two steps; the share of it that a foot stands
	// Half the way that a foot goes back under the body while it stands: 1.1 * 1.05 * 0.62 / 2 =
	// 0.36 metres.
	constexpr float REACH = WALKING_SPEED * CYCLE * STANCE / 2;
	constexpr float THIGH = 0.46f, SHIN = 0.46f, ANKLE = 0.09f;
	std::vector<Limb> limbs;
	const auto add = [&](const Point &from, const Point &to, float fromWidth, float toWidth) {
		limbs.push_back({place + size * from, place + size * to, size * fromWidth, size * toWidth});
	};

	// A taller man takes longer for his steps and makes them longer by the same factor, so all
	// sizes walk at the same speed.
	const float cycle = time / CYCLE / size;
	// The hip rises twice in a cycle and is highest at phase 0.31, the middle of STANCE, when the
	// standing leg is upright below it.
	const Point hip = {0, 0, 0.975f + 0.022f * std::cos(4 * PI * (cycle - 0.31f))};
	for (float phase : {cycle, cycle + 0.5f})
	{
		phase -= std::floor(phase);
		// 0 while the foot stands, then from 0 to 1 until it lands.
		const float swing = std::max(0.0f, (phase - STANCE) / (1 - STANCE));
		const float heel = Step(STANCE - 0.24f, STANCE, phase) * Step(0.8f, 0.1f, swing); // 1 when it is up
		// While it stands, the foot goes evenly from 1 to -1 relative to the body, which cancels
		// the walk exactly. Swinging, it eases back from -1 to 1.
		const float forward = phase < STANCE ? 1 - 2 * phase / STANCE : 2 * Step(0, 1, swing) - 1;
		const Point ankle = {REACH * forward + 0.03f * heel, 0, ANKLE + 0.10f * std::sin(PI * swing) + 0.08f * heel};
		// The knee lies where both bones reach it.
		const float dx = ankle.aside - hip.aside, dz = hip.up - ankle.up;
		// Stays just short of the stretched leg, since acos has no result above 1.
		const float reach = std::min(std::hypot(dx, dz), THIGH + SHIN - 0.002f);
		// The law of cosines, made simple by thigh and shin being equally long, plus the leg's own
		// slant. Of the two solutions this one bends the knee forwards. With the ankle 0.907
		// straight below the hip the angle is 0.17, and the knee is 0.08 metres in front.
		const float angle = std::acos(reach / (2 * THIGH)) + std::atan2(dx, dz);
		const Point knee = hip + Point{THIGH * std::sin(angle), 0, -THIGH * std::cos(angle)};
		// The angle of the foot in radians, negative with the toes down: down when the heel lifts,
		// up before landing and just after it.
		const float toes = -0.9f * heel + 0.35f * Step(0.6f, 0.9f, swing) + 0.35f * Step(0.08f, 0, phase);
		const Point sole = ankle + Point{0, 0, -0.035f};
		// The first limb added begins at the hip, and Figure takes that point as the man's middle.
		add(hip, knee, 0.20f, 0.14f);
		add(knee, ankle, 0.14f, 0.10f);
		add(sole + Point{-0.05f, 0, 0}, sole + Point{0.17f * std::cos(toes), 0, 0.17f * std::sin(toes)}, 0.11f, 0.075f);
	}
	// The upper body hangs on the hip and so rises and falls with it.
	const Point neck = hip + Point{0.08f, 0, 0.53f}, elbow = hip + Point{0.05f, 0, 0.23f};
	const Point hand = hip + Point{0.31f, 0, 0.19f}, back = hip + Point{-0.17f, 0, 0};
	add(hip + Point{0, 0, 0.02f}, neck + Point{-0.02f, 0, -0.10f}, 0.24f, 0.28f);
	add(back + Point{0, 0, 0.18f}, back + Point{0.05f, 0, 0.43f}, 0.26f, 0.22f);
	add(back + Point{-0.02f, 0, 0.53f}, back + Point{0.06f, 0, 0.54f}, 0.11f, 0.11f); // a rolled blanket
	add(neck, neck + Point{0.05f, 0, 0.13f}, 0.13f, 0.15f);
	add(neck + Point{0.02f, 0, 0.20f}, neck + Point{0.08f, 0, 0.20f}, 0.22f, 0.20f);
	add(neck + Point{-0.07f, 0, 0.15f}, neck + Point{0.19f, 0, 0.165f}, 0.06f, 0.03f); // his helmet's edge
	add(neck + Point{-0.01f, 0, -0.08f}, elbow, 0.13f, 0.10f);
	add(elbow, hand, 0.10f, 0.07f);
	const Point stock = hand + Point{-0.33f, 0, 0.15f}, muzzle = hand + Point{0.42f, 0, -0.16f};
	add(stock, stock + Point{0.16f, 0, -0.06f}, 0.10f, 0.06f);
	add(stock, hand + Point{0.1f, 0, -0.03f}, 0.05f, 0.055f);
	add(hand, muzzle, 0.04f, 0.025f);
	add(hand + Point{-0.08f, 0, 0}, hand + Point{-0.05f, 0, -0.11f}, 0.04f, 0.04f); // his rifle's magazine
	return limbs;
}

// High grass beside the track, the near blades over the far ones
void DrawGrass(Ground &ground)
{
	constexpr int BLADES = 9000;
	for (int i = 0; i < BLADES; ++i)
	{
		// Falls from 11.2 to 3.7 metres as i grows, so near blades come last. The square puts more
		// of them close to the player.
		const float away = 3.7f + 7.5f * std::pow(1 - static_cast<float>(i) / BLADES, 2.0f);
		const float aside = (Chance(i, 0, 95) - 0.5f) * 2 * away;
		// FromTrack counts in eye heights, hence the divisions.
		const float track = FromTrack(aside / EYE_HEIGHT, away / EYE_HEIGHT);
		const float clump = Noise(0.5f + aside / 40, away / 40, 26, 26, 96) + 0.35f * Step(0.9f, 2.5f, std::abs(track));
		// Grass grows in patches and more readily away from the track; within 0.9 of its middle
		// there is none, which keeps both ruts open.
		if (clump < 0.12f || std::abs(track) < 0.9f)
			continue;
		const float height = (0.12f + 0.38f * Chance(i, 1, 95)) * std::min(1.0f, 0.4f + clump);
		const Point foot = {aside, away, 0}, tip = {(Chance(i, 2, 95) - 0.4f) * height, 0, height};
		ground.Bar(foot, foot + tip, 0.011f,
		           Mix({0.09f, 0.10f, 0.08f, 0.9f}, {0.25f, 0.23f, 0.16f, 0.9f}, Chance(i, 3, 95)));
	}
}

} // namespace

Picture PaintTrainingGround(const View &view)
{
	Picture picture(view.width, view.height);
	// A texel of the land depends on its own place alone, so the rows can be done in any order.
	// What follows blends over earlier results and must keep its order.
	ForEach(view.height,
	        [&](size_t row)
	        {
		        for (int column = 0; column < view.width; ++column)
			        picture.At(column, row) = PaintLand(view.GetX(column), view.GetY(row), view.size / view.height);
	        });
	Ground ground(picture, view);
	DrawFence(ground, {-60, 75, 0}, {75, 95, 0}, 30);
	DrawTent(ground, {-14, 70, 0});
	DrawTent(ground, TENT);
	for (int i = 0; i < 6; ++i)
		DrawTarget(ground, {-9.0f + 4.2f * static_cast<float>(i), 44, 0});
	DrawTower(ground, TOWER);
	// Shadows go on the ground before the crates that throw them.
	DrawShadow(ground, {3.9f, 13.3f, 0}, {6.7f, 13.3f, 0}, 1.5f);
	DrawShadow(ground, {2.8f, 11.8f, 0}, {3.7f, 11.8f, 0}, 0.8f);
	DrawCrate(ground, {4.0f, 13.2f, 0}, 1.2f, 0.12f);
	DrawCrate(ground, {5.5f, 13.6f, 0}, 1.2f, -0.08f);
	// Stands on the two crates before it, at the height of 1.2 that is their size, and must be
	// drawn after them.
	DrawCrate(ground, {4.6f, 13.4f, 1.2f}, 1.1f, 0.3f);
	DrawCrate(ground, {3.0f, 11.6f, 0}, 0.8f, 0.5f);
	DrawFence(ground, {4.2f, 3.5f, 0}, {26, 60, 0}, 20);
	DrawLamps(ground, 1);
	DrawGrass(ground);

	// The edges fall back, the left one most; a trace of grain hides the steps between the colours.
	for (int row = 0; row < view.height; ++row)
	{
		for (int column = 0; column < view.width; ++column)
		{
			const float u = (static_cast<float>(column) + 0.5f) / view.width;
			const float v = (static_cast<float>(row) + 0.5f) / view.height;
			// Measured from a point right of the middle: the left corners are 0.70 away and the
			// right ones 0.58, so the left gets darker.
			const float corner = std::hypot(u - 0.58f, 0.8f * (v - 0.5f));
			// The same amount for all three channels, so the grain has no colour. Its range is
			// about three steps of an 8-bit channel.
			const float grain = (Chance(column, row, 99) - 0.5f) * 0.012f;
			KRCOLORVALUE &texel = picture.At(column, row);
			texel = Shade(texel, 1 - 0.55f * Step(0.25f, 0.80f, corner));
			texel = {texel.r + grain, texel.g + grain, texel.b + grain, 1};
		}
	}
	return picture;
}

// Lights the lamps once more on a finished picture, for instance one that has been darkened since
// PaintTrainingGround lit them.
void DrawLamps(Picture &picture, const View &view, float strength)
{
	Ground ground(picture, view);
	DrawLamps(ground, strength);
}

// The flag hangs from 0.1 metres below the top of the mast.
void DrawFlag(Picture &picture, const View &view, float seconds, float light)
{
	Ground(picture, view).Flag(MAST + Point{0, 0, MAST_HEIGHT - 0.1f}, 1.8f, 1.1f, seconds, light);
}

void DrawSquad(Picture &picture, const View &view, float seconds, float light)
{
	Ground ground(picture, view);
	for (int i = 0; i < 5; ++i)
	{
		// Spacing, size and rhythm come from Chance with the man's number, not the time, so a man
		// stays the same from frame to frame.
		const float behind = 2.3f * static_cast<float>(i) + 0.6f * Chance(i, 0, 97);
		const Point place = {WALKING_SPEED * seconds + 0.8f - behind, 24 + 0.4f * static_cast<float>(i % 2), 0};
		// Goes under the man and moves with him, so it is drawn anew before the figure.
		DrawShadow(ground, place + Point{-0.2f, 0, 0}, place + Point{0.2f, 0, 0}, 1.2f);
		ground.Figure(PoseSoldier(place, 0.96f + 0.08f * Chance(i, 2, 97), seconds + 3 * Chance(i, 1, 97)), light);
	}
}
