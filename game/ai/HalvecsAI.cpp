#include "game/ai/HalvecsAI.h"

#include "engine/foundation/Random.h"
#include "engine/script/TimeManager.h"
#include "game/ai/AIManager.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/tactics/Tactic.h"

#include <algorithm>

namespace
{
constexpr float DEFAULT_MORALE = 0.2f, DEFAULT_DISCIPLINE = 0.5f;

// Shot stress
constexpr float DISCIPLINE_SHARE = 0.75f; // of his threshold; the rest is morale
constexpr float LOWEST_THRESHOLD = 0.01f, HIGHEST_THRESHOLD = 0.99f;
constexpr float SHAKEN_OUT_OF_COVER = 0.9f;
constexpr float PINNED_FACTOR = 1.5f; // of his threshold
constexpr float ALWAYS_PINNED = 0.98f;

constexpr KRAbsoluteTime STATE_CHECK_INTERVAL{1000};
constexpr float DARK_DISTANCE = 600; // whoever is seen no farther than this stands in the dark
} // namespace

HalvecsAI::HalvecsAI() : m_Tuning(gAIManager->GetTuning())
{
	m_Senses.m_fSightDistance = m_Tuning.m_fSightDistance;
	m_Morale.m_fPermanentModifier = DEFAULT_MORALE;
	m_Discipline.m_fPermanentModifier = DEFAULT_DISCIPLINE;
}

HalvecsAI::~HalvecsAI()
{
	m_pTactic.reset(); // while all that it may ask for is there
}

void HalvecsAI::SetCharacter(SkinnedCharacterNode &character)
{
	m_pCharacter = &character;
	m_tNow = m_Walk.m_tLastStep = gTimeManager->GetGameTime();
	SetOrderPlace(character.GetPos(), character.GetScene());
	FindOwnSpace();
	if (character.IsInPlayerTeam())
	{
		SetFollowing(true);
		ForceTactic(TACTIC_NONE);
	}
}

bool HalvecsAI::IsBusyWithLadder() const
{
	return m_pCharacter->m_pLadder || m_pCharacter->m_pLadderPending;
}

void HalvecsAI::Say(const char *line) const
{
	m_pCharacter->ExecuteCommand(COMMAND_SPEAK, line);
}

// ---- A think

bool HalvecsAI::Refresh(KRAbsoluteTime now)
{
	if (!m_bActive || IsBusyWithLadder() || !m_pCharacter->GetScene())
		return false;

	const float seconds = (now - m_tNow) / SECOND;
	TakeHeartFromLeader();
	FindOwnSpace();
	m_Morale.Update(seconds);
	m_Discipline.Update(seconds);
	DetermineFacialExpression();

	m_Targets.m_bTargetConfirmed = false;
	UpdateTargetList(now);
	StayOutOfAbandonedCover();
	if (AimTargetIsTargetingMe())
		FeelAimedAt(seconds);
	CheckForBeingPinned(now);
	m_Nerves.m_fStressThreshold = std::clamp((1 - DISCIPLINE_SHARE) * GetMorale() + DISCIPLINE_SHARE * GetDiscipline(),
	                                         LOWEST_THRESHOLD, HIGHEST_THRESHOLD);

	DecideTactic(now);
	RunTactic(now);
	DoChores(now);
	m_tNow = now;
	return true;
}

// Once for each leader that his band has had
void HalvecsAI::TakeHeartFromLeader()
{
	const Team *team = m_pCharacter->GetTeam();
	if (!team || !team->IsOn(SIDE_ENEMY))
		return;
	const bool isLed = team->GetLeader();
	if (isLed && !m_Nerves.m_bLeaderAffecterApplied)
		HandleAffecter("leda");
	m_Nerves.m_bLeaderAffecterApplied = isLed;
}

bool HalvecsAI::IsHidingInCover() const
{
	return m_pTactic && m_pTactic->IsInCover() && !m_pTactic->IsPoppedOut();
}

void HalvecsAI::AbandonCover()
{
	const CoverPoint *cover = m_pCharacter->GetCoverPoint();
	gCoverPointManager->SetExcludedCoverPoint(cover);
	m_Nerves.m_AbandonedCover.insert(cover);
	StayOutOfAbandonedCover();
	m_pCharacter->UnselectCover();
}

// One who is shot out of his cover still lies beside it and would find it first, so he has to be calm again.
void HalvecsAI::StayOutOfAbandonedCover()
{
	if (m_pCharacter->GetWounds().GetShotStress() <= std::min(GetStressThreshold(), SHAKEN_OUT_OF_COVER))
		m_Nerves.m_AbandonedCover.clear();
	gCoverPointManager->SetShunnedCoverPoints(m_Nerves.m_AbandonedCover);
}

void HalvecsAI::FeelAimedAt(float seconds)
{
	const bool byPlayer = !GetAimCharacter()->GetAI();
	if (IsHidingInCover() && m_pCharacter->GetWounds().GetShotStress() > SHAKEN_OUT_OF_COVER &&
	    !(m_pCharacter->GetIdentity().m_nCharacterFlags & CHARACTER_SQUAD))
		AbandonCover();
	if (byPlayer)
		m_pCharacter->AddShotStress(seconds * m_Tuning.m_fReticleOverShotStress * RandomShare());
}

