/*
 * Lets the scripted player fight his way through a map. HoldOut is the loop beneath it: in each
 * round it asks the caller's condition, lets Fight deal with at most one target from
 * FindClearShot, and makes a frame. Advance does its walking inside such a condition, so walking
 * and shooting take turns, and Comb, Secure and CallCorpsmanForCasualty are built on Advance. The
 * engine's queries work in world units, the places handed to the player's steps are in metres.
 */
#include "tests/playthrough/ScriptedPlayer.h"

#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/script/TimeManager.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/TacticCode.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/navigation/ObstacleSpace.h"
#include "game/ai/places/DoorwayNode.h"
#include "game/flow/HalvecsViewPort.h"
#include "game/flow/campaign/GameData.h"
#include "game/vehicles/GroundVehicleNode.h"
#include "game/weapons/WeaponManager.h"
#include "game/weapons/WeaponNode.h"
#include "platform/console/console.h"

#include <algorithm>

namespace
{
constexpr float ARRIVED = 0.4f, ARMS_LENGTH = 1.4f, FAR_OFF = 22; // metres
constexpr int32_t BADLY_HURT = 50;

bool IsFairGame(const SkinnedCharacterNode &enemy)
{
	// Whoever surrenders, or has an m_nHVT other than -1, is not shot at, blocks the line of fire,
	// and does not keep AreAllBeaten from being true.
	return !enemy.RunsTactic(TACTIC_SURRENDER) && enemy.GetIdentity().m_nHVT == -1;
}

// Nobody stands near the line of fire whom a stray round must not hit.
bool IsSafeToShoot(KRVECTOR3 eye, KRVECTOR3 target)
{
	constexpr float MARGIN = 0.8f * UNITS_PER_METRE;
	const KRVECTOR3 way = Normalized(Flat(target - eye));
	const auto isInTheWay = [&](const SkinnedCharacterNode *other)
	{
		const KRVECTOR3 offset = Flat(other->GetPos() - eye);
		const bool spared = !other->GetTeam()->IsOn(SIDE_ENEMY) || !IsFairGame(*other);
		// way has length 1, so the cross product is the distance from the line: a mate 10 m ahead
		// and 0.5 m aside stops the shot, one 1 m aside does not. Height is ignored, and so is how
		// far off he is, even beyond the target.
		return spared && !other->IsPlayer() && other->GetScene() == ScriptedPlayer::Self().GetScene() &&
		       Dot(offset, way) > 0 && Length(Cross(offset, way)) < MARGIN;
	};
	return std::ranges::none_of(ScriptedPlayer::GetPeople(Side(SIDE_PLAYER | SIDE_ENEMY | SIDE_CIVILIAN)), isInTheWay);
}

// The next corner of a soldier's way there
KRVECTOR3 FindNextCorner(KRVECTOR3 from, const KRSceneContainer &scene, KRVECTOR3 goal)
{
	constexpr float HALF_A_STOREY = 1.5f * UNITS_PER_METRE;
	int32_t goalSpace = NO_SPACE;
	for (const auto &any : gEnvironment->GetLevel().GetScenes()) // the rooms come after the outdoors that they lie in
		if (const ObstacleSpace *space = gObstacleManager->GetSpace(any->GetObstacleSpaceID(goal));
		    space && space->PointInsideSpace(goal) && std::abs(space->GetFloorHeight() - goal.z) < HALF_A_STOREY)
			goalSpace = space->GetID();

	AStarPathPoint next;
	int32_t path = NO_PATH_INDEX;
	// Passes over corners nearer than 0.4 m, which he has as good as reached. path is kept between
	// the calls, and the loop counts on each call moving on along it.
	while (gObstacleManager->GetPathAroundObstacles(next, from, goal, scene.GetObstacleSpaceID(from), goalSpace, 0,
	                                                &path) &&
	       path != NO_PATH_INDEX && next.position != goal &&
	       Length(Flat(next.position - from)) < ARRIVED * UNITS_PER_METRE)
		;
	return next.position;
}

bool CanTurnTo(const SkinnedCharacterNode &self, KRVECTOR3 place)
{
	const VehicleMount *mount = self.GetSeat().GetMyMount();
	if (!mount || mount->nType != MOUNT_MG_NEST)
		return true;
	const KRMATRIX &nest = self.GetSeat().GetMyVehicle()->GetTransform();
	// Only a gun nest limits him. The angle is measured from the nest's own heading and wrapped:
	// headings of 170 and -170 are 20 degrees apart, within a limit of 45.
	return std::abs(Wrap180(GetYaw(place - nest.GetPos()) - GetYaw(nest.GetRow(0)))) < mount->yaw.fLimit;
}

// At the nearest enemy's chest, or at his head if no more shows
std::optional<KRVECTOR3> FindClearShot()
{
	// Needs a local player, so callers ask IsPlaying first. Enemies are tried from near to far,
	// each by chest and then head, so a near head goes before a farther chest. Nothing is returned
	// when no shot is clear.
	SkinnedCharacterNode &self = ScriptedPlayer::Self();
	const KRVECTOR3 eye = gCamera->GetPos();
	std::vector<SkinnedCharacterNode *> enemies = ScriptedPlayer::GetPeople(SIDE_ENEMY);
	std::ranges::stable_sort(enemies, {}, [&](const Node *enemy) { return Distance(enemy->GetPos(), eye); });
	for (const SkinnedCharacterNode *enemy : enemies)
		for (const KRVECTOR3 part : {Lerp(enemy->GetPos(), enemy->GetHeadPos(), 0.5f), enemy->GetHeadPos()})
		{
			if (!IsFairGame(*enemy) || !CanTurnTo(self, part))
				continue;
			const auto meet = [&](uint32_t mask)
			{
				const auto hit =
				    gEnvironment->SphereIntersectsAnything(self.GetScene(), {eye, part - eye, 0, mask, &self});
				return hit ? hit->node : nullptr;
			};
			// He goes round a gun, as he is told, and does not try for a head above its shield.
			if (meet(SWEEP_SHOT) == enemy && !GroundVehicleNode::From(meet(SWEEP_SHOT | SWEEP_LADDERS)) &&
			    IsSafeToShoot(eye, part))
				return part / UNITS_PER_METRE;
		}
	return {};
}

bool HasFiredWithin(const SkinnedCharacterNode &man, float seconds)
{
	return gTimeManager->GetGameTime() - man.GetLastShotTime() < KRAbsoluteTime::FromSeconds(seconds);
}

// While he is hardly hurt and his men are at hand, he fires slowly, and leaves them the wounded for long: they earn
// their ranks by it.
bool LeavesItToHisMen(KRVECTOR3 target)
{
	constexpr int32_t HARDLY_HURT = 75, NEARLY_DOWN = 42;
	constexpr float AT_HAND = 15; // metres
	const auto canHelp = [](const SkinnedCharacterNode *mate)
	{
		return mate->GetAI() && mate->IsConscious() && mate->GetAI()->HasOrder(ORDER_FIRE) &&
		       (HasFiredWithin(*mate, 2) || ScriptedPlayer::GetDistanceTo(ScriptedPlayer::Feet(*mate)) < AT_HAND);
	};
	const auto isTheirs = [=](const SkinnedCharacterNode *enemy)
	{ return enemy->GetWounds().GetHealth() < NEARLY_DOWN && Distance(ScriptedPlayer::Middle(*enemy), target) < 1; };
	// If a mate can help, the wait between his shots is 9 s when an enemy under 42 health is
	// within a metre of the target, else 2 s. With his last shot 5 s ago he leaves a man with 40
	// health to the squad, but fires at one with 80.
	const float seconds = std::ranges::any_of(ScriptedPlayer::GetPeople(SIDE_ENEMY), isTheirs) ? 9 : 2;
	const SkinnedCharacterNode &self = ScriptedPlayer::Self();
	return self.GetWounds().GetHealth() > HARDLY_HURT && !self.IsInVehicle() && HasFiredWithin(self, seconds) &&
	       std::ranges::any_of(self.GetTeam()->GetMembers(), canHelp);
}

SkinnedCharacterNode *FindCasualty()
{
	for (SkinnedCharacterNode *mate : gSides->GetLocalTeam().GetMembers())
		if (!mate->IsConscious() && mate->IsVisible())
			return mate;
	return nullptr;
}
} // namespace

