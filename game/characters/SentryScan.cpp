#include "game/characters/SentryScan.h"

#include "engine/foundation/KRMath.h"
#include "engine/foundation/Random.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/characters/SkinnedCharacterNode.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr float DEGREES_PER_SECOND = 5;
constexpr float WIDEST = 45;
constexpr float LEAST_PITCH = 20; // he does not look up for less
constexpr float SLOWEST = 0.2f;   // of the full speed
constexpr float WALL_PROBE_LENGTH = 50, WALL_PROBE_DEGREES = 36;

// The share of the full speed: it rises from `atStart` and falls to `atEnd`, each within this share of the way.
float Ease(float angle, float from, float to, float ramp, float atStart, float atEnd)
{
	const float done = std::abs(angle - from), left = std::abs(angle - to), length = std::abs(to - from) * ramp;
	const float toNearerEnd = std::min(done, left);
	return toNearerEnd < length ? Lerp(left > done ? atStart : atEnd, 1, toNearerEnd / length) : 1;
}

void Advance(float &angle, float &direction, float target, float step)
{
	angle = std::abs(target - angle) <= step ? target : angle + step * direction;
	if (std::abs(angle) <= WIDEST)
		return;
	direction = angle > 0 ? -1 : 1;
	angle = -direction * WIDEST;
}

void Retarget(float &from, float &target, float &direction, float next)
{
	direction = next > target ? 1 : -1;
	from = std::exchange(target, next);
}

bool IsWallAhead(const SkinnedCharacterNode &man, float degreesToTheLeft)
{
	const KRVECTOR3 probe = YawDirection(GetYaw(man.GetLookDirection()) + degreesToTheLeft) * WALL_PROBE_LENGTH;
	const KRSceneContainer *scene = man.GetScene();
	return scene && gObstacleManager->SegmentIntersectsAnyObstacle(man.GetPos(), man.GetPos() + probe, nullptr,
	                                                               scene->GetObstacleSpaceID(man.GetPos()));
}
} // namespace

void SentryScan::Refresh(SkinnedCharacterNode &man, KRAbsoluteTime now)
{
	HalvecsAI *brain = man.GetAI();
	if (!brain)
		return;
	if (!m_bScanning)
		return Reset();
	if (brain->GetAimTarget())
	{
		m_bScanning = false;
		return;
	}

	m_fScanYaw = man.GetFacing().m_fUpperBodyRotation;
	if (IsProbing() && IsWallAhead(man, WALL_PROBE_DEGREES * m_fScanYawDir))
		StopAtWall();
	Sweep(man.GetFrameSeconds(), now);
	brain->SetUpperBodyRotation(m_fScanYaw, 0);
	man.GetFacing().m_fPitch = m_fScanPitch;
}

void SentryScan::Reset()
{
	m_fScanYaw = m_fScanYawTarget = m_fScanPitch = m_fScanPitchTarget = 0;
	m_fScanYawDir = m_fScanPitchDir = 1;
	m_tScanNext = {};
}

bool SentryScan::IsProbing() const
{
	return (m_fScanYawDir > 0 ? m_fScanRightLimit : -m_fScanLeftLimit) == m_fScanProbeRange / 2;
}

void SentryScan::StopAtWall()
{
	(m_fScanYawDir > 0 ? m_fScanRightLimit : m_fScanLeftLimit) = m_fScanYawTarget = m_fScanYaw;
}

void SentryScan::Sweep(float seconds, KRAbsoluteTime now)
{
	const float step = DEGREES_PER_SECOND * seconds;
	Advance(m_fScanPitch, m_fScanPitchDir, m_fScanPitchTarget,
	        step * Ease(m_fScanPitch, m_fScanPitchFrom, m_fScanPitchTarget, 1.0f / 3, SLOWEST, SLOWEST));
	Advance(m_fScanYaw, m_fScanYawDir, m_fScanYawTarget,
	        step * Ease(m_fScanYaw, m_fScanYawFrom, m_fScanYawTarget, 0.5f, SLOWEST + m_fScanSpeedFactor,
	                    m_fScanSpeedFactor));
	if (now >= m_tScanNext && m_fScanYaw == m_fScanYawTarget && m_fScanPitch == m_fScanPitchTarget)
		BeginSweep(now);
}

void SentryScan::BeginSweep(KRAbsoluteTime now)
{
	m_tScanNext = now + KRAbsoluteTime::FromSeconds(RandomBetween(1, 2));
	m_fScanSpeedFactor = RandomBetween(0.1f, 0.3f);

	float yaw = (m_fScanRightLimit - m_fScanLeftLimit) * RandomBetween(-0.5f, 0.5f);
	if (!std::exchange(m_bScanWentRight, true))
		yaw = m_fScanRightLimit - 1;
	else if (!std::exchange(m_bScanWentLeft, true))
		yaw = m_fScanLeftLimit + 1;
	Retarget(m_fScanYawFrom, m_fScanYawTarget, m_fScanYawDir, yaw);

	const float pitch = m_fScanPitchRange * RandomShare();
	Retarget(m_fScanPitchFrom, m_fScanPitchTarget, m_fScanPitchDir, pitch < LEAST_PITCH ? 0 : pitch);
}
