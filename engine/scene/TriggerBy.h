#pragma once

#include <cstdint>

// Which movers fire a trigger volume. A mover says with GetTriggerKind which of the first five it is.
enum TriggerBy : uint32_t
{
	TRIGGER_BY_ENEMY = 0x1,
	TRIGGER_BY_PLAYER = 0x2,
	TRIGGER_BY_ALLY = 0x4, // of the player, but not he himself
	TRIGGER_BY_CIVILIAN = 0x8,
	TRIGGER_BY_VEHICLE = 0x10,
	TRIGGER_BY_ANY_MOVER = 0x80,
	TRIGGER_BY_BLAST = 0x100, // missiles look for these themselves
	TRIGGER_BY_NOTHING = 0x200
};
