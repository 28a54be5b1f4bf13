/*
 * Turns motion samples into a queued command by walking a gesture through its thresholds.
 * ProcessStatus takes one frame's samples, and m_nCurrent carries the progress from frame to frame
 * without a time limit. After the last threshold the command goes to gCommander and a rest of 1000
 * ms begins; a reset threshold, if set, must also pass before the others count again.
 */
#include "platform/wii/Gesture.h"

#include "engine/script/Commander.h"
#include "platform/console/kpad.h"
#include "platform/console/os.h"

#include <algorithm>
#include <iterator>

namespace
{
constexpr int64_t QUIET_PERIOD = 1000; // milliseconds

bool Passes(GT_EVAL_FUNC function, float value, float limit)
{
	return function == GT_BELOW ? value < limit : function == GT_ABOVE && value > limit;
}
} // namespace

bool Gesture::Threshold::Passes(const KPADStatus &sample) const
{
	switch (type)
	{
	case GT_VERTICAL:
		return ::Passes(function, sample.verticalY, a);
	case GT_ACCELERATION_SPEED:
		return ::Passes(function, sample.accelerationSpeed, a);
	case GT_ACCELERATION:
	{
		const float limits[] = {a, b, c};
		// An axis with limit 0 is skipped and an equal value passes: with limits 0, 1.5, 0 only y
		// counts, and exactly 1.5 is enough.
		for (size_t i = 0; i < std::size(limits); ++i)
			if (limits[i] != 0 && sample.acceleration[i] != limits[i] &&
			    !::Passes(function, sample.acceleration[i], limits[i]))
				return false;
		return true;
	}
	case GT_POINTER_SPEED:
		return ::Passes(function, sample.pointerSpeed, a);
	case GT_NUNCHUK_SPEED:
	case GT_NUNCHUK_SPEED_TOO:
		return sample.hasNunchuk && ::Passes(function, sample.stickAccelerationSpeed, a);
	default:
		return false;
	}
}

void Gesture::AddThreshold(GT_TYPE type, bool wait, GT_EVAL_FUNC function, float a, float b, float c)
{
	m_tNotBefore = 0;
	for (Threshold &threshold : m_Thresholds)
		if (threshold.type == GT_NONE)
		{
			threshold = {a, b, c, type, function, wait};
			return;
		}
}

void Gesture::SetResetThreshold(GT_TYPE type, GT_EVAL_FUNC function, float a, float b, float c)
{
	m_Reset = {a, b, c, type, function, false};
}

bool Gesture::EvaluateThreshold(const Threshold &threshold, const KPADStatus *samples, uint32_t count)
{
	return std::any_of(samples, samples + count, [&](const KPADStatus &sample) { return threshold.Passes(sample); });
}

void Gesture::ProcessStatus(const KPADStatus *samples, uint32_t count)
{
	if (!m_bEnabled)
		return;
	if (m_Reset.type != GT_NONE && !m_bArmed)
	{
		// Samples that arm the gesture are used up and not tried on its thresholds. This can
		// happen during the rest, too.
		m_bArmed = EvaluateThreshold(m_Reset, samples, count);
		return;
	}
	const int64_t now = OSGetTime();
	if (now < m_tNotBefore)
		return;

	// Without wait, the same samples are tried on the next threshold, so one frame can complete
	// both.
	while (EvaluateThreshold(m_Thresholds[m_nCurrent], samples, count))
	{
		++m_nCurrent;
		if (m_nCurrent == std::size(m_Thresholds) || m_Thresholds[m_nCurrent].type == GT_NONE)
		{
			gCommander->AddEvent(m_sCommand.c_str());
			m_tNotBefore = now + QUIET_PERIOD;
			m_nCurrent = 0;
			m_bArmed = false;
			return;
		}
		if (m_Thresholds[m_nCurrent].wait)
			return;
	}
}
