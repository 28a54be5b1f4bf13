#include "game/ai/HalvecsAI.h"

#include "engine/foundation/KRMath.h"
#include "engine/foundation/Random.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/scene/nodes/LadderNode.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/navigation/ObstacleSpace.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/tactics/Tactic.h"

#include <algorithm>

// In each frame he turns towards the next point of his path and holds the key that takes him there.

namespace
{
constexpr float POINT_REACH = 1;
constexpr float JOSTLED_REACH = 40, JOSTLED_SECONDS = 0.3f;
constexpr float LEAST_HEADWAY = 2; // which a crawl makes in less than that time
constexpr float STUCK_SECONDS = 1;
constexpr int32_t MOST_FRESH_STARTS = 5;
constexpr float LADDER_QUEUE_SPACING = 40;
constexpr float LONGEST_STEP = 0.1f; // seconds; the first step after a pause is no licence to spin

constexpr float BREATH_CHANCE = 0.25f;
constexpr KRAbsoluteTime BREATH_PAUSE{2000};

struct MoveKey
{
	MoveCode code;
	PostureFlag held;
	BodyCommand command;
};

constexpr MoveKey MOVE_KEYS[] = {
    {MOVE_FORWARD, POSTURE_FORWARD, COMMAND_MOVE_FORWARD},
    {MOVE_RIGHT, POSTURE_RIGHT, COMMAND_MOVE_RIGHT},
    {MOVE_LEFT, POSTURE_LEFT, COMMAND_MOVE_LEFT},
    {MOVE_BACK, POSTURE_BACKWARD, COMMAND_MOVE_BACKWARD},
};

// A step beyond somebody, on the way that is still to go; its space is NO_SPACE when the way ends before.
AStarPathPoint FindPlaceBeyond(const SkinnedCharacterNode &man, const Walk &walk)
{
	constexpr float A_STEP = 60;
	KRVECTOR3 from = man.GetPos();
	for (int32_t index = walk.m_lPathIndex; index >= 0 && index < std::ssize(walk.m_aPath); --index)
	{
		const AStarPathPoint &point = walk.m_aPath[index];
		const KRVECTOR3 way = point.position - from;
		if (point.kind == PathPointKind::Ladder)
			break;
		if (Length(Flat(point.position - man.GetPos())) > A_STEP)
			return {nullptr, from + way * std::min((A_STEP + Length(Flat(from - man.GetPos()))) / Length(way), 1.0f),
			        point.space};
		from = point.position;
	}
	return {nullptr, {}, NO_SPACE};
}

// In a door there is no room to go round one who waits there for his leader.
void SendIdlersAhead(const HalvecsAI &brain)
{
	constexpr float IN_TOUCH = 40;
	const SkinnedCharacterNode &me = brain.GetCharacter();
	if (!me.GetTeam())
		return;
	for (const SkinnedCharacterNode *mate : me.GetTeam()->GetMembers())
		if (HalvecsAI *idler = mate->GetAI(); idler && idler != &brain && idler->HasOrder(ORDER_FOLLOW) &&
		                                      !idler->IsMovingToDestination() && !mate->GetCoverPoint() &&
		                                      Distance(mate->GetPos(), me.GetPos()) < IN_TOUCH)
			if (const AStarPathPoint place = FindPlaceBeyond(*mate, brain.GetWalk()); place.space != NO_SPACE)
				idler->SetDestination(place.position, place.space);
}

// His map knows no way out from among things that it takes for one, as behind a stall's counter. He looks for himself.
std::optional<KRVECTOR3> FindFreeGround(const SkinnedCharacterNode &man, const ObstacleSpace *space)
{
	constexpr float SHOULDERS = 0.9f; // of his width, for he touches what he is caught in
	if (!space || !space->PointInsideAnyObstacle(man.GetPos()))
		return {};
	for (const float distance : {50, 90, 130})
		for (float yaw = 0; yaw < 360; yaw += 30)
		{
			const KRVECTOR3 way = YawDirection(yaw) * distance, place = man.GetPos() + way;
			const Sweep sweep{man.GetWorldBSpherePos(), way, man.GetBSphereRadius() * SHOULDERS, SWEEP_COLLIDEABLE,
			                  &man};
			if (space->PointInsideSpace(place) && !space->PointInsideAnyObstacle(place) &&
			    !gEnvironment->SphereIntersectsAnything(man.GetScene(), sweep))
				return place;
		}
	return {};
}
// Whoever has been pushed off a tower may have fallen in behind its ladder, from where he gets out only over the rungs.
const Node *FindLadderBefore(const SkinnedCharacterNode &man)
{
	constexpr float IN_TOUCH = 40;
	const Node *ladder = nullptr;
	man.GetScene()->ForEachNode(
	    [&](const Node &node)
	    {
		    const KRVECTOR3 offset = man.GetFloatBoneWorldPos() - node.GetPos();
		    if (node.IsNodeOfType(NODECLASS_LADDER) && Length(offset) < IN_TOUCH &&
		        Dot(offset, node.GetTransform().GetRow(1)) > 0) // which climbers face
			    ladder = &node;
	    });
	return ladder;
}
} // namespace

