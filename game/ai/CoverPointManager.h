#pragma once

#include "engine/script/Manager.h"

// Places that give cover ("cvr").
class CoverPointManager : public Manager
{
public:
	CoverPointManager() { RegisterAs("cvr"); }
	void Cleanup() override {}
	uint32_t GetCommandHandlerType() const override { return FourCC("cove"); }
};
