/*
 * Plays the game by pushing key and mouse events and running frames of app.MainLoop, while it
 * reads the world directly to decide what to do. Until and HoldOut are the loops that let time
 * pass. In a fight, Advance hands HoldOut a condition that also walks, and HoldOut calls Fight
 * between the frames. Places come in as metres and are multiplied by UNITS_PER_METRE where they
 * meet positions of nodes or of the camera.
 */
#include "tests/ScriptedPlayer.h"

#include "engine/foundation/Random.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/navigation/ObstacleSpace.h"
#include "game/flow/campaign/GameData.h"
#include "game/tactics/TacticCode.h"
#include "game/weapons/WeaponNode.h"
#include "platform/console/console.h"
#include "platform/console/tests/TestInput.h"

#include <algorithm>

namespace
{
constexpr float EYE_HEIGHT = 1.5f, ARRIVED = 0.4f; // metres

bool IsFairGame(const SkinnedCharacterNode &enemy)
{
	return !enemy.RunsTactic(TACTIC_SURRENDER) && enemy.GetIdentity().m_nHVT == -1;
}

// Nobody stands near the line of fire whom a stray round must not hit.
bool IsSafeToShoot(KRVECTOR3 eye, KRVECTOR3 target)
{
	constexpr float MARGIN = 0.8f * UNITS_PER_METRE;
	const KRVECTOR3 way = Normalized(Flat(target - eye));
	const auto isInTheWay = [&](const SkinnedCharacterNode *other)
	{
		// The way is a unit vector, so the dot product tells how far ahead somebody stands, and
		// the length of the cross product how far off the line. At 5 m ahead and 0.6 m aside he is
		// in the way, at 0.9 m aside he is not. There is no far limit, so whoever stands beyond
		// the target counts too.
		const KRVECTOR3 offset = Flat(other->GetPos() - eye);
		const bool spared = !other->GetTeam()->IsOn(SIDE_ENEMY) || !IsFairGame(*other);
		return spared && !other->IsPlayer() && other->GetScene() == ScriptedPlayer::Self().GetScene() &&
		       Dot(offset, way) > 0 && Length(Cross(offset, way)) < MARGIN;
	};
	return std::ranges::none_of(ScriptedPlayer::GetPeople(Side(SIDE_PLAYER | SIDE_ENEMY | SIDE_CIVILIAN)), isInTheWay);
}

// The next corner of a soldier's way there
KRVECTOR3 FindNextCorner(KRVECTOR3 from, const KRSceneContainer &scene, KRVECTOR3 goal)
{
	int32_t goalSpace = NO_SPACE;
	for (const auto &any : gEnvironment->GetLevel().GetScenes()) // the rooms come after the outdoors that they lie in
		if (const ObstacleSpace *space = gObstacleManager->GetSpace(any->GetObstacleSpaceID(goal));
		    space && space->PointInsideSpace(goal))
			goalSpace = space->GetID();

	AStarPathPoint next;
	// This carries the search from one call to the next. The loop passes over corners less than
	// 0.4 m away, which are as good as reached, but stops at the goal however near it is.
	int32_t path = NO_PATH_INDEX;
	while (gObstacleManager->GetPathAroundObstacles(next, from, goal, scene.GetObstacleSpaceID(from), goalSpace, 0,
	                                                &path) &&
	       path != NO_PATH_INDEX && next.position != goal &&
	       Length(Flat(next.position - from)) < ARRIVED * UNITS_PER_METRE)
		;
	return next.position;
}
} // namespace

bool ScriptedPlayer::Enter(const std::string &map, uint32_t seed)
{
	Run("app.loadscene(" + map + ")");
	const bool entered = Until([&] { return app.GetAppMode() == eHALVECS_PLAY && app.GetLocalPlayer(); }, 1);
	// Seeding after the level has loaded makes the numbers independent of how many the loading
	// drew.
	KRSeedRand(seed);
	Pause(0.5f);
	return entered;
}

KRVECTOR3 ScriptedPlayer::Feet(const SkinnedCharacterNode &of)
{
	return of.GetFloatBoneWorldPos() / UNITS_PER_METRE;
}

std::vector<SkinnedCharacterNode *> ScriptedPlayer::GetPeople(Side side)
{
	std::vector<SkinnedCharacterNode *> people;
	for (int32_t index = 0; index < TEAMS; ++index)
		for (SkinnedCharacterNode *member : gHalvecsApp->GetTeamByID(index)->GetMembers())
			if (member->GetTeam()->IsOn(side) && member->IsConscious() && member->IsVisible())
				people.push_back(member);
	return people;
}

// The condition is asked before each frame and once more at the end, so one that held is asked
// twice. That matters for conditions that push the mouse, as in LookAt and WalkTo. A time of 0
// only asks.
bool ScriptedPlayer::Until(const Condition &condition, float seconds)
{
	for (int frames = ToSInt32(seconds * 60); frames > 0 && !condition(); --frames)
		app.MainLoop();
	return condition();
}

void ScriptedPlayer::Pause(float seconds)
{
	Until([] { return false; }, seconds);
}

// ---- His hands

void ScriptedPlayer::Tap(SDL_Scancode key, float thenSeconds)
{
	PushKey(key, true);
	PushKey(key, false);
	Pause(thenSeconds);
}

bool ScriptedPlayer::HoldKey(SDL_Scancode key, const Condition &until, float seconds)
{
	PushKey(key, true);
	const bool done = Until(until, seconds);
	PushKey(key, false);
	Pause(0.2f);
	return done;
}

void ScriptedPlayer::ClickMouse(uint8_t button, float heldSeconds, float thenSeconds)
{
	PushClick(button, true);
	Pause(heldSeconds);
	PushClick(button, false);
	Pause(thenSeconds);
}

