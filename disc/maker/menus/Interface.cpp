/*
 * Paints the parts of all widgets into the cells of one texture and writes, for each kind of
 * widget, a short text that says which cells it uses. The number of a part is also its cell,
 * counted row by row, and both the painting and the texts work from it. Shapes are distances,
 * negative inside, which Fill and Outlined turn into colours with soft edges.
 */
#include "disc/maker/DiscMaker.h"
#include "disc/maker/pictures/Picture.h"
#include "disc/maker/pictures/Shapes.h"
#include "disc/maker/pictures/TextureFile.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <string>

// What widgets are made of: quiet slate, thin rims, and one sand-coloured accent that always means "here you are".
// All of it lies on one texture, two texels to a pixel of a 1024 x 768 screen.

namespace
{
// 64 less 4 on both sides leaves 56 texels for the part itself.
constexpr int GRID = 64, GAP = 4, CELL = GRID - 2 * GAP; // the gap keeps a cell's neighbours out of it
constexpr int COLUMNS = 8, ROWS = 4;
constexpr int BORDER = 24; // texels of a cell's edge that a frame keeps as they are

constexpr KRCOLORVALUE SLATE{0.12f, 0.15f, 0.16f, 0.82f};
constexpr KRCOLORVALUE SLATE_LIGHT{0.24f, 0.29f, 0.29f, 0.92f};
constexpr KRCOLORVALUE PANEL{0.085f, 0.11f, 0.12f, 1};
constexpr KRCOLORVALUE RIM{0.45f, 0.51f, 0.48f, 0.75f};
constexpr KRCOLORVALUE FAINT{0.32f, 0.37f, 0.36f, 0.45f};
constexpr KRCOLORVALUE MARK{0.86f, 0.89f, 0.84f, 1};
constexpr KRCOLORVALUE SAND_DARK{0.46f, 0.38f, 0.23f, 0.95f};

// Positions are texels from the cell's middle.

float Frame(float x, float y, float radius = 10)
{
	// Reaches 27 of the cell's 28 texels from the middle, which leaves one for the edge to fade
	// out.
	return RoundedBox(x, y, CELL / 2.0f - 1, CELL / 2.0f - 1, radius);
}

// Points to the right
KRCOLORVALUE Arrow(float x, float y)
{
	// Two strokes meet at the tip, 6 right of the middle. The smaller of two distances joins both
	// shapes into one.
	return Fill(MARK, std::min(Line(x, y, -5, -11, 6, 0, 5), Line(x, y, -5, 11, 6, 0, 5)));
}

KRCOLORVALUE CheckMark(float x, float y)
{
	return Fill({0.12f, 0.13f, 0.11f, 1}, std::min(Line(x, y, -10, 1, -3, 8, 5), Line(x, y, -3, 8, 10, -8, 5)));
}

KRCOLORVALUE Track(const KRCOLORVALUE &colour, float x, float y)
{
	// A bar of 40 x 8 texels, with 8 left free at either end of the cell.
	return Fill(colour, RoundedBox(x, y, CELL / 2.0f - 8, 4, 4));
}

// The order is the layout of the texture. A part inserted in the middle moves all later ones, in
// the picture and in the texts alike. There is room for 32; beyond that ROWS has to grow.
enum Part
{
	FRAME,
	FRAME_SELECTED,
	FRAME_PRESSED,
	FRAME_DISABLED,
	BOX,
	ROW,
	ROW_SELECTED,
	TRACK,
	TRACK_FILLED,
	TRACK_SELECTED,
	THUMB,
	THUMB_SELECTED,
	CHECK_OFF,
	CHECK_ON,
	RADIO_OFF,
	RADIO_ON,
	ARROW_LEFT,
	ARROW_RIGHT,
	ARROW_UP,
	ARROW_DOWN,
	BAR,
	BAR_THUMB
};

// Takes texels from the cell's middle, with y growing downwards, and gives a clear colour outside
// the shape.
KRCOLORVALUE PaintPart(int part, float x, float y)
{
	const float box = RoundedBox(x, y, 21, 21, 6), disc = std::hypot(x, y);
	switch (part)
	{
	case FRAME:
		return Outlined(SLATE, RIM, 2, Frame(x, y));
	case FRAME_SELECTED:
		return Outlined(SLATE_LIGHT, SAND, 4, Frame(x, y));
	case FRAME_PRESSED:
		return Outlined(SAND_DARK, SAND, 4, Frame(x, y));
	case FRAME_DISABLED:
		return Outlined({SLATE.r, SLATE.g, SLATE.b, 0.62f}, FAINT, 2, Frame(x, y));
	case BOX:
		return Outlined(PANEL, RIM, 2, Frame(x, y, 14));
	case ROW:
		return Fill(SLATE_LIGHT, Frame(x, y, 6));
	case ROW_SELECTED:
		return Outlined(SLATE_LIGHT, SAND, 3, Frame(x, y, 6));
	case TRACK:
		return Track({0.40f, 0.45f, 0.43f, 0.8f}, x, y);
	case TRACK_FILLED:
		return Track(MARK, x, y);
	case TRACK_SELECTED:
		return Track(SAND, x, y);
	case THUMB:
		return Outlined(MARK, {0.12f, 0.15f, 0.16f, 1}, 3, disc - 20);
	case THUMB_SELECTED:
		return Outlined(MARK, SAND, 7, disc - 22);
	case CHECK_OFF:
		return Outlined(PANEL, RIM, 3, box);
	case CHECK_ON:
		// The sign is laid over the filled box, so the order of the two matters.
		return Over(Fill(SAND, box), CheckMark(x, y));
	case RADIO_OFF:
		return Outlined(PANEL, RIM, 3, disc - 21);
	case RADIO_ON:
		return Over(Outlined(PANEL, SAND, 4, disc - 21), Fill(SAND, disc - 10));
	// The other arrows are the right one with its axes swapped or mirrored. For the arrow up, the
	// texel at 0, -6 is looked up at 6, 0, which is the tip.
	case ARROW_LEFT:
		return Arrow(-x, y);
	case ARROW_RIGHT:
		return Arrow(x, y);
	case ARROW_UP:
		return Arrow(-y, x);
	case ARROW_DOWN:
		return Arrow(y, x);
	case BAR:
		return Fill(SLATE, RoundedBox(x, y, 12, CELL / 2.0f - 1, 12));
	case BAR_THUMB:
		return Fill(RIM, RoundedBox(x, y, 9, CELL / 2.0f - 4, 9));
	}
	return {}; // cells that are left over
}

// The first line names the texture and its size, 512 by 256. Each part follows with left, top,
// width and height, without its gap: ARROW_LEFT is number 16, the first cell of the third row, and
// gives "4 132 56 56".
std::string DescribeSheet(bool stretched, std::initializer_list<Part> parts)
{
	std::string text = "interface " + std::to_string(COLUMNS * GRID) + " " + std::to_string(ROWS * GRID) + "\n";
	// The border is given in texels and in pixels of the screen, 24 and 12, as two texels make one
	// pixel. Parts that are not stretched have no such line.
	if (stretched)
		text += "border " + std::to_string(BORDER) + " " + std::to_string(BORDER / 2) + "\n";
	for (const Part part : parts)
		text += std::to_string(part % COLUMNS * GRID + GAP) + " " + std::to_string(part / COLUMNS * GRID + GAP) + " " +
		        std::to_string(CELL) + " " + std::to_string(CELL) + "\n";
	return text;
}
} // namespace

