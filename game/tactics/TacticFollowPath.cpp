#include "game/tactics/TacticFollowPath.h"

#include "engine/foundation/Random.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/tactics/TacticCivilian.h"

#include <set>

namespace
{
enum GaitMode : uint32_t
{
	GAIT_WALK,
	GAIT_SNEAK,
	GAIT_SPRINT,
	GAIT_CROUCH
};

bool NamesTactic(const PathBranch &link)
{
	return link.action != PathBranch::NO_ACTION && link.action != TACTIC_NONE;
}

int32_t CountPoints(int32_t start)
{
	std::set<int32_t> seen; // a path may close
	for (int32_t point = start; point != NO_POINT && seen.insert(point).second;)
		point = gPathManager->GetNextPathPoint(point).index;
	return static_cast<int32_t>(seen.size());
}
} // namespace

void TacticFollowPath::Init(KRAbsoluteTime now)
{
	Tactic::Init(now);
	m_nStartPoint = m_Character.GetPathPoint();
	if (m_nStartPoint == NO_POINT)
		return m_AI.SetWantedTactic(NO_TACTIC);
	if (const PathBranch *first = gPathManager->GetPathBranch(m_nStartPoint, 0); first && NamesTactic(*first))
		m_dwReaction = first->action;
	m_nPointCount = CountPoints(m_nStartPoint) + 1;
	m_vWaitFacing = m_Character.GetFacingVector();
	GoToNextPoint();
}

void TacticFollowPath::DecideTactic(KRAbsoluteTime)
{
	constexpr float THREATENING = 0.3f;
	if (ReactToGrenade())
		return;
	if (GetSurity() > THREATENING || m_Character.GetWounds().GetShotStress() > THREATENING)
	{
		if (m_dwReaction != m_nPathType) // else he goes on, and keeps what the path's end has told him
			m_AI.SetWantedTactic(m_dwReaction);
	}
	else if (GetTeam() && GetTeam()->IsOn(SIDE_CIVILIAN) && TacticCivilian::HasCauseForFright(m_AI))
		m_AI.SetWantedTactic(TACTIC_CIVILIAN);
}

void TacticFollowPath::Refresh(KRAbsoluteTime now)
{
	AttackIfPossible(now);
	if (m_bWaiting && m_tWaitUntil < now)
	{
		if (NamesTactic(m_Arrival))
			return m_AI.SetWantedTactic(m_Arrival.action);
		GoToNextPoint();
	}
	else if (m_bWaiting && !m_AI.GetAimTarget())
		m_AI.SetLookInDirection(m_vWaitFacing);
	Tactic::Refresh(now);
}

void TacticFollowPath::ArrivedAtDestination(KRAbsoluteTime now)
{
	Tactic::ArrivedAtDestination(now);
	if (m_Arrival.wait <= 0)
		return GoToNextPoint();
	m_bWaiting = true;
	m_tWaitUntil = now + KRAbsoluteTime::FromSeconds(m_Arrival.wait);
	m_vWaitFacing = m_Character.GetFacingVector();
}

void TacticFollowPath::GoToNextPoint()
{
	m_bWaiting = false;
	const PathManager::Step next = ChooseNextPoint(m_Character.GetPathPoint());
	if (!next)
		return;
	m_Arrival = next.arrival ? *next.arrival : PathBranch{.wait = m_Arrival.wait};
	if (next.arrival)
		SetGait(m_Arrival.mode);
	m_Character.SetPathPoint(next.index);
	KRVECTOR3 place = next.point->position;
	WalkTo(place, next.point->GetScene());
}

PathManager::Step TacticFollowPath::ChooseNextPoint(int32_t current)
{
	if (m_nPathType == TACTIC_PATH_BACK_AND_FORTH)
		return StepBackAndForth(current);
	if (m_nPathType == TACTIC_PATH_RANDOM)
		return JumpAhead(current);
	const PathManager::Step next = gPathManager->GetNextPathPoint(current);
	if (next || m_nPathType == TACTIC_PATH_ONCE)
		return next;
	return gPathManager->GetPreviousPathPoint(gPathManager->GetNextPathPoint(m_nStartPoint).index); // the first again
}

PathManager::Step TacticFollowPath::StepBackAndForth(int32_t current)
{
	const auto step = [&]
	{ return m_bGoingBack ? gPathManager->GetPreviousPathPoint(current) : gPathManager->GetNextPathPoint(current); };
	if (!step())
		m_bGoingBack = !m_bGoingBack;
	const PathManager::Step next = step();
	if (next.index == m_nStartPoint)
		m_bGoingBack = false;
	return next;
}

PathManager::Step TacticFollowPath::JumpAhead(int32_t current) const
{
	for (int32_t steps = static_cast<int32_t>(RandomShare() * m_nPointCount); steps >= 0; --steps)
	{
		const PathManager::Step next = gPathManager->GetNextPathPoint(current);
		current = next ? next.index : m_nStartPoint;
	}
	return {current, gPathManager->CurrentPathPointInfo(current), gPathManager->GetPathBranch(current, 0)};
}

void TacticFollowPath::SetGait(uint32_t mode)
{
	if (mode == GAIT_SNEAK)
		SetSneaking(true);
	if (mode == GAIT_CROUCH)
		Crouch();
	else if (mode < GAIT_CROUCH)
		Stand();
	SetSprinting(mode == GAIT_SPRINT);
}
