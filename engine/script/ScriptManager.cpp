#include "engine/script/ScriptManager.h"

#include "engine/files/KRAssetManager.h"
#include "engine/foundation/KRScan.h"
#include "engine/script/Commander.h"
#include "engine/script/Variable.h"

#include <cctype>
#include <sstream>

namespace
{
// Lists are written by hand: blanks, slashes and line ends are no part of a name.
std::string KeepNameCharacters(std::string text)
{
	std::erase_if(text, [](unsigned char c) { return !std::isalnum(c) && c != '_'; });
	return text;
}
} // namespace

ScriptManager::ScriptManager()
{
	RegisterAs("smgr");
}

int32_t ScriptManager::PreloadScripts(const char *list)
{
	constexpr size_t MAX_ASSET_NAME = 127;
	constexpr size_t KIND_LENGTH = 3;
	const void *text = gAssetManager ? gAssetManager->AcquireAsset("txt", list) : nullptr;
	if (!text)
		return 0;

	const size_t before = m_Assets.size();
	std::istringstream lines(static_cast<const char *>(text));
	for (std::string line; std::getline(lines, line);)
	{
		const size_t dot = std::min(line.find('.'), line.size());
		const std::string name = KeepNameCharacters(line.substr(0, dot));
		const std::string kind = KeepNameCharacters(line.substr(dot)).substr(0, KIND_LENGTH);
		if (name.size() > MAX_ASSET_NAME || kind.size() < KIND_LENGTH)
			continue;
		if (const void *asset = gAssetManager->AcquireAsset(kind.c_str(), name.c_str()))
			m_Assets.push_back(asset);
	}
	gAssetManager->ReleaseAsset(text);
	return static_cast<int32_t>(m_Assets.size() - before);
}

void ScriptManager::Cleanup()
{
	for (const void *asset : m_Assets)
		gAssetManager->ReleaseAsset(asset);
	m_Assets.clear();
}

int32_t ScriptManager::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *)
{
	if (FourCC(word) == FourCC("list") && count == 1)
	{
		const int32_t kept = PreloadScripts(arguments[0]->ConvertToText().c_str());
		Commander::StaticPostNewDebugLine(StrFormat("preloaded: %d", kept));
	}
	return 0;
}
