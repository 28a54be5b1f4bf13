#include "disc/maker/levels/Cliffs.h"

#include "disc/maker/levels/Surfaces.h"
#include "disc/maker/pictures/Patterns.h"
#include "engine/foundation/KRMath.h"

#include <algorithm>

// A cliff is a stack of rings, joined by triangles. The lowest follows the box; those above are rounder and smaller.
// Each column of corners keeps most of its depth all the way up, which makes buttresses and gullies, and each bed of
// rock ends in a ledge.

namespace levels
{
namespace
{
constexpr float FLATTEST_ROCK = 0.62f; // the upward share of a facet's normal, above which grass grows on it
constexpr float DEEPEST_FOOT = 0.55f;  // metres behind the box: more, and one would notice what stops him

class Rock
{
public:
	explicit Rock(const Solid &cliff)
	    : m_vSize(cliff.box.size), m_Style(cliff.rock),
	      m_nSeed(static_cast<uint32_t>(std::lround(std::abs(31 * cliff.box.low.x + 977 * cliff.box.low.y)))),
	      m_fFacet(0.62f * std::pow(m_vSize.x * m_vSize.y * m_vSize.z, 0.2f) + 0.045f * m_vSize.z),
	      m_nBeds(std::max(1, static_cast<int>(std::round(m_vSize.z / (1.15f * m_fFacet)))))
	{
		const std::vector<KRVECTOR3> corners = Box{{}, m_vSize}.GetFootprint();
		for (size_t side = 0; side < corners.size(); ++side)
		{
			const KRVECTOR3 from = corners[side], to = corners[(side + 1) % corners.size()];
			const int steps = std::max(2, static_cast<int>(std::round(Distance(from, to) / m_fFacet)));
			for (int step = 0; step < steps; ++step)
				m_Foot.push_back(Lerp(from, to, (step + (step ? 0.6f * Roll(step, side, 1) - 0.3f : 0)) / steps));
		}
	}

	// From the foot up; the last ring is a single point.
	std::vector<Polygon> GetFacets() const
	{
		std::vector<Polygon> facets;
		for (int ring = 0; ring < 2 * m_nBeds; ++ring)
		{
			for (int column = 0; column < std::ssize(m_Foot); ++column)
			{
				const int next = (column + 1) % std::ssize(m_Foot);
				const KRVECTOR3 a = GetCorner(column, ring), b = GetCorner(next, ring);
				const KRVECTOR3 c = GetCorner(next, ring + 1), d = GetCorner(column, ring + 1);
				if (c == d)
					facets.push_back({a, b, c});
				else if (Roll(column, ring, 2) < 0.5f)
					facets.insert(facets.end(), {{a, b, c}, {c, d, a}});
				else
					facets.insert(facets.end(), {{d, a, b}, {b, c, d}});
			}
		}
		return facets;
	}

	float Roll(size_t column, size_t row, uint32_t what) const
	{
		return Chance(static_cast<int>(column), static_cast<int>(row), m_nSeed + what);
	}

private:
	// Rings come in pairs: the foot of a bed, and its brow.
	KRVECTOR3 GetCorner(int column, int ring) const
	{
		const KRVECTOR3 middle = Flat(m_vSize) / 2, out = m_Foot[column] - middle;
		if (ring == 2 * m_nBeds)
			return middle + WORLD_UP * m_vSize.z;
		if (ring == 0)
			return middle + out - Normalized(out) * (DEEPEST_FOOT * Roll(column, 0, 3));

		const int bed = ring / 2;
		const bool brow = ring % 2, rim = ring == 2 * m_nBeds - 1;
		const float peak = Square(1 - m_Style.top);
		const float rise = (bed + (brow ? 0.9f - 0.34f * peak : 0) + 0.5f * (Roll(column, (ring + 1) / 2, 4) - 0.6f) +
		                    (brow ? 0 : 0.14f * Roll(column, ring, 5))) /
		                   m_nBeds;
		const float setBack = (bed + (brow ? 0.2f + 0.4f * peak : 0)) / (m_nBeds - 0.8f + 0.8f * peak);
		const float round = Lerp(1, 1 / Length({out.x / middle.x, out.y / middle.y, 0}), 0.1f + 0.6f * setBack * peak);
		const float gully = (0.55f * Square(Roll(column, 0, 3)) + 0.6f * Roll((column + bed) / 2, bed, 6)) * m_fFacet /
		                    std::max(Length(out), m_fFacet);
		const float height = rim && m_Style.flat ? 1 : std::min(rise, 1.0f);
		return middle + out * (round * Lerp(1, m_Style.top, setBack) * (1 - 0.75f * gully)) +
		       WORLD_UP * (height * m_vSize.z);
	}