void HalvecsAI::Move(MoveCode code)
{
	const AnimStateCharacter &state = m_pCharacter->GetAnimState();
	for (const MoveKey &key : MOVE_KEYS)
		if (key.code != code && (state.GetPosture() | state.GetPostureDesired()) & key.held)
			m_pCharacter->ExecuteCommand(key.command, RELEASED);
	for (const MoveKey &key : MOVE_KEYS)
		if (key.code == code && !(state.GetPosture() & state.GetPostureDesired() & key.held))
			m_pCharacter->ExecuteCommand(key.command, PRESSED);
}

void HalvecsAI::StopMovingToDestination()
{
	if (IsBusyWithLadder())
		return;
	m_Walk.m_bMovingToDestination = m_Walk.m_bWaitingForLadder = false;
	Move(MOVE_STOP);
}

void HalvecsAI::RefreshMovement(KRAbsoluteTime now)
{
	if (!m_bActive)
		return;
	const float seconds = std::min((now - std::exchange(m_Walk.m_tLastStep, now)) / SECOND, LONGEST_STEP);
	if (seconds <= 0)
		return;

	CeaseFireForFriends();
	if (m_Walk.m_bMovingToDestination && !IsBusyWithLadder() && !m_Walk.m_bWaitingForLadder)
		CheckForArrival(now, seconds);

	if (!m_Walk.m_bMovingToDestination)
	{
		SetOrientation(m_Gaze.m_Request, {}, seconds);
		Move(m_Walk.m_lMoveDir = MOVE_STOP);
	}
	else if (m_pCharacter->m_pLadder)
		Move(IsGoingUpLadder() ? MOVE_FORWARD : MOVE_BACK);
	else if (m_Walk.m_bWaitingForLadder)
		GetOnLadderWhenFree();
	else if (!m_pCharacter->m_pLadderPending)
		Move(m_Walk.m_lMoveDir = Steer(seconds));
}

// Two who are bound for the same corner keep each other from it. So he makes do with being near when he gets no nearer,
// but not before a door: from there his next point may lie behind the wall.
void HalvecsAI::CheckForArrival(KRAbsoluteTime now, float seconds)
{
	const float distance = Length(Flat(GetPathPointPos() - m_pCharacter->GetPos()));
	const float stalled = MeasureStall(distance, seconds);
	const bool isThere = Square(distance) < (IsOnFinalLeg() ? m_Walk.m_fArrivalDistSq : Square(POINT_REACH)) ||
	                     (distance < JOSTLED_REACH && stalled > JOSTLED_SECONDS && !IsGoingThroughDoor());
	if (isThere && HasFallenOffHisWay())
		StartAfresh();
	else if (isThere && IsOnFinalLeg())
		Arrive(now);
	else if (isThere)
		ArrivedAtIntermediatePoint();
	else if (stalled > STUCK_SECONDS)
		StartAfresh();
}

// Seen from above he may be there, yet stand under the hatch through which somebody has pushed him.
bool HalvecsAI::HasFallenOffHisWay() const
{
	constexpr float STOREY = 80; // below the lowest ground of the floor that the point is on
	return GetPathPointPos().z - m_pCharacter->GetFloatBoneWorldPos().z > STOREY;
}

float HalvecsAI::MeasureStall(float distance, float seconds)
{
	Headway &headway = m_Walk.m_Headway;
	if (distance < headway.m_fNearest - LEAST_HEADWAY)
		headway = {distance, 0};
	else if (m_pCharacter->GetAnimState().IsMoving())
		headway.m_fStalledSeconds += seconds;
	return headway.m_fStalledSeconds;
}

void HalvecsAI::Arrive(KRAbsoluteTime now)
{
	m_Walk.m_bMovingToDestination = false;
	TellTactic(&Tactic::ArrivedAtDestination, now);
	if (m_pTactic && RandomShare() < BREATH_CHANCE && m_Nerves.m_tLastBreath + BREATH_PAUSE < now)
	{
		m_Nerves.m_tLastBreath = now;
		Breathe();
	}
}

