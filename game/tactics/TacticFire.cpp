#include "game/tactics/Tactic.h"

#include "engine/foundation/KRMath.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/campaign/CheckpointNode.h"
#include "game/flow/campaign/GameData.h"
#include "game/weapons/AmmoManager.h"
#include "game/weapons/WeaponNode.h"

namespace
{
constexpr float WORTH_A_LOOK = 0.2f, HOLDS_HIS_EYE = 0.45f, WORTH_AIMING_AT = 0.7f; // surities
constexpr KRAbsoluteTime SQUAD_LOSES_INTEREST{30000};
} // namespace

void Tactic::SetPreferredTargetDir(const KRVECTOR3 *direction)
{
	m_bUsePreferredTargetDir = direction != nullptr;
	m_vPreferredTargetDir = direction ? *direction : KRVECTOR3{};
}

void Tactic::ChooseAimTarget()
{
	if (m_bUsePreferredTargetDir)
		m_AI.ChooseAimTarget(m_vPreferredTargetDir, m_fPreferredTargetArc);
	else
		m_AI.ChooseAimTarget();
}

void Tactic::AttackIfPossible(KRAbsoluteTime now)
{
	if (m_tAttackNotBefore < now)
	{
		if (m_AI.DecideAttackAimTarget())
			m_AI.AttackAimTarget(now);
		else if (!GetBody().IsTaunting())
			m_AI.ReleaseTrigger();
	}

	const CoverPoint *cover = GetCover();
	m_bFaceCoverDir = m_bFaceCoverDir && cover;
	const bool watchesTarget =
	    GetSurity() > HOLDS_HIS_EYE ||
	    (GetSurity() > WORTH_A_LOOK &&
	     (!m_Character.IsInPlayerTeam() || now - m_AI.GetAimTarget()->m_tLastSensed < SQUAD_LOSES_INTEREST));
	if (m_bFaceCoverDir || (!watchesTarget && !m_bUsePreferredTargetDir && cover && !IsWalking()))
		return m_AI.SetLookInDirection(cover->direction, LOOK_WITH_BODY);

	if (watchesTarget)
		m_AI.LookAtAimTarget();
	else if (m_bUsePreferredTargetDir)
		m_AI.SetLookInDirection(m_vPreferredTargetDir);
	else
		LookAround();
	SetScanning(!watchesTarget);
}

void Tactic::LookAtPathToLastKnown()
{
	m_bFaceCoverDir = m_bFaceCoverDir && GetCover() && m_bInCover;
	if (m_bFaceCoverDir)
		m_AI.SetLookInDirection(GetCover()->direction, LOOK_WITH_BODY);
	else
		m_AI.SetLookAt(m_AI.GetAimTarget()->m_vLastKnownPos);
}

bool Tactic::DecideToLowerGun(KRAbsoluteTime)
{
	return SetGunDown(m_Character.GetSightClearance() <= GUN_CLEARANCE || m_AI.IsFriendlyInLineOfFire() ||
	                  GetSurity() <= WORTH_AIMING_AT);
}

bool Tactic::SetGunDown(bool down)
{
	if (down != GetBody().IsGunDown())
		Do(down ? COMMAND_GUN_DOWN : COMMAND_GUN_UP, RELEASED);
	return down;
}

bool Tactic::IsGunAgainstWall() const
{
	return !GetBody().IsReloading() && m_Character.GetSightClearance() < GUN_CLEARANCE;
}

bool Tactic::LookToThrow(KRVECTOR3 direction, float tolerance)
{
	constexpr float FAR = 1000;
	m_AI.SetLookAt(m_Character.GetFirstPersonCameraPos() + direction * FAR);
	return LooksAlong(direction, tolerance);
}

void Tactic::ReloadIfNeededAndNoTarget(KRAbsoluteTime)
{
	const WeaponSlot slot = m_Character.GetArms().GetEquippedWeaponType();
	if (slot != SLOT_PRIMARY && slot != SLOT_SECONDARY)
		return;
	const WeaponNode &weapon = *m_Character.GetArms().GetEquippedWeapon();
	if (weapon.GetRoundsInClip() >= gAmmoManager->GetAmmoTypeData(weapon.GetAmmoType()).nClipSize / 3 ||
	    !m_Character.GetArms().HasSpareRounds() || GetSurity() >= WORTH_A_LOOK)
		return;
	PopIntoCover();
	Do(COMMAND_RELOAD);
}

bool Tactic::IsEnemy(const SkinnedCharacterNode &other) const
{
	return GetTeam() && GetTeam()->IsHostile(other.GetTeam());
}

std::vector<KRVECTOR3> Tactic::BuildEnemyPositionArray() const
{
	std::vector<KRVECTOR3> positions;
	for (const AITarget &target : m_AI.GetTargets())
		if (const SkinnedCharacterNode *other = target.GetNode(); other && IsEnemy(*other))
			positions.push_back(target.m_fSurity > AITarget::TRACKED ? other->GetPos() : target.m_vLastKnownPos);
	return positions;
}

// Rather than stare at a wall he watches the way that leads to his enemy, or on through the level.
bool Tactic::AdjustVectorAwayFromWall(KRVECTOR3 &direction)
{
	constexpr float TOO_NEAR = 400;
	if (!gEnvironment->SphereIntersectsTerrain(GetScene(), {GetPos(), direction * TOO_NEAR, 1, SWEEP_SHOOTABLE}))
		return false;

	for (const Node *goal : std::initializer_list<const Node *>{m_AI.GetAimCharacter(), gGameData->GetCheckpointNode()})
	{
		if (!goal || !goal->GetScene())
			continue;
		KRVECTOR3 destination = goal->GetPos();
		AStarPathPoint first;
		if (gObstacleManager->GetPathAroundObstacles(first, GetPos(), destination, m_AI.GetSpaceID(),
		                                             goal->GetScene()->GetObstacleSpaceID(destination)))
		{
			direction = Normalized(Flat(first.position - GetPos()));
			break;
		}
	}
	return true;
}
