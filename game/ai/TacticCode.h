#pragma once

#include "engine/script/CommandHandler.h"

// What scripts, spawners, paths and other tactics call a tactic by.
enum TacticCode : uint32_t
{
	NO_TACTIC = 0,
	NO_TACTIC_CODE = 0xFFFFFFFF,  // nothing is wanted, or remembered
	TACTIC_NONE = FourCC("none"), // the plain Tactic

	// The stances of TacticEngage
	TACTIC_AGGRESSIVE = FourCC("aggr"),
	TACTIC_CAUTIOUS = FourCC("caut"),
	TACTIC_DEFENSIVE = FourCC("defe"),
	TACTIC_GUARD = FourCC("guar"),
	TACTIC_GUARD_LEADER = FourCC("foll"), // reports itself as a guard
	TACTIC_ENGAGE = FourCC("enga"),       // in whichever he had last

	// Anybody's
	TACTIC_PATH_ONCE = FourCC("pth1"),
	TACTIC_PATH_ROUND = FourCC("pth2"),
	TACTIC_PATH_BACK_AND_FORTH = FourCC("pth3"),
	TACTIC_PATH_RANDOM = FourCC("pth4"),
	TACTIC_CHARGE = FourCC("char"),
	TACTIC_CIVILIAN = FourCC("civi"),
	TACTIC_ENGAGE_FIXED = FourCC("engf"),
	TACTIC_FIND = FourCC("find"),
	TACTIC_FLEE = FourCC("flee"),
	TACTIC_GRENADE_COVER = FourCC("grcv"),
	TACTIC_RETREAT = FourCC("retr"),
	TACTIC_SEARCH = FourCC("sear"),
	TACTIC_SNIPER = FourCC("snip"),
	TACTIC_STAY_PUT = FourCC("stay"),
	TACTIC_SURRENDER = FourCC("surr"),
	TACTIC_TAKE_COVER = FourCC("tkcv"),
	TACTIC_WANDER = FourCC("wand"),

	// The squad's
	TACTIC_CLOSED_FORMATION = FourCC("clos"),
	TACTIC_OPEN_FORMATION = FourCC("open"),
	TACTIC_COLUMN = FourCC("colu"),
	TACTIC_GO_TO = FourCC("goto"),
	TACTIC_HOLD = FourCC("hold"),
	TACTIC_SUPPRESS = FourCC("supp"),
	TACTIC_FLANK = FourCC("flan"),
	TACTIC_GRENADE = FourCC("gren"),
	TACTIC_TAKE_DOWN = FourCC("take"),
	TACTIC_CORPSMAN = FourCC("corp"),
	TACTIC_HALVEC_SNIPER = FourCC("msni")
};