bool ScriptedPlayer::AreAllBeaten()
{
	return std::ranges::none_of(GetPeople(SIDE_ENEMY), [](const auto *enemy) { return IsFairGame(*enemy); });
}

void ScriptedPlayer::KeepWeaponLoaded(bool enemyInSight)
{
	const WeaponNode *gun = Self().GetArms().GetEquippedWeapon();
	if (!gun || gun->IsGrenade() || Self().GetAnimState().IsTransitioning())
		return;
	if (Self().GetArms().GetAmmunition().Get(gun->GetAmmoType()) > 0)
	{
		// With 3 rounds left and more in reserve he reloads when no enemy shows, but with one in
		// sight only when the clip is empty.
		if (gun->GetRoundsInClip() < (enemyInSight ? 1 : 4))
			Tap(Control::Reload, 0);
	}
	else if (!gun->HasAmmo() && Self().GetArms().GetEquippedWeaponType() == SLOT_PRIMARY)
		Take(SLOT_SECONDARY);
}

bool ScriptedPlayer::UseScope(bool wanted)
{
	const WeaponNode *gun = Self().GetArms().GetEquippedWeapon();
	if (!gun || !std::string_view(WeaponManager::GetTypeName(uint32_t(gun->GetWeaponType()))).ends_with("scope"))
		return false;
	if (Self().GetOptics().IsZoomed() != wanted && !Self().GetAnimState().IsTransitioning())
		Tap(Control::Zoom, 0.3f);
	return IsPlaying() && Self().GetOptics().IsZoomed();
}

