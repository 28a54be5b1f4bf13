#pragma once

#include "disc/maker/pictures/Picture.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

// A font of the family that everything on the disc is written in, such as "DejaVuSans".
std::vector<uint8_t> ReadFontFile(const std::string &name);

enum class Align
{
	Left,
	Centre,
	Right
};

// Words on pictures, in the game's own font. Sizes are those of the em square in texels, positions those of a line's
// foot. Texts are UTF-8.
class Lettering
{
public:
	explicit Lettering(bool bold, float width = 1); // a width below 1 makes narrower letters
	~Lettering();

	float Measure(const std::string &text, float size) const;
	// Spacing is added behind each letter.
	void Write(Picture &picture, float x, float foot, float size, const KRCOLORVALUE &colour, const std::string &text,
	           Align align = Align::Left, float spacing = 0) const;
	// Several lines, none wider than the width. Returns the foot of the line that would follow.
	float WriteLines(Picture &picture, float x, float foot, float width, float size, const KRCOLORVALUE &colour,
	                 const std::string &text, Align align = Align::Left) const;

private:
	struct Font;

	template <typename Visitor>
	float ForLetters(const std::string &text, float size, float spacing, const Visitor &visitor) const;

	std::unique_ptr<Font> m_pFont;
};

// The game's own name, cut in two as by a stencil's bridge
void WriteGameName(Picture &picture, float x, float foot, float size, float spacing);
