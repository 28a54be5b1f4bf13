#include "game/ai/RecentWords.h"

#include <algorithm>
#include <iterator>
#include <ranges>

std::optional<int32_t> RecentWords::Choose(const std::string &line, int32_t takes, KRAbsoluteTime now, bool mustBeHeard)
{
	static constexpr KRAbsoluteTime STILL_REMEMBERED{60000};
	std::map<int32_t, KRAbsoluteTime> &said = m_LastSaid[line];
	std::erase_if(said, [now](const auto &take) // a restart takes the clock back
	              { return take.second > now || now - take.second >= STILL_REMEMBERED; });
	const std::ranges::subrange his(said.begin(), said.lower_bound(takes)); // another voice may have more

	int32_t take = 0;
	if (const auto fresh = takes - static_cast<int32_t>(std::ranges::distance(his)); fresh > 0)
	{
		// Which of the fresh ones, the clock decides: chance would make the battle depend on who speaks.
		for (int64_t skipped = now.GetValue() % fresh; said.contains(take) || skipped-- > 0; ++take)
			;
	}
	else if (mustBeHeard)
		take = std::ranges::min_element(his, {}, [](const auto &each) { return each.second; })->first;
	else
		return std::nullopt;
	said[take] = now;
	return take;
}
