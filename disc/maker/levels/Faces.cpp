/*
 * Turns outlines in a mason's own axes into faces of the site, in world coordinates. Boxes, rims,
 * beams, sheets and props all end in AddFace, which works out the normal, the axes and the
 * rectangle around the corners. Masons are small values: At, Outside and Inside return new ones
 * whose frames are nested in the old, and all of them write to the same site, which must outlive
 * them.
 */
#include "disc/maker/levels/Faces.h"

#include "disc/maker/levels/Props.h"
#include "disc/maker/levels/Surfaces.h"
#include "engine/foundation/KRMath.h"

#include <algorithm>

namespace levels
{

// Only the pieces change. Origin, axes and size stay, so ToPlane gives the same result for a point
// before and after a cut. A part keeps the surface and drift of the piece it came from.
void Face::Cut(const Volume &volume)
{
	std::vector<Piece> left;
	for (const Piece &piece : pieces)
		for (Polygon &corners : Subtract(piece.corners, volume))
			left.push_back({std::move(corners), piece.surface, piece.drift});
	pieces = std::move(left);
}

KRVECTOR2 Face::ToPlane(KRVECTOR3 point) const
{
	return {Dot(point - origin, across), Dot(point - origin, up)};
}

Finish Site::GetFinish(std::string_view text) const
{
	return NeedFinish(shapes, text);
}

KRVECTOR3 Site::GetColour(std::string_view name) const
{
	return NeedColour(shapes, name);
}

// The four frames go round the box, each starting at the corner where the one before ends. Side 1
// starts at (size.x, 0, 0), its x runs along the box's y, and its y points into the box, along -x.
Mason Mason::Outside(Side side, KRVECTOR3 size) const
{
	const KRVECTOR3 along[] = {{1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, -1, 0}};
	const KRVECTOR3 from[] = {{}, {size.x, 0, 0}, Flat(size), {0, size.y, 0}};
	const int i = static_cast<int>(side);
	return At(MatrixFromRows(along[i], along[(i + 1) % 4], WORLD_UP, from[i]));
}

// Half a turn about the upright axis, begun at the far end: x runs back along the side and y
// points out of the box. On a side 4 wide, x = 1 here is x = 3 outside.
Mason Mason::Inside(Side side, KRVECTOR3 size) const
{
	return Outside(side, size).At(MatrixFromRows({-1, 0, 0}, {0, -1, 0}, WORLD_UP, {GetWidth(side, size), 0, 0}));
}

KRVECTOR3 Mason::ToWorld(KRVECTOR3 point) const
{
	return TransformPoint(point, m_Frame);
}

Face &Mason::AddFace(const Polygon &corners, const Finish &finish, Face::Role role) const
{
	Face &face = m_Site.faces.emplace_back();
	face.scene = m_nScene;
	// This overrides the role asked for: even a Trim face collides if its finish has no surface.
	face.role = finish.surface ? role : Face::Role::Unseen;
	face.colour = finish.colour;
	face.foot = m_Frame.GetPos().z;

	const Polygon world = Transformed(corners, m_Frame);
	face.normal = Normalized(GetAreaNormal(world));
	// The first edge sets the axes, so it must have a length, and the order of the corners decides
	// which way a texture lies.
	face.up = Normalized(Cross(face.normal, world[1] - world[0]));
	face.across = Cross(face.up, face.normal);
	face.origin = world[0];
	KRVECTOR2 low, high;
	for (const KRVECTOR3 &corner : world)
	{
		const KRVECTOR2 at = face.ToPlane(corner);
		low = {std::min(low.x, at.x), std::min(low.y, at.y)};
		high = {std::max(high.x, at.x), std::max(high.y, at.y)};
	}
	// Until here the origin was the first corner. If the others reach from -1 to 3 along the edge,
	// it moves back by 1 and the width is 4.
	face.origin = face.ToWorld(low);
	face.size = high - low;

	constexpr float LEAST_WIDTH = 0.002f;
	// A sliver stays in the list without pieces, so callers still get a face to change.
	if (std::min(face.size.x, face.size.y) > LEAST_WIDTH)
		face.pieces = {{world, finish.surface}};
	return face;
}

void Mason::AddSheet(const Polygon &corners, const Finish &finish) const
{
	AddFace(corners, finish, Face::Role::Thin);
	AddFace(Reversed(corners), finish, Face::Role::Thin);
}

void Mason::AddBox(KRVECTOR3 low, KRVECTOR3 high, const Finish &finish, unsigned sides, Face::Role role) const
{
	const KRVECTOR3 size = high - low;
	// The flags follow the order of the sides: FRONT shifted by 3 is 8, which is LEFT.
	for (Side side : SIDES)
		if (sides & FRONT << static_cast<int>(side))
			At(Translation(low)).Outside(side, size).AddFace(Upright(0, 0, GetWidth(side, size), size.z), finish, role);
	if (sides & TOP)
		AddFace(Lying(low.x, low.y, high.x, high.y, high.z), finish, role);
	if (sides & BOTTOM)
		AddFace(Reversed(Lying(low.x, low.y, high.x, high.y, low.z)), finish, role);
}

// All three cases go round the corners the same way, so the normal is the same; only the first
// edge differs. With a level shift it is the edge at the lower end, and the face's up axis climbs
// from there.
void Mason::AddRim(const Polygon &outline, KRVECTOR3 shift, const Finish &finish, Face::Role role) const
{
	for (size_t i = 0; i < outline.size(); ++i)
	{
		const KRVECTOR3 &from = outline[i], &to = outline[(i + 1) % outline.size()];
		if (std::abs(shift.z) > 0)
			AddFace({from + shift, to + shift, to, from}, finish, role);
		else if (from.z > to.z) // stones lie level, so the first edge must
			AddFace({to + shift, to, from, from + shift}, finish, role);
		else
			AddFace({from, from + shift, to + shift, to}, finish, role);
	}
}

void Mason::AddBeam(KRVECTOR3 from, KRVECTOR3 to, float thickness, const Finish &finish, Face::Role role) const
{
	const KRVECTOR3 along = Normalized(to - from);
	// An upright beam has no level direction to cross with, so it takes the x axis.
	const KRVECTOR3 aside = Flat(along) == KRVECTOR3{} ? KRVECTOR3{1, 0, 0} : Normalized(Cross(along, WORLD_UP));
	const float half = thickness / 2;
	At(MatrixFromRows(aside, along, Cross(aside, along), from))
	    .AddBox({-half, 0, -half}, {half, Distance(from, to), half}, finish, ALL, role);
}

void Mason::AddProp(const Prop &prop) const
{
	const Mason place = At(GetPlacement(prop));
	for (const PropFace &face : GetPropFaces(m_Site.shapes, prop))
		place.AddFace(face.corners, face.finish, face.role);
}

void Mason::AddProp(const char *model, KRVECTOR3 position) const
{
	Prop prop;
	prop.model = model;
	prop.position = position;
	AddProp(prop);
}

float GetWidth(Side side, KRVECTOR3 size)
{
	return side == Side::South || side == Side::North ? size.x : size.y;
}

Polygon Upright(float left, float bottom, float right, float top, float y)
{
	return {{left, y, bottom}, {right, y, bottom}, {right, y, top}, {left, y, top}};
}

Polygon Lying(float left, float front, float right, float back, float z)
{
	return {{left, front, z}, {right, front, z}, {right, back, z}, {left, back, z}};
}

} // namespace levels
