#include "game/tactics/squad/TacticFormationClosed.h"

#include "engine/foundation/KRMath.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"

#include <algorithm>

namespace
{
constexpr float ANOTHER_FLOOR = 100;

// Whether somebody there fills his view, or stands where he shoots.
bool IsInWayOf(const SkinnedCharacterNode &leader, KRVECTOR3 place)
{
	constexpr float IN_HIS_FACE = 120, FAR = 400, ELBOW = 20;
	const KRVECTOR3 look = Normalized(Flat(leader.GetLookDirection())), way = Flat(place - leader.GetPos());
	const float ahead = Dot(way, look), aside = Length(way - look * ahead);
	return ahead > 0 && ((ahead < IN_HIS_FACE && aside < ahead) || (ahead < FAR && aside < ELBOW));
}
} // namespace

void TacticFormationClosed::Init(KRAbsoluteTime now)
{
	Tactic::Init(now);
	m_AI.StopMovingToDestination();
	m_vArcDirection = m_Character.GetHeadActualFacing();
	m_tOutOfView = now;
}

int32_t TacticFormationClosed::GetPlace() const
{
	return GetTeam()->GetPositionInTeam(&m_Character, Team::ANY_TACTIC);
}

void TacticFormationClosed::DecideTactic(KRAbsoluteTime)
{
	if (!ReactToGrenade())
		ObeyOrdersOnTheMarch();
}

void TacticFormationClosed::Refresh(KRAbsoluteTime now)
{
	constexpr float SLACK = 80;
	Tactic::Refresh(now);
	SetScanning(true);
	if (!GetTeam())
		return;
	const SkinnedCharacterNode *leader = GetLeader();
	if (!leader)
	{
		m_AI.ClearFormationOrders();
		return m_AI.SetWantedTactic(TACTIC_HOLD);
	}

	AttackIfPossible(now);
	m_bGoesRound = m_bGoesRound && IsWalking();
	if (!m_bGoesRound && GetTeam()->IsInCombat(now) && IsAboutToCrossViewOf(*leader))
		GoRound(now, *leader);
	const KRVECTOR3 way = leader->GetPos() - GetPos();
	if (Length(Flat(way)) > SLACK + GetSpacing() || std::abs(way.z) > ANOTHER_FLOOR)
	{
		if (!IsWalking() && m_AI.GetWalk().m_tNextReplan <= now && m_tWaitsUntil <= now)
			CatchUp(*leader);
	}
	else
	{
		if (m_bInCover)
			UseCover(now, STAY_OUT);
		ClearView(now, *leader);
	}
	ChangeMoveMode(now, *leader);
}

void TacticFormationClosed::LeaveCover()
{
	if (!GetCover())
		return;
	m_Character.UnselectCover();
	Do(COMMAND_UNLEAN);
}

void TacticFormationClosed::CatchUp(const SkinnedCharacterNode &leader)
{
	constexpr float WORTH_A_STEP = 15, NEAR_ENOUGH_SQUARED = 50;
	LeaveCover();
	if (CoverPoint *cover = FindBestCoverPoint(leader))
	{
		SetPreferredTargetDir(nullptr);
		if (TakeCoverPoint(*cover, PATH_AVOID_SHUT_DOORS) || HandleUnreachableCover())
			return;
		m_Character.UnselectCover();
	}

	// Whoever has hardly moved yet has left no trail on which they could have their places, and one that runs along a
	// wall or ends below a ladder has none for everybody.
	const Breadcrumb *place = GetTeam()->GetFollowPosition(GetPlace());
	const bool isOnFloor = place && std::abs(place->vPosition.z - leader.GetPos().z) <= ANOTHER_FLOOR;
	if (isOnFloor && Distance(place->vPosition, GetPos()) <= WORTH_A_STEP)
		return;
	SetPreferredTargetDir(nullptr);
	KRVECTOR3 end = isOnFloor ? place->vPosition : KRVECTOR3{};
	if (!isOnFloor || !WalkTo(end, place->pScene.Get()) ||
	    LengthSquared(Flat(end - place->vPosition)) > NEAR_ENOUGH_SQUARED)
		WalkUpTo(leader);
}

// Whoever hurries to his leader must not run through his line of fire.
bool TacticFormationClosed::IsAboutToCrossViewOf(const SkinnedCharacterNode &leader) const
{
	constexpr float A_MOMENT = 60, FAR = 400, ELBOW = 20, A_STOREY = 100;
	if (!IsWalking() || !leader.IsHumanPlayer() || leader.GetAnimState().IsMoving() ||
	    std::abs(leader.GetPos().z - GetPos().z) > A_STOREY)
		return false;
	const KRVECTOR3 look = Normalized(Flat(leader.GetLookDirection())), right = Cross(look, WORLD_UP);
	const KRVECTOR3 here = Flat(GetPos() - leader.GetPos()), way = Flat(m_AI.GetPathPointPos() - GetPos());
	const KRVECTOR3 next = here + Normalized(way) * std::min(Length(way), A_MOMENT);
	const float ahead = Dot(next, look), aside = Dot(next, right);
	return ahead > 0 && ahead < FAR && (std::abs(aside) < ELBOW || aside * Dot(here, right) < 0);
}

