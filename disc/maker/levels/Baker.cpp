#include "disc/maker/levels/Baker.h"

#include "disc/maker/DiscMaker.h"
#include "disc/maker/Fingerprint.h"
#include "disc/maker/levels/Building.h"
#include "disc/maker/levels/Land.h"
#include "disc/maker/levels/Samples.h"
#include "disc/maker/pictures/Patterns.h"
#include "engine/collision/TriangleTree.h"
#include "engine/foundation/KRMath.h"

#include <algorithm>
#include <utility>

// Ray tracing in two passes. The first finds the direct light of sun, lamps and windows for every texel. The second
// gathers the sky over the hemisphere; a ray that meets a face brings back what the first pass found there, which is
// bounce light and ambient occlusion in one. That light is smooth, so it is sampled half as finely, and blurred.

namespace levels
{
namespace
{
using Role = Face::Role;

constexpr float LIFT = 0.012f;                   // metres above a face at which its rays start
constexpr float SUN_REACH = 200, SKY_REACH = 40; // metres that their rays are followed
constexpr float SUN_SIZE = 0.012f;               // radians; it softens long shadows
constexpr float THROUGH_CLOTH = 0.5f;            // of the light that falls on its back
constexpr float BOUNCE = 0.8f;                   // of the light that a white face gives back
constexpr float OCCLUSION_REACH = 1.1f;          // metres within which a face darkens its neighbour
constexpr float BURIED_SHARE = 0.3f;             // of a sample's rays that may meet the inside of something
constexpr float GOLDEN = 0.618034f;              // steps of it never repeat, and spread most evenly

KRVECTOR3 Times(KRVECTOR3 a, KRVECTOR3 b)
{
	return {a.x * b.x, a.y * b.y, a.z * b.z};
}

float Fraction(float value)
{
	return value - std::floor(value);
}

// Brighter than the cosine, which would leave the ground dull under a low sun
float GetSlant(float cosine)
{
	return std::pow(cosine, 0.6f);
}

// Light above 1 keeps most of its hue, where clipping alone would turn a golden wall white.
KRVECTOR3 ToneMap(KRVECTOR3 light)
{
	const float most = std::max({light.x, light.y, light.z, 1.0f});
	return ToScreen(Lerp(light / most, Min(light, {1, 1, 1}), 0.35f));
}

KRVECTOR3 GetWallColour(const Face &face, KRVECTOR3 point)
{
	const float height = point.z - face.foot, along = Dot(point, face.across) + 7 * Dot(point, face.normal);
	const float dirt = Step(1.5f, 0, height + 0.9f * Blobs(along, height, 1.6f, 2, 301));
	const float streaks =
	    Step(0.0f, 0.4f, Blobs(along, height / 7, 0.55f, 2, 302) + 0.6f * Blobs(along, height, 3, 1, 303));
	return Times(face.colour, Lerp({1, 1, 1}, {0.80f, 0.76f, 0.70f}, dirt)) * (1 - 0.07f * streaks);
}

KRVECTOR3 GetRockColour(const Face &face, KRVECTOR3 point)
{
	const float along = point.x + point.y;
	const float rust = Step(0.02f, 0.2f, Blobs(along / 16, point.z + 0.12f * point.x, 1.5f, 2, 305));
	const float streaks = Step(0.0f, 0.4f, Blobs(along, point.z / 8, 1, 2, 306));
	return Times(face.colour, Lerp({1, 1, 1}, {0.94f, 0.85f, 0.76f}, rust)) * (1 - 0.09f * streaks);
}

// Where rays leave a face. Samples beside the polygon, or on its edge, move in until they are on it.
class Footing
{
public:
	explicit Footing(const Face &face) : m_Face(face)
	{
		for (const Face::Piece &piece : face.pieces)
			for (const KRVECTOR3 &corner : piece.corners)
				m_fLift = std::max(m_fLift, LIFT + Dot(corner - face.origin, face.normal)); // of a bent face
		if (face.pieces.size() == 1)
			m_pOutline = &face.pieces[0].corners;
	}

