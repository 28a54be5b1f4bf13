#include "game/flow/campaign/Medals.h"

#include <algorithm>

namespace
{
constexpr MedalLook LOOKS[MEDAL_KINDS] = {
    {"medal_name_nc", "medal_points_level", "navy_cross", {118, 313}, {66, 162}},
    {"medal_name_ss", "medal_points_level", "silver_star", {130, 318}, {72, 164}},
    {"medal_name_bs", "medal_points_level", "bronze_star", {131, 312}, {73, 161}},
    {"medal_name_purple", "medal_purple_heart", "purple_heart", {125, 317}, {69, 164}},
    {"medal_name_be", "medal_points_level", "bronze_eagle", {131, 303}, {73, 157}},
    {"medal_name_se", "medal_points_level", "silver_eagle", {136, 313}, {75, 162}},
    {"medal_name_demo", "medal_hard_targets_kill", "demolitions", {166, 314}, {93, 162}},
    {"medal_name_salv", "medal_hard_targets_cap", "salvage", {166, 316}, {92, 164}},
    {"medal_name_marks", "medal_oneshots", "marksman", {136, 312}, {75, 161}},
    {"medal_name_sharp", "medal_oneshots", "sharpshooter", {130, 306}, {72, 158}},
    {"medal_name_sniper", "medal_oneshots", "sniper", {136, 317}, {75, 164}},
    {"medal_name_xucit", "medal_points_miss", "except_unit_cit", {132, 304}, {74, 158}},
    {"medal_name_ccuc", "medal_points_miss", "cc_unit_commend", {129, 310}, {72, 160}},
    {"medal_name_ccmuc", "medal_points_miss", "cc_unit_merit_commend", {131, 310}, {72, 160}},
    {"medal_name_bc", "medal_lost_mission", "bronze_cross", {135, 313}, {75, 162}},
    {"medal_name_bca", "medal_lost_mission", "bronze_cross_anchor", {136, 310}, {75, 160}},
    {"medal_name_bcga", "medal_lost_mission", "bronze_cross_globe_anchor", {136, 313}, {74, 162}},
    {"medal_name_sc", "medal_impaired", "silver_cross", {134, 304}, {73, 158}},
    {"medal_name_sca", "medal_impaired", "silver_cross_anchor", {135, 314}, {75, 162}},
    {"medal_name_scga", "medal_impaired", "silver_cross_globe_anchor", {136, 313}, {75, 162}},
    {"medal_name_gc", "medal_lost_game", "gold_cross", {132, 305}, {74, 157}},
    {"medal_name_gca", "medal_lost_game", "gold_cross_anchor", {133, 310}, {73, 160}},
    {"medal_name_gcga", "medal_lost_game", "gold_cross_globe_anchor", {136, 310}, {76, 160}},
    {"medal_name_ccam", "medal_points_game", "cc_achievement", {139, 313}, {77, 162}},
    {"medal_name_cccm", "medal_points_game", "cc_commend", {141, 317}, {78, 164}},
    {"medal_name_ccsm", "medal_points_game", "cc_service", {130, 311}, {72, 161}},
    {"medal_name_lom", "medal_points_game", "legion_merit", {132, 310}, {73, 161}},
    {"medal_name_mov", "medal_points_game", "medal_valor", {137, 316}, {77, 164}},
    {"medal_name_car", "medal_combat", "combat_action", {148, 40}, {100, 26}},
};
} // namespace

int32_t CountMedalKinds(const MedalCounts &counts)
{
	return MEDAL_KINDS - static_cast<int32_t>(std::ranges::count(counts, 0u));
}

int32_t GetWonMedalKind(const MedalCounts &counts, int32_t n)
{
	for (int32_t kind = 0; kind < MEDAL_KINDS && n >= 0; ++kind)
		if (counts[kind] && n-- == 0)
			return kind;
	return MEDAL_NONE;
}

const MedalLook *GetMedalLook(int32_t kind)
{
	return kind >= 0 && kind < MEDAL_KINDS ? &LOOKS[kind] : nullptr;
}
