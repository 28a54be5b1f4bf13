/*
 * Checks levels from their text to their baked light. Small cases add lines to one tiny map,
 * HOUSE, and look at the first mistake, the holes, the scattered props or the light that comes of
 * it; the maps on the disc are read from their files and probed with rays. The helpers follow the
 * maker's order: facts are numbered, the text is read, faces are built, packed into pages and lit.
 * What looks random comes from Chance with fixed seeds, so a failure can be repeated.
 */
#include "disc/maker/levels/Baker.h"
#include "disc/maker/levels/Building.h"
#include "disc/maker/levels/Facts.h"
#include "disc/maker/levels/Reading.h"

#include "disc/maker/DiscMaker.h"
#include "disc/maker/Fingerprint.h"
#include "disc/maker/pictures/Patterns.h"
#include "disc/maker/shapes/ShapeLibrary.h"
#include "engine/collision/TriangleTree.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <iterator>
#include <map>
#include <tuple>
#include <utility>

using namespace levels;

namespace
{
const ShapeLibrary &GetShapes()
{
	// Read on first use and kept, since nearly every test needs the models and the palette.
	static const std::unique_ptr<ShapeLibrary> shapes = ReadProps(PROJECT_FOLDER);
	return *shapes;
}

Level Read(const std::string &text)
{
	return ReadLevel("test", "test.txt", text, GetShapes());
}

Level ReadMap(const std::string &name)
{
	std::vector<MapText> texts = {{name, ReadBytes(std::string(PROJECT_FOLDER) + "/disc/levels/" + name + ".txt")}};
	// Has to come before Read, as it replaces the names of facts in the text by their numbers.
	NumberFacts(texts); // without its scripts, which set some
	return Read(texts[0].text);
}

constexpr const char *HOUSE = "scene out open\n"
                              "room 0 0 0  20 20 2  sand stone\n"
                              "block 5 5 0  6 6 3  concrete\n"
                              "scene in ambient=0.02,0.02,0.02\n"
                              "room 5.3 5.3 0.1  5.4 5.4 2.6  concrete concrete\n";

TEST(LevelDescription, NamesEachMistakeWithItsLine)
{
	const std::pair<const char *, const char *> cases[] = {
	    {"tower 1 2 3", "no line begins with \"tower\""},
	    {"block 6 6 0  1 1 wood", "a number is missing"},
	    {"block 6 6 0  1 1 1 1 wood", "too many numbers"},
	    {"block 6 6 0  1 -1 1 wood", "a size must be above 0"},
	    {"block 6 6 0  1 1 1 cheese", "\"cheese\" is no surface"},
	    {"block 6 6 0  1 1 1 wood:mauve", "not in the palette"},
	    {"block 6 6 0  1 1 1 wood tall", "\"tall\" has no meaning"},
	    {"block 6 6 0  1 1 1 wood jaw=3", "\"jaw\" cannot be set"},
	    {"block 6 6 0  1 1 1 wood yaw=left", "\"left\" is not a number"},
	    {"house 6 6 0  4 4 4 wood roof=dome", "must be one of"},
	    {"wall 6 6 0  4 1 2 stone gate=3.5", "the gate does not fit"},
	    {"prop piano 6 6 0", "no model \"piano\""},
	    {"scene in", "there is a scene \"in\" already"},
	    {"scene sky", "a scene cannot be named \"sky\""},
	    {"scene ../up", "a scene cannot be named"},
	    {"prop table 6 6 0.1 s=1e30", "larger than 2000"},
	    {"row table 6 6 0.1  8 8 0.1  2.5", "a count must be a whole number"},
	    {"sky 1 -1 1", "a colour cannot be below 0"},
	    {"scene attic", "the scene has no room"},
	    {"room 12 12 0  2 2 2  wood wood", "neither underground nor within"},
	    {"hole out attic  4.5 7 0.1  1 1 2", "no scene \"attic\""},
	    {"hole out in  4.5 7 0.1  0.7 1 2", "does not lead through"}, // it ends within the wall
	    {"hole out in  4.5 10 0.1  1 1 2", "does not lead through"},  // beside the room
	    {"node trigger gate 2 2 0", "\"gate\" is not within the scene \"in\""},
	    {"node trigger gate.1 6 6 1", "only letters, digits"},
	    {"prop table 2 2 0", "\"table\" is not within the scene \"in\""},
	    {"flight 1  1 1 1  2 2 2", "must start at 0"}};
	// The map must be faultless by itself, or the cases would report its mistake instead of their
	// own.
	ASSERT_EQ(Read(HOUSE).mistake, "");
	for (const auto &[line, complaint] : cases)
	{
		const std::string mistake = Read(std::string(HOUSE) + line).mistake;
		EXPECT_TRUE(mistake.starts_with("test.txt:6: ") && mistake.find(complaint) != mistake.npos)
		    << line << " gives: " << mistake;
	}
}

TEST(LevelDescription, EnemiesWhoWouldShootEachOtherAreAMistakeUnlessTheyAreMeantTo)
{
	const auto readBands = [](const char *first, const char *second, const char *word)
	{
		return Read(std::string(HOUSE) + "node spawner one 6 6 1 " + first + "\nnode spawner two 6 6 1 " + second +
		            "\n" + word)
		    .mistake;
	};
	// The first pair is spelled out so that the type of the list is known; the others follow it.
	for (const auto &[first, second] : {std::pair("team=6", "team=23"), {"team=12", "team=29"}, {"team=0", "team=30"}})
		EXPECT_EQ(readBands(first, second, ""), "");
	EXPECT_TRUE(readBands("team=11", "team=12", "").starts_with("test.txt:7: \"two\" would fight"));
	EXPECT_EQ(readBands("team=11", "team=12", "feud"), "");
}

TEST(LevelDescription, AFactHasOneNumberInTheMapAndItsScripts)
{
	constexpr const char
	    *MAP = "fact gunner_down 4 # for good\nfact inside 32\nnode spawner gunner 6 6 1 variable=gunner_down\n"
	           "node trigger gate 6 6 1 enter=game.setv(inside,1);runs(map_go,inside)\n",
	    *SCRIPT = "if(1 == game.getv( inside)) {\n\tgame.vars(gunner_down, 1, inside)\n";
	const struct
	{
		const char *line, *script, *mistake;
	} cases[] = {
	    {"node checkpoint end 6 6 1 variable=gunner_down", SCRIPT, ""},
	    {"", "\ngame.getv(outside)", "map_go:2: the map has no fact \"outside\""},
	    {"fact outside 5", "\ngame.getv(outside)", "map_go:2: nobody sets the fact \"outside\""},
	    {"fact outside 5\nnode checkpoint end 6 6 1 variable=outside", "", "map:6: nobody sets the fact \"outside\""},
	    {"node checkpoint end 6 6 1 variable=40", "", "map:5: there is no game variable 40"},
	    {"fact outside 33", "", "map:5: there is no game variable 33"},
	    {"fact outside 32", "", "map:5: 32 is \"inside\" already"},
	};
	for (const auto &[line, script, mistake] : cases)
	{
		std::vector<MapText> texts = {{"map", std::string(MAP) + line}, {"map_go", script}};
		// The call returns the first mistake and rewrites the texts in place, which the checks
		// below look at.
		EXPECT_EQ(NumberFacts(texts), mistake);
		// Compares pointers, not letters: only the first case uses SCRIPT itself, and only its
		// rewritten texts are checked.
		if (script != SCRIPT)
			continue;
		// Lines that declare facts become empty but keep their line breaks, so later complaints
		// still count lines rightly. A name is replaced where a fact is meant, while the argument
		// "inside" of runs stays a word.
		EXPECT_EQ(texts[0].text, "\n\nnode spawner gunner 6 6 1 variable=4\n"
		                         "node trigger gate 6 6 1 enter=game.setv(32,1);runs(map_go,inside)\n"
		                         "node checkpoint end 6 6 1 variable=4");
		// The first argument of game.vars is a fact and becomes 4; the third has the same name as
		// a fact but is left alone.
		EXPECT_EQ(texts[1].text, "if(1 == game.getv( 32)) {\n\tgame.vars(4, 1, inside)\n");
	}
}

TEST(LevelDescription, AHoleShrinksToItsWallAndKnowsItsSides)
{
	// The door is written from x = 4 to 7 and must shrink to the wall from 5 to 5.3. The window is
	// cut along y, through the wall from 10.7 to 11.
	const Level level = Read(std::string(HOUSE) + "hole in out  4 7 0.1  3 1.2 2.1\nhole out in  7 10 1  1 2 1");
	ASSERT_EQ(level.mistake, "");
	const Hole &door = level.holes[0], &window = level.holes[1];
	EXPECT_LT(Distance(door.box.low, {5, 7, 0.1f}) + Distance(door.box.size, {0.3f, 1.2f, 2.1f}), 0.001f);
	// The sides are sorted along the axis, whatever order the line names them in. West of the door
	// is the yard, scene 0, though "in" is written first; before the window comes the room, scene
	// 1. The door starts at 0.1, the room's floor, and the window does not.
	EXPECT_EQ(std::tuple(door.axis, door.scenes[0], door.scenes[1], door.reachesFloor), std::tuple(0, 0, 1, true));
	EXPECT_EQ(std::tuple(window.axis, window.scenes[0], window.scenes[1], window.reachesFloor),
	          std::tuple(1, 1, 0, false));
}

TEST(LevelDescription, WhatIsScatteredDoesNotGrowThroughAFloor)
{
	std::string text = HOUSE;
	// Put in before the second scene begins, so that the tufts belong to the yard, whose ground
	// runs on beneath the house.
	text.insert(text.find("scene in"), "scatter tuft 3 3 0  10 10 60\n");
	const Level level = Read(text);
	ASSERT_EQ(level.mistake, "");
	// Without enough tufts the loop below would prove nothing.
	EXPECT_GT(level.props.size(), 20u);
	for (const Prop &tuft : level.props)
		EXPECT_FALSE(Box({5.3f, 5.3f, 0}, {5.4f, 5.4f, 1}).Contains(tuft.position));
}

TEST(LevelPolygons, WeldingLeavesNoEdgeWithoutItsTwin)
{
	std::vector<Polygon> pieces = {Upright(0, 0, 10, 6)};
	// The windows reach from y = -1 to 1, right through the wall at y = 0. Each one is cut out of
	// the pieces that the last one left, while the list is emptied and filled anew.
	for (const Box &window : {Box{{1, -1, 1}, {1, 2, 1.5f}}, Box{{4, -1, 2}, {2, 2, 3}}, Box{{7, -1, 0.5f}, {1, 2, 1}}})
		for (const Polygon &piece : std::exchange(pieces, {}))
			std::ranges::copy(Subtract(piece, GetVolume(window)), std::back_inserter(pieces));
	// Pointers are taken once the list has stopped growing, since a vector that grows may move its
	// elements.
	std::vector<Polygon *> all;
	for (Polygon &piece : pieces)
		all.push_back(&piece);
	Weld(all);

	// An edge and its twin cancel out, so only the wall's and the windows' outlines remain.
	std::map<std::array<float, 4>, int> edges;
	float area = 0, outline = 0;
	for (const Polygon &piece : pieces)
	{
		for (const std::array<int, 3> &triangle : Triangulate(piece))
		{
			area += Length(GetAreaNormal({piece[triangle[0]], piece[triangle[1]], piece[triangle[2]]}));
			for (int i = 0; i < 3; ++i)
			{
				const KRVECTOR3 &from = piece[triangle[i]], &to = piece[triangle[(i + 1) % 3]];
				// Neighbours run along a shared edge in opposite directions, so the second one
				// removes the first. If a corner of one piece lay in the middle of another's edge,
				// the edges would differ and all of them would remain.
				if (!edges.erase({to.x, to.z, from.x, from.z}))
					++edges[{from.x, from.z, to.x, to.z}];
			}
		}
	}
	for (const auto &[edge, count] : edges)
		outline += count * std::hypot(edge[2] - edge[0], edge[3] - edge[1]);
	// The wall of 10 by 6 less its windows of 1 by 1.5, 2 by 3 and 1 by 1.
	EXPECT_NEAR(area, 60 - 1.5f - 6 - 1, 0.001f);
	// The wall's outline of 32 and those of the windows, 5, 10 and 4. An edge left without a twin
	// would make the sum longer.
	EXPECT_NEAR(outline, 32 + 5 + 10 + 4, 0.001f);
}

// The shell of one scene, with a lid on each portal that leads out of it
TriangleTree BuildShell(const Level &level, const std::deque<Face> &faces, int scene)
{
	std::vector<CollisionTriangle> triangles;
	const auto add = [&](const Polygon &corners)
	{
		for (const auto &[a, b, c] : Triangulate(corners))
			triangles.push_back({corners[a], corners[b], corners[c]});
	};
	// Trim is left out, since a ray that meets it says nothing about the shell. Faces that are not
	// drawn count if they have a surface.
	for (const Face &face : faces)
		if (face.scene == scene && (face.role == Face::Role::Shell || face.wear == Face::Wear::Rock ||
		                            (!face.IsDrawn() && face.pieces[0].surface)))
			for (const Face::Piece &piece : face.pieces)
				add(piece.corners);
	for (const Hole &hole : level.holes)
		for (int side : {0, 1})
			if (hole.scenes[side] == scene && hole.scenes[1 - side] != scene)
				add(Reversed(GetPortal(hole, side)));
	return TriangleTree(triangles);
}

class LevelMap : public testing::TestWithParam<const char *>
{
};

TEST_P(LevelMap, IsClosedAndShowsNoFaceFromBehind)
{
	// Uneven in its three parts, so that the second ray does not slip along the same edge when it
	// runs straight or diagonally.
	constexpr KRVECTOR3 HAIRS_BREADTH = {0.0005f, 0.0007f, 0.0003f};
	const Level level = ReadMap(GetParam());
	ASSERT_EQ(level.mistake, "");
	const std::deque<Face> faces = BuildFaces(level, GetShapes());
	for (const Room &room : level.rooms)
	{
		const TriangleTree shell = BuildShell(level, faces, room.scene);
		const bool open = level.scenes[room.scene].open;
		int faults = 0;
		// An open scene is larger and gets more rays. Five faults are enough to find the trouble
		// without flooding the report.
		for (int i = 0; i < (open ? 30000 : 4000) && faults < 5; ++i)
		{
			// Each quantity has its own seed, three for the direction and three for the eye, so
			// that they do not depend on each other.
			const auto roll = [&](uint32_t seed) { return Chance(i, room.scene, seed); };
			const KRVECTOR3 size = room.box.size, way = Normalized({roll(1) - 0.5f, roll(2) - 0.5f, roll(3) - 0.5f});
			const KRVECTOR3 eye = room.box.low + KRVECTOR3{roll(4) * size.x, roll(5) * size.y, roll(6) * size.z};
			const auto holdsEye = [&](const Solid &solid)
			{ return solid.scene == room.scene && solid.box.Contains(eye, 0.06f); };
			// An eye inside something solid, or within 6 cm of it or of the room's border, would
			// see backs for good reason and is skipped.
			if (std::ranges::any_of(level.solids, holdsEye) || !room.box.Contains(eye, -0.06f))
				continue;
			const auto isWhole = [&](KRVECTOR3 from)
			{
				const auto hit = shell.CastRay(from, way * 1000);
				// A hit must show its front. Missing everything is right only outdoors and for a
				// ray that is level or rises, for it ends in the sky.
				return hit ? hit->front : open && way.z > -0.01f;
			};
			// Between two faces that share an edge a ray may slip through, where no picture shows anything.
			if (isWhole(eye) || isWhole(eye + HAIRS_BREADTH))
				continue;
			++faults;
			// Cast again for the message alone: the fraction counts along the ray's 1000 metres
			// and gives the place of the back.
			const auto hit = shell.CastRay(eye, way * 1000);
			const KRVECTOR3 at = eye + way * (hit ? 1000 * hit->fraction : 0);
			ADD_FAILURE() << (hit ? "a back at " : "a leak from ") << at.x << " " << at.y << " " << at.z;
		}
	}
}

INSTANTIATE_TEST_SUITE_P(, LevelMap, testing::Values("yard", "range", "village", "mill", "pass"));

// The brightness of the light map on the face that looks up at a point
class BakedLevel
{
public:
	// Every step needs the results of those before it. Members are initialised in the order of
	// their declaration below, so that order must stay as it is.
	explicit BakedLevel(const std::string &text)
	    : m_Level(Read(text)), m_Faces(BuildFaces(m_Level, GetShapes())),
	      m_Pages(PackAtlas(m_Level, m_Faces, Quality::Draft)),
	      m_Texels(BakeLight(m_Level, m_Faces, m_Pages, Quality::Draft))
	{
	}