	KRVECTOR3 Find(KRVECTOR2 place) const
	{
		static constexpr float INSET = 0.02f;
		const auto inset = [](float at, float size)
		{ return std::clamp(at, std::min(INSET, size / 2), std::max(size - INSET, size / 2)); };
		KRVECTOR3 point = m_Face.ToWorld({inset(place.x, m_Face.size.x), inset(place.y, m_Face.size.y)});
		if (m_pOutline)
			point = PullIn(point);
		return point + m_Face.normal * m_fLift;
	}

private:
	KRVECTOR3 PullIn(KRVECTOR3 point) const
	{
		const Polygon &outline = *m_pOutline;
		KRVECTOR3 centre = GetCentre(outline);
		centre -= m_Face.normal * Dot(centre - m_Face.origin, m_Face.normal);
		float share = 1;
		for (size_t i = 0; i < outline.size(); ++i)
		{
			const KRVECTOR3 out = Cross(outline[(i + 1) % outline.size()] - outline[i], m_Face.normal);
			const float room = Dot(outline[i] - centre, out), needed = Dot(point - centre, out);
			if (needed > room && room > 0)
				share = std::min(share, 0.97f * room / needed);
		}
		return Lerp(centre, point, share);
	}

	const Face &m_Face;
	const Polygon *m_pOutline = nullptr;
	float m_fLift = LIFT;
};

class Baker
{
public:
	Baker(const Level &level, const std::deque<Face> &faces, Quality quality)
	    : m_Level(level), m_Weather(level.weather), m_Ground(level), m_nSunRays(quality == Quality::Draft ? 3 : 13),
	      m_nSkyRays(quality == Quality::Draft ? 20 : 56)
	{
		std::vector<CollisionTriangle> triangles;
		for (const Face &face : faces)
		{
			if (!face.IsDrawn())
				continue;
			const int columns = face.patch.columns, rows = face.patch.rows;
			const Samples fine(face, columns, rows);
			m_Patches.push_back({face, Footing(face), fine, fine, Samples(face, columns / 2 + 1, rows / 2 + 1)});
			if (face.role == Role::Glow || face.role == Role::Thread)
				continue;
			for (const Face::Piece &piece : face.pieces)
				for (const auto &[a, b, c] : Triangulate(piece.corners))
					triangles.push_back({piece.corners[a], piece.corners[b], piece.corners[c]});
			m_Owners.resize(triangles.size(), m_Patches.size() - 1);
		}
		m_Tree = TriangleTree(triangles);
	}

	std::string Bake(const std::vector<Page> &pages)
	{
		Sample(&Patch::colour, &Baker::GetColour);
		Sample(&Patch::direct, &Baker::GetDirectLight);
		ForEach(m_Patches.size(), [&](size_t i) { m_Patches[i].direct.FillBuried({}); });
		Sample(&Patch::gathered, &Baker::GetIndirectLight);

		std::vector<size_t> starts = {0};
		for (const Page &page : pages)
			starts.push_back(starts.back() + size_t(3) * page.width * page.height);
		std::string texels(starts.back(), '\0');
		ForEach(m_Patches.size(),
		        [&](size_t i)
		        {
			        const int page = m_Patches[i].face.patch.page;
			        Develop(m_Patches[i], &texels[starts[page]], pages[page].width);
		        });
		return texels;
	}

private:
	struct Patch
	{
		const Face &face;
		Footing footing;
		Samples colour, direct, gathered;
	};
	using Light = std::optional<KRVECTOR3>;

