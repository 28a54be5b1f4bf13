/*
 * Makes the faces of lofts, boxes, slabs and cards from their statements. Each maker checks the
 * counts of numbers before it reads them by index, lets Paint work out colour, bones and source
 * from the names, and lists corners so that GetNormal points out of the solid. Lofts, slabs and
 * cards pass through AddFacet, which drops empty faces and gives each corner its facet's normal;
 * Smooth can then blend these. A box goes round AddFacet, because its corners bring normals of
 * their own.
 */
#include "disc/maker/shapes/Solids.h"

#include "engine/foundation/KRMath.h"

#include "disc/maker/shapes/Description.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <utility>

namespace
{
constexpr float MOST_BEND_CM = 1.2f; // a facet that is bent by more is cut in two
constexpr float MOST_SIDES = 64;

// What a clause says besides geometry. It holds until a later clause of the statement says otherwise.
struct Paint
{
	// Colour and bones carry over unless the clause names others. A name that is neither a mark
	// nor begins with @ counts as a colour, and a second one is refused, which catches a misspelt
	// mark after the colour. The source moves here only if a colour is named or there was none
	// yet, so it is never null. The views point into the clause, which has to outlive the faces.
	Paint With(const Clause &clause, size_t firstName = 0) const
	{
		static constexpr std::string_view MARKS[] = {"both", "smooth", "open", "open0", "open1", "sided", "two"};
		Paint paint = {colour, FindBones(clause, bones), &clause};
		int colours = 0;
		for (size_t i = firstName; i < clause.names.size(); ++i)
			if (const std::string &name = clause.names[i];
			    !name.starts_with('@') && std::ranges::find(MARKS, name) == std::end(MARKS))
			{
				paint.colour = name;
				if (++colours > 1)
					clause.Refuse(Quoted(name) + " has no meaning here");
			}
		if (colours == 0 && source)
			paint.source = source;
		return paint;
	}

	ShapeCorner MakeCorner(KRVECTOR3 position, KRVECTOR3 normal = {}) const { return {position, normal, {}, bones}; }
	ShapeFace MakeFace(std::vector<ShapeCorner> corners) const { return {std::move(corners), colour, 0, 0, source}; }

