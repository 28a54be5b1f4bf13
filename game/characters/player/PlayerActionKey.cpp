#include "game/characters/player/PlayerOrders.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/foundation/KRMath.h"
#include "engine/mesh/nodes/ActionNode.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/scene/nodes/LadderNode.h"
#include "game/ai/TacticCode.h"
#include "game/ai/places/DoorwayNode.h"
#include "game/ai/squads/LookedAt.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/HalvecsViewPort.h"
#include "game/vehicles/GroundVehicleNode.h"
#include "game/weapons/WeaponNode.h"

namespace
{
void PlayTakeDownMusic(const Team &team)
{
	static constexpr float FADE_SECONDS = 0.5f, VOLUME = 0.8f;
	static constexpr uint32_t PRIORITY = 9;
	const DoorwayNode *doorway = team.GetTakeDown().pDoorway.Get();
	if (!doorway || !gAudioManager->PlayMusic(doorway->GetMusicName().c_str(), FADE_SECONDS, PRIORITY, VOLUME, 0))
		gAudioManager->PlayMusic("mus_takedown_base", FADE_SECONDS, PRIORITY, VOLUME, 0);
}

// What the reticle promises to his hands. If the key does nothing yet, he has to step nearer.
bool IsForHands(ReticleContext context)
{
	return context == CONTEXT_DOORWAY || context == CONTEXT_BODY || context == CONTEXT_LADDER ||
	       context == CONTEXT_USABLE_VEHICLE || context == CONTEXT_WEAPON || context == CONTEXT_SURRENDERING;
}
} // namespace

void PlayerOrders::ActionKey()
{
	HalvecsViewPort *view = HalvecsViewPort::FindFollowing(&m_Man);
	if (m_Man.GetCarrier())
		m_Man.ExecuteCommand(COMMAND_DETACH, RELEASED);
	else if (IsTakeDownWaitingForHim())
		StartTakeDown();
	else if (Node *node = view ? view->GetCursorOverNode() : nullptr)
	{
		const ReticleContext context = view->GetReticleContext();
		if (UseNode(*node, view->GetCursorOverDistance()))
			view->TakeBackMessage("out_of_reach");
		else if (IsForHands(context) || IsBesideLadder()) // with a mate before it
			m_Man.ShowGameMessage("out_of_reach");
	}
	else if (view && IsAtLockedDoor())
		m_Man.ShowGameMessage("door_locked");
	else if (IsBesideLadder())
		m_Man.ShowGameMessage("out_of_reach");
}

// The reticle takes no notice of one. Some open only to whoever is near, so he is told from a few steps off.
bool PlayerOrders::IsAtLockedDoor() const
{
	constexpr float A_FEW_STEPS = 200;
	const std::optional<LookedAt> place = m_Man.GetFirstPerson().GetLookAtPoint();
	const auto *doorway = place ? dynamic_cast<const DoorwayNode *>(place->pNode) : nullptr;
	return doorway && doorway->IsLocked() && Distance(place->vPoint, m_Man.GetPos()) < A_FEW_STEPS;
}

// Behind it, say, where its rungs can be touched and not climbed.
bool PlayerOrders::IsBesideLadder() const
{
	constexpr float NEAR = 100;
	bool found = false;
	if (!m_Man.GetScene()) // as those of whom others are copies, whom a script's broadcast reaches too
		return false;
	m_Man.GetScene()->ForEachNode(
	    [&](const Node &node)
	    {
		    const auto *ladder = dynamic_cast<const LadderNode *>(&node);
		    if (!ladder)
			    return;
		    const KRVECTOR3 way = m_Man.GetPos() - ladder->GetPos();
		    found |= way.z > 0 && way.z < ladder->GetHeight() + NEAR && Length(Flat(way)) < NEAR;
	    });
	return found;
}

bool PlayerOrders::IsTakeDownWaitingForHim() const
{
	const Team *team = m_Man.GetTeam();
	return team && team->GetLeader() == &m_Man && team->GetNumMembersInTactic(TACTIC_TAKE_DOWN) > 1 &&
	       !team->GetTakeDown().bGo;
}

void PlayerOrders::StartTakeDown()
{
	Team &team = *m_Man.GetTeam();
	if (!team.GetTakeDownPointStacked())
		return m_Man.ShowGameMessage("takedown_wait");
	PlayTakeDownMusic(team);
	team.GetTakeDown().bGo = true;
	m_Man.Speak("takedown_gogogo");
}

bool PlayerOrders::UseNode(Node &node, float distance)
{
	const std::string name = node.GetName(); // a weapon may not outlive being picked up
	const auto *action = dynamic_cast<const ActionNode *>(&node);
	const SkinnedCharacterNode *other = SkinnedCharacterNode::From(&node);
	GroundVehicleNode *vehicle = GroundVehicleNode::From(&node);
	if (other)
		return !other->IsPlayer() && UseCharacter(*other, distance);

	if (node.IsNodeOfType(NODECLASS_DOORWAY) && distance <= REACH)
		m_Man.ExecuteCommand(COMMAND_OPEN_DOOR, name.c_str());
	else if (node.IsNodeOfType(NODECLASS_LADDER) && node.InRadius(m_Man.GetPos(), LADDER_REACH))
		m_Man.ExecuteCommand(COMMAND_GET_ON_LADDER, name.c_str());
	else if (node.IsNodeOfType(NODECLASS_WEAPON) && distance <= REACH)
		m_Man.ExecuteCommand(COMMAND_PICK_UP, name.c_str());
	else if (action && !action->GetActionText().starts_with("refi")) // a refill is had by walking up to it
		m_Man.ExecuteCommand(COMMAND_USE_ACTION_NODE, name.c_str());
	else if (vehicle && distance <= REACH && m_Man.GetSeat().CanGetBehindGun(*vehicle))
		m_Man.ExecuteCommand(COMMAND_TAKE_VEHICLE, name.c_str());
	else
		return false;
	return true;
}

bool PlayerOrders::UseCharacter(const SkinnedCharacterNode &other, float distance)
{
	const bool givesUp = other.GetAnimState().IsSurrendering() || other.GetAnimState().IsCowering();
	if (other.GetWounds().GetHealth() > 0 && givesUp && m_Man.IsHostileTo(other) && distance <= REACH_TO_RESTRAIN)
		m_Man.ExecuteCommand(COMMAND_RESTRAIN, other.GetName());
	else if (other.GetWounds().GetHealth() <= 0 && distance <= REACH)
	{
		m_Man.ExecuteCommand(COMMAND_PILLAGE, other.GetName());
		HalvecsViewPort::FindFollowing(&m_Man)->ClearCursorOverNode();
	}
	else
		return false;
	return true;
}
