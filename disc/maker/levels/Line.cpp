/*
 * Takes one statement of a description apart for whoever reads it. Numbers are counted off, while
 * names and settings are removed from copies as they are asked for, so that BlameLeftOvers, called
 * last, finds what nobody wanted. A mistake does not end the reading: the line is blamed, a
 * stand-by value is returned, and the level keeps the first blame.
 */
#include "disc/maker/levels/Line.h"

#include "disc/maker/levels/Surfaces.h"
#include "engine/files/TextReader.h"

#include <algorithm>
#include <cmath>

namespace levels
{

// The line's number is what follows the last colon of the place: "a.txt:12" gives 12. The clause
// is held by reference, so the statement has to outlive this object.
Line::Line(Level &into, const ShapeLibrary &library, const Statement &statement)
    : level(into), shapes(library), m_Clause(statement.head),
      m_nLine(std::stoi(m_Clause.place.substr(m_Clause.place.rfind(':') + 1))), m_Names(m_Clause.names),
      m_Settings(m_Clause.settings)
{
	if (!statement.clauses.empty())
		Blame("\"|\" has no meaning in a level");
}

float Line::Number()
{
	if (!HasNumber())
	{
		Blame("a number is missing");
		// 1 passes the checks of Length and Count as well, so a missing number is not blamed a
		// second time for its size.
		return 1;
	}
	return Limit(m_Clause.numbers[m_nNumbers++]);
}

// What is larger is a slip of the finger, and would keep the maker busy for ever.
float Line::Limit(float number)
{
	constexpr float LARGEST = 2000;
	if (std::abs(number) > LARGEST)
		Blame("a number is larger than 2000");
	return std::clamp(number, -LARGEST, LARGEST);
}

KRVECTOR3 Line::Point()
{
	// Braces evaluate from left to right, which the arguments of a plain function call need not
	// do. The numbers are therefore taken as x, y, z.
	return {Number(), Number(), Number()};
}

KRVECTOR3 Line::Size(int axes)
{
	// With two axes the third number is not taken, and stays for the next who asks.
	return {Length(), Length(), axes == 3 ? Length() : 0};
}

float Line::Length()
{
	constexpr float LEAST = 0.01f;
	const float length = Number();
	if (length < LEAST)
		Blame("a size must be above 0");
	return length;
}

int Line::Count()
{
	const float count = Number();
	if (count < 0 || count != std::floor(count))
		Blame("a count must be a whole number, and not below 0");
	return static_cast<int>(count);
}

KRVECTOR3 Line::Light()
{
	return CheckColour(Point());
}

KRVECTOR3 Line::CheckColour(KRVECTOR3 colour)
{
	if (std::min({colour.x, colour.y, colour.z}) < 0)
		Blame("a colour cannot be below 0");
	return colour;
}

Box Line::TurnedBox()
{
	return {Point(), Size(), Number("yaw", 0)};
}

std::string Line::Name(const char *what)
{
	if (m_Names.empty())
	{
		Blame(std::string(what) + " is missing");
		return {};
	}
	const std::string name = m_Names.front();
	// The front name goes to whoever asks first. Words that may stand anywhere must be taken out
	// with Flag before this, or they are handed out as a name.
	m_Names.erase(m_Names.begin());
	return name;
}

bool Line::Flag(std::string_view name)
{
	// Takes every copy of the word, so one written twice leaves nothing over to be blamed.
	return std::erase(m_Names, name) > 0;
}

Finish Line::TakeFinish()
{
	const std::string text = Name("a surface");
	const std::optional<Finish> finish = ParseFinish(shapes, text);
	if (!finish)
		Blame(Quoted(text) + " is no surface, or its colour is not in the palette");
	return finish.value_or(Finish{});
}

KRVECTOR3 Line::TakeColour()
{
	return ToColour(Name("a colour"));
}

int Line::TakeScene()
{
	const std::string name = Name("a scene");
	const auto scene = std::ranges::find(level.scenes, name, &Scene::name);
	if (scene == level.scenes.end())
		Blame("no scene " + Quoted(name) + " has been begun");
	return static_cast<int>(scene - level.scenes.begin());
}

std::optional<std::string> Line::Text(std::string_view key)
{
	const auto setting = std::ranges::find(m_Settings, key, &Setting::key);
	if (setting == m_Settings.end())
		return std::nullopt;
	// Copied before the erasure, which ends the setting's life. If a key is written twice the
	// first counts, and the second is left for BlameLeftOvers.
	const std::string value = setting->value;
	m_Settings.erase(setting);
	return value;
}

float Line::Number(std::string_view key, float otherwise)
{
	const std::optional<std::string> text = Text(key);
	if (!text)
		return otherwise;
	const std::optional<float> number = ParseNumber(*text);
	if (!number)
		Blame(Quoted(*text) + " is not a number");
	// The limit is for what was written; the caller's own value for an absent key is returned
	// above as it is.
	return Limit(number.value_or(otherwise));
}

std::optional<KRVECTOR3> Line::Colour(std::string_view key)
{
	const std::optional<std::string> text = Text(key);
	return text ? std::optional(ToColour(*text)) : std::nullopt;
}

// The result is a place in the list, "c" of "a b c" giving 2, so the order of the choices must
// match the numbers that the caller expects.
int Line::Choice(std::string_view key, std::string_view choices, int otherwise)
{
	const std::optional<std::string> text = Text(key);
	if (!text)
		return otherwise;
	const std::vector<std::string_view> names = SplitList(choices, ' ');
	const auto chosen = std::ranges::find(names, *text);
	if (chosen != names.end())
		return static_cast<int>(chosen - names.begin());
	Blame(Quoted(key) + " must be one of: " + std::string(choices));
	return otherwise;
}

// To be called after everything else has been taken. As the level keeps one mistake, numbers left
// over are named before names, and names before settings.
void Line::BlameLeftOvers()
{
	if (HasNumber())
		Blame("there are too many numbers");
	if (HasName())
		Blame(Quoted(m_Names[0]) + " has no meaning here");
	if (!m_Settings.empty())
		Blame(Quoted(m_Settings[0].key) + " cannot be set here");
}

Placed Line::GetPlaced()
{
	if (level.scenes.empty())
		Blame("a scene must be begun first");
	return {static_cast<int>(level.scenes.size()) - 1, m_nLine};
}

KRVECTOR3 Line::ToColour(const std::string &text)
{
	// The palette comes first; what is not in it must be three numbers with commas between them,
	// each within the limit and none below 0.
	if (const auto named = FindColour(shapes, text))
		return *named;
	if (const std::vector<std::string_view> parts = SplitList(text, ','); parts.size() == 3)
		if (const auto r = ParseNumber(parts[0]), g = ParseNumber(parts[1]), b = ParseNumber(parts[2]); r && g && b)
			return CheckColour({Limit(*r), Limit(*g), Limit(*b)});
	Blame(Quoted(text) + " is no colour");
	return {};
}

} // namespace levels
