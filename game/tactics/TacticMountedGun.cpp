#include "game/tactics/TacticMountedGun.h"

#include "engine/audio/KRAudioManager.h"
#include "game/ai/Bearings.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/vehicles/GroundVehicleNode.h"

namespace
{
constexpr int32_t FIRST_SEAT = 0;
constexpr float BOARDING_REACH = 50; // past somebody who stands there, above all whoever has just got off
constexpr int32_t MOST_APPROACHES = 3;
constexpr uint32_t ANSWER_DELAY = 1200; // until the player has given the order

// Under fire
constexpr float UNDER_FIRE = 0.3f;         // shot stress
constexpr float BOLD = 0.7f, TIMID = 0.5f; // morale
constexpr float LAST_DASH = 120;

constexpr float WORTH_FIRING_AT = 0.7f; // surity
constexpr float AIM_TOLERANCE = 40;     // at the target
} // namespace

// ---- The way to the gun

void TacticFind::Send(SkinnedCharacterNode &soldier, GroundVehicleNode &vehicle)
{
	HalvecsAI *brain = soldier.GetAI();
	if (!brain)
		return;
	brain->DemandTactic(TACTIC_FIND);
	brain->DecideTactic(brain->GetNow());

	auto &find = static_cast<TacticFind &>(*brain->GetTactic());
	if (find.m_pVehicle.Get() != &vehicle)
		find.ReleaseSeat(); // of a vehicle that he was on his way to
	find.m_pVehicle = &vehicle;
	find.m_nApproaches = 0;
	brain->StopMovingToDestination();
}

void TacticFind::Init(KRAbsoluteTime now)
{
	constexpr uint32_t PRIORITY = 7;
	Tactic::Init(now);
	const int32_t music = m_Character.IsOnPlayerSide() ? gAudioManager->GetSoundID("mus_vehicle") : -1;
	if (music != -1 && (gAudioManager->IsMusicPlaying(music) || gAudioManager->PlayMusic(music, 0, PRIORITY, 1, 0)))
		m_nMusic = music;
}

void TacticFind::StopMusic()
{
	constexpr float FADE_SECONDS = 1;
	if (const int32_t music = std::exchange(m_nMusic, -1); music != -1 && gAudioManager->IsMusicPlaying(music))
		gAudioManager->StopMusic(FADE_SECONDS);
}

bool TacticFind::HasSeat() const
{
	return m_pVehicle && m_pVehicle.Get()->GetGunner(FIRST_SEAT) == &m_Character;
}

void TacticFind::ReleaseSeat()
{
	if (HasSeat() && !m_Character.IsInVehicle())
		m_pVehicle.Get()->TakeControl(nullptr, FIRST_SEAT);
}

void TacticFind::LeaveTactic(uint32_t)
{
	ReleaseSeat();
}

void TacticFind::GiveUp()
{
	m_AI.StopMovingToDestination();
	StopMusic();
	if (!m_Character.IsOnPlayerSide())
		ReturnToPreviousTactic();
	else if (!ObeyOrders())
		HoldHere();
}

void TacticFind::DecideTactic(KRAbsoluteTime now)
{
	if (ReactToGrenade())
		return StopMusic();
	const bool isOurs = m_Character.IsOnPlayerSide();
	if (isOurs && ObeyOrders(ORDER_FLANK)) // the gun comes before a way round the enemy
		return StopMusic();
	if (!HasSeat() || m_pVehicle.Get()->IsDestroyed())
		return GiveUp();

	const bool isUnderFire =
	    (isOurs && GetTeam()->IsInCombat(now)) || m_Character.GetWounds().GetShotStress() >= UNDER_FIRE;
	if (!isUnderFire || (m_AI.GetMorale() >= BOLD && Distance(GetPos(), m_pVehicle.Get()->GetPos()) <= LAST_DASH))
		return;
	if (!isOurs)
		GiveUp();
	else if (m_AI.GetMorale() < TIMID)
	{
		Say("order_sayagain");
		m_AI.SetFollowing(true);
		m_AI.SetWantedTactic(TACTIC_CLOSED_FORMATION);
		StopMusic();
	}
}

void TacticFind::Refresh(KRAbsoluteTime now)
{
	if (!m_pVehicle || m_Character.IsInVehicle() || IsWalking())
		AttackIfPossible(now);
	else
		SetOut(*m_pVehicle.Get());
}

// Again when he was jostled off the spot, or the vehicle has rolled on. If he just stood there, the gun would be kept
// for him for ever.
void TacticFind::SetOut(const GroundVehicleNode &vehicle)
{
	const bool isOurs = m_Character.IsOnPlayerSide();
	KRVECTOR3 place = vehicle.GetMountPosition();
	LookAround();
	if (++m_nApproaches > MOST_APPROACHES || !WalkTo(place, vehicle.GetScene()))
	{
		if (isOurs)
			SayLater("order_cantreach", ANSWER_DELAY);
		return GiveUp();
	}
	Stand();
	SetSprinting(true);
	if (isOurs && m_nApproaches == 1)
		SayLater("movtoposition", ANSWER_DELAY);
}

void TacticFind::ArrivedAtDestination(KRAbsoluteTime)
{
	if (HasSeat() && Length(Flat(m_pVehicle.Get()->GetMountPosition() - GetPos())) <= BOARDING_REACH)
		m_pVehicle.Get()->ReportArrival(&m_Character);
}

// ---- Behind the gun

void TacticEngageFixed::Init(KRAbsoluteTime now)
{
	Tactic::Init(now);
	m_bIndependentLook = false;
	m_AI.StopMovingToDestination();
}

// Before the next tactic is made, which plans its way from where he stands
void TacticEngageFixed::LeaveTactic(uint32_t next)
{
	if (next != TACTIC_ENGAGE_FIXED && m_Character.IsInVehicle())
		m_Character.GetControls().InputDetachFrom();
}

void TacticEngageFixed::DecideTactic(KRAbsoluteTime)
{
	if (ObeyOrders(ORDER_TARGET) || m_Character.IsInVehicle()) // he shoots at it from where he is
		return;
	// He has lost his seat to a script or a wound.
	if (!m_Character.IsOnPlayerSide())
		m_AI.SetWantedTactic(TACTIC_DEFENSIVE);
	else if (!ObeyOrders())
		HoldHere();
}

void TacticEngageFixed::AttackIfPossible(KRAbsoluteTime now)
{
	SetScanning(false);
	if (m_tAttackNotBefore < now)
		ChooseAimTarget();
	if (GetSurity() <= WORTH_FIRING_AT)
	{
		LookAround();
		return m_AI.ReleaseTrigger();
	}
	if (!m_AI.DecideAttackAimTarget())
		return m_AI.ReleaseTrigger();

	const KRVECTOR3 expected = m_AI.GetAimTarget()->m_vLastSeenPos;
	m_AI.SetLookAt(expected);
	m_Character.GetSeat().AimGun(expected);
	if (!IsGunOnTarget())
		m_AI.ReleaseTrigger();
	else if (!m_Character.GetArms().HasTriggerDown())
		Do(COMMAND_ATTACK);
}

bool TacticEngageFixed::IsGunOnTarget() const
{
	const GroundVehicleNode *vehicle = m_Character.GetSeat().GetMyVehicle();
	if (!vehicle)
		return false;
	const int32_t seat = m_Character.GetSeat().GetVehicleSeat();
	const KRVECTOR3 line = m_AI.GetTargetPos() - vehicle->GetGunPosition(seat);
	return IsNear(vehicle->GetAimVector(seat), Normalized(line), AIM_TOLERANCE / Length(line));
}
