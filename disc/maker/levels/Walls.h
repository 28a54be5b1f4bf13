#pragma once

#include "disc/maker/levels/Faces.h"

namespace levels
{

// A rectangle of a wall, in metres from its lower left corner
struct Opening
{
	float left, bottom, right, top;

	float GetMiddle() const { return (left + right) / 2; }
	bool IsDoor() const { return bottom < 0.4f; }
	bool IsNear(const Opening &other, float gap) const;
	Polygon GetOutline(float y = 0) const { return Upright(left, bottom, right, top, y); }
	Polygon GetArch() const; // with a half circle for its top
};

// One wall while it is dressed, of a house or of a room. Trim keeps clear of its openings, the real ones and the blind.
class Wall
{
public:
	// The outline stands on the mason's x axis, from its origin on.
	Wall(const Mason &mason, const Polygon &outline, const Finish &finish);

	const Mason &GetMason() const { return m_Mason; }
	float GetWidth() const { return m_Face.size.x; }
	const std::vector<Opening> &GetHoles() const { return m_Holes; } // the description's, which lead somewhere
	bool IsFree(const Opening &place, float gap) const;              // of openings, and of what is built before it
	void Reserve(const Opening &place) { m_Taken.push_back(place); }
	void GiveWay(const Box &room, bool alsoWhenFlush); // reserves what a joined room takes of it

	void Recess(const Polygon &outline, float depth, const Finish &back); // cuts a niche; no back for a gate
	// Runs along the whole wall and a little round its left corner, so that four of them close.
	void AddBand(float bottom, float top, float out, const Finish &finish, unsigned sides) const;
	void AddFoot(float height, float out, const Finish &finish) const; // a band on the floor, which shots meet
	void AddFrame(const Opening &opening, float width, const Finish &finish) const; // posts and lintel
	void AddArchStones(const Opening &opening) const;
	void AddBoard(const Opening &place, float out, const Finish &finish, unsigned sides = Mason::ON_WALL) const;

private:
	Box ToWall(const Box &box) const; // of one that is square to it
	bool IsWithin(const Box &box) const;

	Mason m_Mason;
	Face &m_Face;
	Finish m_Finish;
	std::vector<Opening> m_Holes, m_Taken;
};

} // namespace levels
