#include "game/vehicles/strikes/AircraftNode.h"

#include "engine/foundation/Complaint.h"
#include "engine/foundation/KRMath.h"
#include "engine/physics/ProximityManager.h"
#include "engine/scene/nodes/SoundNode.h"
#include "engine/script/Words.h"

#include <algorithm>

namespace
{
constexpr float LEAST_RADIUS = 150;
constexpr float ACCELERATION = 200;
constexpr float DEGREES_PER_SECOND = 30;             // about each axis
constexpr float LEVEL_TURN = 30, STEEPEST_BANK = 60; // it banks by what a turn has more than the first
constexpr float ORIENTED_DEGREES = 0.005f;
constexpr float DEAD_AHEAD_DEGREES = 1;
constexpr float RADIO_VOLUME = 0.5f;

// More than all runs hold: a script may come around without ever waiting.
constexpr int32_t MOST_INSTRUCTIONS_PER_STEP = 400;
constexpr float LONGEST_WAIT_SECONDS = 50; // for a distance that it may never reach
} // namespace

void AircraftNode::Attitude::StepTowards(const Attitude &goal, float degrees)
{
	fRoll = Approach(fRoll, goal.fRoll, degrees);
	fPitch = Approach(fPitch, goal.fPitch, degrees);
	fYaw = Approach(fYaw, goal.fYaw, degrees);
}

bool AircraftNode::Attitude::IsNear(const Attitude &other, float tolerance) const
{
	return std::max({std::abs(fRoll - other.fRoll), std::abs(fPitch - other.fPitch), std::abs(fYaw - other.fYaw)}) <
	       tolerance;
}

AircraftNode::AircraftNode()
{
	m_nClassMask |= NODECLASS_AIRCRAFT;
	SetBSRadius(LEAST_RADIUS);
	SetSphereIntersectFlags(0); // its own rounds start within it
}

AircraftNode::~AircraftNode()
{
	DropWeapon();
	delete m_pFlybySound.Get();
}

// ---- The launch

void AircraftNode::SetAttackRuns(std::vector<AttackRun> runs)
{
	m_Runs = std::move(runs);
}

void AircraftNode::StrikeInit(const StrikeAsset &start, Node &target, bool first)
{
	PlaySlot(0);
	m_pTarget = &target;
	m_vTarget = target.GetPos();
	m_pTargetScene = target.GetScene();

	const KRVECTOR3 axis = start.bAbsoluteRotation ? KRVECTOR3{1, 0, 0} : target.GetTransform().GetRow(0);
	const KRVECTOR3 outwards = TransformDirection(axis, RotationZ(Radians(start.fStartRotation)));
	Vec3GetPitchYaw(-outwards, &m_Attitude.fPitch, &m_Attitude.fYaw);
	m_Desired = m_Attitude;
	SetScene(m_pTargetScene);
	Place(Translation(m_vTarget + outwards * start.fStartDistance + WORLD_UP * start.fAltitude));
	TakeAttitude();

	PrepAttackRun();
	gProximityManager->RegisterMover(this);
	m_bSpreadsPanic = first;
	m_bActive = true;
}

void AircraftNode::SetFlightSound(const char *name, bool positional)
{
	if (!*name)
		return;
	if (!positional)
		return m_pFlightSound.reset(
		    gAudioManager->GetSoundPlayer(gAudioManager->GetSoundID(name), false, false, SOUND_REMOTE_NONE));

	auto *sound = new SoundNode;
	sound->Init(name, false);
	sound->Attach(this); // which puts it into our scene
	sound->SetPos(GetPos());
	sound->SetLooping(true);
	sound->SetOneShot(false);
	m_pFlybySound = sound;
}

void AircraftNode::StartFlightSound()
{
	if (SoundNode *sound = m_pFlybySound.Get())
		sound->PlayNextRefresh();
	else if (m_pFlightSound)
		m_pFlightSound->Play(false);
}

// ---- The runs

int32_t AircraftNode::Refresh(KRAbsoluteTime now)
{
	if (m_bActive && UpdateAircraftStage(GetFrameSeconds()))
		MarkForDeletion();
	if (m_pFlightSound)
		m_pFlightSound->KeepLooping();
	return SkinnedMeshNode::Refresh(now);
}

bool AircraftNode::UpdateAircraftStage(float seconds)
{
	if (const Node *target = m_pTarget.Get())
		m_vTarget = target->GetPos();
	MoveCraft(seconds);
	UpdateOrientation(seconds);
	for (int32_t done = 0; done < MOST_INSTRUCTIONS_PER_STEP && !IsFinished(); ++done)
	{
		if (!Execute(m_Runs[m_nRun].aStages[m_nStage].aInstructions[m_nInstruction], seconds))
			break;
		GetNextInstruction();
		m_fSecondsAtInstruction = 0;
	}
	m_fSecondsAtInstruction += seconds;
	return IsFinished() || IsLost();
}

bool AircraftNode::IsLost() const
{
	const StageInstruction &awaited = m_Runs[m_nRun].aStages[m_nStage].aInstructions[m_nInstruction];
	if (m_fSecondsAtInstruction < LONGEST_WAIT_SECONDS || awaited.nType == StageInstruction::WAIT_TIME)
		return false;
	Complain(GetName(), "waits for what does not come, and leaves");
	return true;
}

