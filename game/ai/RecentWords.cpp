#include "game/ai/RecentWords.h"

#include <algorithm>

std::optional<int32_t> RecentWords::Choose(const std::string &line, int32_t takes, KRAbsoluteTime now, bool mustBeHeard)
{
	static constexpr KRAbsoluteTime STILL_REMEMBERED{60000};
	std::map<int32_t, KRAbsoluteTime> &said = m_LastSaid[line];
	// A restart takes the clock back, and another voice may have had more takes.
	std::erase_if(said, [=](const auto &take)
	              { return take.first >= takes || take.second > now || now - take.second >= STILL_REMEMBERED; });

	int32_t take = 0;
	if (const auto fresh = takes - static_cast<int32_t>(said.size()); fresh > 0)
	{
		// Which of the fresh ones, the clock decides: chance would make the battle depend on who speaks.
		for (int64_t skipped = now.GetValue() % fresh; said.contains(take) || skipped-- > 0; ++take)
			;
	}
	else if (mustBeHeard)
		take = std::ranges::min_element(said, {}, [](const auto &each) { return each.second; })->first;
	else
		return std::nullopt;
	said[take] = now;
	return take;
}
