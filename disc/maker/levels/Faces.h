#pragma once

#include "disc/maker/levels/Polygons.h"
#include "engine/foundation/KRMath.h"

#include <deque>

class ShapeLibrary;

namespace levels
{

// A flat part of the level, and one patch of its light map.
struct Face
{
	enum class Role
	{
		Shell,  // closes the level: it collides, holes cut it, and its seams are welded
		Solid,  // collides
		Trim,   // is only seen
		Thin,   // cloth or a leaf: light comes through, and it has a twin for its back
		Glow,   // has its colour in any light, and casts no shadow
		Thread, // too thin or too flat for a shadow
		Unseen  // only collides; without a surface it stops people and lets shots pass
	};
	enum class Wear
	{
		None,
		Wall,   // dirt at the foot, and streaks
		Ground, // is tinted by the colour of the ground at each place
		Roof,   // blotches
		Rock    // beds and streaks
	};
	struct Piece
	{
		Polygon corners;
		const Surface *surface = nullptr;
		bool drift = false; // the ground's sand lies on it
	};

	bool IsDrawn() const { return role != Role::Unseen; }
	bool Collides() const { return role == Role::Shell || role == Role::Solid || role == Role::Unseen; }
	void Cut(const Volume &volume);
	KRVECTOR2 ToPlane(KRVECTOR3 point) const; // metres from the origin
	KRVECTOR3 ToWorld(KRVECTOR2 point) const { return origin + across * point.x + up * point.y; }

	int scene = 0;
	Role role = Role::Trim;
	std::vector<Piece> pieces; // what the cuts have left of it

	// The rectangle around it, along its first edge
	KRVECTOR3 origin, across, up, normal;
	KRVECTOR2 size;

	KRVECTOR3 colour;
	Wear wear = Wear::None;
	float foot = 0; // the height at which a wall meets the floor

	// Its texels; the outer ones lie on the rectangle's edges, so that filtering never reaches a neighbour's.
	struct Patch
	{
		int page = 0, left = 0, top = 0, columns = 0, rows = 0;
	} patch;
};

// A level while it is built. Faces stay where they are as more are added.
struct Site
{
	Finish GetFinish(std::string_view text) const; // one that exists
	KRVECTOR3 GetColour(std::string_view name) const;

	const Level &level;
	const ShapeLibrary &shapes;
	std::deque<Face> faces;
};

// Adds faces to a scene, in axes of its own. For a wall x runs along it as it is seen, y into it and z up.
class Mason
{
public:
	enum Sides : unsigned
	{
		FRONT = 1, // looks along -y
		RIGHT = 2,
		BACK = 4,
		LEFT = 8,
		TOP = 16,
		BOTTOM = 32,
		AROUND = FRONT | RIGHT | BACK | LEFT,
		ALL = AROUND | TOP | BOTTOM,
		ON_WALL = ALL & ~BACK
	};

	Mason(Site &site, int scene, const KRMATRIX &frame = {}) : m_Site(site), m_nScene(scene), m_Frame(frame) {}
	Mason At(const KRMATRIX &inner) const { return {m_Site, m_nScene, inner * m_Frame}; }
	// Before one side of a box whose low corner is at the origin: outside it, or in it
	Mason Outside(Side side, KRVECTOR3 size) const;
	Mason Inside(Side side, KRVECTOR3 size) const;

	KRVECTOR3 ToWorld(KRVECTOR3 point) const;
	const KRMATRIX &GetFrame() const { return m_Frame; }
	Site &GetSite() const { return m_Site; }

	// A finish without a surface makes the face unseen.
	Face &AddFace(const Polygon &corners, const Finish &finish, Face::Role role = Face::Role::Trim) const;
	void AddSheet(const Polygon &corners, const Finish &finish) const; // thin, with both its sides
	void AddBox(KRVECTOR3 low, KRVECTOR3 high, const Finish &finish, unsigned sides,
	            Face::Role role = Face::Role::Trim) const;
	// The faces between an outline and the same outline farther on; they look outwards when that is behind it.
	void AddRim(const Polygon &outline, KRVECTOR3 shift, const Finish &finish, Face::Role role) const;
	void AddBeam(KRVECTOR3 from, KRVECTOR3 to, float thickness, const Finish &finish,
	             Face::Role role = Face::Role::Trim) const;
	void AddProp(const Prop &prop) const;
	void AddProp(const char *model, KRVECTOR3 position) const;

private:
	Site &m_Site;
	int m_nScene;
	KRMATRIX m_Frame;
};

float GetWidth(Side side, KRVECTOR3 size);
Polygon Upright(float left, float bottom, float right, float top, float y = 0); // looks along -y
Polygon Lying(float left, float front, float right, float back, float z);       // looks up

} // namespace levels