bool ScriptedPlayer::Fight()
{
	if (!IsPlaying())
		return false;
	// m_bDucked keeps the last answer, so the key is tapped only when his health crosses 50, and
	// not if he already has the stance: falling from 60 to 45 he crouches, and back at 50 he
	// stands up.
	if (const bool hurt = m_Manner.ducks && Self().GetWounds().GetHealth() < BADLY_HURT;
	    std::exchange(m_bDucked, hurt) != hurt && Self().GetAnimState().IsCrouched() != hurt)
		Tap(Control::Crouch, 0);
	// The taps above and below let frames pass in which the map may be lost, so IsPlaying is asked
	// again before the player is used.
	const std::optional<KRVECTOR3> target = IsPlaying() ? FindClearShot() : std::nullopt;
	if (IsPlaying())
		KeepWeaponLoaded(target.has_value());
	const bool throughScope = IsPlaying() && UseScope(target && GetDistanceTo(*target) > FAR_OFF);
	if (!target)
		return false;
	Hold(Control::Forward, false);
	// The turn comes first in the test, so he keeps his aim on the target even while he leaves the
	// shot to his men.
	if (TurnTowards(*target, throughScope ? 0.2f : 1) && !LeavesItToHisMen(*target))
		Tap(Control::Fire, m_Manner.secondsPerShot);
	return true;
}

void ScriptedPlayer::StepTowards(KRVECTOR3 goal)
{
	KRVECTOR3 corner = FindNextCorner(Self().GetPos(), *Self().GetScene(), goal * UNITS_PER_METRE) / UNITS_PER_METRE;
	corner.z = gCamera->GetPos().z / UNITS_PER_METRE;
	Hold(Control::Forward, TurnTowards(corner, 20));
	GetFreeIfStuck();
}

// The soldiers' ways lead through shut doors, and know nothing of what has been parked on them. He opens the one, and
// tries the sides of the other in turn, further each time.
void ScriptedPlayer::GetFreeIfStuck()
{
	constexpr KRVECTOR3 MID_DOOR = {0, -24, 48}; // from the foot of its post
	constexpr int PATIENCE = 90;                 // frames
	constexpr float HEADWAY = 0.5f;              // metres
	// Counts steps, not time spent fighting: after 90 of them, 1.5 s, he must be more than 0.5 m
	// from where the last count ended.
	if (++m_nFramesPushing < PATIENCE)
		return;
	m_nFramesPushing = 0;
	const float headway = GetDistanceTo(std::exchange(m_vPushingSince, Feet()));
	if (headway > HEADWAY)
		return;
	Hold(Control::Forward, false);
	for (Node *node : GetNodes())
		if (auto *door = dynamic_cast<DoorwayNode *>(node); door && door->IsShut() && GetDistanceTo(Middle(*door)) < 2)
		{
			const KRVECTOR3 handle = TransformPoint(MID_DOOR, door->GetTransform()) / UNITS_PER_METRE;
			HoldFor(Control::Backward, 0.35f); // it may open towards him
			if (PointAt(handle) && Use(handle))
				HoldFor(Control::Forward, 0.8f);
			return;
		}
	// Right for 0.5 s, left for 1, right for 1.5, and so on up to 3 s to the left; the seventh try
	// begins at 0.5 s again.
	HoldFor(m_nSidesteps % 2 ? Control::Left : Control::Right, 0.5f * float(1 + m_nSidesteps % 6));
	++m_nSidesteps;
}

bool ScriptedPlayer::Advance(KRVECTOR3 goal, const Condition &orUntil)
{
	constexpr float PATIENCE = 120; // seconds; a fight on the way takes most of them
	m_nFramesPushing = m_nSidesteps = 0;
	const auto arrived = [&]
	{
		const bool there = (orUntil && orUntil()) || (IsPlaying() && GetDistanceTo(goal) < ARRIVED);
		// Walking is part of the condition, which HoldOut asks once a round. He takes no step
		// while a shot is clear, and leaves that round to Fight.
		if (!there && IsPlaying() && !FindClearShot())
			StepTowards(goal);
		return there;
	};
	const bool there = HoldOut(arrived, PATIENCE);
	Hold(Control::Forward, false);
	return there;
}

