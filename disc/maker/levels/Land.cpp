/*
 * Lays the ground of the open room, the level apron around it, the hills and the hamlets, and
 * gives the ground its colour at any place. HillGrid is the one source of heights: AddHills draws
 * its triangles, and GetLandHeight asks a grid built from the same room and hills, so what stands
 * on the land meets what is drawn. Those heights count from the open room's floor. GroundPaint
 * works apart from the faces, but must choose among overlapping floors as AddGround does.
 */
#include "disc/maker/levels/Land.h"

#include "disc/maker/levels/Houses.h"
#include "disc/maker/levels/Surfaces.h"
#include "disc/maker/pictures/Patterns.h"
#include "engine/foundation/KRMath.h"

#include <algorithm>

namespace levels
{
namespace
{
constexpr float APRON = 14; // metres of level land around the open room
constexpr float TILE = 10;  // the ground is cut up, so that a flash of light finds corners to shine on
constexpr float FACET = 13; // of the near hills
constexpr float RINGS[] = {11, 24, 39, 57, 80, 110, 150, 210, 300}; // beyond the apron

// The hills: a grid of triangles whose lines run along the apron's edges.
class HillGrid
{
public:
	// Needs an open room, which the callers make sure of.
	explicit HillGrid(const Level &level) : m_Room(level.FindOpenRoom()->box), m_Hills(level.hills)
	{
		m_X = ListLines(m_Room.low.x, m_Room.size.x);
		m_Y = ListLines(m_Room.low.y, m_Room.size.y);
		// The land breaks off along the room's front edge, so a line of the grid must run there.
		// Without it the brink would slope across a whole cell.
		if (m_Hills.gorge.depth > 0)
			m_Y.insert(std::ranges::lower_bound(m_Y, m_Room.low.y), m_Room.low.y);
	}

	// Those of one cell, or none on the apron
	std::vector<Polygon> GetFacets(size_t column, size_t row) const
	{
		const KRVECTOR3 a = GetCorner(column, row), b = GetCorner(column + 1, row);
		const KRVECTOR3 c = GetCorner(column + 1, row + 1), d = GetCorner(column, row + 1);
		// Lines run along the apron's edges, so a cell's middle speaks for the whole cell. The
		// apron is drawn by AddGround, except beyond the brink, where the gorge takes its place.
		if (GetBeyond((a + c) / 2) == 0 && !IsBeyondBrink((a + c) / 2))
			return {};
		// Chance picks the diagonal, so that the hills show no regular grain. In all four
		// triangles the first and third corners lie on it, as GetHeight relies upon.
		if (Chance(static_cast<int>(column), static_cast<int>(row), 201) < 0.5f)
			return {{a, b, c}, {c, d, a}};
		return {{b, c, d}, {d, a, b}};
	}

	float GetHeight(KRVECTOR3 place) const
	{
		// Leaving out both outer lines keeps the index to a real cell. With lines at 0, 10, 20 and
		// 30, 12 gives cell 1, -5 gives 0 and 40 gives 2.
		const auto find = [](const std::vector<float> &lines, float at)
		{ return std::upper_bound(lines.begin() + 1, lines.end() - 1, at) - lines.begin() - 1; };
		for (const Polygon &facet : GetFacets(find(m_X, place.x), find(m_Y, place.y)))
		{
			const KRVECTOR3 normal = GetAreaNormal(facet);
			// A place on the diagonal itself fits both triangles, which agree there, and the first
			// is taken.
			if (Cross(facet[0] - facet[2], place - facet[2]).z >= 0) // on its side of the diagonal
				return Dot(facet[0] - Flat(place), normal) / normal.z - m_Room.low.z;
		}
		return 0;
	}

	size_t CountColumns() const { return m_X.size() - 1; }
	size_t CountRows() const { return m_Y.size() - 1; }

private:
	static std::vector<float> ListLines(float low, float size)
	{
		const float from = low - APRON, span = size + 2 * APRON;
		// Rounded up, so no cell is wider than a facet: a room of 40 m spans 68 with its apron, in
		// 6 cells of 11.3 m.
		const int inner = static_cast<int>(std::ceil(span / FACET));
		std::vector<float> lines;
		for (int i = 0; i <= inner; ++i)
			lines.push_back(from + span * i / inner);
		for (float ring : RINGS)
			lines.insert(lines.end(), {from - ring, from + span + ring});
		// The rings were added in pairs, one on either side, and the search in GetHeight needs
		// them in order.
		std::ranges::sort(lines);
		return lines;
	}

	float GetBeyond(KRVECTOR3 place) const
	{
		// The extra centimetre keeps corners on the apron's edge at 0 despite rounding, so the
		// hills join it without a gap.
		const KRVECTOR3 gap = Flat(m_Room.GetGap(place)) - KRVECTOR3{APRON + 0.01f, APRON + 0.01f, 0};
		return Length(Max(gap, {}));
	}

