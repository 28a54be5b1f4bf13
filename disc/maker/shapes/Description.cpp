/*
 * Reads lines of text into statements and gives their users checked access to the words. Read
 * sorts each word into the numbers, names or settings of a clause, and the Get and Expect methods
 * check them later, when somebody knows what the statement needs. All clauses point to the one
 * mistake of their Description, so a caller may go on after an error and look at the end; the
 * Description must outlive their use.
 */
#include "disc/maker/shapes/Description.h"

#include "engine/files/TextReader.h"
#include "engine/foundation/KRMath.h"

#include <algorithm>

namespace
{
void AddWord(Clause &clause, std::string_view word)
{
	// Numbers are tried first. A setting is split at its first "=", so "a=b=c" has the key "a" and
	// the value "b=c".
	if (const auto number = ParseNumber(word))
		clause.numbers.push_back(*number);
	else if (const size_t equals = word.find('='); equals != word.npos)
		clause.settings.push_back({std::string(word.substr(0, equals)), std::string(word.substr(equals + 1))});
	else
		clause.names.emplace_back(word);
}

bool ExpectCount(const Clause &clause, size_t count, size_t least, size_t most, const std::string &things)
{
	if (count < least)
		return clause.Refuse("too few " + things + ": " + std::to_string(least) + " wanted");
	if (count > most)
		return clause.Refuse("too many " + things + ": " + std::to_string(most) + " at most");
	return true;
}
} // namespace

bool Clause::Has(std::string_view name) const
{
	return std::ranges::find(names, name) != names.end();
}

const std::string *Clause::Find(std::string_view key) const
{
	const auto found = std::ranges::find(settings, key, &Setting::key);
	return found == settings.end() ? nullptr : &found->value;
}

std::vector<float> Clause::ToNumbers(std::string_view list) const
{
	std::vector<float> values;
	for (std::string_view word : SplitList(list, ','))
	{
		const auto number = ParseNumber(word);
		if (!number)
			Refuse(Quoted(word) + " is not a number");
		// A word that is no number leaves a 0, so that the values behind it keep their places.
		values.push_back(number.value_or(0));
	}
	return values;
}

std::vector<float> Clause::GetNumbers(std::string_view key, std::vector<float> defaults) const
{
	// With defaults of 0, 0, 0 the list "1,2" gives 1, 2, 0. A list that is too long is refused
	// and the defaults come back whole, so callers can count on the size they passed in.
	if (const std::string *list = Find(key))
		if (const std::vector<float> given = ToNumbers(*list);
		    ExpectCount(*this, given.size(), 1, defaults.size(), "numbers for " + Quoted(key)))
			std::ranges::copy(given, defaults.begin());
	return defaults;
}

KRVECTOR3 Clause::GetVector(std::string_view key) const
{
	const std::vector<float> values = GetNumbers(key, {0, 0, 0});
	return {values[0], values[1], values[2]};
}

bool Clause::Refuse(std::string_view reason) const
{
	// Only the first mistake is kept, as later ones may merely follow from it.
	if (mistake->empty())
		*mistake = place + ": " + std::string(reason);
	return false;
}

bool Clause::ExpectNumbers(size_t least, size_t most) const
{
	return ExpectCount(*this, numbers.size(), least, most, "numbers");
}

bool Clause::ExpectNames(size_t least, size_t most) const
{
	return ExpectCount(*this, names.size(), least, most, "names");
}

bool Clause::ExpectSettings(std::initializer_list<std::string_view> known) const
{
	for (const Setting &setting : settings)
		if (std::ranges::find(known, setting.key) == known.end())
			return Refuse(Quoted(setting.key) + " cannot be set here");
	return true;
}

std::vector<const Statement *> Description::Read(const std::string &file, const std::string &text)
{
	std::vector<const Statement *> statements;
	for (TextReader reader(file, text); reader.NextLine();)
	{
		Clause blank;
		blank.place = file + ":" + std::to_string(reader.GetLineNumber());
		blank.mistake = &m_sMistake;
		// A leading "|" continues only a statement from this same call, so a file cannot add to
		// the one read before it. The deque keeps earlier statements in place as it grows, which
		// the returned pointers rely on.
		if (reader.PeekWord() != "|" || statements.empty())
			statements.push_back(&m_Statements.emplace_back(Statement{std::string(reader.Word()), blank, {}}));

		Statement &statement = m_Statements.back();
		while (!reader.AtEnd())
			if (reader.TakeWord("|"))
				statement.clauses.push_back(blank);
			else
				AddWord(statement.clauses.empty() ? statement.head : statement.clauses.back(), reader.Word());
	}
	return statements;
}

std::vector<std::string_view> SplitList(std::string_view list, char separator)
{
	std::vector<std::string_view> items;
	// An empty list gives one empty item, and "a," gives "a" and an empty one. The items are views
	// into the list, whose text must outlive them.
	for (size_t start = 0; start <= list.size();)
	{
		const size_t end = std::min(list.find(separator, start), list.size());
		items.push_back(list.substr(start, end - start));
		start = end + 1;
	}
	return items;
}

std::string Quoted(std::string_view word)
{
	return '"' + std::string(word) + '"';
}

KRMATRIX Turn(KRVECTOR3 yawPitchRoll)
{
	// Yaw is in x and turns about the z axis, pitch in y about the x axis, roll in z about the y
	// axis. The order of the factors matters, since turns do not commute.
	return RotationY(Radians(yawPitchRoll.z)) * RotationX(Radians(-yawPitchRoll.y)) *
	       RotationZ(Radians(yawPitchRoll.x));
}
