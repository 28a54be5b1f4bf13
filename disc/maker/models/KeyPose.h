#pragma once

#include "disc/maker/models/Rig.h"

#include <array>
#include <map>

// A place for a hand, with what it is measured from.
struct HandPoint
{
	enum class From
	{
		Gun,    // in the weapon's axes; the right hand takes these too
		Chest,  // a place on the body as it was described, mirrored for the left hand
		Neck,   // in the air
		Ground, // from the figure's origin
	};

	From from = From::Neck;
	KRVECTOR3 offset;
};

// What a figure is asked to do at one moment, by channel: "hips", "footR", "chest" ... A channel that is not set is 0.
struct KeyPose
{
	using Channel = std::array<float, 6>;

	KRVECTOR3 GetFirst(std::string_view channel) const;  // a place, or a turn where the channel is nothing else
	KRVECTOR3 GetSecond(std::string_view channel) const; // the turn behind a place
	float GetNumber(std::string_view channel) const { return GetFirst(channel).x; }
	void Add(const std::string &channel, KRVECTOR3 first, KRVECTOR3 second = {});
	void Overlay(const KeyPose &other); // what the other sets

	std::map<std::string, Channel, std::less<>> channels;
	std::array<std::optional<HandPoint>, 2> hands; // right, left
};

// The way between keys. It is a monotone cubic: it flows through a key that lies on its way, rests at one where it
// turns, and never swings out, so that what two keys have alike stays exactly so.
class Ease
{
public:
	Ease(const std::vector<float> &times, float time, bool straight);

	const std::array<size_t, 4> &GetKeys() const { return m_Keys; } // two on each side; the same twice at an end
	float Mix(const std::array<float, 4> &values) const;            // those of the keys
	KRVECTOR3 Mix(const std::array<KRVECTOR3, 4> &values) const;

private:
	std::array<size_t, 4> m_Keys;
	std::array<float, 3> m_Spans; // seconds between them
	float m_fShare;
	bool m_bStraight;
};

// A pose between keys. The hands' points can be mixed only when the body that they are measured from is in its place.
struct Moment
{
	Moment(const std::vector<KeyPose> &keys, const Ease &ease);
	explicit Moment(const KeyPose &still) : Moment({still}, Ease({0}, 0, true)) {}

	KeyPose pose;
	std::array<std::array<HandPoint, 4>, 2> hands;
	Ease ease;
};
