#include "engine/settings/KeyedText.h"

#include "engine/files/KRAssetManager.h"

#include <algorithm>
#include <cstdio>
#include <string_view>

KeyedTable<std::string> ReadKeyedText(const char *text)
{
	KeyedTable<std::string> table;
	std::string_view rest(text);
	rest = rest.substr(0, rest.rfind('\n') + 1);
	for (bool isHeading = true; !rest.empty(); isHeading = false)
	{
		const size_t lineEnd = rest.find_first_of("\r\n");
		const std::string_view line = rest.substr(0, lineEnd);
		rest.remove_prefix(std::min(rest.find_first_not_of("\r\n", lineEnd), rest.size()));
		if (isHeading)
			continue;

		const size_t tab = line.find('\t');
		std::string_view value;
		if (tab != line.npos)
			value = line.substr(tab + 1, line.find('\t', tab + 1) - (tab + 1));
		table.emplace(LowerCase(std::string(line.substr(0, tab))), value);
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