void HalvecsAI::CheckForBeingPinned(KRAbsoluteTime now)
{
	const bool isStressed =
	    m_pCharacter->GetWounds().GetShotStress() > std::min(PINNED_FACTOR * GetStressThreshold(), ALWAYS_PINNED);
	if (isStressed && IsHidingInCover() &&
	    m_Nerves.m_tLastSettled + KRAbsoluteTime::FromSeconds(m_Tuning.m_fMinPinnedInterval) < now)
	{
		m_Nerves.m_tLastSettled = now;
		ReactToBeingPinned();
	}
}

void HalvecsAI::RunTactic(KRAbsoluteTime now)
{
	if (!m_pTactic)
		return;
	m_Gaze.m_bLookHeld = false;
	if (DoTeamMemberFace(now) || !IsBusyWithLadder())
		TellTactic(&Tactic::Refresh, now);
}

void HalvecsAI::DoChores(KRAbsoluteTime now)
{
	if (m_Gunnery.m_tNextAimChoice < now)
	{
		ChooseROF();
		m_Gunnery.m_tNextAimChoice = now + KRAbsoluteTime::FromSeconds(m_Tuning.m_fChooseROFDelay);
	}
	if (m_Nerves.m_tNextSpeech && *m_Nerves.m_tNextSpeech < now)
	{
		m_Nerves.m_tNextSpeech.reset();
		if (m_pCharacter->IsOnPlayerSide())
			Say("order_confirm");
	}
	m_Senses.m_bGrenadeNearby = false;
	if (!IsHidingInCover())
		m_Nerves.m_bInCover = false;
	if (m_tNextStateCheck < now)
	{
		ChooseNightVision();
		m_tNextStateCheck = now + STATE_CHECK_INTERVAL;
	}
}

// A squad mate wears his goggles in the dark, and whenever his leader does.
void HalvecsAI::ChooseNightVision()
{
	SkinnedCharacterNode &me = *m_pCharacter;
	if (!(me.GetIdentity().m_nCharacterFlags & CHARACTER_SQUAD) || !me.GetOptics().CarriesNightVision())
		return;
	const float visibleDistance = me.GetVisibleDistance(true);
	const SkinnedCharacterNode *leader = me.GetTeam() ? me.GetTeam()->GetLeader() : nullptr;
	const bool wanted = (visibleDistance > 0 && visibleDistance < DARK_DISTANCE) ||
	                    (leader && leader != &me && leader->GetOptics().IsNightVisionOn());
	if (wanted != me.GetOptics().IsNightVisionOn())
		me.GetOptics().InputToggleNightVision();
}

// ---- Tactics

uint32_t HalvecsAI::GetTacticType() const
{
	return m_pTactic ? m_pTactic->GetType() : NO_TACTIC;
}

void HalvecsAI::DemandTactic(uint32_t code, bool forGood)
{
	m_Choice.m_dwWantedTactic = code;
	m_Choice.m_bForceTactic = true;
	m_Choice.m_bTacticLocked |= forGood;
}

// What a tactic does may force another on him at once. It then lives until it has returned.
void HalvecsAI::TellTactic(void (Tactic::*event)(KRAbsoluteTime), KRAbsoluteTime now)
{
	if (!m_pTactic)
		return;
	++m_nTacticCalls;
	(*m_pTactic.*event)(now);
	if (--m_nTacticCalls == 0)
		m_aReplacedTactics.clear();
}

void HalvecsAI::DecideTactic(KRAbsoluteTime now)
{
	if (!m_Choice.m_bForceTactic)
		TellTactic(&Tactic::DecideTactic, now);

	const uint32_t wanted = m_Choice.m_dwWantedTactic, present = GetTacticType();
	if (wanted != present && wanted != NO_TACTIC_CODE && (m_pTactic || m_Choice.m_bForceTactic))
	{
		if (m_pTactic && !Tactic::Has(present, TRAIT_INTERLUDE))
			m_Choice.m_dwPrevTactic = present;
		ForceTactic(wanted);
	}
	// Also when he was in it already: else he would never decide for himself again.
	m_Choice.m_bForceTactic &= m_Choice.m_bTacticLocked;
}

void HalvecsAI::ForceTactic(uint32_t code)
{
	if (m_Choice.m_dwPrevTactic == NO_TACTIC_CODE)
		m_Choice.m_dwPrevTactic = code;
	else if (m_pTactic)
		m_pTactic->LeaveTactic(code);

	m_Choice.m_dwWantedTactic = code; // first, for a tactic may begin by wanting another
	std::unique_ptr<Tactic> tactic = Tactic::Create(code, *this, gTimeManager->GetGameTime());
	m_pTactic.swap(tactic);
	if (m_nTacticCalls > 0)
		m_aReplacedTactics.push_back(std::move(tactic));
	// These two report a stance, and would else be made anew at each think.
	if (m_Choice.m_dwWantedTactic == TACTIC_ENGAGE || m_Choice.m_dwWantedTactic == TACTIC_GUARD_LEADER)
		m_Choice.m_dwWantedTactic = GetTacticType();
}
