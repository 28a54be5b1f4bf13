#pragma once

#include "engine/foundation/KRMath.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "tests/GameFixture.h"

#include <SDL_mouse.h>
#include <SDL_scancode.h>

#include <functional>

// A player who may read the whole world, and acts only by keys and mouse. Places are in metres, as the maps give them.
// What answers false has run out of time, or has lost the map.
class ScriptedPlayer : public Game
{
public:
	using Condition = std::function<bool()>;

	[[nodiscard]] bool Enter(const std::string &map, uint32_t seed = 1);

	// What he knows
	static SkinnedCharacterNode &Self() { return *gHalvecsApp->GetLocalPlayer(); }
	static KRVECTOR3 Feet(const SkinnedCharacterNode &of = Self());
	static std::vector<SkinnedCharacterNode *> GetPeople(Side side); // who are conscious

	// Time
	bool Until(const Condition &condition, float seconds);
	void Pause(float seconds);

	// His hands
	void Tap(SDL_Scancode key, float thenSeconds = 0.1f);
	bool HoldKey(SDL_Scancode key, const Condition &until, float seconds);
	void ClickMouse(uint8_t button, float heldSeconds, float thenSeconds);
	bool LookAt(KRVECTOR3 place);
	bool Use(KRVECTOR3 place);
	bool WalkTo(float x, float y); // in a straight line

	// In a fight
	// By the soldiers' ways, until he is there or the condition holds. He stops for every enemy whom he sees, and
	// spares prisoners and the wanted.
	bool Advance(KRVECTOR3 goal, const Condition &orUntil = {});
	bool HoldOut(const Condition &until, float seconds);
	void ShoutToGiveUp(); // at what he looks at

private:
	static bool TurnTowards(KRVECTOR3 place, float tolerance = 0.3f); // by a part of the error; true when none is left
	static std::optional<KRVECTOR3> FindClearShot();
	bool Fight(); // one step of it; false when there is nobody to shoot at
	void StepTowards(KRVECTOR3 goal);
};
