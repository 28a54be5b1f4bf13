#pragma once

#include "engine/script/CommandHandler.h"

constexpr float PRESSED = 1, RELEASED = 0;

// What the player's hands, a brain or a script can make a character do: the codes of ExecuteCommand.
enum BodyCommand : uint32_t
{
	// Moving. These take PRESSED or RELEASED.
	COMMAND_MOVE_FORWARD = FourCC("immf"),
	COMMAND_MOVE_BACKWARD = FourCC("immb"),
	COMMAND_MOVE_LEFT = FourCC("imml"),
	COMMAND_MOVE_RIGHT = FourCC("immr"),
	COMMAND_STOP_MOVING = FourCC("imsp"), // does nothing: release the directions
	COMMAND_SPRINT = FourCC("sprt"),
	COMMAND_SPRINT_BUTTON = FourCC("sptg"), // the same
	COMMAND_LIMP = FourCC("limp"),
	COMMAND_TOGGLE_SNEAK = FourCC("snea"),
	COMMAND_SNEAK = FourCC("imsn"),

	// Stance
	COMMAND_CROUCH = FourCC("crch"),
	COMMAND_CROUCH_BUTTON = FourCC("crtg"), // a tap crouches or stands; held for a second he lies down
	COMMAND_PRONE = FourCC("prne"),
	COMMAND_TOGGLE_PRONE = FourCC("prtg"),
	COMMAND_STAND = FourCC("imst"),
	COMMAND_DUCK = FourCC("imdk"),      // behind the nest whose gun he mans
	COMMAND_LEAN_LEFT = FourCC("imll"), // while pressed
	COMMAND_LEAN_RIGHT = FourCC("imlr"),
	COMMAND_UNLEAN = FourCC("imul"),
	COMMAND_COWER = FourCC("imcw"), // while pressed
	COMMAND_TAUNT = FourCC("taun"),
	COMMAND_DETACH = FourCC("deta"),

	// Facing, in degrees
	COMMAND_PITCH = FourCC("impi"), // by so many downwards
	COMMAND_YAW = FourCC("imya"),   // by so many to the right
	COMMAND_SET_PITCH = FourCC("istp"),
	COMMAND_SET_UPPER_BODY_ROTATION = FourCC("ubro"),

	// Weapons
	COMMAND_EQUIP_RIFLE = FourCC("imer"), // or steps its rate of fire when he holds it
	COMMAND_EQUIP_RIFLE_ONLY = FourCC("imr2"),
	COMMAND_EQUIP_ALT_RIFLE = FourCC("iear"),
	COMMAND_EQUIP_ALT_RIFLE_ONLY = FourCC("ima2"),
	COMMAND_EQUIP_LAUNCHER = FourCC("imel"),
	COMMAND_EQUIP_FRAG = FourCC("imeg"),
	COMMAND_EQUIP_SMOKE = FourCC("imes"),
	COMMAND_QUICK_SWITCH = FourCC("imqw"),
	COMMAND_DROP_WEAPON = FourCC("imdw"),
	COMMAND_RELOAD = FourCC("imrl"),
	COMMAND_ATTACK = FourCC("imap"), // the trigger
	COMMAND_MELEE = FourCC("matt"),
	COMMAND_ROLL_FRAG = FourCC("imrf"),
	COMMAND_GUN_DOWN = FourCC("igdn"),
	COMMAND_GUN_UP = FourCC("igup"),
	COMMAND_ROF_SINGLE = FourCC("rofs"),
	COMMAND_ROF_BURST = FourCC("rofb"),
	COMMAND_ROF_AUTO = FourCC("rofa"),
	COMMAND_CYCLE_ROF = FourCC("imcr"),
	COMMAND_SWITCH_WEAPON_MODE = FourCC("imta"), // does nothing
	COMMAND_REFILL_AMMO = FourCC("refa"),

