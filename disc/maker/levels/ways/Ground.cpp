#include "disc/maker/levels/ways/Ground.h"

#include "disc/maker/levels/Houses.h"
#include "engine/foundation/KRMath.h"
#include "game/ai/navigation/OutlineTracer.h"

#include <algorithm>
#include <iterator>
#include <span>

// Each floor is traced twice. The first time gives the true plan: what one can stand on, less the walls, with the
// doorways cut through them. The second takes a man's clearance from all its edges, and from the props.

namespace levels
{
namespace
{
constexpr float HEADROOM = HEADROOM_METRES * UNITS_PER_METRE;
constexpr float OVERLAP = 12; // of two regions, each way from the spot where a path changes over
constexpr float RAIL = 1;     // the thickness of the unseen walls that keep a walker on a ramp
constexpr float TRUNK = 0.5f; // of a tree node, in metres

// Upright prisms, with a quick answer for the many points that are far from one
class Shapes
{
public:
	void Add(Outline outline)
	{
		KRVECTOR3 low = outline[0], high = low;
		for (const KRVECTOR3 &vertex : outline)
		{
			low = Min(low, vertex);
			high = Max(high, vertex);
		}
		m_Shapes.push_back({low, high, std::move(outline)});
	}

	int Count(KRVECTOR3 point) const // those that hold it
	{
		int count = 0;
		for (const auto &[low, high, outline] : m_Shapes)
			count += point.x > low.x && point.x < high.x && point.y > low.y && point.y < high.y &&
			         IsInsideOutline(outline, point);
		return count;
	}

	void AppendTo(std::vector<Outline> &outlines) const
	{
		for (const Shape &shape : m_Shapes)
			outlines.push_back(shape.outline);
	}

private:
	struct Shape
	{
		KRVECTOR3 low, high;
		Outline outline;
	};
	std::vector<Shape> m_Shapes;
};

// A rectangle along a line, so much wider to each side and longer at each end.
Outline Widen(const OutlineEdge &line, float aside, float beyond)
{
	const KRVECTOR3 right = RightOf(line) * aside, along = Normalized(Flat(line.to - line.from)) * beyond;
	return {line.from - along + right, line.to + along + right, line.to + along - right, line.from - along - right};
}

Outline ToUnits(std::vector<KRVECTOR3> metres)
{
	for (KRVECTOR3 &point : metres)
		point = point * UNITS_PER_METRE;
	return metres;
}

Outline Inflate(const Outline &rectangle, float margin = CLEARANCE)
{
	const OutlineEdge axis = {Lerp(rectangle[0], rectangle[3], 0.5f), Lerp(rectangle[1], rectangle[2], 0.5f)};
	return Widen(axis, Distance(rectangle[0], rectangle[3]) / 2 + margin, margin);
}

float GetBottom(const Box &box)
{
	return box.low.z * UNITS_PER_METRE;
}

float GetTop(const Box &box)
{
	return box.GetHigh().z * UNITS_PER_METRE;
}

bool HasFlatTop(const Solid &solid)
{
	const bool flatRoof = solid.kind == Solid::Kind::House && solid.style.roof == HouseStyle::Roof::Flat;
	return flatRoof || (solid.kind == Solid::Kind::Block && solid.finish.surface);
}

// Across a ramp, just before its head: there the floor at its foot and that at its head overlap.
OutlineEdge GetLinkLine(const Solid &ramp)
{
	const OutlineEdge head = GetEdge(ToUnits(ramp.box.GetFootprint()), static_cast<size_t>(ramp.rises));
	const KRVECTOR3 down = RightOf(head) * -(CLEARANCE + OVERLAP);
	return {head.from + down, head.to + down};
}

// One scene at one height
class FloorPlan
{
public:
	FloorPlan(const Level &level, int scene, float height) : m_fHeight(height)
	{
		for (const Room &room : level.rooms)
			if (room.scene == scene && IsLevelWith(GetBottom(room.box)))
				m_Ground.Add(ToUnits(room.box.GetFootprint()));
		for (const Solid &solid : level.solids)
			if (solid.scene == scene)
				AddSolid(solid);
		for (const Hole &hole : level.holes)
			if (std::ranges::count(hole.scenes, scene))
				AddHole(hole);
		for (const Prop &prop : level.props)
			if (prop.scene == scene && prop.obstacle && IsInTheWay(*prop.obstacle))
				m_Margins.Add(Inflate(ToUnits(prop.obstacle->GetFootprint())));
		for (const Beam &beam : level.beams)
			if (beam.scene == scene)
				AddBeam(beam);
		for (const NodeLine &node : level.nodes)
			if (node.scene == scene && (node.className == "tree" || node.className == "nod:tree"))
				Avoid(Box{node.position - KRVECTOR3{TRUNK, TRUNK, 0} / 2, {TRUNK, TRUNK, 0}}.GetFootprint());
		for (const std::vector<KRVECTOR3> &footprint : level.ways.avoided)
			Avoid(footprint);
	}

