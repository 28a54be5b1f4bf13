#pragma once

#include "engine/script/Manager.h"

// Paths along way-points ("pm").
class PathManager : public Manager
{
public:
	PathManager() { RegisterAs("pm"); }
	void Cleanup() override {}
	uint32_t GetCommandHandlerType() const override { return FourCC("Path"); }
};
