#include "game/characters/SkinnedCharacterNode.h"

#include "engine/foundation/KRMath.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/scene/cameras/CameraManager.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/scene/level/PortalNode.h"
#include "game/ai/HalvecsAI.h"

#include <algorithm>

// He has no speed of his own: the root motion of his legs' animation is the move, which is corrected here and handed
// to the physics for the walls. His origin is his hip, and rides up and down on the float bone, which keeps to the
// floor.

namespace
{
constexpr float CRAWL_SPEED = 10;       // units a second
constexpr float SCRAPING_SHARE = 0.8f;  // of his speed, while he is drawn beside his place
constexpr float PATH_POINT_REACH = 100; // farther from it, no step can pass it
constexpr float SETTLING_SECONDS = 1;   // for which he is still put on the floor after he has come to rest

constexpr float HIGHEST_STEP = 30; // the search for the floor begins so far above his feet
constexpr float FLOOR_SEARCH_DEPTH = 4000;
constexpr float PROBE_RADIUS = 1;
constexpr float HIGHEST_DROP = 50;      // that he steps down without a fall
constexpr float HARMLESS_LANDING = 300; // units a second
constexpr float LANDING_SPEED_PER_POINT = 5;
constexpr float LOST_DAMAGE = 120; // for leaving the world

constexpr float LYING_REACH = 1.4f; // from the hip, in distances of the head
constexpr float LYING_HEIGHT = 10;

struct Floor
{
	KRSceneContainer *scene;
	float height;
	int32_t material;
};

std::optional<Floor> ProbeFloor(KRSceneContainer &scene, KRVECTOR3 feet)
{
	const auto ground = scene.SphereIntersectsTerrain(
	    {feet + WORLD_UP * HIGHEST_STEP, WORLD_UP * -FLOOR_SEARCH_DEPTH, PROBE_RADIUS, SWEEP_COLLIDEABLE});
	return ground ? std::optional(Floor{&scene, ground->point.z, ground->material}) : std::nullopt;
}

// The scenes behind the portals are asked when his own has no floor there. In a fall they are always asked: whoever
// leaps a hatch belongs to the cellar on the way, and must still come down on its far edge.
std::optional<Floor> FindFloor(KRSceneContainer &scene, KRVECTOR3 feet, bool falling)
{
	std::optional<Floor> highest = ProbeFloor(scene, feet);
	if (highest && !falling)
		return highest;
	for (const PortalNode *portal : scene.GetPortals())
		if (KRSceneContainer *behind = portal->GetSceneBehind())
			if (const auto floor = ProbeFloor(*behind, feet); floor && (!highest || floor->height > highest->height))
				highest = floor;
	return highest;
}

KRVECTOR3 GetCrawlDirection(uint32_t posture) // in his own frame
{
	const auto held = [posture](PostureFlag way) { return posture & way ? 1.0f : 0.0f; };
	return Normalized({held(POSTURE_LEFT) - held(POSTURE_RIGHT), held(POSTURE_BACKWARD) - held(POSTURE_FORWARD), 0});
}
} // namespace

// ---- The move

void SkinnedCharacterNode::MeasureVelocity()
{
	const KRVECTOR3 way = GetPos() - std::exchange(m_Footing.m_vLastPosition, GetPos());
	const bool hasWalked = GetRefreshCount() > 1 && GetFrameSeconds() > 0; // and was not just put there
	m_Footing.m_vVelocity = hasWalked ? way / GetFrameSeconds() : KRVECTOR3{};
}

void SkinnedCharacterNode::TryToMove()
{
	if (m_AnimState.IsProne())
		m_vMove = TransformDirection(GetCrawlDirection(m_AnimState.GetPosture()), m_World) *
		          (CRAWL_SPEED * GetFrameSeconds());
	else if (m_WaitIdle.IsPlayingWaitIdle()) // or in time it would carry a sentry off his post
		m_vMove -= m_vRootMotion;
	const float drop = m_nFloatBone < 0 ? m_Footing.m_fFloatBoneDrop : GetPos().z - GetFloatBoneWorldPos().z;
	m_vMove.z += drop - std::exchange(m_Footing.m_fFloatBoneDrop, drop);
	KeepToPath();

	if (!GetCarrier() && !m_LimpBody.IsMoving() && m_pMesh->IsAnimating())
	{
		GiveWayToPush();
		if (NeedsFloor())
			DetermineFloatNodePos();
		ApplyMove();
	}
	m_vMove = {};
	m_Contacts.m_bPushPending = false;
}

