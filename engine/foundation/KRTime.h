#pragma once

#include "engine/foundation/Numbers.h"

#include <compare>
#include <concepts>
#include <cstdint>

// A count of milliseconds on one of the game's clocks. Each clock has a type of its own, so that nobody compares the
// game's time with the system's; GetValue takes a count across where that is meant.
template <class Time>
class KRClockTime
{
public:
	constexpr KRClockTime() = default;
	// A template, for a float would come in here as milliseconds without a word.
	template <std::integral Count>
	constexpr explicit KRClockTime(Count milliseconds) : m_nMilliseconds(milliseconds)
	{
	}
	static constexpr Time FromSeconds(float seconds) { return Time(ToSInt64(1000.0f * seconds)); }

	constexpr int64_t GetValue() const { return m_nMilliseconds; }

	constexpr Time operator+(Time other) const { return Time(Bits() + other.Bits()); }
	constexpr Time operator-(Time other) const { return Time(Bits() - other.Bits()); }
	constexpr Time operator-() const { return Time(0 - Bits()); }
	constexpr float operator/(Time other) const
	{
		return static_cast<float>(GetValue()) / static_cast<float>(other.GetValue());
	}
	constexpr auto operator<=>(const KRClockTime &other) const = default;

	// What is left after whole periods, with this time's sign; 0 for a period shorter than a millisecond.
	constexpr Time Mod(float seconds) const
	{
		const int64_t period = FromSeconds(seconds).GetValue();
		return Time(period ? m_nMilliseconds % period : 0);
	}

private:
	// "For ever" is a very large count: sums may wrap, which only unsigned numbers do safely.
	constexpr uint64_t Bits() const { return static_cast<uint64_t>(m_nMilliseconds); }

	int64_t m_nMilliseconds = 0;
};

// Since the program's start.
class KRMilliTime : public KRClockTime<KRMilliTime>
{
	using KRClockTime::KRClockTime;
};

// The game's clock, which stands still while the game is paused.
class KRAbsoluteTime : public KRClockTime<KRAbsoluteTime>
{
	using KRClockTime::KRClockTime;
};

// A node's own clock, at the node's time scale.
class KRScaledTime : public KRClockTime<KRScaledTime>
{
	using KRClockTime::KRClockTime;
};

// A shift of the clock, handed to everyone who holds a time in float seconds. The times above are never shifted.
class KRTime
{
public:
	virtual ~KRTime() = default;

	float m_fSeconds = 0;
	int64_t m_nMilliseconds = 0; // the same shift
};

// A countdown on the game's clock.
class KRTimer
{
public:
	KRTimer() = default;
	KRTimer(KRAbsoluteTime start, float seconds, bool running);
	virtual ~KRTimer() = default;

	void Start(KRAbsoluteTime start, bool running); // with false it stops
	// True when the time is up, and again at every later call until somebody starts or stops the timer.
	bool Refresh(KRAbsoluteTime now);
	bool HasTimedOut() const { return m_bTimedOut; }

	virtual void AdjustTime(KRTime &) {}

protected:
	virtual void TimedOut() { m_bTimedOut = true; }

private:
	KRAbsoluteTime m_tStart;
	float m_fSeconds = 0;
	bool m_bRunning = false;
	bool m_bTimedOut = false;
};