	// Row by row, for the ground alone is a third of the work.
	void Sample(Samples Patch::*grid, Light (Baker::*find)(const Patch &, KRVECTOR2, float) const)
	{
		std::vector<std::pair<Patch *, int>> rows;
		for (Patch &patch : m_Patches)
			for (int row = 0; row < (patch.*grid).CountRows(); ++row)
				rows.emplace_back(&patch, row);
		ForEach(rows.size(),
		        [&](size_t i)
		        {
			        const auto [patch, row] = rows[i];
			        Samples &samples = patch->*grid;
			        for (int column = 0; column < samples.CountColumns(); ++column)
			        {
				        // Nine neighbours turn their rays by ninths, which the blur adds up to an even spread.
				        const float turn = Fraction(0.3333f * column + 0.1111f * row + 0.1f * Chance(column, row, 1));
				        samples.Set(column, row, (this->*find)(*patch, samples.GetPlace(column, row), turn));
			        }
		        });
	}

	bool IsIndoors(const Face &face) const { return !m_Level.scenes[face.scene].open; }

	KRVECTOR3 GetAmbient(const Face &face) const
	{
		return IsIndoors(face) ? m_Level.scenes[face.scene].ambient : m_Weather.skyLight * 0.5f;
	}

	// Only what is inside a solid sees the back of a face.
	bool IsFromWithin(const TriangleTree::RayHit &hit) const
	{
		return !hit.front && m_Patches[m_Owners[hit.triangle]].face.role != Role::Thin;
	}

	Light GetColour(const Patch &patch, KRVECTOR2 place, float) const
	{
		const Face &face = patch.face;
		const KRVECTOR3 point = face.ToWorld(place);
		switch (face.wear)
		{
		case Face::Wear::Wall:
			return GetWallColour(face, point);
		case Face::Wear::Ground:
			return Times(face.colour, m_Ground.GetColour(point));
		case Face::Wear::Roof:
			return face.colour * (0.94f + 0.13f * Blobs(point.x, point.y, 1.7f, 2, 304));
		case Face::Wear::Rock:
			return GetRockColour(face, point);
		case Face::Wear::None:
			break;
		}
		return face.colour;
	}

	Light GetDirectLight(const Patch &patch, KRVECTOR2 place, float) const
	{
		const Light sun = GetSunlight(patch, place);
		if (!sun)
			return std::nullopt;
		const KRVECTOR3 point = patch.footing.Find(place);
		return *sun + GetLamplight(patch.face, point) + GetWindowLight(patch.face, point);
	}

	Light GetSunlight(const Patch &patch, KRVECTOR2 place) const
	{
		const Face &face = patch.face;
		const KRVECTOR3 &toSun = m_Weather.toSun;
		const float cosine = Dot(face.normal, toSun);
		if ((cosine <= 0 && face.role != Role::Thin) || m_Weather.sunLight == KRVECTOR3{})
			return KRVECTOR3{};

		const KRVECTOR2 step = patch.direct.GetStep();
		const KRVECTOR3 through = cosine < 0 ? face.normal * (-3 * LIFT) : KRVECTOR3{};
		int lit = 0, open = 0;
		for (int i = 0; i < m_nSunRays; ++i)
		{
			const float x = (i + 0.5f) / m_nSunRays - 0.5f, y = Fraction(i * GOLDEN + 0.3f) - 0.5f;
			const KRVECTOR3 start = patch.footing.Find(place + KRVECTOR2{x * step.x, y * step.y} * 1.6f) + through;
			const auto hit = m_Tree.CastRay(start, (toSun + KRVECTOR3{y, -x, x + y} * SUN_SIZE) * SUN_REACH);
			lit += !hit;
			open += !hit || !IsFromWithin(*hit);
		}
		if (open == 0)
			return std::nullopt;
		return m_Weather.sunLight * (GetSlant(std::abs(cosine)) * (cosine < 0 ? THROUGH_CLOTH : 1) * lit / open);
	}

