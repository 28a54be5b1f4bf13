#include "game/tactics/squad/TacticSuppress.h"

#include "engine/foundation/KRMath.h"
#include "engine/foundation/Random.h"
#include "engine/scene/level/Environment.h"
#include "engine/settings/KRLanguageStrings.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/vehicles/GroundVehicleNode.h"
#include "game/vehicles/VehicleCallOuts.h"
#include "game/weapons/WeaponFamily.h"
#include "game/weapons/WeaponNode.h"

namespace
{
constexpr uint32_t ORDER_WATCH = ORDER_SUPPRESS | ORDER_COVER | ORDER_TARGET;
constexpr float NEAR_ENOUGH = 80; // to the place, for his eyes and for his bullets
constexpr float SURE = 0.45f;
} // namespace

HUDState TacticSuppress::GetHUDState() const
{
	return m_AI.HasOrder(ORDER_SUPPRESS)   ? HUD_STATE_SUPPRESSING
	       : m_AI.HasOrder(ORDER_COVER)    ? HUD_STATE_COVERING
	       : m_AI.HasOrder(ORDER_TARGET)   ? HUD_STATE_TARGETING
	       : m_AI.HasOrder(ORDER_RESTRAIN) ? HUD_STATE_RESTRAINING
	                                       : HUD_STATE_NONE;
}

void TacticSuppress::Init(KRAbsoluteTime now)
{
	Tactic::Init(now);
	m_bMayMove = m_AI.GetPrevTactic() != TACTIC_HOLD;
	if (m_bMayMove)
		m_AI.StopMovingToDestination();
	m_AI.ChangeOrders(0, ORDER_FIRE);
}

void TacticSuppress::DecideTactic(KRAbsoluteTime)
{
	if (ReactToGrenade() || ObeyOrders(ORDER_WATCH))
		m_AI.ReleaseTrigger();
}

void TacticSuppress::Refresh(KRAbsoluteTime now)
{
	Team *team = GetTeam();
	if (!team)
		return;
	if (team->GetPositionInTeam(&m_Character, TACTIC_SUPPRESS) < Team::TRAILS)
		team->CalculateFollowSpacing(&m_Character);
	if (m_AI.GetOrderPos() != m_Task.vPlace && !BeginTask())
		return;
	if (m_Task.bCanSee)
		return Watch(now);

	if (m_bMayMove && !(IsWalking() && m_Task.bCoverChosen && GetCover()))
		GetView();
	SetPreferredTargetDir(nullptr);
	ChooseAimTarget();
	Tactic::AttackIfPossible(now); // he defends himself on the way
}

// False when he cannot do it.
bool TacticSuppress::BeginTask()
{
	m_Task = {.vPlace = m_AI.GetOrderPos(), .bHadSpareRounds = m_Character.GetArms().HasSpareRounds()};
	m_AI.ReleaseTrigger();
	m_Task.bCanSee = CheckSeeOrderPosition();
	if (m_Task.bCanSee || m_bMayMove)
		return true;
	ReportNoView();
	m_AI.ClearFormationOrders();
	HoldHere();
	return false;
}

// ---- Getting a view

bool TacticSuppress::CheckSeeOrderPosition()
{
	constexpr KRVECTOR3 STANDING_UP{0, 0, 18.8f};
	const KRVECTOR3 eye = m_Character.GetFirstPersonCameraPos();
	if (IsViewClearFrom(eye))
		return true;
	if (!GetBody().IsCrouched() || !IsViewClearFrom(eye + STANDING_UP))
		return false;
	Stand();
	return true;
}

bool TacticSuppress::IsViewClearFrom(KRVECTOR3 eye) const
{
	const auto hit =
	    gEnvironment->SphereIntersectsTerrain(GetScene(), {eye, (m_Task.vPlace - eye) * 0.98f, 1, SWEEP_SHOT});
	return !hit || (hit->node && hit->node == m_AI.GetOrderTarget()) ||
	       Distance(hit->point, m_Task.vPlace) < NEAR_ENOUGH;
}

void TacticSuppress::ReportNoView()
{
	SayLater("order_generic", 2000);
	if (const SkinnedCharacterNode *leader = GetLeader())
		leader->SetMyGameHintText(Translate("cant_see_target").c_str(), 5);
}

void TacticSuppress::GetView()
{
	CoverPoint *cover = FindBestCoverPoint();
	if (!cover)
	{
		ReportNoView();
		return m_AI.ChangeOrders(ORDER_WATCH, ORDER_FOLLOW);
	}
	m_Task.bCoverChosen = true;
	if (cover == GetCover())
	{
		if (const auto overwatch = gCoverPointManager->GetOverwatchPosition(*cover, true))
			m_AI.SetDestination(*overwatch, cover->space);
		return;
	}
	if (RunTo(*cover))
		SayLater("movtoposition", 2400);
	else
		m_AI.ChangeOrders(ORDER_WATCH, ORDER_FOLLOW);
}

