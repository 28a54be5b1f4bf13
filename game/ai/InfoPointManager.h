#pragma once

#include "engine/script/Manager.h"

// Places that soldiers look at and use.
class InfoPointManager : public Manager
{
public:
	void Cleanup() override {}
	uint32_t GetCommandHandlerType() const override { return FourCC("info"); }
};