// A brain's man neither slides on while he stops nor steps past the point that he is bound for.
void SkinnedCharacterNode::KeepToPath()
{
	const HalvecsAI *brain = GetAI();
	if (!brain)
		return;
	if (m_AnimState.HasAction(ACTION_STOPPING))
	{
		if (!m_AnimState.IsProne()) // a crawl has dropped the root motion already
			m_vMove -= m_vRootMotion;
	}
	else if (brain->IsMovingToDestination())
	{
		const KRVECTOR3 way = Flat(brain->GetPathPointPos() - GetPos());
		if (Length(way) < PATH_POINT_REACH && Length(way) <= Length(Flat(m_vMove)))
			m_vMove = way + WORLD_UP * m_vMove.z;
	}
}

void SkinnedCharacterNode::GiveWayToPush()
{
	if (m_Contacts.m_bPushPending)
		m_vMove +=
		    m_Contacts.m_vPushVec - m_Contacts.m_vPushNorm * std::min(Dot(m_Contacts.m_vPushNorm, m_vMove), 0.0f);
}

void SkinnedCharacterNode::ApplyMove()
{
	m_Contacts.m_bMoveBlocked = false;
	if (m_vProneRenderOffset != KRVECTOR3{})
		m_vMove -= Flat(m_vMove) * (1 - SCRAPING_SHARE);

	if (m_pLadder)
		Move(WORLD_UP * m_vMove.z);
	else if (!HasPhysics())
		Move(m_vMove);
	else
	{
		gPhysicsManager->MoveCharacter(GetPhysicsSlot(), m_vMove);
		if (m_AnimState.IsProne() || IsGoingProne())
			PreventProneThroughWalls();
	}
}

// His sphere is shorter than a lying man, who is therefore drawn and hit a little away from the wall.
void SkinnedCharacterNode::PreventProneThroughWalls()
{
	if (!GetScene())
		return;
	const KRVECTOR3 start = GetPos() + m_vProneRenderOffset + WORLD_UP * LYING_HEIGHT;
	const KRVECTOR3 toHead = Flat(GetBoneWorldPos(BONE_HEAD) - GetPos()) * LYING_REACH;
	for (const KRVECTOR3 reach : {toHead, -toHead})
		if (const auto wall = GetScene()->SphereIntersectsTerrain({start, reach, PROBE_RADIUS, SWEEP_COLLIDEABLE}))
		{
			m_vProneRenderOffset -= reach * (1 - wall->fraction);
			return;
		}
}

void SkinnedCharacterNode::Drop(const KRMATRIX &place)
{
	Place(place);
	m_Contacts.m_bPushPending = false;
	m_Footing.m_bInAir = true;
}

// ---- The floor

// Most of a level's people stand about, and those need not look for their floor in every frame.
bool SkinnedCharacterNode::NeedsFloor()
{
	float &secondsLeft = m_Footing.m_fFloorTrackTime;
	if (secondsLeft == Footing::ALWAYS)
		return true;

	const AnimStateCharacter &state = m_AnimState;
	if (!IsConscious() || state.IsMoving() || state.IsGoingProne() || state.IsRisingFromProne() || state.IsLeaned() ||
	    state.HasAction(ACTION_CROUCHING_DOWN | ACTION_STANDING_UP | ACTION_LEANING_IN) || state.IsSurrendering() ||
	    state.IsCowering())
		secondsLeft = SETTLING_SECONDS;
	const bool settling = secondsLeft > 0;
	secondsLeft = std::max(secondsLeft - GetFrameSeconds(), 0.0f);
	return settling || m_Contacts.m_bPushPending || m_Footing.m_bInAir;
}

