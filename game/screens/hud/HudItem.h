#pragma once

#include <cstdint>

// What the player may switch off in the HUD. Each has a row in OptionsPages.cpp, and a bit in his profile.
enum HudItem : uint32_t
{
	HUD_WEAPON = 0x1,
	HUD_SQUAD_PANELS = 0x2,
	HUD_PLAYER_PANEL = 0x4,
	HUD_RADAR = 0x8,
	HUD_RIFLEMAN_PANEL = 0x10,
	HUD_NAMES = 0x20,
	HUD_HINTS = 0x40,
	HUD_AFTER_LAST,
	HUD_EVERYTHING = 2 * (HUD_AFTER_LAST - 1) - 1
};