	bool IsBeyondBrink(KRVECTOR3 place) const { return m_Hills.gorge.depth > 0 && place.y < m_Room.low.y; }

	// 1 on the gorge's floor. Its far side winds, and it closes before the land ends.
	float GetSunken(KRVECTOR3 place) const
	{
		if (!IsBeyondBrink(place))
			return 0;
		// Counts from 0 at the brink to 1 at the gorge's width, and then winds. The floor lasts to
		// 0.7 and the far side is up again at 1.3. Sideways the gorge begins to close 150 m from
		// the room.
		const float across = (m_Room.low.y - place.y) / m_Hills.gorge.width + 0.3f * Blobs(place.x, 0, 45, 2, 204);
		return Step(1.3f, 0.7f, across) * Step(290, 150, m_Room.GetGap(place).x);
	}

	KRVECTOR3 GetCorner(size_t column, size_t row) const
	{
		const float x = m_X[column], y = m_Y[row], beyond = GetBeyond({x, y, 0});
		// Climbs from 0 at the apron to 0.63 of its height after 70 m, and sinks again between 120
		// and 420.
		const float rise = (1 - std::exp(-beyond / 70)) * Step(420, 120, beyond),
		            shape = 0.75f + 0.9f * Blobs(x, y, 75, 3, 202);
		// The floor of 0.1 keeps the shape from turning a hill into a pit.
		const float hill = m_Hills.height * rise * std::max(shape, 0.1f);
		return {x, y, m_Room.low.z + Lerp(hill, -m_Hills.gorge.depth, GetSunken({x, y, 0}))};
	}