void SkinnedCharacterNode::DetermineFloatNodePos()
{
	if (IsFloating() || GetFrameSeconds() <= 0 || m_nFloatBone < 0 || !GetScene())
		return;

	// The move holds what makes up for the hip's rise and fall. Counting that twice would make him shiver.
	const KRVECTOR3 feet = GetFloatBoneWorldPos() + WORLD_UP * m_vMove.z;
	const std::optional<Floor> floor =
	    HasPhysics() ? FindFloor(*GetScene(), feet, m_Footing.m_bInAir) : ProbeFloor(*GetScene(), feet);
	if (!floor)
		return HasPhysics() ? ReturnToLastFloor() : FollowFloor(feet.z - KRSceneContainer::NO_TERRAIN);

	// Above a hatch he still belongs to the room that he falls from, and feels its walls, until his hip is through.
	if (floor->scene != GetScene() && feet.z - floor->height < HIGHEST_DROP)
	{
		SetScene(floor->scene);
		gCameraManager->UpdateCameraScene(*this);
	}
	m_Footing.m_nFloorMaterial = floor->material;
	m_Footing.m_vRestorePos = Flat(feet) + WORLD_UP * floor->height;
	FollowFloor(feet.z - floor->height);
}

void SkinnedCharacterNode::ReturnToLastFloor()
{
	if (m_Footing.m_vRestorePos)
		SetPos(GetPos() + *m_Footing.m_vRestorePos - GetFloatBoneWorldPos(), false);
	m_vMove = m_vVelocity = {};
	if (!IsInPlayerTeam())
		TakeDamage(LOST_DAMAGE, DAMAGE_FATE, GetPos(), nullptr, Attachment::NO_BONE, false);
}

// He is lifted onto a floor above his feet at once, and sinks to one below them by gravity.
void SkinnedCharacterNode::FollowFloor(float drop)
{
	m_vVelocity += m_vAcceleration * GetFrameSeconds();
	if (drop > HIGHEST_DROP && !m_Footing.m_bInAir)
	{
		m_Footing.m_bInAir = true;
		AddVelocity(Flat(m_vRootMotion) / GetFrameSeconds());
		DoInputAnimStateDesired(REQUEST_START_FALL);
	}
	else if (drop > HIGHEST_DROP && m_vVelocity.z <= 0)
		DoInputAnimStateDesired(REQUEST_FALL);

	const KRVECTOR3 step = m_vVelocity * GetFrameSeconds();
	const bool arrives = drop + step.z <= 0;
	if (m_Footing.m_bInAir && !arrives) // he keeps the speed that he had, and his running legs add nothing to it
		m_vMove = WORLD_UP * m_vMove.z;
	m_vMove += arrives ? Flat(step) - WORLD_UP * drop : step;
	if (arrives)
		Land();
}

void SkinnedCharacterNode::Land()
{
	const float speed = -std::exchange(m_vVelocity, {}).z;
	if (!std::exchange(m_Footing.m_bInAir, false))
		return;
	gCameraManager->UpdateCameraScene(*this); // in case his eye has missed the hatch
	DoInputAnimStateDesired(REQUEST_LAND);
	if (speed > HARMLESS_LANDING)
		TakeDamage((speed - HARMLESS_LANDING) / LANDING_SPEED_PER_POINT, DAMAGE_FALL, GetPos(), nullptr,
		           Attachment::NO_BONE, false);
}

// ---- Scenes, pace and stance

void SkinnedCharacterNode::CheckPortalCrossing()
{
	if (GetRefreshCount() == 0 || !GetScene())
		return;

	PortalNode *nearest = nullptr;
	const auto distanceTo = [this](const PortalNode &portal) { return DistanceSquared(portal.CalcCenter(), GetPos()); };
	for (PortalNode *portal : GetScene()->GetPortals())
	{
		if (!portal->GetOppositeFace())
			continue;
		if (portal->TestCrossing(GetOldMatrix(), m_World))
		{
			nearest = portal->GetOppositeFace();
			SetScene(nearest->GetScene());
			break;
		}
		if (!nearest || distanceTo(*portal) < distanceTo(*nearest))
			nearest = portal;
	}
	m_pPortal = nearest;
}

Stance SkinnedCharacterNode::GetStance() const
{
	if (m_AnimState.IsSprinting())
		return STANCE_STANDING;
	if (m_AnimState.IsCrouched() || m_AnimState.HasAction(ACTION_CROUCHING_DOWN))
		return STANCE_CROUCHED;
	return m_AnimState.IsProne() || IsGoingProne() ? STANCE_PRONE : STANCE_STANDING;
}
