#pragma once

#include "engine/foundation/KRTime.h"

#include <map>
#include <optional>
#include <string>

// What has been said within the last minute, by whomever it was: nobody says the same words again. A line may have
// several takes, each with words of its own, and the one that was heard longest ago is next.
class RecentWords
{
public:
	// The take's number, from 0. None when all were said too lately, unless the line must be heard all the same.
	std::optional<int32_t> Choose(const std::string &line, int32_t takes, KRAbsoluteTime now, bool mustBeHeard);
	void Forget() { m_LastSaid.clear(); }

private:
	std::map<std::string, std::map<int32_t, KRAbsoluteTime>> m_LastSaid; // by line and take
};