	Box m_Room;
	Hills m_Hills;
	std::vector<float> m_X, m_Y;
};

void CutIntoTiles(Face &face)
{
	std::vector<Face::Piece> tiles;
	// The tile's volume reaches 1 m above and below the ground, so that the flat face lies well
	// inside it.
	const KRVECTOR3 reach = {TILE, TILE, 2};
	// Tiles at the far edges come out narrower: 25 m by 40 m makes 3 by 4.
	for (float y = 0; y < face.size.y; y += TILE)
		for (float x = 0; x < face.size.x; x += TILE)
			for (const Face::Piece &piece : face.pieces)
				if (Polygon tile = Intersect(piece.corners, GetVolume({face.ToWorld({x, y}) - WORLD_UP, reach}));
				    !tile.empty())
					tiles.push_back({std::move(tile), piece.surface, piece.drift});
	face.pieces = std::move(tiles);
}

void Pave(Face &ground, const Floor &floor)
{
	const Volume volume = GetVolume({floor.box.low - WORLD_UP, Flat(floor.box.size) + WORLD_UP * 2, floor.box.yaw});
	std::vector<Face::Piece> paved;
	// The paved parts are copied before the cut, which takes them out of the ground. They join its
	// pieces, so a later floor cuts an earlier one where they overlap.
	for (const Face::Piece &piece : ground.pieces)
		if (Polygon corners = Intersect(piece.corners, volume); !corners.empty())
			paved.push_back({std::move(corners), floor.finish.surface, floor.drift});
	ground.Cut(volume);
	ground.pieces.insert(ground.pieces.end(), paved.begin(), paved.end());
}

void AddHills(const Mason &mason, const Level &level)
{
	const HillGrid grid(level);
	const auto field = [](const Polygon &facet)
	{
		const KRVECTOR3 middle = GetCentre(facet);
		const float shade = 0.88f + 0.12f * Chance(static_cast<int>(middle.x), static_cast<int>(middle.y), 203);
		return Finish{FindSurface("cloth"), {shade, shade, shade}};
	};
	for (size_t row = 0; row < grid.CountRows(); ++row)
		for (size_t column = 0; column < grid.CountColumns(); ++column)
			for (const Polygon &facet : grid.GetFacets(column, row))
				mason.AddFace(facet, field(facet), Face::Role::Shell).wear = Face::Wear::Ground;
}

void AddHamlet(Site &site, const Hamlet &hamlet)
{
	constexpr const char *WALLS[] = {"plain:cream", "plain:ochre", "plain:cream", "plain:rose", "plain:chalk"};
	const Box &village = site.level.FindOpenRoom()->box;
	std::vector<Box> built;
	// Tries 20 times for each house and then gives up, so a small box may hold fewer than asked.
	for (int attempt = 0; attempt < 20 * hamlet.count && std::ssize(built) < hamlet.count; ++attempt)
	{
		// Depends on the attempt and the count only, so a hamlet stays the same, but another count
		// moves all its houses.
		const auto roll = [&](uint32_t seed) { return Chance(attempt, hamlet.count, 210 + seed); };
		const KRVECTOR3 middle = hamlet.box.ToWorld({roll(0) * hamlet.box.size.x, roll(1) * hamlet.box.size.y, 0});
		const KRVECTOR3 size = {5.5f + 3.5f * roll(2), 5.5f + 3.5f * roll(3), roll(4) < 0.6f ? 6.4f : 4.2f};
		if (std::ranges::any_of(built, [&](const Box &box) { return Length(Flat(box.GetMiddle() - middle)) < 8.5f; }))
			continue;

		Solid house;
		house.scene = hamlet.scene;
		house.box = {Flat(middle - size / 2), size, 50 * roll(5) - 25};
		house.box.low.z = INFINITY; // it stands on its lowest corner, and is dug in at the others
		// Flat drops the infinite height before the corners are taken.
		for (KRVECTOR3 corner : Box{Flat(house.box.low), size, house.box.yaw}.GetFootprint())
			house.box.low.z = std::min(house.box.low.z, village.low.z + GetLandHeight(site.level, corner) - 0.2f);
		house.finish = site.GetFinish(WALLS[attempt % std::size(WALLS)]);
		house.style.roof = static_cast<HouseStyle::Roof>(roll(6) * 3);
		const KRVECTOR3 toVillage = village.GetMiddle() - middle;
		// Only the two sides towards the village get windows.
		house.style.faces = {toVillage.y < 0 ? Side::South : Side::North, toVillage.x < 0 ? Side::West : Side::East};
		AddPlainHouse(site, house);
		built.push_back(house.box);
	}
}

// The path must have at least one point. Squares are compared, and the root is taken once at the
// end.
float GetDistanceToPath(const std::vector<KRVECTOR3> &path, KRVECTOR3 place)
{
	float nearest = DistanceSquared(path[0], place);
	for (size_t i = 1; i < path.size(); ++i)
	{
		const KRVECTOR3 along = path[i] - path[i - 1];
		// The clamp keeps the nearest point between the two ends. The small addition prevents a
		// division by 0 where two points coincide.
		const float share = std::clamp(Dot(place - path[i - 1], along) / (LengthSquared(along) + 1e-6f), 0.0f, 1.0f);
		nearest = std::min(nearest, DistanceSquared(path[i - 1] + along * share, place));
	}
	return std::sqrt(nearest);
}
} // namespace

float Blobs(float x, float y, float size, int octaves, uint32_t seed)
{
	constexpr int CELLS = 1024;
	// A step of size metres moves on by one cell: at a size of 45 the 1024 cells span about 46 km.
	return Clouds(x / (size * CELLS), y / (size * CELLS), CELLS, octaves, seed);
}

float GetLandHeight(const Level &level, KRVECTOR3 place)
{
	return level.FindOpenRoom() ? HillGrid(level).GetHeight(place) : 0;
}

void AddGround(Site &site, const Room &open)
{
	const Level &level = site.level;
	const Mason mason(site, open.scene, open.box.GetFrame());
	const float width = open.box.size.x, depth = open.box.size.y;
	const auto addGround = [&](float left, float front, float right, float back) -> Face &
	{
		Face &face = mason.AddFace(Lying(left, front, right, back, 0), {open.floor.surface}, Face::Role::Shell);
		face.wear = Face::Wear::Ground;
		return face;
	};

	Face &ground = addGround(0, 0, width, depth);
	for (const Floor &floor : level.floors)
		if (floor.scene == open.scene && floor.box.low.z == open.box.low.z)
			Pave(ground, floor);
	// After the paving, so that paved pieces are cut up too.
	CutIntoTiles(ground);

	// A gorge begins right at the front edge, so the apron has no strip there. The front and back
	// strips take the corners, and those at the sides only the depth, so none overlap.
	if (level.hills.gorge.depth == 0)
		addGround(-APRON, -APRON, width + APRON, 0);
	addGround(-APRON, depth, width + APRON, depth + APRON);
	addGround(-APRON, 0, 0, depth);
	addGround(width, 0, width + APRON, depth);
	// This mason has no frame of its own, since the grid's corners are already in the world's
	// measures.
	AddHills(Mason(site, open.scene), level);
	for (const Hamlet &hamlet : level.hamlets)
		AddHamlet(site, hamlet);
}

const Floor *GroundPaint::FindPaving(KRVECTOR3 place) const
{
	const Floor *paving = nullptr;
	for (const Floor &floor : m_Level.floors)
		if (floor.box.low.z == m_pRoom->box.low.z && floor.box.Contains(place, 0.05f))
			paving = &floor;
	return paving;
}

float GroundPaint::GetDrift(KRVECTOR3 place) const
{
	// The sand is deepest at the paving's edge, so that one cannot tell where that is.
	float inside = 0;
	for (const Floor &floor : m_Level.floors)
	{
		const KRVECTOR3 gap = floor.box.GetGap(place);
		// How far the place lies within a floor: 2 m from one edge and 0.4 from the next gives
		// 0.4. The deepest counts, so an edge covered by another floor gathers no sand.
		if (floor.box.low.z == m_pRoom->box.low.z)
			inside = std::max(inside, -std::max(gap.x, gap.y));
	}
	if (inside == 0)
		return 1;
	const float sand = Blobs(place.x, place.y, 4.5f, 4, 221) + 0.75f * Step(1.5f, 0.0f, inside);
	// 1 is sand alone and 0 bare paving. Within 5 cm of the edge it is 1 whatever the blobs say.
	return std::max(Step(0.03f, 0.30f, sand), Step(0.3f, 0.05f, inside));
}

float GroundPaint::GetWeeds(KRVECTOR3 place) const
{
	constexpr float REACH = 1.7f;
	const KRVECTOR3 toEdge = m_pRoom->box.GetGap(place);
	// Without walls the search starts at the full reach, so only solids can bring weeds. The
	// absolute value lets them grow on both sides of a wall.
	float nearest = m_pRoom->walls.surface ? std::abs(std::max(toEdge.x, toEdge.y)) : REACH;
	for (const Solid &solid : m_Level.solids)
		if (solid.scene == m_pRoom->scene && solid.gate == 0 &&
		    DistanceSquared(place, solid.box.GetMiddle()) < Square(solid.box.size.x + solid.box.size.y + REACH))
			nearest = std::min(nearest, Length(Max(solid.box.GetGap(place), {})));
	if (nearest >= REACH)
		return 0;
	return Step(0.0f, 0.8f, 0.75f - nearest + 2.0f * Blobs(place.x, place.y, 3.5f, 3, 231)) * Step(REACH, 1, nearest);
}

KRVECTOR3 GroundPaint::GetColour(KRVECTOR3 place) const
{
	const Hills &hills = m_Level.hills;
	const KRVECTOR3 gap = m_pRoom->box.GetGap(place);
	const float outside = std::max(gap.x, gap.y), ragged = Blobs(place.x, place.y, 2.2f, 3, 241);

	// Later layers cover earlier ones: sand, field, stains, paving and then weeds. Drifted sand on
	// the paving thus shows the stains beneath.
	KRVECTOR3 colour = m_pRoom->floor.colour * (0.97f + 0.06f * Blobs(place.x, place.y, 7, 2, 242));
	if (outside > -1)
	{
		const KRVECTOR3 field =
		    Lerp(hills.colour, hills.verge, Step(-0.1f, 0.25f, Blobs(place.x, place.y, 40, 2, 243)));
		colour = Lerp(colour, field, Step(0, 3.5f, outside + 2 * ragged));
	}
	for (const Stain &stain : m_Level.stains)
	{
		const float aside = GetDistanceToPath(stain.path, Flat(place)), half = stain.width / 2;
		// Full up to 0.7 of the half width and gone at 1.15. Dividing by the root makes a broad
		// stain's edge stray further in metres, yet less for its size: at a half width of 4 m by
		// twice as much as at 1 m.
		colour = Lerp(colour, stain.colour, Step(1.15f, 0.7f, aside / half + 0.6f * ragged / std::sqrt(half)));
		if (stain.ruts)
			colour *= 1 - 0.13f * Step(0.3f, 0.08f, std::abs(aside - 0.8f + 0.15f * ragged));
	}
	if (const Floor *paving = FindPaving(place))
		colour = Lerp(paving->finish.colour, colour, paving->drift ? GetDrift(place) : 0);
	return outside < 2 ? Lerp(colour, hills.verge, 0.85f * GetWeeds(place)) : colour;
}

KRVECTOR3 GroundPaint::AddMist(KRVECTOR3 colour, KRVECTOR3 place) const
{
	const Hills::Gorge &gorge = m_Level.hills.gorge;
	// The room may be missing here. A depth of 0 leaves before the division below, and nothing at
	// or above the room's floor is misted.
	if (gorge.depth == 0 || !m_pRoom || place.z >= m_pRoom->box.low.z)
		return colour;
	// 0 at the brink and 1 on the gorge's floor: 20 m down in one of 40 gives 0.5. The mist is
	// full from 0.85 on, a little higher where it billows.
	const float sunk = (m_pRoom->box.low.z - place.z) / gorge.depth, billows = Blobs(place.x, place.y, 16, 2, 251);
	return Lerp(colour, gorge.mist * (0.97f + 0.12f * billows), Step(0.0f, 0.85f, sunk * (1 + 0.3f * billows)));
}

} // namespace levels
