/*
 * Turns the description of a level into the list of faces that is drawn, lit and collided with.
 * BuildFaces has the shell made first: rooms and solids add their faces, which are then joined,
 * hidden and cut by holes. Furniture follows, so none of those steps touches it. Until then parts
 * are known by their indexes in the one list of faces, so a face that is no longer wanted only
 * loses its pieces. Empty faces are erased at the end, and the corners of what is left of the
 * shell are welded.
 */
#include "disc/maker/levels/Building.h"

#include "disc/maker/levels/Cliffs.h"
#include "disc/maker/levels/Houses.h"
#include "disc/maker/levels/Land.h"
#include "disc/maker/levels/Props.h"
#include "disc/maker/levels/Surfaces.h"
#include "disc/maker/levels/Walls.h"
#include "engine/foundation/KRMath.h"

#include <algorithm>
#include <ranges>

// Constructive solid geometry, as far as a level needs it: rooms of one scene join where they overlap, blocks hide what
// is wholly inside them, and holes cut every face of the shell that they meet.

namespace levels
{
namespace
{
using Role = Face::Role;

// The faces that one room or solid has added
struct Part
{
	// Indexes into the site's faces, end excluded. They outlast the growth of the list, which
	// iterators of a deque would not, but not the erasing of a face.
	size_t first, end;
	int scene;
	Volume volume; // empty when it hides nothing
};

auto GetFaces(Site &site, const Part &part)
{
	return std::ranges::subrange(site.faces.begin() + part.first, site.faces.begin() + part.end);
}

// Whether the face lies in the volume's skin, looking outwards (1) or inwards (-1)
bool IsFlush(const Face &face, const Volume &volume, float way)
{
	// Only the planes are compared, within 1 mm, not whether the face and the volume touch. The
	// caller's cut settles that.
	return std::ranges::any_of(volume,
	                           [&](const HalfSpace &half)
	                           {
		                           return way * Dot(half.normal, face.normal) > 0.9999f &&
		                                  std::abs(Dot(half.normal, face.origin) - half.distance) < 0.001f;
	                           });
}

void AddCeilingBeams(const Mason &mason, const Room &room)
{
	constexpr float SPACING = 1.15f, HALF = 0.08f, HEIGHT = 0.17f;
	const KRVECTOR3 &size = room.box.size;
	const Side side = size.x >= size.y ? Side::South : Side::East; // they span the shorter way
	const float length = std::max(size.x, size.y), span = std::min(size.x, size.y);
	const Mason wall = mason.Outside(side, size);
	// Rounded down, so beams are never closer than SPACING: 5 m gives 4 beams, 1.25 m apart, the
	// first at 0.625 m. A room shorter than SPACING gets none, and the loop then divides by
	// nothing.
	const int count = static_cast<int>(length / SPACING);
	for (int i = 0; i < count; ++i)
	{
		const float at = (i + 0.5f) * length / count;
		// A beam is left out if it would cross a hole in the ceiling. The hole's middle is brought
		// into the wall's frame, where x runs along the row of beams; scenes[0] is the scene below
		// a hole of axis 2.
		const auto barsHatch = [&](const Hole &hole)
		{
			const KRVECTOR3 middle = TransformPoint(hole.box.GetMiddle(), Inverse(wall.GetFrame()));
			return hole.axis == 2 && hole.scenes[0] == room.scene &&
			       std::abs(middle.x - at) < GetWidth(side, hole.box.size) / 2 + HALF;
		};
		if (std::ranges::none_of(mason.GetSite().level.holes, barsHatch))
			wall.AddBox({at - HALF, 0, size.z - HEIGHT}, {at + HALF, span, size.z}, mason.GetSite().GetFinish("timber"),
			            Mason::LEFT | Mason::RIGHT | Mason::BOTTOM);
	}
}

// The room must be an element of the level's own list, for its address is compared with those of
// the others, to leave itself out and to tell which of two comes later.
void AddRoom(Site &site, const Room &room)
{
	constexpr float PANEL_HEIGHT = 0.9f;
	const Mason mason(site, room.scene, room.box.GetFrame());
	const KRVECTOR3 &size = room.box.size;
	mason.AddFace(Lying(0, 0, size.x, size.y, 0), room.floor, Role::Shell);
	mason.AddFace(Reversed(Lying(0, 0, size.x, size.y, size.z)), room.ceiling, Role::Shell);
	for (Side side : SIDES)
	{
		Wall wall(mason.Inside(side, size), Upright(0, 0, GetWidth(side, size), size.z), room.walls);
		for (const Room &other : site.level.rooms)
			if (&other != &room && other.scene == room.scene)
				wall.GiveWay(other.box, &other > &room);
		if (room.dado)
			wall.AddFoot(PANEL_HEIGHT, 0.03f, {FindSurface("wood"), *room.dado});
		for (const Opening &hole : wall.GetHoles())
			wall.AddFrame(hole, 0.1f, site.GetFinish("timber"));
	}
	if (room.beams)
		AddCeilingBeams(mason, room);
}

// The role of shell on all six sides lets holes cut through the block.
void AddBlock(const Mason &mason, const Solid &block)
{
	const KRVECTOR3 &size = block.box.size;
	for (Side side : SIDES)
		mason.Outside(side, size).AddFace(Upright(0, 0, GetWidth(side, size), size.z), block.finish, Role::Shell);
	mason.AddBox({}, size, block.finish, Mason::TOP | Mason::BOTTOM, Role::Shell);
}

// Only the size, gate and finish of the solid are read; the mason supplies the place. AddBorder
// relies on this for walls that are not in the level.
void AddWall(const Mason &mason, const Solid &solid)
{
	constexpr float COPING = 0.09f, OUT = 0.05f, GATE_POSTS = 2.2f, ABOVE_GATE = 0.5f;
	const KRVECTOR3 &size = solid.box.size;
	const float length = std::max(size.x, size.y), thickness = std::min(size.x, size.y), height = size.z - COPING;
	// The long sides carry the gate. Adding 2 for the opposite side needs South and East to be the
	// first two of SIDES.
	const Side front = size.x >= size.y ? Side::South : Side::East, back = SIDES[static_cast<int>(front) + 2];
	// The gate is centred, and its top keeps half a metre below the coping: in a wall 4 m high a
	// gate 3 m wide would reach 3.7 m, but is held to 3.41 m.
	const Opening gate = {(length - solid.gate) / 2, 0, (length + solid.gate) / 2,
	                      std::min(height - ABOVE_GATE, GATE_POSTS + solid.gate / 2)};
	for (Side side : SIDES)
	{
		Wall wall(mason.Outside(side, size), Upright(0, 0, GetWidth(side, size), height), solid.finish);
		if (solid.gate == 0 || (side != front && side != back))
			continue;
		wall.Recess(gate.GetArch(), thickness, {});
		wall.AddArchStones(gate);
	}
	if (solid.gate > 0)
	{
		const size_t floor = mason.GetSite().faces.size();
		// The inside of the passage, from the front through the whole thickness. It is reversed to
		// look into the opening.
		mason.Outside(front, size).AddRim(Reversed(gate.GetArch()), {0, thickness, 0}, solid.finish, Role::Shell);
		// The first face of the rim is its floor. It is emptied, not erased, or the indexes of
		// later parts would shift.
		mason.GetSite().faces[floor].pieces.clear(); // the ground goes on through it
	}
	mason.AddBox({-OUT, -OUT, height}, size + KRVECTOR3{OUT, OUT, 0}, mason.GetSite().GetFinish("plain:trim"),
	             Mason::ALL, Role::Shell);
}

// Built in the frame of the low side: x runs along the foot, y towards the high end and z up.
void AddRamp(const Mason &mason, const Solid &ramp)
{
	constexpr float RISE = 0.18f;
	const Side foot = SIDES[(static_cast<int>(ramp.rises) + 2) % 4];
	const Mason at = mason.Outside(foot, ramp.box.size);
	const float width = GetWidth(foot, ramp.box.size), height = ramp.box.size.z;
	// The horizontal side that is not the width: for 2 x 5 m with a foot of 2 m, 7 - 2 = 5 m.
	const float run = ramp.box.size.x + ramp.box.size.y - width;

	// Feet glide over steps as over a ramp, or the view would jolt at each.
	const Role role = ramp.kind == Solid::Kind::Steps ? Role::Unseen : Role::Shell;
	at.AddFace({{}, {width, 0, 0}, {width, run, height}, {0, run, height}}, ramp.finish, role);
	at.AddFace({{width, 0, 0}, {width, run, 0}, {width, run, height}}, ramp.finish, role);
	at.AddFace({{0, run, 0}, {}, {0, run, height}}, ramp.finish, role);
	at.AddFace(Reversed(Upright(0, 0, width, height, run)), ramp.finish, Role::Shell);
	if (ramp.kind != Solid::Kind::Steps)
		return;
	// The nearest whole number of steps, then made equal: a height of 1 m gives 6 steps of 0.167
	// m. A very low flight still has one.
	const int count = std::max(1, static_cast<int>(std::round(height / RISE)));
	for (int i = 0; i < count; ++i)
	{
		const float front = run * i / count, back = run * (i + 1) / count, top = height * (i + 1) / count;
		// Each box stands on the ground, so its sides close the flank of the flight. Its front is
		// left out, as the earlier steps cover all but the riser, which is added by itself: for
		// the third of 6 steps in 1 m, from 0.333 to 0.5 m.
		at.AddBox({0, front, 0}, {width, back, top}, ramp.finish, Mason::TOP | Mason::LEFT | Mason::RIGHT);
		at.AddFace(Upright(0, height * i / count, width, top, front), ramp.finish);
	}
}

void AddSolid(Site &site, const Solid &solid)
{
	// Houses and cliffs get the site instead, and do without this mason.
	const Mason mason(site, solid.scene, solid.box.GetFrame());
	switch (solid.kind)
	{
	case Solid::Kind::Block:
		return AddBlock(mason, solid);
	case Solid::Kind::Wall:
		return AddWall(mason, solid);
	case Solid::Kind::House:
		return AddHouse(site, solid);
	case Solid::Kind::Cliff:
		return AddCliff(site, solid);
	case Solid::Kind::Ramp:
	case Solid::Kind::Steps:
		return AddRamp(mason, solid);
	}
}

// Nobody leaves the open room, however low its walls are.
void AddBorder(Site &site, const Room &open)
{
	constexpr float BARRIER_HEIGHT = 20, THICKNESS = 0.45f;
	constexpr float STAGGER = 0.02f; // every other wall is higher, or their copings would flicker at the corners
	const Mason mason(site, open.scene, open.box.GetFrame());
	const KRVECTOR3 &size = open.box.size;
	for (Side side : SIDES)
	{
		const float width = GetWidth(side, size);
		// The barrier has an empty finish and stands even where the room's walls have no surface
		// and no wall is built.
		mason.Inside(side, size).AddFace(Upright(0, 0, width, BARRIER_HEIGHT), {});
		Solid wall;
		// Longer than the side by its own thickness, so that each wall fills one corner.
		wall.box.size = {width + THICKNESS, THICKNESS, size.z + STAGGER * (static_cast<int>(side) % 2)};
		wall.finish = open.walls;
		if (open.walls.surface)
			AddWall(mason.Inside(side, size), wall);
	}
}

// Removes what lies inside another room of the scene. Where two rooms have a wall or floor in the
// same plane, looking the same way, only the earlier one is cut. Cutting both would leave a gap,
// cutting neither two faces in one place.
void JoinRooms(Site &site, const std::vector<Part> &rooms)
{
	for (const Part &room : rooms)
		for (const Part &other : rooms)
			if (&other != &room && other.scene == room.scene)
				for (Face &face : GetFaces(site, room))
					if (face.role == Role::Shell && (&other > &room || !IsFlush(face, other.volume, -1)))
						face.Cut(other.volume);
}

// A face that is partly hidden stays whole, which costs fewer triangles; but of two in one plane the later one wins.
void HideFaces(Site &site, const std::vector<Part> &solids)
{
	for (const Part &solid : solids)
	{
		for (const Part &other : solids)
		{
			if (&other == &solid || other.scene != solid.scene || other.volume.empty())
				continue;
			// Asked of one piece and one solid at a time, so a piece that two solids cover only
			// between them stays.
			const auto isHidden = [&](const Face::Piece &piece) {
				return std::ranges::all_of(piece.corners,
				                           [&](KRVECTOR3 corner) { return Contains(other.volume, corner); });
			};
			// The order in the level decides between flush faces: the earlier solid's face is cut,
			// the later one's is kept whole. Pieces go, but the face stays, as the ranges of the
			// parts count on it.
			for (Face &face : GetFaces(site, solid))
			{
				if (!IsFlush(face, other.volume, 1))
					std::erase_if(face.pieces, isHidden);
				else if (&other > &solid)
					face.Cut(other.volume);
			}
		}
	}
}

// Scenes are not compared: the box cuts the shell of every scene that it meets, so it should reach
// through the walls between its own two and touch no others.
void CutHole(Site &site, const Hole &hole)
{
	const Volume volume = GetVolume(hole.box);
	for (Face &face : site.faces)
		if (face.role == Role::Shell)
			face.Cut(volume);

	// Each scene has the lining on its side of the portals.
	const KRVECTOR3 half = GetAxis(hole.axis) * (Dot(hole.box.size, GetAxis(hole.axis)) / 2);
	for (int side : {0, 1})
		Mason(site, hole.scenes[side]).AddRim(GetPortal(hole, 1 - side), side ? half : -half, hole.lining, Role::Shell);
}

void AddStep(Site &site, const Floor &floor)
{
	constexpr float DEPTH = 0.25f;
	// Flat drops the height, so the top is at the bottom of the floor's box and the slab hangs
	// below it. It has no underside.
	Mason(site, floor.scene, floor.box.GetFrame())
	    .AddBox({0, 0, -DEPTH}, Flat(floor.box.size), floor.finish, Mason::AROUND | Mason::TOP, Role::Solid);
}

// What lies on a floor with its face down is never seen.
void DropUndersides(Site &site)
{
	for (Face &face : site.faces)
		for (const Room &room : site.level.rooms)
			if (room.scene == face.scene && face.normal.z < -0.999f &&
			    std::abs(face.origin.z - room.box.low.z) < 0.001f)
				face.pieces.clear();
}

// The order matters: joining and hiding work on whole parts, and holes come after them because
// their linings belong to no part.
void BuildShell(Site &site)
{
	const Level &level = site.level;
	std::vector<Part> rooms, solids;
	for (const Room &room : level.rooms)
	{
		const size_t first = site.faces.size();
		if (!level.scenes[room.scene].open)
		{
			AddRoom(site, room);
			rooms.push_back({first, site.faces.size(), room.scene, GetVolume(room.box)});
			continue;
		}
		AddGround(site, room);
		// Rooms dug into the ground open it. This needs AddGround to add the ground as its first
		// face.
		for (const Room &dug : level.rooms)
			if (&dug != &room)
				site.faces[first].Cut(GetVolume(dug.box));
		AddBorder(site, room);
	}
	for (const Solid &solid : level.solids)
	{
		const size_t first = site.faces.size();
		AddSolid(site, solid);
		// Only a plain box with a surface may hide others. Behind a gate, or a solid without a
		// surface, the faces can still be seen.
		const bool full = solid.IsBox() && solid.gate == 0 && solid.finish.surface;
		solids.push_back({first, site.faces.size(), solid.scene, full ? GetVolume(solid.box) : Volume()});
	}
	JoinRooms(site, rooms);
	HideFaces(site, solids);
	for (const Hole &hole : level.holes)
		CutHole(site, hole);
	// Before the furniture, so that undersides of props and beams are left alone.
	DropUndersides(site);
}

void Furnish(Site &site)
{
	const Level &level = site.level;
	const Room *open = level.FindOpenRoom();
	// In the open scene a floor exactly level with the ground gets no slab; one at any other
	// height does.
	for (const Floor &floor : level.floors)
		if (!open || floor.scene != open->scene || floor.box.low.z != open->box.low.z)
			AddStep(site, floor);
	for (const Prop &prop : level.props)
		Mason(site, prop.scene).AddProp(prop);
	for (const Beam &beam : level.beams)
		Mason(site, beam.scene).AddBeam(beam.from, beam.to, beam.thickness, beam.finish, Role::Solid);
	for (const Wire &wire : level.wires)
		AddWire(site, wire);
}
} // namespace

// The polygon lies in the middle of the hole and faces out of scenes[side], into the other scene.
// The window light and the linings depend on that direction.
Polygon GetPortal(const Hole &hole, int side)
{
	const KRVECTOR3 &size = hole.box.size, middle = hole.box.GetMiddle();
	// Taken in turn, u, v and the hole's axis are right-handed for all three axes: axis 2 gives x
	// and y, axis 0 gives y and z. So one order of corners serves all.
	const KRVECTOR3 u = GetAxis((hole.axis + 1) % 3), v = GetAxis((hole.axis + 2) % 3);
	const KRVECTOR3 across = u * (Dot(size, u) / 2), up = v * (Dot(size, v) / 2);
	const Polygon towardsHigh = {middle - across - up, middle + across - up, middle + across + up,
	                             middle - across + up};
	return side == 0 ? towardsHigh : Reversed(towardsHigh);
}

std::deque<Face> BuildFaces(const Level &level, const ShapeLibrary &shapes)
{
	Site site{level, shapes, {}};
	BuildShell(site);
	Furnish(site);
	// No part is in use any more, so faces may move now. It has to be done before the pointers
	// below are taken, which erasing would upset.
	std::erase_if(site.faces, [](const Face &face) { return face.pieces.empty(); });

	std::vector<Polygon *> shell;
	for (Face &face : site.faces)
		if (face.role == Role::Shell)
			for (Face::Piece &piece : face.pieces)
				shell.push_back(&piece.corners);
	// Welding comes after the last cut, when the corners are final, and takes the shell of all
	// scenes together.
	Weld(shell);
	// A member is not moved out by a plain return, which would copy every face.
	return std::move(site.faces);
}

} // namespace levels
