#pragma once

#include "engine/foundation/KRTime.h"
#include "engine/script/CommandHandler.h"

#include <cstdint>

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
	void SetFixedStep(uint32_t milliseconds) { m_nFixedStep = milliseconds; }
	void Start();
	void Stop();

	// Elapsed play in the current map: the system time since its origin, which pauses move on.
	void PauseMapTime(bool pause);
	KRMilliTime GetMapTime() const;
	void SetMapTime(KRMilliTime elapsed);

	void GetDateTimeString(char *text) const; // the local date and time; room for 32 characters

	uint32_t GetCommandHandlerType() const override { return FourCC("Time"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	int32_t GetConsoleVariable(const char *name, Variable *variable) override;

private:
	void UpdateFixedStep();
	int64_t Now() const { return GetSystemTime().GetValue(); }

	int64_t m_tOrigin;        // system time at which the clock stood at 0
	int64_t m_tMapOrigin;     // system time, moved on by each pause
	int64_t m_tMapPaused = 0; // system time; 0 while map time runs
	KRAbsoluteTime m_tGame;
	uint32_t m_nFixedStep = 33;          // milliseconds
	float m_fCinematicStep = 33.333332f; // milliseconds
	bool m_bRealTime = true;
	bool m_bCinematic = false;
	bool m_bRunning = false;
};

extern TimeManager *gTimeManager;