	std::string_view colour, bones;
	const Clause *source = nullptr; // where the colour was named
};

std::vector<ShapeFace> NoFaces(const Clause &clause, std::string_view reason)
{
	clause.Refuse(reason);
	return {};
}

// Leaves out corners that fall together, as at a cone's tip, and the whole face if it has no area.
void AddFacet(std::vector<ShapeFace> &faces, ShapeFace face)
{
	auto &corners = face.corners;
	const auto same = [](const ShapeCorner &a, const ShapeCorner &b) { return a.position == b.position; };
	// This finds neighbours only, so the last corner is compared with the first separately. At a
	// cone's tip the quad below, below, tip, tip becomes a triangle.
	corners.erase(std::unique(corners.begin(), corners.end(), same), corners.end());
	if (corners.size() > 1 && same(corners.front(), corners.back()))
		corners.pop_back();
	const KRVECTOR3 normal = face.GetNormal();
	if (corners.size() < 3 || normal == KRVECTOR3{})
		return;

	// The normal of a quad is square to both diagonals, so this is the distance between them.
	// Corners at heights 0, 2, 0, 2 around a level square are bent by 2 and give the triangles 0 2
	// 3 and 0 1 2. Both go through AddFacet again, which ends there because they have three
	// corners.
	if (corners.size() == 4 && std::abs(Dot(corners[1].position - corners[0].position, normal)) > MOST_BEND_CM)
	{
		ShapeFace half = face;
		half.corners.erase(half.corners.begin() + 1);
		corners.pop_back();
		AddFacet(faces, half);
		return AddFacet(faces, face);
	}
	for (ShapeCorner &corner : corners)
		corner.normal = normal;
	faces.push_back(std::move(face));
}

void Smooth(std::vector<ShapeFace> &faces)
{
	// The sums need the facets' own normals, and the loop overwrites them, hence the copy. Corners
	// meet only if their positions are exactly equal, so neighbouring faces must be made from the
	// same computed points. Where the normals nearly cancel out, the corner keeps its own.
	const std::vector<ShapeFace> facets = faces;
	for (ShapeFace &face : faces)
		for (ShapeCorner &corner : face.corners)
		{
			KRVECTOR3 sum;
			for (const ShapeFace &facet : facets)
				for (const ShapeCorner &other : facet.corners)
					if (other.position == corner.position)
						sum += other.normal;
			if (LengthSquared(sum) > 0.01f)
				corner.normal = Normalized(sum);
		}
}

// Lofts

// A circle, or with more squareness a rounded square, that just fills the square from -1 to 1.
std::vector<KRVECTOR2> MakeOutline(size_t sides, float squareness)
{
	// The exponent is 1 for a squareness of 2, which leaves the circle alone. At 4 it is 0.5,
	// which pushes the points out towards the corners of the square; at 1 it is 2, which makes a
	// diamond.
	const auto bulge = [&](float value) { return std::copysign(std::pow(std::abs(value), 2 / squareness), value); };
	std::vector<KRVECTOR2> outline;
	KRVECTOR2 extent;
	for (size_t i = 0; i < sides; ++i)
	{
		// Half a step of offset puts corners, not sides, on the diagonals: with 4 sides every
		// point is 0.707 out both ways, and the division below makes that 1, a square parallel to
		// the axes.
		const KRVECTOR3 spoke = YawDirection(360 * (static_cast<float>(i) + 0.5f) / static_cast<float>(sides));
		const KRVECTOR2 &point = outline.emplace_back(KRVECTOR2{bulge(spoke.x), bulge(spoke.y)});
		extent = {std::max(extent.x, std::abs(point.x)), std::max(extent.y, std::abs(point.y))};
	}
	for (KRVECTOR2 &point : outline)
		point = {point.x / extent.x, point.y / extent.y};
	return outline;
}

// For each ring the directions of its width and depth, and the way in which the loft runs there. Empty for an unknown
// axis. Along a path the width starts out along x and twists as little as it can.
std::vector<KRMATRIX> FindRingAxes(std::string_view axis, const std::vector<Clause> &rings)
{
	constexpr KRVECTOR3 X = {1, 0, 0}, Y = {0, 1, 0}, Z = {0, 0, 1};
	std::vector<KRMATRIX> axes;
	if (axis == "x" || axis == "y" || axis == "z")
	{
		// Each step counts by the square of its width. For half widths 1, 2, 2, 1, 1 at heights 0,
		// 0, 3, 3, 0 the sum is 3 * 16 - 3 * 4 = 36, so the outer wall decides. MakeRing uses only
		// the sign, so the length does not matter.
		KRVECTOR3 along; // a tube that folds back into itself runs the way of its outer wall
		for (size_t i = 1; i < rings.size(); ++i)
			along += (rings[i].GetVectorAt(0) - rings[i - 1].GetVectorAt(0)) *
			         Square(rings[i].numbers[3] + rings[i - 1].numbers[3]);
		axes.assign(rings.size(), MatrixFromRows(axis == "x" ? Y : X, axis == "z" ? Y : Z, along));
	}
	else if (axis == "path")
	{
		KRVECTOR3 width = X;
		for (size_t i = 0; i < rings.size(); ++i)
		{
			const Clause &before = rings[i - (i > 0)], &behind = rings[i + (i + 1 < rings.size())];
			const KRVECTOR3 along = Normalized(behind.GetVectorAt(0) - before.GetVectorAt(0));
			// A width that runs almost along the path would leave next to nothing after the
			// subtraction below, so another is taken.
			if (std::abs(Dot(width, along)) > 0.99f)
				width = Cross(Z, along);
			// The width of the ring before, less its part along the path, so the twist from ring
			// to ring stays small. Width, depth and path are right-handed here, and MakeRing never
			// reverses such a ring.
			width = Normalized(width - along * Dot(width, along));
			axes.push_back(MatrixFromRows(width, Cross(along, width), along));
		}
	}
	return axes;
}

std::vector<ShapeCorner> MakeRing(const Clause &ring, const Paint &paint, const std::vector<KRVECTOR2> &outline,
                                  const KRMATRIX &axes, float roughness, Chance &chance)
{
	// With four numbers the last is also the half width, so the ring is as deep as it is wide.
	const float halfWidth = ring.numbers[3], halfDepth = ring.numbers.back();
	// The ring leans about its own centre and in the model's axes, since the spokes are turned
	// into place before.
	const KRMATRIX lean = Turn({0, -ring.GetNumber("tilt"), -ring.GetNumber("cant")});
	const auto jitter = [&] { return static_cast<float>(chance() % 2001) / 1000 - 1; };
	std::vector<ShapeCorner> corners;
	for (KRVECTOR2 point : outline)
	{
		KRVECTOR3 spoke = TransformDirection({point.x * halfWidth, point.y * halfDepth, 0}, axes);
		// Each jitter lies between -1 and 1: a remainder of 1500 gives 0.5. The braces fix the
		// order of the three draws, which keeps a model the same with every compiler. Without
		// roughness nothing is drawn.
		if (roughness > 0)
			spoke += KRVECTOR3{jitter(), jitter(), jitter()} * (roughness * halfWidth);
		ShapeCorner &corner =
		    corners.emplace_back(paint.MakeCorner(ring.GetVectorAt(0) + TransformDirection(spoke, lean)));
		corner.left = ring.Has("sided") && corner.position.x < 0;
	}
	// Width, depth and direction are left-handed, as for a loft that rises along y, and the faces
	// would look inwards. The rings of a straight loft share their axes, so all of them turn and
	// their corners still match.
	if (Dot(Cross(axes.GetRow(0), axes.GetRow(1)), axes.GetRow(2)) < 0)
		std::ranges::reverse(corners);
	return corners;
}

// Slabs, whose outlines lie in the plane x = 0

float GetBend(KRVECTOR3 a, KRVECTOR3 b, KRVECTOR3 c) // above 0 when the way turns counter-clockwise, seen from +x
{
	return Cross(b - a, c - b).x;
}

std::vector<KRVECTOR3> Shrink(const std::vector<KRVECTOR3> &outline, float by)
{
	const size_t count = outline.size();
	const auto inwards = [&](size_t i) { return Normalized(Cross({1, 0, 0}, outline[(i + 1) % count] - outline[i])); };
	std::vector<KRVECTOR3> shrunk;
	for (size_t i = 0; i < count; ++i)
	{
		const KRVECTOR3 before = inwards((i + count - 1) % count), behind = inwards(i);
		// Moves both edges inwards by the same distance: at a right angle the normals add up to
		// (1, 1) and the divisor is 1, so a corner at 0 0 goes to 1 1 for by = 1. The floor of 0.5
		// keeps a sharp corner from moving more than twice the distance.
		shrunk.push_back(outline[i] + (before + behind) * (by / std::max(1 + Dot(before, behind), 0.5f)));
	}
	return shrunk;
}

// Ear clipping, since an outline need not be convex. One that crosses itself is covered only in part.
std::vector<std::array<KRVECTOR3, 3>> CutIntoTriangles(std::vector<KRVECTOR3> outline)
{
	std::vector<std::array<KRVECTOR3, 3>> triangles;
	for (size_t i = 0; outline.size() >= 3 && i < outline.size();)
	{
		const size_t tip = (i + 1) % outline.size();
		const KRVECTOR3 a = outline[i], b = outline[tip], c = outline[(i + 2) % outline.size()];
		const auto inside = [&](KRVECTOR3 p) {
			return p != a && p != b && p != c && GetBend(a, b, p) >= 0 && GetBend(b, c, p) >= 0 &&
			       GetBend(c, a, p) >= 0;
		};
		// The outline must run counter-clockwise, so a negative bend is a notch and no ear. A
		// straight corner passes and yields a triangle without area, which AddFacet drops. When i
		// gets round without finding an ear, the loop ends and the rest stays open.
		if (GetBend(a, b, c) < 0 || std::ranges::any_of(outline, inside))
		{
			++i;
			continue;
		}
		triangles.push_back({a, b, c});
		outline.erase(outline.begin() + static_cast<std::ptrdiff_t>(tip));
		i = 0;
	}
	return triangles;
}
} // namespace