	// Optics
	COMMAND_ZOOM = FourCC("imzm"), // 1 in; anything else out
	COMMAND_ZOOM_IN = FourCC("zmin"),
	COMMAND_ZOOM_OUT = FourCC("zmot"),
	COMMAND_ZOOM_CYCLE = FourCC("zmcy"),
	COMMAND_ZOOM_TOGGLE = FourCC("zmtg"),
	COMMAND_ZOOM_CANCEL = FourCC("zmca"),
	COMMAND_NIGHT_VISION = FourCC("imtn"),

	// Actions
	COMMAND_ACTION_KEY = FourCC("imac"),
	COMMAND_SURRENDER = FourCC("surr"),
	COMMAND_COMPLY = FourCC("imcy"),
	COMMAND_SPEAK_BY_ID = FourCC("spid"), // does nothing

	// Menus and the choice of mates
	COMMAND_CONTEXT_MENU = FourCC("ctxt"),
	COMMAND_CONTEXT_MENU_BUTTON = FourCC("cctx"), // the same
	COMMAND_TEAM_MENU = FourCC("trme"),
	COMMAND_TOGGLE_TEAM_MENU = FourCC("ttrm"),
	COMMAND_WEAPON_MENU = FourCC("wrme"),
	COMMAND_SELECT_MATE_1 = FourCC("ims1"),
	COMMAND_SELECT_MATE_2 = FourCC("ims2"),
	COMMAND_SELECT_MATE_3 = FourCC("ims3"),
	COMMAND_SELECT_MATE_4 = FourCC("ims4"),
	COMMAND_SELECT_MATE_5 = FourCC("ims5"),
	COMMAND_SELECT_TEAM = FourCC("imss"),

	// Orders
	COMMAND_ORDER_CORPSMAN = FourCC("imco"),
	COMMAND_ORDER_SNIPER = FourCC("imms"),
	COMMAND_ORDER_DOUBLE_COLUMN = FourCC("imdc"),
	COMMAND_ORDER_SINGLE_COLUMN = FourCC("imsc"),
	COMMAND_ORDER_FLANK = FourCC("imfl"),
	COMMAND_ORDER_FRAG = FourCC("imfg"),
	COMMAND_ORDER_SMOKE = FourCC("imsm"),
	COMMAND_ORDER_GO_TO = FourCC("imgt"),
	COMMAND_ORDER_HOLD_FIRE = FourCC("imhf"),
	COMMAND_ORDER_HOLD_POSITION = FourCC("imhp"),
	COMMAND_ORDER_OPEN_FIRE = FourCC("imof"),
	COMMAND_ORDER_SUPPRESS = FourCC("imsf"),
	COMMAND_ORDER_TAKE_DOWN = FourCC("imtd"),
	COMMAND_ORDER_TAKE_DOWN_FRAG = FourCC("imft"),
	COMMAND_ORDER_TARGET_ENEMY = FourCC("imte"),
	COMMAND_ORDER_TOGGLE_FIRING = FourCC("imfi"),
	COMMAND_ORDER_TOGGLE_FOLLOWING = FourCC("imtf"),

	// With the name of a line or a sound
	COMMAND_SPEAK = FourCC("spea"),
	COMMAND_RADIO = FourCC("radi"),
	COMMAND_PLAY_SOUND = FourCC("plas"),

	// With the name of a node
	COMMAND_GET_ON_LADDER = FourCC("gola"),
	COMMAND_TAKE_VEHICLE = FourCC("tcgv"),
	COMMAND_ORDER_USE_ITEM = FourCC("imui"),
	COMMAND_PICK_UP = FourCC("impw"),
	COMMAND_OPEN_DOOR = FourCC("opdr"),
	COMMAND_USE_ACTION_NODE = FourCC("actn"),
	COMMAND_MED_KIT = FourCC("medk"),
	COMMAND_MOTIVATE = FourCC("immo"),
	COMMAND_ORDER_RESTRAIN = FourCC("imre"),
	COMMAND_BE_RESTRAINED = FourCC("rest"), // by him
	COMMAND_RESTRAIN = FourCC("rstn"),
	COMMAND_PILLAGE = FourCC("pill"),
	COMMAND_AIR_STRIKE = FourCC("imas"),
	COMMAND_MORTAR_STRIKE = FourCC("imma")
};