	KRVECTOR3 GetLamplight(const Face &face, KRVECTOR3 point) const
	{
		constexpr float HOUSING = 0.3f; // so near a lamp nothing shades it
		constexpr KRVECTOR3 SPOTS[] = {
		    {.07f, .07f, .05f}, {-.07f, -.07f, .05f}, {.07f, -.07f, -.05f}, {-.07f, .07f, -.05f}};
		KRVECTOR3 light;
		for (const Lamp &lamp : m_Level.lamps)
		{
			const float distance = Distance(lamp.position, point);
			const float cosine = Dot(lamp.position - point, face.normal) / distance;
			if (distance >= lamp.range || !(cosine > 0))
				continue;
			const float reach = std::max(1 - HOUSING / distance, 0.0f);
			for (const KRVECTOR3 &spot : SPOTS)
				if (!m_Tree.IsBlocked(point, (lamp.position + spot - point) * reach))
					light += lamp.colour * (Square(1 - distance / lamp.range) * GetSlant(cosine) / std::size(SPOTS));
		}
		return light;
	}

	// Too few of the sky's rays would find a window, so indoors each is an area light. It is brighter than the day
	// behind it, as eyes widen in a room.
	KRVECTOR3 GetWindowLight(const Face &face, KRVECTOR3 point) const
	{
		constexpr float WIDENING = 5;
		const KRVECTOR3 day = (m_Weather.skyLight + m_Weather.sunLight * 0.15f) * WIDENING;
		KRVECTOR3 light;
		for (const Hole &hole : m_Level.holes)
		{
			const int inner = hole.scenes[1] == face.scene;
			if (!IsIndoors(face) || hole.scenes[inner] != face.scene || !m_Level.scenes[hole.scenes[1 - inner]].open)
				continue;
			const Polygon portal = GetPortal(hole, inner);
			const KRVECTOR3 quarter = GetAreaNormal(portal) / 4;
			for (const KRVECTOR3 &corner : portal)
			{
				const KRVECTOR3 way = Lerp(corner, hole.box.GetMiddle(), 0.5f) - point, along = Normalized(way);
				const float facing = Dot(along, face.normal), seen = Dot(along, quarter);
				if (facing > 0 && seen > 0 && !m_Tree.IsBlocked(point, way))
					light += day * (facing * seen / (PI * LengthSquared(way) + 2));
			}
		}
		return light;
	}

	// A small panel may have all its samples under its frame.
	Light GetIndirectLight(const Patch &patch, KRVECTOR2 place, float turn) const
	{
		const Light light = Gather(patch, place, turn);
		if (light || std::max(patch.gathered.CountColumns(), patch.gathered.CountRows()) > 4)
			return light;
		return Gather(patch, (place + patch.face.size * 0.5f) * 0.5f, turn);
	}

	Light Gather(const Patch &patch, KRVECTOR2 place, float turn) const
	{
		const Face &face = patch.face;
		const KRVECTOR3 start = patch.footing.Find(place);
		const KRVECTOR3 sky = IsIndoors(face) ? GetAmbient(face) : m_Weather.skyLight;
		KRVECTOR3 sum;
		int within = 0;
		for (int i = 0; i < m_nSkyRays; ++i)
		{
			// A spiral over the disc, lifted to the hemisphere, is spread by the cosine.
			const float share = (i + 0.05f + 0.9f * Fraction(3 * turn)) / m_nSkyRays,
			            angle = 2 * PI * (i * GOLDEN + turn);
			const KRVECTOR3 way = (face.across * std::cos(angle) + face.up * std::sin(angle)) * std::sqrt(share) +
			                      face.normal * std::sqrt(1 - share);
			const auto hit = m_Tree.CastRay(start, way * SKY_REACH);
			if (!hit)
				sum += sky;
			else if (IsFromWithin(*hit))
				++within;
			else
				sum += GetBounce(face, m_Patches[m_Owners[hit->triangle]], start + way * (hit->fraction * SKY_REACH)) *
				       Lerp(0.25f, 1, std::min(hit->fraction * SKY_REACH / OCCLUSION_REACH, 1.0f));
		}
		if (within > BURIED_SHARE * m_nSkyRays)
			return std::nullopt;
		return sum / static_cast<float>(m_nSkyRays - within);
	}

