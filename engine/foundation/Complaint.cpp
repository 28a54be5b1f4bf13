#include "engine/foundation/Complaint.h"

#include <algorithm>
#include <cstdio>
#include <mutex>
#include <string>
#include <unordered_set>

namespace
{
constexpr size_t MOST_REMEMBERED = 1000; // a script may make up new names for ever
constexpr size_t LONGEST_LINE = 400;

std::mutex gLock; // the disc maker works on several threads
std::unordered_set<std::string> gSubjects;
} // namespace

bool Complain(std::string_view subject, std::string_view reason)
{
	const std::lock_guard lock(gLock);
	if (gSubjects.size() == MOST_REMEMBERED)
		gSubjects.clear();
	if (!gSubjects.emplace(subject).second)
		return false;

	// Both may quote a damaged file, whose bytes must not steer the terminal.
	std::string line = (std::string(subject) + ": " + std::string(reason)).substr(0, LONGEST_LINE);
	const auto isControl = [](unsigned char c) { return c < ' ' || c == 0x7f; };
	std::replace_if(line.begin(), line.end(), isControl, '?');
	std::fprintf(stderr, "%s\n", line.c_str());
	return false;
}

void ForgetComplaints()
{
	const std::lock_guard lock(gLock);
	gSubjects.clear();
}
