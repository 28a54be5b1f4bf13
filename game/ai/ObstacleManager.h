#pragma once

#include "engine/script/Manager.h"

// What soldiers walk around ("obs").
class ObstacleManager : public Manager
{
public:
	ObstacleManager() { RegisterAs("obs"); }
	void Cleanup() override {}
	uint32_t GetCommandHandlerType() const override { return FourCC("ObsM"); }
};
