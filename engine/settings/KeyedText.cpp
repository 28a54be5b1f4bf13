#include "engine/settings/KeyedText.h"

#include "engine/files/Asset.h"
#include "engine/files/TextReader.h"
#include "engine/foundation/Complaint.h"

#include <algorithm>
#include <string_view>

KeyedTable<std::string> ReadKeyedText(const char *text)
{
	KeyedTable<std::string> table;
	const std::string_view whole(text);
	const size_t heading = std::min(whole.find_first_of("\r\n"), whole.size());
	const size_t end = std::max(whole.rfind('\n') + 1, heading);
	for (TextReader lines("", std::string(whole.substr(heading, end - heading))); lines.NextLine();)
	{
		const std::string key(lines.Column());
		table.emplace(LowerCase(key), lines.Column());
	}
	return table;
}

KeyedTable<std::string> LoadKeyedText(const char *name, const char *kind)
{
	const Asset text(kind, name);
	if (!text)
		return {};
	if (text.GetSize() != 0 && !text.GetBytes().ends_with('\n'))
		Complain(text.GetFileName(), "the last line does not end, and is ignored");
	return ReadKeyedText(text.GetData());
}