bool TacticSuppress::RunTo(CoverPoint &cover)
{
	m_Character.SelectCoverPoint(&cover);
	std::optional<KRVECTOR3> overwatch = gCoverPointManager->GetOverwatchPosition(cover, true);
	const bool found =
	    overwatch ? WalkTo(*overwatch, cover.space, PATH_AVOID_SHUT_DOORS) : WalkToCover(cover, PATH_AVOID_SHUT_DOORS);
	if (!found)
	{
		m_Character.UnselectCover();
		return false;
	}
	StraightenUp();
	SetSprinting(true);
	return true;
}

CoverPoint *TacticSuppress::FindBestCoverPoint() const
{
	CoverPointManager &list = *gCoverPointManager;
	const KRVECTOR3 place = m_Task.vPlace;
	const bool anyLeft = list.BuildNearestCoverList(GetPos(), GetScene(), 400, IsLeaderBeyondLadder()) &&
	                     list.RestrictListCanSelect(m_Character, false) && list.RestrictListThreatInCone(place) &&
	                     list.RestrictListSimilarHeight(GetPos(), 100) &&
	                     list.RestrictListInFrontOfThreats(GetPos(), {&place, 1}) &&
	                     list.RestrictListNoTeammateInRadius(m_Character, 50);
	CoverPoint *withView = anyLeft ? list.RestrictListCanSeePosition(place, true) : nullptr;
	CoverPoint *nearer = withView ? list.RestrictListCloserToThreat(GetPos(), place) : nullptr;
	return nearer ? nearer : withView;
}

void TacticSuppress::ArrivedAtDestination(KRAbsoluteTime now)
{
	Tactic::ArrivedAtDestination(now);
	SetSprinting(false);
	m_Task.bCanSee = CheckSeeOrderPosition();
	m_AI.SetLookAt(m_Task.vPlace);
}

// ---- With the place in view

bool TacticSuppress::DecideToLowerGun(KRAbsoluteTime now)
{
	return m_Task.bCanSee ? SetGunDown(false) : Tactic::DecideToLowerGun(now);
}

void TacticSuppress::Watch(KRAbsoluteTime now)
{
	const bool covers = m_AI.HasOrder(ORDER_COVER);
	if (covers && !std::exchange(m_Task.bSaidCovering, true))
		Say("covering");
	const KRVECTOR3 direction = Normalized(m_Task.vPlace - GetPos());
	SetPreferredTargetDir(m_AI.HasOrder(ORDER_SUPPRESS | ORDER_COVER) ? &direction : nullptr);
	m_fPreferredTargetArc = 120;
	ChooseAimTarget();
	DecideToLowerGun(now);

	if (GetSurity() < SURE)
	{
		m_AI.SetLookAt(m_Task.vPlace);
		SetScanning(true);
	}
	else if (covers && m_AI.GetAimTarget()->m_bNewlyConfirmed)
		Say("surprise_enemy2");
	AttackIfPossible(now);
}

bool TacticSuppress::HasFreeTarget() const
{
	return m_AI.GetAimCharacter() && !m_AI.GetAimCharacter()->GetAnimState().IsRestrained();
}

void TacticSuppress::AttackIfPossible(KRAbsoluteTime now)
{
	if (!m_AI.HasOrder(ORDER_SUPPRESS))
		return Tactic::AttackIfPossible(now);

	KRAbsoluteTime &until = m_Task.tSuppressUntil;
	if (until == UNSET)
	{
		until = now + KRAbsoluteTime::FromSeconds(RandomBetween(5, 9));
		if (!m_AI.GetOrderTarget())
			Say("suppressing");
		else if (const GroundVehicleNode *vehicle = GroundVehicleNode::From(m_AI.GetOrderTarget()))
			Say(VehicleCallOuts::For(*vehicle).suppressed);
	}
	else if (now >= until && HasFreeTarget() && GetSurity() > SURE)
		until = now + KRAbsoluteTime(1000);

	if (now < until && m_AI.HasOrder(ORDER_FIRE))
		return FireAtPlace();
	m_AI.ReleaseTrigger();
	Say("suppresscomplete");
	until = UNSET;
	m_AI.ChangeOrders(ORDER_SUPPRESS, m_bMayMove ? ORDER_FOLLOW : ORDER_COVER);
}

void TacticSuppress::FireAtPlace()
{
	WeaponNode *weapon = m_Character.GetArms().GetEquippedWeapon();
	if (!weapon)
		return;
	if (m_Task.bHadSpareRounds && !m_Character.GetArms().HasSpareRounds())
		return m_AI.ChangeOrders(ORDER_SUPPRESS, ORDER_COVER);
	if (!m_Task.bHadSpareRounds && weapon->GetRoundsInClip() == 0)
		return m_AI.ChooseAimWeapon();

	m_AI.SetLookAt(m_Task.vPlace);
	weapon->SetRateOfFire(GetWeaponFamily(weapon->GetWeaponCode()).suppressingRate);
	const KRVECTOR3 way = m_Task.vPlace - GetPos();
	const bool mayFire = !m_AI.IsFriendlyInLineOfFire() && LooksAlong(way, NEAR_ENOUGH / Length(way));
	if (mayFire && !m_Character.GetArms().HasTriggerDown())
		Do(COMMAND_ATTACK);
	else if (!mayFire || !GetBody().IsAttacking()) // to pull it again
		m_AI.ReleaseTrigger();
}
