#include "engine/scene/Environment.h"

#include "engine/app/BaseApp.h"
#include "engine/scene/Node.h"

Environment *gEnvironment = nullptr;

Environment::Environment()
{
	RegisterAs("env");
	gCommander->SetWorld(this);
	gEnvironment = this;
}

Environment::~Environment()
{
	gEnvironment = nullptr;
	if (gCommander)
		gCommander->SetWorld(nullptr);
}

CommandHandler *Environment::GetFocusHandler()
{
	return gBaseApp->GetInputFocus();
}
