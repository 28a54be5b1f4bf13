#pragma once

#include "disc/maker/levels/Level.h"

#include <utility>

class ShapeLibrary;

namespace levels
{

// One line of a description while it is read. Numbers and names are taken each in their order; what is missing or
// wrong is blamed on the line, and so is whatever nobody has asked for by the end.
class Line
{
public:
	Line(Level &into, const ShapeLibrary &library, const Statement &statement);

	float Number();
	KRVECTOR3 Point();
	KRVECTOR3 Size(int axes = 3); // each above 0
	float Length();               // above 0
	int Count();                  // whole, and not below 0
	KRVECTOR3 Light();            // red, green and blue, none below 0
	Box TurnedBox();              // place, size and "yaw="
	bool HasNumber() const { return m_nNumbers < m_Clause.numbers.size(); }

	std::string Name(const char *what);
	bool HasName() const { return !m_Names.empty(); }
	bool Flag(std::string_view name); // takes it from among the names, wherever it stands
	Finish TakeFinish();
	KRVECTOR3 TakeColour();
	int TakeScene();

	std::optional<std::string> Text(std::string_view key);
	float Number(std::string_view key, float otherwise);
	std::optional<KRVECTOR3> Colour(std::string_view key);                        // a name of the palette, or "r,g,b"
	int Choice(std::string_view key, std::string_view choices, int otherwise);    // its place among "a b c"
	std::vector<Setting> TakeSettings() { return std::exchange(m_Settings, {}); } // all that are left

	// A new thing at the end of a list of the level, in the scene that was begun last
	template <class Thing>
	Thing &Add(std::vector<Thing> &things)
	{
		Thing &thing = things.emplace_back();
		static_cast<Placed &>(thing) = GetPlaced();
		return thing;
	}

	int GetNumber() const { return m_nLine; }
	void Blame(const std::string &what) { level.Blame(m_nLine, what); }
	void BlameLeftOvers();

	Level &level;
	const ShapeLibrary &shapes;

private:
	float Limit(float number);
	KRVECTOR3 CheckColour(KRVECTOR3 colour);
	Placed GetPlaced();
	KRVECTOR3 ToColour(const std::string &text);

	const Clause &m_Clause;
	int m_nLine;
	size_t m_nNumbers = 0; // taken
	std::vector<std::string> m_Names;
	std::vector<Setting> m_Settings;
};

} // namespace levels