// He has been pushed off his way, or a door has shut on him. When no plan helps he stops, and his tactic decides.
void HalvecsAI::StartAfresh()
{
	const int32_t starts = m_Walk.m_nFreshStarts + 1;
	if (starts > MOST_FRESH_STARTS)
		return StopMovingToDestination();
	AllowReplan();
	SetDestination(m_Walk.m_vDestination, m_Walk.m_lDestSpaceID);
	m_Walk.m_nFreshStarts = starts;
	if (!m_Walk.m_bMovingToDestination)
		return;
	SendIdlersAhead(*this);
	if (const Node *ladder = FindLadderBefore(*m_pCharacter))
		m_pCharacter->ExecuteCommand(COMMAND_GET_ON_LADDER, ladder->GetName());
	else if (const auto place = FindFreeGround(*m_pCharacter, gObstacleManager->GetSpace(m_Walk.m_lSpaceID)))
	{
		m_Walk.m_PathPoint = {nullptr, *place, m_Walk.m_lSpaceID, PathPointKind::EndOfDetour};
		m_Walk.m_aPath = {m_Walk.m_PathPoint};
		m_Walk.m_lPathIndex = 0;
	}
}

MoveCode HalvecsAI::Steer(float seconds)
{
	const AnimStateCharacter &state = m_pCharacter->GetAnimState();
	if (EndLean())
		return MOVE_STOP;
	const bool limps = state.GetPostureDesired() & POSTURE_LIMP; // and that only forwards
	const MoveCode code = SetOrientation(limps ? LookRequest() : m_Gaze.m_Request, GetPathPointPos(), seconds);
	return MustQueueForLadder() ? MOVE_STOP : code;
}

// True until he is upright.
bool HalvecsAI::EndLean()
{
	const AnimStateCharacter &state = m_pCharacter->GetAnimState();
	if (state.IsLeaningLeft() || state.IsLeanedLeft())
		m_pCharacter->ExecuteCommand(COMMAND_LEAN_LEFT, RELEASED);
	else if (state.IsLeaningRight() || state.IsLeanedRight())
		m_pCharacter->ExecuteCommand(COMMAND_LEAN_RIGHT, RELEASED);
	else
		return state.HasAction(ACTION_LEANING_OUT);
	return true;
}

// ---- Ladders

// A squad waits in the order of its slots, a pace apart; the others crowd up.
bool HalvecsAI::MustQueueForLadder() const
{
	const SkinnedCharacterNode &me = *m_pCharacter;
	const AStarPathPoint &end = m_Walk.m_PathPoint;
	if (end.kind != PathPointKind::Ladder || m_Walk.m_PrevPathPoint.kind == PathPointKind::Ladder || !end.owner)
		return false;
	const float place = me.IsOnPlayerSide() ? static_cast<float>(me.GetTeamMember()) : 1;
	if (Length(Flat(end.position - me.GetPos())) >= place * LADDER_QUEUE_SPACING)
		return false;

	const auto &ladder = static_cast<const LadderNode &>(*end.owner.Get());
	const bool atTop = Distance(ladder.GetBottomPoint(), end.position) >= ladder.GetHeight() / 2;
	return !(atTop ? ladder.TopIsReady() : ladder.BottomIsReady()) ||
	       (me.GetTeam() &&
	        me.GetTeam()->AnyTeammateCloserToLadderIsGoingToGetOnIt(me.GetTeamMember(), &ladder, atTop));
}

// One who is reloading or the like refuses, and is asked again.
void HalvecsAI::GetOnLadderWhenFree()
{
	const auto *ladder = static_cast<const LadderNode *>(m_Walk.m_PathPoint.owner.Get());
	if (!ladder)
		return StopMovingToDestination();
	if (!m_pCharacter->m_pLadderPending && (IsGoingUpLadder() ? ladder->BottomIsReady() : ladder->TopIsReady()))
		m_pCharacter->ExecuteCommand(COMMAND_GET_ON_LADDER, ladder->GetName());
}

// ---- Breath

void HalvecsAI::Breathe() const
{
	constexpr uint32_t HIGH_VOICE = 0x10; // one of the civilians' flags
	const bool isHigh = m_pCharacter->GetIdentity().m_nCharacterFlags & HIGH_VOICE;
	const int32_t health = m_pCharacter->GetWounds().GetHealth();
	const AITuning::Temper &afraid = m_Tuning.m_AfraidBreathing;
	if (health < m_Tuning.m_dwHealthToHack)
		Say(isHigh ? "fa_hack" : "ch_fx_badhealth");
	else if (health < m_Tuning.m_dwHealthToCough)
		Say(isHigh ? "fa_cough" : "ch_fx_3breathinwinded");
	else if (GetMorale() < afraid.fMorale && GetDiscipline() < afraid.fDiscipline && (!isHigh || GetMorale() < 0.2f))
		Say(isHigh ? "fa_sniff" : "ch_fx_breathingafraid");
}
