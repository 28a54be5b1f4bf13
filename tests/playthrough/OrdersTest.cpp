#include "tests/playthrough/ScriptedPlayer.h"

#include "engine/foundation/KRScan.h"
#include "engine/foundation/Random.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/scene/nodes/TriggerNode.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/navigation/ObstacleSpace.h"
#include "game/ai/places/DoorwayNode.h"
#include "game/ai/squads/LookedAt.h"
#include "game/flow/campaign/CheckpointNode.h"
#include "game/tactics/Tactic.h"
#include "game/weapons/projectiles/GrenadeAmmoNode.h"
#include "tests/BattleScene.h"
#include "tests/playthrough/Onlooker.h"

#include <algorithm>

namespace
{
constexpr float CLOSED_UP = 10, AT_GOAL = 6, NEAR_ENOUGH = 5; // metres; the last is for a grenade

struct Place
{
	KRVECTOR3 point;
	KRSceneContainer *scene = nullptr;
};

// The last point is the first that he walks to. Empty when there is no way.
std::vector<AStarPathPoint> FindWay(const SkinnedCharacterNode &man, const Place &place)
{
	const int32_t from = man.GetScene()->GetObstacleSpaceID(man.GetPos());
	const int32_t to = place.scene->GetObstacleSpaceID(place.point);
	std::vector<AStarPathPoint> way(1);
	KRVECTOR3 end = place.point;
	int32_t index = NO_PATH_INDEX;
	if (!gObstacleManager->GetPathAroundObstacles(way[0], man.GetPos(), end, from, to, 0, &index) ||
	    Length(Flat(end - place.point)) > 1)
		return {};
	if (index != NO_PATH_INDEX)
	{
		way.resize(ObstacleManager::MAX_PATH_POINTS);
		way.resize(gObstacleManager->CopyLastPath(way));
	}
	return way;
}

// The squad alone on a map where nothing happens by itself. The player walks about, and sends his men to places that he
// points at.
class Drill : public ScriptedPlayer
{
public:
	bool Begin(const char *map, uint32_t seed)
	{
		if (!Enter(map, seed))
			return false;
		for (Node *node : GetNodes())
		{
			const SkinnedCharacterNode *person = SkinnedCharacterNode::From(node);
			if ((person && !person->IsInPlayerTeam()) || dynamic_cast<CheckpointNode *>(node) ||
			    dynamic_cast<TriggerNode *>(node))
				node->MarkForDeletion();
			else if (auto *door = dynamic_cast<DoorwayNode *>(node))
			{
				door->SetLocked(false);
				door->OpenOrCloseDoor(true);
			}
		}
		m_AfterFrame.push_back([this] { WatchGrenade(); });
		return true;
	}

	// Somewhere else, with his men round him, and looking at a place to which they can walk
	bool PointSomewhere(float nearest, float farthest)
	{
		for (int tries = 0; tries < 20 && IsPlaying(); ++tries)
		{
			Gather();
			const auto isNear = [](const auto *mate) { return GetDistanceTo(Feet(*mate)) < CLOSED_UP; };
			if (!Advance(DrawStand() / UNITS_PER_METRE))
				continue;
			Until([&] { return AllMates(isNear); }, 10);
			for (int looks = 0; looks < 50; ++looks)
				if (FindTarget(nearest, farthest) && LookAt(m_Target.point / UNITS_PER_METRE) && IsSeen())
					return true;
		}
		return false;
	}

	bool GoesThere()
	{
		Tap(Control::GoThere);
		const auto isThere = [&](const auto *mate)
		{ return mate->RunsTactic(TACTIC_HOLD) && GetDistanceToTarget(mate->GetPos()) < AT_GOAL; };
		return Until([&] { return AllMates(isThere); }, 60);
	}

