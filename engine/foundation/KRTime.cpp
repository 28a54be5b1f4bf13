/*
 * Checks a countdown only when Refresh is called, against the time passed in; at exactly
 * m_fSeconds it is not yet up.
 */
#include "engine/foundation/KRTime.h"

KRTimer::KRTimer(KRAbsoluteTime start, float seconds, bool running)
    : m_tStart(start), m_fSeconds(seconds), m_bRunning(running)
{
}

void KRTimer::Start(KRAbsoluteTime start, bool running)
{
	m_tStart = start;
	m_bRunning = running;
	m_bTimedOut = false;
}

bool KRTimer::Refresh(KRAbsoluteTime now)
{
	if (!m_bRunning || now - m_tStart <= KRAbsoluteTime::FromSeconds(m_fSeconds))
		return false;
	TimedOut();
	return true;
}
