#include "game/characters/states/AnimStateTable.h"

#include <algorithm>
#include <iterator>

namespace
{

using enum AnimStateFamily;
constexpr CHAR_ANIM_ID NO = ANIM_NONE;

// clang-format off
constexpr AnimStateRow ROWS[] = {
	//                                                                  ---- fire ---       un-   re-               singly
	// state                  family         other stance         idle  level up  down equip equip load melee taunt loaded
	{STATE_IDLE,              UNARMED,       STATE_NONE,             0, 266, 264, 265},
	{STATE_PRONE,             PRONE_UNARMED, STATE_IDLE,           233, 269, 267, 268},

	{STATE_ASSAULT_IDLE,      GUN,           STATE_ASSAULT_PRONE,   48,  50,  53,  54,   49,   52,  51,  298,  301},
	{STATE_M203_IDLE,         GUN,           STATE_M203_PRONE,      56,  57,  60,  61,   55,   59,  58,  300},
	{STATE_AK74_IDLE,         GUN,           STATE_AK74_PRONE,     236, 237, 241, 242,  235,  239, 238,  263,  301},
	{STATE_M16_IDLE,          GUN,           STATE_M16_PRONE,      271, 272, 276, 277,  270,  274, 273,  284},
	{STATE_HEAVY_IDLE,        GUN,           STATE_HEAVY_PRONE,     63,  64,  67,  68,   62,   66,  65,  294},
	{STATE_PISTOL_IDLE,       GUN,           STATE_PISTOL_PRONE,    77,  78,  81,  82,   76,   80,  79,  299},
	{STATE_RPG_IDLE,          GUN,           STATE_NONE,            91,  92,  95,  96,   90,   94,  93},
	{STATE_RPK_IDLE,          GUN,           STATE_RPK_PRONE,      250, 251, 254, 255,  249,  253, 252,  296,  302},
	{STATE_SVD_IDLE,          GUN,           STATE_SVD_PRONE,       70,  71,  74,  75,   69,   73,  72,  292},
	{STATE_SHOTGUN_IDLE,      GUN,           STATE_SHOTGUN_PRONE,  224, 225, 228, 229,  223,  227, 226,  295,  NO,  true},

	{STATE_ASSAULT_PRONE,     PRONE_GUN,     STATE_ASSAULT_IDLE,   107, 109, 118, 119,  108,  117, 116},
	{STATE_M203_PRONE,        PRONE_GUN,     STATE_M203_IDLE,      121, 122, 125, 126,  120,  124, 123},
	{STATE_AK74_PRONE,        PRONE_GUN,     STATE_AK74_IDLE,      243, 244, 247, 248,  240,  246, 245},
	{STATE_M16_PRONE,         PRONE_GUN,     STATE_M16_IDLE,       278, 279, 282, 283,  275,  281, 280},
	{STATE_HEAVY_PRONE,       PRONE_GUN,     STATE_HEAVY_IDLE,     128, 129, 132, 133,  127,  131, 130},
	{STATE_PISTOL_PRONE,      PRONE_GUN,     STATE_PISTOL_IDLE,    142, 143, 146, 143,  141,  145, 144},
	{STATE_RPK_PRONE,         PRONE_GUN,     STATE_RPK_IDLE,       257, 258, 261, 262,  256,  260, 259},
	{STATE_SVD_PRONE,         PRONE_GUN,     STATE_SVD_IDLE,       135, 136, 139, 140,  134,  138, 137},
	{STATE_SHOTGUN_PRONE,     PRONE_GUN,     STATE_SHOTGUN_IDLE,   286, 285, 290, 291,  289,  288, 287,   NO,  NO,  true},

	// With the pin out, firing is the throw.
	{STATE_GRENADE_IDLE,      GRENADE,       STATE_NONE,            98, 234,  NO,  NO,   97,  102,  NO,  297},
	{STATE_GRENADE_ALT_IDLE,  GRENADE,       STATE_NONE,           310, 313,  NO,  NO,  308,  323,  NO,  297},
	{STATE_GRENADE_READY,     PIN_OUT,       STATE_NONE,           234, 100,  NO,  NO,  162},
	{STATE_GRENADE_ALT_READY, PIN_OUT,       STATE_NONE,           313, 320},

	{STATE_SURRENDER,         SURRENDERED,   STATE_NONE,           ANIM_SURRENDER_IDLE},
	{STATE_CLIMBING,          CLIMBING,      STATE_NONE,           ANIM_LADDER},
	{STATE_FIXED_GUNNER,      SEATED,        STATE_NONE,           ANIM_GUN_SEAT},
	{STATE_DEAD,              DEAD,          STATE_NONE,           NO},
};

constexpr bool IsListed(ANIMATION_STATE state)
{
	return std::ranges::count(ROWS, state, &AnimStateRow::nState) == 1;
}
static_assert(std::ranges::all_of(ROWS,
                                  [](const AnimStateRow &row)
                                  {
	                                  return IsListed(row.nState) &&
	                                         (row.nOtherStance == STATE_NONE || IsListed(row.nOtherStance));
                                  }),
              "a state has no row, or two");

constexpr GripChange GRIP_CHANGES[] = {
	{STATE_ASSAULT_IDLE,     STATE_M203_IDLE,    STATE_M203_IDLE,         198},
	{STATE_M203_IDLE,        STATE_ASSAULT_IDLE, STATE_ASSAULT_IDLE,      199},
	{STATE_ASSAULT_PRONE,    STATE_M203_IDLE,    STATE_M203_PRONE,        306},
	{STATE_M203_PRONE,       STATE_ASSAULT_IDLE, STATE_ASSAULT_PRONE,     305},
	{STATE_GRENADE_IDLE,     REQUEST_UNDERHAND,  STATE_GRENADE_ALT_IDLE,  326},
	{STATE_GRENADE_ALT_IDLE, REQUEST_OVERHAND,   STATE_GRENADE_IDLE,      327},
	{STATE_GRENADE_IDLE,     REQUEST_PULL_PIN,   STATE_GRENADE_READY,      99},
	{STATE_GRENADE_ALT_IDLE, REQUEST_PULL_PIN,   STATE_GRENADE_ALT_READY, 314},
};
// clang-format on

constexpr LeanAnims LEANS[2][2] = {
    {{ANIM_LEAN_LEFT, ANIM_LEANED_LEFT, ANIM_FROM_LEAN_LEFT},
     {ANIM_CROUCH_LEAN_LEFT, ANIM_CROUCH_LEANED_LEFT, ANIM_CROUCH_FROM_LEAN_LEFT}},
    {{ANIM_LEAN_RIGHT, ANIM_LEANED_RIGHT, ANIM_FROM_LEAN_RIGHT},
     {ANIM_CROUCH_LEAN_RIGHT, ANIM_CROUCH_LEANED_RIGHT, ANIM_CROUCH_FROM_LEAN_RIGHT}},
};

} // namespace

CHAR_ANIM_ID GaitAnims::Choose(uint32_t posture, CHAR_ANIM_ID still) const
{
	if (posture & POSTURE_FORWARD)
		return nForward;
	if (posture & POSTURE_BACKWARD)
		return nBack;
	if (posture & POSTURE_LEFT)
		return nLeft;
	return posture & POSTURE_RIGHT ? nRight : still;
}

const AnimStateRow &GetAnimStateRow(ANIMATION_STATE state)
{
	const AnimStateRow *row = std::ranges::find(ROWS, state, &AnimStateRow::nState);
	return row != std::end(ROWS) ? *row : ROWS[0];
}

const GripChange *FindGripChange(ANIMATION_STATE from, ANIMATION_STATE request)
{
	for (const GripChange &change : GRIP_CHANGES)
		if (change.nFrom == from && change.nRequest == request)
			return &change;
	return nullptr;
}

const GripChange *FindGripChangeInto(ANIMATION_STATE to)
{
	const GripChange *change = std::ranges::find(GRIP_CHANGES, to, &GripChange::nTo);
	return change != std::end(GRIP_CHANGES) ? change : nullptr;
}

const LeanAnims &GetLeanAnims(bool right, bool crouched)
{
	return LEANS[right][crouched];
}