	// Or falls in again, if there is nothing to come round
	bool Flanks()
	{
		Order(Control::Sprint);
		const auto seesIt = [](const auto *mate)
		{
			constexpr KRVECTOR3 KNEE_HIGH{0, 0, 20};
			const KRVECTOR3 eye = mate->GetFirstPersonCameraPos(), place = mate->GetAI()->GetOrderPos(); // free ground
			return Length(Flat(place - eye)) < UNITS_PER_METRE ||
			       !gEnvironment->SphereIntersectsTerrain(mate->GetScene(),
			                                              {eye, place + KNEE_HIGH - eye, 0, SWEEP_SHOT});
		};
		const auto isDone = [&](const auto *mate)
		{
			return mate->GetAI()->HasOrder(ORDER_FOLLOW) ||
			       (mate->RunsTactic(TACTIC_FLANK) && !mate->GetAI()->IsMovingToDestination() && seesIt(mate));
		};
		Pause(1);
		return AnyMeansAnother(TACTIC_FLANK) || Until([&] { return AllMates(isDone); }, 60);
	}

	bool Throws(bool smoke)
	{
		for (SkinnedCharacterNode *mate : GetMates())
			if (!(smoke ? mate->GetArms().HasSmokeGrenades() : mate->GetArms().HasFragGrenades()))
				BattleScene::GiveGrenades(*mate);
		m_Grenade.reset();
		Order(smoke ? Control::Melee : Control::RateOfFire);
		if (AnyMeansAnother(TACTIC_GRENADE))
			return true;
		if (!Until([&] { return m_Grenade.has_value(); }, 30))
			return false;
		Pause(4);
		return GetDistanceToTarget(*m_Grenade) < NEAR_ENOUGH &&
		       Until([&] { return AllMates([](auto *mate) { return mate->GetAI()->HasOrder(ORDER_FOLLOW); }); }, 10);
	}

	std::string Tell() const
	{
		const KRVECTOR3 there = m_Target.point / UNITS_PER_METRE;
		std::string tale = StrFormat("from %.1f %.1f to %.1f %.1f %.1f", Feet().x, Feet().y, there.x, there.y, there.z);
		if (m_Grenade)
			tale += StrFormat(", a grenade %.1f m beside it", GetDistanceToTarget(*m_Grenade));
		for (const SkinnedCharacterNode *mate : GetMates())
			tale += StrFormat("\n%d at %.1f %.1f in %s", mate->GetTeamMember(), Feet(*mate).x, Feet(*mate).y,
			                  mate->GetAI()->GetTactic()->GetString().c_str());
		return tale;
	}

private:
	static std::vector<SkinnedCharacterNode *> GetMates()
	{
		std::vector<SkinnedCharacterNode *> mates;
		for (SkinnedCharacterNode *man : gSides->GetLocalTeam().GetMembers())
			if (man->GetAI())
				mates.push_back(man);
		return mates;
	}
	template <class Test>
	static bool AllMates(Test test)
	{
		return std::ranges::all_of(GetMates(), test);
	}

	// One had stepped in between, and was pointed at.
	bool AnyMeansAnother(uint32_t tactic) const
	{
		return std::ranges::any_of(
		    GetMates(), [&](const auto *mate)
		    { return mate->RunsTactic(tactic) && GetDistanceToTarget(mate->GetAI()->GetOrderPos()) > 1; });
	}

	float GetDistanceToTarget(KRVECTOR3 from) const { return Length(Flat(from - m_Target.point)) / UNITS_PER_METRE; }

