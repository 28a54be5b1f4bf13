#include "game/ai/squads/Team.h"

#include "engine/foundation/KRMath.h"
#include "game/ai/places/DoorwayNode.h"
#include "game/characters/TeamMembers.h"
#include "game/tactics/squad/TacticTakeDown.h"

int32_t Team::GetLeadersSide() const
{
	const SkinnedCharacterNode *leader = GetMember(0);
	return leader && m_TakeDown.pDoorway ? m_TakeDown.pDoorway.Get()->GetCurrentSide(leader->GetPos()) : 0;
}

void Team::RefreshTakeDown()
{
	static constexpr float A_STEP_IN = 60;
	const SkinnedCharacterNode *leader = GetMember(0);
	DoorwayNode *doorway = m_TakeDown.pDoorway.Get();
	if (m_TakeDown.bLeaderEnteredRoom || !leader || !doorway || leader->IsInvisible() ||
	    GetLeadersSide() == m_TakeDown.nSide)
		return;

	// Beyond the wall, but did he come through the door or round the house?
	const DoorwayNode::Corners corners = doorway->GetDoorPoints();
	const KRVECTOR3 sill = Flat(corners[3] - corners[0]);
	const KRVECTOR3 way = leader->GetPos() - corners[0];
	const float along = Dot(way, sill), behind = std::abs(Dot(way, doorway->GetTakeDownFacingVector()));
	const TakeDownPoint *corner = doorway->GetTakeDownGoToPoint(m_TakeDown.nSide * DoorwayNode::POINTS_PER_SIDE);
	const bool isInRoom = corner && corner->GetScene() == leader->GetScene();
	if (along > 0 && along < LengthSquared(sill) && (isInRoom || behind < A_STEP_IN))
		m_TakeDown.bLeaderEnteredRoom = m_TakeDown.bGo = true;
}

int32_t Team::GetTakeDownLeaderStackPoint() const
{
	static constexpr float ON_THE_POINT = 40;
	const SkinnedCharacterNode *leader = GetMember(0);
	DoorwayNode *doorway = m_TakeDown.pDoorway.Get();
	int32_t nearest = TakeDown::NO_STACK_POINT;
	float least = ON_THE_POINT;
	for (int32_t place = 0; leader && doorway && place < DoorwayNode::POINTS_PER_SIDE; ++place)
	{
		if (place >= doorway->GetCurrentTakeDownPoint(m_TakeDown.nSide))
			break;
		const TakeDownPoint *point =
		    doorway->GetTakeDownStackPoint(m_TakeDown.nSide * DoorwayNode::POINTS_PER_SIDE + place);
		if (const float distance = Length(Flat(point->position - leader->GetPos())); distance < least)
		{
			nearest = place;
			least = distance;
		}
	}
	return nearest == DoorwayNode::POINTS_PER_SIDE - 1 ? TakeDown::NO_STACK_POINT
	                                                   : nearest; // in the last he displaces nobody
}

bool Team::GetTakeDownPointStacked() const
{
	if (!m_TakeDown.pDoorway || !GetMember(0) || GetTakeDownLeaderStackPoint() == 0)
		return true;
	for (const SkinnedCharacterNode *mate : GetMembers())
	{
		if (GetTacticOf(*mate) != TACTIC_TAKE_DOWN)
			continue;
		if (const auto *tactic = static_cast<TacticTakeDown *>(mate->GetAI()->GetTactic());
		    tactic->GetStackPoint() == 0)
			return tactic->IsStacked();
	}
	return true;
}

void Team::TakedownStackerArrives()
{
	m_TakeDown.bStackerArrived |= GetMember(0) && !GetMember(0)->GetAI();
}
