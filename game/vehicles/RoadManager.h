/*
 * Names "Road" as its command handler type and cleans up nothing.
 */
#pragma once

#include "engine/script/Manager.h"

// Roads and their crossings.
class RoadManager : public Manager
{
public:
	void Cleanup() override {}
	uint32_t GetCommandHandlerType() const override { return FourCC("Road"); }
};
