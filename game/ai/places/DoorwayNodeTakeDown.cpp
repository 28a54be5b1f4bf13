/*
 * Places, edits and stores the points from which a squad takes the room behind a doorway. A side's
 * eight points fill in a fixed order, four stack then four go-to, so its count in m_anPlaced alone
 * tells which are placed. Editing goes through FindTakeDownPoint, which checks the index and looks
 * up a scene that was missing before. In the editor a used point gets a marker, which writes its
 * moves back through the SetTakeDownNode methods.
 */
#include "game/ai/places/DoorwayNode.h"

#include "engine/foundation/KRMath.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/ai/places/MarkerNodes.h"

#include <algorithm>

namespace
{
constexpr float GRENADE_STEP = 30; // away from the wall that the stack stands along

// Which of a side's eight points it is, in the order of placing
int32_t GetTurn(int32_t index, bool goTo)
{
	// Index 5 is turn 1 as a stack point and turn 5 as a go-to point, so a turn compares directly
	// with the side's count.
	return index % DoorwayNode::POINTS_PER_SIDE + (goTo ? DoorwayNode::POINTS_PER_SIDE : 0);
}
} // namespace

KRVECTOR3 DoorwayNode::GetTakeDownPos() const
{
	return GetPos() - GetFacingVector() * (m_vSize.x / 2);
}

KRVECTOR3 DoorwayNode::GetTakeDownFacingVector() const
{
	return Cross(WORLD_UP, GetFacingVector());
}

int32_t DoorwayNode::GetCurrentSide(KRVECTOR3 position) const
{
	// A position exactly in the plane of the opening counts as side 0.
	return Dot(GetTakeDownFacingVector(), position - GetTakeDownPos()) > 0;
}

// A point beyond a portal has found no scene if the doorway was loaded first.
TakeDownPoint *DoorwayNode::FindTakeDownPoint(int32_t index, bool goTo)
{
	// Callers loop until this null, so it also ends their walk after index 7.
	if (index < 0 || index >= std::ssize(m_aGoToPoints))
		return nullptr;
	TakeDownPoint &point = (goTo ? m_aGoToPoints : m_aStackPoints)[index];
	// Turns at or above the count were not placed and must stay without a scene. For the others
	// the lookup is repeated at each call until it succeeds.
	if (!point.IsUsed() && GetTurn(index, goTo) < m_anPlaced[index / POINTS_PER_SIDE])
		point.scene = gEnvironment->GetLevel().GetScene(m_sOtherScene.c_str());
	return &point;
}

TakeDownPoint *DoorwayNode::GetTakeDownStackPoint(int32_t index)
{
	return FindTakeDownPoint(index, false);
}

TakeDownPoint *DoorwayNode::GetTakeDownGoToPoint(int32_t index)
{
	return FindTakeDownPoint(index, true);
}

KRVECTOR3 DoorwayNode::GetTakeDownGrenadeStackPoint(bool side) const
{
	const TakeDownPoint *stack = &m_aStackPoints[side ? POINTS_PER_SIDE : 0];
	const KRVECTOR3 fromWall = GetTakeDownFacingVector() * (side ? 1 : -1);
	// Above 0.5 the second place lies within 60 degrees of straight out from the wall. The stack
	// then does not run along the wall, and its first place serves unchanged.
	const bool standsOut = Dot(fromWall, Normalized(stack[1].position - stack[0].position)) > 0.5f;
	return standsOut ? stack[0].position : stack[0].position + fromWall * GRENADE_STEP;
}

void DoorwayNode::CalculateGoToPointSides()
{
	for (int32_t index = 0; TakeDownPoint *point = GetTakeDownGoToPoint(index); ++index)
	{
		// Negative towards the hinge: 10 units from the middle that way gives -10. The comparison
		// below is mirrored for side 1, and a point level with the middle gets true on either
		// side.
		const float fromHinge = Dot(Flat(GetFacingVector()), GetTakeDownPos() - point->position);
		point->assigned = false;
		if (point->IsUsed())
			point->hingeSide = index < POINTS_PER_SIDE ? fromHinge <= 0 : fromHinge >= 0;
	}
}

