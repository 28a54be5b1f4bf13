/*
 * Follows an animation along a clock and gathers the events it passes. Start fixes the clock time
 * and offset that seconds are counted from; Advance works out the elapsed seconds anew from these,
 * so no error adds up over the frames, and hands the way from the old value to the new one to
 * Collect. Elapsed time runs on through the turns of a loop, and GetPosition folds it back into
 * the clip. Events are only noted on the way; the caller takes them out and runs them afterwards.
 */
#include "engine/mesh/animation/Playback.h"

#include "engine/mesh/animation/Animation.h"
#include "engine/script/Commander.h"
#include "engine/script/Variable.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace
{

constexpr int32_t MOST_ARGUMENTS = 4;
constexpr double MOST_TURNS = 16; // of a loop whose events are made up for, after a long time without a refresh

bool Repeats(const Animation &animation)
{
	return animation.bLoop && animation.GetLength() > 0;
}

} // namespace

// ---- Events

void PendingEvents::Add(const AnimationEvent &event, const void *source)
{
	// An entry is shared by two sources at most. The same source passing an event again, in a
	// loop's next turn, adds another entry.
	for (Entry &entry : m_Entries)
		if (entry.pEvent == &event && entry.pSource && entry.pSource != source)
		{
			entry.pSource = nullptr;
			return;
		}
	m_Entries.push_back({&event, source});
}

const AnimationEvent &PendingEvents::TakeFirst()
{
	const AnimationEvent &event = *m_Entries.front().pEvent;
	m_Entries.erase(m_Entries.begin());
	return event;
}

void RunAnimationEvent(const AnimationEvent &event, CommandHandler &listener)
{
	const std::string &command = event.sCommand;
	size_t end = command.find('(');
	// "foot(0.5,left)" calls foot with two arguments; without a bracket the whole text is the word
	// and the loop below has nothing to do.
	const std::string word = command.substr(0, end);
	if (word.find('.') != std::string::npos)
	{
		gCommander->AddEvent(command.c_str());
		return;
	}

	Variable values[MOST_ARGUMENTS];
	Variable *arguments[MOST_ARGUMENTS] = {};
	int32_t count = 0;
	while (end < command.size() && command[end] != ')' && count < MOST_ARGUMENTS)
	{
		const size_t begin = end + 1;
		end = std::min(command.find_first_of(",)", begin), command.size());
		if (end == begin)
			break;
		values[count].CreateFromText(command.substr(begin, end - begin).c_str());
		arguments[count] = &values[count];
		++count;
	}
	listener.HandleCommand(word.c_str(), arguments, count, nullptr);
}

// ---- Playing

void Playback::Start(const Animation *animation, KRScaledTime time, float offset)
{
	m_pAnimation = animation;
	m_tStart = time;
	m_fOffset = animation && animation->GetLength() > 0 ? std::max(offset, 0.0f) : 0;
	m_bAtStart = m_fOffset == 0;
	m_fElapsed = animation ? GetElapsed(time) : 0;
}

double Playback::GetElapsed(KRScaledTime time) const
{
	const double elapsed = m_fOffset + double((time - m_tStart).GetValue()) / 1000;
	return Repeats(*m_pAnimation) ? elapsed : std::clamp<double>(elapsed, 0, m_pAnimation->GetLength());
}

float Playback::Advance(KRScaledTime time, PendingEvents *events)
{
	if (!m_pAnimation)
		return 0;
	const double from = std::exchange(m_fElapsed, GetElapsed(time));
	if (events && !m_pAnimation->events.empty())
		Collect(from, m_fElapsed, *events);
	// Cleared only after Collect, which needs it for events at second 0: they are not crossed when
	// the way begins on them.
	m_bAtStart = false;
	return float(m_fElapsed - from);
}

// An event counts when the way ends on it, not when it begins there: so each is met once, wherever the frames fall.
void Playback::Collect(double from, double to, PendingEvents &events) const
{
	const double length = m_pAnimation->GetLength();
	const bool repeats = Repeats(*m_pAnimation);
	// With a 2 second loop, at most the last 32 seconds of the way are searched.
	if (repeats)
		from = std::clamp(from, to - MOST_TURNS * length, to + MOST_TURNS * length);
	// Rounds down, so that half a second before the start is turn -1, not turn 0.
	const auto turnAt = [&](double elapsed) { return repeats ? int64_t(std::floor(elapsed / length)) : 0; };
	const auto meet = [&](const AnimationEvent &event, int64_t turn)
	{
		const double moment = double(turn) * length + event.fTime;
		const bool crossed = (from < moment && moment <= to) || (to <= moment && moment < from);
		if (crossed || (m_bAtStart && turn == 0 && event.fTime == 0))
			events.Add(event, this);
	};

	if (from <= to)
		for (int64_t turn = turnAt(from); turn <= turnAt(to); ++turn)
			for (const AnimationEvent &event : m_pAnimation->events)
				meet(event, turn);
	else
		for (int64_t turn = turnAt(from); turn >= turnAt(to) - repeats; --turn) // the end of a turn is the next's start
			for (const AnimationEvent &event : std::views::reverse(m_pAnimation->events))
				meet(event, turn);
}

float Playback::GetPosition() const
{
	if (!Repeats(*m_pAnimation))
		return float(m_fElapsed);
	// In a 2 second loop, -0.5 elapsed is position 1.5 and 5 is position 1.
	const double length = m_pAnimation->GetLength();
	return float(m_fElapsed - std::floor(m_fElapsed / length) * length);
}

bool Playback::HasEndedBy(KRScaledTime time) const
{
	return !m_pAnimation || (!m_pAnimation->bLoop && GetElapsed(time) >= m_pAnimation->GetLength());
}
