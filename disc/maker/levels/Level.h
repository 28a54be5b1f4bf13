#pragma once

#include "disc/maker/levels/ways/Ways.h"
#include "disc/maker/shapes/Description.h"

#include <cmath>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// A level as its description tells it (docs/levels.md). Places are in metres and shared by all scenes: x is east, y
// north, z up. Angles are degrees, counter-clockwise seen from above. Everything knows the line it was written on.
namespace levels
{

struct Surface;

constexpr float STEP_METRES = 0.3f;     // a man steps over what is no higher
constexpr float HEADROOM_METRES = 1.7f; // and passes under what is no lower

KRVECTOR3 GetFacing(float yaw);      // 0 faces north
KRVECTOR3 ToScreen(KRVECTOR3 light); // from linear light to the colour that shows it

// 0 is x, 1 is y and 2 is z.
constexpr KRVECTOR3 GetAxis(int axis)
{
	return {axis == 0 ? 1.0f : 0, axis == 1 ? 1.0f : 0, axis == 2 ? 1.0f : 0};
}

// An upright box, turned about the middle of its footprint.
struct Box
{
	KRVECTOR3 low, size; // before it is turned
	float yaw = 0;

	KRVECTOR3 GetHigh() const { return low + size; }
	KRVECTOR3 GetMiddle() const { return low + size * 0.5f; }
	KRMATRIX GetFrame() const; // its axes, from its low corner
	KRVECTOR3 ToWorld(KRVECTOR3 fromLow) const;
	KRVECTOR3 GetGap(KRVECTOR3 point) const; // how far outside it is along each axis; below 0 for inside
	bool Contains(KRVECTOR3 point, float margin = 0) const;
	std::vector<KRVECTOR3> GetFootprint() const; // the four lower corners, counter-clockwise
};

enum class Side
{
	South,
	East,
	North,
	West
};
constexpr Side SIDES[] = {Side::South, Side::East, Side::North, Side::West};

// What a face is made of, and the colour that tints it.
struct Finish
{
	const Surface *surface = nullptr; // null: it is not drawn
	KRVECTOR3 colour{1, 1, 1};
};

// What the description places: in which of the level's scenes, and by which line.
struct Placed
{
	int scene = 0, line = 0;
};

struct Scene
{
	std::string name; // as written; GetSceneName is the game's name for it
	int line = 0;
	bool open = false;                // under the sky
	KRVECTOR3 ambient{.2f, .2f, .2f}; // indoors: the light that is everywhere
};

// Seen from inside; one walks on its floor. In an open scene it has no ceiling, and it is the scene's only one.
// Rooms are never turned.
struct Room : Placed
{
	Box box;
	Finish floor, walls, ceiling;
	std::optional<KRVECTOR3> dado; // the colour of the panelling along the walls' foot
	bool beams = false;
};

// How a house is dressed.
struct HouseStyle
{
	enum class Roof
	{
		Gable,  // its ridge runs along y
		Across, // along x
		Hip,
		Flat,
		Tower
	};
	Roof roof = Roof::Gable;
	std::vector<Side> faces; // those that get windows, the front first
	KRVECTOR3 paint;         // of shutters and doors
	std::optional<KRVECTOR3> dado;
	bool quoins = false, balcony = false, arches = false;
	bool lit = false; // there is light behind some of its windows
};

// How a cliff is shaped, and what lies and grows on it
struct RockStyle
{
	float top = 0.6f;  // its width there, as a share of the foot's
	float snow = 0;    // the share of its height that is white
	bool flat = false; // the top is level, for things to stand on
	int firs = 0;
};

// Seen from outside, and in everybody's way.
struct Solid : Placed
{
	enum class Kind
	{
		Block, // one can stand on it
		Wall,  // with a coping, and perhaps a gate
		House, // with a roof; rooms of other scenes may lie in it
		Cliff, // rock, which keeps within the box
		Ramp,  // rises from nothing to its height
		Steps  // walked like a ramp
	};
	Kind kind = Kind::Block;
	Box box;
	Finish finish;
	Side rises = Side::North; // a ramp's high end, before it is turned
	float gate = 0;           // the width of an arch through the middle of a wall's long side
	HouseStyle style;
	RockStyle rock;

