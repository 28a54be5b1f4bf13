#pragma once

#include "engine/script/CommandHandler.h"

// Base of the engine's managers: one global object each, registered under a short name by its own constructor.
class Manager : public CommandHandler
{
public:
	uint32_t GetCommandHandlerType() const override { return FourCC("MNGR"); }
	// Empties what the manager holds for the current level; called between two levels.
	virtual void Cleanup() = 0;
};
