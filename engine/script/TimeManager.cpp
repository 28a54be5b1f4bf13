#include "engine/script/TimeManager.h"

#include "engine/script/Variable.h"
#include "engine/script/Words.h"
#include "engine/settings/KRLanguageStrings.h"
#include "platform/console/console.h"
#include "platform/console/os.h"

#include <algorithm>
#include <ctime>
#include <string_view>

TimeManager *gTimeManager = nullptr;

TimeManager::TimeManager() : m_tOrigin(GetSystemTime()), m_tMapOrigin(m_tOrigin)
{
	RegisterAs("time");
	gTimeManager = this;
}

TimeManager::~TimeManager()
{
	gTimeManager = nullptr;
}

KRMilliTime TimeManager::GetSystemTime() const
{
	return KRMilliTime(OSGetTime());
}

void TimeManager::UpdateTime()
{
	if (!m_bRunning)
		return;
	if (m_bCinematic)
		Step(m_nCinematicStep);
	else if (m_bRealTime)
		m_tGame = SinceOrigin();
	else
	{
		while (SinceOrigin() < m_tGame + KRAbsoluteTime(m_nFixedStep) && !OSIsEnding())
			ConsoleWait();
		Step(m_nFixedStep); // from now on: what a slow frame lost is never made up
	}
}

void TimeManager::SetFixedStep(uint32_t milliseconds)
{
	static constexpr uint32_t LONGEST = 1000;
	m_nFixedStep = std::min(milliseconds, LONGEST);
}

void TimeManager::SetTime(KRAbsoluteTime time)
{
	m_tGame = time;
	m_tOrigin = GetSystemTime() - KRMilliTime(time.GetValue());
}

void TimeManager::Start()
{
	PauseMapTime(false);
	if (!m_bRunning)
		SetTime(m_tGame);
	m_bRunning = true;
}

void TimeManager::Stop()
{
	m_bRunning = false;
	PauseMapTime(true);
}

void TimeManager::PauseMapTime(bool pause)
{
	if (pause)
		m_tMapPaused = MapNow();
	else
		m_tMapOrigin = m_tMapOrigin + (GetSystemTime() - MapNow());
	m_bMapPaused = pause;
}

std::string TimeManager::GetDateTimeString() const
{
	const KRLanguageStrings::Language language = GetCurrentLanguage();
	const char *format = language <= KRLanguageStrings::UK       ? "%a %b %e %H:%M\n"
	                     : language == KRLanguageStrings::GERMAN ? "%d.%m.%y %H:%M"
	                                                             : "%d/%m/%y %H:%M";
	const std::time_t now = std::time(nullptr);
	char text[32];
	const size_t length = std::strftime(text, sizeof(text), format, std::localtime(&now));
	return std::string(text, length);
}

int32_t TimeManager::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<TimeManager> WORDS[] = {
	    {"benchmark", AtMost(1),
	     [](auto &time, Arguments in) { time.m_bRealTime = in.Number(0, !time.m_bRealTime) == 1; }},
	    {"cfps", AtLeast(1),
	     [](auto &time, Arguments in)
	     {
		     if (in.Unsigned(0) != 0)
			     time.m_nCinematicStep = 1000 / in.Unsigned(0);
	     }},
	    {"cinematic", ANY,
	     [](auto &time, Arguments in)
	     {
		     time.m_bCinematic = in.Boolean(0, !time.m_bCinematic);
		     time.SetTime(time.m_tGame);
	     }},
	    {"secs", AtLeast(1), [](auto &time, Arguments in) { time.SetTime(KRAbsoluteTime::FromSeconds(in.Number(0))); }},
	    {Whole("ticks"), AtLeast(1), [](auto &time, Arguments in) { time.SetTime(KRAbsoluteTime(in.Unsigned(0))); }},
	    {"start", ANY, [](auto &time, Arguments) { time.Start(); }},
	    {"step", AtLeast(1), [](auto &time, Arguments in) { time.Step(in.Integer(0)); }},
	    {"stop", ANY, [](auto &time, Arguments) { time.Stop(); }},
	    {"help", ANY, NO_EFFECT},
	    {"maxfps", ANY, NO_EFFECT}, // nothing limits the frames here
	};
	return RunWord(WORDS, *this, word, {arguments, count, result}).value_or(NOT_HANDLED);
}

int32_t TimeManager::GetConsoleVariable(const char *name, Variable *variable)
{
	const std::string_view wanted = name;
	if (wanted == "ticks")
	{
		m_nTicks = static_cast<uint32_t>(m_tGame.GetValue());
		variable->PointAt("ticks", Variable::UInt32, &m_nTicks);
		return 0;
	}
	if (wanted == "secs")
	{
		m_fSeconds = static_cast<float>(m_tGame.GetValue()) / 1000;
		variable->PointAt("seconds", Variable::Float, &m_fSeconds);
		return 0;
	}
	return 1;
}