	KRVECTOR3 GetBounce(const Face &to, const Patch &from, KRVECTOR3 point) const
	{
		const KRVECTOR2 place = from.face.ToPlane(point);
		const KRVECTOR3 colour = from.colour.GetNearest(place), reflected = Times(colour, colour) * BOUNCE;
		const KRVECTOR3 direct = Times(reflected, from.direct.GetNearest(place)) * BOUNCE;
		return direct + (IsIndoors(to) ? GetAmbient(to) : Times(reflected, GetAmbient(from.face)));
	}

	void Develop(Patch &patch, char *page, int width) const
	{
		const Face &face = patch.face;
		patch.gathered.FillBuried(GetAmbient(face));
		patch.gathered.Blur();
		for (int row = 0; row < face.patch.rows; ++row)
		{
			char *texel = page + 3 * ((face.patch.top + row) * width + face.patch.left);
			for (int column = 0; column < face.patch.columns; ++column)
			{
				const KRVECTOR3 light =
				    patch.direct.Get(column, row) + patch.gathered.GetBetween(patch.direct.GetPlace(column, row));
				const KRVECTOR3 colour = patch.colour.Get(column, row);
				KRVECTOR3 seen = face.role == Role::Glow ? colour : Times(colour, ToneMap(Max(light, {})));
				if (!IsIndoors(face))
					seen = m_Ground.AddMist(seen, face.ToWorld(patch.direct.GetPlace(column, row)));
				for (float channel : {seen.x, seen.y, seen.z})
					*texel++ = static_cast<char>(std::lround(std::clamp(channel, 0.0f, 1.0f) * 255));
			}
		}
	}

	const Level &m_Level;
	const Weather &m_Weather;
	GroundPaint m_Ground;
	int m_nSunRays, m_nSkyRays;
	std::deque<Patch> m_Patches;
	TriangleTree m_Tree;
	std::vector<size_t> m_Owners; // the patch of each triangle
};

// Of values without padding
template <class... Values>
void Note(Fingerprint &inputs, const Values &...values)
{
	(inputs.AddBytes(&values, sizeof(values)), ...);
}
} // namespace

std::string BakeLight(const Level &level, const std::deque<Face> &faces, const std::vector<Page> &pages,
                      Quality quality)
{
	return Baker(level, faces, quality).Bake(pages);
}

void DescribeLight(const Level &level, const std::deque<Face> &faces, Quality quality, Fingerprint &inputs)
{
	Note(inputs, quality, level.weather.toSun, level.weather.sunLight, level.weather.skyLight, level.hills);
	for (const Scene &scene : level.scenes)
		Note(inputs, scene.open, scene.ambient);
	for (const Room &room : level.rooms)
		Note(inputs, room.box, room.floor.colour, room.walls.surface != nullptr);
	for (const Solid &solid : level.solids)
		Note(inputs, solid.scene, solid.box, solid.gate);
	for (const Hole &hole : level.holes)
		Note(inputs, hole.box, hole.scenes);
	for (const Lamp &lamp : level.lamps)
		Note(inputs, lamp.position, lamp.colour, lamp.range);
	for (const Floor &floor : level.floors)
		Note(inputs, floor.box, floor.finish.colour, floor.drift);
	for (const Stain &stain : level.stains)
	{
		Note(inputs, stain.width, stain.colour, stain.ruts);
		for (const KRVECTOR3 &point : stain.path)
			Note(inputs, point);
	}
	for (const Face &face : faces)
	{
		Note(inputs, face.scene, face.role, face.colour, face.wear, face.foot, face.patch);
		for (const Face::Piece &piece : face.pieces)
			for (const KRVECTOR3 &corner : piece.corners)
				Note(inputs, corner);
	}
}

} // namespace levels
