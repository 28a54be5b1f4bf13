#include "engine/script/CommandHandler.h"

#include "engine/script/Commander.h"

#include <cstring>

CommandHandler::~CommandHandler()
{
	if (m_bRegistered && gCommander)
		gCommander->UnregisterCommandHandler(this);
}

int32_t CommandHandler::GetConsoleVariable(const char *, Variable *)
{
	return 1;
}

int32_t CommandHandler::HandleCommand(const char *, Variable **, int32_t, Variable *)
{
	return 0;
}

int32_t CommandHandler::HandleConsoleVariable(const char *)
{
	return 1;
}

void CommandHandler::SetName(const char *name)
{
	const std::string cut(name, strnlen(name, MAX_NAME)); // copied first: it may be a part of the old one
	const bool registered = m_bRegistered && gCommander;
	if (registered)
		gCommander->UnregisterCommandHandler(this);
	m_sName = cut;
	if (registered)
		gCommander->RegisterCommandHandler(this);
}

void CommandHandler::RegisterAs(const char *name)
{
	SetName(name);
	if (gCommander)
		gCommander->RegisterCommandHandler(this);
}

CommandHandler *FindAnyHandler(const std::string &name)
{
	return gCommander->FindCommandHandler(name.c_str());
}
