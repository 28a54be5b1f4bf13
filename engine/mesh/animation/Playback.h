#pragma once

#include "engine/foundation/KRTime.h"
#include "engine/foundation/KRTypes.h"

#include <vector>

class CommandHandler;
struct Animation;
struct AnimationEvent;

// Events that playbacks have passed and nobody has run yet.
class PendingEvents
{
public:
	// The halves of a body often play one animation: what both pass before the next Run counts once.
	void Add(const AnimationEvent &event, const void *source);
	void Clear() { m_Entries.clear(); }
	bool IsEmpty() const { return m_Entries.empty(); }
	const AnimationEvent &TakeFirst();

private:
	struct Entry
	{
		const AnimationEvent *pEvent;
		const void *pSource; // null once a second source has passed it too
	};

	std::vector<Entry> m_Entries;
};

void RunAnimationEvent(const AnimationEvent &event, CommandHandler &listener);

// An animation running along a node's clock, which may also stand still or run backwards.
class Playback
{
public:
	void Start(const Animation *animation, KRScaledTime time, float offset); // null plays nothing
	// Moves on to this time and notes the events on the way (null: nobody listens). Gives the seconds that were played,
	// negative backwards; an animation that does not loop plays none beyond its ends.
	float Advance(KRScaledTime time, PendingEvents *events);
	void ShiftClock(KRScaledTime shift) { m_tStart = m_tStart + shift; }

	const Animation *GetAnimation() const { return m_pAnimation; }
	float GetPosition() const; // seconds into the clip, as of the last Advance
	bool HasEndedBy(KRScaledTime time) const;

private:
	double GetElapsed(KRScaledTime time) const;
	void Collect(double from, double to, PendingEvents &events) const;

	const Animation *m_pAnimation = nullptr;
	KRScaledTime m_tStart;
	float m_fOffset = 0;
	double m_fElapsed = 0;   // seconds, through all turns of a loop
	bool m_bAtStart = false; // so the events of its very beginning are still to come
};
