/*
 * Turns text tables into maps whose keys ignore letter case. The hash and the comparison fold case
 * alike, as the map needs. ReadKeyedText cuts the text into lines and copies keys and values into
 * strings, so LoadKeyedText can give its asset back before it returns the table.
 */
#include "engine/app/KeyedText.h"

#include "engine/files/KRAssetManager.h"

#include <cctype>
#include <cstdint>
#include <cstdio>
#include <strings.h>

size_t KeyHash::operator()(std::string_view key) const
{
	uint64_t hash = 14695981039346656037u; // FNV-1a
	for (const char c : key)
		hash = (hash ^ static_cast<uint64_t>(std::tolower(static_cast<unsigned char>(c)))) * 1099511628211u;
	return hash;
}

bool KeyEqual::operator()(std::string_view a, std::string_view b) const
{
	// Without the size check "fall" would match the start of "fallen".
	return a.size() == b.size() && strncasecmp(a.data(), b.data(), a.size()) == 0;
}

KeyedTable<std::string> ReadKeyedText(const char *text)
{
	KeyedTable<std::string> table;
	std::string_view rest(text);
	// Drops an unfinished last line. With no line feed at all, npos + 1 is 0 and nothing is left.
	rest = rest.substr(0, rest.rfind('\n') + 1);
	for (bool isHeading = true; !rest.empty(); isHeading = false)
	{
		const size_t lineEnd = rest.find_first_of("\r\n");
		const std::string_view line = rest.substr(0, lineEnd);
		// Skips the whole run of line ends, so "\r\n" counts as one and blank lines vanish.
		rest.remove_prefix(std::min(rest.find_first_not_of("\r\n", lineEnd), rest.size()));
		if (isHeading)
			continue;

		const size_t tab = line.find('\t');
		std::string_view value;
		// In "WalkSpeed\t2.9\tmetres" the TABs are at 9 and 13, which gives 13 - 10 = 3
		// characters: "2.9".
		if (tab != line.npos)
			value = line.substr(tab + 1, line.find('\t', tab + 1) - (tab + 1));
		// emplace leaves an existing entry alone, so the first of equal keys wins. A line without
		// a TAB is a key with an empty value.
		table.emplace(line.substr(0, tab), value);
	}
	return table;
}

KeyedTable<std::string> LoadKeyedText(const char *name, const char *kind)
{
	const char *text = static_cast<const char *>(gAssetManager->AcquireAsset(kind, name));
	if (!text)
		return {};
	const std::string_view whole(text);
	if (!whole.empty() && whole.back() != '\n')
		std::fprintf(stderr, "%s.%s: the last line does not end, and is ignored\n", name, kind);
	KeyedTable<std::string> table = ReadKeyedText(text);
	gAssetManager->ReleaseAsset(text);
	return table;
}
