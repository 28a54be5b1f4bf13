#include "game/tactics/squad/TacticHalvecsGoTo.h"

#include "engine/foundation/KRMath.h"
#include "engine/foundation/Random.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/characters/TeamMembers.h"
#include "game/tactics/TacticSurrender.h"

namespace
{
constexpr float THERE_ALREADY = 30, AT_GOAL = 80, ARMS_LENGTH = 100, BETWEEN_MEN = 60;
constexpr uint32_t UNTIL_ORDERED = 1200; // milliseconds: he does not talk into the order
constexpr const char *SECURED_LINES[] = {"tarvosecured", "orlissecured", "besksecured", "drennsecured",
                                         "yurkosecured"}; // by the high-value target's number

bool WaitsToBeRestrained(const SkinnedCharacterNode *prisoner)
{
	const HalvecsAI *brain = prisoner && prisoner->GetWounds().GetHealth() > 0 ? prisoner->GetAI() : nullptr;
	return brain && brain->GetTacticType() == TACTIC_SURRENDER &&
	       !static_cast<const TacticSurrender *>(brain->GetTactic())->IsRestrained();
}
} // namespace

void TacticHalvecsGoTo::Init(KRAbsoluteTime now)
{
	Tactic::Init(now);
	m_AI.StopMovingToDestination();
	m_bCantReach = false;
	m_tNextMove = UNSET;
	m_vOrderPos = m_AI.GetOrderPos();
	const bool restrains = m_AI.HasOrder(ORDER_RESTRAIN);
	m_nPlace = restrains ? 1 : GetTeam() ? GetTeam()->GetGoToPlace(m_Character.GetTeamMember()) : 0;
	m_vGoal = m_nPlace == 0 ? GetPos() : m_vOrderPos;
	m_bArrived = !restrains && Distance(GetPos(), m_vGoal) < THERE_ALREADY;
}

void TacticHalvecsGoTo::DecideTactic(KRAbsoluteTime)
{
	if (ReactToGrenade())
		return;
	if (std::exchange(m_bCantReach, false))
	{
		m_AI.RestorePrevOrders();
		m_AI.ChangeOrders(ORDER_GO_TO | ORDER_RESTRAIN, 0);
		ReturnToPreviousTactic();
	}
	else if (!ObeyOrders(ORDER_GO_TO | ORDER_RESTRAIN) && !m_AI.HasOrder(ORDER_GO_TO))
		HoldHere();
}

void TacticHalvecsGoTo::Refresh(KRAbsoluteTime now)
{
	constexpr KRScaledTime STILL_SMARTS{5000};
	Tactic::Refresh(now);
	if (m_AI.GetOrderPos() != m_vOrderPos || (m_bArrived && m_AI.HasOrder(ORDER_RESTRAIN)))
		Init(now);
	if (m_AI.HasOrder(ORDER_RESTRAIN) && FinishRestraining(now))
		return Finish();

	if (m_bArrived)
		Finish();
	else if (m_tNextMove < now && IsHisTurn(now))
	{
		if (!IsWalking())
			SetOff(now);
		else if (!GetCover() && m_AI.IsOnFinalLeg() && !m_AI.HasOrder(ORDER_RESTRAIN))
			TurnIntoCover();
		m_tNextMove = now + KRAbsoluteTime(500);
	}

	if (GetCover() && m_bInCover)
		UseCover(now);
	else if (IsWalking()) // whoever has just been hit shoots back
		SetSprinting(!m_AI.GetAimTarget() ||
		             m_Character.GetNodeTime() - m_Character.GetWounds().GetLastDamageTime() >= STILL_SMARTS);
	AttackIfPossible(now);
}

// True when it is done, or when there is nobody to restrain any more.
bool TacticHalvecsGoTo::FinishRestraining(KRAbsoluteTime now)
{
	const SkinnedCharacterNode *prisoner = SkinnedCharacterNode::From(m_AI.GetOrderTarget());
	if (!WaitsToBeRestrained(prisoner))
	{
		m_AI.GetOrders().m_pOrderTarget = nullptr;
		AttackIfPossible(now);
		return true;
	}
	if (!IsNearOnFloor(m_vGoal, ARMS_LENGTH))
		return false;
	if (!prisoner->GetAnimState().IsRestrained())
	{
		Say("order_surrender");
		m_Character.ExecuteCommand(COMMAND_RESTRAIN, prisoner->GetName());
		if (const size_t number = prisoner->GetIdentity().m_nHVT; number < std::size(SECURED_LINES))
			SayLater(SECURED_LINES[number], UNTIL_NEXT_LINE);
	}
	m_AI.StopMovingToDestination();
	m_vGoal = GetPos();
	return true;
}

bool TacticHalvecsGoTo::IsHisTurn(KRAbsoluteTime now) const
{
	Team *team = GetTeam();
	return !team || m_AI.HasOrder(ORDER_RESTRAIN) || !team->IsInCombat(now) ||
	       team->IsHisTurnToMove(m_Character.GetTeamMember());
}

void TacticHalvecsGoTo::SetOff(KRAbsoluteTime now)
{
	if (GetCover())
		m_Character.UnselectCover();
	if (!WalkTo(m_vGoal, m_AI.GetOrderScene()))
	{
		Say("order_cantreach");
		m_bCantReach = true;
		return PassTurnOn();
	}
	m_vGoal = m_AI.ShortenPath((m_nPlace - 1) * BETWEEN_MEN);
	m_nPlace = 1; // if he is held up he goes on to the same spot
	if (!IsWalking())
		return Finish();
	const bool wantsCover = GetTeam() && GetTeam()->IsInCombat(now) && RandomShare() < 0.7f;
	SayLater(wantsCover ? "order_cover" : "order_confirm", UNTIL_ORDERED);
	LookAround();
	StraightenUp();
	SetScanning(false);
}

void TacticHalvecsGoTo::TurnIntoCover()
{
	CoverPointManager &list = *gCoverPointManager;
	if (!list.BuildNearestCoverList(m_vGoal, GetScene(), AT_GOAL, false) ||
	    !list.RestrictListSimilarHeight(m_vGoal, AT_GOAL) || !list.RestrictListCanSelect(m_Character, false))
		return;
	CoverPoint *cover = list.RestrictListStraightPath(m_vGoal, m_AI.GetOrderScene());
	if (!cover)
		return;
	if (const SkinnedCharacterNode *enemy = m_AI.GetAimCharacter())
		if (CoverPoint *facingHim = list.RestrictListThreatInCone(enemy->GetPos()))
			cover = facingHim;

	LookAround();
	if (!TakeCoverPoint(*cover, PATH_AVOID_SHUT_DOORS))
	{
		m_Character.UnselectCover();
		WalkTo(m_vGoal, m_AI.GetOrderScene());
	}
}

void TacticHalvecsGoTo::ArrivedAtDestination(KRAbsoluteTime now)
{
	Tactic::ArrivedAtDestination(now);
	if (const CoverPoint *cover = GetCover())
		m_AI.SetLookInDirection(cover->direction);
	else
		Crouch();
	m_tNextMove = now + KRAbsoluteTime(3000);
	if (IsNearOnFloor(m_vGoal, AT_GOAL) && !m_AI.HasOrder(ORDER_RESTRAIN))
		Finish();
	else
		PassTurnOn();
}

void TacticHalvecsGoTo::Finish()
{
	m_bArrived = true;
	m_AI.OrderHold();
	PassTurnOn();
}

void TacticHalvecsGoTo::PassTurnOn()
{
	if (Team *team = GetTeam())
		team->IncrementBounder(m_Character.GetTeamMember(), m_bArrived || m_bCantReach);
}