	// Near a corner of the soldiers' map, and without a climb
	static KRVECTOR3 DrawStand()
	{
		constexpr float AROUND = 200;
		for (int tries = 0; tries < 1000; ++tries)
		{
			const int32_t id = ToSInt32(RandomBetween(0, ObstacleManager::MAX_SPACES - 1));
			const ObstacleSpace *space = gObstacleManager->GetSpace(id);
			if (!space || space->GetNodes().empty())
				continue;
			const size_t corner = ToUInt32(RandomShare() * float(space->GetNodes().size() - 1));
			const KRVECTOR3 aside = YawDirection(RandomBetween(0, 360)) * RandomBetween(0, AROUND);
			Place place{Flat(space->GetNodes()[corner]->position + aside) + WORLD_UP * space->GetFloorHeight()};
			for (const auto &scene : gEnvironment->GetLevel().GetScenes())
				if (scene->GetObstacleSpaceID(place.point) == id)
					place.scene = scene.get();
			if (!place.scene)
				continue;
			const std::vector<AStarPathPoint> way = FindWay(Self(), place);
			if (!way.empty() && std::ranges::count(way, PathPointKind::Ladder, &AStarPathPoint::kind) == 0)
				return place.point;
		}
		return Self().GetPos();
	}

	bool FindTarget(float nearest, float farthest)
	{
		constexpr float FLAT_ENOUGH = 0.8f, A_STEP = 30;
		const KRVECTOR3 eye = gCamera->GetPos(), feet = Self().GetFloatBoneWorldPos();
		const float distance = RandomBetween(nearest, farthest) * UNITS_PER_METRE;
		const KRVECTOR3 way = feet + YawDirection(RandomBetween(0, 360)) * distance - eye;
		const auto hit =
		    gEnvironment->SphereIntersectsAnything(Self().GetScene(), {eye, way * 1.5f, 0, SWEEP_SHOT, &Self()});
		if (!hit || hit->node || hit->normal.z < FLAT_ENOUGH)
			return false;
		m_Target = {hit->point, hit->scene};
		const int32_t space = m_Target.scene->GetObstacleSpaceID(m_Target.point);
		return GetDistanceToTarget(feet) >= nearest &&
		       std::abs(gObstacleManager->GetSpaceHeight(space) - m_Target.point.z) < A_STEP &&
		       !FindWay(Self(), m_Target).empty();
	}

	bool IsSeen() // nobody has stepped in between
	{
		const auto seen = Self().GetFirstPerson().GetLookAtPoint();
		if (!seen || seen->pNode || GetDistanceToTarget(seen->vPoint) > 1)
			return false;
		m_Target = {seen->vPoint, seen->pScene};
		return true;
	}

	void WatchGrenade()
	{
		for (Node *node : GetNodes())
			if (const auto *grenade = dynamic_cast<GrenadeAmmoNode *>(node);
			    grenade && grenade->IsVisible() && grenade->HasPhysics())
				m_Grenade = grenade->GetPos();
	}

	Place m_Target;
	std::optional<KRVECTOR3> m_Grenade; // where the last one is, or was when it burst
};

struct Task
{
	const char *name;
	bool (*carryOut)(Drill &he);
	float nearest, farthest; // metres
};

const Task TASKS[] = {
    {"go there", [](Drill &he) { return he.GoesThere(); }, 3, 60},
    {"flank", [](Drill &he) { return he.Flanks(); }, 3, 60},
    {"grenade", [](Drill &he) { return he.Throws(false); }, 6, 52},
    {"smoke", [](Drill &he) { return he.Throws(true); }, 6, 52},
};
} // namespace

// ORDERS=40 in the environment gives each order that often on each map, and ORDERS_SEED=2 others.
TEST_F(GameTest, OrdersAreTriedByMenWhoMustArriveSlowly)
{
	for (const char *map : {"range", "village", "mill", "pass"})
	{
		const uint32_t seed = GetSetting("ORDERS_SEED", 1);
		Drill he;
		ASSERT_TRUE(he.Begin(map, seed));
		for (uint32_t number = 0; number < GetSetting("ORDERS", 1); ++number)
			for (const Task &task : TASKS)
			{
				ASSERT_TRUE(he.PointSomewhere(task.nearest, task.farthest))
				    << map << " " << number << " " << task.name << " " << he.Tell();
				EXPECT_TRUE(task.carryOut(he)) << map << " " << number << " " << task.name << " " << he.Tell();
			}
	}
}