	bool IsBox() const { return kind == Kind::Block || kind == Kind::Wall || kind == Kind::House; }
	bool IsRamp() const { return kind == Kind::Ramp || kind == Kind::Steps; }
	// What stands on the ground: the box, or the two halves beside a gate
	std::vector<Box> GetObstacles() const;
};

// A door, a window or a hatch. Between two scenes there is a pair of portals in its middle.
struct Hole : Placed
{
	Box box;         // from one face of the wall or floor to the other, whatever the line said
	int axis = 0;    // which way it leads: 0 x, 1 y, 2 z
	int scenes[2]{}; // on the low and on the high side of that axis
	Finish lining;
	bool reachesFloor = false; // of a wall's hole: one can walk through
};

// Paving: a part of an open scene's ground, or a low step above it. Nobody needs to walk round it.
struct Floor : Placed
{
	Box box; // its top is at low.z
	Finish finish;
	bool drift = false; // the ground's sand lies on it in places
};

// Colour on the ground, along a line or round a point.
struct Stain : Placed
{
	std::vector<KRVECTOR3> path;
	float width = 0;
	KRVECTOR3 colour;
	bool ruts = false;
};

// A model that is part of the level: it is lit with it, and never moves.
struct Prop : Placed
{
	std::string model;
	KRVECTOR3 position;
	float yaw = 0, scale = 1;
	std::vector<Setting> colours; // each of the model's that another replaces
	bool scattered = false;       // by chance, and so perhaps where a house stands
	std::optional<Box> obstacle;  // what a man runs into; none for what is low, soft or overhead
};

// A straight piece of timber or iron. Shots hit it, and people where it is low.
struct Beam : Placed
{
	KRVECTOR3 from, to;
	float thickness = 0;
	Finish finish;
};

struct Wire : Placed
{
	enum class Load
	{
		None,
		Flags,
		Washing
	};
	KRVECTOR3 from, to;
	float sag = 0;
	Load load = Load::None;
};

// Baked into the light maps, and a light node for those who walk by.
struct Lamp : Placed
{
	std::string name;
	KRVECTOR3 position, colour;
	float range = 0;    // metres; a description gives game units, as for every node
	bool mains = false; // it goes out with the power
};

// A node of the scenario. Its settings are the named chunks of its class, in game units.
struct NodeLine : Placed
{
	std::string className; // or "nod:" and the name of a node script
	std::string name;
	KRVECTOR3 position;
	float yaw = 0;
	std::vector<Setting> settings;

	bool Says(std::string_view key, std::string_view value) const;
};

// A key of the camera's round
struct FlightKey
{
	float seconds = 0;
	KRVECTOR3 eye, target;
	std::string command = ""; // for the scripts, as the camera passes
};

// Sun, sky and air. The colours of light are linear, the others are as they are seen.
struct Weather
{
	KRVECTOR3 toSun{0, 0, 1}, sunLight;
	KRVECTOR3 skyLight{.5f, .5f, .5f};
	KRVECTOR3 horizon{.90f, .76f, .62f}, middle{.56f, .66f, .68f}, zenith{.24f, .38f, .50f};
	KRVECTOR3 cloud{1, .84f, .66f};
	float cover = .5f; // of the sky by clouds, 0 to 1
	bool stars = false;
	float turn = 0; // seconds in which the clouds go round once; 0 for never
	KRVECTOR3 fog;
	float fogStart = 0, fogEnd = 0; // no fog while the end is 0
};

// The land around the open scene
struct Hills
{
	float height = 0;
	KRVECTOR3 colour{.71f, .67f, .42f};
	KRVECTOR3 verge{.62f, .70f, .44f}; // what grows along the feet of walls

	// Along the open room's south side the land may fall away, into mist.
	struct Gorge
	{
		float depth = 0, width = 0;
		KRVECTOR3 mist;
	} gorge;
};

// Plain houses on the hills
struct Hamlet : Placed
{
	Box box;
	int count = 0;
};

struct Level
{
	std::string name;
	std::string file; // for the naming of mistakes
	Weather weather;
	Hills hills;
	std::vector<Hamlet> hamlets;
	std::vector<Scene> scenes;
	std::vector<Room> rooms;
	std::vector<Solid> solids;
	std::vector<Hole> holes;
	std::vector<Floor> floors;
	std::vector<Stain> stains;
	std::vector<Prop> props;
	std::vector<Beam> beams;
	std::vector<Wire> wires;
	std::vector<Lamp> lamps;
	std::vector<NodeLine> nodes;
	bool feud = false; // its enemies are of both blocs, and are meant to shoot each other
	std::vector<FlightKey> flight;
	Ways ways;

	// The first thing that was wrong with it, as "file:line: what"; the maker stops at it.
	std::string mistake;
	void Blame(int line, const std::string &what);

	std::string GetSceneName(int scene) const { return scene == 0 ? name : name + "_" + scenes[scene].name; }
	const Room *FindOpenRoom() const;
	const NodeLine *FindPlayer() const; // his spawner; null for a level that is only looked at
	// The scene that a point lies in, indoors before outdoors; -1 for none.
	int FindScene(KRVECTOR3 point) const;
};

} // namespace levels
