#pragma once

#include "engine/script/Manager.h"

// The animations in use, shared by name.
class AnimationManager : public Manager
{
public:
	void Cleanup() override {}
	uint32_t GetCommandHandlerType() const override { return FourCC("AMGR"); }
};
