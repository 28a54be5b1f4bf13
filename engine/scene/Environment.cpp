#include "engine/scene/Environment.h"

#include "engine/app/BaseApp.h"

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

int32_t Environment::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	if (*word == '{' || *word == '}')
		return 0; // the braces around a node script's commands
	return CommandHandler::HandleCommand(word, arguments, count, result) ? 0 : 1;
}