bool ScriptedPlayer::HoldOut(const Condition &until, float seconds)
{
	// Measured by the clock and not in frames as in Until, because Fight lets frames pass of its
	// own. The condition is asked only while he plays, so a map that is lost or left gives false.
	const int64_t end = ConsoleClock::Now() + ToSInt32(seconds * 1000);
	for (; ConsoleClock::Now() < end && IsPlaying(); Step())
	{
		if (until())
			return true;
		Fight();
	}
	return false;
}

bool ScriptedPlayer::Comb(std::initializer_list<KRVECTOR3> places, const Condition &until)
{
	// If the condition ended the walk, HoldOut sees it at once; if he has merely arrived, he waits
	// there for up to 5 s.
	const auto search = [&](KRVECTOR3 place) { return Advance(place, until) && HoldOut(until, 5); };
	for (int round = 0; round < 3; ++round)
	{
		if (std::ranges::any_of(places, search))
			return true;
		std::vector<SkinnedCharacterNode *> left = GetPeople(SIDE_ENEMY);
		std::erase_if(left, [](const auto *enemy) { return !IsFairGame(*enemy); });
		const auto distance = [](const auto *enemy) { return GetDistanceTo(Feet(*enemy)); };
		const auto nearest = std::ranges::min_element(left, {}, distance); // the radar shows him
		if (nearest != left.end() && search(Feet(**nearest)))
			return true;
	}
	return false;
}

bool ScriptedPlayer::Rest()
{
	return HoldOut([] { return Self().GetWounds().GetHealth() == FULL_HEALTH; }, 30);
}

bool ScriptedPlayer::MakeGiveUp(const char *name)
{
	const Handle<SkinnedCharacterNode> enemy = Find(name);
	const auto givesUp = [&] { return enemy && enemy.Get()->GetAnimState().IsSurrendering(); };
	for (int shouts = 0; shouts < 5 && enemy && !givesUp() && IsPlaying(); ++shouts)
	{
		LookAt(Middle(*enemy.Get()));
		Order(RadialMenu::RIGHT);
		// He goes on fighting as he waits, so this enemy, too, may be shot at until he surrenders.
		HoldOut(givesUp, 3);
	}
	return givesUp();
}

bool ScriptedPlayer::Secure(const char *name)
{
	const Handle<SkinnedCharacterNode> prisoner = Find(name);
	const auto isAtHand = [&] // and not behind a wall's corner, or behind another who kneels
	{
		// True for a prisoner who no longer exists, to end the walk; the test after Advance then
		// makes Secure fail.
		if (!prisoner || GetDistanceTo(Feet(*prisoner.Get())) > ARMS_LENGTH)
			return !prisoner;
		const KRVECTOR3 eye = gCamera->GetPos(), way = prisoner.Get()->GetHeadPos() - eye;
		const auto hit = gEnvironment->SphereIntersectsAnything(Self().GetScene(), {eye, way, 0, SWEEP_SHOT, &Self()});
		return hit && hit->node == prisoner.Get();
	};
	const auto isBound = [&] { return prisoner && prisoner.Get()->GetAnimState().IsRestrained(); };
	return prisoner && Advance(Feet(*prisoner.Get()), isAtHand) && prisoner &&
	       Use(prisoner.Get()->GetHeadPos() / UNITS_PER_METRE) && Until(isBound, 5);
}

bool ScriptedPlayer::PointOutEnemy(float seconds)
{
	const auto isUnderReticle = [&]
	{
		const std::optional<KRVECTOR3> enemy = IsPlaying() ? FindClearShot() : std::nullopt;
		return enemy && TurnTowards(*enemy, 1) && app.GetViewPort()->GetReticleContext() == CONTEXT_ENEMY;
	};
	// Until and not HoldOut, which would let him shoot the enemy instead of pointing him out.
	if (!Until(isUnderReticle, seconds))
		return false;
	Order(Control::Fire);
	return true;
}

bool ScriptedPlayer::CallCorpsmanForCasualty()
{
	for (int calls = 0; calls < 3 && IsPlaying() && FindCasualty(); ++calls)
	{
		const Handle<SkinnedCharacterNode> casualty = FindCasualty();
		const auto isNear = [&] { return !casualty || GetDistanceTo(Feet(*casualty.Get())) < 2.5f; };
		if (Advance(Feet(*casualty.Get()), isNear) && casualty && LookAt(Middle(*casualty.Get())))
			Order(RadialMenu::UP);
		if (casualty && IsPlaying()) // the corpsman does not leave while he is watched
		{
			// Five metres straight away from the casualty: from 2.5 m off he ends 7.5 m away.
			const KRVECTOR3 away = Feet() + Normalized(Flat(Feet() - Feet(*casualty.Get()))) * 5;
			WalkTo(away.x, away.y);
		}
		HoldOut([] { return !FindCasualty(); }, 40);
	}
	return !FindCasualty();
}
