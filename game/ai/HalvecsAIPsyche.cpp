#include "game/ai/HalvecsAI.h"

#include "engine/foundation/Random.h"
#include "engine/script/TimeManager.h"
#include "game/ai/AIManager.h"
#include "game/ai/Bearings.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/tactics/TacticCivilian.h"
#include "game/tactics/TacticSurrender.h"
#include "game/vehicles/VehicleCallOuts.h"
#include "game/weapons/WeaponNode.h"

#include <algorithm>

namespace
{
constexpr KRAbsoluteTime ANSWER_DELAY{2500}; // until the player has had his say
constexpr float TOO_STRESSED_TO_TAUNT = 0.9f;
constexpr float CLOCK_SECTOR = 22.5f; // degrees to either side of twelve and six o'clock

enum FaceSlot : int32_t
{
	FACE_AGGRESSIVE = 5,
	FACE_ANGRY,
	FACE_AFRAID,
	FACE_GRIMACE,
	FACE_UPSET,
	FACE_SNARL
};

void Affect(PsycheModelTrait &trait, const Affecter::Amounts &amounts, float scale)
{
	if (amounts.fPermanent != 0)
		trait.AddPermanentModifier(amounts.fPermanent * scale);
	if (amounts.fTemporary != 0)
		trait.AddTemporaryModifier(amounts.fTemporary * scale);
}

// The worst of those who aim at him: a vehicle, then a sniper.
const char *NamePinner(const HalvecsAI &brain)
{
	const char *line = "opforpinned";
	for (const AITarget &target : brain.GetTargets())
	{
		const SkinnedCharacterNode *enemy = target.GetNode();
		if (!enemy || !enemy->GetAI() || !enemy->GetAI()->IsAimingAt(brain.GetCharacter(), AITarget::TRACKED))
			continue;
		if (const GroundVehicleNode *vehicle = enemy->GetSeat().GetMyVehicle())
			return VehicleCallOuts::For(*vehicle).pinnedBy ? VehicleCallOuts::For(*vehicle).pinnedBy : line;
		if (const WeaponNode *weapon = enemy->GetArms().GetEquippedWeapon();
		    weapon && weapon->IsFor(WeaponRole::SNIPER))
			line = "sniperpinned";
	}
	return line;
}
} // namespace

// ---- Affecters

void HalvecsAI::HandleAffecter(const char *name, float scale)
{
	const Affecter *affecter = gAIManager->FindAffecter(name);
	if (!affecter)
		return;
	if (affecter->morale.fTemporary + affecter->discipline.fTemporary > 0)
		m_Nerves.m_tLastUpset = gTimeManager->GetGameTime();
	Affect(m_Discipline, affecter->discipline, scale);
	Affect(m_Morale, affecter->morale, scale);
}

bool HalvecsAI::CanBeMotivated() const
{
	return m_Nerves.m_tLastMotivated + KRAbsoluteTime::FromSeconds(m_Tuning.m_fMotivateLength) < m_tNow;
}

bool HalvecsAI::CanComply() const
{
	return m_Nerves.m_tLastMotivated + KRAbsoluteTime::FromSeconds(m_Tuning.m_fComplyLength) < m_tNow;
}

void HalvecsAI::BeShoutedAt(const char *affecter)
{
	HandleAffecter(affecter, std::ldexp(1.0f, -m_Nerves.m_lMotivateCount++));
	m_Nerves.m_tLastMotivated = m_tNow;
	m_Nerves.m_tNextSpeech = m_tNow + ANSWER_DELAY;
}

// ---- Events

// Whatever he was about: he may have taken heart again in the same moment.
void HalvecsAI::Restrain()
{
	if (GetTacticType() != TACTIC_SURRENDER)
		ForceTactic(TACTIC_SURRENDER);
	static_cast<TacticSurrender &>(*m_pTactic).Restrain();
}

// Cover in which he is hit is none.
void HalvecsAI::NotifyWasHit()
{
	if (m_pCharacter->GetCoverPoint() && m_pTactic && m_pTactic->IsInCover() && !m_pCharacter->IsOnPlayerSide())
		AbandonCover();
	if (GetTacticType() == TACTIC_CIVILIAN)
		static_cast<TacticCivilian &>(*m_pTactic).NotifyWasHit();
}

// He calls out where the fire comes from, by the clock of the man who leads.
void HalvecsAI::TalkAboutBeingShot(const SkinnedCharacterNode &shooter)
{
	const SkinnedCharacterNode *first = m_pCharacter->GetTeam() ? m_pCharacter->GetTeam()->GetMember(0) : nullptr;
	if (!first || m_tNow < m_Nerves.m_tNextShotTalk)
		return;
	m_Nerves.m_tNextShotTalk = m_tNow + KRAbsoluteTime::FromSeconds(m_Tuning.m_fTakingFireDelay);
	const float turn = GetTurn(first->GetFacingVector(), shooter.GetPos() - first->GetPos());
	Say(std::abs(turn) < CLOCK_SECTOR         ? "fire12"
	    : std::abs(turn) > 180 - CLOCK_SECTOR ? "fire6"
	    : turn > 0                            ? "fire3"
	                                          : "fire9");
}

void HalvecsAI::KilledEnemy(const SkinnedCharacterNode &victim)
{
	if (m_pCharacter->GetTeam() && !m_pCharacter->IsOnPlayerSide() && victim.IsOnPlayerSide() &&
	    m_pCharacter->GetWounds().GetShotStress() < TOO_STRESSED_TO_TAUNT)
		m_pCharacter->ExecuteCommand(COMMAND_TAUNT);
}

void HalvecsAI::ReactToBeingPinned()
{
	if (!m_pCharacter->IsInPlayerTeam())
	{
		if (RandomShare() < 0.5f)
			Say("intense_pinned");
		return HandleAffecter("opin");
	}

	Say(NamePinner(*this));
	HandleAffecter("mpin");
}

// ---- His face. Only the player's side is seen from near enough.

void HalvecsAI::DetermineFacialExpression()
{
	SkinnedCharacterNode &me = *m_pCharacter;
	if (!me.IsOnPlayerSide())
		return;

	const float moment = m_Tuning.m_fFaceGrimaceHitTime, morale = GetMorale(), discipline = GetDiscipline();
	if (me.GetWounds().HasTakenDamageWithinTime(moment))
		me.SetFacialExpression(FACE_GRIMACE, false);
	else if ((gTimeManager->GetGameTime() - m_Nerves.m_tLastUpset) / SECOND < moment)
		me.SetFacialExpression(FACE_UPSET, false);
	else if (me.GetTeam()->HasTakenDamageWithinTime(moment))
		me.SetFacialExpression(FACE_ANGRY, false);
	else if (discipline < m_Tuning.m_FaceAggression.fDiscipline && morale > m_Tuning.m_FaceAggression.fMorale)
		me.SetFacialExpression(FACE_AGGRESSIVE, true);
	else if (discipline > m_Tuning.m_FaceSnarl.fDiscipline && morale > m_Tuning.m_FaceSnarl.fMorale)
		me.SetFacialExpression(FACE_SNARL, true);
	else if (discipline < m_Tuning.m_FaceFear.fDiscipline && morale < m_Tuning.m_FaceFear.fMorale)
		me.SetFacialExpression(FACE_AFRAID, true);
	else
		me.ClearFacialExpression();
}
