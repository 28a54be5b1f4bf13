#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <unordered_map>

struct KeyHash
{
	using is_transparent = void;
	size_t operator()(std::string_view key) const;
};

struct KeyEqual
{
	using is_transparent = void;
	bool operator()(std::string_view a, std::string_view b) const;
};

// Values by key, whatever the letter case.
template <class Value>
using KeyedTable = std::unordered_map<std::string, Value, KeyHash, KeyEqual>;

// The entries of a text asset: a heading line, then on each line a key, a TAB and a value. Further fields are ignored,
// and so is a last line without its line feed. The first of equal keys stands.
KeyedTable<std::string> ReadKeyedText(const char *text);
KeyedTable<std::string> LoadKeyedText(const char *name, const char *kind); // the same from an asset; empty without it

template <class Value>
const Value *FindKey(const KeyedTable<Value> &table, const char *key) // null when missing, as for a null key
{
	const auto entry = key ? table.find(std::string_view(key)) : table.end();
	return entry == table.end() ? nullptr : &entry->second;
}
