#pragma once

#include "game/flow/campaign/LevelStats.h"

#include <cstdint>

// What the statistics want to know of a soldier.
struct Combatant
{
	enum Side
	{
		SQUAD,  // the player's own team
		FRIEND, // another team of his side
		CIVILIAN,
		ENEMY
	};

	const char *name = "";
	Side side = ENEMY;
	int32_t member = NO_PLAYER; // his slot in his team
	bool human = false;

	// His number in the statistics, or NO_PLAYER: a team has more slots than the squad has players.
	int32_t GetPlayer() const { return side == SQUAD && IsPlayer(member) ? member : NO_PLAYER; }
};

// One soldier hits another.
struct Shot
{
	Combatant shooter;
	Combatant victim;
	int32_t healthBefore = FULL_HEALTH;
	int32_t healthAfter = 0;
	bool hostile = true; // the shooter's team fights the victim's

	// More of the victim
	int32_t points = 0;
	int32_t hvt = NO_HVT; // none once he has been restrained
	bool imam = false;
	bool armed = true;            // blasts and blows count him as armed, for they cannot choose
	float secondsSurrendered = 0; // 0 while he has not

	int32_t GetDamage() const { return healthBefore - healthAfter; }
	bool IsKill() const { return healthAfter <= 0; }
};

// A soldier destroys a vehicle.
struct VehicleKill
{
	bool byHuman = false;
	bool friendly = false;
	bool carriedHalvecs = false;
};
