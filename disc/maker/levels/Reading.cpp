/*
 * Reads the text that describes a level into a Level, one statement after another. ReadLevel looks
 * up the first word in LINES and hands a Line to the reader found there, which takes the values it
 * knows and fills the level. Blame does not end a reader, so most go on after a mistake, and
 * ReadLevel gives up once the line is done. After the last line FitTogether, FitWays and
 * CheckBlocs go over the level as a whole. The ShapeLibrary that ReadProps makes must be there
 * before, since models and colours are looked up in it.
 */
#include "disc/maker/levels/Reading.h"

#include "disc/maker/DiscMaker.h"
#include "disc/maker/levels/Line.h"
#include "disc/maker/levels/Props.h"
#include "disc/maker/levels/Surfaces.h"
#include "disc/maker/levels/ways/Reading.h"
#include "disc/maker/pictures/Patterns.h"
#include "disc/maker/shapes/ShapeLibrary.h"
#include "engine/foundation/KRMath.h"
#include "game/ai/squads/Team.h"

#include <algorithm>
#include <cstdlib>

namespace levels
{
namespace
{
// The place of a letter is also its index in SIDES, so the two orders must agree.
constexpr const char *COMPASS = "s e n w"; // in the order of Side

// Weather

void ReadSun(Line &line)
{
	const float yaw = line.Number(), height = Radians(line.Number());
	// The height is an angle: at 30 degrees the direction goes 0.87 along the facing and 0.5 up,
	// which leaves its length as it was.
	line.level.weather.toSun = GetFacing(yaw) * std::cos(height) + WORLD_UP * std::sin(height);
	line.level.weather.sunLight = line.Light();
}

void ReadSky(Line &line)
{
	Weather &weather = line.level.weather;
	// Colours and cover that the line leaves out keep what the weather had, whereas "turn" falls
	// back to 0 and "stars" to none.
	weather.skyLight = line.Light();
	weather.horizon = line.Colour("horizon").value_or(weather.horizon);
	weather.middle = line.Colour("middle").value_or(weather.middle);
	weather.zenith = line.Colour("zenith").value_or(weather.zenith);
	weather.cloud = line.Colour("cloud").value_or(weather.cloud);
	weather.cover = line.Number("cover", weather.cover);
	weather.turn = line.Number("turn", 0);
	weather.stars = line.Flag("stars");
}

void ReadFog(Line &line)
{
	Weather &weather = line.level.weather;
	weather.fog = line.Light();
	weather.fogStart = line.Number();
	weather.fogEnd = line.Number();
	// An equal end is refused as well, for the fog would have no distance over which to thicken.
	if (weather.fogEnd <= weather.fogStart)
		line.Blame("the fog must end behind its start");
}

void ReadHills(Line &line)
{
	Hills &hills = line.level.hills;
	hills.height = line.Number();
	hills.colour = line.Colour("colour").value_or(hills.colour);
	hills.verge = line.Colour("verge").value_or(hills.verge);
}

void ReadGorge(Line &line)
{
	Hills::Gorge &gorge = line.level.hills.gorge;
	gorge.depth = line.Length();
	gorge.width = line.Length();
	gorge.mist = line.Light();
}

// The shell

void ReadScene(Line &line)
{
	Scene scene;
	scene.line = line.GetNumber();
	scene.open = line.Flag("open");
	scene.name = line.Name("a name");
	scene.ambient = line.Colour("ambient").value_or(scene.ambient);
	// The scene is added after the checks, or it would find its own name and count as a second
	// open one.
	if (std::ranges::count(line.level.scenes, scene.name, &Scene::name))
		line.Blame("there is a scene " + Quoted(scene.name) + " already");
	if (!IsAddress(scene.name) || (scene.name == "sky" && !line.level.scenes.empty())) // the sky is a scene too
		line.Blame("a scene cannot be named " + Quoted(scene.name));
	if (scene.open && std::ranges::any_of(line.level.scenes, &Scene::open))
		line.Blame("only one scene can be open");
	line.level.scenes.push_back(scene);
}

void ReadRoom(Line &line)
{
	// The scene begun last decides whether the room is open. FindOpenRoom is asked before the room
	// is added, so that it sees earlier rooms alone.
	const bool open = !line.level.scenes.empty() && line.level.scenes.back().open;
	if (open && line.level.FindOpenRoom())
		line.Blame("an open scene has only one room");
	Room &room = line.Add(line.level.rooms);
	// Values in braces are evaluated from left to right, so the point is taken from the line
	// before the size. Arguments of a function in round brackets would have no such order.
	room.box = {line.Point(), line.Size()};
	room.beams = line.Flag("beams");
	room.dado = line.Colour("dado");
	room.floor = line.TakeFinish();
	room.walls = line.TakeFinish();
	// A third finish is for the ceiling; without it the finish of the walls goes on overhead. An
	// open room does not ask for one.
	if (!open)
		room.ceiling = line.HasName() ? line.TakeFinish() : room.walls;
	if (!room.floor.surface || (!open && !(room.walls.surface && room.ceiling.surface)))
		line.Blame("only the walls of an open room can be \"none\"");
}

Solid &ReadSolid(Line &line, Solid::Kind kind)
{
	// Here stands what the kinds of solid share. The caller gets the solid in the level itself and
	// writes the rest into it.
	Solid &solid = line.Add(line.level.solids);
	solid.kind = kind;
	solid.box = line.TurnedBox();
	solid.finish = line.TakeFinish();
	if (!solid.finish.surface && kind != Solid::Kind::Block)
		line.Blame("only a block can be \"none\"");
	return solid;
}

void ReadBlock(Line &line)
{
	ReadSolid(line, Solid::Kind::Block);
}

void ReadWall(Line &line)
{
	constexpr float BESIDE_GATE = 1,
	                ABOVE_RADIUS = 1.6f; // metres that the wall is longer, and higher than the arch is round
	Solid &wall = ReadSolid(line, Solid::Kind::Wall);
	wall.gate = line.Number("gate", 0);
	const KRVECTOR3 &size = wall.box.size;
	// A gate 3 metres wide needs a wall 4 long and 3.1 high, which is 1.5 for half its width and
	// 1.6 more. The longer of x and y counts as the length, and a gate of 0 is none.
	if (wall.gate < 0 || (wall.gate > 0 && (wall.gate + BESIDE_GATE > std::max(size.x, size.y) ||
	                                        wall.gate / 2 + ABOVE_RADIUS > size.z)))
		line.Blame("the gate does not fit into the wall");
}

void ReadCliff(Line &line)
{
	RockStyle rock;
	rock.flat = line.Flag("flat");
	rock.top = line.Number("top", rock.top);
	rock.snow = line.Number("snow", 0);
	rock.firs = static_cast<int>(line.Number("firs", 0));
	if (rock.top < 0 || rock.top > 1)
		line.Blame("\"top\" is a share, from 0 to 1");
	ReadSolid(line, Solid::Kind::Cliff).rock = rock;
}

template <Solid::Kind KIND>
void ReadRamp(Line &line)
{
	// The right side of an assignment is evaluated first, so "rises" is taken before the box and
	// the finish. Left out, it means north.
	ReadSolid(line, KIND).rises = SIDES[line.Choice("rises", COMPASS, static_cast<int>(Side::North))];
}

void ReadHouse(Line &line)
{
	constexpr KRVECTOR3 SMALLEST_HOUSE = {1.5f, 1.5f, 2.7f}, SMALLEST_TOWER = {3.2f, 3.2f, 10};
	HouseStyle style;
	style.quoins = line.Flag("quoins");
	style.balcony = line.Flag("balcony");
	style.lit = line.Flag("lit");
	style.arches = line.Flag("arches");
	// The index of the word is cast to the enum, so the words must stand in the order of
	// HouseStyle::Roof.
	style.roof = static_cast<HouseStyle::Roof>(line.Choice("roof", "gable across hip flat tower", 0));
	style.paint = line.Colour("paint").value_or(NeedColour(line.shapes, "teal"));
	style.dado = line.Colour("dado");
	// Without "faces" a house has all four. A letter given twice, as in "ssn", is refused like an
	// unknown one, and the solid is then not read at all.
	for (char letter : line.Text("faces").value_or("senw"))
	{
		const size_t side = std::string_view("senw").find(letter);
		if (side == std::string_view::npos || std::ranges::count(style.faces, SIDES[side]))
			return line.Blame(std::string("\"faces\" takes each of these letters once at most: ") + COMPASS);
		style.faces.push_back(SIDES[side]);
	}
	Solid &house = ReadSolid(line, Solid::Kind::House);
	house.style = style;
	// Max takes the greater value for each axis, so the size changes as soon as one of them falls
	// short: 4 by 4 by 2.5 would grow to a height of 2.7, and is blamed.
	const KRVECTOR3 least = style.roof == HouseStyle::Roof::Tower ? SMALLEST_TOWER : SMALLEST_HOUSE;
	if (Max(house.box.size, least) != house.box.size)
		line.Blame("it is too small for its windows and doors");
}

void ReadHole(Line &line)
{
	Hole &hole = line.Add(line.level.holes);
	hole.scenes[0] = line.TakeScene();
	hole.scenes[1] = line.TakeScene();
	hole.box = {line.Point(), line.Size()};
	hole.lining = line.HasName() ? line.TakeFinish() : NeedFinish(line.shapes, "plain");
}

// The ground

void ReadFloor(Line &line)
{
	Floor &floor = line.Add(line.level.floors);
	floor.box = {line.Point(), line.Size(2), line.Number("yaw", 0)};
	floor.drift = line.Flag("drift");
	floor.finish = line.TakeFinish();
	if (!floor.finish.surface)
		line.Blame("a floor cannot be \"none\"");
}

void ReadStain(Line &line)
{
	Stain &stain = line.Add(line.level.stains);
	stain.ruts = line.Flag("ruts");
	stain.colour = line.TakeColour();
	stain.width = line.Length();
	// One point is asked for in any case, and more follow as long as numbers do: 2 4 6 4 is a path
	// from (2, 4) to (6, 4).
	do
		stain.path.push_back({line.Number(), line.Number(), 0});
	while (line.HasNumber());
}

void ReadHamlet(Line &line)
{
	Hamlet &hamlet = line.Add(line.level.hamlets);
	hamlet.box = {{line.Number(), line.Number(), 0}, line.Size(2)};
	hamlet.count = line.Count();
}

// What stands about

// What "prop", "row" and "scatter" share
Prop ReadModel(Line &line, bool &soft)
{
	// The prop goes into a list of its own, since a row or a scatter makes many out of it and the
	// pattern must not enter the level. It is returned as a copy, for the list ends with this
	// function.
	std::vector<Prop> one;
	Prop &prop = line.Add(one);
	soft = line.Flag("soft");
	prop.model = line.Name("a model");
	prop.position = line.Point();
	prop.yaw = line.Number("yaw", 0);
	prop.scale = line.Number("s", 1);
	prop.colours = line.TakeSettings();
	if (!line.shapes.HasModel(prop.model))
		line.Blame("there is no model " + Quoted(prop.model));
	if (prop.scale <= 0)
		line.Blame("a size must be above 0");
	// "teal=rose" puts rose in the place of teal, and both must be known colours.
	for (const Setting &colour : prop.colours)
		if (!FindColour(line.shapes, colour.key) || !FindColour(line.shapes, colour.value))
			line.Blame(Quoted(colour.key + "=" + colour.value) + " does not replace one colour by another");
	return prop;
}

void Place(Line &line, Prop prop, bool soft)
{
	// Measuring builds the model, so it is left out once something has been blamed, such as a
	// model that does not exist. A soft prop gets no obstacle, by which GetPropFaces later makes
	// its faces trim instead of solid.
	if (!soft && line.level.mistake.empty())
		prop.obstacle = MeasureObstacle(line.shapes, prop);
	line.level.props.push_back(std::move(prop));
}

void ReadProp(Line &line)
{
	bool soft = false;
	Prop prop = ReadModel(line, soft);
	Place(line, std::move(prop), soft);
}

void ReadRow(Line &line)
{
	bool soft = false;
	const Prop first = ReadModel(line, soft);
	const KRVECTOR3 last = line.Point();
	const int count = line.Count();
	for (int i = 0; i < count; ++i)
	{
		Prop prop = first;
		// Five props stand at the shares 0, 0.25, 0.5, 0.75 and 1, so both ends are taken. With a
		// count of 1 the maximum avoids a division by 0, and the prop stands at the first point.
		prop.position = Lerp(first.position, last, static_cast<float>(i) / std::max(count - 1, 1));
		Place(line, std::move(prop), soft);
	}
}

void ReadScatter(Line &line)
{
	bool soft = false;
	const Prop corner = ReadModel(line, soft);
	const KRVECTOR3 size = line.Size(2);
	const int count = line.Count();
	// The seed comes from the corner and not from the number of the line, so lines put in above do
	// not stir the props about. The corner (2, 3) gives 62 + 2931 = 2993.
	const int seed = static_cast<int>(31 * corner.position.x + 977 * corner.position.y);
	for (int i = 0; i < count; ++i)
	{
		Prop prop = corner;
		// The point of the line is a corner of the area, which reaches from there along x and y.
		// The last argument of Chance tells the four draws for a prop apart. The yaw of the line
		// is replaced, while its scale is multiplied: a draw of 0.5 leaves it as written.
		prop.position += {size.x * Chance(i, seed, 1), size.y * Chance(i, seed, 2), 0};
		prop.yaw = 360 * Chance(i, seed, 3);
		prop.scale *= 0.75f + 0.5f * Chance(i, seed, 4);
		prop.scattered = true;
		Place(line, std::move(prop), soft);
	}
}

void ReadBeam(Line &line)
{
	Beam &beam = line.Add(line.level.beams);
	beam.from = line.Point();
	beam.to = line.Point();
	beam.thickness = line.Length();
	beam.finish = line.TakeFinish();
	if (beam.from == beam.to)
		line.Blame("a beam cannot end where it begins");
}

void ReadWire(Line &line)
{
	Wire &wire = line.Add(line.level.wires);
	wire.from = line.Point();
	wire.to = line.Point();
	wire.sag = line.Number("sag", 0.5f);
	// With both words on the line flags win, and "washing" is not asked for.
	wire.load = line.Flag("flags") ? Wire::Load::Flags : line.Flag("washing") ? Wire::Load::Washing : Wire::Load::None;
	// AddWire finds the sideways direction from the course of the wire seen from above, which here
	// would be a single point.
	if (Flat(wire.from) == Flat(wire.to))
		line.Blame("a wire cannot hang straight down");
}

// The scenario

void ReadLight(Line &line)
{
	constexpr float USUAL_RANGE = 300;
	Lamp &lamp = line.Add(line.level.lamps);
	lamp.mains = line.Flag("mains");
	if (line.Name("its kind") != "point")
		line.Blame("only \"point\" lights are baked; others are nodes");
	lamp.name = line.Name("a name");
	lamp.position = line.Point();
	lamp.colour = line.Light();
	// The range is written in the units of the game and kept in metres, the usual one included.
	lamp.range = line.Number("range", USUAL_RANGE) / UNITS_PER_METRE;
	if (lamp.range <= 0)
		line.Blame("a size must be above 0");
}

void ReadNode(Line &line)
{
	NodeLine &node = line.Add(line.level.nodes);
	node.className = line.Name("a class");
	node.name = line.Name("a name");
	node.position = line.Point();
	node.yaw = line.Number("yaw", 0);
	node.settings = line.TakeSettings();
}

void ReadFlight(Line &line)
{
	std::vector<FlightKey> &flight = line.level.flight;
	const FlightKey key = {line.Number(), line.Point(), line.Point(), line.Text("do").value_or("")};
	// The first key must stand at exactly 0. Equal seconds are refused too, so two keys cannot
	// share a moment.
	if (flight.empty() ? key.seconds != 0 : key.seconds <= flight.back().seconds)
		line.Blame("the flight's seconds must start at 0 and rise");
	// The two points are compared as seen from above, so a target straight overhead is refused as
	// well.
	if (Flat(key.eye) == Flat(key.target))
		line.Blame("the camera cannot look straight down");
	if (key.command.find(' ') != std::string::npos)
		line.Blame("the camera's command cannot hold a blank");
	flight.push_back(key);
}

void ReadFeud(Line &line)
{
	// CheckBlocs then lets the two blocs stand in one level.
	line.level.feud = true;
}

// ReadLevel takes the first entry that fits, so a word should stand here once. A new kind of line
// needs a reader and an entry.
constexpr struct
{
	const char *word;
	void (*read)(Line &line);
} LINES[] = {
    {"sun", ReadSun},
    {"sky", ReadSky},
    {"fog", ReadFog},
    {"hills", ReadHills},
    {"gorge", ReadGorge},
    {"scene", ReadScene},
    {"room", ReadRoom},
    {"block", ReadBlock},
    {"wall", ReadWall},
    {"cliff", ReadCliff},
    {"ramp", ReadRamp<Solid::Kind::Ramp>},
    {"steps", ReadRamp<Solid::Kind::Steps>},
    {"house", ReadHouse},
    {"hole", ReadHole},
    {"floor", ReadFloor},
    {"stain", ReadStain},
    {"hamlet", ReadHamlet},
    {"prop", ReadProp},
    {"row", ReadRow},
    {"scatter", ReadScatter},
    {"beam", ReadBeam},
    {"wire", ReadWire},
    {"light", ReadLight},
    {"node", ReadNode},
    {"feud", ReadFeud},
    {"flight", ReadFlight},
    {"door", ReadDoor},
    {"takedown", ReadTakeDown},
    {"ladder", ReadLadder},
    {"avoid", ReadAvoid},
    {"cover", ReadCover},
    {"info", ReadInfo},
    {"path", ReadPath},
    {"intersection", ReadIntersection},
    {"road", ReadRoad},
};

// Whoever puts one band into two blocs sees its men shoot each other before the player comes.
void CheckBlocs(Level &level)
{
	uint32_t enemies = 0;
	for (const NodeLine &node : level.nodes)
		for (const Setting &setting : node.settings)
		{
			// A value that is no number reads as team 0. A team out of range must be passed over
			// before the shift below, which is undefined for 32 and more.
			const int team = atoi(setting.value.c_str());
			if (node.className != "spawner" || setting.key != "team" || team < 0 || team >= TEAMS)
				continue;
			// The shift binds tighter than the "&": team 6 gives the bit 64, which is kept if
			// SIDE_ENEMY holds it. The bits gather from node to node, so the blame falls on the
			// spawner that brings in the second bloc.
			enemies |= 1u << team & SIDE_ENEMY;
			if ((enemies & SIDE_NORTHERN_AND_RADICAL) && (enemies & SIDE_EASTERN_AND_MILITIA) && !level.feud)
				return level.Blame(node.line,
				                   Quoted(node.name) +
				                       " would fight the enemies above, for teams 6 to 11 and "
				                       "18 to 23 are at war with the others; \"feud\" says that it is meant");
		}
}
} // namespace

std::unique_ptr<ShapeLibrary> ReadProps(const std::string &project)
{
	const std::string folder = "disc/levels/props/";
	auto shapes = std::make_unique<ShapeLibrary>();
	shapes->Read(PALETTE_FILE, ReadBytes(project + "/" + PALETTE_FILE));
	// The library is told the path within the project, while the bytes come from the full one. A
	// mistake in these texts is not reported here; ReadLevel asks for it at its end.
	for (const std::filesystem::path &file : ListTexts(project + "/" + folder))
		shapes->Read(folder + file.string(), ReadBytes(project + "/" + folder + file.string()));
	return shapes;
}

Level ReadLevel(const std::string &name, const std::string &file, const std::string &text, const ShapeLibrary &shapes)
{
	Level level;
	level.name = name;
	level.file = file;
	Description description;
	for (const Statement *statement : description.Read(file, text))
	{
		Line line(level, shapes, *statement);
		const auto known = std::ranges::find_if(LINES, [&](const auto &each) { return statement->word == each.word; });
		if (known == std::end(LINES))
			line.Blame("no line begins with " + Quoted(statement->word));
		else
			known->read(line);
		// What the reader has not asked for is blamed here, such as a setting that this kind of
		// line does not know.
		line.BlameLeftOvers();
		// The level goes back half read, so the caller must look at its mistake before using it.
		if (!level.mistake.empty())
			return level;
	}
	FitTogether(level);
	FitWays(level);
	// This waits for the last line, so that "feud" may stand below the spawners it speaks of.
	CheckBlocs(level);
	// A mistake in the level itself goes before one in the library.
	if (level.mistake.empty())
		level.mistake = shapes.GetMistake();
	return level;
}

} // namespace levels
