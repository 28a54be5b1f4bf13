#include "game/flow/campaign/Campaign.h"

#include "engine/files/Asset.h"
#include "engine/files/TextReader.h"
#include "engine/foundation/Numbers.h"

#include <algorithm>
#include <string_view>
#include <utility>

namespace
{
template <class Record>
const Record &RecordOrEmpty(const std::vector<Record> &records, int32_t index)
{
	static const Record empty;
	return index >= 0 && index < std::ssize(records) ? records[index] : empty;
}

// In the order of RatingRule
constexpr std::string_view RATING_KEYS[RATING_RULES] = {
    // clang-format off
    "secobj", "roeviolate", "civkill", "surrenderkill", "enemysecured", "hvtkill", "hvtsecured", "techdestroyed",
    "techcaptured", "brdmbmpdestroyed", "brdmbmpcaptured", "damagestruct", "teammateevaced", "useairmortar",
    "usesniper", "teammaterateabove90", "teammateratebelow60", "mp_healfriend", "mp_teamkill", "mp_perplayerdeath",
    "mp_headshotmade", "mp_nodamageonplayer", "mp_lowdamageonplayer", "mp_recivelargedamage", "mp_onelife",
    "mp_twolife", "mp_fivelife", "mp_fiveteamlife", "mp_tenteamlife", "mp_modifiedcoop", "mp_recruitdifficulty",
    "mp_halvecdifficulty", "mp_gunnydifficulty", "mp_simulationdifficulty", "mp_startrating"};
// clang-format on

// The rest can only be the player's doing.
constexpr RatingRule TEAM_RULES[] = {RATING_ROE_VIOLATION,    RATING_CIVILIAN_KILLED, RATING_SURRENDERED_KILLED,
                                     RATING_HVT_KILLED,       RATING_TRUCK_DESTROYED, RATING_ARMOUR_DESTROYED,
                                     RATING_STRUCTURE_DAMAGED};

constexpr std::pair<std::string_view, MedalKind> POINT_MEDALS[] = {
    {"navycross", MEDAL_NAVY_CROSS},     {"silverstar", MEDAL_SILVER_STAR},   {"bronzestar", MEDAL_BRONZE_STAR},
    {"bronzeeagle", MEDAL_BRONZE_EAGLE}, {"silvereagle", MEDAL_SILVER_EAGLE}, {"exucit", MEDAL_UNIT_CITATION},
    {"ccucom", MEDAL_UNIT_COMMENDATION}, {"ccmeritucom", MEDAL_UNIT_MERIT},   {"ccachieve", MEDAL_ACHIEVEMENT},
    {"cccommend", MEDAL_COMMENDATION},   {"ccservice", MEDAL_SERVICE},        {"legionofmerit", MEDAL_LEGION_OF_MERIT},
    {"medalofvalor", MEDAL_OF_VALOR}};

int32_t FindInteger(TextReader &text)
{
	return ToSInt32(text.FindNumber());
}

std::string FindCampaignName(TextReader &text)
{
	return text.FindName().substr(0, LONGEST_CAMPAIGN_NAME);
}

void ReadMission(TextReader &text, CampaignMission &mission)
{
	CampaignLevel *level = nullptr; // that takes the next maps
	while (text.NextInSection())
	{
		const std::string key = text.FindName();
		if (key.starts_with("name"))
			mission.name = FindCampaignName(text);
		else if (key.starts_with("airstrikes"))
			mission.airStrikes = SUPPORT_ALLOWANCE;
		else if (key.starts_with("snipers"))
			mission.snipers = SUPPORT_ALLOWANCE;
		else if (key.starts_with("lev"))
		{
			level = mission.levels.size() < MOST_LEVELS ? &mission.levels.emplace_back() : nullptr;
			if (level)
				level->name = FindCampaignName(text);
			else
				text.Complain("the mission has too many levels");
		}
		else if (key.starts_with("map"))
		{
			if (level && level->maps.size() < MOST_MAPS)
				level->maps.push_back({FindCampaignName(text), text.FindNumber()});
			else
				text.Complain("no level has room for this map");
		}
		else
			text.Reject(key);
	}
}

void ReadRatings(TextReader &text, std::array<float, RATING_RULES> &amounts, bool ofTeam)
{
	while (text.NextInSection())
	{
		int32_t rule = 0;
		while (rule < RATING_RULES &&
		       !((!ofTeam || std::ranges::count(TEAM_RULES, rule)) && text.Take(RATING_KEYS[rule])))
			++rule;
		if (rule < RATING_RULES)
			amounts[rule] = text.FindNumber();
		else
			text.Reject(text.PeekWord());
	}
}

void ReadModifiers(TextReader &text, std::array<DifficultyModifiers, DIFFICULTIES> &modifiers)
{
	while (text.NextInSection())
	{
		const auto kind = text.Take("hpadjust")      ? &DifficultyModifiers::hitPoints
		                  : text.Take("accadjust")   ? &DifficultyModifiers::accuracy
		                  : text.Take("scoreadjust") ? &DifficultyModifiers::score
		                                             : nullptr;
		if (!kind)
		{
			text.Reject(text.PeekWord());
			continue;
		}
		const int32_t difficulty = FindInteger(text);
		if (IsDifficulty(difficulty))
			modifiers[difficulty].*kind = text.FindNumber();
		else
			text.Complain("there is no such difficulty");
	}
}

// One line of the medals' thresholds
void SetupScores(TextReader &text, MedalThresholds &medals)
{
	static constexpr std::string_view MARKSMEN[] = {"marksman", "sharpshooter", "sniper"};
	const auto findInteger = [&] { return FindInteger(text); };

	for (const auto &[key, kind] : POINT_MEDALS)
		if (text.Take(key))
		{
			medals.points[kind] = findInteger();
			return;
		}
	for (size_t grade = 0; grade < std::size(MARKSMEN); ++grade)
		if (text.Take(MARKSMEN[grade]))
		{
			medals.marksmanship[grade] = {findInteger(), findInteger()};
			return;
		}
	if (text.Take("harddemos"))
		std::ranges::generate(medals.demolitions, findInteger);
	else if (text.Take("hardcaps"))
		std::ranges::generate(medals.salvage, findInteger);
	else
		text.Reject(text.PeekWord());
}
} // namespace