bool DoorwayNode::AddTakeDownPoint(int32_t side, const PlacedPoint &point, KRVECTOR3 direction)
{
	int32_t &placed = m_anPlaced[side == 1];
	if (placed == 2 * POINTS_PER_SIDE)
		return false;
	const bool goTo = placed >= POINTS_PER_SIDE;
	// With 5 placed on side 1 this gives index 5 % 4 + 4 = 5, a go-to point, and the count becomes
	// 6. The kind is chosen above, before the count goes up.
	const int32_t index = placed++ % POINTS_PER_SIDE + (side == 1 ? POINTS_PER_SIDE : 0);
	*FindTakeDownPoint(index, goTo) = {point, direction, false, false, nullptr};
	CreateTakeDownNode(index, goTo);
	return true;
}

void DoorwayNode::CreateTakeDownNode(int32_t index, bool goTo)
{
	TakeDownPoint &point = *FindTakeDownPoint(index, goTo);
	if (!gEditor || !point.IsUsed())
		return;
	const std::string name = std::string(GetName()) + (goTo ? "-goto" : "-stack") + std::to_string(index);
	TakeDownNode &marker =
	    MarkerNode::Create<TakeDownNode>(name, index, point, goTo ? point.direction : KRVECTOR3{0, 1, 0});
	// Only now can the marker write back, after Create has put it in place.
	marker.SetDoorway(this, goTo);
	point.marker = &marker;
}

void DoorwayNode::RemoveTakeDownPoint(int32_t index, bool goTo)
{
	if (!gEditor || !FindTakeDownPoint(index, goTo))
		return;
	const int32_t side = index / POINTS_PER_SIDE;
	// Removing stack point 2 of a side with 6 placed lowers the count to 2 and clears turns 2 to
	// 7. A turn beyond the count leaves the count alone.
	m_anPlaced[side] = std::min(m_anPlaced[side], GetTurn(index, goTo));
	for (int32_t turn = m_anPlaced[side]; turn < 2 * POINTS_PER_SIDE; ++turn)
	{
		TakeDownPoint &point =
		    *FindTakeDownPoint(side * POINTS_PER_SIDE + turn % POINTS_PER_SIDE, turn >= POINTS_PER_SIDE);
		// Detached first, so that deleting this marker later does not remove a point placed here
		// since.
		if (TakeDownNode *marker = point.marker.Get())
			marker->SetDoorway(nullptr, false);
		point = {};
	}
}

void DoorwayNode::SetTakeDownNodePosition(int32_t index, bool goTo, KRVECTOR3 position)
{
	if (TakeDownPoint *point = FindTakeDownPoint(index, goTo))
		point->position = position;
}

void DoorwayNode::SetTakeDownNodeDirection(int32_t index, bool goTo, KRVECTOR3 direction)
{
	if (TakeDownPoint *point = FindTakeDownPoint(index, goTo); point && goTo)
		point->direction = direction;
}

void DoorwayNode::SetTakeDownNodeScene(int32_t index, bool goTo, KRSceneContainer *scene)
{
	if (TakeDownPoint *point = FindTakeDownPoint(index, goTo))
		point->scene = scene;
}

void DoorwayNode::ListTakeDownPoints(Record &record)
{
	record(m_anPlaced);
	// The counts come before the points because FindTakeDownPoint relies on them. A loaded count
	// outside 0..8 would break the indexing in AddTakeDownPoint.
	for (int32_t &placed : m_anPlaced)
		placed = std::clamp(placed, 0, 2 * POINTS_PER_SIDE);
	for (const bool goTo : {false, true})
		for (int32_t index = 0; TakeDownPoint *point = FindTakeDownPoint(index, goTo); ++index)
		{
			record(SceneOf(*point));
			if (goTo)
				record(point->direction);
			record(point->position);

			// One name serves all points in another scene; if they were in several, the last one
			// listed would win.
			if (record.IsLoading())
				CreateTakeDownNode(index, goTo);
			else if (point->IsUsed() && point->GetScene() != GetScene())
				m_sOtherScene = point->GetScene()->GetResourceName();
		}
}
