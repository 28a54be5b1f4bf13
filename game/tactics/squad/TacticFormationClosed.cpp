#include "game/tactics/squad/TacticFormationClosed.h"

#include "engine/foundation/KRMath.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"

namespace
{
constexpr float ANOTHER_FLOOR = 100;
} // namespace

void TacticFormationClosed::Init(KRAbsoluteTime now)
{
	Tactic::Init(now);
	m_AI.StopMovingToDestination();
	m_vArcDirection = m_Character.GetHeadActualFacing();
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
	const KRVECTOR3 way = leader->GetPos() - GetPos();
	if (Length(Flat(way)) > SLACK + GetSpacing() || std::abs(way.z) > ANOTHER_FLOOR)
	{
		if (!IsWalking() && m_AI.GetWalk().m_tNextReplan <= now)
			CatchUp(*leader);
	}
	else if (m_bInCover)
		UseCover(now, STAY_OUT);
	ChangeMoveMode(now, *leader);
}

void TacticFormationClosed::CatchUp(const SkinnedCharacterNode &leader)
{
	constexpr float WORTH_A_STEP = 15, NEAR_ENOUGH_SQUARED = 50;
	if (GetCover())
	{
		m_Character.UnselectCover();
		Do(COMMAND_UNLEAN);
	}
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
