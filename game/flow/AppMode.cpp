#include "game/flow/AppMode.h"

#include <cstring>

bool GetModeFromStr(const char *name, HALVECS_APP_MODE *mode)
{
	struct NamedMode
	{
		const char *name;
		HALVECS_APP_MODE mode;
	};
#define NAMED(mode)                                                                                                    \
	NamedMode                                                                                                          \
	{                                                                                                                  \
#mode, mode                                                                                                    \
	}
	static constexpr NamedMode modes[] = {
	    NAMED(eHALVECS_STARTING_UP),
	    NAMED(eHALVECS_AFTER_ACTION),
	    NAMED(eHALVECS_EDITOR),
	    NAMED(eHALVECS_GAME_COMPLETED),
	    NAMED(eHALVECS_LEVEL_ADVANCE),
	    NAMED(eHALVECS_LEVEL_BRIEFING),
	    NAMED(eHALVECS_LEVEL_PROLOGUE),
	    NAMED(eHALVECS_LEVEL_QUOTE),
	    NAMED(eHALVECS_LOADING),
	    NAMED(eHALVECS_MAIN_MENU),
	    NAMED(eHALVECS_MEMORIAL),
	    NAMED(eHALVECS_MISSION_ADVANCE),
	    NAMED(eHALVECS_MULTIPLAYER_LOBBY),
	    NAMED(eHALVECS_MULTIPLAYER_MENU),
	    NAMED(eHALVECS_MULTIPLAYER_MENU_ALT),
	    NAMED(eHALVECS_MULTIPLAYER_MENU_ONLINE),
	    NAMED(eHALVECS_MULTIPLAYER_MENU_LOCAL_LINK),
	    NAMED(eHALVECS_MULTIPLAYER_PC_INTERNET_GAME),
	    NAMED(eHALVECS_MULTIPLAYER_ONLINE_MESSAGING),
	    NAMED(eHALVECS_MULTIPLAYER_ONLINE_PLATOON),
	    NAMED(eHALVECS_MULTIPLAYER_ONLINE_PRE_GAME_MENU),
	    NAMED(eHALVECS_MULTIPLAYER_SPLIT_SCREEN),
	    NAMED(eHALVECS_OPTIONS),
	    NAMED(eHALVECS_PLAY),
	    NAMED(eHALVECS_SP_FACE_ENTRY),
	    NAMED(eHALVECS_SP_GAME_MENU),
	    NAMED(eHALVECS_SP_GAME_STARTUP),
	    NAMED(eHALVECS_SP_MANAGE_DOSSIER),
	    NAMED(eHALVECS_SP_OPENING_MOVIE),
	    NAMED(eHALVECS_SP_SETTINGS),
	    NAMED(eHALVECS_SP_NAME_ENTRY),
	    NAMED(eHALVECS_START_SCREEN),
	    NAMED(eHALVECS_TIME_TAG),
	};
#undef NAMED
	if (!name)
		return false;
	for (const NamedMode &candidate : modes)
		if (!strcmp(name, candidate.name))
		{
			*mode = candidate.mode;
			return true;
		}
	return false;
}