	KRVECTOR3 m_vSize;
	RockStyle m_Style;
	uint32_t m_nSeed;
	float m_fFacet; // metres
	int m_nBeds;
	Polygon m_Foot;
};

// The far sides of the mountains around would cost as much as all that is seen.
bool CanBeSeen(const Polygon &facet, const Room &open)
{
	constexpr float HIGHEST_EYE = 14;
	const KRVECTOR3 normal = GetAreaNormal(facet), rise = WORLD_UP * (normal.z > 0 ? HIGHEST_EYE : 0);
	return std::ranges::any_of(open.box.GetFootprint(),
	                           [&](KRVECTOR3 corner) { return Dot(corner + rise - facet[0], normal) > 0; });
}

Finish GetCoat(const Site &site, const Solid &cliff, const Polygon &facet, float chance)
{
	const KRVECTOR3 middle = GetCentre(facet);
	const float upward = Normalized(GetAreaNormal(facet)).z;
	if (middle.z / cliff.box.size.z + 0.45f * upward + 0.12f * chance > 1.3f - cliff.rock.snow && cliff.rock.snow > 0)
		return {FindSurface("plain"), {1, 1, 1}};
	if (upward > FLATTEST_ROCK && cliff.rock.snow == 0)
		return {FindSurface("cloth"), site.level.hills.verge * (0.92f + 0.12f * chance)};
	return {cliff.finish.surface, cliff.finish.colour * (0.86f + 0.14f * chance)};
}

void PlantFirs(const Mason &mason, const Rock &rock, std::vector<KRVECTOR3> ledges, int count)
{
	constexpr float ROOTED = 0.35f;
	for (int i = 0; i < count && !ledges.empty(); ++i)
	{
		const auto ledge = ledges.begin() + static_cast<int>(rock.Roll(i, 0, 7) * (std::ssize(ledges) - 0.01f));
		Prop fir;
		fir.model = "fir";
		fir.position = *ledge - WORLD_UP * ROOTED;
		fir.yaw = 360 * rock.Roll(i, 0, 8);
		fir.scale = 0.35f + 0.35f * rock.Roll(i, 0, 9);
		mason.AddProp(fir);
		ledges.erase(ledge);
	}
}
} // namespace

void AddCliff(Site &site, const Solid &cliff)
{
	const Mason mason(site, cliff.scene, cliff.box.GetFrame());
	const Room *open = site.level.FindOpenRoom();
	const Rock rock(cliff);
	const std::vector<Polygon> facets = rock.GetFacets();
	std::vector<KRVECTOR3> ledges;
	for (size_t i = 0; i < facets.size(); ++i)
	{
		if (open && !CanBeSeen(Transformed(facets[i], mason.GetFrame()), *open))
			continue;
		const Finish coat = GetCoat(site, cliff, facets[i], rock.Roll(i / 2, 0, 10));
		mason.AddFace(facets[i], coat, Face::Role::Solid).wear = Face::Wear::Rock;
		if (Normalized(GetAreaNormal(facets[i])).z > FLATTEST_ROCK)
			ledges.push_back(GetCentre(facets[i]));
	}
	PlantFirs(mason, rock, std::move(ledges), cliff.rock.firs);
	mason.AddBox({}, cliff.box.size, {}, Mason::AROUND);
}

} // namespace levels
