#include "game/tactics/squad/TacticCorpsman.h"

#include "engine/foundation/KRMath.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/scene/level/Environment.h"
#include "engine/script/TimeManager.h"
#include "engine/settings/KRLanguageStrings.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/HalvecsApp.h"
#include "game/weapons/WeaponNode.h"

#include <algorithm>

namespace
{
// Whoever is right beside the player or at his feet is drawn, wherever he looks.
bool IsSeen(const SkinnedCharacterNode &character)
{
	constexpr uint32_t MOST_VIEWS = 2;
	constexpr float WIDEST_VIEW = 0.5f; // the cosine of 60 degrees to either side
	return gdwFrameCount - character.GetLastRenderedFrame() < MOST_VIEWS &&
	       Dot(Normalized(character.GetPos() - gCamera->GetPos()), gCamera->GetViewVector()) > WIDEST_VIEW;
}

bool IsToBeFetched(const SkinnedCharacterNode &member)
{
	return member.GetWounds().GetHealth() <= 0 && !member.IsHumanPlayer(); // a player is never carried off
}

bool IsAnyFallenSeen(const Team &team)
{
	return std::ranges::any_of(team.GetMembers(), [](const SkinnedCharacterNode *member)
	                           { return IsToBeFetched(*member) && IsSeen(*member); });
}
} // namespace

void TacticCorpsman::Init(KRAbsoluteTime now)
{
	Tactic::Init(now);
	SetFidgeting(false);
}

bool TacticCorpsman::Summon(Team &team)
{
	SkinnedCharacterNode *patient = team.GetUnhealthiestMember();
	if (patient == m_pPatient.Get())
		return false;
	m_Character.DoInputAnimStateDesired(REQUEST_STOP_KNEELING);
	Stand();
	m_Character.MakeTrackable();
	m_Character.SetVisible(true);
	LookAround();
	m_AI.StopMovingToDestination();

	m_pCallers = &team;
	m_pPatient = patient;
	m_vPatientPos = m_vDestination = patient ? patient->GetPos() : KRVECTOR3{};
	m_tSummoned = gTimeManager->GetGameTime();
	m_bAtPatient = false;
	return true;
}

void TacticCorpsman::Refresh(KRAbsoluteTime now)
{
	constexpr KRAbsoluteTime LONGEST_WAY{45000};
	Tactic::Refresh(now);
	SkinnedCharacterNode *patient = m_pPatient.Get();
	Team *callers = m_pCallers.Get();
	const bool isSeen = IsSeen(m_Character) || (callers && IsAnyFallenSeen(*callers));
	// A wreck can bar his way for good, and no map ends while a man lies there. Unwatched, he is taken to get round it.
	const bool isOverdue = patient && gTimeManager->GetGameTime() - m_tSummoned > LONGEST_WAY;
	if ((m_bAtPatient || isOverdue) && callers && !isSeen)
	{
		RemoveDead(*callers);
		m_pCallers = nullptr;
		m_pPatient = nullptr;
		m_Character.SetVisible(false);
		m_Character.MakeNotTrackable();
	}
	else if (patient && m_bAtPatient)
		Treat(*patient);
	else if (patient)
		RunToPatient(*patient);
}

void TacticCorpsman::RunToPatient(const SkinnedCharacterNode &patient)
{
	constexpr float BESIDE = 60, HAS_MOVED = 10;
	if (IsNearOnFloor(m_vDestination, BESIDE))
	{
		m_vDestination = GetPos();
		return IsWalking() ? m_AI.AdjustDestination(m_vDestination) : ArrivedAtDestination(m_AI.GetNow());
	}
	if (Distance(patient.GetPos(), m_vPatientPos) > HAS_MOVED)
	{
		m_vPatientPos = m_vDestination = patient.GetPos();
		WalkTo(m_vDestination, patient.GetScene());
	}
	else if (!IsWalking())
		m_vDestination = m_AI.SetDestination(m_vDestination, patient.GetScene());
	SetSprinting(IsWalking());
	LookAround();
}

void TacticCorpsman::ArrivedAtDestination(KRAbsoluteTime)
{
	if (!IsNearOnFloor(m_vDestination, 200) || std::exchange(m_bAtPatient, true))
		return;
	SetSprinting(false);
	Say("arrive_gothim");
	if (SkinnedCharacterNode *patient = m_pPatient.Get())
	{
		if (patient->GetWounds().GetHealth() <= 0)
			Crouch();
		Treat(*patient);
		m_AI.SetLookAt(patient->GetPos());
	}
	if (Team *team = m_pCallers.Get())
		team->HandleAffecter("asco");
}

void TacticCorpsman::Treat(SkinnedCharacterNode &patient)
{
	if (patient.GetWounds().GetHealth() < 0 && !patient.GetWounds().IsDead())
		patient.GetWounds().SetHealthLevel(0);
	m_Character.DoInputAnimStateDesired(REQUEST_KNEEL);
}

// They go when their scenes next refresh: this is the midst of a think.
void TacticCorpsman::RemoveDead(Team &team)
{
	constexpr float MESSAGE_SECONDS = 4;
	constexpr uint32_t MESSAGE_PRIORITY = 2;
	bool carriesOne = false;
	for (SkinnedCharacterNode *member : team.GetMembers())
	{
		if (!IsToBeFetched(*member))
			continue;
		WeaponNode *dropped = WeaponNode::From(member->GetArms().GetDroppedWeaponNode());
		if (dropped && !dropped->GetCarrier() && !HandOnMachineGun(*dropped, *member, team))
			dropped->MarkForDeletion();
		member->MarkForDeletion();
		carriesOne = true;
	}
	if (carriesOne)
		gHalvecsApp->SetGameMessageText(ALL_VIEWS, Translate("corpsman_leaves").c_str(), MESSAGE_SECONDS,
		                                MESSAGE_PRIORITY);
}

// The squad keeps its machine guns.
bool TacticCorpsman::HandOnMachineGun(WeaponNode &gun, const SkinnedCharacterNode &fallen, Team &team)
{
	if (!gun.IsFor(WeaponRole::GUNNER))
		return false;
	for (SkinnedCharacterNode *heir : team.GetMembers())
	{
		const WeaponNode *own = heir->GetArms().GetPrimaryWeapon();
		if (!heir->GetAI() || heir->GetWounds().GetHealth() <= 0 || (own && own->IsFor(WeaponRole::GUNNER)))
			continue;
		heir->GetArms().GetAmmunition().Set(gun.GetAmmoType(), fallen.GetArms().GetAmmunition().Get(gun.GetAmmoType()));
		heir->GetArms().SetPrimaryWeapon(&gun);
		gun.UnregisterPhysics();
		return true;
	}
	return false;
}