	int GetRed(KRVECTOR3 point) const
	{
		for (const Face &face : m_Faces)
		{
			const KRVECTOR2 place = face.ToPlane(point);
			// Looks for a face that points upwards, passes within a centimetre of the point and
			// has it inside its rectangle; the first such face answers.
			if (face.normal.z < 0.99f || Distance(face.ToWorld(place), point) > 0.01f || place.x < 0 || place.y < 0 ||
			    place.x > face.size.x || place.y > face.size.y)
				continue;
			// The texels of all pages lie in one string, page after page, with three bytes each.
			// So the pages before this one are skipped whole.
			size_t texel = 0;
			for (const Page &earlier : std::span(m_Pages).first(face.patch.page))
				texel += earlier.width * earlier.height;
			const Page &page = m_Pages[face.patch.page];
			const KRVECTOR2 at = GetLightMapPlace(face, page, point);
			texel += static_cast<int>(at.y * page.height) * page.width + static_cast<int>(at.x * page.width);
			// A char may be signed, and without the cast a brightness of 200 would come out as
			// -56.
			return static_cast<uint8_t>(m_Texels[3 * texel]);
		}
		return -1;
	}

private:
	Level m_Level;
	std::deque<Face> m_Faces;
	std::vector<Page> m_Pages;
	std::string m_Texels;
};

TEST(LevelLight, IsBakedAnewForWhatChangesItAndNotForANode)
{
	const auto describe = [](std::string_view before, std::string_view after)
	{
		std::string text = HOUSE;
		// Replaces the first occurrence only, so "concrete" changes the block and not the room. A
		// text that does not occur makes replace throw; the empty one is found at the start and
		// changes nothing.
		const Level level = Read(text.replace(text.find(before), before.size(), after));
		EXPECT_EQ(level.mistake, "") << after;
		Fingerprint light;
		DescribeLight(level, BuildFaces(level, GetShapes()), Quality::Final, light);
		return light.GetText();
	};
	const std::string usual = describe("", "");
	// A node has no part in the light, so adding one must not cause a new bake.
	EXPECT_EQ(describe("scene in", "node trigger gate 2 2 0\nscene in"), usual);
	EXPECT_NE(describe("sand", "sand:rose"), usual); // the ground's faces are white, and painted while baking
	EXPECT_NE(describe("concrete", "concrete:rose"), usual);
	EXPECT_NE(describe("0.02,", "0.2,"), usual);
}

TEST(LevelLight, ShadeFallsWhereItMust)
{
	// The sun stands in the west, so high that a shadow is as long as its caster is tall.
	const BakedLevel baked(std::string("sun 90 45  1 1 1\nsky 0.1 0.1 0.1\n") + HOUSE +
	                       "hole out in  4.5 6 1  1 1.2 1.2\n"
	                       "block 8.5 8 0.1  0.2 2.7 2.6  concrete\n"
	                       "light point lamp 9.8 9.8 2  1 1 1  range=200\n");
	// Two limits with a gap between them, so that neither a lit nor a shaded place passes by a
	// narrow margin.
	constexpr int LIT = 170, SHADE = 120;
	EXPECT_GT(baked.GetRed({3.5f, 8, 0}), LIT);
	// The house ends at x = 11 and is 3 high, so its shadow covers the ground from 11 to 14.
	EXPECT_LT(baked.GetRed({13.5f, 8, 0}), SHADE); // the house's shadow ends at 14
	EXPECT_GT(baked.GetRed({14.5f, 8, 0}), LIT);
	// Further east than the house but beside its shadow, for the house ends at y = 11.
	EXPECT_GT(baked.GetRed({13, 13, 0}), LIT);
	// The window spans 1 to 2.2 in height, which is 0.9 to 2.1 above the floor. Through a wall 0.3
	// thick, the sun reaches the floor from x = 5.3 + 0.9 = 6.2 to 5 + 2.1 = 7.1, and this point
	// lies between.
	EXPECT_GT(baked.GetRed({6.7f, 6.6f, 0.1f}), LIT); // through the window
	// As far from the wall as the last point, but beside the window's strip and cut off from the
	// lamp by the block.
	EXPECT_LT(baked.GetRed({6.7f, 9.5f, 0.1f}), SHADE);
	// The block fills the room's height at x = 8.5 to 8.7 and reaches its north wall, so the lamp
	// at 9.8 lights the first point directly and not the second.
	EXPECT_GT(baked.GetRed({9.4f, 9.8f, 0.1f}), baked.GetRed({8, 9.8f, 0.1f}) + 50); // the lamp, and behind the block
}
} // namespace
