#pragma once

#include "engine/script/Manager.h"

// Gives every view its camera ("cam").
class CameraManager : public Manager
{
public:
	CameraManager() { RegisterAs("cam"); }
	void Cleanup() override {}
	uint32_t GetCommandHandlerType() const override { return FourCC("Came"); }
};
