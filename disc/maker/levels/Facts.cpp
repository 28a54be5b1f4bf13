/*
 * Replaces the names of facts in map texts by the numbers of game variables. Each line passes once
 * through one Facts object, which learns names from fact lines and swaps them in the uses that
 * follow, so a fact must stand before its first use, also across files. Whether each fact that is
 * asked for is also set can only be told after the last line.
 */
#include "disc/maker/levels/Facts.h"

#include "disc/maker/shapes/Description.h"
#include "game/flow/campaign/CampaignState.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <regex>
#include <set>
#include <utility>

namespace levels
{
namespace
{
class Facts
{
public:
	void NumberLine(std::string &line, const std::string &place)
	{
		static const std::regex USE("(game\\.(getv|vars|setv|incv|decv)\\( *| variable=)(\\w+)");
		// The line is emptied, not removed, so that the lines after it keep their numbers.
		if (line.starts_with("fact "))
			return Learn(std::exchange(line, ""), place);
		// After "fact door 12", "game.getv(door)" becomes "game.getv(12)". The search goes on
		// behind the inserted number, so one line may hold several uses.
		std::smatch use;
		for (size_t from = 0; std::regex_search(line.cbegin() + from, line.cend(), use, USE);)
		{
			// A spawner counts its losses in its variable, and a checkpoint asks for it.
			const bool asks = use[2].matched ? use[2] == "getv" || use[2] == "vars" : !line.starts_with("node spawner");
			const std::string number = GetNumber(use[3], asks, place);
			const size_t at = from + use.position(3);
			line.replace(at, use.length(3), number);
			from = at + number.size();
		}
	}

	std::string GetMistake()
	{
		for (const auto &[name, place] : m_Asked)
			if (!m_Set.contains(name))
				Blame(place, "nobody sets the fact " + Quoted(name));
		return m_sMistake;
	}

private:
	void Learn(const std::string &line, const std::string &place)
	{
		static const std::regex FACT("fact +([a-z]\\w*) +(\\d+) *(#.*)?");
		std::smatch fact;
		if (!std::regex_match(line, fact, FACT))
			return Blame(place, "a fact is a name and the number of a game variable");
		const std::string number = GetNumber(fact[2], false, place);
		for (const auto &[name, taken] : m_Numbers)
			if (name == fact[1] || taken == number)
				Blame(place, taken + " is " + Quoted(name) + " already");
		m_Numbers[fact[1]] = number;
	}

	std::string GetNumber(const std::string &variable, bool asks, const std::string &place)
	{
		// Names in a fact line begin with a letter, so a digit means a plain number. It is checked
		// against the range but counts neither as asked nor as set.
		if (std::isdigit(variable[0]))
		{
			if (std::atoi(variable.c_str()) >= GAME_VARIABLES)
				Blame(place, "there is no game variable " + variable);
			return variable;
		}
		if (!m_Numbers.contains(variable))
			Blame(place, "the map has no fact " + Quoted(variable));
		if (asks)
			m_Asked.emplace(variable, place);
		else
			m_Set.insert(variable);
		// An unknown name gives an empty number here, but its mistake is already noted.
		return m_Numbers[variable];
	}

	void Blame(const std::string &place, const std::string &what)
	{
		// Only the first mistake is kept, as later ones may follow from it.
		if (m_sMistake.empty())
			m_sMistake = place + ": " + what;
	}

	std::map<std::string, std::string> m_Numbers; // of each name
	std::set<std::string> m_Set;
	std::map<std::string, std::string> m_Asked; // with the first place
	std::string m_sMistake;
};
} // namespace

// Returns an empty string if there is no mistake. The texts are rewritten in either case.
std::string NumberFacts(std::vector<MapText> &texts)
{
	Facts facts;
	for (auto &[file, text] : texts)
	{
		std::string numbered;
		int count = 0;
		for (const std::string_view written : SplitList(text, '\n'))
		{
			std::string line(written);
			facts.NumberLine(line, file + ":" + std::to_string(++count));
			numbered += (count == 1 ? "" : "\n") + line;
		}
		text = numbered;
	}
	return facts.GetMistake();
}

} // namespace levels
