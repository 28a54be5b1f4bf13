#pragma once

#include "engine/foundation/KRText.h"

#include <string>
#include <unordered_map>

// Values by key. They are kept in small letters, for their letter case does not count.
template <class Value>
using KeyedTable = std::unordered_map<std::string, Value>;

// The entries of a text asset: a heading line, then on each line a key, a TAB and a value. Further fields are ignored,
// and so is a last line without its line feed. The first of equal keys stands.
KeyedTable<std::string> ReadKeyedText(const char *text);
KeyedTable<std::string> LoadKeyedText(const char *name, const char *kind); // the same from an asset; empty without it

template <class Value>
const Value *FindKey(const KeyedTable<Value> &table, const char *key) // null when missing, as for a null key
{
	const auto entry = key ? table.find(LowerCase(key)) : table.end();
	return entry == table.end() ? nullptr : &entry->second;
}
