#pragma once

#include "engine/foundation/KRTime.h"

class SkinnedCharacterNode;

// A sentry's look around. He looks as far as he can to one side, then to the other, and from then on about at random,
// with a pause between two sweeps. Each sweep begins and ends slowly.
struct SentryScan
{
	void Refresh(SkinnedCharacterNode &man, KRAbsoluteTime now); // once a frame: turns him and his brain

	void Sweep(float seconds, KRAbsoluteTime now);
	void BeginSweep(KRAbsoluteTime now);
	bool IsProbing() const; // for a wall on the side that he turns to
	void StopAtWall();
	void Reset();

	bool m_bScanning = false;
	bool m_bScanWentRight = false, m_bScanWentLeft = false;
	float m_fScanYaw = 0, m_fScanYawFrom = 0, m_fScanYawTarget = 0, m_fScanYawDir = 1;
	float m_fScanPitch = 0, m_fScanPitchFrom = 0, m_fScanPitchTarget = 0, m_fScanPitchDir = 1;
	float m_fScanPitchRange = 0;
	float m_fScanRightLimit = 45, m_fScanLeftLimit = -45;
	float m_fScanProbeRange = 0;
	float m_fScanSpeedFactor = 0;
	KRAbsoluteTime m_tScanNext;
};
