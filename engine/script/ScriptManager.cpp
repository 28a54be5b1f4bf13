#include "engine/script/ScriptManager.h"

#include "engine/files/TextReader.h"
#include "engine/foundation/KRScan.h"
#include "engine/script/Commander.h"
#include "engine/script/Words.h"

#include <algorithm>
#include <cctype>
#include <utility>

namespace
{
// Lists are written by hand: blanks, slashes and line ends are no part of a name.
std::string KeepNameCharacters(std::string text)
{
	std::erase_if(text, [](unsigned char c) { return !std::isalnum(c) && c != '_'; });
	return text;
}
} // namespace

ScriptManager *gScriptManager = nullptr;

ScriptManager::ScriptManager()
{
	RegisterAs("smgr");
	gScriptManager = this;
}

ScriptManager::~ScriptManager()
{
	gScriptManager = nullptr;
}

int32_t ScriptManager::PreloadScripts(const char *list)
{
	constexpr size_t MAX_ASSET_NAME = 127;
	constexpr size_t KIND_LENGTH = 3;
	const size_t before = m_Assets.size();
	for (TextReader text(Asset("txt", list)); text.NextLine();)
	{
		const std::string line(text.GetLine());
		const size_t dot = std::min(line.find('.'), line.size());
		const std::string name = KeepNameCharacters(line.substr(0, dot));
		const std::string kind = KeepNameCharacters(line.substr(dot)).substr(0, KIND_LENGTH);
		if (name.size() > MAX_ASSET_NAME || kind.size() < KIND_LENGTH)
			continue;
		if (Asset asset(kind.c_str(), name); asset)
			m_Assets.push_back(std::move(asset));
	}
	return static_cast<int32_t>(m_Assets.size() - before);
}

void ScriptManager::Cleanup()
{
	m_Assets.clear();
}

int32_t ScriptManager::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<ScriptManager> WORDS[] = {
	    {"list", Exactly(1),
	     [](auto &scripts, Arguments in) {
		     Commander::StaticPostNewDebugLine(StrFormat("preloaded: %d", scripts.PreloadScripts(in.Text(0).c_str())));
	     }},
	};
	return RunWord(WORDS, *this, word, {arguments, count, result}).value_or(HANDLED);
}
