#include "disc/maker/shapes/ShapeLibrary.h"

#include "engine/foundation/KRMath.h"

#include <gtest/gtest.h>

#include <set>

namespace
{
constexpr const char *COLOURS = "colour red=ff0000 green=00ff00 blue=0000ff\n";

// Right only for a shape that is closed and whose faces all look outwards; the point of view makes holes show.
float GetVolume(const Shape &shape)
{
	constexpr KRVECTOR3 VIEW = {7, -11, 13};
	float volume = 0;
	// Each triangle forms a tetrahedron with the point of view, and those on the far side and near
	// side cancel except for the solid. Seen from the origin, a hole in a plane through it would
	// add 0 and go unnoticed.
	for (const ShapeFace &face : shape.faces)
		for (size_t i = 2; i < face.corners.size(); ++i)
			volume += Dot(face.corners[0].position - VIEW,
			              Cross(face.corners[i - 1].position - VIEW, face.corners[i].position - VIEW));
	return volume / 6;
}
} // namespace

TEST(ShapeLibrary, SolidsAreClosedAndFaceOutwards)
{
	// Volumes worked out by hand: the cone has a base of 6 * 6 and a height of 2, so 36 * 2 / 3 =
	// 24; the tube is (16 - 4) * 3 = 36; the path is 2 * 2 wide and 5 long, so 20.
	const std::pair<const char *, float> SOLIDS[] = {
	    {"box red 5 0 0 2 3 4 r=30,20,10", 24},
	    {"box red 0 0 0 4 4 4 c=1", 64 - 12 - 8 * 5 / 6.0f},
	    {"box red 5 0 0 2 3 4 both row=3,0,9,0", 6 * 24},
	    {"loft 4 z red | 0 0 0 1 2 | 0 0 3 1 2", 24},
	    {"loft 4 y red smooth | 0 0 0 1 2\n | 0 3 0 1 2", 24},
	    {"loft 4 x red | 0 0 0 3 | -2 0 0 0", 24},
	    {"loft 4 y red open | 0 0 0 1 | 0 0 0 2 | 0 3 0 2 | 0 3 0 1 | 0 0 0 1", 36},
	    {"loft 4 path red | 0 0 0 1 | 3 0 4 1", 20},
	    {"slab red 1 2 | 0 0 0 3 1 3 1 1 3 1 3 0", 10},
	    {"slab red 0 4 c=1 | 0 0 4 0 4 4 0 4", 32 + 2 * 28 / 3.0f},
	    {"use cube s=2 r=10,20,30 at=4,0,0 both", 16},
	};
	for (const auto &[text, volume] : SOLIDS)
	{
		ShapeLibrary library;
		library.Read("shapes.txt", std::string(COLOURS) + "model it\n" + text + "\nmodel cube\nbox red 0 0 0 1 1 1");
		const Shape shape = library.Build("it");
		EXPECT_EQ(library.GetMistake(), "");
		EXPECT_NEAR(GetVolume(shape), volume, 0.01f) << text;
		// The volume says nothing about the corners' normals, which mirroring and smoothing change
		// separately.
		for (const ShapeFace &face : shape.faces)
			for (const ShapeCorner &corner : face.corners)
				EXPECT_GT(Dot(corner.normal, face.GetNormal()), 0) << text;
	}
}

TEST(ShapeLibrary, ColoursAreReplacedFromTheInsideOutAndMirroredPartsFollowLeftBones)
{
	ShapeLibrary library;
	// The sleeve lies between x = 8 and 10, so no corner of either copy is near 0. The use turns
	// cloth into red or green face by face, and the caller then turns green into blue, so no green
	// is left.
	library.Read("shapes.txt", std::string(COLOURS) + "model sleeve\nloft 8 z cloth both @arm | 9 0 0 1 | 9 0 5 1\n"
	                                                  "model coat\nuse sleeve cloth=red/green");
	std::set<std::string> colours;
	for (const ShapeFace &face : library.Build("coat", {{"green", "blue"}}).faces)
	{
		colours.insert(library.GetPalette().at(face.colour).name);
		EXPECT_EQ(face.corners[0].bones, "arm");
		EXPECT_EQ(face.corners[0].left, face.corners[0].position.x < 0);
	}
	EXPECT_EQ(colours, (std::set<std::string>{"red", "blue"}));
}

TEST(ShapeLibrary, AMistakeIsNamedWithFileAndLine)
{
	const std::pair<const char *, const char *> MISTAKES[] = {
	    {"ball red 0 0 0", "shapes.txt:3: \"ball\" is no statement"},
	    {"box red 0 0 0 1 1", "shapes.txt:3: too few numbers: 6 wanted"},
	    {"box red 0 0 0 1 1 1 d=2", "shapes.txt:3: \"d\" cannot be set here"},
	    {"box red 0 0 0 1 1 1 r=0,x", "shapes.txt:3: \"x\" is not a number"},
	    {"box red boht 0 0 0 1 1 1", "shapes.txt:3: \"boht\" has no meaning here"},
	    {"loft 4 z red | 0 0 0 1\n# above\n| 0 0 1 1 pink | 0 0 2 1", "shapes.txt:5: there is no colour \"pink\""},
	    {"loft 4 w red | 0 0 0 1 | 0 0 1 1", "shapes.txt:3: a loft runs along x, y, z or a path"},
	    {"card red | 0 0 0 | 1 0 0", "shapes.txt:3: a card has three corners or more, and not in one line"},
	    {"use other", "shapes.txt:3: there is no model \"other\""},
	    {"use it both row=9,0,0,1", "shapes.txt:3: \"it\" is made of itself"},
	    {"model it", "shapes.txt:3: there is a model \"it\" already"},
	    {"colour pink=f0f", "shapes.txt:3: \"f0f\" is not a colour of six hexadecimal digits"},
	};
	for (const auto &[text, mistake] : MISTAKES)
	{
		ShapeLibrary library;
		library.Read("shapes.txt", std::string(COLOURS) + "model it\n" + text);
		// Some mistakes show on reading and others only on building, so both steps run for each
		// text.
		library.Build("it");
		EXPECT_EQ(library.GetMistake(), mistake);
	}
}
