#pragma once

#include "engine/script/CommandHandler.h"

// Root of every object that is placed in a scene.
class Node : public CommandHandler
{
public:
	~Node() override; // gives the input focus back

	uint32_t GetCommandHandlerType() const override { return FourCC("Node"); }
};
