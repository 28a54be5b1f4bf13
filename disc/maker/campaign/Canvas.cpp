/*
 * Paints shapes, lettering and other pictures onto one picture, in units that do not depend on its
 * resolution. Most shapes come down to a function for the distance to their edge, negative inside,
 * which Fill hands to Draw with the bounds to look at. Fill, Text and Paste are where units become
 * texels, so the shapes built on Fill never see the scale. Later calls paint over earlier ones.
 */
#include "disc/maker/campaign/Canvas.h"

#include "engine/foundation/KRMath.h"

#include "disc/maker/pictures/Patterns.h"
#include "disc/maker/pictures/TextureFile.h"

namespace
{
// Needs at least one point. A single one gives a square around it: (50, 40) with a margin of 10
// starts at (40, 30) and is 20 wide and high.
Area GetBounds(const std::vector<Point> &points, float margin)
{
	const auto [left, right] = std::ranges::minmax(points, {}, &Point::x);
	const auto [top, bottom] = std::ranges::minmax(points, {}, &Point::y);
	return {left.x - margin, top.y - margin, right.x - left.x + 2 * margin, bottom.y - top.y + 2 * margin};
}

float ToBox(float x, float y, Area area, float radius)
{
	return RoundedBox(x - area.GetMiddle().x, y - area.GetMiddle().y, area.width / 2, area.height / 2, radius);
}

Point Between(Point from, Point to, float share)
{
	return {std::lerp(from.x, to.x, share), std::lerp(from.y, to.y, share)};
}

// Between four texels, each counted by its opacity. Clear outside the picture.
Colour Sample(const Picture &picture, float x, float y)
{
	// Texel centres lie at halves, hence the 0.5: x = 3.2 falls between columns 2 and 3, with
	// weights of 0.3 and 0.7.
	const int left = static_cast<int>(std::floor(x - 0.5f)), top = static_cast<int>(std::floor(y - 0.5f));
	Colour sum = {};
	for (int row = std::max(top, 0); row <= std::min(top + 1, picture.GetHeight() - 1); ++row)
		for (int column = std::max(left, 0); column <= std::min(left + 1, picture.GetWidth() - 1); ++column)
		{
			const Colour &texel = picture.Get(column, row);
			const float weight = texel.a * (1 - std::abs(x - 0.5f - static_cast<float>(column))) *
			                     (1 - std::abs(y - 0.5f - static_cast<float>(row)));
			sum = {sum.r + weight * texel.r, sum.g + weight * texel.g, sum.b + weight * texel.b, sum.a + weight};
		}
	// The sums hold each colour times its weight, so they are divided by the total weight. Where
	// all is clear there is nothing to divide by.
	return sum.a > 0 ? Shade(sum, 1 / sum.a) : sum;
}
} // namespace

Canvas::Canvas(float width, float height, float texelsPerUnit, const Colour &ground)
    : m_Picture(static_cast<int>(width * texelsPerUnit), static_cast<int>(height * texelsPerUnit), ground),
      m_fScale(texelsPerUnit)
{
}

Canvas::Canvas(Picture picture) : m_Picture(std::move(picture)), m_fScale(1) {}

void Canvas::Write(DiscWriter &disc, const std::string &name) const
{
	WriteTexture(disc, name, m_Picture, TexelFormat::RGBA8, MipLevels::One);
}

template <class Distance>
void Canvas::Fill(const Colour &colour, Area bounds, const Distance &distance)
{
	// One texel more on each side, so that an edge on the bounds is not cut off. The distance is
	// worked out in units and scaled back, so Draw gets it in texels at any scale.
	Draw(m_Picture, bounds.left * m_fScale - 1, bounds.top * m_fScale - 1, (bounds.left + bounds.width) * m_fScale + 1,
	     (bounds.top + bounds.height) * m_fScale + 1, colour,
	     [&](float x, float y) { return m_fScale * distance(x / m_fScale, y / m_fScale); });
}

// Replaces the whole picture, so it has to come before anything else is drawn.
void Canvas::Gradient(const Colour &top, const Colour &bottom)
{
	m_Picture = Picture::Paint(m_Picture.GetWidth(), m_Picture.GetHeight(),
	                           [&](float, float v) { return Mix(top, bottom, v); });
}

void Canvas::Box(const Colour &colour, Area area, float radius)
{
	Fill(colour, area, [&](float x, float y) { return ToBox(x, y, area, radius); });
}

void Canvas::Outline(const Colour &colour, Area area, float radius, float width)
{
	// Turns the distance to the edge into one to a band just inside it. With a width of 2, a
	// distance of -1 gives -1, the middle of the line, while 0 and -2 both give 0, its two edges.
	// The line thus never leaves the area.
	Fill(colour, area, [&](float x, float y) { return std::abs(ToBox(x, y, area, radius) + width / 2) - width / 2; });
}

void Canvas::Panel(Area area, float alpha)
{
	Box({INK.r, INK.g, INK.b, alpha}, area, 7);
	Outline({RIM.r, RIM.g, RIM.b, 0.75f}, area, 7, 1.2f);
}

void Canvas::Disc(const Colour &colour, Point middle, float radius)
{
	// A square whose corner radius is half its side is a circle.
	Box(colour, GetBounds({middle}, radius), radius);
}