bool ScriptedPlayer::TurnTowards(KRVECTOR3 place, float tolerance)
{
	constexpr float COUNTS_PER_DEGREE = 8;
	const KRVECTOR3 wanted = Normalized(place * UNITS_PER_METRE - gCamera->GetPos()), view = gCamera->GetViewVector();
	// Wrapping takes the short way round: from a yaw of 170 degrees to one of -170 the difference
	// of 340 becomes -20, which is 160 counts to the left.
	const float right = Wrap180(GetYaw(view) - GetYaw(wanted)), down = Degrees(std::asin(view.z) - std::asin(wanted.z));
	PushMouse(0, 0, ToSInt32(right * COUNTS_PER_DEGREE), ToSInt32(down * COUNTS_PER_DEGREE));
	// This is the error from before the push, since no frame has run yet. True means that he was
	// on target already when asked.
	return std::abs(right) < tolerance && std::abs(down) < tolerance;
}

bool ScriptedPlayer::LookAt(KRVECTOR3 place)
{
	const bool there = Until([&] { return TurnTowards(place); }, 2);
	Pause(0.1f);
	return there;
}

bool ScriptedPlayer::Use(KRVECTOR3 place)
{
	const bool seen = LookAt(place);
	Tap(SDL_SCANCODE_F, 1);
	return seen;
}

bool ScriptedPlayer::WalkTo(float x, float y)
{
	const KRVECTOR3 goal = {x, y, Feet().z + EYE_HEIGHT};
	const auto arrived = [&]
	{
		TurnTowards(goal);
		return Length(Flat(goal - Feet())) < 0.3f;
	};
	return LookAt(goal) && HoldKey(SDL_SCANCODE_W, arrived, 10);
}

// ---- In a fight

// At the nearest enemy's chest, or at his head if no more shows
std::optional<KRVECTOR3> ScriptedPlayer::FindClearShot()
{
	const KRVECTOR3 eye = gCamera->GetPos();
	std::vector<SkinnedCharacterNode *> enemies = GetPeople(SIDE_ENEMY);
	std::ranges::stable_sort(enemies, {}, [&](const Node *enemy) { return Distance(enemy->GetPos(), eye); });
	// The sweep starts at his own eye, so without this his own body could be what it hits.
	const IgnoreInSweeps himself(&Self());
	for (const SkinnedCharacterNode *enemy : enemies)
		for (const KRVECTOR3 part : {Lerp(enemy->GetPos(), enemy->GetHeadPos(), 0.5f), enemy->GetHeadPos()})
			if (IsFairGame(*enemy) &&
			    gEnvironment->SphereIntersectsAnything(Self().GetScene(), eye, part - eye, 0, SWEEP_SHOT) &&
			    gCollisionData.node == enemy && IsSafeToShoot(eye, part))
				return part / UNITS_PER_METRE;
	return {};
}

bool ScriptedPlayer::Fight()
{
	const std::optional<KRVECTOR3> target = FindClearShot();
	const WeaponNode *gun = Self().GetEquippedWeapon();
	// With a target he reloads only when empty, otherwise below 8 rounds: with 5 left he shoots
	// on, but reloads once nobody shows.
	if (gun && gun->GetRoundsInClip() < (target ? 1 : 8))
		Tap(SDL_SCANCODE_R, 0);
	if (!target)
		return false;
	// StepTowards leaves W down when it returns, so he would walk on while he aims.
	PushKey(SDL_SCANCODE_W, false);
	if (TurnTowards(*target, 1))
		ClickMouse(SDL_BUTTON_LEFT, 0.05f, 0.5f); // no faster than a person takes aim again
	return true;
}

void ScriptedPlayer::StepTowards(KRVECTOR3 goal)
{
	KRVECTOR3 corner = FindNextCorner(Self().GetPos(), *Self().GetScene(), goal * UNITS_PER_METRE) / UNITS_PER_METRE;
	corner.z = gCamera->GetPos().z / UNITS_PER_METRE;
	// Beyond 20 degrees he turns on the spot, as walking would take him off the way.
	PushKey(SDL_SCANCODE_W, TurnTowards(corner, 20));
}

bool ScriptedPlayer::Advance(KRVECTOR3 goal, const Condition &orUntil)
{
	constexpr float PATIENCE = 45; // seconds
	// This checks and walks in one, as HoldOut asks it before each Fight. Without the test for a
	// clear shot, both would push the mouse in the same frame, towards different places.
	const auto arrived = [&]
	{
		const bool there = Length(Flat(goal - Feet())) < ARRIVED || (orUntil && orUntil());
		if (!there && !FindClearShot())
			StepTowards(goal);
		return there;
	};
	const bool there = HoldOut(arrived, PATIENCE);
	PushKey(SDL_SCANCODE_W, false);
	return there;
}

bool ScriptedPlayer::HoldOut(const Condition &until, float seconds)
{
	// The time is read from the clock, not counted in frames as in Until, because a shot in Fight
	// runs frames of its own.
	const int64_t end = ConsoleClock::Now() + ToSInt32(seconds * 1000);
	for (; ConsoleClock::Now() < end && !gGameData->HasMapFailed(); app.MainLoop())
	{
		if (until())
			return true;
		Fight();
	}
	return false;
}

void ScriptedPlayer::ShoutToGiveUp()
{
	PushKey(SDL_SCANCODE_SPACE, true);
	Pause(0.3f);
	PushMouse(0, 0, 50, 0); // the right arm of the menu
	Pause(0.2f);
	PushKey(SDL_SCANCODE_SPACE, false);
	Pause(0.2f);
}