// True when it is done.
bool AircraftNode::Execute(StageInstruction &instruction, float seconds)
{
	const float value = instruction.fValue;
	switch (instruction.nType)
	{
	case StageInstruction::VELOCITY:
		m_fSpeed = m_fDesiredSpeed = value;
		StartFlightSound();
		break;
	case StageInstruction::DELTA_VELOCITY:
		m_fDesiredSpeed = m_fSpeed + value;
		break;
	case StageInstruction::DESIRED_VELOCITY:
		m_fDesiredSpeed = value;
		break;
	case StageInstruction::DELTA_VECTOR:
		m_Desired = {m_Attitude.fRoll + instruction.vAngles.x, m_Attitude.fPitch + instruction.vAngles.y,
		             m_Attitude.fYaw + instruction.vAngles.z};
		m_bOriented = false;
		break;
	case StageInstruction::LEVEL_OFF:
		m_Desired.fRoll = m_Desired.fPitch = 0;
		m_bOriented = false;
		break;
	case StageInstruction::SOUND_EXIT:
		gAudioManager->QueueRadioSound(static_cast<uint32_t>(instruction.nLine), true, RADIO_VOLUME);
		break;

	case StageInstruction::VECTOR_TO_TARGET:
		instruction.nType = StageInstruction::WAIT_ORIENTATION;
		m_bOriented = false;
		[[fallthrough]];
	case StageInstruction::WAIT_ORIENTATION:
		if (!m_bOriented)
			TurnToTarget(instruction.bFlag);
		return m_bOriented;
	case StageInstruction::WAIT_DISTANCE:
	{
		const float distance = Length(Flat(GetPos() - m_vTarget));
		return instruction.bFlag ? distance > std::abs(value) : distance < std::abs(value);
	}
	case StageInstruction::WAIT_TIME:
		return Wait(value, seconds);
	case StageInstruction::WAIT_SPEED:
		return m_fSpeed == m_fDesiredSpeed;
	case StageInstruction::FIRE:
		return m_bOriented && Fire();
	}
	return true;
}

// The first stage of a run and the attack that is flown again are taken even when they are empty, and then stop it.
void AircraftNode::GetNextInstruction()
{
	const auto &stages = m_Runs[m_nRun].aStages;
	if (++m_nInstruction < stages[m_nStage].nCount)
		return;
	m_nInstruction = 0;
	if (m_nStage == STAGE_COME_AROUND && m_bComesAround)
	{
		m_nStage = STAGE_ATTACK;
		return;
	}

	const auto isLeftOut = [&](size_t stage)
	{ return stages[stage].nCount == 0 || (stage == STAGE_COME_AROUND && !m_bComesAround); };
	while (++m_nStage < STAGES)
		if (!isLeftOut(m_nStage))
			return;
	m_nStage = STAGE_INBOUND;
	if (++m_nRun < m_Runs.size())
		PrepAttackRun();
}

bool AircraftNode::Wait(float length, float seconds)
{
	m_fWaitSeconds = std::max(m_fWaitSeconds == 0 ? length : m_fWaitSeconds - seconds, 0.0f);
	return m_fWaitSeconds == 0;
}

// The turn goes the way that is asked for, however long; but a hair's breadth too far is not worth another circle.
void AircraftNode::TurnToTarget(bool toTheLeft)
{
	m_Attitude.fYaw = Wrap360(m_Attitude.fYaw);
	float turn = Wrap180(GetYaw(m_vTarget - GetPos()) - m_Attitude.fYaw);
	if (std::abs(turn) > DEAD_AHEAD_DEGREES && (turn > 0) != toTheLeft)
		turn += toTheLeft ? 360 : -360;
	m_Desired.fYaw = m_Attitude.fYaw + turn;
}

// ---- Flying on wings

void AircraftNode::MoveCraft(float seconds)
{
	m_fSpeed = Approach(m_fSpeed, m_fDesiredSpeed, ACCELERATION * seconds);
	Move(GetTransform().GetRow(0) * (m_fSpeed * seconds));
}

void AircraftNode::UpdateOrientation(float seconds)
{
	m_bOriented = m_bOriented || m_Attitude.IsNear(m_Desired, ORIENTED_DEGREES);
	if (m_bOriented)
		return;
	const float turn = m_Desired.fYaw - m_Attitude.fYaw;
	m_Desired.fRoll = -std::copysign(std::clamp(std::abs(turn) - LEVEL_TURN, 0.0f, STEEPEST_BANK), turn);
	m_Attitude.StepTowards(m_Desired, DEGREES_PER_SECOND * seconds);
	TakeAttitude();
}

void AircraftNode::TakeAttitude(float extraPitch)
{
	KRMATRIX world;
	MatRotationYawPitchRollInOrder(&world, Radians(m_Attitude.fYaw), Radians(m_Attitude.fPitch + extraPitch),
	                               Radians(m_Attitude.fRoll));
	world.SetPos(GetPos());
	SetTransform(world, false);
}

int32_t AircraftNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<AircraftNode> WORDS[] = {
	    {"sdelete", ANY,
	     [](auto &aircraft, Arguments)
	     {
		     aircraft.DropWeapon();
		     aircraft.MarkForDeletion();
	     }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return SkinnedMeshNode::HandleCommand(word, arguments, count, result);
}
