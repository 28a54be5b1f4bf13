#pragma once

#include "engine/script/Manager.h"

// Bodies in motion and what they hit ("phys").
class PhysicsManager : public Manager
{
public:
	PhysicsManager() { RegisterAs("phys"); }
	void Cleanup() override {}
	uint32_t GetCommandHandlerType() const override { return FourCC("Phys"); }
};