KRVECTOR3 ShapeFace::GetNormal() const
{
	KRVECTOR3 area;
	for (size_t i = 2; i < corners.size(); ++i)
		area += Cross(corners[i - 1].position - corners[0].position, corners[i].position - corners[0].position);
	return LengthSquared(area) < 1e-10f ? KRVECTOR3{} : Normalized(area);
}

std::vector<ShapeFace> MakeLoft(const Statement &loft, Chance &chance)
{
	const Clause &head = loft.head;
	const auto isRing = [](const Clause &ring) {
		return ring.ExpectNumbers(4, 5) && ring.ExpectSettings({"tilt", "cant"});
	};
	if (!head.ExpectNumbers(1, 1) || !head.ExpectNames(2, 8) || !head.ExpectSettings({"sq", "rough", "row"}) ||
	    !std::ranges::all_of(loft.clauses, isRing))
		return {};
	if (loft.clauses.size() < 2 || head.numbers[0] < 3 || head.numbers[0] > MOST_SIDES)
		return NoFaces(head, "a loft has two rings or more, and 3 to 64 sides");
	const std::vector<KRMATRIX> axes = FindRingAxes(head.names[0], loft.clauses);
	if (axes.empty())
		return NoFaces(head, "a loft runs along x, y, z or a path");

	const auto outline = MakeOutline(static_cast<size_t>(head.numbers[0]), std::max(head.GetNumber("sq", 2), 1.0f));
	std::vector<ShapeFace> faces;
	std::vector<ShapeCorner> below;
	// The first name is the axis and would otherwise be taken for a colour.
	Paint paint = Paint().With(head, 1);
	for (size_t i = 0; i < axes.size(); ++i)
	{
		// The band up to this ring has the paint from before it, so what a ring names colours the
		// band above it, while its bones hold for its own corners. The first cap gets the
		// heading's colour, the last cap that of the last ring.
		const Paint band = std::exchange(paint, paint.With(loft.clauses[i]));
		const auto ring = MakeRing(loft.clauses[i], paint, outline, axes[i], head.GetNumber("rough"), chance);
		// The first cap looks back against the way of the loft, so its corners run in reverse.
		if (i == 0 && !head.Has("open") && !head.Has("open0"))
			AddFacet(faces, band.MakeFace({ring.rbegin(), ring.rend()}));
		for (size_t side = 0; side < below.size(); ++side)
		{
			const size_t next = (side + 1) % ring.size();
			AddFacet(faces, band.MakeFace({below[side], below[next], ring[next], ring[side]}));
		}
		below = ring;
	}
	if (!head.Has("open") && !head.Has("open1"))
		AddFacet(faces, paint.MakeFace(below));
	if (head.Has("smooth"))
		Smooth(faces);
	return faces;
}

