#include "game/vehicles/strikes/HeloNode.h"

#include "engine/foundation/KRMath.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/render/materials/BaseMaterial.h"

#include <algorithm>

namespace
{
constexpr float HELO_ACCELERATION = 300;
constexpr float HELO_TURN_RATE = 45; // about each axis
constexpr float HELO_LEVEL_TURN = 45, HELO_BANK = 60;
constexpr float HELO_ORIENTED_DEGREES = 0.01f;
constexpr float NOSE_DOWN_PER_SECOND = 20, NOSE_UP_PER_SECOND = 8;
constexpr float ROTOR_DEGREES_PER_SECOND = 2000;

struct SpeedChange
{
	float tilt;
	float levelsWithin; // of the desired speed
};
constexpr SpeedChange SPEEDING_UP = {30, 300}, SLOWING_DOWN = {-20, 200};
} // namespace

HeloNode::HeloNode(Rotors rotors) : m_Rotors(rotors)
{
	m_nClassMask |= NODECLASS_HELO;
}

void HeloNode::Render(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time)
{
	AircraftNode::Render(camera, pass | KRRENDER_NOFOG, time);
}

void HeloNode::MoveCraft(float seconds)
{
	if (m_fSpeed != m_fDesiredSpeed)
		ChangeSpeed(seconds);
	if (m_fSpeed == m_fDesiredSpeed)
	{
		m_fAccelerationShare = 0;
		m_fDesiredTilt = CRUISING_TILT;
	}
	const KRVECTOR3 ahead = (RotationY(Radians(-m_fTilt)) * GetTransform()).GetRow(0);
	Move(ahead * (m_fSpeed * seconds));
	if (m_fTilt != m_fDesiredTilt)
		m_bOriented = false;
}

// The change begins as gently as the nose tilts, and keeps its strength while the nose comes back.
void HeloNode::ChangeSpeed(float seconds)
{
	const SpeedChange &change = m_fDesiredSpeed > m_fSpeed ? SPEEDING_UP : SLOWING_DOWN;
	if (m_fAccelerationShare < 1)
	{
		m_fDesiredTilt = change.tilt;
		m_fAccelerationShare = std::max(m_fTilt / change.tilt, 0.0f);
	}
	else if (std::abs(m_fDesiredSpeed - m_fSpeed) < change.levelsWithin)
		m_fDesiredTilt = CRUISING_TILT;
	m_fSpeed = Approach(m_fSpeed, m_fDesiredSpeed, HELO_ACCELERATION * seconds * m_fAccelerationShare);
}

void HeloNode::UpdateOrientation(float seconds)
{
	if (!m_bOriented)
		Turn(seconds);
	m_fRotorAngle = Wrap360(m_fRotorAngle + ROTOR_DEGREES_PER_SECOND * seconds);
	const float angle = Radians(m_fRotorAngle);
	TurnBone(m_Rotors.nFirstBone, RotationZ(angle));
	TurnBone(m_Rotors.nSecondBone, m_Rotors.bTandem ? RotationZ(angle) : RotationY(angle));
}

// A turn ends with its yaw, and may leave some bank for "leveloff" to take away.
void HeloNode::Turn(float seconds)
{
	const float turn = m_Desired.fYaw - m_Attitude.fYaw;
	m_Desired.fRoll = std::abs(turn) > HELO_LEVEL_TURN ? -std::copysign(HELO_BANK, turn) : 0;
	m_Attitude.StepTowards(m_Desired, HELO_TURN_RATE * seconds);
	const float tiltRate = m_fDesiredTilt > m_fTilt ? NOSE_DOWN_PER_SECOND : NOSE_UP_PER_SECOND;
	m_fTilt = Approach(m_fTilt, m_fDesiredTilt, tiltRate * seconds);
	TakeAttitude(m_fTilt);

	const bool hasComeRound = turn != 0 && m_Attitude.fYaw == m_Desired.fYaw;
	m_bOriented = hasComeRound || m_Attitude.IsNear(m_Desired, HELO_ORIENTED_DEGREES);
	if (m_bOriented)
		m_Desired.fYaw = m_Attitude.fYaw = Wrap360(m_Attitude.fYaw);
}

void HeloNode::TurnBone(int32_t bone, const KRMATRIX &rotation)
{
	if (!m_pMesh)
		return;
	KRQUATERNION turn;
	QuatRotationMatrix(&turn, &rotation);
	m_pMesh->SetBoneBlendQuat(bone, turn);
	m_pMesh->SetBoneBlendPercent(bone, 1);
}

void HeloNode::Aim(const WeaponNode &gun)
{
	AircraftNode::Aim(gun);
	m_bAimLocked = true;
	float pitch = 0, yaw = 0;
	Vec3GetPitchYaw(TransformDirection(Normalized(m_vAim), Inverse(GetTransform())), &pitch, &yaw);
	TurnBone(GUN_BONE, RotationY(Radians(pitch)));
}