void Canvas::Ring(const Colour &colour, Point middle, float radius, float width)
{
	Outline(colour, GetBounds({middle}, radius), radius, width);
}

void Canvas::Stroke(const Colour &colour, const std::vector<Point> &points, float width)
{
	// Every piece is a shape of its own; fewer than two points draw nothing.
	for (size_t i = 1; i < points.size(); ++i)
	{
		const Point from = points[i - 1], to = points[i];
		Fill(colour, GetBounds({from, to}, width),
		     [&](float x, float y) { return Line(x, y, from.x, from.y, to.x, to.y, width); });
	}
}

void Canvas::Dashes(const Colour &colour, Point from, Point to, float width)
{
	// A dash and its gap together, as a share of the way; each is three widths long. Over 120
	// units with a width of 2 the step is 0.1, which makes ten dashes of 6 units. A dash that
	// would pass the end is left out.
	const float step = 6 * width / std::hypot(to.x - from.x, to.y - from.y);
	for (float share = 0; share + step / 2 <= 1; share += step)
		Stroke(colour, {Between(from, to, share), Between(from, to, share + step / 2)}, width);
}

void Canvas::Arrow(const Colour &colour, const std::vector<Point> &points, float width)
{
	// Needs two points or more, and the last two must differ, as their distance is a divisor.
	const Point tip = points.back(), before = points[points.size() - 2];
	const float scale = 2.2f * width / std::hypot(tip.x - before.x, tip.y - before.y);
	const float x = (tip.x - before.x) * scale, y = (tip.y - before.y) * scale;
	Stroke(colour, points, width);
	// The head reaches past the last point: an arrow to the right with x = 22 that ends at (100,
	// 50) has its tip at (122, 50) and its other corners at (78, 72) and (78, 28).
	Polygon(colour, {{tip.x + x, tip.y + y}, {tip.x - x - y, tip.y - y + x}, {tip.x - x + y, tip.y - y - x}});
}

// A point is inside when a ray from it crosses an odd number of edges.
void Canvas::Polygon(const Colour &colour, const std::vector<Point> &corners)
{
	const auto distance = [&](float x, float y)
	{
		float nearest = INFINITY, sign = 1;
		// Starting from the last corner closes the shape, so callers need not repeat the first
		// one.
		for (Point from = corners.back(); const Point to : corners)
		{
			nearest = std::min(nearest, Line(x, y, from.x, from.y, to.x, to.y, 0));
			// Only an edge with its ends on different sides of the ray's height gets to the
			// division, so a level edge cannot divide by zero.
			if ((from.y > y) != (to.y > y) && x < Between(from, to, (y - from.y) / (to.y - from.y)).x)
				sign = -sign;
			from = to;
		}
		return sign * nearest;
	};
	Fill(colour, GetBounds(corners, 0), distance);
}

void Canvas::Star(const Colour &colour, Point middle, int tips, float outer, float inner)
{
	std::vector<Point> corners;
	for (int i = 0; i < 2 * tips; ++i)
	{
		// The first tip points straight up, as y grows downwards. Outer and inner corners take
		// turns: five tips make ten corners, 36 degrees apart.
		const float angle = PI * static_cast<float>(i) / static_cast<float>(tips), radius = i % 2 ? inner : outer;
		corners.push_back({middle.x + radius * std::sin(angle), middle.y - radius * std::cos(angle)});
	}
	Polygon(colour, corners);
}

void Canvas::Text(const Colour &colour, const std::string &text, Point middle, float size, Align align, bool bold)
{
	static constexpr float NARROW = 0.9f, HALF_CAPITAL = 0.365f;
	static const Lettering BOLD(true, NARROW), PLAIN(false, NARROW);
	(bold ? BOLD : PLAIN)
	    .Write(m_Picture, middle.x * m_fScale, (middle.y + HALF_CAPITAL * size) * m_fScale, size * m_fScale, colour,
	           text, align);
}

void Canvas::Paste(const Picture &picture, Point middle, float height, float degrees)
{
	const auto width = static_cast<float>(picture.GetWidth()), rows = static_cast<float>(picture.GetHeight());
	const float zoom = height * m_fScale / rows;
	// Halves the picture until the zoom is at least 0.5: 400 rows shown on 50 texels are halved
	// twice, to 100. The height must be above zero, or this would not end.
	if (zoom < 0.5f) // four texels would no longer stand for all that they cover
		return Paste(picture.GetHalfSize(), middle, height, degrees);
	// Each texel of the canvas looks up its place in the picture, which leaves no holes when
	// turned. This is therefore the reverse turn, divided by the zoom; positive degrees turn the
	// picture clockwise.
	const float cosine = std::cos(Radians(degrees)) / zoom, sine = std::sin(Radians(degrees)) / zoom;
	for (int row = 0; row < m_Picture.GetHeight(); ++row)
		for (int column = 0; column < m_Picture.GetWidth(); ++column)
		{
			const float x = static_cast<float>(column) + 0.5f - middle.x * m_fScale;
			const float y = static_cast<float>(row) + 0.5f - middle.y * m_fScale;
			const Colour texel = Sample(picture, width / 2 + x * cosine + y * sine, rows / 2 + y * cosine - x * sine);
			if (texel.a > 0)
				m_Picture.At(column, row) = Over(m_Picture.At(column, row), texel);
		}
}
