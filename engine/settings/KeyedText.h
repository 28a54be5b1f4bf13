#pragma once

#include "engine/foundation/KRText.h"

#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>

class TextReader;

// Values by key. They are kept in small letters, for their letter case does not count.
template <class Value>
using KeyedTable = std::unordered_map<std::string, Value>;

// Is shown each entry, and may complain of it on its line.
using EntryCheck = std::function<void(TextReader &line, const std::string &key, const std::string &value)>;

// The entries of a text asset: a heading line, then on each line a key, a TAB and a value. Further fields are ignored,
// and so is a last line without its line feed. The first of equal keys stands.
KeyedTable<std::string> ReadKeyedText(std::string_view text, const std::string &fileName = "a text",
                                      const EntryCheck &check = {});
KeyedTable<std::string> LoadKeyedText(const char *name, const char *kind, const EntryCheck &check = {}); // of an asset

template <class Value>
const Value *FindKey(const KeyedTable<Value> &table, const char *key) // null when missing, as for a null key
{
	const auto entry = key ? table.find(LowerCase(key)) : table.end();
	return entry == table.end() ? nullptr : &entry->second;
}
