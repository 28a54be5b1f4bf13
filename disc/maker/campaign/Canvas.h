#pragma once

#include "disc/maker/pictures/Lettering.h"
#include "disc/maker/pictures/Shapes.h"

#include <string>
#include <vector>

class DiscWriter;

using Colour = KRCOLORVALUE;
using Point = KRVECTOR2;

constexpr Colour Rgb(uint32_t rgb, float alpha = 1)
{
	return {static_cast<float>(rgb >> 16) / 255, static_cast<float>(rgb >> 8 & 255) / 255,
	        static_cast<float>(rgb & 255) / 255, alpha};
}

constexpr Colour INK = Rgb(0x161C1F), SLATE = Rgb(0x2A3436), RIM = Rgb(0x73827A), PAPER = Rgb(0xF4EEDC);
constexpr Colour OURS = Rgb(0x68C8D0), THEIRS = Rgb(0xD8482E); // as on the soldiers' armbands

struct Area
{
	float left, top, width, height;

	Point GetMiddle() const { return {left + width / 2, top + height / 2}; }
};

// A picture to draw signs and diagrams on, in the units in which a screen shows it.
class Canvas
{
public:
	Canvas(float width, float height, float texelsPerUnit = 2, const Colour &ground = {});
	explicit Canvas(Picture picture); // a texel for each unit

	float GetWidth() const { return static_cast<float>(m_Picture.GetWidth()) / m_fScale; }
	float GetHeight() const { return static_cast<float>(m_Picture.GetHeight()) / m_fScale; }
	Area GetArea() const { return {0, 0, GetWidth(), GetHeight()}; }
	const Picture &GetPicture() const { return m_Picture; }
	void Write(DiscWriter &disc, const std::string &name) const;

	void Gradient(const Colour &top, const Colour &bottom); // in place of all that was there
	void Box(const Colour &colour, Area area, float radius = 0);
	void Outline(const Colour &colour, Area area, float radius, float width); // inside the area
	void Panel(Area area, float alpha = 1);                                   // as the menus have them
	void Disc(const Colour &colour, Point middle, float radius);
	void Ring(const Colour &colour, Point middle, float radius, float width);
	void Stroke(const Colour &colour, const std::vector<Point> &points, float width);
	void Dashes(const Colour &colour, Point from, Point to, float width);
	void Arrow(const Colour &colour, const std::vector<Point> &points, float width);
	void Polygon(const Colour &colour, const std::vector<Point> &corners);
	void Star(const Colour &colour, Point middle, int tips, float outer, float inner);
	void Text(const Colour &colour, const std::string &text, Point middle, float size, Align align = Align::Centre,
	          bool bold = true); // the point is halfway up the capitals
	void Paste(const Picture &picture, Point middle, float height, float degrees = 0);

private:
	template <class Distance>
	void Fill(const Colour &colour, Area bounds, const Distance &distance);

	Picture m_Picture;
	float m_fScale;
};
