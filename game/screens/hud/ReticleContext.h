#pragma once

#include <cstdint>

// What the thing under the reticle is to the player. It colours the reticle, and chooses its icon and the radial menu.
enum ReticleContext : int32_t
{
	CONTEXT_NONE,
	CONTEXT_FRIEND,
	CONTEXT_CIVILIAN,
	CONTEXT_ENEMY,
	CONTEXT_STRIKE_VEHICLE, // a hostile one, on which a strike may be called
	CONTEXT_STRIKE_TARGET,
	CONTEXT_DOORWAY,
	CONTEXT_BODY, // with ammunition
	CONTEXT_ACTION,
	CONTEXT_SCRIPTED_OBJECT, // something happens when it breaks
	CONTEXT_LADDER,
	CONTEXT_WEAPON,
	CONTEXT_FLEEING,
	CONTEXT_SURRENDERING,
	CONTEXT_RESTRAINED,
	CONTEXT_HOSTILE_VEHICLE,
	CONTEXT_FRIENDLY_VEHICLE,
	CONTEXT_USABLE_VEHICLE,
	CONTEXT_EMPTY_VEHICLE
};

// The sheet "actionicons"
enum ActionIcon : int32_t
{
	ICON_NONE = -1,
	ICON_DOOR,
	ICON_LADDER,
	ICON_MOUNT_GUN,
	ICON_USE,
	ICON_RESTRAIN,
	ICON_STACK_READY,
	ICON_BREAK
};
