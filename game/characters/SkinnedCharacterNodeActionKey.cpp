#include "game/characters/SkinnedCharacterNode.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/mesh/nodes/ActionNode.h"
#include "game/ai/places/DoorwayNode.h"
#include "game/ai/squads/Team.h"
#include "game/flow/HalvecsApp.h"
#include "game/flow/HalvecsViewPort.h"
#include "game/tactics/TacticCode.h"
#include "game/vehicles/GroundVehicleNode.h"
#include "game/weapons/WeaponNode.h"

#include <cmath>

namespace
{
constexpr float REACH = 100, REACH_TO_RESTRAIN = 80, LADDER_REACH = 45;
constexpr float HIGHEST_STEP_TO_GUN = 50;

void PlayTakeDownMusic(const Team &team)
{
	static constexpr float FADE_SECONDS = 0.5f, VOLUME = 0.8f;
	static constexpr uint32_t PRIORITY = 9;
	const DoorwayNode *doorway = team.GetTakeDown().pDoorway.Get();
	if (!doorway || !gAudioManager->PlayMusic(doorway->GetMusicName().c_str(), FADE_SECONDS, PRIORITY, VOLUME, 0))
		gAudioManager->PlayMusic("mus_takedown_base", FADE_SECONDS, PRIORITY, VOLUME, 0);
}
} // namespace

void SkinnedCharacterNode::ActionKey()
{
	HalvecsViewPort *view = gHalvecsApp->FindViewPort(this);
	if (GetCarrier())
		ExecuteCommand(COMMAND_DETACH, RELEASED);
	else if (IsTakeDownWaitingForHim())
		StartTakeDown();
	else if (Node *node = view ? view->GetCursorOverNode() : nullptr)
		UseNode(*node, view->GetCursorOverDistance());
}

bool SkinnedCharacterNode::IsTakeDownWaitingForHim() const
{
	const Team *team = GetTeam();
	return team && team->GetLeader() == this && team->GetNumMembersInTactic(TACTIC_TAKE_DOWN) > 1 &&
	       !team->GetTakeDown().bGo;
}

void SkinnedCharacterNode::StartTakeDown()
{
	Team &team = *GetTeam();
	if (!team.GetTakeDownPointStacked())
		return;
	PlayTakeDownMusic(team);
	team.GetTakeDown().bGo = true;
	Speak("takedown_gogogo");
}

void SkinnedCharacterNode::UseNode(Node &node, float distance)
{
	const std::string name = node.GetName(); // a weapon may not outlive being picked up
	const auto *action = dynamic_cast<const ActionNode *>(&node);
	if (node.IsNodeOfType(NODECLASS_DOORWAY) && distance <= REACH)
		ExecuteCommand(COMMAND_OPEN_DOOR, name.c_str());
	else if (node.IsNodeOfType(NODECLASS_LADDER) && node.InRadius(GetPos(), LADDER_REACH))
		ExecuteCommand(COMMAND_GET_ON_LADDER, name.c_str());
	else if (node.IsNodeOfType(NODECLASS_WEAPON) && distance <= REACH)
		ExecuteCommand(COMMAND_PICK_UP, name.c_str());
	else if (action && !action->GetActionText().starts_with("refi")) // a refill is had by walking up to it
		ExecuteCommand(COMMAND_USE_ACTION_NODE, name.c_str());
	else if (const SkinnedCharacterNode *other = From(&node); other && !other->IsPlayer())
		UseCharacter(*other, distance);
	else if (GroundVehicleNode *vehicle = GroundVehicleNode::From(&node); vehicle && distance <= REACH)
		UseVehicle(*vehicle);
}

bool SkinnedCharacterNode::CanGetBehindGun(const GroundVehicleNode &vehicle) const
{
	return vehicle.IsUsable() && std::abs(vehicle.GetPos().z - GetPos().z) < HIGHEST_STEP_TO_GUN &&
	       vehicle.CanMountGun(*this);
}

void SkinnedCharacterNode::UseVehicle(GroundVehicleNode &vehicle)
{
	if (CanGetBehindGun(vehicle))
		ExecuteCommand(COMMAND_TAKE_VEHICLE, vehicle.GetName());
}

void SkinnedCharacterNode::UseCharacter(const SkinnedCharacterNode &other, float distance)
{
	const bool givesUp = other.GetAnimState().IsSurrendering() || other.GetAnimState().IsCowering();
	if (other.GetHealth() > 0 && givesUp && IsHostileTo(other) && distance <= REACH_TO_RESTRAIN)
		ExecuteCommand(COMMAND_RESTRAIN, other.GetName());
	else if (other.GetHealth() <= 0 && distance <= REACH)
	{
		ExecuteCommand(COMMAND_PILLAGE, other.GetName());
		gHalvecsApp->FindViewPort(this)->ClearCursorOverNode();
	}
}