	std::vector<Outline> Trace()
	{
		std::vector<Outline> shapes;
		for (const Shapes *each : {&m_Ground, &m_Walls, &m_Openings})
			each->AppendTo(shapes);
		const auto isFloor = [&](KRVECTOR3 point)
		{ return m_Openings.Count(point) || (m_Ground.Count(point) && !m_Walls.Count(point)); };
		for (const Outline &outline : TraceFreeGround(shapes, isFloor))
			for (size_t i = 0; i < outline.size(); ++i)
				m_Margins.Add(Widen(GetEdge(outline, i), CLEARANCE, CLEARANCE));

		shapes.clear();
		m_Margins.AppendTo(shapes);
		return TraceFreeGround(shapes, [&](KRVECTOR3 point) { return !m_Margins.Count(point) && isFloor(point); });
	}

private:
	bool IsLevelWith(float height) const { return std::abs(height - m_fHeight) <= HIGHEST_STEP; }
	bool IsInTheWay(const Box &box) const
	{
		return GetTop(box) > m_fHeight + HIGHEST_STEP && GetBottom(box) < m_fHeight + HEADROOM;
	}

	void Avoid(const std::vector<KRVECTOR3> &footprint)
	{
		if (IsLevelWith(footprint[0].z * UNITS_PER_METRE))
			m_Margins.Add(Inflate(ToUnits(footprint)));
	}

	void AddSolid(const Solid &solid)
	{
		const Outline footprint = ToUnits(solid.box.GetFootprint());
		if (HasFlatTop(solid) && IsLevelWith(GetTop(solid.box)))
			m_Ground.Add(solid.kind == Solid::Kind::House ? Inflate(footprint, -PARAPET_WIDTH * UNITS_PER_METRE)
			                                              : footprint);
		else if (solid.IsRamp() && IsLevelWith(GetTop(solid.box)))
			m_Ground.Add(Widen(GetLinkLine(solid), CLEARANCE + OVERLAP, 0));
		else if (solid.IsRamp() && IsLevelWith(GetBottom(solid.box)))
			for (const size_t side : {0, 1, 3}) // all but its foot
				m_Walls.Add(Widen(GetEdge(footprint, (static_cast<size_t>(solid.rises) + side) % 4), RAIL, 0));
		else if (IsInTheWay(solid.box))
			for (const Box &box : solid.GetObstacles())
				m_Walls.Add(ToUnits(box.GetFootprint()));
	}

	// One ducks under its high end and steps over its low one.
	void AddBeam(const Beam &beam)
	{
		const KRVECTOR3 from = beam.from * UNITS_PER_METRE, to = beam.to * UNITS_PER_METRE;
		const float low = m_fHeight + HIGHEST_STEP, high = m_fHeight + HEADROOM;
		if (std::max(from.z, to.z) < low || std::min(from.z, to.z) > high)
			return;
		const auto cut = [&](KRVECTOR3 end)
		{ return from.z == to.z ? end : Lerp(from, to, (std::clamp(end.z, low, high) - from.z) / (to.z - from.z)); };
		const KRVECTOR3 upright = Flat(from) == Flat(to) ? KRVECTOR3{RAIL, 0, 0} : KRVECTOR3{}; // it needs a direction
		const float margin = CLEARANCE + beam.thickness * UNITS_PER_METRE / 2;
		m_Margins.Add(Widen({cut(from), cut(to) + upright}, margin, margin));
	}

