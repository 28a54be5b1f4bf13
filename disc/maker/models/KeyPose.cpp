/*
 * Stores poses as named channels of six numbers and finds the pose at a time between keys. Ease
 * picks four keys around the time and the share of the way between the middle two; Moment then
 * runs each number of each channel through it. The hands' points are only gathered from those
 * keys, to be mixed later with the same Ease.
 */
#include "disc/maker/models/KeyPose.h"

#include "engine/foundation/KRMath.h"

#include <algorithm>

namespace
{
KeyPose::Channel GetChannel(const KeyPose &pose, std::string_view name)
{
	const auto found = pose.channels.find(name);
	return found == pose.channels.end() ? KeyPose::Channel{} : found->second;
}

// At a key between two stretches with these slopes
float GetSlope(float before, float behind)
{
	// The harmonic mean stays below twice the smaller slope, which prevents overshoot: 2 and 6
	// give 3. Opposite or flat slopes give 0, which also keeps the division from meeting a zero.
	return before * behind > 0 ? 2 * before * behind / (before + behind) : 0;
}
} // namespace

KRVECTOR3 KeyPose::GetFirst(std::string_view channel) const
{
	const Channel values = GetChannel(*this, channel);
	return {values[0], values[1], values[2]};
}

KRVECTOR3 KeyPose::GetSecond(std::string_view channel) const
{
	const Channel values = GetChannel(*this, channel);
	return {values[3], values[4], values[5]};
}

void KeyPose::Add(const std::string &channel, KRVECTOR3 first, KRVECTOR3 second)
{
	first += GetFirst(channel);
	second += GetSecond(channel);
	channels[channel] = {first.x, first.y, first.z, second.x, second.y, second.z};
}

void KeyPose::Overlay(const KeyPose &other)
{
	// A channel is replaced whole, all six numbers, even where the other's are 0.
	for (const auto &[name, values] : other.channels)
		channels[name] = values;
	for (size_t side = 0; side < hands.size(); ++side)
		if (other.hands[side])
			hands[side] = other.hands[side];
}

// The times must ascend and there must be at least one. For times 0, 1, 3 at time 2, the keys are
// 0, 1, 2, 2 and the share is 0.5.
Ease::Ease(const std::vector<float> &times, float time, bool straight) : m_bStraight(straight)
{
	const size_t last = times.size() - 1;
	size_t from = 0;
	while (from < last && times[from + 1] <= time)
		++from;
	m_Keys = {from - (from > 0), from, std::min(from + 1, last), std::min(from + 2, last)};
	// A key taken twice has no span; the minimum avoids dividing by zero, and its equal values
	// give a slope of 0.
	for (size_t i = 0; i < m_Spans.size(); ++i)
		m_Spans[i] = std::max(times[m_Keys[i + 1]] - times[m_Keys[i]], 0.001f);
	m_fShare = std::clamp((time - times[from]) / m_Spans[1], 0.0f, 1.0f);
}

float Ease::Mix(const std::array<float, 4> &values) const
{
	const float t = m_fShare, rise = values[2] - values[1];
	if (m_bStraight)
		return values[1] + rise * t;
	const float leaving = GetSlope((values[1] - values[0]) / m_Spans[0], rise / m_Spans[1]);
	const float arriving = GetSlope(rise / m_Spans[1], (values[3] - values[2]) / m_Spans[2]);
	return values[1] + rise * t * t * (3 - 2 * t) + m_Spans[1] * t * (1 - t) * (leaving * (1 - t) - arriving * t);
}

KRVECTOR3 Ease::Mix(const std::array<KRVECTOR3, 4> &values) const
{
	const auto mix = [&](float KRVECTOR3::*axis) {
		return Mix(std::array{values[0].*axis, values[1].*axis, values[2].*axis, values[3].*axis});
	};
	return {mix(&KRVECTOR3::x), mix(&KRVECTOR3::y), mix(&KRVECTOR3::z)};
}

Moment::Moment(const std::vector<KeyPose> &keys, const Ease &way) : ease(way)
{
	// This only collects the names that any of the four keys sets; the values are overwritten
	// below.
	for (size_t key : ease.GetKeys())
		pose.Overlay(keys[key]);
	for (auto &[name, values] : pose.channels)
	{
		std::array<KeyPose::Channel, 4> around;
		for (size_t i = 0; i < around.size(); ++i)
			around[i] = GetChannel(keys[ease.GetKeys()[i]], name);
		// Turns are mixed as plain numbers, so from 350 to 10 degrees goes back through 180, not
		// across 0.
		for (size_t i = 0; i < values.size(); ++i)
			values[i] = ease.Mix(std::array{around[0][i], around[1][i], around[2][i], around[3][i]});
	}
	for (size_t side = 0; side < hands.size(); ++side)
		for (size_t i = 0; i < hands[side].size(); ++i)
			hands[side][i] = keys[ease.GetKeys()[i]].hands[side].value_or(HandPoint());
}