// The chamfers join corners that keep the normals of the six sides: soft edges for no more vertices than a plain box.
std::vector<ShapeFace> MakeBox(const Statement &box, Chance &)
{
	const Clause &head = box.head;
	if (!head.ExpectNumbers(6, 6) || !head.ExpectSettings({"c", "r", "taper", "row"}))
		return {};
	const Paint paint = Paint().With(head);
	const KRVECTOR3 half = head.GetVectorAt(3) / 2;
	const float chamfer = head.GetNumber("c"), taper = head.GetNumber("taper", 1);

	// Signs and points are written from an axis on, so that one rule serves for all three.
	const auto from = [](int axis, float a, float b, float c) {
		return axis == 0 ? KRVECTOR3{a, b, c} : axis == 1 ? KRVECTOR3{c, a, b} : KRVECTOR3{b, c, a};
	};
	const auto corner = [&](int side, KRVECTOR3 signs)
	{
		// The corner as one side has it: full size along that side's axis, less the chamfer along
		// the other two. For a box of 4 4 4 with c=1, signs 1 1 1 give (2, 1, 1) on side 0 and (1,
		// 2, 1) on side 1. The remainder lets axis + 1 wrap round to 0.
		const KRVECTOR3 size = half - from(side % 3, 0, chamfer, chamfer), axis = from(side % 3, 1, 0, 0);
		const float width = signs.z > 0 ? taper : 1;
		return paint.MakeCorner({size.x * signs.x * width, size.y * signs.y * width, size.z * signs.z},
		                        axis * Dot(axis, signs));
	};
	std::vector<ShapeFace> faces;
	const auto add = [&](std::vector<ShapeCorner> corners)
	{
		ShapeFace face = paint.MakeFace(std::move(corners));
		// Outwards is away from the origin only while the box is centred there, so this has to
		// come before Place.
		if (Dot(face.GetNormal(), face.corners[0].position) < 0)
			std::ranges::reverse(face.corners);
		Place(face, Turn(head.GetVector("r")) * Translation(head.GetVectorAt(0)));
		// Without a chamfer the strips and corner triangles have no area, and the six sides
		// remain.
		if (face.GetNormal() != KRVECTOR3{})
			faces.push_back(std::move(face));
	};
	for (int axis = 0; axis < 3; ++axis)
		for (float a : {-1.0f, 1.0f})
		{
			add({corner(axis, from(axis, a, -1, -1)), corner(axis, from(axis, a, 1, -1)),
			     corner(axis, from(axis, a, 1, 1)), corner(axis, from(axis, a, -1, 1))});
			for (float b : {-1.0f, 1.0f})
			{
				const KRVECTOR3 start = from(axis, a, b, -1), end = from(axis, a, b, 1);
				add({corner(axis, start), corner(axis, end), corner(axis + 1, end), corner(axis + 1, start)});
				// The eight corner triangles are added for one axis only, or each would be there
				// three times.
				if (axis == 0)
					for (KRVECTOR3 signs : {start, end})
						add({corner(0, signs), corner(1, signs), corner(2, signs)});
			}
		}
	return faces;
}

