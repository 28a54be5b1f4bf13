#include "game/characters/SkinnedCharacterNode.h"

#include "game/flow/campaign/GameData.h"
#include "game/vehicles/GroundVehicleNode.h"
#include "game/vehicles/strikes/TargetNode.h"

namespace
{
// The target on which the strike is now under way; null when the node offers none of that kind.
TargetNode *RequestStrike(Node *on, bool byMortar)
{
	if (GroundVehicleNode *vehicle = GroundVehicleNode::From(on); vehicle && vehicle->IsStrikeAvailable())
	{
		vehicle->RequestAirstrike();
		return vehicle->GetStrikeTarget();
	}
	auto *target = dynamic_cast<TargetNode *>(on);
	if (!target || target->IsStrikePending())
		return nullptr;
	byMortar ? target->RequestMortarstrike() : target->RequestAirstrike();
	return target->IsStrikePending() ? target : nullptr;
}
} // namespace

void SkinnedCharacterNode::CallStrike(Node *on, bool byMortar)
{
	uint32_t &strikesLeft = gGameData->GetSupport().airStrikesLeft;
	TargetNode *target = strikesLeft > 0 ? RequestStrike(on, byMortar) : nullptr;
	if (!target)
		return;
	m_Orders.m_pStrikeTarget = target;
	--strikesLeft;
	gGameData->SetAirstrikeCallInProgress(true);
	if (byMortar)
		gGameData->PostTimeTagEvent(EVENT_STRIKE_REQUESTED, "", NO_PLAYER, 0);
	gGameData->AdjustRating(GetTeamMember(), RATING_STRIKE_CALLED);
}

void SkinnedCharacterNode::CancelStrike()
{
	auto *target = static_cast<TargetNode *>(m_Orders.m_pStrikeTarget.Get());
	if (!target || !target->CallerDied())
		return;
	if (GroundVehicleNode *vehicle = GroundVehicleNode::From(target->GetOriginatingNode()))
		vehicle->ResetStrike();
	m_Orders.m_pStrikeTarget = nullptr;
}
