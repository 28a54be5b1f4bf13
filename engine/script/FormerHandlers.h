#pragma once

#include <set>
#include <string>
#include <string_view>

// The names of handlers that have gone: a line that comes too late for one of them is no mistake. A new Commander
// begins without any.
class FormerHandlers
{
public:
	static void Forget() { s_Names.clear(); }
	static bool Have(std::string_view name) { return s_Names.contains(name); }
	static void Add(const std::string &name)
	{
		constexpr size_t MOST = 10000; // a game that runs for days makes up ever new ones
		if (s_Names.size() == MOST)
			s_Names.clear();
		s_Names.insert(name);
	}

private:
	static inline std::set<std::string, std::less<>> s_Names;
};
