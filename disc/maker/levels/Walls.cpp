/*
 * Dresses one wall in its own frame, where x runs along it, z goes up and y points into it, so
 * that trim lies at negative y. The constructor adds the wall's face and collects the level's
 * holes in it; Reserve and GiveWay add further openings to the list of taken places. Bands break
 * off at that list, so whatever should interrupt them has to be reserved first. Trim goes through
 * the mason into the site's shared faces, while Recess cuts the wall's own face.
 */
#include "disc/maker/levels/Walls.h"

#include "engine/foundation/KRMath.h"

#include <algorithm>

namespace levels
{
namespace
{
constexpr int ARCH_STONES = 8;
constexpr float WALL_TOUCH = 0.01f;

Opening GetOpening(const Box &box)
{
	return {box.low.x, box.low.z, box.GetHigh().x, box.GetHigh().z};
}

KRVECTOR3 GetArchPoint(const Opening &opening, int joint, float outwards)
{
	// The centre lies one radius below the top, so the crown just touches it. For an opening from
	// 0 to 2 with its top at 3, joint 0 is at (2, 2), joint 4 at (1, 3) and joint 8 at (0, 2).
	const float radius = (opening.right - opening.left) / 2, angle = PI * joint / ARCH_STONES;
	return KRVECTOR3{opening.GetMiddle(), 0, opening.top - radius} +
	       KRVECTOR3{std::cos(angle), 0, std::sin(angle)} * (radius + outwards);
}
} // namespace

bool Opening::IsNear(const Opening &other, float gap) const
{
	return left < other.right + gap && other.left < right + gap && bottom < other.top && other.bottom < top;
}

Polygon Opening::GetArch() const
{
	Polygon outline = {{left, 0, bottom}, {right, 0, bottom}};
	// The joints run from right to left, which carries on the outline from its lower right corner
	// without crossing it.
	for (int joint = 0; joint <= ARCH_STONES; ++joint)
		outline.push_back(GetArchPoint(*this, joint, 0));
	return outline;
}

Wall::Wall(const Mason &mason, const Polygon &outline, const Finish &finish)
    : m_Mason(mason), m_Face(mason.AddFace(outline, finish, Face::Role::Shell)), m_Finish(finish)
{
	m_Face.wear = Face::Wear::Wall;

	// A hole counts if it goes through a wall and not a floor, starts in this wall's plane and
	// overlaps its rectangle.
	for (const Hole &hole : mason.GetSite().level.holes)
		if (const Box box = ToWall(hole.box); hole.axis != 2 && std::abs(box.low.y) < WALL_TOUCH && IsWithin(box))
			m_Holes.push_back(GetOpening(box));
	m_Taken = m_Holes;
}

Box Wall::ToWall(const Box &box) const
{
	// The wall may be turned against the world, so either corner can come out lower on an axis;
	// Min and Max sort them again.
	const KRMATRIX toWall = Inverse(m_Mason.GetFrame());
	const KRVECTOR3 a = TransformPoint(box.low, toWall), b = TransformPoint(box.GetHigh(), toWall);
	return {Min(a, b), Max(a, b) - Min(a, b)};
}

bool Wall::IsWithin(const Box &box) const
{
	// The negative gap asks for an overlap of more than a centimetre. A box that merely touches
	// the wall's edge belongs to its neighbour.
	return GetOpening(box).IsNear({0, WALL_TOUCH, GetWidth(), m_Face.size.y - WALL_TOUCH}, -WALL_TOUCH);
}

void Wall::GiveWay(const Box &room, bool alsoWhenFlush)
{
	const Box box = ToWall(room);
	// The room has to reach through the wall's plane. One that ends right at it has its far side
	// near y = 0, which passes just when alsoWhenFlush lowers the limit below 0.
	if (box.low.y < WALL_TOUCH && box.GetHigh().y > (alsoWhenFlush ? -WALL_TOUCH : WALL_TOUCH) && IsWithin(box))
		Reserve(GetOpening(box));
}

bool Wall::IsFree(const Opening &place, float gap) const
{
	if (place.left < 0 || place.right > GetWidth() ||
	    std::ranges::any_of(m_Taken, [&](const Opening &other) { return place.IsNear(other, gap); }))
		return false;
	// Probes a quarter of a metre in front of the wall, at the corners of the place widened by the
	// gap, for solids that stand there.
	for (const KRVECTOR3 &corner : Upright(place.left - gap, place.bottom, place.right + gap, place.top, -0.25f))
		for (const Solid &solid : m_Mason.GetSite().level.solids)
			if (solid.box.Contains(m_Mason.ToWorld(corner)))
				return false;
	return true;
}

void Wall::Recess(const Polygon &outline, float depth, const Finish &back)
{
	m_Face.Cut(Extrude(Transformed(outline, m_Mason.GetFrame()), depth));
	if (!back.surface)
		return;
	// The rim is seen from within the niche, so its outline runs the other way round than the cut.
	m_Mason.AddRim(Reversed(outline), {0, depth, 0}, m_Finish, Face::Role::Shell);
	m_Mason.AddFace(Transformed(outline, Translation({0, depth, 0})), back, Face::Role::Shell);
}

void Wall::AddBand(float bottom, float top, float out, const Finish &finish, unsigned sides) const
{
	constexpr float WITHIN_FRAME = 0.03f; // where it ends, or its end would flicker through the frame's inside
	// An opening of no width at the wall's end makes the loop lay the last stretch as well.
	std::vector<Opening> gaps = {{GetWidth(), bottom, GetWidth(), top}};
	for (const Opening &opening : m_Taken)
		if (opening.bottom < top && bottom < opening.top)
			gaps.push_back({opening.left - WITHIN_FRAME, bottom, opening.right + WITHIN_FRAME, top});
	std::ranges::sort(gaps, {}, &Opening::left);

	// Starts round the left corner. On a wall 6 wide with a door from 2 to 3 and out = 0.1, boards
	// run from -0.1 to 1.97 and from 3.03 to 6; the last gets no right end, as the next wall's
	// band covers it.
	float from = -out;
	for (const Opening &gap : gaps)
	{
		if (gap.left > from)
			AddBoard({from, bottom, gap.left, top}, out, finish,
			         sides | Mason::FRONT | Mason::LEFT | (gap.left < GetWidth() ? Mason::RIGHT : 0u));
		// Openings may overlap, so one that ends within an earlier one must not move the start
		// back.
		from = std::max(from, gap.right);
	}
}

void Wall::AddFoot(float height, float out, const Finish &finish) const
{
	std::deque<Face> &faces = m_Mason.GetSite().faces;
	// AddBand returns nothing, so its faces are found by their place at the end of the shared
	// list.
	const size_t first = faces.size();
	AddBand(0, height, out, finish, Mason::TOP);
	for (size_t i = first; i < faces.size(); ++i)
	{
		faces[i].role = Face::Role::Solid;
		faces[i].wear = Face::Wear::Wall;
		faces[i].foot = m_Face.foot;
	}
}

void Wall::AddFrame(const Opening &opening, float width, const Finish &finish) const
{
	constexpr float POST_OUT = 0.09f, LINTEL_OUT = 0.12f, EAR = 0.05f;
	constexpr unsigned POST = Mason::FRONT | Mason::LEFT | Mason::RIGHT;
	const float bottom = opening.IsDoor() ? 0 : opening.bottom, left = opening.left - width,
	            right = opening.right + width;
	// The posts have no top or bottom, for lintel and sill cover them. Those stand out 3 cm
	// further and reach 5 cm past each post, so that their fronts do not fall into one plane.
	AddBoard({left, bottom, opening.left, opening.top}, POST_OUT, finish, POST);
	AddBoard({opening.right, bottom, right, opening.top}, POST_OUT, finish, POST);
	AddBoard({left - EAR, opening.top, right + EAR, opening.top + width + EAR}, LINTEL_OUT, finish);
	if (!opening.IsDoor())
		AddBoard({left - EAR, bottom - 0.07f, right + EAR, bottom}, LINTEL_OUT, finish);
}

void Wall::AddArchStones(const Opening &opening) const
{
	constexpr float OUT = 0.09f;
	const Site &site = m_Mason.GetSite();
	const Finish stones[] = {site.GetFinish("plain:trim"), site.GetFinish("plain:stone")};
	const float width = 0.14f + 0.07f * (opening.right - opening.left);
	const KRVECTOR3 out = {0, -OUT, 0};
	for (int i = 0; i < ARCH_STONES; ++i)
	{
		// a and d lie on the opening's edge, b and c one width further out. The stone gets a
		// front, an outer side and an underside; its joints touch the neighbours and are left out.
		const KRVECTOR3 a = GetArchPoint(opening, i, 0), b = GetArchPoint(opening, i, width);
		const KRVECTOR3 c = GetArchPoint(opening, i + 1, width), d = GetArchPoint(opening, i + 1, 0);
		m_Mason.AddFace({a + out, b + out, c + out, d + out}, stones[i % 2]);
		m_Mason.AddFace({b, c, c + out, b + out}, stones[i % 2]);
		m_Mason.AddFace({d, a, a + out, d + out}, stones[i % 2]);
	}
	const float spring = GetArchPoint(opening, 0, 0).z;
	for (float left : {opening.left - width, opening.right})
		AddBoard({left, opening.bottom, left + width, spring}, OUT, site.GetFinish("stone:trim"),
		         Mason::FRONT | Mason::LEFT | Mason::RIGHT);
}

void Wall::AddBoard(const Opening &place, float out, const Finish &finish, unsigned sides) const
{
	m_Mason.AddBox({place.left, -out, place.bottom}, {place.right, 0, place.top}, finish, sides);
}

} // namespace levels