void MakeInterface(DiscWriter &disc)
{
	const Picture picture = Picture::Paint(COLUMNS * GRID, ROWS * GRID,
	                                       [](float u, float v)
	                                       {
		                                       // Whole numbers pick the cell, and the rest becomes
		                                       // a place from -32 to 32 around its middle. Beyond
		                                       // 28 lies the gap, which the shapes leave clear.
		                                       const int column = static_cast<int>(u * COLUMNS),
		                                                 row = static_cast<int>(v * ROWS);
		                                       const float x = (u * COLUMNS - static_cast<float>(column) - 0.5f) * GRID;
		                                       const float y = (v * ROWS - static_cast<float>(row) - 0.5f) * GRID;
		                                       return PaintPart(row * COLUMNS + column, x, y);
	                                       });
	WriteTexture(disc, "interface", picture);

	// The parts of a sheet are written in the order given here, so changing it changes which
	// picture comes first.
	const struct
	{
		const char *name;
		bool stretched;
		std::initializer_list<Part> parts;
	} sheets[] = {
	    {"menubutton", true, {FRAME, FRAME_SELECTED, FRAME_PRESSED, FRAME_DISABLED}},
	    {"menubuttondark", true, {FRAME, FRAME_SELECTED, FRAME_PRESSED, FRAME_DISABLED}},
	    {"cycle", true, {FRAME, FRAME_SELECTED, ARROW_LEFT, ARROW_RIGHT}},
	    {"edit", true, {FRAME, FRAME_SELECTED}},
	    {"panel", true, {BOX}},
	    {"list", true, {ROW, ROW_SELECTED}},
	    {"slider", true, {TRACK, TRACK_FILLED, TRACK_SELECTED}},
	    {"sliderthumb", false, {THUMB, THUMB_SELECTED}},
	    {"checkbox", false, {CHECK_OFF, CHECK_ON}},
	    {"radiobutton", false, {RADIO_OFF, RADIO_ON}},
	    {"guigray", true, {BAR}},
	    {"tt_scroll_up", false, {ARROW_UP}},
	    {"tt_scroll_down", false, {ARROW_DOWN}},
	    {"tt_scroll_thumb", true, {BAR_THUMB}},
	};
	for (const auto &sheet : sheets)
		disc.Write("ima", sheet.name, DescribeSheet(sheet.stretched, sheet.parts));
}