std::vector<ShapeFace> MakeSlab(const Statement &slab, Chance &)
{
	const Clause &head = slab.head;
	if (!head.ExpectNumbers(2, 2) || !head.ExpectSettings({"c", "row"}))
		return {};
	if (slab.clauses.size() != 1 || slab.clauses[0].numbers.size() < 6 || slab.clauses[0].numbers.size() % 2)
		return NoFaces(head, "a slab has one outline of three pairs of numbers or more");

	std::vector<KRVECTOR3> outline;
	const std::vector<float> &numbers = slab.clauses[0].numbers;
	for (size_t i = 0; i < numbers.size(); i += 2)
		outline.push_back({0, numbers[i], numbers[i + 1]});
	// Twice the signed area. An outline may be written either way round; Shrink, CutIntoTriangles
	// and the bands need it counter-clockwise.
	float area = 0;
	for (size_t i = 2; i < outline.size(); ++i)
		area += GetBend(outline[0], outline[i - 1], outline[i]);
	if (area < 0)
		std::ranges::reverse(outline);

	const Paint paint = Paint().With(head);
	const float half = head.numbers[1] / 2, bevel = head.GetNumber("c");
	const std::vector<KRVECTOR3> side = Shrink(outline, bevel);
	const auto at = [&](KRVECTOR3 point, float x) { return paint.MakeCorner({head.numbers[0] + x, point.y, point.z}); };
	std::vector<ShapeFace> faces;
	for (const auto &[a, b, c] : CutIntoTriangles(side))
	{
		AddFacet(faces, paint.MakeFace({at(a, half), at(b, half), at(c, half)}));
		AddFacet(faces, paint.MakeFace({at(c, -half), at(b, -half), at(a, -half)}));
	}
	const auto addBand = [&](const auto &left, float leftX, const auto &right, float rightX)
	{
		for (size_t i = 0, next = 1; i < outline.size(); ++i, next = (i + 1) % outline.size())
			AddFacet(faces, paint.MakeFace({at(left[i], leftX), at(left[next], leftX), at(right[next], rightX),
			                                at(right[i], rightX)}));
	};
	// Four cuts across the thickness: 4 with c=1 has them at -2, -1, 1 and 2 from the middle. With
	// c=0 the outer bands shrink to nothing and AddFacet drops them.
	addBand(side, -half, outline, bevel - half);
	addBand(outline, bevel - half, outline, half - bevel);
	addBand(outline, half - bevel, side, half);
	return faces;
}

std::vector<ShapeFace> MakeCard(const Statement &card, Chance &)
{
	static constexpr KRVECTOR2 PICTURE_CORNERS[] = {{0, 1}, {1, 1}, {1, 0}, {0, 0}};
	const Paint paint = Paint().With(card.head);
	ShapeFace face = paint.MakeFace({});
	for (const Clause &corner : card.clauses)
	{
		if (!corner.ExpectNumbers(3, 3))
			return {};
		// Each corner starts from the heading's paint, not from that of the corner before, and
		// only its bones are used.
		face.corners.push_back(paint.With(corner).MakeCorner(corner.GetVectorAt(0)));
		face.corners.back().uv = PICTURE_CORNERS[(face.corners.size() - 1) % 4];
	}
	std::vector<ShapeFace> faces;
	if (card.head.ExpectNumbers(0, 0) && card.head.ExpectSettings({"row"}))
		AddFacet(faces, face);
	if (faces.empty())
		card.head.Refuse("a card has three corners or more, and not in one line");
	if (card.head.Has("two"))
		for (ShapeFace back : std::vector(faces))
		{
			TurnOver(back);
			faces.push_back(back);
		}
	return faces;
}

void TurnOver(ShapeFace &face)
{
	std::reverse(face.corners.begin() + 1, face.corners.end());
	for (ShapeCorner &corner : face.corners)
		corner.normal = -corner.normal;
}

void Place(ShapeFace &face, const KRMATRIX &placement)
{
	for (ShapeCorner &corner : face.corners)
	{
		corner.position = TransformPoint(corner.position, placement);
		// Made unit length again because a placement may scale. Turning the normal by the same
		// matrix is right for turns, mirroring and even scaling, but not for a scale that differs
		// by axis.
		corner.normal = Normalized(TransformDirection(corner.normal, placement));
	}
}

std::string_view FindBones(const Clause &clause, std::string_view otherwise)
{
	for (std::string_view name : clause.names)
		if (name.starts_with('@'))
			return name.substr(1);
	return otherwise;
}
