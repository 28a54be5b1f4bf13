#include "engine/script/ScriptManager.h"

#include "engine/files/KRAssetManager.h"
#include "engine/foundation/KRScan.h"
#include "engine/script/Commander.h"
#include "engine/script/Variable.h"

#include <cctype>
#include <string>

ScriptManager::ScriptManager()
{
	SetName("smgr");
	gCommander->RegisterCommandHandler(this);
}
