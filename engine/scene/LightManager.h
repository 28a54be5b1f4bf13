#pragma once

#include "engine/script/Manager.h"

// The lights of the loaded level.
class LightManager : public Manager
{
public:
	void Cleanup() override {}
};