const CampaignMission &CampaignTable::GetMission(int32_t mission) const
{
	return RecordOrEmpty(missions, mission);
}

const CampaignLevel &CampaignTable::GetLevel(const CampaignPosition &position) const
{
	return RecordOrEmpty(GetMission(position.mission).levels, position.level);
}

const CampaignMap &CampaignTable::GetMap(const CampaignPosition &position) const
{
	return RecordOrEmpty(GetLevel(position).maps, position.map);
}

bool CampaignTable::HasMap(const CampaignPosition &position) const
{
	return position.map >= 0 && position.map < std::ssize(GetLevel(position).maps);
}

void ReadMissionFile(const char *name, CampaignTable &table, CampaignRules &rules)
{
	table = {};
	rules.playerRating = rules.teamRating = {};
	rules.medals = {};

	// A section is known by its beginning.
	for (TextReader text(Asset("gam", name)); text.NextLine();)
	{
		if (text.Take("[mission]"))
		{
			if (table.missions.size() < MOST_MISSIONS)
				ReadMission(text, table.missions.emplace_back());
			else
				text.Complain("the campaign has too many missions");
		}
		else if (text.Take("[playerratin"))
			ReadRatings(text, rules.playerRating, false);
		else if (text.Take("[teamratin"))
			ReadRatings(text, rules.teamRating, true);
		else if (text.Take("[diffmod"))
			ReadModifiers(text, rules.modifiers);
		else if (text.Take("[scoring]"))
			while (text.NextInSection())
				SetupScores(text, rules.medals);
		else
			text.Reject(text.PeekWord());
	}
}
