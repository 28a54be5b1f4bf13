/*
 * Turns props and wires into geometry. GetPropFaces builds the faces of a model about its own
 * origin and gives them a surface and a role; GetPlacement holds the turn and the move to its
 * place in the level. MeasureObstacle goes over the same faces to find the box that stops a man,
 * and whether a prop has such a box decides in GetPropFaces between solid faces and trim. AddWire
 * hangs a sagging thread, with flags or washing on its inner spans.
 */
#include "disc/maker/levels/Props.h"

#include "disc/maker/levels/Surfaces.h"
#include "disc/maker/pictures/Patterns.h"
#include "disc/maker/shapes/ShapeLibrary.h"
#include "engine/foundation/KRMath.h"

#include <algorithm>

namespace levels
{
namespace
{
constexpr float METRES_PER_CENTIMETRE = 0.01f;
constexpr float LOWEST_OBSTACLE = 0.32f; // a little more than a step

// A model says only which colour a face has, which is enough to guess what it sounds like.
const Surface *GuessSurface(std::string_view colour)
{
	constexpr std::pair<const char *, const char *> KINDS[] = {
	    {"timber", "wood beam walnut brown"},
	    {"cloth", "sack webbing hay straw linen olive moss sage leaf leafdark pine"},
	    {"plain", "stone trim cream tile brick cobble"}};
	// Colours are compared as whole words, which is why "leafdark" is listed besides "leaf".
	for (const auto &[surface, colours] : KINDS)
		if (std::ranges::count(SplitList(colours, ' '), colour))
			return FindSurface(surface);
	return FindSurface("iron");
}

// With the longest edge first, the least texels are wasted around it.
Polygon GetCorners(const ShapeFace &face, float scale)
{
	Polygon corners;
	for (const ShapeCorner &corner : face.corners)
		corners.push_back(corner.position * scale);
	const auto length = [&](size_t i) { return DistanceSquared(corners[i], corners[(i + 1) % corners.size()]); };
	size_t longest = 0;
	for (size_t i = 1; i < corners.size(); ++i)
		longest = length(i) > length(longest) ? i : longest;
	std::rotate(corners.begin(), corners.begin() + longest, corners.end());
	return corners;
}

bool AreTwins(const Polygon &a, const Polygon &b)
{
	// The order does not matter, since the back of a sheet runs the other way round. The
	// coordinates must be exactly equal.
	return std::ranges::is_permutation(a, b);
}

void HangOnWire(const Mason &mason, const Wire &wire, KRVECTOR3 from, KRVECTOR3 to, int number)
{
	constexpr const char *FLAGS[] = {"teal", "amber", "white", "rose", "green"};
	constexpr const char *WASHING[] = {"linen", "blue", "white", "straw", "rose"};
	const bool flags = wire.load == Wire::Load::Flags;
	const Finish cloth = {FindSurface("cloth"), mason.GetSite().GetColour((flags ? FLAGS : WASHING)[number % 5])};
	// On a span of 0.62 metres the cloth is 0.42 wide, with a gap at both ends.
	const KRVECTOR3 left = Lerp(from, to, 0.16f), right = Lerp(from, to, 0.84f);
	const KRVECTOR3 wind = Normalized(Cross(to - from, WORLD_UP)) * (0.14f * Chance(number, wire.line, 1));
	const KRVECTOR3 drop = wind - WORLD_UP * (flags ? 0.42f : 0.5f + 0.45f * Chance(number, wire.line, 2));
	if (flags)
		mason.AddSheet({left, right, Lerp(left, right, 0.5f) + drop}, cloth);
	else
		mason.AddSheet({left, right, right + drop, left + drop}, cloth);
}
} // namespace

std::vector<PropFace> GetPropFaces(const ShapeLibrary &shapes, const Prop &prop)
{
	std::vector<PropFace> faces;
	for (const ShapeFace &face : shapes.Build(prop.model, prop.colours).faces)
	{
		const KRCOLORVALUE &colour = shapes.GetPalette()[face.colour].value;
		PropFace made = {GetCorners(face, prop.scale * METRES_PER_CENTIMETRE),
		                 {GuessSurface(face.colourName), {colour.r, colour.g, colour.b}},
		                 prop.obstacle ? Face::Role::Solid : Face::Role::Trim};
		// Glow is settled before the search for a twin. Two faces on the same corners are the two
		// sides of a sheet, so the one found earlier changes its role as well.
		if (face.colourName.starts_with("glow"))
			made.role = Face::Role::Glow;
		else if (const auto twin = std::ranges::find_if(faces, [&](const PropFace &other)
		                                                { return AreTwins(made.corners, other.corners); });
		         twin != faces.end())
			made.role = twin->role = Face::Role::Thin;

		// A face at the height of the origin is left out when it looks down, and stays when it
		// looks up, as that of a mat does.
		const auto onFloor = [](KRVECTOR3 corner) { return std::abs(corner.z) < 0.005f; };
		if (!std::ranges::all_of(made.corners, onFloor) || GetAreaNormal(made.corners).z > 0)
			faces.push_back(std::move(made));
	}
	return faces;
}

KRMATRIX GetPlacement(const Prop &prop)
{
	// The turn comes first; the other way round the prop would swing about the origin of the
	// level.
	return RotationZ(Radians(prop.yaw)) * Translation(prop.position);
}

std::optional<Box> MeasureObstacle(const ShapeLibrary &shapes, const Prop &prop)
{
	const Volume body = {{-WORLD_UP, -LOWEST_OBSTACLE}, {WORLD_UP, HEADROOM_METRES}};
	// Both heights start at 0. The box thus reaches down to the floor even under a table top, and
	// a high.z that is still 0 says that no face entered the slab.
	KRVECTOR3 low{INFINITY, INFINITY, 0}, high{-INFINITY, -INFINITY, 0};
	for (const PropFace &face : GetPropFaces(shapes, prop))
	{
		for (const KRVECTOR3 &corner : face.role == Face::Role::Thin ? Polygon() : Intersect(face.corners, body))
		{
			low = Min(low, corner);
			high = Max(high, corner);
		}
	}
	if (high.z == 0)
		return std::nullopt;
	const KRVECTOR3 size = high - low;
	// The box has the size from before the turn and carries the yaw itself, so its centre alone
	// goes through the placement.
	return Box{TransformPoint(low + size / 2, GetPlacement(prop)) - size / 2, size, prop.yaw};
}

void AddWire(Site &site, const Wire &wire)
{
	constexpr float RADIUS = 0.013f, BARE_SPAN = 1.6f, LOADED_SPAN = 0.62f;
	const Mason mason(site, wire.scene);
	const bool bare = wire.load == Wire::Load::None;
	// There are at least three spans, for the first and the last stay bare. Five metres make 8
	// spans for washing, of which 6 carry something, and 3 spans for a bare wire.
	const int spans = std::max(3, static_cast<int>(Distance(wire.from, wire.to) / (bare ? BARE_SPAN : LOADED_SPAN)));
	const auto at = [&](int i)
	{
		const float share = static_cast<float>(i) / spans;
		// A parabola: the drop is the whole sag in the middle, three quarters of it at a share of
		// 0.25, and 0 at the ends.
		return Lerp(wire.from, wire.to, share) - WORLD_UP * (4 * wire.sag * share * (1 - share));
	};

	// The cross product has no direction for a wire that hangs straight down, which ReadWire
	// refuses.
	const KRVECTOR3 aside = Normalized(Cross(wire.to - wire.from, WORLD_UP)) * RADIUS, up = WORLD_UP * RADIUS;
	for (int i = 0; i < spans; ++i)
	{
		const KRVECTOR3 from = at(i), to = at(i + 1);
		mason.AddRim({from + up, from - aside - up, from + aside - up}, to - from, site.GetFinish("iron:beam"),
		             Face::Role::Thread);
		if (!bare && i > 0 && i < spans - 1)
			HangOnWire(mason, wire, from, to, i);
	}
}

} // namespace levels