// He stays on the side on which he is. Without room there he waits for his leader to look elsewhere.
void TacticFormationClosed::GoRound(KRAbsoluteTime now, const SkinnedCharacterNode &leader)
{
	constexpr KRAbsoluteTime A_WHILE{1000};
	m_bGoesRound = GoToSide(leader, GetSide(leader));
	if (!m_bGoesRound)
		m_tWaitsUntil = now + A_WHILE;
}

// In a fight, to his leader's side, where there is room. Whoever only looks round makes nobody jump.
void TacticFormationClosed::ClearView(KRAbsoluteTime now, const SkinnedCharacterNode &leader)
{
	constexpr KRAbsoluteTime PATIENCE{700};
	if (!GetTeam()->IsInCombat(now) || IsWalking() || m_bInCover || !leader.IsHumanPlayer() ||
	    !IsInWayOf(leader, GetPos()))
		m_tOutOfView = now;
	if (now - m_tOutOfView < PATIENCE)
		return;
	m_tOutOfView = now;

	if (const float side = GetSide(leader); !GoToSide(leader, side))
		GoToSide(leader, -side);
}

float TacticFormationClosed::GetSide(const SkinnedCharacterNode &leader) const
{
	return Dot(GetPos() - leader.GetPos(), Cross(leader.GetLookDirection(), WORLD_UP)) < 0 ? -1.0f : 1.0f;
}

bool TacticFormationClosed::GoToSide(const SkinnedCharacterNode &leader, float side)
{
	constexpr float TO_HIS_SIDE = 70, BEHIND_HIM = 30, SHOULDERS = 18;
	const KRVECTOR3 look = Normalized(Flat(leader.GetLookDirection())), right = Cross(look, WORLD_UP);
	KRVECTOR3 aside = right * (side * TO_HIS_SIDE);
	if (const auto wall = gEnvironment->SphereIntersectsTerrain(leader.GetScene(),
	                                                            {leader.GetPos(), aside, SHOULDERS, SWEEP_COLLIDEABLE}))
		aside *= wall->fraction; // or he would run round to behind it
	KRVECTOR3 place = leader.GetPos() + aside - look * (BEHIND_HIM * GetPlace());
	LeaveCover();
	SetPreferredTargetDir(nullptr);
	if (WalkTo(place, leader.GetScene()) && !IsInWayOf(leader, place))
		return true;
	m_AI.StopMovingToDestination();
	return false;
}

CoverPoint *TacticFormationClosed::FindBestCoverPoint(const SkinnedCharacterNode &leader) const
{
	CoverPointManager &list = *gCoverPointManager;
	const SkinnedCharacterNode *enemy = m_AI.GetAimCharacter();
	const bool anyLeft = list.BuildNearestCoverList(GetPos(), GetScene(), 1000, IsLeaderBeyondLadder()) &&
	                     list.RestrictListInRadius(leader.GetPos(), GetSpacing()) &&
	                     list.RestrictListSimilarHeight(leader.GetPos(), 80) &&
	                     list.RestrictListCanSelect(m_Character, false) &&
	                     list.RestrictListNoTeammateInRadius(m_Character, 50) &&
	                     (enemy ? list.RestrictListThreatInCone(enemy->GetPos())
	                            : list.RestrictListFaceAwayFromPosition(leader.GetPos()));
	return anyLeft ? list.RestrictListNotCrossView(GetPos(), &leader) : nullptr;
}

void TacticFormationClosed::ArrivedAtDestination(KRAbsoluteTime now)
{
	Tactic::ArrivedAtDestination(now);
	if (const CoverPoint *cover = GetCover())
	{
		m_AI.SetLookInDirection(cover->direction);
		SetPreferredTargetDir(nullptr);
	}
	else if (const SkinnedCharacterNode *leader = GetLeader())
		CalculateMyArc(*leader);
}

// Between them they watch all around.
void TacticFormationClosed::CalculateMyArc(const SkinnedCharacterNode &leader)
{
	const KRVECTOR3 ahead = leader.GetHeadActualFacing();
	const auto turn = [&](float degrees) { m_vArcDirection = YawDirection(GetYaw(ahead) + degrees); };
	const int32_t alive = GetTeam()->GetNumMembersAlive(), place = GetPlace();
	if (alive < 2 || alive > 4)
		m_vArcDirection = ahead;
	else if (alive == 2 || (alive == 4 && place == 3))
		turn(180);
	else if (place == 1 || place == 2)
		turn((alive == 3 ? 120 : -90) * (place == 1 ? 1 : -1));
	AdjustVectorAwayFromWall(m_vArcDirection);
	SetPreferredTargetDir(&m_vArcDirection);
}

bool TacticFormationClosed::DecideToLowerGun(KRAbsoluteTime)
{
	const bool restsInCover = GetCover() && m_bInCover && !m_bPoppedOut && !m_AI.GetAimTarget();
	return SetGunDown(IsGunAgainstWall() || (restsInCover && !GetBody().IsReloading()));
}

void TacticFormationClosed::ChangeMoveMode(KRAbsoluteTime now, const SkinnedCharacterNode &leader)
{
	if (!GetTeam()->IsInCombat(now))
	{
		SetSneaking(leader.IsSneaking());
		if (leader.GetAnimState().IsCrouched())
			Crouch();
		else
			Stand();
		SetSprinting(leader.GetAnimState().IsSprinting());
	}
	else if (IsWalking())
	{
		Stand();
		SetSneaking(false);
	}
}
