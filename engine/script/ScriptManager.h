#pragma once

#include "engine/files/Asset.h"
#include "engine/script/Manager.h"

#include <vector>

// Fetches the scripts that a level will run before it starts ("smgr"), so that none is read from the disc in play.
class ScriptManager : public Manager
{
public:
	ScriptManager();
	~ScriptManager() override;

	// The list is a text asset with one "name.kind" a line. The number of assets that are now held.
	int32_t PreloadScripts(const char *list);
	void Cleanup() override; // gives the assets back

	uint32_t GetCommandHandlerType() const override { return FourCC("SMgr"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	std::vector<Asset> m_Assets;
};

extern ScriptManager *gScriptManager; // while there is one
