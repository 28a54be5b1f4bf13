#pragma once

#include <string>
#include <vector>

namespace levels
{

struct MapText
{
	std::string file, text;
};

// A map's description, which comes first, names game variables by lines "fact NAME NUMBER". Puts the numbers in place
// of the names there and in the map's scripts, and takes those lines out. Returns the first mistake, as "file:line:
// reason".
std::string NumberFacts(std::vector<MapText> &texts);

} // namespace levels
