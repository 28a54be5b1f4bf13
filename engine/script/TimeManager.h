#pragma once

#include "engine/foundation/KRTime.h"
#include "engine/script/CommandHandler.h"

#include <cstdint>
#include <string>

// The game's clock ("time"). It moves once a frame and in one of three ways: with real time, by a fixed step however
// long the frame took (cinematic, for recording), or by a fixed step that waits for real time.
class TimeManager : public CommandHandler
{
public:
	TimeManager(); // stopped, at 0
	~TimeManager() override;

	KRMilliTime GetSystemTime() const;
	KRMilliTime GetSystemTimeInSeconds() const { return GetSystemTime(); } // milliseconds all the same

	void UpdateTime(); // once a frame, before anything else
	KRAbsoluteTime GetGameTime() const { return m_tGame; }
	void SetTime(KRAbsoluteTime time);
	void SetFixedStep(uint32_t milliseconds); // a second at most, for each frame may wait that long
	void Start();
	void Stop();

	// Elapsed play in the current map: the system time since its origin, which pauses move on.
	void PauseMapTime(bool pause);
	KRMilliTime GetMapTime() const { return MapNow() - m_tMapOrigin; }
	void SetMapTime(KRMilliTime elapsed) { m_tMapOrigin = MapNow() - elapsed; }

	std::string GetDateTimeString() const; // local, in the form of the player's language

	uint32_t GetCommandHandlerType() const override { return FourCC("Time"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	int32_t GetConsoleVariable(const char *name, Variable *variable) override;

private:
	KRAbsoluteTime SinceOrigin() const { return KRAbsoluteTime((GetSystemTime() - m_tOrigin).GetValue()); }
	KRMilliTime MapNow() const { return m_bMapPaused ? m_tMapPaused : GetSystemTime(); }
	void Step(int64_t milliseconds) { SetTime(m_tGame + KRAbsoluteTime(milliseconds)); }

	KRAbsoluteTime m_tGame;
	KRMilliTime m_tOrigin;    // at which the clock stood at 0
	KRMilliTime m_tMapOrigin; // moved on by each pause
	KRMilliTime m_tMapPaused; // since when
	bool m_bMapPaused = false;
	uint32_t m_nFixedStep = 33;     // milliseconds
	uint32_t m_nCinematicStep = 33; // milliseconds
	bool m_bRealTime = true;        // else by the fixed step
	bool m_bCinematic = false;      // before both
	bool m_bRunning = false;

	// The game time as scripts read it, "ticks" and "secs"
	uint32_t m_nTicks = 0;
	float m_fSeconds = 0;
};

extern TimeManager *gTimeManager;
