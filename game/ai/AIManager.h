#pragma once

#include "engine/script/Manager.h"

// Every soldier's brain and its turn to think ("aim").
class AIManager : public Manager
{
public:
	AIManager() { RegisterAs("aim"); }
	void Cleanup() override {}
	uint32_t GetCommandHandlerType() const override { return FourCC("AIma"); }
};
