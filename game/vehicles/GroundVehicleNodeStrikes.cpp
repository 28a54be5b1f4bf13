/*
 * Runs one air or mortar strike at a time against the vehicle. The script set beforehand decides
 * the kind. A request spawns a target node that is fastened to the vehicle and told to start, and
 * a reset marks that node for deletion so that the next request gets through.
 */
#include "game/vehicles/GroundVehicleNode.h"

#include "engine/scene/level/Environment.h"
#include "game/flow/campaign/GameData.h"
#include "game/vehicles/strikes/TargetNode.h"

void GroundVehicleNode::SetAirScript(const char *script)
{
	m_sStrikeScript = script;
	m_bStrikeAvailable = true;
}

bool GroundVehicleNode::IsMortarStrike() const
{
	// The match is case-sensitive, and a script without this word, even an empty one, means a
	// helicopter.
	return m_sStrikeScript.find("mortar") != std::string::npos;
}

TargetNode *GroundVehicleNode::GetStrikeTarget() const
{
	return static_cast<TargetNode *>(m_pStrikeTarget.Get());
}

void GroundVehicleNode::RequestAirstrike()
{
	// The target outlives the request and blocks further ones until ResetStrike lets go of it.
	if (m_pStrikeTarget)
		return;
	m_pStrikeTarget = gEnvironment->AddNode("target", "dyntarget", GetScene());
	m_bStrikeAvailable = false;

	TargetNode &target = *GetStrikeTarget();
	target.Place(m_World);
	target.AttachToBone(this, m_File.aMounts.empty() ? Attachment::NO_BONE : m_File.aMounts[0].mountBone.nBone);
	target.SetOriginatingNode(this);
	target.SetStrike(IsMortarStrike() ? STRIKE_BY_MORTAR : STRIKE_BY_HELICOPTER, m_sStrikeScript);
	if (IsMortarStrike())
		target.RequestMortarstrike();
	else
		target.RequestAirstrike();
}

void GroundVehicleNode::ResetStrike()
{
	gGameData->SetAirstrikeCallInProgress(false);
	m_bStrikeAvailable = true;
	if (Node *target = m_pStrikeTarget.Get())
		target->MarkForDeletion(); // it may be the one who tells us
	m_pStrikeTarget = nullptr;
}

bool GroundVehicleNode::AirStrikeInProgress() const
{
	return GetStrikeTarget() && GetStrikeTarget()->IsStrikePending();
}
