#include "game/characters/SkinnedCharacterNode.h"

#include "engine/foundation/KRMath.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/scene/nodes/LadderNode.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/tactics/Tactic.h"
#include "game/vehicles/GroundVehicleNode.h"

namespace
{
constexpr float LADDER_TOP_REACH = 10;   // he steps off when his hip is so near the top
constexpr float LADDER_BOTTOM_SLACK = 5; // or his feet so far below the foot
constexpr float TRANSPORT_DISTANCE = 50000, TRANSPORT_LIFT = 40;
constexpr float TRANSPORT_CLEARANCE = 1.1f; // in radii of his sphere
} // namespace

// ---- Ladders

bool SkinnedCharacterNode::StartGetOnLadder(const char *name)
{
	LadderNode *ladder = name ? FindHandler<LadderNode>(name) : nullptr;
	if (!ladder || m_pLadder || !m_Arms.CanEquip() || !TakePlaceOn(*ladder))
		return false;

	m_pLadderPending = ladder;
	const bool hadWeapon = m_Arms.GetEquippedWeapon();
	m_Optics.Zoom(false);
	m_Arms.PutAway();
	if (hadWeapon && m_AnimState.IsEquipped())
		DoInputAnimStateDesired(REQUEST_CLIMB); // he gets on when the animation has put the weapon away
	else
		FinishGetOnLadder(*ladder);
	return true;
}

bool SkinnedCharacterNode::TakePlaceOn(LadderNode &ladder)
{
	return ladder.IsClimbedBy(*this) || ladder.CharacterGetsOn(this);
}

void SkinnedCharacterNode::FinishGetOnLadder(LadderNode &ladder)
{
	if (!TakePlaceOn(ladder))
		return;
	m_Optics.Zoom(false);

	const KRVECTOR3 foot = ladder.GetPos(), top = foot + WORLD_UP * ladder.GetHeight();
	const KRVECTOR3 hip = WORLD_UP * HIP_ABOVE_FEET.z;
	const bool atTop = DistanceSquared(GetPos(), top) <= DistanceSquared(GetPos(), foot);
	const KRVECTOR3 back = -ladder.GetTransform().GetRow(1);
	// Across first and then down, so that he passes through a hatch's portal and not beside it
	SetTransform(MatrixFromRows(Cross(back, WORLD_UP), back, WORLD_UP, Flat(foot) + WORLD_UP * GetPos().z));
	UpdateOldMatrix();
	SetPos(atTop ? top - hip : foot + hip);

	m_pLadder = &ladder;
	m_pLadderPending = nullptr;
	m_Facing.m_fYawInput = 0;
	SetFloating(true);
	DoInputAnimStateDesired(REQUEST_CLIMB); // which stops his legs
}

void SkinnedCharacterNode::LeaveLadderAtItsEnds()
{
	const LadderNode &ladder = *m_pLadder.Get();
	const float height = GetPos().z - ladder.GetPos().z;
	if (height + LADDER_TOP_REACH > ladder.GetHeight())
		m_Controls.InputGetOffLadder(true);
	else if (height - HIP_ABOVE_FEET.z + LADDER_BOTTOM_SLACK < 0 && !(m_pAI && GetAI()->IsGoingUpLadder()))
		m_Controls.InputGetOffLadder(false);
}

// Wherever on it he is, or on his way to it
void SkinnedCharacterNode::LetGoOfLadder()
{
	for (LadderNode *ladder : {m_pLadder.Get(), m_pLadderPending.Get()})
		if (ladder)
			ladder->CharacterGetsOff(this);
}

// ---- Whatever carries him

void SkinnedCharacterNode::DetachFrom(bool placeAtExit)
{
	m_Seat.Leave(placeAtExit);
	CharacterBody::DetachFrom();
	SetLowerBodyVisible(true);
}

KRVECTOR3 SkinnedCharacterNode::GetPlaceOnFoot() const
{
	if (const GroundVehicleNode *vehicle = m_Seat.GetMyVehicle())
		return VehicleSeat::FindExit(*vehicle);
	return m_Footing.m_vRestorePos ? *m_Footing.m_vRestorePos + HIP_ABOVE_FEET : GetPos();
}

// ---- Cover

void SkinnedCharacterNode::SelectCoverPoint(CoverPoint *point)
{
	if (point == m_pCoverPoint)
		return;
	if (CoverPoint *old = std::exchange(m_pCoverPoint, nullptr))
	{
		if (Tactic *tactic = m_pAI ? GetAI()->GetTactic() : nullptr)
			tactic->UnselectCover();
		if (old->occupant.Get() == this)
			old->occupant = nullptr;
	}
	m_pCoverPoint = point;
	if (point)
		point->occupant = this;
}

// ---- For those who test levels

bool SkinnedCharacterNode::Transport()
{
	const KRVECTOR3 eye = GetFirstPersonCameraPos(), look = GetLookDirection();
	const auto hit = gEnvironment->SphereIntersectsAnything(
	    GetScene(), {eye, look * TRANSPORT_DISTANCE, 0, SWEEP_COLLIDEABLE, this});
	if (!hit)
		return false;
	const float distance = TRANSPORT_DISTANCE * hit->fraction - TRANSPORT_CLEARANCE * GetBSphereRadius();
	SetPos(eye + look * distance + WORLD_UP * TRANSPORT_LIFT);
	return true;
}
