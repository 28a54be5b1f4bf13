/*
 * Draws small pictures of the parts of the play screen out of plates, bars and discs, and writes
 * each as a texture. A Preview starts clear, every call paints over what is already there, and
 * Write ends the chain. What lies underneath must therefore be drawn first.
 */
#include "disc/maker/DiscMaker.h"
#include "disc/maker/pictures/Picture.h"
#include "disc/maker/pictures/Shapes.h"
#include "disc/maker/pictures/TextureFile.h"

#include <cmath>

// Small likenesses of what stands on the screen in play. The options show where each of them is.

namespace
{
constexpr KRCOLORVALUE PLATE{0.05f, 0.07f, 0.08f, 0.75f}, QUIET{0.62f, 0.66f, 0.62f, 1};
constexpr KRCOLORVALUE HEALTHY{0.45f, 0.72f, 0.42f, 1};

class Preview
{
public:
	// Clear, but of the light colour, so that soft edges do not darken.
	Preview(int width, int height) : m_Picture(width, height, {LIGHT.r, LIGHT.g, LIGHT.b, 0}) {}

	// A plate, a bar or a word too small to be read
	Preview &Box(float left, float top, float width, float height, const KRCOLORVALUE &colour)
	{
		// The shape is measured from its middle with half sizes: a box at 40, 24 of 130 x 10 has
		// its middle at 105, 29 and reaches 65 and 5 from there.
		const float x = left + width / 2, y = top + height / 2;
		Draw(m_Picture, left, top, left + width, top + height, colour,
		     [&](float px, float py) { return RoundedBox(px - x, py - y, width / 2, height / 2, 3); });
		return *this;
	}
	Preview &Disc(float x, float y, float radius, const KRCOLORVALUE &colour)
	{
		Draw(m_Picture, x - radius, y - radius, x + radius, y + radius, colour,
		     [&](float px, float py) { return std::hypot(px - x, py - y) - radius; });
		return *this;
	}
	void Write(DiscWriter &disc, const char *name) const { WriteTexture(disc, name, m_Picture); }

private:
	Picture m_Picture;
};
} // namespace

void MakeHudPreviews(DiscWriter &disc)
{
	Preview(272, 36)
	    .Box(0, 0, 34, 36, PLATE)
	    .Disc(17, 13, 6, LIGHT)
	    .Box(9, 21, 16, 12, LIGHT)
	    .Box(40, 0, 232, 20, PLATE)
	    .Box(47, 6, 90, 8, LIGHT)
	    .Box(220, 6, 44, 8, QUIET)
	    .Box(40, 24, 130, 10, HEALTHY)
	    .Write(disc, "op_player");

	Preview(228, 36)
	    .Box(0, 0, 228, 20, PLATE)
	    .Box(8, 6, 96, 8, LIGHT)
	    .Box(176, 6, 44, 8, QUIET)
	    .Write(disc, "op_rifleman");

	Preview team(348, 76);
	// Three plates of 112 with gaps of 6 fill the width exactly: 236 + 112 = 348.
	for (float left : {0.0f, 118.0f, 236.0f})
		team.Box(left, 0, 112, 76, PLATE)
		    .Disc(left + 56, 20, 9, QUIET)
		    .Box(left + 42, 31, 28, 14, QUIET)
		    .Box(left + 18, 50, 76, 8, LIGHT)
		    .Box(left + 8, 64, 96, 6, HEALTHY);
	team.Write(disc, "op_team");

	// The second disc leaves a rim 3 texels wide of the first. It takes the plate's colour at full
	// alpha, or the first disc would shine through.
	Preview(88, 88)
	    .Disc(44, 44, 43, QUIET)
	    .Disc(44, 44, 40, {PLATE.r, PLATE.g, PLATE.b, 1})
	    .Box(40, 8, 8, 8, LIGHT)
	    .Disc(44, 44, 5, LIGHT)
	    .Disc(26, 54, 5, HEALTHY)
	    .Disc(60, 60, 5, HEALTHY)
	    .Disc(62, 28, 5, SAND)
	    .Write(disc, "op_radar");

	Preview(288, 46).Box(0, 4, 270, 9, LIGHT).Box(0, 22, 190, 9, LIGHT).Write(disc, "op_hints");
	Preview(160, 36).Box(0, 4, 110, 9, HEALTHY).Box(0, 21, 76, 9, SAND).Write(disc, "op_names");
	Preview(200, 24).Box(20, 6, 160, 10, LIGHT).Write(disc, "op_gun");
}
