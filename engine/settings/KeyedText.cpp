#include "engine/settings/KeyedText.h"

#include "engine/files/Asset.h"
#include "engine/files/TextReader.h"
#include "engine/foundation/Complaint.h"

KeyedTable<std::string> ReadKeyedText(std::string_view text, const std::string &fileName, const EntryCheck &check)
{
	KeyedTable<std::string> table;
	const size_t end = text.rfind('\n') + 1;
	TextReader lines(fileName, std::string(text.substr(0, end)));
	while (lines.NextLine())
	{
		if (lines.GetLineNumber() == 1) // the heading
			continue;
		const bool hasTab = lines.GetLine().find('\t') != std::string_view::npos;
		const std::string key(lines.Column()), value(lines.Column());
		if (!hasTab)
			lines.Complain("no TAB stands behind \"" + key + '"');
		else if (value.empty() && !lines.AtEnd())
			lines.Complain("two TABs stand behind \"" + key + "\", so it is empty");
		else if (table.contains(LowerCase(key)))
			lines.Complain('"' + key + "\" stands in an earlier line, which counts");
		else if (check)
			check(lines, key, value);
		table.emplace(LowerCase(key), value);
	}
	if (end < text.size())
		Complain(fileName, "the last line does not end, and is ignored");
	return table;
}

KeyedTable<std::string> LoadKeyedText(const char *name, const char *kind, const EntryCheck &check)
{
	const Asset text(kind, name);
	return text ? ReadKeyedText(text.GetBytes(), text.GetFileName(), check) : KeyedTable<std::string>();
}