	// Through a doorway the ground goes on a little beyond the portal. A hatch is walked around.
	void AddHole(const Hole &hole)
	{
		if (hole.axis == 2)
		{
			if (IsLevelWith(GetTop(hole.box)))
				m_Walls.Add(ToUnits(hole.box.GetFootprint()));
			return;
		}
		if (!IsLevelWith(GetBottom(hole.box)) || GetTop(hole.box) < GetBottom(hole.box) + HEADROOM)
			return;
		const KRVECTOR3 size = hole.box.size * UNITS_PER_METRE, middle = hole.box.GetMiddle() * UNITS_PER_METRE;
		const KRVECTOR3 halfWidth = GetAxis(1 - hole.axis) * (Dot(size, GetAxis(1 - hole.axis)) / 2);
		const float halfDepth = std::max(Dot(size, GetAxis(hole.axis)) / 2, CLEARANCE + OVERLAP);
		m_Openings.Add(Widen({middle - halfWidth, middle + halfWidth}, halfDepth, 0));
	}

	float m_fHeight;
	Shapes m_Ground, m_Walls, m_Openings;
	Shapes m_Margins; // too near to something
};

// Of each scene's floors the lowest stands for all that are less than a step above it.
std::vector<float> ListFloors(const Level &level, int scene, const std::vector<float> &wanted)
{
	std::vector<float> heights;
	for (const Room &room : level.rooms)
		if (room.scene == scene)
			heights.push_back(GetBottom(room.box));
	for (const Solid &solid : level.solids)
		if (solid.scene == scene && HasFlatTop(solid) &&
		    std::ranges::any_of(wanted,
		                        [&](float height) { return std::abs(height - GetTop(solid.box)) <= HIGHEST_STEP; }))
			heights.push_back(GetTop(solid.box));
	std::ranges::sort(heights);
	heights.erase(
	    std::unique(heights.begin(), heights.end(), [](float low, float high) { return high - low <= HIGHEST_STEP; }),
	    heights.end());
	return heights;
}

float GetArea(const Region &region)
{
	return -GetSignedArea(region.boundary);
}
} // namespace

bool Region::Contains(KRVECTOR3 point) const
{
	return IsInsideOutline(boundary, point) &&
	       std::ranges::none_of(holes, [&](const Outline &hole) { return IsInsideOutline(hole, point); });
}

bool Region::Carries(KRVECTOR3 feet) const
{
	return std::abs(feet.z - height) <= HIGHEST_STEP && Contains(feet);
}

std::vector<Region> FindRegions(const Level &level, std::vector<float> heights)
{
	std::vector<Region> regions;
	for (int scene = 0; scene < std::ssize(level.scenes); ++scene)
		for (const float height : ListFloors(level, scene, heights))
		{
			const std::vector<Outline> outlines = FloorPlan(level, scene, height).Trace();
			const size_t first = regions.size();
			for (const Outline &outline : outlines)
				if (GetSignedArea(outline) < 0)
					regions.push_back({scene, height, outline, {}});

			// A hole belongs to the smallest boundary around it: a walled yard lies in a hole of the street.
			const std::span floor = std::span(regions).subspan(first);
			std::ranges::stable_sort(floor, {}, GetArea);
			for (const Outline &outline : outlines)
			{
				const OutlineEdge edge = GetEdge(outline, 0);
				const KRVECTOR3 beside = Lerp(edge.from, edge.to, 0.5f) + RightOf(edge) * 0.02f;
				const auto around = std::ranges::find_if(floor, [&](const Region &region)
				                                         { return IsInsideOutline(region.boundary, beside); });
				if (GetSignedArea(outline) > 0 && around != floor.end())
					around->holes.push_back(outline);
			}
		}
	return regions;
}

std::vector<RampLink> FindRampLinks(const Level &level)
{
	std::vector<RampLink> links;
	for (const Solid &solid : level.solids)
		if (solid.IsRamp() && GetTop(solid.box) > GetBottom(solid.box) + HIGHEST_STEP)
		{
			const OutlineEdge line = GetLinkLine(solid);
			links.push_back({solid.scene, Lerp(line.from, line.to, 0.5f), GetTop(solid.box)});
		}
	return links;
}

int FindSceneAbove(const Level &level, KRVECTOR3 feet)
{
	return level.FindScene((feet + WORLD_UP * HIGHEST_STEP) / UNITS_PER_METRE);
}

std::vector<Box> ListStandingBoxes(const Level &level, int scene)
{
	std::vector<Box> boxes;
	for (const Solid &solid : level.solids)
		if (solid.scene == scene && !solid.IsRamp() && solid.finish.surface)
			std::ranges::copy(solid.GetObstacles(), std::back_inserter(boxes));
	for (const Prop &prop : level.props)
		if (prop.scene == scene && prop.obstacle)
			boxes.push_back(*prop.obstacle);
	return boxes;
}

} // namespace levels
