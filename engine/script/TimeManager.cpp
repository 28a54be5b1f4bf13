#include "engine/script/TimeManager.h"

#include "engine/app/BaseApp.h"
#include "engine/script/Variable.h"
#include "engine/settings/KRLanguageStrings.h"
#include "platform/console/console.h"
#include "platform/console/os.h"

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
		while (SinceOrigin() < m_tGame + KRAbsoluteTime(m_nFixedStep))
			ConsoleWait();
		Step(m_nFixedStep); // from now on: what a slow frame lost is never made up
	}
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
	const uint32_t language = gBaseApp ? gBaseApp->GetLanguage() : 0;
	const bool isEnglish = language <= KRLanguageStrings::UK;
	const std::time_t now = std::time(nullptr);
	char text[32];
	const size_t length =
	    std::strftime(text, sizeof(text), isEnglish ? "%a %b %e %H:%M\n" : "%x %H:%M", std::localtime(&now));
	return std::string(text, length);
}

int32_t TimeManager::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *)
{
	switch (FourCC(word))
	{
	case FourCC("benchmark"):
		if (count < 2)
			m_bRealTime = count ? arguments[0]->GetNumber() == 1 : !m_bRealTime;
		return 0;
	case FourCC("cfps"):
		if (count && arguments[0]->GetUInt32())
			m_nCinematicStep = 1000 / arguments[0]->GetUInt32();
		return 0;
	case FourCC("cinematic"):
		m_bCinematic = count ? arguments[0]->GetBoolean() : !m_bCinematic;
		SetTime(m_tGame);
		return 0;
	case FourCC("help"):
	case FourCC("maxfps"): // nothing limits the frames here
		return 0;
	case FourCC("secs"):
		if (count)
			SetTime(KRAbsoluteTime::FromSeconds(arguments[0]->GetNumber()));
		return 0;
	case FourCC("start"):
		Start();
		return 0;
	case FourCC("step"):
		if (count)
			Step(arguments[0]->GetSInt32());
		return 0;
	case FourCC("stop"):
		Stop();
		return 0;
	case FourCC("ticks"):
		if (std::string_view(word) != "ticks")
			return 1;
		if (count)
			SetTime(KRAbsoluteTime(arguments[0]->GetUInt32()));
		return 0;
	}
	return 1;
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
