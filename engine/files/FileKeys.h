#pragma once

#include "engine/files/TextReader.h"
#include "engine/foundation/Numbers.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <type_traits>

// A key in a text file, and what reads its values.
template <class Target>
struct FileKey
{
	std::string_view name;
	void (*read)(Target &target, TextReader &text);
};

// Of keys that files may hold, and nothing in the game asks for
constexpr auto UNUSED_KEY = [](auto &, TextReader &) {};

// The first key that the line begins with counts, whatever follows, so a key stands before its own beginnings. A line
// without any costs a complaint.
template <class Target>
void ReadKey(std::span<const FileKey<std::type_identity_t<Target>>> keys, Target &target, TextReader &text)
{
	for (const FileKey<Target> &key : keys)
		if (text.TakeKey(key.name))
			return key.read(target, text);
	text.Reject(text.PeekWord());
}

// All lines up to the next section.
template <class Target>
void ReadSection(std::span<const FileKey<std::type_identity_t<Target>>> keys, Target &target, TextReader &text)
{
	while (text.NextInSection())
		ReadKey(keys, target, text);
}

// The next letters and digits: some names end at an "_".
inline std::string FindPlainName(TextReader &text)
{
	const std::string name = text.FindName();
	return name.substr(0, name.find('_'));
}

// The next number as one of rounds, shots or the like.
inline int32_t FindCount(TextReader &text)
{
	constexpr float MOST = 10000; // so that products of two stay in range
	return ToSInt32(std::min(std::abs(text.FindNumber()), MOST));
}

inline KRVECTOR3 FindVector(TextReader &text)
{
	return {text.FindNumber(), text.FindNumber(), text.FindNumber()};
}
